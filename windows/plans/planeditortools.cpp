#include <ranges>

#include "grid/listing.h"
#include "rules/catalog/classplan.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/plans/cells.h"
#include "windows/plans/hoursplit.h"
#include "windows/plans/planboxes.h"
#include "windows/plans/planeditor.h"
#include "windows/shared/pickers/courseunitpicker.h"

using grid::Cell;
using namespace plans;

namespace {

sql::Value valueOf(const grid::Grid& grid, int row, grid::Grid::Col column) {
  switch (grid.columnAt(column).kind) {
    case Cell::Check:
      return grid.isChecked(row, column);
    case Cell::Date:
      return dateIn(grid.text(row, column));
    case Cell::List:
      return grid.code(row, column);
    default:
      return grid.text(row, column);
  }
}

}  // namespace

bool udeKehoach::isGroup(int row) const { return !grid_->rowId(row) && !grid_->rowKey(row).isEmpty(); }

QList<int> udeKehoach::planRowsAt(int row) const {
  return grid_->rowId(row) ? QList<int>{row} : isGroup(row) ? rowsUnder(*grid_, row) : QList<int>();
}

const ListedRow& udeKehoach::currentPlanRow() const {
  const auto found = rows_.constFind(grid_->rowId(grid_->currentRow()));
  if (found == rows_.cend()) throw Refusal("Chọn dòng của một lớp và một học phần trước.");
  return *found;
}

// --- Cells -----------------------------------------------------------------------------------------------

void udeKehoach::noteOld(int row, int column) { typedOver_ = valueOf(*grid_, row, column); }

void udeKehoach::noteEdit(int edited, int column) {
  if (!grid_->rowId(edited)) {
    for (const int row : planRowsAt(edited))
      given_.append({row, column, grid_->text(edited, column), grid_->code(edited, column)});
    return;
  }
  const PlanRow before = rows_[grid_->rowId(edited)];
  noteChange(edited, column, typedOver_);
  const QString now = rows_[grid_->rowId(edited)].teacher;
  if (!before.teacher.isEmpty() && now != before.teacher && !lists::isCopying())
    (now.isEmpty() ? emptied_ : replaced_) += before;
}

void udeKehoach::noteChange(int row, grid::Grid::Col column, const sql::Value& seen) {
  const QString field = grid_->columnAt(column).key;
  ListedRow& planned = rows_[grid_->rowId(row)];
  edits_.append({planned.id, field, valueOf(*grid_, row, column), seen, planned.plan});
  if (field == "magv") planned.teacher = grid_->code(row, column);
}

void udeKehoach::storeEdits() {
  const lists::Edits given = std::exchange(given_, {}), taken = lists::decideEdits(*grid_, given);
  if (taken.isEmpty() && !given.isEmpty()) {  // each keeps what it has, and so does the heading
    grid::Grid::refuse({});
    return;
  }
  for (const grid::Grid::Edit& edit : taken) {
    const sql::Value seen = valueOf(*grid_, edit.row, edit.column);
    grid_->setCell(edit.row, edit.column, edit.text, edit.code);
    noteChange(edit.row, edit.column, seen);
  }
  const QList<FieldChange> edits = std::exchange(edits_, {});
  const QList<PlanRow> replaced = std::exchange(replaced_, {}), emptied = std::exchange(emptied_, {});
  QStringList leaving;
  if (!replaced.isEmpty() || haveDividedShares(emptied))
    for (const PlanRow& row : replaced + emptied) leaving += GetHoTenGV(row.teacher);
  leaving.removeDuplicates();
  grid_->forgetChanges();
  const std::optional<bool> dropShares =
      leaving.isEmpty() ? true
                        : AskLossOrCancel("Xoá phần giờ dạy đã phân cho giáo viên: " + leaving.join(", ") +
                                          " không?\nNếu không, giáo viên cũ vẫn cùng dạy, nhập điểm và được "
                                          "tính giờ.");
  if (!dropShares) {
    grid::Grid::refuse({});
    return void(safely([this] { load(); }));
  }
  QStringList refused;
  if (safely([&] { refused = LuuOKeHoach(edits, !*dropShares); }) && refused.isEmpty()) return;
  constexpr int kMostNamed = 5;
  if (refused.size() > kMostNamed) refused = refused.mid(0, kMostNamed) + QStringList("...");
  if (!refused.isEmpty()) ShowRefusal(refused.join('\n'));
  safely([this] { load(); });  // the grid shows what is stored
}

// --- Rows ------------------------------------------------------------------------------------------------

void udeKehoach::pickUnits() {
  if (boxes_->plan().isEmpty()) throw Refusal("Cần chọn kế hoạch đào tạo");
  udeNganhSel picker(this);
  picker.chooseFaculty(node_.code.left(kUnitCode));
  picker.leaveOut([this](const QString& unit) { return grid_->findRow(unit) > 0; });
  connect(&picker, &udeNganhSel::DataSelect, this, &udeKehoach::MyHocPhan_DataSelect);
  ui::dialogs().run(picker);
}

/// Nothing is stored until the unit gets a class.
void udeKehoach::MyHocPhan_DataSelect(const QString& unit) {
  int groups = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) groups += isGroup(row);
  grid_->setCurrentCell(addGroup(unit, boxes_->plan(), groups + 1), "tenhp");
}

