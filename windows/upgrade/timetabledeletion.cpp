#include "windows/upgrade/timetabledeletion.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/upgrade/timetableremoval.h"

namespace {

constexpr char kAll[] = "all";

ui::ComboItems unitItems(const QString& classCode) {
  ui::ComboItems items = upgrade::timetableUnits(db(), classCode);
  items.append(ui::ComboItem{.text = "Tất cả", .key = kAll});
  return items;
}

}  // namespace

// clang-format off
const ToolOf<ChiNhanh> ChiNhanh::kTools[] = {
    {"doc",  "Đọc môn học của lớp", "refresh", Right::None, &ChiNhanh::readChosenClass},
    {"xoa",  "Xóa",                 "delete",  Right::None, &ChiNhanh::remove},
    {"xong", "Xong",                "close",   Right::None, &ChiNhanh::finish},
};
// clang-format on

ChiNhanh::ChiNhanh(const TreeChoice& choice) : ChildWindow("Du lieu TKB", Right::None) {
  setTools(kTools);
  auto* content = new QWidget;
  auto* layout = new QFormLayout(content);
  layout->addRow("Lớp:", class_ = new QLabel);
  units_ = new ui::ComboList;
  layout->addRow("Danh mục học phần:", units_);
  withPlans_ = new QCheckBox("Xóa kế hoạch đào tạo");
  layout->addRow({}, withPlans_);
  setContent(content);
  choose(choice);
  resize(460, 180);
}

void ChiNhanh::choose(const TreeChoice& choice) {
  if (kindOf(choice.code) != CodeKind::Class) throw Refusal("Chọn một lớp trên cây tổ chức.");
  units_->setItems(unitItems(choice.code));
  choice_ = choice;
  class_->setText(choice_.name);
}

void ChiNhanh::remove() {
  const ui::ComboItem unit = units_->current();
  if (unit.key.isEmpty()) return ShowErrorMsg("Kiểm tra tên lớp và tên môn học.");
  const upgrade::TimetablePart part{choice_.code, unit.key == kAll ? QString() : unit.key,
                                    withPlans_->isChecked()};
  const upgrade::TimetableRows rows = upgrade::countTimetable(db(), part);
  QString question = QString("Chắc chắn xóa lịch của lớp: %1\nMôn: %2\n\nCó: %3 tuần, %4 buổi học")
                         .arg(choice_.name, unit.text)
                         .arg(rows.weeks)
                         .arg(rows.lessons);
  if (rows.paidLessons > 0)
    question += QString(", trong đó %1 buổi đã tính tiền giảng dạy").arg(rows.paidLessons);
  if (!AskLoss(question)) return;
  const qint64 removed = upgrade::removeTimetable(db(), part);
  WriteAudit(QString("Xoa TKB lop: %1; Mon: %2: Data: %3").arg(choice_.name, unit.text).arg(removed));
  ShowInfoMsg(QString("Đã xóa %1 dòng thời khóa biểu.").arg(removed));
}
