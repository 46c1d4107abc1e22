#include "reportlib/core/sheetreport.h"

#include "grid/listing.h"
#include "reportlib/core/gridmeasures.h"
#include "reportlib/core/gridreport.h"

using namespace report;

namespace {

constexpr int kTitleHeight = 420;
constexpr double kSmallest = 0.6;  // of its size, that a sheet shrinks to for a group to stay whole
constexpr double kReadable = 6.5;  // points that letters keep on a shrunk sheet, where their cells have room

Line lineOf(grid::Border border) {
  constexpr Line kLines[] = {Line::None, Line::Solid, Line::Dotted, Line::Thick};
  return kLines[int(border)];
}

}  // namespace

QList<int> sheetColumns(const grid::Grid& grid, const SheetShape& shape) {
  QList<int> columns = shownColumns(grid);
  columns.removeIf([&](int column) { return shape.leftOut.contains(column); });
  return columns;
}

rptSheet::rptSheet(const grid::Grid& grid, const SheetShape& shape, const ReportTemplate& layout)
    : grid_(grid), shape_(shape), layout_(layout) {
  title = shape.titles.value(0, "Danh sách");
  page = pageOf(layout);
  if (layout.Rep_InSoTrang) addPageNumbers();
  if (layout.layRep_InGio) addPrintTime();

  for (int row = 1; row <= grid.rowCount(); ++row)
    for (int column = 1; column <= grid.columnCount(); ++column)
      if (const QSize span = grid.spanAt(row, column); span != QSize(1, 1))
        for (int down = 0; down < span.height(); ++down)
          for (int across = 0; across < span.width(); ++across)
            anchors_.insert({column + across, row + down}, {column, row});

  const QList<int> columns = sheetColumns(grid, shape);
  int whole = 0;  // the width that must not be split
  for (const int column : columns)
    if (!layout.layRep_NhieuTrang || column <= shape.firstPageColumns) whole += widthOf(column);
  whole = std::max(whole, std::min(widestGroup(columns), int(page.printableWidth() / kSmallest)));
  scale_ = std::min(std::clamp(layout.layRep_TyLe, 10.0, 400.0) / 100,
                    double(page.printableWidth()) / std::max(whole, 1));
  for (const QList<int>& part : splitColumns(columns)) addLeaves(part, leaves_.isEmpty());
}

int rptSheet::widthOf(int column) const { return int(grid_.columnAt(column).width * kPixel * scale_); }

int rptSheet::heightOf(int row) const { return int(grid_.rowHeight(row) * kPixel * scale_); }

QList<int> rptSheet::pageBreaks() const { return breaks_; }

QPoint rptSheet::groupOf(int column) const {
  const QPoint cell(column, shape_.groupRow);
  return anchors_.value(cell, cell);
}

/// With the columns that stand before it on its page.
int rptSheet::widestGroup(const QList<int>& columns) const {
  int before = 0, widest = 0;
  QHash<QPoint, int> groups;
  for (const int column : columns) {
    if (column < shape_.firstNumbers)
      before += widthOf(column);
    else
      widest = std::max(widest, groups[groupOf(column)] += widthOf(column));
  }
  return before + widest;
}

QList<QList<int>> rptSheet::splitColumns(const QList<int>& columns) const {
  QList<int> repeated = columns;
  repeated.removeIf([this](int column) { return column > shape_.repeatedColumns; });
  QList<QList<int>> parts;
  for (qsizetype first = 0, end = 0; first < columns.size(); first = end) {
    const QList<int> before = parts.isEmpty() ? QList<int>() : repeated;
    int used = 0;
    for (const int column : before) used += widthOf(column);
    do used += widthOf(columns[end++]);
    while (end < columns.size() && used + widthOf(columns[end]) <= page.printableWidth());
    // Back to where the group begins that would be cut, unless the page has nothing else to show then.
    qsizetype whole = end;
    while (whole > first && end < columns.size() && groupOf(columns[whole - 1]) == groupOf(columns[end]))
      --whole;
    const int kept = parts.isEmpty() ? std::max(shape_.firstPageColumns, shape_.firstNumbers) : 0;
    if (whole > first && columns[whole - 1] >= kept) end = whole;
    parts << before + columns.mid(first, end - first);
  }
  return parts;
}

