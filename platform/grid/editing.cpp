#include <QScopedValueRollback>
#include <functional>
#include <ranges>

#include "grid/private.h"
#include "grid/ticks.h"
#include "system/numberformat.h"
#include "system/search.h"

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

/// With `Format("0")`: the table has no room for a fraction.
bool holdsInteger(const Column& column) {
  return !column.format.isEmpty() && column.format.count(u'0') == column.format.size();
}

/// Some lists know their items by number.
QString codeOf(const ui::ComboItem& item) {
  return item.key.isEmpty() ? QString::number(item.number) : item.key.trimmed();
}

/// The items that a text can mean: those of this name, of which a copied code chooses one, or else that of
/// this code, or those whose name is spelled another way.
QList<const ui::ComboItem*> findItems(const ui::ComboItems& items, const QString& typed,
                                      const QString& code) {
  using Item = ui::ComboItem;
  const QString text = typed.trimmed();
  const auto isText = [&text](const QString& own) { return own.compare(text, Qt::CaseInsensitive) == 0; };
  const std::function<bool(const Item&)> ways[] = {
      [&](const Item& item) { return isText(item.text.trimmed()); },
      [&](const Item& item) { return isText(item.key.trimmed()); },
      [&](const Item& item) { return sys::isSameName(item.text.trimmed(), text); }};
  QList<const Item*> found;
  for (const auto& isMeant : ways) {
    for (const Item& item : items) {
      if (item.heading || !isMeant(item)) continue;
      if (!code.isEmpty() && codeOf(item) == code) return {&item};
      if (std::ranges::none_of(found, [&](auto* other) { return codeOf(*other) == codeOf(item); }))
        found += &item;
    }
    if (!found.isEmpty()) break;
  }
  return found;
}

}  // namespace

/// Some keyboards and files write a letter and its accents one by one; nobody would find such a text again.
std::optional<QString> inForm(const Column& column, const QString& typed) {
  const QString composed = typed.normalized(QString::NormalizationForm_C), text = composed.trimmed();
  switch (column.kind) {
    case Cell::Number: {
      if (text.isEmpty()) return text;
      const std::optional<double> number =
          holdsWhole(column) ? sys::parseAmount(text) : sys::parseNumber(text);
      if (!number || (holdsInteger(column) && *number != int(std::clamp(*number, -2e9, 2e9)))) return {};
      return sys::formatNumber(*number, {});
    }
    case Cell::Date:
      return text.isEmpty() ? text : readDate(text);
    case Cell::Check:
      if (const std::optional<bool> tick = tickCalled(column, text)) return QString::number(*tick);
      return {};
    default:
      return composed;
  }
}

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

/// The same before anything is given to the cell, with what the window says to it.
Grid::Private::Answer Grid::Private::askToEdit(int row, int column) {
  Answer given{.grid = this};
  const QScopedValueRollback listening(answer, &given);
  const bool allowed = failingInWords([&] { return mayEdit(row, column); });
  if (!allowed && given.refusal == Refusal::None) given.refusal = Refusal::Locked;
  return given;
}

bool Grid::hasValue(int row, Col column, const QString& text) const {
  const int number = d->columnNumber(column);
  if (!d->isCell(row, number)) return false;
  const ColumnData& about = d->columns[number - 1];
  const QString own = d->rows[row - 1]->text(number).trimmed(), other = text.trimmed();
  const bool hasCode = about.kind == Cell::List || about.kind == Cell::Button;
  if (own == other || (hasCode && !other.isEmpty() && code(row, number) == other)) return true;
  if (own.isEmpty() != other.isEmpty() && about.kind != Cell::Check) return false;
  if (const auto value = inForm(about, own); value && value == inForm(about, other)) return true;
  if (about.kind == Cell::List) return own.compare(other, Qt::CaseInsensitive) == 0;
  // A spreadsheet makes 8 of "8.0" and 05/03/2006 of "5/3/2006"; where texts are typed, that may be meant.
  if (!isCellLocked(row, number)) return false;
  if (const auto amount = sys::parseNumber(own)) return amount == sys::parseNumber(other);
  const auto date = readDate(own);
  return date && date == readDate(other);
}

