#include "windows/marksheet/markcells.h"

#include "rules/common/texts/celltexts.h"
#include "rules/grades/entry/markstore.h"
#include "windows/base/guarded.h"

using grades::Process;

namespace marksheet {

QColor colour::of(Process state) {
  switch (state) {
    case Process::Exempt:
      return {192, 192, 192};
    case Process::Deferred:
      return {128, 128, 255};
    case Process::Banned:
      return {244, 207, 156};
    case Process::Restudied:
      return kRestudy;
    case Process::Normal:
      break;
  }
  return {};
}

void putMark(grid::Grid& grid, int row, grid::Grid::Col column, std::optional<double> mark, double pass,
             QColor low) {
  const grid::Column& about = grid.columnAt(column);
  const QString text = numberText(mark, about.format);
  const bool isLow = mark && text.toDouble() < pass;
  grid.setText(row, column, text);
  grid.setCellColours(row, column, isLow ? low : QColor());
  QFont font = grid.font();
  font.setBold(isLow || !about.formula.isEmpty());
  if (font != grid.cellFont(row, column)) grid.setCellFont(row, column, font);
}

void takeMarks(grid::Grid& grid, const std::function<void(const QList<EditedCell>&)>& store) {
  const auto edited = std::make_shared<QList<EditedCell>>();
  QObject::connect(
      &grid, &grid::Grid::changing, &grid, [&grid](int, int column, QString& text, bool& accept) {
        if (grid.columnAt(column).kind != grid::Cell::Number) return;
        accept = guarded("takeMarks",
                         [&] { text = numberText(grades::typedMark(text), grid.columnAt(column).format); });
      });
  QObject::connect(&grid, &grid::Grid::changed, &grid, [&grid, edited](int row, int column) {
    edited->append({row, grid.columnAt(column).key, grid.text(row, column)});
  });
  QObject::connect(&grid, &grid::Grid::changesFinished, &grid,
                   [edited, store] { store(std::exchange(*edited, {})); });
}

}  // namespace marksheet
