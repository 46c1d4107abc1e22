#include "rules/common/lookups/schoolweeks.h"

#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"

void writeWeeks(const QString& key, QDate from, QDate end) {
  QList<sql::Params> names, weeks;
  QDate monday = GetThuNgay(from);
  for (int number = 1; number <= kMostWeeks; ++number, monday = monday.addDays(7)) {
    const QString name = "Tuan" + key + QString::number(number);
    names += sql::Params{name};
    if (monday >= end) continue;
    const QString days = monday.toString("dd/MM/yy") + " - " + monday.addDays(6).toString("dd/MM/yy");
    weeks += sql::Params{name, QString("%1 (%2)").arg(number, 2, 10, QChar('0')).arg(days),
                         QString("%1   %2").arg(number).arg(monday.toString("dd/MM/yyyy"))};
  }
  sql::Transaction transaction(db());
  db().execMany("delete from udeConfig where VarName = ?", names);
  db().execMany("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)", weeks);
  transaction.commit();
}

void TaoTuanNamHoc(int year) {
  writeWeeks(QString::number(year) + "0", QDate(year, 1, 1), QDate(year, 12, 30));
}

void prepareYearWeeks(QDate today) {
  if (GetConfig("xemlichhoctheotime") != "1") return;
  const int year = today.year();
  const auto makeOnce = [](const QString& marker, std::initializer_list<int> years) {
    if (GetConfig(marker, "0") != "0") return;
    for (const int each : years) TaoTuanNamHoc(each);
    SetConfig(marker, "1");
  };
  makeOnce("namTKB", {year - 2, year - 1, year - 3});
  makeOnce("namTKB" + QString::number(year), {year, year + 1});
}