/// Namesakes have the same text in a list.
bool Grid::Private::offersItems(int column) const {
  const ColumnData& about = columns[column - 1];
  return about.kind == Cell::List ||
         (about.kind == Cell::Button && (about.askItems || !about.items.isEmpty()));
}

QString Grid::itemCode(int row, Col column) const {
  const int number = d->columnNumber(column);
  const CellExtra* extra = number && d->offersItems(number) ? d->extra(row, number) : nullptr;
  if (!extra || text(row, number).isEmpty()) return {};
  if (extra->code.isEmpty()) return extra->hasNumber ? QString::number(int(extra->number)) : QString();
  return extra->code.toString().trimmed();
}

Grid::Private::Refusal Grid::Private::take(int row, int column, const QString& typed, const QString& code,
                                           Same same) {
  const ColumnData& about = columns[column - 1];
  QString text = inForm(about, typed).value_or(typed);
  if (same == Same::IsNoEdit && text == rows[row - 1]->text(column) &&
      (code.isEmpty() || code == q->itemCode(row, column)))
    return Refusal::None;
  if (about.names == RowName::Title) text = sys::withVietnameseD(text);
  bool accept = true;
  if (!silent()) emit q->changing(row, column, text, accept);
  if (!accept || !isCell(row, column)) return Refusal::ByWindow;

  // What the window put in its place is held to the same rules.
  const std::optional<QString> taken = inForm(columns[column - 1], text);
  if (!taken) return Refusal::BadText;
  const int limit = columns[column - 1].maxLength;
  if (limit > 0 && taken->size() > limit) return Refusal::TooLong;
  if (!offersItems(column)) {
    write(row, column, *taken, nullptr, same);
    return Refusal::None;
  }
  if (taken->trimmed().isEmpty()) {
    const ui::ComboItem none;
    write(row, column, {}, &none, same);
    return Refusal::None;
  }
  const ui::ComboItems choices = itemsOf(row, column);
  const QList<const ui::ComboItem*> items = findItems(choices, *taken, code);
  if (items.size() != 1) return items.isEmpty() ? Refusal::BadText : Refusal::Ambiguous;
  write(row, column, items[0]->text, items[0], same);
  return Refusal::None;
}

Grid::Private::Refusal Grid::Private::takeItem(int row, int column, const ui::ComboItem& item, Same same) {
  const Row& here = *rows[row - 1];
  if (same == Same::IsNoEdit && here.text(column) == item.text && here.code(column) == item.key)
    return Refusal::None;
  QString text = item.text;
  bool accept = !item.heading;
  if (accept && !silent()) emit q->changing(row, column, text, accept);
  if (!accept || !isCell(row, column)) return Refusal::ByWindow;
  write(row, column, text, &item, same);
  return Refusal::None;
}

void Grid::Private::write(int row, int column, const QString& text, const ui::ComboItem* item, Same same) {
  Row& here = *rows[row - 1];
  const bool sameItem = !item || here.code(column) == item->key;
  if (same == Same::IsNoEdit && here.text(column) == text && sameItem) return;
  keep(here);
  if (!anyChange) running.column = column;
  here.keepBefore(column, stepNumber);
  here.setText(column, text, columnCount());
  if (item) {
    CellExtra& extra = here.extraFor(column);
    extra.code = CellText(item->key);
    extra.number = item->number;
    extra.hasNumber = true;
  }
  here.changed = anyChange = true;
  if (answer && answer->row == &here && answer->column == column) answer->written = text;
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
  for (const Edit& edit : edits)
    cells.push_back({edit.row, d->columnNumber(edit.column), edit.text, edit.code,
                     edit.retyped ? Private::Same::Counts : Private::Same::IsNoEdit});
  const ui::Halt::Told told = d->halt.told();
  const Private::Outcome outcome = d->editCells(cells);
  if (refused) *refused = outcome.refused;
  if (refused && !refused->isEmpty()) d->halt.end(), d->halt.tellAgain(told);  // the caller tells of them
  return outcome.taken;
}

