#include <ranges>

#include "grid/forms.h"
#include "grid/pasted.h"
#include "grid/private.h"
#include "system/search.h"

// Every change that a user makes, typed, pasted, chosen or cleared, takes the way through `take` or
// `takeItem`.

namespace grid {

bool Grid::Private::mayEdit(int row, int column) {
  if (!table.isCell(row, column) || table.isLocked(row, column)) return false;
  // The window's own editor was opened by this very question.
  if (editor.foreign && editor.row == row && editor.column == column) return true;
  bool allow = true;
  if (!silent()) emit q->editing(row, column, allow);
  return allow && table.isCell(row, column);
}

/// The same before anything is given to the cell, with what the window says to it.
Answer Grid::Private::askToEdit(int row, int column) {
  Answer given{.grid = q};
  const bool allowed =
      given.hear([&] { return Answer::failingInWords([&] { return mayEdit(row, column); }); });
  if (!allowed && given.refusal == Refusal::None) given.refusal = Refusal::Locked;
  return given;
}

bool Grid::hasValue(int row, Col column, const QString& text) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return false;
  const ColumnData& about = d->table.column(number);
  const bool hasCode = about.kind == Cell::List || about.kind == Cell::Button;
  return isSameValue(about, d->table.row(row).text(number), text, isCellLocked(row, number)) ||
         (hasCode && !text.trimmed().isEmpty() && code(row, number) == text.trimmed());
}

QString Grid::itemCode(int row, Col column) const {
  const int number = d->columnNumber(column);
  const CellExtra* extra = d->table.column(number).offersItems() ? d->table.row(row).extra(number) : nullptr;
  if (!extra || text(row, number).isEmpty()) return {};
  if (extra->code.isEmpty()) return extra->hasNumber ? QString::number(int(extra->number)) : QString();
  return extra->code.toString().trimmed();
}

Refusal Grid::Private::take(int row, int column, const QString& typed, const QString& code, Same same) {
  const ColumnData& about = table.column(column);
  QString text = inForm(about, typed).value_or(typed);
  if (same == Same::IsNoEdit && text == table.row(row).text(column) &&
      (code.isEmpty() || code == q->itemCode(row, column)))
    return Refusal::None;
  if (about.names == RowName::Title) text = sys::withVietnameseD(text);
  bool accept = true;
  if (!silent()) emit q->changing(row, column, text, accept);
  if (!accept || !table.isCell(row, column)) return Refusal::ByWindow;

  // What the window put in its place is held to the same rules.
  const std::optional<QString> taken = inForm(table.column(column), text);
  if (!taken) return Refusal::BadText;
  const int limit = table.column(column).maxLength;
  if (limit > 0 && taken->size() > limit) return Refusal::TooLong;
  if (!table.column(column).offersItems()) {
    write(row, column, *taken, nullptr, same);
    return Refusal::None;
  }
  if (taken->trimmed().isEmpty()) {
    const ui::ComboItem none;
    write(row, column, {}, &none, same);
    return Refusal::None;
  }
  const ui::ComboItems choices = table.column(column).itemsFor(row);
  const QList<const ui::ComboItem*> items = findItems(choices, *taken, code);
  if (items.size() != 1) return items.isEmpty() ? Refusal::BadText : Refusal::Ambiguous;
  write(row, column, items[0]->text, items[0], same);
  return Refusal::None;
}

Refusal Grid::Private::takeItem(int row, int column, const ui::ComboItem& item, Same same) {
  const Row& here = table.row(row);
  if (same == Same::IsNoEdit && here.text(column) == item.text && here.code(column) == item.key)
    return Refusal::None;
  QString text = item.text;
  bool accept = !item.heading;
  if (accept && !silent()) emit q->changing(row, column, text, accept);
  if (!accept || !table.isCell(row, column)) return Refusal::ByWindow;
  write(row, column, text, &item, same);
  return Refusal::None;
}

void Grid::Private::write(int row, int column, const QString& text, const ui::ComboItem* item, Same same) {
  Row& here = *table.writable(row);
  const bool sameItem = !item || here.code(column) == item->key;
  if (same == Same::IsNoEdit && here.text(column) == text && sameItem) return;
  history.keepEntry(here, column);
  here.setText(column, text, table.columnCount());
  if (item) {
    CellExtra& extra = here.extraFor(column);
    extra.code = CellText(item->key);
    extra.number = item->number;
    extra.hasNumber = true;
  }
  here.changed = true;
  Answer::userWrites(here, column, text);
  repaint();
  if (!silent()) emit q->changed(row, column);
}

bool Grid::editCell(int row, Col column, const QString& text) {
  const int number = d->columnNumber(column);
  return d->userAction(
      [&] { return d->mayEdit(row, number) && d->take(row, number, text) == Refusal::None; });
}

