#include "windows/base/gridhelpers.h"

#include <QFileInfo>
#include <functional>

#include "grid/listing.h"
#include "rules/common/gridsettings.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "windows/base/chosencolumns.h"

namespace {

constexpr QRgb kHeaderBack = 0xffe0e0e0;
constexpr int kWidestColumn = 5000;  // that a stored width is taken for
/// The sheet of component marks is printed alike on every workstation: its column widths lie in the database,
/// too.
const QString kSharedLayout = "InbangdiemThanhPhan";

constexpr char kNoRow[] = "Chọn một dòng trong danh sách trước.";
constexpr char kCaption[] = "ingrid", kVisibility[] = "inCotgrid";

QString captionKey(const grid::Grid& grid, const QString& window) {
  return kCaption + window + grid.objectName();
}

QString visibilityKey(const grid::Grid& grid, const QString& window) {
  return kVisibility + window + grid.objectName();
}

/// Hands over what is stored under `key` for the columns of the grid: the school's values first, so that the
/// user's own ones take their places. All that is stored for a window is read at once, and so once for its
/// opening.
void eachStored(const grid::Grid& grid, const QString& window, const QString& key,
                const std::function<void(int column, const QString& value)>& take) {
  QStringList starts;
  for (const QString& whose : {QString(), gMaHs})
    for (const char* what : {kCaption, kVisibility}) starts += whose + what + window;
  const QList<GridSetting> stored = gridSettings(starts);
  for (const QString& start : {key, gMaHs + key})
    for (const auto& [name, value] : stored) {
      const int column =
          name.startsWith(start, Qt::CaseInsensitive) ? grid.column(name.mid(start.size())) : 0;
      if (column > 0 && !value.isEmpty()) take(column, value);
    }
}

void keepSharedLayout(const grid::Grid& grid) {
  QList<SharedColumn> columns;
  for (const int number : grid.columnOrder())
    if (const grid::Column& column = grid.columnAt(number); !column.hidden)
      columns.append({column.key, column.caption, column.width});
  saveSharedLayout(kSharedLayout, columns);
}

void loadSharedLayout(grid::Grid& grid) {
  const QList<SharedColumn> stored = sharedLayout(kSharedLayout);
  if (stored.isEmpty()) return;
  for (int column = 1; column <= grid.columnCount(); ++column) grid.setColumnVisible(column, false);
  for (const SharedColumn& shown : stored) {
    grid.changeColumn(shown.key, [&](grid::Column& column) {
      column.hidden = false;
      if (shown.width > 0) column.width = shown.width;
    });
    grid.moveColumn(shown.key, 0);
  }
}

}  // namespace

void showNamesWhole(grid::Grid& grid) {
  grid.showWhole({"hoten", "hoten1", "hoten11", "ho1ten", "magv", "_magv", "gv", "gvcn", "giaovien",
                  "nguoithu", "tenlop", "lop"});
}

void ApplyColCaptions(grid::Grid& grid, const QString& window) {
  ApplyColCaptionsOutside(grid, window, grid.columnCount() + 1, grid.columnCount() + 1);
}

void ApplyColCaptionsOutside(grid::Grid& grid, const QString& window, int first, int last) {
  grid.setHeaderColour(QColor::fromRgb(kHeaderBack));
  eachStored(grid, window, captionKey(grid, window), [&](int column, const QString& caption) {
    if (column < first || column >= last)
      grid.changeColumn(column, [&](grid::Column& changed) { changed.caption = caption; });
  });
}

void KeepColCaption(const grid::Grid& grid, const QString& window, const QString& column,
                    const QString& caption) {
  SetConfig(captionKey(grid, window) + column, caption, {}, Scope::User);
}

void ApplyColVisibility(grid::Grid& grid, const QString& window) {
  QHash<int, int> places;
  eachStored(grid, window, visibilityKey(grid, window), [&](int column, const QString& value) {
    // Width; "1" for a shown column, "0" for a hidden one, nothing where that is left to the window; and its
    // place, which older versions did not keep.
    const QStringList parts = value.split("||");
    if (parts.size() < 2) return;
    grid.changeColumn(column, [&](grid::Column& changed) {
      if (const int width = int(parts[0].toDouble()); width > 0 && width <= kWidestColumn)
        changed.width = width;
      if (const QString shown = parts[1].trimmed(); !shown.isEmpty()) changed.hidden = shown != "1";
    });
    if (const int place = parts.value(2).toInt(); place > 0) places[column] = place;
  });
  QList<int> order = places.keys();
  std::ranges::sort(order, {}, [&](int column) { return std::pair(places[column], column); });
  grid.setColumnOrder(order);
}

void KeepColVisibility(const grid::Grid& grid, const QString& window) {
  if (grid.layoutName() == kSharedLayout) return;  // a paper's columns aren't those to work in
  QHash<int, QString> shown;
  eachStored(grid, window, visibilityKey(grid, window),
             [&](int column, const QString& value) { shown[column] = value.section("||", 1, 1); });
  const QString key = gMaHs + visibilityKey(grid, window);
  QList<GridSetting> kept;
  for (const int number : grid.columnOrder()) {
    const grid::Column& column = grid.columnAt(number);
    if (isChosenColumn(grid, number)) shown[number] = column.hidden ? "0" : "1";
    kept.append({key + column.key,
                 QString("%1||%2||%3").arg(column.width).arg(shown.value(number)).arg(kept.size() + 1)});
  }
  saveGridSettings(kept);
}

