#include "windows/upgrade/resultupdate.h"

#include <QFormLayout>
#include <QLabel>

#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/upgrade/recomputation.h"

using grades::ResultKind;

namespace {

ResultKind resultKindOf(const QString& key) {
  return key == "HK" ? ResultKind::Term : key == "nam" ? ResultKind::Year : ResultKind::Course;
}

}  // namespace

// clang-format off
const ToolOf<udeUpdate> udeUpdate::kTools[] = {
    {"capnhat", "Cập nhật", "save", Right::Edit, &udeUpdate::update},
    {"xong",    "Xong",     "close", Right::None, &udeUpdate::finish},
};
// clang-format on

udeUpdate::udeUpdate(const TreeChoice& choice)
    : ChildWindow("Cập nhật kết quả xếp loại", upgrade::markRights("cc_cn")), choice_(choice) {
  setTools(kTools);
  auto* content = new QWidget;
  auto* layout = new QFormLayout(content);
  auto* explanation = new QLabel(
      "Kết quả xếp loại học tập sẽ được lưu lại trong bảng điểm tổng hợp. Tuy nhiên, khi thay đổi điểm thành "
      "phần cần thực hiện chức năng này để lưu lại kết quả xếp loại.");
  explanation->setWordWrap(true);
  layout->addRow(explanation);
  layout->addRow("Phạm vi:", scope_ = new QLabel(choice_.name));
  periods_ = new ui::ComboList;
  periods_->setItems(allPeriodItems());
  layout->addRow("Học kỳ:", periods_);
  setContent(content);
  resize(460, 220);
}

void udeUpdate::choose(const TreeChoice& choice) {
  choice_ = choice;
  scope_->setText(choice_.name);
}

void udeUpdate::update() {
  if (const TreeChoice now = currentChoice(); !now.code.isEmpty()) choose(now);
  const ui::ComboItem period = periods_->current();
  if (period.text.isEmpty()) return ShowErrorMsg("Phải chọn học kỳ cập nhật");
  if (!AskYesNo("Chắc chắn cập nhật lại: " + period.text + " của " + choice_.name)) return;

  const upgrade::Reclassified result =
      upgrade::reclassify(grades::studentsOf(choice_.code, BuildHoSoFilter(choice_.code)),
                          resultKindOf(period.key), period.number);
  ShowInfoMsg(QString("Đã cập nhật xong\n%1 lớp, %2 học sinh, %3 kết quả thay đổi")
                  .arg(result.classes)
                  .arg(result.students)
                  .arg(result.changed) +
              grades::openNote(result.open));
}
