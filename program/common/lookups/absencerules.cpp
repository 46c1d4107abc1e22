#include "program/common/lookups/absencerules.h"

#include "program/common/database.h"

AbsenceRules LoadQuyDinhTietVang(const Regulation& regulation) {
  const QString suffix = QString::number(regulation.pair()) + (regulation.isNew ? "09" : "");
  AbsenceRules rules;
  int method = 0;
  const std::pair<QString, int*> settings[] = {{"quydinhsotietvangLT", &rules.theory},
                                               {"quydinhsotietvangTH", &rules.practice},
                                               {"quydinhsotietvangCamThi", &rules.examBan},
                                               {"quydinhsotietvangHocLai", &rules.restudy},
                                               {"quydinhCachXet", &method}};
  sql::Params names;
  for (const auto& [name, value] : settings) names.append(name + suffix);
  for (const sql::Row row : db().query("select VarName, VarValue from udeConfig where VarName in (" +
                                           sql::placeholders(names.size()) + ')',
                                       names))
    for (const auto& [name, value] : settings) {
      bool isNumber = false;
      const int stored = row.text(1).trimmed().toInt(&isNumber);
      if (isNumber && row.text(0).trimmed().compare(name + suffix, Qt::CaseInsensitive) == 0) *value = stored;
    }
  rules.bySum = method != 0;
  return rules;
}
