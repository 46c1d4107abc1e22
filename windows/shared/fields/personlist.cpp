#include "windows/shared/fields/personlist.h"

#include <QScopedValueRollback>

#include "grid/listing.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "rules/records/access.h"
#include "rules/records/photos.h"
#include "windows/base/guarded.h"
#include "windows/base/storedrows.h"
#include "windows/base/tablerows.h"
#include "windows/shared/fields/fieldeditors.h"

namespace {

constexpr int kMissingNamed = 10;
constexpr char kUnsaved[] = "Hồ sơ này chưa được lưu. Lưu danh sách trước.";
const QColor kMissing(255, 0, 0);

}  // namespace

PersonList::PersonList(const QString& caption, int rights, const QString& table, Fields fields)
    : ListWindow(caption, rights, table.toLower(), {}),
      table_(table),
      which_(fields),
      editors_(new FieldEditors(*grid_, {.table = fields == Fields::None ? QString() : table,
                                         .inAdmissions = fields == Fields::OfAdmissions})) {
  connect(grid_, &grid::Grid::currentChanged, this, &PersonList::showPhotoOf);
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (grid_->cellBack(row, column) == kMissing) grid_->setCellColours(row, column, {});
  });
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    if (column <= grid_->column("mahs") && !grid_->rowKey(row).isEmpty()) DoToolBar("edit");
  });
}

void PersonList::layOut(const QString& owner, const QList<grid::Column>& first,
                        const QList<grid::Column>& last, const QList<grid::Column>& behindName) {
  if (which_ != Fields::None)
    fields_ = recordFields(table_, {which_ == Fields::OfAdmissions ? "Tuyensinh = 1" : "ViewList = 1"});
  QList<RecordField> listed = fields_;
  listed.removeIf([this](const RecordField& field) { return !isListed(field); });
  const QList<grid::Column> fromDictionary = editableColumns(listed);
  const auto name = std::ranges::find_if(
      fromDictionary, [](const grid::Column& column) { return isField(column.key, {"Hoten"}); });
  const qsizetype named = name == fromDictionary.end() ? 0 : name - fromDictionary.begin() + 1;
  const QList<grid::Column> columns =
      first + fromDictionary.mid(0, named) + behindName + fromDictionary.mid(named) + last;
  // The same columns stay as the user has arranged them.
  bool same = columns.size() == grid_->columnCount();
  for (int column = 1; same && column <= columns.size(); ++column)
    same = columns[column - 1].key == grid_->columnAt(column).key;
  if (!same) setColumns(*grid_, columns);
  grid_->setFrozen(0, grid_->column("Hoten"));
  editors_->offerLists(owner);
}

void PersonList::dress(int row, const sql::Row& record) {
  grid_->setRowKey(row, record.text("mahs").trimmed());
  grid_->setCellLocked(row, "mahs", true);
}

/// A new row has its code before anything is typed.
bool PersonList::isLeftOut(int row) const {
  if (ListWindow::isLeftOut(row) || notMeant_.contains(grid_->rowKey(row))) return true;
  if (grid_->rowId(row) != 0) return false;
  for (int column = grid_->column("mahs") + 1; column <= grid_->columnCount(); ++column)
    if (grid_->columnAt(column).kind != grid::Cell::Check && !grid_->text(row, column).trimmed().isEmpty())
      return false;
  return true;
}

bool PersonList::save() {
  if (!grid_->isEditable()) return true;
  if (grid_->column("Hoten") == 0)
    throw Refusal("Yêu cầu phải có cột <<Họ và tên>>. Không thể lưu được dữ liệu.");
  const QScopedValueRollback leftOut(notMeant_);
  bool complete = false;
  const bool reachesAll =
      storeWhereMeant(rowKeys(*grid_, changedRows(*grid_)), [&](const QSet<QString>& notMeant) {
        notMeant_ = notMeant;
        complete = ListWindow::save();
      });
  if (isGivenUp()) return false;
  // Saving gives codes, stamps and default items.
  QList<int> edited;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowId(row) == 0 || isLeftOut(row)) continue;
    const sql::Row record = records().row(int(grid_->rowId(row)) - 1);
    showRecord(*grid_, row, record);
    dress(row, record);
    if (edited_.contains(record.index())) edited += row;
  }
  recountInTrees(rowKeys(*grid_, edited));  // an applicant counts only once he has his name
  markMissing(edited);
  if (!reachesAll) setChanged(true);
  return complete && reachesAll;
}

