#include "windows/base/shownresults.h"

#include <QScopedValueRollback>

#include "rules/common/persons/listedstudents.h"
#include "sql/connection.h"
#include "sql/waiting.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/keptvalues.h"

namespace {

/// What a row is known by when the list is filled anew; nothing for sums and the like. Where a student stands
/// under several headings, the code beside his number tells which.
QString nameOf(const grid::Grid& grid, int row) {
  const QString key = grid.rowKey(row);
  return key.isEmpty() ? key : key + u'|' + grid.code(row, 1);
}

void tellNames(QString& news, const char* caption, QStringList& names) {
  constexpr int kNamed = 12;
  names.removeDuplicates();
  if (names.isEmpty()) return;
  news += '\n' + QString(caption) + names.mid(0, kNamed).join(", ") + (names.size() > kNamed ? "..." : ".");
  names.clear();
}

}  // namespace

/// A cell whose text isn't saved yet.
struct ShownResults::Typed {
  QString row, column;
  QString text, code;
  QString title;  ///< of its row
  quint64 action = 0;
};

/// A list as its user left it.
struct ShownResults::AsLeft {
  struct Row {
    QString line;
    bool isHidden = false;
    bool byHand = false;  ///< it is hidden, or shown, by the user
  };
  QHash<QString, Row> rows;
  QList<Typed> typed;
  QList<grid::Column> columns;  ///< from left to right
  bool byValues = true;         ///< only rows with the values that he chose are shown
};

void ShownResults::watch(grid::Grid& grid) { lists_.emplace_back(List{&grid}); }

void ShownResults::readBy(std::function<void()> read, Reading kind) {
  if (reading_) return;
  read_ = std::move(read);
  kind_ = kind;
  narrowedTo_ = gListChoice;
  if (read_) stored_.any();
  changedRows_.clear();
  kept_ = lost_ = {};
}

void ShownResults::noteFiltered(grid::Grid& grid) {
  List& list = *std::ranges::find(lists_, &grid, &List::grid);
  list.filteredOut.clear();
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowHidden(row)) list.filteredOut += nameOf(grid, row);
}

bool ShownResults::mayBeOld() const {
  const QScopedValueRollback unasked(sql::isUnasked, true);
  try {
    return read_ && (StoredNews(stored_).any() || kind_ == Reading::Elsewhere);
  } catch (const sql::Error& failure) {
    qWarning("news for a window: %s", failure.what());
    return false;
  }
}

void ShownResults::renew(bool storing, const std::function<void()>& number) {
  if (!read_ || reading_ ||
      std::ranges::any_of(lists_, [](const List& list) { return list.grid->isCellOpen(); }))
    return;
  if (!stored_.any() && kind_ != Reading::Elsewhere && !(storing && kind_ == Reading::Whole)) return;
  std::vector<AsLeft> left;
  for (const List& list : lists_) left.push_back(leave(list));
  {
    const QScopedValueRollback reading(reading_, true);
    const auto cohort = keepCohort(narrowedTo_.classes);  // it may have got a class since
    narrowedTo_.classes = gListChoice.classes;
    const QScopedValueRollback asRead(gListChoice, narrowedTo_);
    const StoredNews until = std::exchange(stored_, {});  // what fails is read once more
    // Where that fails, rows in which something typed waits come back. Others mustn't: their window may know
    // by then what a colleague has stored, and would take it for seen.
    const auto keep = kind_ == Reading::OnReturn ? &grid::Grid::keepPlaces : &grid::Grid::readAnew;
    keep(std::function(read_));  // the reading gives itself anew
    stored_ = until;
  }
  auto before = left.begin();
  for (List& list : lists_) grid::Grid::keepPlaces([&] { putBack(list, *before++); });
  number();
}

/// What a row showed when it was read, without its number; beside it what its user has typed since.
QString ShownResults::lineOf(const grid::Grid& grid, int row, QList<Typed>& typed) const {
  const bool holdsTyped = kind_ != Reading::AroundTyped && grid.isRowChanged(row);
  const QList<int> retyped = grid.retypedColumns(row);
  QString line;
  for (int column = 2; column <= grid.columnCount(); ++column) {
    const QString& key = grid.columnAt(column).key;
    QString text = grid.text(row, column);
    if (const auto read = holdsTyped ? grid.textBefore(row, column) : std::nullopt;
        read && (*read != text || retyped.contains(column))) {
      typed.append({nameOf(grid, row), key, text, grid.itemCode(row, column), RowTitle(grid, row),
                    grid.actionAt(row, column)});
      text = *read;
    }
    if (!text.isEmpty()) line += key + u'=' + text + u'\n';
  }
  return line;
}

