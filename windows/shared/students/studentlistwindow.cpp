#include "windows/shared/students/studentlistwindow.h"

#include <QCheckBox>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/rights.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "system/numberformat.h"
#include "widgets/dialogs.h"
#include "windows/base/listfonts.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/showreport.h"

using grid::Cell;
using grid::Locked;
using grid::Names;
using grid::RowName;

namespace {

const QColor kFailed(240, 158, 159);

}  // namespace

StudentListWindow::StudentListWindow(const QString& caption, int rights)
    : ChildWindow(caption, rights), grid_(addGrid({}, studentColumns())) {
  grid_->setLeftOut([this](const QStringList& columns) { return leftOut(columns); });
  lists::setNumbering(*grid_, [this] { renumber(); });
}

bool StudentListWindow::toggle(const QString& tool) {
  setTicked(tool, !ticked_.contains(tool));
  return ticked_.contains(tool);
}

void StudentListWindow::setTicked(const QString& tool, bool ticked) {
  if (ticked)
    ticked_.insert(tool);
  else
    ticked_.remove(tool);
  toolBar().setTicked(tool, ticked);
}

ui::ComboList* StudentListWindow::makeList(const char* name, std::function<void()> chosen) {
  auto* list = new ui::ComboList(this);
  list->setObjectName(name);
  if (chosen) connect(list, &ui::ComboList::chosen, this, [this, chosen] { safely(chosen); });
  return list;
}

QCheckBox* StudentListWindow::makeBox(const char* name, const QString& caption,
                                      std::function<void()> clicked) {
  auto* box = new QCheckBox(caption, this);
  box->setObjectName(name);
  if (clicked) connect(box, &QCheckBox::clicked, this, [this, clicked] { safely(clicked); });
  return box;
}

QList<grid::Column> StudentListWindow::studentColumns() {
  // clang-format off
  return {{"~stt",     "TT",                                36,  Cell::RowNumber, grid::Centred},
          {"mahs",     GetMaSVCaption(), 105, Cell::Text, Locked, Names(RowName::Code)},
          {"hoten",    "Họ và Tên",                         160, Cell::Text, Locked, Names(RowName::Title)},
          {"ngaysinh", "Ngày sinh",                         80,  Cell::Text, Locked, grid::Centred}};
  // clang-format on
}

void StudentListWindow::layOut(const QString& layoutName, const QList<grid::Column>& further) {
  layOutAll(layoutName, studentColumns() + further);
}

void StudentListWindow::layOutAll(const QString& layoutName, const QList<grid::Column>& columns) {
  grid_->setLayoutName(layoutName);
  setColumns(*grid_, columns);
  closed_.clear();
  grid_->setFrozen(0, std::max(grid_->column("ngaysinh") - 1, 0));
  setChanged(false);
}

int StudentListWindow::addStudent(const ListedStudent& student, const char* nameColumn) {
  const int row = grid_->addRow(student.code);
  grid_->setCell(row, "mahs", student.number, student.code);
  grid_->setText(row, nameColumn, student.name);
  grid_->setText(row, "ngaysinh", student.birthDate);
  const bool closed = isClosedRecord(student.archived, student.archiveReason);
  if (student.archived) showArchived(*grid_, row, nameColumn, closed);
  if (closed) closed_ += student.code;
  return row;
}

void StudentListWindow::lockClosedRecords() {
  locksClosed_ = !passesLocks();
  connect(grid_, &grid::Grid::editing, this, [this](int row, int, bool& allow) {
    if (!isLocked(studentAt(row))) return;
    allow = false;
    grid::Grid::refuse(kRecordClosed);
  });
}

QSet<QString> StudentListWindow::leftOut(const QStringList&) const {
  const Remarks left = notMeantFor(Purpose::Results, shownStudents());
  return {left.keyBegin(), left.keyEnd()};
}

void StudentListWindow::showCount(int row, grid::Grid::Col column, double count) {
  grid_->setText(row, column, count == 0 ? QString() : sys::formatNumber(count, {}));
}

void StudentListWindow::showMark(int row, grid::Grid::Col column, std::optional<double> mark) {
  if (!mark) return;
  grid_->setText(row, column, sys::formatNumber(*mark, grid_->columnAt(column).format));
  if (grid_->number(row, column) >= grades::kPass) return;
  grid_->setCellColours(row, column, kFailed);
  grid_->setCellFont(row, column, listFont(ListFont::Heading));
}

QString StudentListWindow::studentAt(int row) const {
  const QString key = row > 0 ? grid_->rowKey(row) : QString();
  return key.size() == kStudentCode ? key : QString();
}

