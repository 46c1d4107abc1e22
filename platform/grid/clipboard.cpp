#include <QClipboard>
#include <QMimeData>
#include <QUuid>
#include <algorithm>

#include "grid/forms.h"
#include "grid/pasted.h"
#include "grid/private.h"
#include "grid/sheettext.h"
#include "system/numberformat.h"

namespace grid {
namespace {

/// Beside the text lie the codes of the copied items, since several can have the same name, and a number for
/// the rows.
constexpr char kCodes[] = "application/x-velmoran-codes", kRows[] = "application/x-velmoran-rows";

/// The keys of the rows that were copied last stay here: a list may hide whose they are. Headings and sums
/// have none.
struct {
  QByteArray number;
  QStringList keys;
} copiedRows;

QByteArray clipped(const char* format) {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data ? data->data(format) : QByteArray();
}

}  // namespace

void Grid::setCopyAllowed(bool allowed) { d->copyAllowed = allowed; }

void Grid::setLeftOut(std::function<QSet<QString>(const QStringList& columns)> leftOut) {
  d->leftOut = std::move(leftOut);
}

void Grid::copySelection() const {
  if (!d->copyAllowed || currentRow() == 0) return;
  Selection::Block block = d->selection.block();
  QList<int> rows = selectedRows();
  if (d->selection.isPicked()) {
    block.firstPlace = 1;
    block.lastPlace = columnCount();
  } else if (rows.size() > 1) {
    rows.removeIf([this](int row) { return d->table.row(row).aside == Aside::WithRowAbove; });
  }
  const QList<int> columns = d->selection.columnsOf(block);
  // A spreadsheet reads numbers in the form that the user's system writes them in.
  const QString point = QLocale::system().decimalPoint();
  QList<QStringList> cells, codes;
  copiedRows = {QUuid::createUuid().toByteArray(), {}};
  for (const int row : rows) {
    cells.emplaceBack(), codes.emplaceBack();
    for (const int column : columns) {
      codes.back() += itemCode(row, column);
      QString cell = d->table.row(row).text(column);
      if (d->table.column(column).kind == Cell::Number && sys::parseNumber(cell)) cell.replace(u'.', point);
      cells.back() += cell;
    }
    copiedRows.keys += isRowLocked(row) || isRowAside(row) ? QString() : rowKey(row);
  }
  QList<Column> described;
  for (const int column : columns) described += d->table.column(column);
  QMimeData* copied = sheetData(cells, described);
  copied->setData(kCodes, sheetText(codes).toUtf8());
  copied->setData(kRows, copiedRows.number);
  QGuiApplication::clipboard()->setMimeData(copied);
}

/// Selects the cells, unless others stand between them, and says how many of them took nothing.
void Grid::Private::takePasted(const Pasted& pasted) {
  QList<int> keeping;
  const QList<Edit> edits = pasted.edits(keeping);
  if (edits.isEmpty() && keeping.empty())
    return tellRefusal(complaint(Refusal::Locked, table.column(pasted.columns[0])));
  const auto named = [&pasted](const QString& word, const QList<int>& rows) {
    return rows.isEmpty() ? QString() : word.arg(pasted.namesOf(rows));
  };
  const QString kept = named(tr("Ô trống giữ giá trị cũ: %1"), keeping),
                unlisted = named(tr("Danh sách copy không có dòng cho %1"), pasted.unlisted());
  const qsizetype columnsThere = pasted.columns.size();
  qsizetype width = 0, beyond = 0;
  for (const QStringList& line : pasted.lines) {
    width = std::max(width, std::min(line.size(), columnsThere));
    for (const QString& text : line.mid(columnsThere)) beyond += !text.trimmed().isEmpty();
  }
  const int first = pasted.rows.front(), last = pasted.rows[pasted.lines.size() - 1],
            firstColumn = pasted.columns[pasted.needsCodes ? 1 : 0], lastColumn = pasted.columns[width - 1];
  QStringList keys;
  for (const Edit& edit : edits) keys += q->rowKey(edit.row);
  // Marks in words, beside the marks, fall on what is computed from these: nobody misses them there.
  const auto isComputed = [this](const Col& column) { return q->columnAt(column).passedOver; };
  const bool hasMarks = !std::ranges::all_of(pasted.givenColumns(), isComputed);
  const auto isInWords = [&](const Edit& edit) {
    return hasMarks && isComputed(edit.column) && !inForm(q->columnAt(edit.column), edit.text);
  };
  const QPointer<Grid> alive(q);
  const Outcome outcome = give(edits);
  if (!alive || !table.isRow(last) || lastColumn > table.columnCount()) return;
  moveTo({first, firstColumn});
  if (!pasted.isScattered) moveTo({last, lastColumn}, true);
  QList<int> refusing;
  for (const qsizetype i : outcome.refused) {
    const Edit& edit = edits[i];
    // A colleague's rows may have come above it.
    const int row = q->rowKey(edit.row) == keys[i] ? edit.row : q->findRow(keys[i]);
    if ((refusing.isEmpty() || refusing.back() != row) && !q->isCellLocked(row, edit.column) &&
        !isInWords(edit) && !q->text(row, edit.column).isEmpty() && !q->hasValue(row, edit.column, edit.text))
      refusing += row;
  }
  QStringList words{outcome.word.value_or(QString()), kept, unlisted};
  if (!pasted.ownerless.isEmpty())
    words +=
        tr("Dòng cuối không có tên nên không được dán: %1").arg(pasted.ownerless.join(QStringLiteral(", ")));
  if (const qsizetype refused = outcome.refused.size() + beyond; refused > 0 && edits.size() + beyond > 1) {
    words.prepend(tr("Đã dán %1 ô, %2 ô không nhận được").arg(outcome.taken).arg(refused));
    words += named(tr("Giữ giá trị cũ: %1"), refusing);
  }
  words.removeAll(QString());
  if (!words.isEmpty()) halt.tell(words.join(u'\n'));
  halt.freeOtherKeys();
}

void Grid::paste() {
  if (!d->table.editable || currentRow() == 0) return;
  // Many programs write a letter and its accents one by one.
  const QString text = QGuiApplication::clipboard()->text().normalized(QString::NormalizationForm_C);
  Pasted pasted{.grid = *this, .lines = readSheetText(text)};
  if (pasted.lines.isEmpty() || !d->leaveEditor()) return;
  pasted.codes = readSheetText(QString::fromUtf8(clipped(kCodes)));
  if (clipped(kRows) == copiedRows.number) pasted.keys = copiedRows.keys;
  pasted.leftOut = d->leftOut;
  pasted.mayEdit = [this](int row, int column) {
    const QScopedValueRollback quiet(d->manyAtOnce, true);
    return d->askToEdit(row, column).refusal == Refusal::None;
  };

  // One copied cell fills all that is selected; a range goes in from the first selected cell on.
  const bool fills = pasted.lines.size() == 1 && pasted.lines[0].size() == 1;
  pasted.keepsAtBlanks = !fills && clipped(kRows).isEmpty();
  Selection::Block target = d->selection.block();
  if (!fills) target.bottom = rowCount(), target.lastPlace = columnCount();
  pasted.rows = d->selection.rowsOf(target);
  pasted.columns = d->selection.columnsOf(target);
  pasted.rows.removeIf([&](int row) {
    const Aside aside = d->table.row(row).aside;
    return fills ? aside != Aside::No : aside == Aside::WithRowAbove;
  });
  if (pasted.rows.empty() || pasted.columns.empty()) return;
  target.top = 1;
  fills ? pasted.fillRows() : pasted.findRows(d->selection.rowsOf(target));

  if (const QString why = fills ? QString() : pasted.misplaced(); !why.isEmpty())
    return d->halt.tell(why), d->halt.freeOtherKeys();
  const bool knowsWhose = fills ? pasted.rows.size() > 1 : pasted.areNamed();
  const auto end = pasted.rows.begin() + pasted.lines.size();
  if (knowsWhose || !d->holdsAtNews(*std::max_element(pasted.rows.begin(), end))) d->takePasted(pasted);
}

}  // namespace grid