ShownResults::AsLeft ShownResults::leave(const List& list) const {
  const grid::Grid& grid = *list.grid;
  AsLeft left;
  for (const int column : grid.columnOrder()) left.columns += grid.columnAt(column);
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (const QString name = nameOf(grid, row); !name.isEmpty()) {
      const bool isHidden = grid.isRowHidden(row);
      left.rows[name] = {lineOf(grid, row, left.typed), isHidden,
                         isHidden != list.filteredOut.contains(name)};
      left.byValues = left.byValues && (isHidden || hasKeptValues(grid, row));
    }
  std::ranges::stable_sort(left.typed, {}, &Typed::action);
  return left;
}

void ShownResults::putBack(List& list, const AsLeft& left) {
  grid::Grid& grid = *list.grid;
  putBackColumns(grid, left.columns);
  QHash<QString, AsLeft::Row> gone = left.rows;
  QSet<QString> changed;
  QHash<QString, int> rows;
  {
    const grid::Grid::Loading loading(grid);
    for (int row = 1; row <= grid.rowCount(); ++row) {
      const QString name = nameOf(grid, row);
      if (name.isEmpty()) continue;
      rows[name] = row;
      QList<Typed> none;
      const QString line = lineOf(grid, row, none);
      const auto before = left.rows.constFind(name);
      const bool isKnown = before != left.rows.cend();
      const bool isHidden =
          (isKnown && before->byHand ? before->isHidden : list.filteredOut.contains(name)) ||
          (left.byValues && !hasKeptValues(grid, row));
      if (isHidden != grid.isRowHidden(row)) grid.setRowVisible(row, !isHidden);
      if (!isKnown || before->line != line) changed += name;
      if (changed.contains(name) && !(isHidden && (!isKnown || before->isHidden))) changedRows_ += name;
      gone.remove(name);
    }
  }
  for (const auto& [name, row] : std::as_const(gone).asKeyValueRange())
    if (!row.isHidden) changedRows_ += name;

  // Ctrl+Z then takes them back as they were typed.
  for (qsizetype first = 0, next; first < left.typed.size(); first = next) {
    QList<grid::Grid::Edit> edits;
    for (next = first; next < left.typed.size() && left.typed[next].action == left.typed[first].action;
         ++next) {
      const Typed& cell = left.typed[next];
      edits.append({rows.value(cell.row), cell.column, cell.text, cell.code, true});
    }
    QList<qsizetype> refused;
    grid.editCells(edits, &refused);
    for (qsizetype i = first; i < next; ++i)
      if (const Typed& cell = left.typed[i]; refused.contains(i - first))
        lost_ += cell.title;
      else if (changed.contains(cell.row))
        kept_ += cell.title;
  }
}

/// The user's widths and places, and what he himself has hidden or shown.
void ShownResults::putBackColumns(grid::Grid& grid, const QList<grid::Column>& columns) {
  QList<int> order;
  for (const grid::Column& was : columns) {
    const int column = grid.column(was.key);
    if (column == 0) continue;
    order += column;
    const grid::Column& now = grid.columnAt(column);
    if (now.width != was.width)
      grid.changeColumn(column, [&](grid::Column& changed) { changed.width = was.width; });
    if (now.hidden != was.hidden && isChosenColumn(grid, column)) grid.setColumnVisible(column, !was.hidden);
  }
  QList<int> now = grid.columnOrder();
  now.removeIf([&](int column) { return !order.contains(column); });
  if (now != order) grid.setColumnOrder(order);
}

QString ShownResults::takeNews() {
  QString news;
  if (const qsizetype rows = std::exchange(changedRows_, {}).size(); rows > 0)
    news = QString("%1 dòng đã thay đổi so với lần đọc danh sách trước.").arg(rows);
  tellNames(news, "Đã có kết quả mới, nhưng vẫn giữ nội dung bạn nhập cho: ", kept_);
  tellNames(news, "Không giữ được nội dung bạn nhập cho: ", lost_);
  return news.trimmed();
}
