#include "grid/listing.h"
#include "office/workbook.h"
#include "report/textfit.h"
#include "reportlib/core/gridmeasures.h"
#include "system/numberformat.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/menu/gridactions.h"

using namespace lists;
using office::Edge;
using office::Format;

namespace {

constexpr QRgb kHeaderBack = 0xffe0e0e0;
constexpr double kPoints = 0.9;  // of the sheet for a pixel of the screen
constexpr int kMargins = 12;     // pixels of a cell beside its text

Format lined(Format format) {
  format.left = format.top = format.right = format.bottom = Edge::Thin;
  return format;
}

Qt::Alignment alignmentOf(grid::Align align) {
  return Qt::AlignVCenter | (align == grid::Align::Right    ? Qt::AlignRight
                             : align == grid::Align::Centre ? Qt::AlignHCenter
                                                            : Qt::AlignLeft);
}

/// What the office program can calculate with; codes stay texts with all their zeros.
QVariant valueOf(const grid::Grid& grid, int row, const grid::Column& column) {
  const QString text = grid.text(row, column.key);
  switch (column.kind) {
    case grid::Cell::Number:
    case grid::Cell::RowNumber:
      if (const auto number = sys::parseNumber(text)) return *number;
      return text;
    case grid::Cell::Check:
      return text == "1" ? QString("x") : QString();
    default:
      if (const auto number = column.format.isEmpty() ? std::nullopt : sys::parseNumber(text)) return *number;
      // Days of birth stand in columns of texts, as of some only the year is known.
      if (const QDate day = office::shownDay(text); day.isValid()) return day;
      return text;
  }
}

/// As on the screen, but texts that are cut there are seen whole, within reason: a sheet has room.
int widthOf(const grid::Grid& grid, const QList<int>& rows, int number) {
  constexpr int kWidest = 420;
  const grid::Column& column = grid.columnAt(number);
  if (column.kind == grid::Cell::Memo || column.kind == grid::Cell::Check) return column.width;
  const report::Typeface& face = report::Typeface::of({.size = Format().size});
  double needed = 0;
  for (const int row : rows)
    if (grid.spanAt(row, number) == QSize(1, 1) && !isHeadingRow(grid, row))
      needed = std::max(needed, face.width(grid.text(row, number)));
  return std::max(column.width, std::min(int(needed) / kPixel + kMargins, kWidest));
}

/// The grid writes thousands with blanks, "### ### ###", and texts as they are.
QString numberFormat(const grid::Column& column, const QVariant& value, const QString& text) {
  if (column.kind == grid::Cell::Text && value.typeId() == QMetaType::Double)
    return office::numberFormatOf(text);
  if (column.kind != grid::Cell::Number) return {};
  return column.format.contains('#') ? QString("#,##0") : column.format;
}

/// Over all columns, in a row as high as its lines: office programs don't fit one to a merged cell.
void writeTitle(const QString& title, int columns, int width, office::Sheet& sheet) {
  constexpr double kSize = 14, kLine = 19, kHighest = 409;  // of any row in Excel
  const report::FittedText fitted = report::breakLines(
      report::printable(title), {.size = kSize, .bold = true}, (width - kMargins) * kPixel, true);
  const qsizetype lines = qsizetype(fitted.lines.size());
  sheet.write(0, 0, title, {.size = kSize, .bold = true, .align = Qt::AlignCenter, .wrap = lines > 1});
  if (columns > 1) sheet.merge(0, 0, 0, columns - 1);
  if (lines > 1) sheet.setRowHeight(0, std::min(double(lines) * kLine, kHighest));
}

/// Captions, those of neighbours with one group under the group's. The number of rows they take.
int writeCaptions(const grid::Grid& grid, const QList<int>& columns, int top, office::Sheet& sheet) {
  const Format caption =
      lined({.bold = true, .fill = QColor::fromRgb(kHeaderBack), .align = Qt::AlignCenter, .wrap = true});
  const bool anyGroup =
      std::ranges::any_of(columns, [&](int column) { return !grid.columnAt(column).group.isEmpty(); });
  const int last = top + anyGroup;
  for (qsizetype first = 0, next = 0; first < columns.size(); first = next) {
    const QString group = grid.columnAt(columns[first]).group;
    do ++next;
    while (!group.isEmpty() && next < columns.size() && grid.columnAt(columns[next]).group == group);
    if (!group.isEmpty()) {
      sheet.write(top, int(first), group, caption);
      if (next - first > 1) sheet.merge(top, int(first), top, int(next) - 1);
    }
    for (qsizetype i = first; i < next; ++i) {
      const int row = group.isEmpty() ? top : last;
      sheet.write(row, int(i), grid.columnAt(columns[i]).caption, caption);
      if (row < last) sheet.merge(row, int(i), last, int(i));
    }
  }
  // As on the screen, in the sheet's larger letters; office programs don't fit rows when they open a file.
  constexpr double kGroup = 18;
  const double height = grid.headerHeight() * kPoints;
  if (anyGroup) sheet.setRowHeight(top, kGroup);
  sheet.setRowHeight(last, std::max(kGroup, anyGroup ? height - kGroup : height));
  return last - top + 1;
}

}  // namespace

