#include <QScopedValueRollback>
#include <QSet>

#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "widgets/progress.h"
#include "windows/lists/files/clipimport.h"

bool gClipImportActive = false;

namespace lists {

using grid::RowName;

QList<Feed> feedsOf(const ColumnChoice& columns, const grid::Grid& destination) {
  QList<Feed> feeds;
  for (qsizetype i = 0; i < columns.size(); ++i)
    if (const int column = destination.column(columns[i]))
      if (!isRunningNumber(destination.columnAt(column))) feeds.append({i, column});
  return feeds;
}

void joinNames(QList<QStringList>& rows, ColumnChoice& columns, const grid::Grid& destination) {
  for (qsizetype second = 1; second < columns.size(); ++second) {
    const qsizetype first = columns.indexOf(columns[second]);
    if (columns[second].isEmpty() || first == second) continue;
    const grid::Column& column = destination.columnAt(columns[second]);
    if (!isNameOfPerson(column))
      throw Refusal("Hai cột cùng ghi vào cột \"" + column.caption + "\": chỉ chọn một.");
    for (QStringList& row : rows)
      if (row.size() > second) row[first] = (row[first] + ' ' + row[second]).simplified();
    columns[second].clear();
  }
}

bool takesPersons(const grid::Grid& destination) {
  for (int column = 1; column <= destination.columnCount(); ++column)
    if (destination.columnAt(column).names == RowName::Given) return true;
  return false;
}

namespace {

/// What is to change in the rows that are there.
struct Changes {
  QList<grid::Grid::Edit> edits;
  QList<ImportedCell> cells;  ///< where each of them comes from
};

Changes changesOf(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                  const QList<int>& targets) {
  const QList<Feed> feeds = feedsOf(columns, destination);
  // Codes and names stay as they are here, however the file writes them.
  const auto isKept = [&](int row, const Feed& feed, const QString& text) {
    const grid::Column& column = destination.columnAt(feed.to);
    const QString own = destination.text(row, feed.to);
    if (isCode(column)) return !own.isEmpty();
    return column.names == RowName::Title && NameMatchKey(own) == NameMatchKey(text);
  };
  Changes changes;
  for (qsizetype i = 0; i < rows.size(); ++i) {
    if (targets[i] <= 0) continue;
    for (const Feed& feed : feeds) {
      const QString text = rows[i].value(feed.from).trimmed();
      if (isKept(targets[i], feed, text) || destination.hasValue(targets[i], feed.to, text)) continue;
      changes.edits.append({targets[i], feed.to, text});
      changes.cells.append({int(i), int(feed.from)});
    }
  }
  return changes;
}

/// Rows for new records: first those that wait for a name or code already.
class NewRows {
 public:
  NewRows(grid::Grid& list, const Targets& targets)
      : list_(list),
        taken_(targets.rows.begin(), targets.rows.end()),
        waiting_(targets.byPlace ? 0 : list.rowCount()) {}

  int next() {
    while (++last_ <= waiting_)
      if (isFree(last_)) return last_;
    return list_.addRow();
  }

 private:
  bool isFree(int row) const {
    bool waits = !taken_.contains(row), isNamed = false;
    for (int column = 1; column <= list_.columnCount(); ++column) {
      const RowName names = list_.columnAt(column).names;
      if (names != RowName::Title && names != RowName::Typed) continue;
      isNamed = true;
      waits = waits && list_.text(row, column).isEmpty();
    }
    return waits && isNamed;
  }

  grid::Grid& list_;
  const QSet<int> taken_;
  const int waiting_;
  int last_ = 0;
};

}  // namespace

int countEmptied(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                 const Targets& targets) {
  const Changes changes = changesOf(rows, columns, destination, targets.rows);
  return int(std::ranges::count_if(changes.edits, [&](const grid::Grid::Edit& edit) {
    return edit.text.isEmpty() && !destination.isCellLocked(edit.row, edit.column);
  }));
}

ImportResult importRows(const QList<QStringList>& rows, const ColumnChoice& columns, grid::Grid& destination,
                        const Targets& targets) {
  ImportResult result;
  QList<int> places = targets.rows;
  NewRows newRows(destination, targets);
  for (qsizetype i = 0; i < places.size(); ++i) {
    if (places[i] == kUnknown) result.unknownRows << int(i);
    if (places[i] == kNewRow) places[i] = newRows.next();
  }
  if (targets.rows.contains(kNewRow)) destination.numberRows();
  const Changes changes = changesOf(rows, columns, destination, places);
  const QScopedValueRollback active(gClipImportActive, true);
  QList<qsizetype> refused;
  result.cells = destination.editCells(changes.edits, &refused);
  for (const auto& edit : changes.edits) result.emptied += edit.text.isEmpty();
  for (const qsizetype edit : refused) {
    result.refused << changes.cells[edit];
    result.emptied -= changes.edits[edit].text.isEmpty();
  }
  return result;
}

}  // namespace lists
