#include "report/worddocument.h"

#include <QBuffer>
#include <QPainter>
#include <numeric>

#include "report/edges.h"
#include "report/textfit.h"

namespace report {

namespace {

constexpr int kSameEdge = 40;   // twips that edges may differ by and still be one
constexpr int kSeparator = 20;  // height of the paragraph that keeps two tables apart
constexpr int kLowestLine = 120;
constexpr int kBottomMargin = 200, kRoomToEnd = 150;
constexpr int kEmu = 635;  // units of drawings in a twip

/// Text between tags, with its line ends.
QString letters(const QString& text) {
  return office::escaped(text).replace(u'\n', "</w:t><w:br/><w:t xml:space=\"preserve\">");
}

QString hex(const QColor& colour) { return colour.name().mid(1); }

/// Of each line of a text, as high as on the page where there is room.
int lineHeight(const Document::Page& page, const Box& box, int room) {
  const int lines = std::max(1, int(box.lines));
  return std::min(Typeface::of(page.style(box).font).lineHeight(), std::max(kLowestLine, room / lines));
}

/// The text of a box as one paragraph, with free room above it.
QString paragraph(const Document::Page& page, const Box& box, int room, int above = 0) {
  const Style& style = page.style(box);
  constexpr const char* kAligns[] = {"left", "right", "center", "both"};
  const QString font =
      QStringLiteral(
          "<w:rPr><w:rFonts w:ascii=\"%1\" w:hAnsi=\"%1\" w:eastAsia=\"%1\" w:cs=\"%1\"/>%2%3%4"
          "<w:sz w:val=\"%6\"/>%5</w:rPr>")
          .arg(QString::fromUtf8(style.font.face).toHtmlEscaped(), style.font.bold ? "<w:b/>" : "",
               style.font.italic ? "<w:i/>" : "",
               style.colour == Qt::black ? QString()
                                         : QStringLiteral("<w:color w:val=\"%1\"/>").arg(hex(style.colour)),
               style.font.underline ? "<w:u w:val=\"single\"/>" : "")
          .arg(int(style.font.size * 2 + 0.01));  // never larger than on the page, where it just fits
  QString result = QStringLiteral(
                       "<w:p><w:pPr><w:spacing w:before=\"%4\" w:line=\"%1\" w:lineRule=\"exact\"/><w:jc "
                       "w:val=\"%2\"/>%3</w:pPr>")
                       .arg(lineHeight(page, box, room))
                       .arg(kAligns[int(style.align)], font)
                       .arg(above);
  const QString text = page.textOf(box);
  if (!text.isEmpty())
    result += QStringLiteral("<w:r>%1<w:t xml:space=\"preserve\">%2</w:t></w:r>").arg(font, letters(text));
  return result + "</w:p>";
}

/// `before` and `after`: further properties, on their side of its height.
QString spacer(int height, const QString& before = {}, const QString& content = {},
               const QString& after = {}) {
  return QStringLiteral(
             "<w:p><w:pPr>%1<w:spacing w:line=\"%2\" w:lineRule=\"exact\"/>"
             "<w:rPr><w:sz w:val=\"2\"/></w:rPr>%4</w:pPr>%3</w:p>")
      .arg(before)
      .arg(std::max(kSeparator, height))
      .arg(content, after);
}

QString borders(const Borders& borders) {
  const auto edge = [](const char* name, Line line) {
    constexpr const char* kLines[] = {"nil", "dotted", "single", "single"};
    return line == Line::None ? QString()
                              : QStringLiteral("<w:%1 w:val=\"%2\" w:sz=\"%3\" w:color=\"000000\"/>")
                                    .arg(name, kLines[int(line)])
                                    .arg(line == Line::Thick ? 12 : 4);
  };
  return "<w:tcBorders>" + edge("top", borders.top) + edge("left", borders.left) +
         edge("bottom", borders.bottom) + edge("right", borders.right) + "</w:tcBorders>";
}

/// Where the letters of a box stand, from the left to the right.
std::pair<int, int> inked(const Document::Page& page, const Box& box) {
  int left = box.left + box.width, right = box.left;
  for (quint32 i = box.line; i < box.line + box.lines; ++i) {
    const TextLine& line = page.lines[i];
    const double width =
        Typeface::of(page.style(box).font).width(QStringView(page.text).mid(line.start, line.length));
    left = std::min(left, line.left);
    right = std::max(right, line.left + int(width) + 1);
  }
  return {left, right};
}

int textBottom(const Document::Page& page, const Box& box) {
  return box.lines ? page.lines[box.line + box.lines - 1].baseline : box.top;
}

/// Where a table may end below a text.
int footOf(const Document::Page& page, const Box& box) {
  const Style& style = page.style(box);
  if (isLined(style) || style.rotation) return box.top + box.height;
  return textBottom(page, box) + int(style.font.size * 5);
}

}  // namespace

struct WordBody::Rows {
  std::vector<int> tops;
  std::vector<std::vector<const Cell*>> held;  ///< cells that reach into each row
  std::vector<std::unique_ptr<Cell>> cells;
  std::vector<const Box*> over;  ///< what found no room in the tables
  int spared = 0;                ///< height that each row gives up