int Grid::editCells(const QList<Edit>& edits, QList<qsizetype>* refused) {
  const ui::Halt::Told told = d->halt.told();
  const Private::Outcome outcome = d->editCells(edits);
  if (refused) *refused = outcome.refused;
  if (refused && !refused->isEmpty()) d->halt.end(), d->halt.tellAgain(told);  // the caller tells of them
  return outcome.taken;
}

bool Grid::chooseItem(int row, Col column, const ui::ComboItem& item) {
  const int number = d->columnNumber(column);
  return d->userAction(
      [&] { return d->mayEdit(row, number) && d->takeItem(row, number, item) == Refusal::None; });
}

Refusal Grid::Private::takeEdit(int row, int column, const Edit& edit) {
  // A list on paper has blanks for those who have left: there is nothing to refuse.
  const bool isBlank = !edit.retyped && edit.text.trimmed().isEmpty();
  if (isBlank && table.isCell(row, column) && table.row(row).text(column).isEmpty()) return Refusal::None;
  const QScopedValueRollback quiet(manyAtOnce, true);
  return mayEdit(row, column)
             ? take(row, column, edit.text, edit.code, edit.retyped ? Same::Counts : Same::IsNoEdit)
             : Refusal::Locked;
}

Grid::Private::Outcome Grid::Private::editCells(const QList<Edit>& edits) {
  QList<int> columns;  // by number, since the window may move or rename them meanwhile
  for (const Edit& edit : edits) columns.push_back(columnNumber(edit.column));
  // One for a heading would go to all rows below it, over the others.
  const auto isForRows = [&](qsizetype i) {
    return table.isCell(edits[i].row, columns[i]) && table.isOpenHeading(edits[i].row, columns[i]);
  };
  const bool areAll = std::ranges::all_of(std::views::iota(qsizetype(0), edits.size()), isForRows);
  const Outcome outcome = userAction([&] {
    Outcome outcome;
    for (qsizetype i = 0; i < edits.size(); ++i) {
      if (!areAll && isForRows(i)) continue;
      const int row = edits[i].row, column = columns[i];
      const Answer given = answerTo(row, column, [&] { return takeEdit(row, column, edits[i]); });
      if (given.refusal == Refusal::None)
        ++outcome.taken;
      else
        outcome.refused << i;
      if (!outcome.word) outcome.word = given.word;
    }
    return outcome;
  });
  if (outcome.word) tell(*outcome.word, outcome.refused.isEmpty() ? Refusal::None : Refusal::ByWindow);
  halt.freeOtherKeys();
  return outcome;
}

// --- What is refused ------------------------------------------------------------------------------------

bool Grid::refuse(const QString& why) { return Answer::say(why, true); }

bool Grid::remark(const QString& word) { return Answer::say(word, false); }

void Grid::Private::tellRefusal(const QString& why, const QString& key) {
  remarked = false;
  halt.tell(why.isEmpty() ? tr("Giá trị cũ vẫn giữ nguyên") : why, key);
}

/// Gives a cell one value. Where the window refuses it only later, the old one comes back, unless the window
/// shows what it has found there.
Answer Grid::Private::answerTo(int row, int column, const std::function<Refusal()>& change) {
  if (!table.isCell(row, column)) return {.grid = q, .refusal = Refusal::Locked};
  Answer given{.grid = q, .row = table.writable(row), .column = column};
  RowContent before = given.row->copy();
  const QString key = before.key;
  if (const Refusal refusal = given.hear(change); refusal != Refusal::None) {
    given.refusal = refusal;
  } else if (given.refusal == Refusal::None) {
    return given;
  } else if (table.numberOf(given.row) <= table.rowCount() && !given.shown &&
             given.row->text(column) == given.written) {
    static_cast<RowContent&>(*given.row) = std::move(before);
    table.keysChanged();
    askArrange(false);
  } else if (q->rowKey(row) == key && q->hasValue(row, column, given.written)) {
    given.refusal = Refusal::None;  // what it told is only a remark
  }
  return given;
}

/// The same for what somebody has just typed or chosen, stored and all. Where it isn't taken there is a word:
/// what the window says, or else what the grid itself knows.
Answer Grid::Private::answerToHand(int row, int column, const std::function<Refusal()>& change) {
  const QString key = q->rowKey(row), before = q->text(row, column);
  Answer given =
      answerTo(row, column, [&] { return Answer::failingInWords([&] { return userAction(change); }); });
  selection.filled = given.refusal == Refusal::None;
  if (!selection.filled && !given.word)
    given.word = column <= table.columnCount() ? complaint(given.refusal, table.column(column)) : QString();
  // He has typed what stood there, and the window has found something else.
  if (const QString now = q->text(row, column); selection.filled && !given.word && !before.isEmpty() &&
                                                given.written == before && now != before &&
                                                q->rowKey(row) == key)
    given.word = tr("Người khác vừa sửa: \"%1\" (bạn đã nhập: \"%2\")").arg(now, before);
  return given;
}

