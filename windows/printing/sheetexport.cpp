#include "windows/printing/sheetexport.h"

#include "office/workbook.h"
#include "system/numberformat.h"

namespace {

constexpr double kPoints = 0.75;  // of a pixel

office::Format formatOf(const grid::Grid& grid, int row, int column) {
  const auto edge = [&](Qt::Edge side) {
    using enum office::Edge;
    constexpr office::Edge kEdges[] = {None, Thin, Dotted, Medium};
    return kEdges[int(grid.border(row, column, side))];
  };
  const QFont font = grid.cellFont(row, column);
  const QColor back = grid.cellBack(row, column);
  const grid::Align align = grid.cellAlign(row, column);
  return {.font = font.family(),
          .size = font.pointSizeF(),
          .bold = font.bold(),
          .italic = font.italic(),
          .underline = font.underline(),
          .fill = back == grid.palette().color(QPalette::Base) ? QColor() : back,
          .left = edge(Qt::LeftEdge),
          .top = edge(Qt::TopEdge),
          .right = edge(Qt::RightEdge),
          .bottom = edge(Qt::BottomEdge),
          .align = Qt::AlignVCenter | (align == grid::Align::Centre  ? Qt::AlignHCenter
                                       : align == grid::Align::Right ? Qt::AlignRight
                                                                     : Qt::AlignLeft),
          .wrap = true};
}

/// A number keeps the places that it is shown with.
void write(office::Sheet& sheet, int row, int column, const QString& text, office::Format format,
           bool numbers) {
  const std::optional<double> number = numbers ? sys::parseNumber(text) : std::nullopt;
  if (!number) return sheet.write(row, column, text, format);
  format.number = office::numberFormatOf(text);
  sheet.write(row, column, *number, format);
}

}  // namespace

void ExportSheetToExcel(const grid::Grid& grid, const SheetShape& shape, const ReportTemplate& layout,
                        const QString& path) {
  const rptSheet paper(grid, shape, layout);
  const QList<int> columns = sheetColumns(grid, shape);
  QList<int> rows;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) rows << row;
  // How many of those that are written come before a row or column.
  const auto placeIn = [](const QList<int>& shown, int number) {
    return int(std::ranges::count_if(shown, [&](int other) { return other < number; }));
  };
  const int top = int(shape.titles.size());
  const auto lineOf = [&](int row) { return top + placeIn(rows, row); };

  office::Workbook book(paper.title);
  office::Sheet& sheet = book.addSheet(paper.title);
  sheet.landscape = paper.page.landscape;
  sheet.paper = paper.page.paper == report::Paper::A3 ? office::Sheet::A3 : office::Sheet::A4;
  for (int line = 0; line < top; ++line) sheet.write(line, 0, shape.titles[line], {.size = 14, .bold = true});
  for (int c = 0; c < columns.size(); ++c) sheet.setColumnWidth(c, grid.columnAt(columns[c]).width);
  for (int r = 0; r < rows.size(); ++r) {
    sheet.setRowHeight(top + r, grid.rowHeight(rows[r]) * kPoints);
    for (int c = 0; c < columns.size(); ++c)
      write(sheet, top + r, c, grid.shownText(rows[r], columns[c]), formatOf(grid, rows[r], columns[c]),
            columns[c] >= shape.firstNumbers);
  }

  // A merged cell may begin in a row or column that is left out.
  for (int row = 1; row <= grid.rowCount(); ++row)
    for (int column = 1; column <= grid.columnCount(); ++column) {
      const QSize span = grid.spanAt(row, column);
      if (span.width() * span.height() <= 1) continue;
      const QRect shown(QPoint(placeIn(columns, column), lineOf(row)),
                        QPoint(placeIn(columns, column + span.width()) - 1, lineOf(row + span.height()) - 1));
      if (shown.isEmpty()) continue;
      write(sheet, shown.top(), shown.left(), grid.shownText(row, column), formatOf(grid, row, column),
            column >= shape.firstNumbers);
      if (shown.size() != QSize(1, 1)) sheet.merge(shown.top(), shown.left(), shown.bottom(), shown.right());
    }

  const int firstHeading = lineOf(shape.firstHeading), behindHeadings = lineOf(shape.lastHeading + 1);
  if (shape.repeatsHeadings && behindHeadings > firstHeading)
    sheet.repeatRows(firstHeading, behindHeadings - 1);
  sheet.freeze(shape.firstHeading == 1 ? behindHeadings : 0, placeIn(columns, shape.repeatedColumns + 1));
  for (const int row : paper.pageBreaks()) sheet.beginPage(lineOf(row));
  book.save(path);
}