  bool isFree(const Cell& cell) const {
    for (int row = cell.row; row <= cell.lastRow; ++row)
      for (const Cell* other : held[row])
        if (cell.left < other->right - kSameEdge && other->left < cell.right - kSameEdge) return false;
    return true;
  }
  void take(const Cell& cell) {
    cells.push_back(std::make_unique<Cell>(cell));
    for (int row = cell.row; row <= cell.lastRow; ++row) held[row].push_back(cells.back().get());
  }
};

void WordBody::sort(const Document::Page& page, Rows& rows) {
  std::vector<const Box*> boxes = page.cells(true);
  std::stable_partition(boxes.begin(), boxes.end(), [](const Box* box) { return box->length > 0; });
  std::erase_if(boxes, [&](const Box* box) {  // patches of colour are drawn
    const bool isPatch = box->length == 0 && page.style(*box).borders == Borders{};
    if (isPatch) rows.over.push_back(box);
    return isPatch;
  });
  for (const Box* box : boxes) rows.tops.push_back(box->top);
  rows.tops = edges(std::move(rows.tops), kSameEdge);
  rows.held.resize(rows.tops.size());
  for (const Box* box : boxes) {
    const bool lined = isLined(page.style(*box)), turned = page.style(*box).rotation;
    const int bottom = lined || turned ? box->top + box->height : textBottom(page, *box);
    Cell cell{box, box->left, box->left + box->width, nearest(rows.tops, box->top), 0};
    cell.lastRow = cell.row;
    while (cell.lastRow + 1 < int(rows.tops.size()) && rows.tops[cell.lastRow + 1] < bottom - kSameEdge)
      ++cell.lastRow;
    if (!rows.isFree(cell) && !lined && !turned) std::tie(cell.left, cell.right) = inked(page, *box);
    if (rows.isFree(cell))
      rows.take(cell);
    else
      rows.over.push_back(box);
  }
}

/// Room from one place of the page to the next, less what the places before took too much.
int WordBody::goOn(int planned, int needed) {
  const int height = std::max(needed, planned - late_);
  late_ += height - planned;
  return height;
}

/// How a table's cell looks in one of its rows, beside its width. `margin`: between its sides and its text.
QString WordBody::properties(const Document::Page& page, const Cell& cell, int row, int margin) {
  constexpr const char* kVAligns[] = {"top", "center", "bottom"};
  const Style& style = page.style(*cell.box);
  QString result;
  if (cell.lastRow > cell.row) result += cell.row == row ? "<w:vMerge w:val=\"restart\"/>" : "<w:vMerge/>";
  if (!(style.borders == Borders{})) result += borders(style.borders);
  if (style.back.isValid())
    result += QStringLiteral("<w:shd w:val=\"clear\" w:color=\"auto\" w:fill=\"%1\"/>").arg(hex(style.back));
  if (!style.rotation && cell.box->lines && page.lines[cell.box->line].left < cell.box->left + margin)
    result +=  // it just fits
        "<w:tcMar><w:left w:w=\"0\" w:type=\"dxa\"/><w:right w:w=\"0\" w:type=\"dxa\"/></w:tcMar>";
  if (style.rotation == 90 || style.rotation == 270)
    result += QStringLiteral("<w:textDirection w:val=\"%1\"/>").arg(style.rotation == 90 ? "btLr" : "tbRl");
  return result +
         QStringLiteral("<w:vAlign w:val=\"%1\"/>").arg(kVAligns[isLined(style) ? int(style.valign) : 0]);
}

QString WordBody::table(const Document::Page& page, const Rows& rows, int first, int last, int bottom) {
  std::vector<int> places;
  bool lined = false;
  for (int row = first; row <= last; ++row) {
    for (const Cell* cell : rows.held[row]) {
      places.push_back(cell->left);
      places.push_back(cell->right);
      lined = lined || isLined(page.style(*cell->box));
    }
  }
  const std::vector<int> columns = edges(std::move(places), kSameEdge);
  const int margin = lined ? 40 : 0;
  QString result =
      QStringLiteral(
          "<w:tbl><w:tblPr><w:tblW w:w=\"%1\" w:type=\"dxa\"/><w:tblInd w:w=\"%2\" w:type=\"dxa\"/>"
          "<w:tblLayout w:type=\"fixed\"/><w:tblCellMar><w:left w:w=\"%3\" w:type=\"dxa\"/>"
          "<w:right w:w=\"%3\" w:type=\"dxa\"/></w:tblCellMar></w:tblPr><w:tblGrid>")
          .arg(columns.back() - columns.front())
          .arg(columns.front() - margin_.x())
          .arg(margin);
  for (size_t i = 0; i + 1 < columns.size(); ++i)
    result += QStringLiteral("<w:gridCol w:w=\"%1\"/>").arg(columns[i + 1] - columns[i]);
  result += "</w:tblGrid>";

  const auto open = [&](int from, int to, const QString& properties) {
    result += QStringLiteral(
                  "<w:tc><w:tcPr><w:tcW w:w=\"%1\" w:type=\"dxa\"/><w:gridSpan w:val=\"%2\"/>%3</w:tcPr>")
                  .arg(columns[to] - columns[from])
                  .arg(to - from)
                  .arg(properties);
  };
  const auto planned = [&](int row) { return (row < last ? rows.tops[row + 1] : bottom) - rows.tops[row]; };
  const auto room = [&](const Cell& cell) {
    if (page.style(*cell.box).rotation) return INT_MAX;
    return cell.box->lines ? std::max(cell.box->height, planned(cell.row)) : cell.box->height;
  };
  const auto textHeight = [&](const Cell& cell) {
    return std::max(1, int(cell.box->lines)) * lineHeight(page, *cell.box, room(cell));
  };
  // The cell of a free text is often higher than its place on the page.
  const auto above = [&](const Cell& cell) {
    const Style& style = page.style(*cell.box);
    if (isLined(style) || style.rotation || !cell.box->lines) return 0;
    const int end = cell.lastRow < last ? rows.tops[cell.lastRow + 1] : bottom, top = rows.tops[cell.row];
    const int gap = page.lines[cell.box->line].baseline - Typeface::of(style.font).ascent() - top;
    return std::clamp(gap, 0, std::max(0, end - top - textHeight(cell)));
  };
  std::vector<int> heights(size_t(last) + 1);
  for (int row = first; row <= last; ++row) {
    int needed = kSeparator;
    for (const Cell* cell : rows.held[row]) {
      if (cell->lastRow > row || page.style(*cell->box).rotation) continue;
      const int before = std::accumulate(heights.begin() + cell->row, heights.begin() + row, 0);
      needed = std::max(needed, above(*cell) + textHeight(*cell) - before);
    }
    late_ += rows.spared;
    heights[size_t(row)] = goOn(planned(row), needed);
    result += QStringLiteral("<w:tr><w:trPr><w:trHeight w:val=\"%1\"/></w:trPr>").arg(heights[size_t(row)]);
    std::vector<const Cell*> cells = rows.held[row];
    std::sort(cells.begin(), cells.end(), [](const Cell* a, const Cell* b) { return a->left < b->left; });
    int column = 0;
    const auto fillTo = [&](int end) {
      if (end > column) {
        open(column, end, {});
        result += spacer(kSeparator) + "</w:tc>";
      }
      column = std::max(column, end);
    };
    for (size_t i = 0; i < cells.size(); ++i) {
      const Cell* cell = cells[i];
      const Style& style = page.style(*cell->box);
      const int from = std::min(std::max(column, nearest(columns, cell->left)), int(columns.size()) - 2);
      int to = std::max(nearest(columns, cell->right), from + 1);
      // A free text gets the room up to the next one: other programs' letters may need more than ours.
      if (!isLined(style) && style.align == Align::Left && cell->row == cell->lastRow &&
          cell->box->lines == 1)
        to = std::max(to,
                      i + 1 < cells.size() ? nearest(columns, cells[i + 1]->left) : int(columns.size()) - 1);
      fillTo(from);
      open(from, to, properties(page, *cell, row, margin));
      result +=
          (cell->row == row ? paragraph(page, *cell->box, room(*cell), above(*cell)) : spacer(kSeparator)) +
          "</w:tc>";
      column = to;
    }
    fillTo(int(columns.size()) - 1);
    result += "</w:tr>";
  }
  return result + "</w:tbl>";
}

QString WordBody::anchored(const QRect& place, bool behind, const QString& graphic) {
  ++drawings_;
  return QStringLiteral(R"(<w:r><mc:AlternateContent><mc:Choice Requires="wps">)"
                        R"(<w:drawing><wp:anchor distT="0" distB="0" distL="0" distR="0")"
                        R"( simplePos="0" relativeHeight="%1" behindDoc="%2")"
                        R"( locked="0" layoutInCell="1" allowOverlap="1">)"
                        R"(<wp:simplePos x="0" y="0"/><wp:positionH relativeFrom="page">)"
                        R"(<wp:posOffset>%3</wp:posOffset></wp:positionH>)"
                        R"(<wp:positionV relativeFrom="page"><wp:posOffset>%4</wp:posOffset></wp:positionV>)"
                        R"(<wp:extent cx="%5" cy="%6"/><wp:wrapNone/>)"
                        R"(<wp:docPr id="%1" name="%1"/><a:graphic>%7</a:graphic>)"
                        R"(</wp:anchor></w:drawing></mc:Choice></mc:AlternateContent></w:r>)")
      .arg(drawings_)
      .arg(behind ? 1 : 0)
      .arg(place.left() * kEmu)
      .arg(place.top() * kEmu)
      .arg(place.width() * kEmu)
      .arg(place.height() * kEmu)
      .arg(graphic);
}

/// A box that cannot be a cell: a line, a frame around texts, or a text over others.
QString WordBody::floating(const Document::Page& page, const Box& box) {
  const Style& style = page.style(box);
  const QRect place = box.rect().normalized();
  const bool isLine = box.kind == Box::Line;
  const Line line =
      isLine ? (style.borders.top == Line::None ? Line::Solid : style.borders.top)
             : std::max({style.borders.left, style.borders.top, style.borders.right, style.borders.bottom});
  QString outline = "<a:ln><a:noFill/></a:ln>";
  if (line != Line::None)
    outline = QStringLiteral("<a:ln w=\"%1\"><a:solidFill><a:srgbClr val=\"%2\"/></a:solidFill>%3</a:ln>")
                  .arg(penWidth(line) * kEmu)
                  .arg(isLine ? hex(style.colour) : "000000",
                       line == Line::Dotted ? "<a:prstDash val=\"sysDot\"/>" : "");
  const QString fill =
      !isLine && style.back.isValid()
          ? QStringLiteral("<a:solidFill><a:srgbClr val=\"%1\"/></a:solidFill>").arg(hex(style.back))
          : "<a:noFill/>";
  const bool falls = isLine && (box.width < 0) != (box.height < 0);
  QString shape =
      QStringLiteral(
          "<a:graphicData uri=\"http://schemas.microsoft.com/office/word/2010/wordprocessingShape\">"
          "<wps:wsp><wps:cNvSpPr/><wps:spPr><a:xfrm%1><a:off x=\"0\" y=\"0\"/><a:ext cx=\"%2\" "
          "cy=\"%3\"/></a:xfrm><a:prstGeom prst=\"%4\"><a:avLst/></a:prstGeom>%5%6</wps:spPr>")
          .arg(falls ? " flipV=\"1\"" : "")
          .arg(place.width() * kEmu)
          .arg(place.height() * kEmu)
          .arg(isLine ? "line" : "rect", fill, outline);
  if (box.length)
    shape += "<wps:txbx><w:txbxContent>" + paragraph(page, box, std::max(box.height, 240)) +
             "</w:txbxContent></wps:txbx>";
  shape +=
      QStringLiteral("<wps:bodyPr lIns=\"0\" tIns=\"0\" rIns=\"0\" bIns=\"0\"%1/></wps:wsp></a:graphicData>")
          .arg(style.rotation == 90    ? " vert=\"vert270\""
               : style.rotation == 270 ? " vert=\"vert\""
                                       : "");
  return anchored(place, box.length == 0, shape);
}

/// Whether texts are written over a picture.
bool isUnderTexts(const Document::Page& page, const Box& picture) {
  return std::any_of(&picture + 1, page.boxes.data() + page.boxes.size(), [&](const Box& later) {
    return later.length > 0 && later.rect().intersects(picture.rect());
  });
}

QString WordBody::picture(const Document::Page& page, const Box& box) {
  int& number = known_[{box.kind == Box::Code ? static_cast<const void*>(&page.palette->codes)
                                              : static_cast<const void*>(&page.palette->pictures),
                        box.content}];
  if (!number) {
    QByteArray content;
    if (box.kind == Box::Picture) {
      content = page.palette->pictures[box.content].file();
    } else {
      const Code& code = page.palette->codes[box.content];
      const int down =
          code.size.height() == 1 ? 1 : 8;  // a bar code is stretched, a square one must stay sharp
      QImage image(code.size.width() * 8, code.size.height() * down, QImage::Format_Mono);
      image.fill(1);
      QPainter painter(&image);
      painter.scale(8, down);
      painter.fillPath(code.dark, Qt::black);
      painter.end();
      QBuffer buffer(&content);
      image.save(&buffer, "PNG");
    }
    number = int(pictures_.size()) + 1;
    pictures_.push_back(
        {QStringLiteral("media/image%1.%2").arg(number).arg(content.startsWith("\x89PNG") ? "png" : "jpeg"),
         content});
  }
  return anchored(
      box.rect(), isUnderTexts(page, box),
      QStringLiteral(
          "<a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/picture\"><pic:pic>"
          "<pic:nvPicPr><pic:cNvPr id=\"%1\" name=\"%1\"/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill>"
          "<a:blip r:embed=\"p%1\"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr>"
          "<a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"%2\" cy=\"%3\"/></a:xfrm><a:prstGeom "
          "prst=\"rect\"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData>")
          .arg(number)
          .arg(box.width * kEmu)
          .arg(box.height * kEmu));
}

void WordBody::endSection(bool last) {
  const QString section =
      QStringLiteral(
          "<w:sectPr><w:pgSz w:w=\"%1\" w:h=\"%2\"%3/><w:pgMar w:top=\"%4\" w:right=\"%5\" w:bottom=\"%6\" "
          "w:left=\"%5\" w:header=\"0\" w:footer=\"0\" w:gutter=\"0\"/></w:sectPr>")
          .arg(size_.width())
          .arg(size_.height())
          .arg(size_.width() > size_.height() ? " w:orient=\"landscape\"" : "")
          .arg(margin_.y())
          .arg(margin_.x())
          .arg(kBottomMargin);
  body_ += (last ? section : spacer(kSeparator, {}, {}, section)).toUtf8();
}

QByteArray WordBody::addPage(const Document::Page& page) {
  Rows rows;
  sort(page, rows);
  const bool newSection = page.size != size_;
  if (newSection) {
    if (!size_.isEmpty()) endSection(false);
    size_ = page.size;
    margin_ = {size_.width() / 2, rows.tops.empty() ? 0 : std::max(0, rows.tops.front() - kSeparator)};
    for (const auto& cell : rows.cells) margin_.setX(std::clamp(cell->left, 0, margin_.x()));
  }

  QString drawings;
  for (const Box& box : page.boxes) {
    if (box.kind == Box::Line || std::ranges::count(rows.over, &box) > 0)
      drawings += floating(page, box);
    else if (box.kind != Box::Text)
      drawings += picture(page, box);
  }

  int at = margin_.y(), lowest = 0;
  late_ = 0;
  for (const auto& cell : rows.cells) lowest = std::max(lowest, footOf(page, *cell->box));
  // The rows of a page that is full to its foot give up some room: for the paragraph that ends it, and for
  // their lines, which some programs count beside them.
  const int count = int(rows.tops.size()), end = lowest + kRoomToEnd + count * kThin;
  if (const int excess = end - (size_.height() - kBottomMargin); excess > 0)
    rows.spared = excess / std::max(1, count) + 1;
  bool started = false;
  for (int first = 0; first < int(rows.tops.size());) {
    if (rows.held[first].empty()) {  // all that begins here found no room in the tables
      ++first;
      continue;
    }
    const auto lined = [&](int row) {
      return std::any_of(rows.held[row].begin(), rows.held[row].end(),
                         [&](const Cell* cell) { return isLined(page.style(*cell->box)); });
    };
    int last = first, bottom = rows.tops[first];
    for (int row = first; row <= last; ++row) {
      for (const Cell* cell : rows.held[row]) {
        last = std::max(last, cell->lastRow);
        bottom = std::max(bottom, footOf(page, *cell->box));
      }
      if (row == last && last + 1 < int(rows.tops.size()) && lined(last + 1) == lined(first)) ++last;
    }
    if (last + 1 < int(rows.tops.size())) bottom = std::min(bottom, rows.tops[last + 1] - kSeparator);
    body_ +=
        spacer(goOn(rows.tops[first] - at, kSeparator),
               started || newSection ? QString() : "<w:pageBreakBefore/>", started ? QString() : drawings)
            .toUtf8();
    body_ += table(page, rows, first, last, bottom).toUtf8();
    started = true;
    at = bottom;
    first = last + 1;
  }
  if (!started)
    body_ += spacer(kSeparator, newSection ? QString() : "<w:pageBreakBefore/>", drawings).toUtf8();
  return std::exchange(body_, {});
}

QByteArray WordBody::finish() {
  body_ += spacer(kSeparator).toUtf8();
  endSection(true);
  body_ += "</w:body>";
  return std::move(body_);
}

}  // namespace report
