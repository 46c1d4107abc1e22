#include "reportlib/core/englishrecords.h"

#include <QLocale>

#include "reportlib/core/clsreport.h"
#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"

QHash<QString, EnglishRecord> englishRecords(const QStringList& students) {
  QHash<QString, EnglishRecord> records;
  for (const sql::Row row : StudentRows(students, "select * from udeHoSoSVe where mahs %1"))
    records[row.text("mahs").trimmed()] = {row.text("HoTenE").toUpper(), row.text("NgaySinhE"),
                                           row.text("NoiSinhE"),         row.text("DiaChiE"),
                                           row.text("NgayCapE"),         row.text("NoiCapE")};
  return records;
}

QString englishDate(QDate date) { return QLocale::c().toString(date, "dd MMM yyyy"); }

TodayInBoth::TodayInBoth() {
  const QString line = gReport().names().CuoiBC;
  const QString place = line.left(line.indexOf(u',') + 1), capitals = place.toUpper();
  vietnamese = place + sys::today().toString("' Ngày 'dd' tháng 'M' năm 'yyyy");
  english = (capitals == "TPHCM," || capitals == "TP.HCM," ? "HCMC," : StripAccents(place)) + u' ' +
            englishDate(sys::today());
}