void PersonList::store(sql::Recordset& edited, const Lines& lines) {
  const auto where = which_ == Fields::OfAdmissions ? records::EditedIn::Admissions : records::EditedIn::List;
  const records::Edits edits{table_, records(), edited, lines, where, decided()};
  edited_ = edits.changedRecords();
  storeEdits(edits);
}

void PersonList::markMissing(const QList<int>& rows) {
  QStringList missing;
  for (const int row : rows)
    for (const RecordField& field :
         records::missingFields(records().row(int(grid_->rowId(row)) - 1), fields_)) {
      grid_->setCellColours(row, field.name, kMissing);
      missing += QString("Dòng %1, cột %2").arg(row).arg(field.caption);
    }
  if (missing.isEmpty()) return;
  ShowInfoMsg("Đã lưu. Còn thiếu thông tin bắt buộc:\n" + missing.mid(0, kMissingNamed).join('\n') +
              (missing.size() > kMissingNamed ? "\n..." : ""));
}

void PersonList::UpdateMotHoso(const QString& code) {
  if (grid_->findRow(code) == 0) return;
  follow();
  photoShown_.clear();
  if (isVisible()) showPhotoOf(grid_->currentRow());
}

void PersonList::showPhotoOf(int row) {
  const QString code = row > 0 ? grid_->rowKey(row) : QString();
  if (std::exchange(photoShown_, code) == code) return;
  guarded("ShowHoSoPhoto",
          [&] { showPhoto(code.isEmpty() ? QPixmap() : QPixmap::fromImage(records::photoOf(code)), code); });
}

void PersonList::hideEvent(QHideEvent* event) {
  showPhotoOf(0);
  ListWindow::hideEvent(event);
}

QString PersonList::currentCode() const {
  return grid_->currentRow() > 0 ? grid_->rowKey(grid_->currentRow()) : QString();
}

QStringList PersonList::codesOf(QList<int> rows) const {
  rows.removeIf([this](int row) { return isLeftOut(row); });
  return rowKeys(*grid_, rows);
}

QStringList PersonList::selectedCodes() const { return codesOf(grid_->selectedRows()); }

QString PersonList::chosenCode() const {
  const QString code = grid_->rowKey(chosenRow(*grid_));
  if (code.isEmpty()) throw Refusal(kUnsaved);
  return code;
}

QStringList PersonList::chosenCodes() const {
  const QStringList codes = codesOf(chosenRows(*grid_));
  if (codes.isEmpty()) throw Refusal(kUnsaved);
  return codes;
}

QStringList PersonList::shownCodes() const { return codesOf(shownRows(*grid_)); }

QStringList PersonList::unsavedCodes() const {
  QStringList codes;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowId(row) == 0) codes += grid_->text(row, "mahs");
  return codes;
}

void PersonList::addPerson(const QString& code) {
  appendRow();
  grid_->setText(grid_->rowCount(), "mahs", code);
  grid_->setCurrentCell(grid_->rowCount(), "Hoten");
}

void PersonList::importPeople(const std::function<void()>& readAll) {
  if (!mayLeaveRows()) return;
  {
    const QScopedValueRollback unfiltered(gListChoice, ListChoice());
    readAll();
  }
  importCells();
}

void PersonList::dropRows(const QList<int>& rows) {
  const QStringList codes = rowKeys(*grid_, rows);
  for (const int row : rows | std::views::reverse) grid_->removeRow(row);
  grid_->numberRows();
  recountInTrees(codes);
}

QStringList PersonList::deleteSelectedStudents() {
  QList<int> rows = grid_->selectedRows();
  QList<records::StoredStudent> students;
  for (const int row : std::as_const(rows))
    if (storedId(row) != 0) students.append({storedId(row), grid_->rowKey(row)});
  const QStringList refused = records::deleteStudents(students);
  const sql::Recordset left = read();
  rows.removeIf([&](int row) { return storedId(row) != 0 && left.find("ID", storedId(row)) >= 0; });
  dropRows(rows);
  return refused;
}

void PersonList::sortByName() {
  grid_->sort({{"Hoten"}}, NameSortKey);
  grid_->numberRows();
  keepOrder();
}

void PersonList::openRecord() {
  runCommand("udeHoso", {.kind = table_ == records::kStudentTable ? "sv" : "gv", .code = chosenCode()});
}

void PersonList::openPrintCentre() {
  const QString code = chosenCode();
  runCommand("rep_rpt", {.kind = "hs", .code = code, .name = GetHoSoSV(code).name, .students = {code}});
}
