#include <QScopedValueRollback>
#include <ranges>

#include "grid/private.h"
#include "system/numberformat.h"

// Every change that a user makes, typed, pasted, chosen or cleared, takes the way through `take` or
// `takeItem`.

namespace grid {
namespace {

/// "5/3/95", "05.03.1995", "050395" and "1995-03-05" are the fifth of March 1995. Two digits of a year mean
/// 1950 to 2049, as the database reads them.
std::optional<QString> readDate(const QString& text) {
  static const QRegularExpression kForms(QStringLiteral(R"(^(?:(\d{1,2})[-/. ](\d{1,2})[-/. ](\d{4}|\d{2})|)"
                                                        R"((\d{2})(\d{2})(\d{4}|\d{2})|)"
                                                        R"((\d{4})-(\d{1,2})-(\d{1,2}))$)"));
  const QRegularExpressionMatch match = kForms.match(text);
  if (!match.hasMatch()) return {};
  const auto part = [&match](int group) { return match.captured(group).toInt(); };
  int day = part(1) + part(4) + part(9), month = part(2) + part(5) + part(8),
      year = part(3) + part(6) + part(7);
  if (year < 100) year += year < 50 ? 2000 : 1900;
  const QDate date(year, month, day);
  return date.isValid() ? std::optional(date.toString(u"dd/MM/yyyy")) : std::nullopt;
}

/// Money and other whole numbers have nothing behind a point, so that one parts thousands.
bool holdsWhole(const Column& column) { return !column.format.isEmpty() && !column.format.contains(u'.'); }

/// The form in which a column keeps what was typed; nothing when it cannot be that.
std::optional<QString> inForm(const Column& column, const QString& typed) {
  const QString text = typed.trimmed();
  switch (column.kind) {
    case Cell::Number: {
      if (text.isEmpty()) return text;
      const std::optional<double> number =
          holdsWhole(column) ? sys::parseAmount(text) : sys::parseNumber(text);
      return number ? std::optional(sys::formatNumber(*number, {})) : std::nullopt;
    }
    case Cell::Date:
      return text.isEmpty() ? text : readDate(text);
    case Cell::Check:
      if (text.isEmpty() || text == u"0" || text.compare(u"false", Qt::CaseInsensitive) == 0)
        return QStringLiteral("0");
      if (text == u"1" || text.compare(u"x", Qt::CaseInsensitive) == 0 ||
          text.compare(u"true", Qt::CaseInsensitive) == 0)
        return QStringLiteral("1");
      return {};
    default:
      return typed;
  }
}

constexpr size_t kUndoSteps = 50;

const ui::ComboItem* findItem(const ui::ComboItems& items, const QString& typed) {
  const QString text = typed.trimmed();
  for (const auto part : {&ui::ComboItem::text, &ui::ComboItem::key})
    for (const ui::ComboItem& item : items)
      if (!item.heading && (item.*part).trimmed().compare(text, Qt::CaseInsensitive) == 0) return &item;
  return nullptr;
}

}  // namespace

bool Grid::Private::isLocked(int row, int column) const {
  return !editable || columns[column - 1].kind == Cell::RowNumber || q->isCellLocked(row, column);
}

bool Grid::Private::mayEdit(int row, int column) {
  if (!isCell(row, column) || isLocked(row, column)) return false;
  // The window's own editor was opened by this very question.
  if (editor.foreign && editor.row == row && editor.column == column) return true;
  bool allow = true;
  if (!silent()) emit q->editing(row, column, allow);
  return allow && isCell(row, column);
}

Grid::Private::Refusal Grid::Private::take(int row, int column, const QString& typed) {
  const ColumnData& about = columns[column - 1];
  QString text = inForm(about, typed).value_or(typed);
  if (text == rows[row - 1]->text(column)) return Refusal::None;
  bool accept = true;
  if (!silent()) emit q->changing(row, column, text, accept);
  if (!accept || !isCell(row, column)) return Refusal::ByWindow;

  // What the window put in its place is held to the same rules.
  const std::optional<QString> taken = inForm(columns[column - 1], text);
  if (!taken) return Refusal::BadText;
  const int limit = columns[column - 1].maxLength;
  if (limit > 0 && taken->size() > limit) return Refusal::TooLong;
  if (columns[column - 1].kind != Cell::List) {
    write(row, column, *taken, nullptr);
    return Refusal::None;
  }
  if (taken->trimmed().isEmpty()) {
    const ui::ComboItem none;
    write(row, column, {}, &none);
    return Refusal::None;
  }
  const ui::ComboItems choices = itemsOf(row, column);
  const ui::ComboItem* item = findItem(choices, *taken);
  if (!item) return Refusal::BadText;
  write(row, column, item->text, item);
  return Refusal::None;
}

Grid::Private::Refusal Grid::Private::takeItem(int row, int column, const ui::ComboItem& item) {
  const Row& here = *rows[row - 1];
  const CellExtra* extra = here.extra(column);
  if (here.text(column) == item.text && (extra ? extra->code.toString() : QString()) == item.key)
    return Refusal::None;
  QString text = item.text;
  bool accept = !item.heading;
  if (accept && !silent()) emit q->changing(row, column, text, accept);
  if (!accept || !isCell(row, column)) return Refusal::ByWindow;
  write(row, column, text, &item);
  return Refusal::None;
}

void Grid::Private::write(int row, int column, const QString& text, const ui::ComboItem* item) {
  Row& here = *rows[row - 1];
  const CellExtra* old = here.extra(column);
  const bool sameItem = !item || (old ? old->code.toString() : QString()) == item->key;
  if (here.text(column) == text && sameItem) return;
  if (!undoing) {
    if (!anyChange || undoSteps.empty()) undoSteps.emplace_back();
    undoSteps.back().push_back(
        {&here, column, {q->text(row, column), q->code(row, column), int(q->number(row, column))}});
    if (undoSteps.size() > kUndoSteps) undoSteps.erase(undoSteps.begin());
  }
  here.setText(column, text, columnCount());
  if (item) {
    CellExtra& extra = here.extraFor(column);
    extra.code = CellText(item->key);
    extra.number = item->number;
    extra.hasNumber = true;
  }
  here.changed = anyChange = true;
  repaint();
  if (!silent()) emit q->changed(row, column);
}

bool Grid::editCell(int row, Col column, const QString& text) {
  const int number = d->columnNumber(column);
  return d->userAction(
      [&] { return d->mayEdit(row, number) && d->take(row, number, text) == Private::Refusal::None; });
}

int Grid::editCells(const QList<Edit>& edits, QList<qsizetype>* refused) {
  std::vector<Private::CellEdit> cells;
  for (const Edit& edit : edits) cells.push_back({edit.row, d->columnNumber(edit.column), edit.text});
  const Private::Outcome outcome = d->editCells(cells);
  if (refused) *refused = outcome.refused;
  return outcome.taken;
}

bool Grid::chooseItem(int row, Col column, const ui::ComboItem& item) {
  const int number = d->columnNumber(column);
  return d->userAction(
      [&] { return d->mayEdit(row, number) && d->takeItem(row, number, item) == Private::Refusal::None; });
}

Grid::Private::Outcome Grid::Private::editCells(const std::vector<CellEdit>& edits) {
  return userAction([&] {
    const QScopedValueRollback quiet(manyAtOnce, true);
    Outcome outcome;
    for (size_t i = 0; i < edits.size(); ++i) {
      const auto& [row, column, text] = edits[i];
      if (mayEdit(row, column) && take(row, column, text) == Refusal::None)
        ++outcome.taken;
      else
        outcome.refused << qsizetype(i);
    }
    return outcome;
  });
}

void Grid::Private::undo() {
  if (undoSteps.empty()) return;
  const std::vector<Earlier> cells = std::move(undoSteps.back());
  undoSteps.pop_back();
  closeEditor(Close::Drop);
  QHash<const Row*, int> numbers;  // rows may have been sorted since
  for (int row = 1; row <= rowCount(); ++row) numbers.insert(rows[row - 1].get(), row);
  userAction([&] {
    const QScopedValueRollback back(undoing, true), quiet(manyAtOnce, true);
    for (const Earlier& cell : cells | std::views::reverse) {
      const int row = numbers.value(cell.row);
      if (this->row(row) != cell.row || !mayEdit(row, cell.column)) continue;
      if (columns[cell.column - 1].kind == Cell::List)
        takeItem(row, cell.column, cell.content);
      else
        take(row, cell.column, cell.content.text);
    }
    return true;
  });
  const int row = numbers.value(cells.front().row);
  moveTo(row, cells.front().column);
  ensureVisible(row, cells.front().column);
}

void Grid::Private::toggle(int row, int column) {
  const QString text = q->isChecked(row, column) ? QStringLiteral("0") : QStringLiteral("1");
  std::vector<CellEdit> edits;
  const Block selected = block();
  const bool inColumn =
      selected.firstPlace == selected.lastPlace && row >= selected.top && row <= selected.bottom;
  for (const int other : inColumn ? shownRows(selected) : std::vector{row})
    if (!isLocked(other, column)) edits.push_back({other, column, text});
  editCells(edits);
}

void Grid::Private::clearSelected() {
  // Whole rows are selected to do something with them, not to empty them.
  if (!editable || selectedSingly > 0 || selectsRows()) return;
  std::vector<CellEdit> edits;
  const Block selected = block();
  const std::vector<int> cleared = shownColumns(selected);
  for (const int row : shownRows(selected))
    for (const int column : cleared)
      if (!isLocked(row, column) && !rows[row - 1]->isEmpty(column)) edits.push_back({row, column, {}});
  editCells(edits);
}

// --- What the window sets -------------------------------------------------------------------------------

void Grid::setEditable(bool editable) {
  if (!editable) closeEditor();
  d->editable = editable;
  d->repaint();
}
bool Grid::isEditable() const { return d->editable; }

void Grid::setListItems(Col column, ui::ComboItems items) {
  if (const int number = d->columnNumber(column)) d->columns[number - 1].items = std::move(items);
}
void Grid::setListItems(Col column, std::function<ui::ComboItems(int row)> items) {
  if (const int number = d->columnNumber(column)) d->columns[number - 1].askItems = std::move(items);
}

void Grid::setListCaptions(Col column, const QStringList& captions) {
  if (const int number = d->columnNumber(column)) d->columns[number - 1].listCaptions = captions;
}

ui::ComboItems Grid::Private::itemsOf(int row, int column) const {
  const ColumnData& about = columns[column - 1];
  return about.askItems ? about.askItems(row) : about.items;
}

}  // namespace grid