QList<grid::Column> withCaption(std::span<const grid::Column> columns, const char* key,
                                const QString& caption) {
  QList<grid::Column> list(columns.begin(), columns.end());
  for (grid::Column& column : list)
    if (column.key == QLatin1String(key)) column.caption = caption;
  return list;
}

void ResetGridColWidths(grid::Grid& grid, int extra) {
  constexpr int kGap = 3;
  for (int column = 2; column <= grid.columnCount(); ++column) {
    grid.fitColumn(column);
    grid.changeColumn(column, [&](grid::Column& changed) {
      changed.width = changed.caption.isEmpty() ? kGap : changed.width + extra;
    });
  }
}

QString JoinLayoutValues(const QString& codes, const QString& unit, const QString& heading,
                         const QString& above) {
  return QStringList{codes, unit, " ", heading, above}.join("||");
}

QString gridLayoutFile(const grid::Grid& grid) { return sys::appFolder() + grid.layoutName() + ".bml"; }

void KeepGridLayout(const grid::Grid& grid) {
  grid.layoutName() == kSharedLayout ? keepSharedLayout(grid) : grid.saveLayout(gridLayoutFile(grid));
}

void LoadGridLayout(grid::Grid& grid) {
  if (grid.layoutName() == kSharedLayout) return loadSharedLayout(grid);
  const QString path = gridLayoutFile(grid);
  if (grid.layoutName().isEmpty() || !QFileInfo::exists(path) || grid.loadLayout(path)) return;
  static QSet<QString> told;  // a window that is opened ten times a day tells it once
  if (told.contains(path)) return;
  told << path;
  ShowInfoMsg(QString("Định dạng lưới trong tệp %1 bị hỏng, đã dùng định dạng mặc định. Lệnh \"Lưu định dạng "
                      "lưới\" sẽ thay tệp đó.")
                  .arg(QFileInfo(path).fileName()));
}

QString RowTitle(const grid::Grid& grid, int row) {
  QString first;
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    const QString text = grid.text(row, column).trimmed();
    if (shown.names == grid::RowName::Title && !text.isEmpty())
      return shown.kind == grid::Cell::RowNumber ? shown.caption + ' ' + text : text;
    if (first.isEmpty() && shown.kind == grid::Cell::Text) first = text;
  }
  return first;
}

QString RowNames(const grid::Grid& grid, const QList<int>& rows, grid::Grid::Col column) {
  constexpr int kNamed = 12;
  QString names;
  for (const int row : rows.mid(0, kNamed)) names += '\n' + grid.shownText(row, column).simplified();
  if (rows.size() > kNamed) names += QString("\n... và %1 dòng nữa").arg(rows.size() - kNamed);
  return names;
}

int chosenRow(const grid::Grid& grid) {
  if (grid.currentRow() == 0) throw Refusal(kNoRow);
  return grid.currentRow();
}

QList<int> chosenRows(const grid::Grid& grid) {
  const QList<int> rows = grid.selectedRows();
  if (rows.isEmpty()) throw Refusal(kNoRow);
  return rows;
}

void tellStoredAtOnce(grid::Grid& list) {
  QObject::connect(&list, &grid::Grid::undoPressed, &list, [] {
    ShowInfoMsg("Những gì nhập ở đây được lưu ngay, nên Ctrl+Z không lấy lại được. Hãy nhập lại như cũ.");
  });
}

void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup) {
  const QList<int> rows = shownRows(grid);
  const qsizetype place = rows.indexOf(chosenRow(grid));
  if (place < 0 || rows.size() < 2) return;
  const qsizetype steps = direction == Move::Up ? rows.size() - 1 : 1;
  const int row = rows[place], target = rows[(place + steps) % rows.size()];
  if (inGroup && grid.rowLevel(row) != grid.rowLevel(target)) return;
  grid.swapRows(row, target);
  grid.setCurrentCell(target, grid.currentColumn());
}

void TickHeadings(grid::Grid& grid, grid::Grid::Col column) {
  const grid::Grid::Loading loading(grid);
  for (int row = grid.rowCount(); row >= 1; --row) {  // from below: the headings in between are right already
    const QList<int> rows = rowsUnder(grid, row);
    if (!rows.isEmpty())
      grid.setChecked(row, column,
                      std::ranges::all_of(rows, [&](int below) { return grid.isChecked(below, column); }));
  }
}

void MarkHocBongRows(grid::Grid& grid, bool onlyThose, int firstRow) {
  const grid::Grid::Loading loading(grid);
  for (int row = firstRow; row <= grid.rowCount(); ++row)
    grid.setRowVisible(row, !onlyThose || !grid.text(row, "muchb").isEmpty());
}

void HideTickedRows(grid::Grid& grid, const char* tick, bool hide) {
  const grid::Grid::Loading loading(grid);
  for (int row = 1; row <= grid.rowCount(); ++row)
    grid.setRowVisible(row, !(hide && grid.isChecked(row, tick)));
  grid.numberRows();
}
