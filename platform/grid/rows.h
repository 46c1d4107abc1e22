#pragma once
#include <QColor>
#include <QFont>
#include <QString>
#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "grid/column.h"
#include "grid/rowkinds.h"

namespace grid {

/// The text of one cell in eight bytes. Up to seven letters of the Latin-1 range lie in the word itself,
/// which is what most cells of a list hold (marks, ticks, codes); longer texts and other letters lie on the
/// heap.
class CellText {
 public:
  CellText() = default;
  explicit CellText(QStringView text);
  CellText(const CellText& other) : word_(other.isLong() ? CellText(other.toString()).give() : other.word_) {}
  CellText(CellText&& other) noexcept : word_(std::exchange(other.word_, 0)) {}
  CellText& operator=(CellText&& other) noexcept {
    std::swap(word_, other.word_);
    return *this;
  }
  ~CellText() {
    if (isLong()) release();
  }

  bool isEmpty() const { return word_ == 0; }
  QString toString() const;

 private:
  struct Long;
  quint64 give() { return std::exchange(word_, 0); }
  bool isLong() const { return word_ != 0 && (word_ & 1) == 0; }
  void release();

  quint64 word_ = 0;  ///< 0: empty; odd: length and letters; else the address of a `Long`
};

inline constexpr std::array kEdges{Qt::TopEdge, Qt::LeftEdge, Qt::RightEdge, Qt::BottomEdge};
constexpr int edgeIndex(Qt::Edge edge) { return int(std::ranges::find(kEdges, edge) - kEdges.begin()); }

/// How a row looks unlike the others; what is not set is as in the column.
struct Look {
  std::optional<QRgb> back, fore;
  std::optional<QFont> font;

  void setColours(const QColor& newBack, const QColor& newFore) {
    back = newBack.isValid() ? std::optional(newBack.rgb()) : std::nullopt;
    fore = newFore.isValid() ? std::optional(newFore.rgb()) : std::nullopt;
  }
};

/// How a single cell differs from its row and column.
struct CellLook : Look {
  std::optional<bool> locked;
  Align align = Align::Default;
  std::array<Border, kEdges.size()> borders{};
  QString note, secondLine;
  float bar = 0;  ///< the share that is filled
  QRgb barColour = 0;
};

/// What few cells have beside their text.
struct CellExtra {
  int column = 0;
  bool hasNumber = false;
  CellText code;
  double number = 0;
  std::unique_ptr<CellLook> look;

  CellExtra copy() const {
    return {column, hasNumber, code, number, look ? std::make_unique<CellLook>(*look) : nullptr};
  }
};

/// A row's piece of a merged cell.
struct Span {
  int left = 0;     ///< column that holds the text
  int columns = 1;  ///< on the screen, from the left one on
  int rows = 1;
  int above = 0;  ///< rows of the merged cell above this one
};

/// What stood in a cell before the user typed or chose something there.
struct Overwritten {
  int column = 0;
  CellText text, code;
  quint64 action = 0;  ///< the last in which he did
};

/// What an action of the user may change in a row.
struct RowContent {
  std::vector<CellText> texts;           ///< up to the last column written
  std::vector<CellExtra> extras;         ///< by column
  std::vector<Overwritten> overwritten;  ///< since the row was read or saved
  QString key;
  qint64 id = 0;
  std::unique_ptr<Look> look;
  int height = 0;  ///< at the standard font; 0 as high as its lines
  bool changed = false;
  bool twoLines = false;

  RowContent copy() const;
};

struct Row : RowContent {
  std::vector<Span> spans;
  int level = 0;
  Aside aside = Aside::No;
  bool locked = false;  ///< a heading or sum
  bool hidden = false;  ///< by the program
  bool folded = false;
  bool underFold = false;  ///< a heading above is folded
  bool selected = false;   ///< picked one by one, beside the selected range
  bool inRange = false;    ///< shown when the range was selected over it
  bool isNews = false;     ///< others have come or gone right above it, or it has come itself
  bool isTold = false;     ///< and he was stopped there
  bool isMoved = false;    ///< it stands below another one since the user's own order or filter is gone
  int place = 0;           ///< before the rows were sorted
  quint64 keptAt = 0;      ///< the last action that it was kept for

  QString text(int column) const { return isEmpty(column) ? QString() : texts[column - 1].toString(); }
  bool isRecord() const { return id != 0 || !key.isEmpty(); }  ///< not one that isn't stored yet
  bool isLine() const { return isRecord() && !locked && aside == Aside::No; }  ///< no heading, sum or legend
  bool isEmpty(int column) const { return size_t(column - 1) >= texts.size() || texts[column - 1].isEmpty(); }
  void setText(int column, QStringView text, int columnCount);

  Look& lookFor() {
    if (!look) look = std::make_unique<Look>();
    return *look;
  }
  const CellExtra* extra(int column) const;
  CellExtra& extraFor(int column);  ///< made when there is none
  const CellLook* cellLook(int column) const;
  CellLook& cellLookFor(int column);
  QString code(int column) const { return extra(column) ? extra(column)->code.toString() : QString(); }
  const Overwritten* before(int column) const;  ///< nothing where the user hasn't typed
  void keepBefore(int column, quint64 action);  ///< as he does

  void insertColumn(int before);
  void removeColumn(int column);
};

}  // namespace grid
