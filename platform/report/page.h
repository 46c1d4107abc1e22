#pragma once
#include <QPainterPath>

#include "report/control.h"
#include "report/document.h"

namespace report {

/// What many things on the pages of a run have in common, kept once.
struct Style {
  Font font;
  QColor colour, back;
  Borders borders;
  Align align = Align::Left;
  VAlign valign = VAlign::Top;
  bool wrap = true;
  qint16 rotation = 0;
  bool operator==(const Style&) const = default;
};
size_t qHash(const Style& style, size_t seed = 0);

/// The dark squares of a bar or QR code, in modules.
struct Code {
  QSize size;
  QPainterPath dark;
};

/// A picture as small as it was in its file: a thousand photos fit into memory.
class Picture {
 public:
  explicit Picture(const QImage& image);
  QImage image() const;                               ///< the latest ones are kept ready
  const QByteArray& file() const { return packed_; }  ///< as PNG or JPEG

 private:
  QByteArray packed_;
  quint64 number_;
};

struct Palette {
  std::vector<Style> styles;
  std::vector<Picture> pictures;
  std::vector<Code> codes;
};

/// A thing in its place on the sheet, in twips.
struct Box {
  enum Kind : quint8 { Text, Picture, Code, Line };
  Kind kind = Text;
  Role role = Role::Body;
  quint32 style = 0;
  int left = 0, top = 0, width = 0, height = 0;
  quint32 content = 0;  ///< where its text begins in the page's, or its number in the palette
  quint32 length = 0;   ///< of the text, all of it, even where the place is too small to show it
  quint32 line = 0;     ///< its first line in the page's
  quint32 lines = 0;
  QRect rect() const { return {left, top, width, height}; }
};

/// A piece of a box's text that stands in one line. Of a turned text the places count from the middle of its
/// box.
struct TextLine {
  int left, baseline;
  quint32 start;  ///< in the page's text
  quint16 length;
  quint16 spread;  ///< sixteenths of a twip added to each blank, so that the line fills its place
};

/// A border, above everything else on the page.
struct Rule {
  report::Line line;
  bool upright;
  int at, from, to;
};

struct Document::Page {
  QSize size;
  bool begins = false;    ///< it is new because a rule says so, not because the one before was full
  bool ownSheet = false;  ///< it must not be printed on the back of the page before
  std::shared_ptr<const Palette> palette;
  std::vector<Box> boxes;  ///< in the order in which they are drawn
  std::vector<TextLine> lines;
  std::vector<Rule> rules;
  QString text;

  const Style& style(const Box& box) const { return palette->styles[box.style]; }
  std::vector<const Box*> texts() const;  ///< from top to bottom, left to right
  /// In the same order, with empty ones that have lines or a ground.
  std::vector<const Box*> cells(bool withRepeated) const;
  QString textOf(const Box& box) const {
    return box.kind == Box::Text ? text.mid(box.content, box.length) : QString();
  }
};

struct Document::Data {
  QString title;
  std::vector<std::shared_ptr<const Page>> pages;
};

/// The lowest twip that anything stands on.
int foot(const Document::Page& strip);

/// Puts the part of a strip between two heights on a page, with `from` at the height `top`. True when there
/// is more of it below.
bool paste(const Document::Page& strip, int from, int to, int left, int top, Role role, Document::Page& page);

/// Joins the borders that lie in one line. To be called when the page is full.
void joinRules(Document::Page& page);

/// Whether a text stands in a table, as far as one can see.
inline bool isLined(const Style& style) { return !(style.borders == Borders{}) || style.back.isValid(); }

constexpr const char* kNothingToPrint = "Báo cáo không có trang nào.";

constexpr int kThin = 10, kThick = 25;  // widths of lines
constexpr int penWidth(Line line) { return line == Line::Thick ? kThick : kThin; }

}  // namespace report