bool Grid::chooseItem(int row, Col column, const ui::ComboItem& item) {
  const int number = d->columnNumber(column);
  return d->userAction(
      [&] { return d->mayEdit(row, number) && d->takeItem(row, number, item) == Private::Refusal::None; });
}

Grid::Private::Refusal Grid::Private::takeEdit(const CellEdit& edit) {
  // A list on paper has blanks for those who have left: there is nothing to refuse.
  const bool isBlank = edit.same == Same::IsNoEdit && edit.text.trimmed().isEmpty();
  if (isBlank && isCell(edit.row, edit.column) && rows[edit.row - 1]->text(edit.column).isEmpty())
    return Refusal::None;
  const QScopedValueRollback quiet(manyAtOnce, true);
  return mayEdit(edit.row, edit.column) ? take(edit.row, edit.column, edit.text, edit.code, edit.same)
                                        : Refusal::Locked;
}

Grid::Private::Outcome Grid::Private::editCells(const std::vector<CellEdit>& edits) {
  // One for a heading would go to all rows below it, over the others.
  const auto isForRows = [this](const CellEdit& edit) {
    return isCell(edit.row, edit.column) && standsForRows(edit.row, edit.column);
  };
  const bool areAll = std::ranges::all_of(edits, isForRows);
  const Outcome outcome = userAction([&] {
    Outcome outcome;
    for (size_t i = 0; i < edits.size(); ++i) {
      if (!areAll && isForRows(edits[i])) continue;
      const Answer given = answerTo(edits[i].row, edits[i].column, [&] { return takeEdit(edits[i]); });
      if (given.refusal == Refusal::None)
        ++outcome.taken;
      else
        outcome.refused << qsizetype(i);
      if (!outcome.word) outcome.word = given.word;
    }
    return outcome;
  });
  if (outcome.word) tell(*outcome.word, outcome.refused.isEmpty() ? Refusal::None : Refusal::ByWindow);
  halt.freeOtherKeys();
  return outcome;
}

// --- What is refused ------------------------------------------------------------------------------------

bool Grid::refuse(const QString& why) { return Private::say(why, true); }

bool Grid::remark(const QString& word) { return Private::say(word, false); }

bool Grid::Private::say(const QString& word, bool refuses) {
  if (!answer || (!refuses && !answer->row)) return false;
  const QWidget* above = QApplication::activeModalWidget();
  if (above && !above->isAncestorOf(answer->grid->q)) return false;
  if (refuses) answer->refusal = Refusal::ByWindow;
  if (answer->word.value_or(QString()).isEmpty())
    answer->word = word;
  else if (!answer->word->contains(word))
    *answer->word += u'\n' + word;
  return true;
}

/// Why a value isn't taken: what the window says, or else what the grid itself knows.
QString Grid::Private::reasonOf(const Answer& given, int column) const {
  if (given.word) return *given.word;
  return column <= columnCount() ? complaint(given.refusal, column) : QString();
}

QString Grid::Private::complaint(Refusal refusal, int column) const {
  const ColumnData& about = columns[column - 1];
  switch (refusal) {
    case Refusal::Locked:
      return tr("Ô này không nhập được");
    case Refusal::TooLong:
      return tr("Chỉ ghi được %1 ký tự").arg(about.maxLength);
    case Refusal::Ambiguous:
      return tr("Nhiều mục có tên này, hãy nhập mã");
    case Refusal::BadText:
      if (about.kind == Cell::Number)
        return holdsInteger(about) ? tr("Cần nhập một số nguyên") : tr("Cần nhập một số");
      if (about.kind == Cell::Date) return tr("Ngày không hợp lệ, cần nhập dạng ngày/tháng/năm");
      [[fallthrough]];
    default:
      return tr("Giá trị không hợp lệ");
  }
}

void Grid::Private::tellRefusal(const QString& why, const QString& key) {
  remarked = false;
  halt.tell(why.isEmpty() ? tr("Giá trị cũ vẫn giữ nguyên") : why, key);
}

