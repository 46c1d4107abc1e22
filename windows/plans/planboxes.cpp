#include "windows/plans/planboxes.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "windows/base/freshlist.h"

namespace plans {

PlanBoxes::PlanBoxes(QWidget* window) : QObject(window), years(new ui::ComboList), plans(new ui::ComboList) {
  years->setObjectName("cboNam");
  plans->setObjectName("cboKH");
  offerFresh(*years, [] { return FillNamKeHoach(); });
  offerFresh(*plans, [this] { return plansOfYear(); });
  select(planAt(sys::today()).code);
  connect(years, &ui::ComboList::chosen, this, [this] {
    select(years->currentKey());
    emit chosen();
  });
  connect(plans, &ui::ComboList::chosen, this, &PlanBoxes::chosen);
}

ui::ComboItems PlanBoxes::plansOfYear() const {
  const QString year = years->currentKey();
  return year.isEmpty() ? ui::ComboItems() : withAll(FillKeHoachNam(year));
}

void PlanBoxes::select(const QString& planOrYear) {
  const QString year = planYear(planOrYear);
  if (!std::ranges::count(years->items(), year, &ui::ComboItem::key)) return;
  years->selectKey(year);
  plans->setItems(plansOfYear());
  if (!plans->selectKey(planOrYear)) plans->selectText(allItem().text);
}

}  // namespace plans