void udeKehoach::addClass() {
  int group = grid_->currentRow();
  while (grid_->rowId(group)) --group;
  if (!isGroup(group)) throw Refusal("Chọn học phần để phân bổ lớp");
  const QString unit = grid_->rowKey(group), plan = grid_->code(group, "tt"),
                classCode = chosenNode(node_).code;
  if (plan.isEmpty()) throw Refusal("Cần chọn kế hoạch đào tạo");
  if (classCode.size() != kClassCode) throw Refusal("Chọn lớp để đưa vào kế hoạch");
  if (isPlanned(classCode, unit) &&
      !AskYesNo("Kế hoạch lớp: " + GetLopHPInfo(classCode) + " đã có học phần: " + GetHocPhanInfo(unit).name +
                "\nBạn có muốn thêm vào kế hoạch kỳ này không?"))
    return;
  const ListedRow added{ThemLopVaoHocPhan(plan, unit, classCode), CountSVLop(classCode)};
  int row = group + 1;
  while (grid_->rowId(row)) ++row;
  grid_->insertRow(row);
  showRow(row, added);
  grid_->setRowLevel(row, grid_->rowLevel(group) + grid::Group1);
  grid_->setText(row, "tt", grid_->text(group, "tt") + '.' + QString::number(row - group));
  grid_->setCurrentCell(row, "magv");
  grid_->setFocus();
}

void udeKehoach::removeRows() {
  const int current = chosenRow(*grid_);
  const QList<int> rows = planRowsAt(current);
  if (rows.isEmpty() && !isGroup(current)) return;
  if (!AskLoss(isGroup(current) ? "Chắc chắn xóa dòng hiện tại, và các dòng con bên trong?" +
                                      RowNames(*grid_, QList<int>{current} + rows, "tenhp")
                                : "Chắc chắn xóa dòng hiện tại ?" + RowNames(*grid_, rows, "tenhp")))
    return;
  QList<PlanRow> listed;
  for (const int row : rows) listed += rows_[grid_->rowId(row)];
  const int lessons = countLessons(listed);
  const std::optional<bool> withLessons =
      lessons == 0
          ? false
          : AskLossOrCancel(QString("Có xóa cả %1 buổi học đã xếp trong kỳ này không?\n").arg(lessons) +
                            "Dữ liệu về Thời khóa biểu Học phần này của Lớp này sẽ bị xóa hết.");
  if (!withLessons) return;
  deletePlanRows(listed, *withLessons);
  const bool withGroup = isGroup(current);
  for (const int row : rows | std::views::reverse) grid_->removeRow(row);
  if (withGroup && !grid_->rowId(current + 1))
    grid_->removeRow(current);  // a filter may hide some of its rows
}

// --- To and from the classes' own plans ------------------------------------------------------------------

QString udeKehoach::planToMove() const {
  if (boxes_->plan().isEmpty()) throw Refusal("Phải chọn kỳ cụ thể để chuyển");
  return boxes_->plan();
}

void udeKehoach::takeClassPlans() {
  const QString plan = planToMove();
  const plans::Node node = nodeOf(chosenNode(node_));
  catalog::StayingUnits staying;
  const auto take = [&] { staying = plans::takeClassPlans(plan, node); };
  if (!catalog::askBeforePlanning("Chắc chắn chuyển kế hoạch thực tế của lớp vào Kế hoạch học kỳ " +
                                      planTerm(plan) + " Năm học " + boxes_->yearText() +
                                      ".\n(Chú ý con trỏ chuột trên cây tổ chức)",
                                  node.code, take))
    return;
  take();
  load();
  if (!staying.isEmpty()) ShowInfoMsg(catalog::stayingText(staying));
}

void udeKehoach::giveToClasses() {
  const QString plan = planToMove();
  const TreeChoice node = chosenNode(node_);
  if (!AskYesNo("Chắc chắn chuyển kế hoạch học kỳ " + planTerm(plan) + " Năm học " + boxes_->yearText() +
                " vào kế hoạch thực tế của lớp.\n(Chú ý con trỏ chuột trên cây tổ chức)"))
    return;
  askBeforeReplacing(
      [&](const Replacing& decided) { ChuyenKeHoachVaoLop(plan, nodeOf(node), decided); },
      "Chuyển kế hoạch học tập vào kế hoạch thực tế của lớp.\nChắc chắn chuyển vào (các) lớp: " + node.name +
          '?');
  load();
}

// --- Teachers --------------------------------------------------------------------------------------------

void udeKehoach::splitHours() {
  const ListedRow planned = currentPlanRow();
  requireInPlan(planRow(planned.id), planned.plan);
  for (auto* open : findChildren<udeKeHoach_Phantiet*>())
    if (!open->isHidden() && !open->close()) return;
  auto* window = new udeKeHoach_Phantiet(planned.id, planned.students);
  window->setParent(this, Qt::Dialog);
  connect(window, &udeKeHoach_Phantiet::stored, this, [this, id = planned.id] { showTeacher(id); });
  window->show();
}

void udeKehoach::copyTeachers() { copied_ = currentPlanRow(); }

void udeKehoach::pasteTeachers() {
  if (!copied_.id) return;
  const PlanRow target = currentPlanRow();
  if (target.unit != copied_.unit &&
      !AskLoss("Môn học này không giống môn học đã Copy.\nChắc chắn Paste tại dòng này không?"))
    return;
  try {
    PasteGiaoVien(copied_.id, target);
  } catch (const Overtaken&) {
    showTeacher(target.id);
    throw;
  }
  showTeacher(target.id);
}

void udeKehoach::showTeacher(qint64 id) {
  if (!rows_.contains(id)) return;
  const QString teacher = rows_[id].teacher = planRow(id).teacher;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowId(row) == id) grid_->setCell(row, "magv", GetHoTenGV(teacher), teacher);
}
