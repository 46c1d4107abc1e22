#pragma once
#include <QColor>
#include <QString>
#include <concepts>

namespace grid {

/// What a column holds and how it is edited.
enum class Cell : quint8 {
  Text,
  RowNumber,  ///< filled by `Grid::numberRows`, never typed
  Number,     ///< right-aligned, shown in the column's format
  Check,      ///< a tick; its text is "1" or "0"
  Date,       ///< dd/MM/yyyy, typed or picked from a calendar
  Memo,       ///< several lines, edited in a box of its own
  List,       ///< a name from a drop-down list, its code kept behind it
  Button,     ///< a small button at the cell's right edge
};

enum class Align : quint8 { Default, Left, Centre, Right };

/// What a column's texts say about whose row it is. Rows that come back from a file are known by it.
enum class RowName : quint8 {
  None,
  Title,   ///< several rows may share one, but with another one it is another row
  Number,  ///< its own, but other lists number theirs alike: a name beside it has to be the row's, too
  Code,    ///< its own, and the list has all of them
  Given,   ///< its own, given by the program: a row that has none yet is a new one
  Typed,   ///< its own, typed with the row: an unknown one makes a new row
};

/// One word about a column, as it stands in a window's column table: `Locked`, `MaxLength(50)`,
/// `Format("0.0")`.
struct Trait {
  enum class Kind : quint8 {
    Locked,
    Hidden,
    Align,
    MaxLength,
    Format,
    Back,
    Fore,
    Group,
    Tag,
    Formula,
    Names,
    Words,
    HandedOut,
    Usually
  } kind;
  int number = 0;
  const char* text = nullptr;
};
inline constexpr Trait Locked{Trait::Kind::Locked};
inline constexpr Trait Hidden{Trait::Kind::Hidden};
inline constexpr Trait Left{Trait::Kind::Align, int(Align::Left)};
inline constexpr Trait Centred{Trait::Kind::Align, int(Align::Centre)};
inline constexpr Trait Right{Trait::Kind::Align, int(Align::Right)};
constexpr Trait MaxLength(int characters) { return {Trait::Kind::MaxLength, characters}; }
/// "0", "0.0", "0.00", "### ### ###"; halves are rounded away from zero exactly. Of a column of texts it says
/// that a workbook has to take them as numbers.
constexpr Trait Format(const char* format) { return {Trait::Kind::Format, 0, format}; }
constexpr Trait Back(int red, int green, int blue) {
  return {Trait::Kind::Back, red << 16 | green << 8 | blue};
}
constexpr Trait Fore(int red, int green, int blue) {
  return {Trait::Kind::Fore, red << 16 | green << 8 | blue};
}
/// A caption over this column and its neighbours that name the same group.
constexpr Trait Group(const char* caption) { return {Trait::Kind::Group, 0, caption}; }
/// Free text of the column's owner: the dictionary group behind a list, the data type of a field.
constexpr Trait Tag(const char* tag) { return {Trait::Kind::Tag, 0, tag}; }
/// How the column's owner computes it; "[C7]" stands for column 7. The grid only keeps it.
constexpr Trait Formula(const char* formula) { return {Trait::Kind::Formula, 0, formula}; }

/// Of such ticks a row has one: whoever copies a tick down is asked before others lose theirs.
inline constexpr Trait HandedOut{Trait::Kind::HandedOut};
/// What each row has until somebody changes it: nobody is asked before it is replaced.
constexpr Trait Usually(const char* text) { return {Trait::Kind::Usually, 0, text}; }
constexpr Trait Names(RowName name) { return {Trait::Kind::Names, int(name)}; }
/// What else a tick and its absence are called, "Nam/Nữ": pasted texts may say so.
constexpr Trait Words(const char* words) { return {Trait::Kind::Words, 0, words}; }

/// A column of a grid. Windows write theirs as a table, so that a reader sees the screen before the code:
///
///     const grid::Column kColumns[] = {
///         {"~tt",    "TT",       30, Cell::RowNumber},
///         {"malop",  "Mã lớp",   90, Cell::Text, Locked},
///         {"tenlop", "Tên lớp",  90, Cell::Text, MaxLength(50)},
///         {"KT",     "Kết thúc", 90, Cell::Check},
///     };
struct Column {
  Column() = default;
  Column(QString key, QString caption, int width, Cell kind = Cell::Text, std::same_as<Trait> auto... traits)
      : key(std::move(key)), caption(std::move(caption)), width(width), kind(kind) {
    (apply(traits), ...);
  }
  void apply(const Trait& trait);

  QString key;      ///< usually the field's name; found in any letter case
  QString caption;  ///< "\n" starts a new line
  QString group;
  QString format;
  QString tag;
  QString formula;
  QString words;
  QString usual;   ///< by default
  int width = 90;  ///< in pixels at the standard font; grows with the user's font
  int maxLength = 0;
  Cell kind = Cell::Text;
  Align align = Align::Default;
  RowName names = RowName::None;
  bool locked = false;
  bool hidden = false;
  /// Computed, though it takes typing: by Tab, by pasted rows that repeat it, and by an import's blanks.
  bool passedOver = false;
  bool handedOut = false;
  QColor back, fore;
};

}  // namespace grid
