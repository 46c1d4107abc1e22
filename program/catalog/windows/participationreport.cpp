#include "program/catalog/windows/participationreport.h"

#include "program/catalog/participation.h"
#include "program/common/lookups/catalogue.h"
#include "program/common/messages.h"
#include "program/common/persons/cliplist.h"
#include "program/common/settings.h"
#include "program/common/texts/classtexts.h"
#include "program/grid/designedlist.h"
#include "program/grid/headingrows.h"
#include "program/grid/showreport.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~stt",     "TT",                30,  Cell::RowNumber, grid::Centred, grid::Back(192, 192, 192)},
    {"mahs",     "Mã SV",             105, Cell::Text, Locked},
    {"lop",      "Tên lớp",           100, Cell::Text, Locked},
    {"hoten",    "Họ và Tên",         150, Cell::Text, Locked},
    {"ngaysinh", "Ngày sinh",         90,  Cell::Text, Locked},
    {"quatrinh", "Quá trình học tập", 150, Cell::Text, Locked, grid::Back(255, 224, 192)},
    {"Ghichu",   "Ghi chú",           90,  Cell::Text, Locked, grid::Back(255, 224, 192)},
};
// clang-format on

enum Joined : int { No = 0, Yes = 1, Any = 2 };

}  // namespace

// clang-format off
const ToolOf<Nhom_TK> Nhom_TK::kTools[] = {
    {"refresh",    "Danh sách sinh viên",             "refresh", Right::None, &Nhom_TK::LoadThamGia},
    {"inthilai",   "In danh sách thi",                "exam",    Right::None, &Nhom_TK::printExamList},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::None, &Nhom_TK::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::None, &Nhom_TK::clipAll},
    {"in",         "In Danh sách",                    "print",   Right::Print, &Nhom_TK::print, true},
};
// clang-format on

Nhom_TK::Nhom_TK(const TreeChoice& group)
    : ChildWindow("Báo cáo tham gia lớp học", GetRight("nh_bc")), cbo_(new ui::ComboList) {
  setTools(kTools);
  grid_ = addGrid("NhomTK", kColumns);
  grid_->setEditable(false);
  cbo_->setItems({{.text = "Tất cả", .number = Any},
                  {.text = "Đã tham gia", .number = Yes},
                  {.text = "Chưa tham gia", .number = No}});
  cbo_->selectNumber(Any);
  addChoices({{"Lọc theo tham gia:", cbo_}});
  setContent(grid_);
  connect(cbo_, &ui::ComboList::chosen, this, &Nhom_TK::filter);
  choose(group);
}

void Nhom_TK::choose(const TreeChoice& group) {
  unit_ = group.code.left(7);
  LoadThamGia();
}

void Nhom_TK::SetupThamGiaGrid(const QStringList& groups) {
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  if (const QString caption = options().tenGoiMaSV; !caption.isEmpty()) columns[1].caption = caption;
  for (qsizetype i = 0; i < groups.size(); ++i) {
    grid::Column column("hoc" + groups[i], GetTenLopHP(groups[i]), 90, Cell::Text, Locked, grid::Centred);
    column.back = kHeadingRow;
    columns.insert(5 + i, column);
  }
  setColumns(*grid_, columns);
  grid_->setFrozen(0, 4);
}

void Nhom_TK::LoadThamGia() {
  const TreeChoice node = currentChoice();
  if (!node.code.startsWith('1')) return ShowInfoMsg("Chọn một lớp/Ngành trên cây tổ chức đào tạo.");
  const catalog::Participation report = catalog::loadParticipation(unit_, node.code);
  SetupThamGiaGrid(report.groups);
  {
    const grid::Grid::Loading loading(*grid_);
    QHash<QString, int> members;
    for (const catalog::Participation::Student& student : report.students) {
      const int row = grid_->addRow(student.code, student.groups.isEmpty() ? No : Yes);
      grid_->setText(row, "mahs", student.number);
      grid_->setText(row, "lop", GetLopHPInfo(student.code.left(10)));
      grid_->setText(row, "hoten", student.name);
      grid_->setText(row, "ngaysinh", student.birthDate);
      grid_->setText(row, "quatrinh", student.progress);
      grid_->setText(row, "Ghichu", student.note);
      for (const QString& group : student.groups) {
        grid_->setText(row, "hoc" + group, "x");
        ++members[group];
      }
    }
    const int total = grid_->addRow({}, Any);
    grid_->setRowColours(total, kHeadingRow);
    grid_->setText(total, "hoten", "Tổng cộng");
    for (const QString& group : report.groups)
      grid_->setText(total, "hoc" + group, QString::number(members[group]));
  }
  grid_->setTitle(classOrMajor(node.code, node.name) + "  \nMôn học: " + GetHocPhanInfo(unit_).name);
  filter();
}

/// The total row stays whatever is chosen.
void Nhom_TK::filter() {
  const int joined = cbo_->currentNumber();
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row < grid_->rowCount(); ++row)
    grid_->setRowVisible(row, joined == Any || grid_->rowId(row) == joined);
  grid_->numberRows();
  grid_->setText(grid_->rowCount(), "~stt", {});
}

QStringList Nhom_TK::shownStudents() const {
  QStringList students;
  for (int row = 1; row < grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row)) students.append(grid_->rowKey(row));
  return students;
}

void Nhom_TK::clipSelected() {
  QStringList students;
  for (const int row : grid_->selectedRows()) students.append(grid_->rowKey(row));
  students.removeAll(QString());
  AddClipList(students);
}

void Nhom_TK::clipAll() { AddClipList(shownStudents()); }

void Nhom_TK::printExamList() {
  (new InChung({.vKey = "Nhom_TK", .VlistMaHs = shownStudents(), .vmaHP = unit_}, window()))->show();
}

void Nhom_TK::print() { ShowReport(*grid_, {.rptHeaderCenter = grid_->title().replace('\n', '|')}); }
