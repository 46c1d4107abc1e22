#include "rules/records/bilingual.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "rules/records/access.h"

namespace records {

QList<BilingualStudent> loadBilingual(const Condition& students) {
  QList<BilingualStudent> found;
  for (const sql::Row row :
       db().query("select udeHoSoSV.mahs, CMND, Hoten, ngaySinh, NoiSinh, diaChi, "
                  "NgayCap, NoiCap, HoTenE, ngaySinhE, "
                  "NoiSinhE, DiaChiE, ngayCapE, NoiCapE, ThoiGianE from udeHoSoSV "
                  "left join udeHoSoSVe e on e.mahs = udeHoSoSV.mahs where " +
                      students.sql + " order by left(udeHoSoSV.mahs, 10), stt, udeHoSoSV.mahs",
                  students.values)) {
    const QString code = row.text("mahs").trimmed();
    found.append({code,
                  row.text("CMND"),
                  {row.text("Hoten"), row.text("ngaySinh"), GetTenDiaPhuong(row.text("NoiSinh")),
                   row.text("diaChi"), row.text("NgayCap"), row.text("NoiCap"), majorOf(code).duration},
                  {row.text("HoTenE"), row.text("ngaySinhE"), row.text("NoiSinhE"), row.text("DiaChiE"),
                   row.text("ngayCapE"), row.text("NoiCapE"), row.text("ThoiGianE")}});
  }
  return found;
}

PersonalData inEnglish(const PersonalData& vietnamese, const QString& dateFormat) {
  QString duration = StripAccents(vietnamese.duration);
  if (duration.contains("THANG", Qt::CaseInsensitive))
    duration = duration.toUpper().replace("THANG", "Month");
  return {StripAccents(vietnamese.name),
          DateToWords(vietnamese.birthDate, dateFormat),
          StripAccents(vietnamese.birthplace),
          StripAccents(vietnamese.address),
          StripAccents(vietnamese.cardDate),
          StripAccents(vietnamese.cardPlace),
          duration};
}

void saveEnglish(const QHash<QString, PersonalData>& english) {
  sql::Transaction transaction(db());
  requireRight("ql_song", Right::Edit);
  requireStudents(english.keys());
  QList<sql::Params> codes, rows;
  for (const auto& [code, data] : english.asKeyValueRange()) {
    codes += {code};
    rows += {data.name,     data.birthDate, data.birthplace, data.address,
             data.cardDate, data.cardPlace, data.duration,   code};
  }
  holdStudents(english.keys());
  db().execMany("delete from udeHoSoSVe where mahs = ?", codes);
  db().execMany(
      "insert into udeHoSoSVe (HoTenE, ngaySinhE, NoiSinhE, DiaChiE, ngayCapE, NoiCapE, ThoiGianE, mahs) "
      "values (?, ?, ?, ?, ?, ?, ?, ?)",
      rows);
  transaction.commit();
}

}  // namespace records