void ExportGridToExcel(const grid::Grid& grid, const QString& path) {
  const QString title = grid.title().isEmpty() ? QString("Danh sách") : grid.title();
  const QList<int> columns = shownColumns(grid);
  QList<int> rows;
  QMap<int, int> steps;  // levels of the grid as steps of the workbook's outline
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) {
      rows << row;
      steps[grid.rowLevel(row)] = 0;
    }
  int step = 0;
  for (int& level : steps) level = step++;

  const QPalette screen = grid.palette();  // its own colours stay behind: the sheet has white paper
  office::Workbook book(title);
  office::Sheet& sheet = book.addSheet(title);
  int width = 0;
  for (qsizetype i = 0; i < columns.size(); ++i) {
    const int column = widthOf(grid, rows, columns[i]);
    sheet.setColumnWidth(int(i), column);
    width += column;
  }
  int top = 0;
  if (!grid.title().isEmpty() && !columns.isEmpty()) {
    writeTitle(grid.title(), int(columns.size()), width, sheet);
    top = 2;
  }
  constexpr int kUpright = 900;  // pixels that can still be read on A4 paper
  sheet.landscape = width > kUpright;
  const int captions = writeCaptions(grid, columns, top, sheet);
  sheet.repeatRows(top, top + captions - 1);
  top += captions;
  sheet.freeze(top);

  for (qsizetype r = 0; r < rows.size(); ++r) {
    const int row = rows[r], line = top + int(r);
    if (steps.size() > 1) sheet.setRowLevel(line, steps[grid.rowLevel(row)]);
    for (qsizetype c = 0; c < columns.size(); ++c) {
      const grid::Column& column = grid.columnAt(columns[c]);
      const QSize span = grid.spanAt(row, columns[c]);
      if (span.isEmpty()) continue;  // covered by its neighbour
      const QFont font = grid.cellFont(row, columns[c]);
      const QColor back = grid.cellBack(row, columns[c]), fore = grid.cellFore(row, columns[c]);
      const QVariant value = valueOf(grid, row, column);
      sheet.write(
          line, int(c), value,
          lined({.bold = font.bold() || isHeadingRow(grid, row),
                 .italic = font.italic(),
                 .colour = fore == screen.color(QPalette::Text) ? QColor(Qt::black) : fore,
                 .fill = back == screen.color(QPalette::Base) ? QColor() : back,
                 .align = column.kind == grid::Cell::Check ? Qt::AlignCenter
                                                           : alignmentOf(grid.cellAlign(row, columns[c])),
                 .wrap = column.kind == grid::Cell::Memo,
                 .number = numberFormat(column, value, grid.text(row, column.key))}));
      // A merged cell ends with the last of its rows and columns that is shown.
      qsizetype lastRow = r, lastColumn = c;
      while (lastRow + 1 < rows.size() && rows[lastRow + 1] < row + span.height()) ++lastRow;
      while (lastColumn + 1 < columns.size() && lastColumn + 1 < c + span.width() &&
             grid.spanAt(row, columns[lastColumn + 1]).isEmpty())
        ++lastColumn;
      if (lastRow > r || lastColumn > c) sheet.merge(line, int(c), top + int(lastRow), int(lastColumn));
      if (column.kind == grid::Cell::Memo && lastRow > r)  // no office program fits rows to a merged cell
        for (qsizetype i = r; i <= lastRow; ++i)
          sheet.setRowHeight(top + int(i), grid.rowHeight(rows[i]) * kPoints);
    }
  }
  book.save(path);
}