QStringList StudentListWindow::shownStudents() const {
  QStringList students;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row)) students += studentAt(row);
  students.removeAll(QString());
  students.removeDuplicates();
  return students;
}

QStringList StudentListWindow::selectedStudents() const {
  QStringList students;
  for (const int row : grid_->selectedRows()) students += studentAt(row);
  students.removeAll(QString());
  return students;
}

void StudentListWindow::showOnly(const std::function<bool(int row)>& passes) {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!studentAt(row).isEmpty()) grid_->setRowVisible(row, passes(row));
  renumber();
  noteFiltered(*grid_);
}

bool StudentListWindow::showsOnly(const std::function<bool(int row)>& passes) const {
  return std::ranges::all_of(shownRows(*grid_),
                             [&](int row) { return studentAt(row).isEmpty() || passes(row); });
}

void StudentListWindow::renumber() {
  int number = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!studentAt(row).isEmpty() && grid_->isRowVisible(row))
      grid_->setText(row, "~stt", QString::number(++number));
}

void StudentListWindow::goToOpenCell() {
  if (grid_->currentRow() > 0 || !grid_->isEditable()) return;
  for (const int column : shownColumns(*grid_))
    for (int row = 1; row <= grid_->rowCount() && !grid_->columnAt(column).locked; ++row)
      if (grid_->isRowVisible(row) && !grid_->isCellLocked(row, column) && !isLocked(studentAt(row)) &&
          grid_->columnAt(column).kind != Cell::RowNumber)
        return grid_->setCurrentCell(row, column);
}

void StudentListWindow::toggleMarkFilter(const QString& tool) {
  const bool wasDown = ticked_.contains(tool);
  setTicked(tool, false);
  if (wasDown) return;
  const int column = grid_->currentColumn();
  if (column == 0 || grid_->columnAt(column).kind != Cell::Number) throw Refusal("Chọn cột để lọc điểm.");
  const std::optional<QString> answer =
      ui::dialogs().input("Lọc điểm", "Lọc danh sách có điểm nhỏ hơn:", GetConfig("diemlocdanhsach", "3"));
  if (!answer || answer->trimmed().isEmpty()) return;
  const std::optional<double> limit = sys::parseNumber(*answer);
  if (!limit) throw Refusal("Điểm để lọc phải là một số.");
  if (*limit > 0 && may(Right::Edit)) SetConfig("diemlocdanhsach", sys::formatNumber(*limit, {}));
  markFilter_ = {tool, grid_->columnAt(column).key, *limit};
  setTicked(tool, true);
}

bool StudentListWindow::passesMarkFilter(int row, int column) const {
  return !ticked_.contains(markFilter_.tool) ||
         grid_->number(row, column ? grid::Grid::Col(column) : markFilter_.column) < markFilter_.limit;
}

void StudentListWindow::clipSelected() { AddClipList(selectedStudents()); }

void StudentListWindow::clipAll() { AddClipList(shownStudents()); }

void StudentListWindow::importCells() {
  if (!grid_->isEditable()) throw Refusal("Không có quyền thêm hồ sơ sinh viên");
  QSet<QString> classes;
  for (const QString& student : shownStudents()) classes += student.left(kClassCode);
  openClipImport(*grid_, classes.size() == 1 ? GetLopHPInfo(*classes.begin()) : QString(),
                 [this] { return openUnit(); });
}

void StudentListWindow::print() { print({}, {}); }

void StudentListWindow::print(const QString& title, const QString& footer) {
  ShowReport(*grid_,
             {.TenBaoCao = title, .rptHeaderCenter = grid_->title().replace('\n', '|'), .Ntext = footer});
}

void showArchived(grid::Grid& grid, int row, grid::Grid::Col name, bool closed) {
  const QColor back(255, 255, 0), left(88, 88, 88);
  grid.setCellColours(row, name, back, closed ? left : QColor(Qt::black));
}

QString classTitle(const QString& classCode) {
  return "Lớp: " + GetLopHPInfo(classCode) + " - " + GetMoTaLop(classCode).trimmed();
}

QString unitTitle(const QString& classCode, const QString& unitName) {
  return (classCode.size() > kClassCode || learnsTrade(classCode) ? "Môn học/Module: " : "Học phần: ") +
         unitName;
}

void listPeriods(ui::ComboList& list, const QString& classCode) {
  const QString chosen = list.current().text;
  list.setItems(GetMoTaNganh(classCode.left(kMajorCode), true));
  if (chosen.isEmpty() || !list.selectText(chosen)) list.selectKey("KHOA");
}

grades::Period periodOf(const ui::ComboItem& item) {
  if (item.key == "HK") return grades::Period::term(item.number);
  return item.key == "nam" ? grades::Period::year(item.number) : grades::Period::all();
}
