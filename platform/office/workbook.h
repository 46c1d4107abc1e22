#pragma once
#include <QColor>
#include <QSize>
#include <QVariant>
#include <algorithm>
#include <map>
#include <memory>
#include <vector>

namespace office {

enum class Edge : quint8 { None, Dotted, Thin, Medium };

/// The day that a text shows, "05/03/2006" or "5/3/2006": a sheet sorts days only as real dates. Invalid for
/// any other text.
QDate shownDay(const QString& text);
/// The format in which a number keeps the places that a text shows it with, "0.00" of "7.50".
QString numberFormatOf(const QString& text);

/// How a cell looks.
struct Format {
  QString font = "Times New Roman";
  double size = 11;
  bool bold = false, italic = false, underline = false;
  QColor colour = Qt::black;
  QColor fill;  ///< none: as the sheet
  Edge left = Edge::None, top = Edge::None, right = Edge::None, bottom = Edge::None;
  Qt::Alignment align = Qt::AlignLeft | Qt::AlignBottom;
  bool wrap = false;
  int rotation = 0;  ///< degrees; 90 reads upwards
  QString number;    ///< "0.0", "#,##0"; empty: as the value needs
  bool operator==(const Format&) const = default;
};
size_t qHash(const Format& format, size_t seed = 0);

/// One sheet of a workbook. Rows and columns count from 0.
class Sheet {
 public:
  /// Numbers, dates and ticks become what the office program calculates with, everything else a text.
  void write(int row, int column, const QVariant& value, const Format& format = {});
  /// One cell over several, with the value of the first. Merged places must not overlap.
  void merge(int row, int column, int lastRow, int lastColumn);
  void setColumnWidth(int column, int pixels) { widths_[column] = pixels; }
  void setRowHeight(int row, double points) {
    heights_[row] = points;
    rows_[row];  // it is written also without cells
  }
  /// Rows of a higher level (up to 7) can be folded away under the one above them.
  void setRowLevel(int row, int level) { levels_[row] = std::clamp(level, 0, 7); }
  void freeze(int rows, int columns = 0) { frozen_ = {columns, rows}; }  ///< stay in view while scrolling
  void repeatRows(int first, int last) { repeated_ = {first, last}; }    ///< printed again on each page

  /// Of the printed sheet. Office programs refuse a file with many more page breaks in a sheet, so the rest
  /// are left to them.
  void beginPage(int row) {
    if (int(breaks_.size()) < kMostBreaks) breaks_.push_back(row);
  }
  static constexpr int kMostBreaks = 1000;

  bool landscape = false;
  enum Paper {
    A3 = 8,
    A4 = 9,
    A5 = 11
  } paper = A4;  ///< printed as wide as the sheet; as many pages as it takes

 private:
  friend class Workbook;
  struct Cell {
    QVariant value;
    int format;
  };
  Sheet(QString name, class Workbook& book) : name_(std::move(name)), book_(book) {}
  QByteArray xml() const;
  int scale() const;

  QString name_;
  class Workbook& book_;
  std::map<int, std::map<int, Cell>> rows_;
  std::map<int, int> widths_;
  std::map<int, double> heights_;
  std::map<int, int> levels_;
  std::vector<QString> merged_;
  std::vector<int> breaks_;
  QSize frozen_{0, 0};
  std::pair<int, int> repeated_{-1, -1};
};

/// Writes an Excel file (.xlsx):
///
///     office::Workbook book("Danh sách lớp");
///     office::Sheet& sheet = book.addSheet("Lớp");
///     sheet.write(0, 0, "Họ và tên", {.bold = true});
///     sheet.write(1, 0, student.name);
///     book.save(path);
class Workbook {
 public:
  explicit Workbook(QString title = {});
  Workbook(const Workbook&) = delete;
  ~Workbook();

  Sheet& addSheet(const QString& name);
  /// Throws std::runtime_error with a readable message and leaves an older file as it was.
  void save(const QString& path) const;

 private:
  friend class Sheet;
  int number(const Format& format);
  QByteArray styles() const;

  QString title_;
  std::vector<std::unique_ptr<Sheet>> sheets_;
  std::vector<Format> formats_;
  QHash<Format, int> numbers_;
};

}  // namespace office
