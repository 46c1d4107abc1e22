#include "rules/common/lookups/absencerules.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"

namespace {

/// Where each number of the rules is kept; `method` is 1 for the sum.
QList<std::pair<QString, int*>> settingsOf(const Regulation& regulation, AbsenceRules& rules, int& method) {
  const QString suffix = QString::number(regulation.pair()) + (regulation.isNew ? "09" : "");
  return {{"quydinhCachXet" + suffix, &method},
          {"quydinhsotietvangLT" + suffix, &rules.theory},
          {"quydinhsotietvangTH" + suffix, &rules.practice},
          {"quydinhsotietvangCamThi" + suffix, &rules.examBan},
          {"quydinhsotietvangHocLai" + suffix, &rules.restudy}};
}

}  // namespace

AbsenceRules LoadQuyDinhTietVang(const Regulation& regulation) {
  AbsenceRules rules;
  int method = 0;
  const auto settings = settingsOf(regulation, rules, method);
  QStringList names;
  for (const auto& [name, value] : settings) names += name;
  const StoredSettings stored(names);
  for (const auto& [name, value] : settings) {
    bool isNumber = false;
    const int number = stored.value(name).trimmed().toInt(&isNumber);
    if (isNumber) *value = number;
  }
  rules.bySum = method != 0;
  return rules;
}

QString absenceSetting(const QString& owner) {
  return "xetsotietvang" + (owner.size() == kClassCode ? levelAndMode(owner) : QString());
}

void saveAbsenceRules(const Regulation& regulation, AbsenceRules rules) {
  sql::Transaction transaction(db());
  requireAdministrator();
  int method = rules.bySum;
  for (const auto& [name, value] : settingsOf(regulation, rules, method))
    SetConfig(name, QString::number(*value));
  transaction.commit();
}

void saveAbsenceSetting(const QString& owner, bool counted) {
  requireAdministrator();
  SetConfig(absenceSetting(owner), counted ? "1" : "0");
}
