#include "windows/shared/students/unitchoice.h"

#include "rules/catalog/unitlist.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "windows/shared/pickers/unitinlist.h"

UnitChoice::UnitChoice(ui::ComboList* terms, ui::ComboList* units) : terms(terms), units(units) {
  constexpr int kUnitNameLetters = 32;
  units->setMinimumWidth(units->fontMetrics().averageCharWidth() * kUnitNameLetters);
  units->setPlaceholderText("Chọn một học phần");
  QObject::connect(units, &ui::ComboList::chosen, units, [this] { chosenUnit_ = this->units->currentKey(); });
}

void UnitChoice::setClass(const QString& classCode, const ui::ComboItems& more) {
  class_ = classCode;
  more_ = more;
  const QStringList taught = GetLopGVDay(classCode, sys::today());
  onlyUnit_ = taught.size() == 1 ? taught.first() : QString();
  terms->setItems(FillNamKy(classCode));
  if (!(chosenTerm_ && terms->selectKey(*chosenTerm_)) &&
      !terms->selectKey(plans::planAt(sys::today()).code.left(kYearAndTerm)))
    terms->setCurrentIndex(0);
  units->setHeader(unitListCaptions(classCode));
  listUnits();
  if (units->count() > more.size()) return;
  terms->setCurrentIndex(0);  // the user has none of that term's units
  listUnits();
}

void UnitChoice::termChosen() {
  chosenTerm_ = terms->currentKey();
  listUnits();
  units->setFocus();
}

int UnitChoice::term() const {
  return terms->currentKey().isEmpty() ? 0 : GetHocKyLop(terms->currentKey(), class_);
}

QString UnitChoice::unit() const { return unitInKey(units->currentKey()); }

void UnitChoice::requireUnit() const {
  if (unit().isEmpty()) throw Refusal(units->placeholderText() + '.');
}

void UnitChoice::listUnits() {
  units->setItems(LoadHocPhanLop(class_, {.term = term()}) + more_);
  if (!units->selectKey(chosenUnit_) && !units->selectKey({})) selectUnitIn(*units, onlyUnit_);
}
