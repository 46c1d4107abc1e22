#include "windows/timetable/weekchooser.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QPushButton>

#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "system/clock.h"
#include "windows/base/guarded.h"

using namespace timetable;

namespace {

constexpr char kAllSites[] = "0";

}  // namespace

udeKeHoach_TKB_option::udeKeHoach_TKB_option(XemTKB_Lop::By by)
    : by_(by), plans_(new ui::ComboList), weeks_(new ui::ComboList), sites_(new ui::ComboList) {
  setWindowTitle("Xem thời khoá biểu theo tuần");
  plans_->setObjectName("cboKH");
  plans_->setItems(timetablePlans());
  plans_->selectKey(runningTimetablePlan());
  weeks_->setObjectName("cboTuan");
  weeks_->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
  sites_->setItems(withAll(categoryItems("VT"), kAllSites));
  sites_->selectKey(kAllSites);
  offerWeeks();

  auto* buttons = new QDialogButtonBox;
  auto* show = buttons->addButton("Xem thời khóa biểu", QDialogButtonBox::AcceptRole);
  show->setDefault(true);
  auto* form = new QFormLayout(this);
  form->addRow(byCalendarYear(plans_->currentKey()) ? "Năm:" : "Học kỳ:", plans_);
  form->addRow("Tuần:", weeks_);
  form->addRow("Vị trí:", sites_);
  form->setRowVisible(sites_, by == XemTKB_Lop::By::Room);
  form->addRow(buttons);
  connect(show, &QPushButton::clicked, this, &udeKeHoach_TKB_option::showTimetable);
  connect(plans_, &ui::ComboList::chosen, this, [this] {
    guarded(metaObject()->className(), [&] {
      offerWeeks();
      if (weeks_->items().isEmpty())
        ShowInfoMsg(
            "Kế hoạch này chưa có tuần học. Hãy nhập ngày bắt đầu của nó trong Danh mục kế hoạch đào tạo.");
    });
  });
}

/// With today's week, else the first.
void udeKeHoach_TKB_option::offerWeeks() {
  const QString plan = plans_->currentKey();
  weeks_->setItems(LoadCboTuanKeHoach(plan, false));
  for (const Week& week : {weekAt(plan, sys::today()), weekOf(plan, 1)})
    if (week.number > 0 && weeks_->selectKey(week.monday.toString("dd/MM/yyyy"))) return;
}

void udeKeHoach_TKB_option::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
    showTimetable();
  else
    QWidget::keyPressEvent(event);
}

void udeKeHoach_TKB_option::showTimetable() {
  guarded(metaObject()->className(), [&] {
    open();
    close();
  });
}

void udeKeHoach_TKB_option::open() {
  const ui::ComboItem week = weeks_->current();
  if (plans_->currentKey().isEmpty() || !week.number) throw Refusal("Phải chọn đủ: Năm học, học kỳ, tuần");
  if (!week.text.endsWith("(*)")) throw Refusal("Không có Thời khóa biểu");
  const Week chosen{week.number, QDate::fromString(week.key, "dd/MM/yyyy")};
  ShowChildForm(new XemTKB_Lop(by_, termCodeOf(plans_->currentKey()), chosen, sites_->currentKey()));
}