/// Gives a cell one value. Where the window refuses it only later, the old one comes back, unless the window
/// shows what it has found there.
Grid::Private::Answer Grid::Private::answerTo(int row, int column, const std::function<Refusal()>& change) {
  if (!isCell(row, column)) return {.grid = this, .refusal = Refusal::Locked};
  Answer given{.grid = this, .row = rows[row - 1].get(), .column = column};
  RowContent before = given.row->copy();
  const QString key = before.key;
  const QScopedValueRollback listening(answer, &given);
  if (const Refusal refusal = change(); refusal != Refusal::None) {
    given.refusal = refusal;
  } else if (given.refusal == Refusal::None) {
    return given;
  } else if (numberOf(given.row) <= rowCount() && !given.shown && given.row->text(column) == given.written) {
    static_cast<RowContent&>(*given.row) = std::move(before);
    rowsMoved();
  } else if (q->rowKey(row) == key && q->hasValue(row, column, given.written)) {
    given.refusal = Refusal::None;  // what it told is only a remark
  }
  return given;
}

/// The same for what somebody has just typed or chosen, stored and all.
Grid::Private::Answer Grid::Private::answerToHand(int row, int column,
                                                  const std::function<Refusal()>& change) {
  const QString key = q->rowKey(row), before = q->text(row, column);
  Answer given = answerTo(row, column, [&] { return failingInWords([&] { return userAction(change); }); });
  filled = given.refusal == Refusal::None;
  // He has typed what stood there, and the window has found something else.
  if (const QString now = q->text(row, column); filled && !given.word && !before.isEmpty() &&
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

Grid::Private::Answer Grid::Private::give(int row, int column, const std::function<Refusal()>& change) {
  Answer given = answerToHand(row, column, change);
  if (given.refusal != Refusal::None) given.word = reasonOf(given, column);
  if (given.word) tell(*given.word, given.refusal);
  return given;
}

/// Where the window couldn't store them all, it shows what it has: those cells that hold their value took it.
Grid::Private::Outcome Grid::Private::recounted(const std::vector<CellEdit>& edits, const Outcome& before,
                                                const QString& why) {
  QStringList words{why};
  if (before.word && !why.contains(*before.word)) words.prepend(*before.word);
  Outcome outcome{.word = words.join(u'\n')};
  for (size_t i = 0; i < edits.size(); ++i)
    if (q->hasValue(edits[i].row, edits[i].column, edits[i].text))
      ++outcome.taken;
    else
      outcome.refused << qsizetype(i);
  tellRefusal(*outcome.word);
  return outcome;
}

Grid::Private::Outcome Grid::Private::give(const std::vector<CellEdit>& edits) {
  if (edits.size() != 1) {
    Answer stored{.grid = this};
    Outcome outcome;
    {
      const QScopedValueRollback listening(answer, &stored);
      outcome = editCells(edits);
    }
    if (stored.refusal != Refusal::None) outcome = recounted(edits, outcome, *stored.word);
    halt.freeOtherKeys();
    filled = outcome.taken > 0;
    return outcome;
  }
  const CellEdit& edit = edits[0];
  const Answer given = give(edit.row, edit.column, [&] { return takeEdit(edit); });
  if (given.refusal != Refusal::None) return {.refused = {0}, .word = given.word};
  return {.taken = 1, .word = given.word};
}

void Grid::Private::toggle(int row, int column) {
  const QString text = q->isChecked(row, column) ? QStringLiteral("0") : QStringLiteral("1");
  std::vector<CellEdit> edits;
  const Block selected = block();
  const bool inColumn =
      selected.firstPlace == selected.lastPlace && row >= selected.top && row <= selected.bottom;
  for (const int other : inColumn ? withoutHeadings(shownRows(selected)) : std::vector{row})
    if (!isLocked(other, column)) edits.push_back({other, column, text, {}});
  give(edits);
  halt.freeOtherKeys();
}

void Grid::Private::clearSelected() {
  // Whole rows are selected to do something with them, not to empty them.
  if (!editable || selectedSingly > 0 || selectsRows()) return;
  std::vector<CellEdit> edits;
  const Block selected = block();
  const std::vector<int> cleared = shownColumns(selected);
  for (const int row : withoutHeadings(shownRows(selected)))
    for (const int column : cleared)
      if (!isLocked(row, column) && !rows[row - 1]->isEmpty(column)) edits.push_back({row, column, {}, {}});
  give(edits);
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