/// Each page takes a row of the table, however high it is.
void rptSheet::addLeaves(const QList<int>& columns, bool first) {
  const auto shownRows = [this](int from, int to) {
    QList<int> rows;
    for (int row = from; row <= to; ++row)
      if (grid_.isRowVisible(row)) rows << row;
    return rows;
  };
  const auto height = [this](const QList<int>& rows) {
    return std::accumulate(rows.begin(), rows.end(), 0,
                           [this](int sum, int row) { return sum + heightOf(row); });
  };
  const int room = page.printableHeight() - section(SectionKind::PageFooter).height -
                   int(shape_.titles.size()) * kTitleHeight;
  const QList<int> headings = shownRows(shape_.firstHeading, shape_.lastHeading);
  const QList<int> table = shownRows(shape_.lastHeading + 1, shape_.lastRow);
  // The foot stays in one piece, and with the last row of the table.
  QList<QList<int>> blocks;
  for (const int row : table) blocks << QList{row};
  const QList<int> foot = first ? shownRows(shape_.lastRow + 1, grid_.rowCount()) : QList<int>();
  if (blocks.isEmpty() || height(headings + blocks.last() + foot) > room)
    for (const int row : foot) blocks << QList{row};
  else
    blocks.last() += foot;

  leaves_.append({columns, (first ? shownRows(1, shape_.firstHeading - 1) : QList<int>()) + headings});
  for (qsizetype i = 0; i < blocks.size(); ++i) {
    if (i > 0 && height(leaves_.last().rows + blocks[i]) > room) {
      const bool headed = shape_.repeatsHeadings && blocks[i].first() <= shape_.lastRow;
      leaves_.append({columns, headed ? headings : QList<int>()});
      if (first) breaks_ << blocks[i].first();
    }
    leaves_.last().rows += blocks[i];
  }
}

Control rptSheet::cellAt(QPoint anchor, QPoint first, QPoint last) const {
  const int row = anchor.y(), column = anchor.x();
  const QFont font = grid_.cellFont(row, column);
  Control cell{.text = grid_.shownText(row, column),
               .font = {.face = faceNamed(font.family()),
                        .size = std::max(font.pointSizeF() * scale_, std::min(font.pointSizeF(), kReadable)),
                        .bold = font.bold(),
                        .italic = font.italic(),
                        .underline = font.underline()},
               .align = alignOf(grid_.cellAlign(row, column)),
               .valign = VAlign::Middle,
               .borders = {lineOf(grid_.border(first.y(), first.x(), Qt::LeftEdge)),
                           lineOf(grid_.border(first.y(), first.x(), Qt::TopEdge)),
                           lineOf(grid_.border(last.y(), last.x(), Qt::RightEdge)),
                           lineOf(grid_.border(last.y(), last.x(), Qt::BottomEdge))}};
  if (!layout_.layRep_maunoidung) copyColours(cell, grid_, row, column);
  return cell;
}

/// A record is a page. What a merged cell says stands on every page that has a piece of it.
bool rptSheet::fetch() {
  if (next_ == leaves_.size()) return false;
  const auto& [columns, rows] = leaves_[next_];
  Section& leaf = detail();
  leaf.clear();
  leaf.newPage = next_++ > 0 ? NewPage::Before : NewPage::None;
  int top = 0;
  for (const QString& line : shape_.titles) {
    leaf.add({.top = top,
              .width = page.printableWidth(),
              .height = kTitleHeight,
              .text = line,
              .font = layout_.Font_tenBC,
              .align = Align::Centre});
    top += kTitleHeight;
  }

  const auto cell = [&](qsizetype r, qsizetype c) { return QPoint(columns.value(c), rows.value(r)); };
  const auto anchor = [&](qsizetype r, qsizetype c) { return anchors_.value(cell(r, c), cell(r, c)); };
  for (qsizetype r = 0; r < rows.size(); top += heightOf(rows[r++])) {
    int left = 0;
    for (qsizetype c = 0; c < columns.size(); left += widthOf(columns[c++])) {
      const QPoint own = anchor(r, c);
      if (anchor(r - 1, c) == own || anchor(r, c - 1) == own) continue;
      int width = widthOf(columns[c]), height = heightOf(rows[r]);
      qsizetype right = c, bottom = r;
      while (anchor(r, right + 1) == own) width += widthOf(columns[++right]);
      while (anchor(bottom + 1, c) == own) height += heightOf(rows[++bottom]);
      Control control = cellAt(own, cell(r, c), cell(bottom, right));
      if (control.text.isEmpty() && !control.back.isValid() && control.borders == Borders()) continue;
      control.left = left;
      control.top = top;
      control.width = width;
      control.height = height;
      leaf.add(std::move(control));
    }
  }
  leaf.height = top;
  return true;
}
