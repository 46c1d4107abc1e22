#pragma once
#include "rules/common/database.h"

namespace bench {

/// Classes 1010150A31, 1010150B31 ... of one major, with tests, exam, averages and final marks in 40
/// course units.
inline void addMarkedClasses(int count, int size) {
  constexpr int kUnits = 40, kUnitsInTerm = 8;
  sql::Transaction transaction(db());
  QList<sql::Params> units, plan, students, marks;
  for (int unit = 0; unit < kUnits; ++unit)
    units.append({QString::number(9990000 + unit), QString("Học phần %1").arg(unit), 1 + unit % 4, "KC01"});
  for (int one = 0; one < count; ++one) {
    const QString code = QString("10101%1%2%3").arg(50 + one / 26).arg(QChar('A' + one % 26)).arg(31);
    db().exec("insert into udeLop (malop) values (?)", {code});
    for (int unit = 0; unit < kUnits; ++unit) plan.append({code, units[unit][0], 1 + unit / kUnitsInTerm});
    for (int number = 1; number <= size; ++number) {
      const QString student = code + QString::number(number).rightJustified(2, '0');
      students.append({student, "Học viên " + student});
      for (int unit = 0; unit < kUnits; ++unit) {
        const double mark = 4 + (number * 7 + unit * 3) % 60 / 10.0;
        for (const auto& [component, lan] :
             {std::pair("KDZZ0", 4), std::pair("KD~~0", 4), std::pair("KD98", 98), std::pair("KD01", 1),
              std::pair("KD99", 99), std::pair("KD10", 100)})
          marks.append({student, units[unit][0], component, mark, lan});
      }
    }
  }
  db().execMany("insert into udeHocPhan (mahp, TenHP, heso, macongthuc) values (?, ?, ?, ?)", units);
  db().execMany("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, ?)", plan);
  db().execMany("insert into udeHosoSV (mahs, HoTen) values (?, ?)", students);
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
  transaction.commit();
}

}  // namespace bench
