#pragma once
#include <QColor>
#include <QImage>
#include <QString>
#include <memory>
#include <span>
#include <vector>

namespace report {

// All places and sizes are twips: 1440 to the inch, 20 to the point.
constexpr int millimetres(double mm) { return int(mm * 56.7 + 0.5); }

struct Font {
  const char* face = "Times New Roman";
  double size = 11;
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool operator==(const Font&) const = default;
};

enum class Align : quint8 { Left, Right, Centre, Justify };
enum class VAlign : quint8 { Top, Middle, Bottom };
enum class Line : quint8 { None, Solid, Dotted, Thick };

struct Borders {
  Line left = Line::None, top = Line::None, right = Line::None, bottom = Line::None;
  static constexpr Borders all(Line line = Line::Solid) { return {line, line, line, line}; }
  bool operator==(const Borders&) const = default;
};

enum class Kind : quint8 {
  Label,
  Field,  ///< a label that shows the record's value named by `field`
  Picture,
  Line,  ///< from (left, top) to (left + width, top + height)
  Rectangle,
  Frame,    ///< moves, hides and shows what it holds
  BarCode,  ///< Code 128 of `text`
  QrCode,
};

/// One thing on the page. Reports write theirs as tables of these and change them while they run:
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
  bool canGrow = false;     ///< takes the height that its text needs, and its section with it
  bool fullHeight = false;  ///< as high as its section came out, so that a table row's cells end together
  bool shrinkFont = false;  ///< a text too long for its place is set smaller instead of cut
  bool visible = true;
  QImage picture;
  bool stretch = true;  ///< a picture fills its place; else it keeps its proportions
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
class Section {
 public:
  Section(SectionKind kind, int group) : kind(kind), group(group) {}
  const SectionKind kind;
  const int group;  ///< 1 for the outermost; 0 outside groups
  int height = 0;
  bool visible = true;
  bool canShrink = false;
  bool keepTogether = true;
  bool onEveryPage = false;  ///< a group header again at the top of each further page
  NewPage newPage = NewPage::None;

  Control& add(Control control);
  void add(std::span<const Control> controls);
  void remove(const QString& name);
  void clear();
  const std::vector<std::unique_ptr<Control>>& controls() const { return controls_; }
  Control* find(const QString& name) const;  ///< in any letter case

 private:
  std::vector<std::unique_ptr<Control>> controls_;
};

}  // namespace report
