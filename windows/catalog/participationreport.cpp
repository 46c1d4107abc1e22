#include "windows/catalog/participationreport.h"

#include "rules/catalog/participation.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "windows/lists/headingrows.h"
#include "windows/printing/designedlist.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const QList<grid::Column> kNotes = {
    {"quatrinh", "Quá trình học tập", 150, Cell::Text, Locked, grid::Back(255, 224, 192)},
    {"Ghichu",   "Ghi chú",           90,  Cell::Text, Locked, grid::Back(255, 224, 192)},
};
// clang-format on

enum Joined : int { No = 0, Yes = 1, Both = 2 };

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
    : StudentListWindow("Báo cáo tham gia lớp học", GetRight("nh_bc")), cbo_(new ui::ComboList) {
  setTools(kTools);
  grid_->setEditable(false);
  cbo_->setItems({{.text = "Tất cả", .number = Both},
                  {.text = "Đã tham gia", .number = Yes},
                  {.text = "Chưa tham gia", .number = No}});
  cbo_->selectNumber(Both);
  addChoices({{"Lọc theo tham gia:", cbo_}});
  setContent(grid_);
  connect(cbo_, &ui::ComboList::chosen, this, &Nhom_TK::filter);
  choose(group);
}

void Nhom_TK::choose(const TreeChoice& group) {
  unit_ = group.code.left(kCourseUnitCode);
  LoadThamGia();
}

void Nhom_TK::SetupThamGiaGrid(const QStringList& groups) {
  QList<grid::Column> columns = studentColumns();
  columns.insert(2, {"lop", "Tên lớp", 100, Cell::Text, Locked});
  for (const QString& group : groups) {
    grid::Column column("hoc" + group, GetTenLopHP(group), 90, Cell::Text, Locked, grid::Centred);
    column.back = kHeadingRow;
    columns += column;
  }
  layOutAll("NhomTK", columns + kNotes);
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
      const int row = addStudent(student);
      grid_->setRowId(row, student.groups.isEmpty() ? No : Yes);
      grid_->setText(row, "lop", GetLopHPInfo(student.code.left(kClassCode)));
      grid_->setText(row, "quatrinh", student.progress);
      grid_->setText(row, "Ghichu", student.note);
      for (const QString& group : student.groups) {
        grid_->setText(row, "hoc" + group, "x");
        ++members[group];
      }
    }
    const int total = grid_->addRow({}, Both);
    grid_->setRowAside(total, grid::Aside::Last);
    grid_->setRowColours(total, kHeadingRow);
    grid_->setText(total, "hoten", "Tổng cộng");
    for (const QString& group : report.groups)
      grid_->setText(total, "hoc" + group, QString::number(members[group]));
  }
  grid_->setTitle(classOrMajor(node.code, node.name) + "  \nMôn học: " + GetHocPhanInfo(unit_).name);
  filter();
}

void Nhom_TK::filter() {
  const int joined = cbo_->currentNumber();
  showOnly([&](int row) { return joined == Both || grid_->rowId(row) == joined; });
}

void Nhom_TK::printExamList() {
  (new InChung({.vKey = "Nhom_TK", .VlistMaHs = shownStudents(), .vmaHP = unit_}, window()))->show();
}