/// A word about what was taken goes on with the cursor.
void Grid::Private::tell(const QString& word, Refusal refusal) {
  if (refusal != Refusal::None) return tellRefusal(word);
  halt.tell(word);
  remarked = true;
}

Answer Grid::Private::give(int row, int column, const std::function<Refusal()>& change) {
  Answer given = answerToHand(row, column, change);
  if (given.word) tell(*given.word, given.refusal);
  return given;
}

/// Where the window couldn't store them all, it shows what it has: those cells that hold their value took it.
Grid::Private::Outcome Grid::Private::recounted(const QList<Edit>& edits, const Outcome& before,
                                                const QString& why) {
  QStringList words{why};
  if (before.word && !why.contains(*before.word)) words.prepend(*before.word);
  Outcome outcome{.word = words.join(u'\n')};
  for (qsizetype i = 0; i < edits.size(); ++i)
    if (q->hasValue(edits[i].row, edits[i].column, edits[i].text))
      ++outcome.taken;
    else
      outcome.refused << i;
  tellRefusal(*outcome.word);
  return outcome;
}

Grid::Private::Outcome Grid::Private::give(const QList<Edit>& edits) {
  if (edits.size() != 1) {
    Answer stored{.grid = q};
    Outcome outcome = stored.hear([&] { return editCells(edits); });
    if (stored.refusal != Refusal::None) outcome = recounted(edits, outcome, *stored.word);
    halt.freeOtherKeys();
    selection.filled = outcome.taken > 0;
    return outcome;
  }
  const int row = edits[0].row, column = columnNumber(edits[0].column);
  const Answer given = give(row, column, [&] { return takeEdit(row, column, edits[0]); });
  if (given.refusal != Refusal::None) return {.refused = {0}, .word = given.word};
  return {.taken = 1, .word = given.word};
}

void Grid::Private::toggle(int row, int column) {
  const QString text = q->isChecked(row, column) ? QStringLiteral("0") : QStringLiteral("1");
  QList<Edit> edits;
  const Selection::Block selected = selection.block();
  const bool inColumn =
      selected.firstPlace == selected.lastPlace && row >= selected.top && row <= selected.bottom;
  for (const int other : inColumn ? withoutHeadings(*q, selection.rowsOf(selected)) : QList<int>{row})
    if (!table.isLocked(other, column)) edits += {other, column, text};
  give(edits);
  halt.freeOtherKeys();
}

void Grid::Private::clearSelected() {
  // Whole rows are selected to do something with them, not to empty them.
  if (!table.editable || selection.isPicked() || selection.isWholeRows()) return;
  QList<Edit> edits;
  const Selection::Block selected = selection.block();
  const QList<int> cleared = selection.columnsOf(selected);
  for (const int row : withoutHeadings(*q, selection.rowsOf(selected)))
    for (const int column : cleared)
      if (!table.isLocked(row, column) && !table.row(row).isEmpty(column)) edits += {row, column, {}};
  give(edits);
}

// --- Taking back ----------------------------------------------------------------------------------------

void Grid::Private::finishAction() {
  const bool changed = history.beginEnd();
  const auto end = qScopeGuard([this, changed, alive = QPointer<Grid>(q)] {
    if (alive) history.end(changed && !Answer::isRefusal());
  });
  if (changed && !silent()) emit q->changesFinished();
}

void Grid::Private::undo() {
  if (!table.editable) return;
  if (history.isEmpty()) {
    emit q->undoPressed();
    return;
  }
  const auto [row, column] = history.takeBack(table.findColumn(Cell::RowNumber));
  table.keysChanged();
  askArrange(false);
  moveTo(selection.shownBeside({table.numberOf(row), column}));
  ensureVisible(selection.current);
  history.follow([this] {
    if (!silent()) keepPlaces([this] { emit q->changesFinished(); });
  });
}

// --- What the window sets -------------------------------------------------------------------------------

void Grid::setEditable(bool editable) {
  if (!editable) closeEditor();
  d->table.editable = editable;
  d->repaint();
}
bool Grid::isEditable() const { return d->table.editable; }

void Grid::setListItems(Col column, ui::ComboItems items) {
  if (const int number = d->columnNumber(column))
    d->table.changeColumn(number, [&](ColumnData& changed) { changed.items = std::move(items); });
}
void Grid::setListItems(Col column, std::function<ui::ComboItems(int row)> items) {
  if (const int number = d->columnNumber(column))
    d->table.changeColumn(number, [&](ColumnData& changed) { changed.askItems = std::move(items); });
}

void Grid::setListCaptions(Col column, const QStringList& captions) {
  if (const int number = d->columnNumber(column))
    d->table.changeColumn(number, [&](ColumnData& changed) { changed.listCaptions = captions; });
}

}  // namespace grid
