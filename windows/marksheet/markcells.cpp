#include "windows/marksheet/markcells.h"

#include <QTimer>

#include "rules/common/messages.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/entry/markstore.h"
#include "system/numberformat.h"
#include "windows/lists/files/clipimport.h"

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
  struct State {
    QList<EditedCell> edited;
    bool telling = false;
  };
  const auto state = std::make_shared<State>();
  QObject::connect(&grid, &grid::Grid::changing, &grid,
                   [&grid, state](int, int column, QString& text, bool& accept) {
                     if (grid.columnAt(column).kind != grid::Cell::Number) return;
                     try {
                       const std::optional<double> mark = grades::typedMark(text);
                       text = numberText(mark, grid.columnAt(column).format);
                     } catch (const Refusal& refusal) {
                       accept = false;
                       // Once for a whole pasted block, and not while the cell's editor is closing.
                       if (gClipImportActive || std::exchange(state->telling, true)) return;
                       QTimer::singleShot(0, &grid, [state, reason = QString(refusal.what())] {
                         ShowInfoMsg(reason);
                         state->telling = false;
                       });
                     }
                   });
  QObject::connect(&grid, &grid::Grid::changed, &grid, [&grid, state](int row, int column) {
    state->edited.append({row, grid.columnAt(column).key, grid.text(row, column)});
  });
  QObject::connect(&grid, &grid::Grid::changesFinished, &grid,
                   [state, store] { store(std::exchange(state->edited, {})); });
}

}  // namespace marksheet
