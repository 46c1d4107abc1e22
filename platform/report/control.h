#pragma once
#include <QColor>
#include <QHash>
#include <QImage>
#include <QString>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace report {

// All places and sizes are twips: 1440 to the inch, 20 to the point.
constexpr int millimetres(double mm) { return int(mm * 56.7 + 0.5); }

/// A face that is not installed is set in one with the same widths (Tinos for Times New Roman, Arimo for
/// Arial).
struct Font {
  const char* face = "Times New Roman";
  double size = 11;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool operator==(const Font& other) const;
};
/// For `Font::face`, where the name comes from settings: a copy that lives as long as the program.
const char* faceNamed(const QString& name);

enum class Align : quint8 { Left, Right, Centre, Justify };
enum class VAlign : quint8 { Top, Middle, Bottom };
enum class Line : quint8 { None, Dotted, Solid, Thick };

/// Lines run along the middle of the edges, so cells that stand side by side share theirs. Where two meet,
/// the heavier one is seen. Text keeps a little distance from an edge with a line.
struct Borders {
  Line left = Line::None, top = Line::None, right = Line::None, bottom = Line::None;
  static constexpr Borders all(Line line = Line::Solid) { return {line, line, line, line}; }
  bool operator==(const Borders&) const = default;
};

/// Why something stands on its page. A spreadsheet has it once, and what belongs to single pages not at all.
enum class Role : quint8 {
  Body,
  Heading,   ///< a page header or column heading, where it stands first
  Repeated,  ///< the same again, because a new page began; and page footers
};

enum class Kind : quint8 {
  Label,
  Field,      ///< a label that shows the record's value named by `field`, filled in before `format` is sent
  Picture,    ///< as `stretch` says
  Line,       ///< from (left, top) to (left + width, top + height), in its colour
  Rectangle,  ///< its outline, in its colour; both are solid lines unless `borders.top` says otherwise
  Frame,      ///< moves, hides and shows what it holds
  BarCode,    ///< Code 128 of `text`, as wide as its place; white room beside it is the report's business
  QrCode,     ///< of `text`, the largest square that its place has room for
};

/// One thing on the page; drawn in the order in which they were added. A text that finds no room is cut, but
/// its first line is always seen in its full height. Reports write theirs as tables of these and change
/// them while they run:
///
///     const report::Control kHeader[] = {
///         {.name = "lTruong", .left = 0,    .top = 0, .width = 4500, .font = kBold, .align = Align::Centre},
///         {.name = "lTieuDe", .left = 5000, .top = 0, .width = 5000, .text = "BẢNG ĐIỂM"},
///     };
struct Control {
  Kind kind = Kind::Label;
  QString name;
  QString frame;  ///< name of the frame that holds it; its place is then counted from the frame's corner
  int left = 0, top = 0, width = 1440, height = 240;
  QString text;
  QString field;
  QString format;  ///< "0", "0.0", "0.00", "### ### ###"; halves are rounded away from zero exactly
  QString tag;     ///< a text that the report's own code keeps here
  Font font;
  Align align = Align::Left;
  VAlign valign = VAlign::Top;
  QColor colour = Qt::black;
  QColor back;  ///< none: transparent
  Borders borders;
  int rotation = 0;  ///< degrees; 90 reads upwards
  bool wrap = true;
  bool canGrow = false;     ///< takes the height that its text needs; what stands below makes way
  bool fullHeight = false;  ///< as high as its section came out, so that a table row's cells end together
  bool shrinkFont = true;   ///< a text too long for its place is set smaller; rows of "____" are only cut
  bool visible = true;
  QImage picture;
  bool stretch = true;     ///< a picture fills its place; else it keeps its proportions
  Role role = Role::Body;  ///< for what is designed page by page; sections know their own
};

/// What differs between the cells of `Section::addRow`.
struct Cell {
  QString name;
  int width;
  QString text = {};
  std::optional<Align> align = {};
};

enum class SectionKind : quint8 {
  ReportHeader,
  PageHeader,
  GroupHeader,
  Detail,
  GroupFooter,
  PageFooter,
  ReportFooter,
};
enum class NewPage : quint8 { None, Before, After, BeforeAndAfter };

/// A band of the page with its controls.
///
/// A section that the rest of the page has no room for begins a new page. So does one that is higher than a
/// page, unless only headings stand on this one. It is cut at the page's edge and goes on at the top of the
/// next: a booklet designed in bands of a page's height comes out band by band. No line of text is cut in
/// two: it goes where its middle is. Only what is drawn counts: an empty foot never opens a page.
class Section {
 public:
  Section(SectionKind kind, int group) : kind(kind), group(group) {}
  const SectionKind kind;
  const int group;  ///< 1 for the outermost; 0 outside groups
  int height = 0;
  bool visible = true;
  bool canShrink = false;    ///< gives up the room below its lowest control that shows something
  bool keepTogether = true;  ///< false: fills the rest of the page first
  bool onEveryPage = false;  ///< a group header again at the top of each further page
  NewPage newPage = NewPage::None;
  /// Somebody's own paper, or cards to be cut out: a page that it begins never goes on the back of another.
  bool ownSheet = false;

  Control& add(Control control);
  void add(std::span<const Control> controls);
  /// Cells side by side from the pattern's place on, each the pattern with its own name, width, text and
  /// alignment. Those of `Kind::Field` show the record's value of their name:
  ///
  ///     detail().addRow({.kind = Kind::Field, .height = 300, .borders = Borders::all()},
  ///                     {{"tt", 700}, {"hoten", 4000}, {"diem", 1000, {}, Align::Right}});
  void addRow(const Control& pattern, std::initializer_list<Cell> cells);
  void clear();
  const std::vector<std::unique_ptr<Control>>& controls() const { return controls_; }
  Control* find(const QString& name) const;  ///< in any letter case; nullptr when there is none

 private:
  std::vector<std::unique_ptr<Control>> controls_;
  mutable QHash<QString, Control*> byName_;  ///< found before, by lower-case name
};

}  // namespace report
