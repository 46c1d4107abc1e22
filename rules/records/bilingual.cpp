#include "rules/records/bilingual.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "rules/records/access.h"

namespace records {
namespace {

constexpr struct {
  const char *column, *caption;
  QString PersonalData::*part;
} kEnglish[] = {
    {"HoTenE", "Họ Tên", &PersonalData::name},
    {"ngaySinhE", "Ngày sinh", &PersonalData::birthDate},
    {"NoiSinhE", "Nơi sinh", &PersonalData::birthplace},
    {"DiaChiE", "Địa chỉ", &PersonalData::address},
    {"ngayCapE", "Ngày cấp", &PersonalData::cardDate},
    {"NoiCapE", "Nơi cấp", &PersonalData::cardPlace},
    {"ThoiGianE", "Thời gian đào tạo", &PersonalData::duration},
};

PersonalData vietnameseOf(const sql::Row& student) {
  return {student.text("Hoten"),
          student.text("ngaySinh"),
          GetTenDiaPhuong(student.text("NoiSinh")),
          student.text("diaChi"),
          student.text("NgayCap"),
          student.text("NoiCap"),
          majorOf(student.text("mahs")).duration};
}

}  // namespace

QString englishDateForm() { return GetConfig(kEnglishDates, "dd mmm yyyy"); }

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
                  vietnameseOf(row),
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

void saveEnglish(QList<Edited<BilingualStudent>>& students) {
  QStringList codes, columns{"mahs"};
  for (const auto& [seen, now] : std::as_const(students)) codes += now.code;
  for (const auto& english : kEnglish) columns += english.column;
  sql::Transaction transaction(db());
  requireRight("ql_song", Right::Edit);
  for (const QString& student : std::as_const(codes)) requireScope(student);
  holdStudents(codes);
  requireMeant(Purpose::Person, codes);
  QHash<QString, PersonalData> stored;
  for (const sql::Row row : StudentRows(codes, "select * from udeHoSoSVe where mahs %1"))
    for (const auto& [column, caption, part] : kEnglish)
      stored[row.text("mahs").trimmed()].*part = row.text(column);

  Joining joining;
  QList<sql::Params> old, rows;
  for (auto& [seen, now] : students) {
    const PersonalData is = stored.value(now.code);
    old.append(sql::Params{now.code});
    rows.append(sql::Params{now.code});
    for (const auto& [column, caption, part] : kEnglish) {
      joining.lay(seen.english.*part, now.english.*part, is.*part, seen.vietnamese.name + " - " + caption);
      rows.last() += now.english.*part;
    }
  }
  joining.finish();
  db().execMany("delete from udeHoSoSVe where mahs = ?", old);
  db().execMany("insert into udeHoSoSVe (" + columns.join(", ") + ") values (" +
                    sql::placeholders(columns.size()) + ')',
                rows);
  transaction.commit();
}

void followInEnglish(const Edits& edits) {
  const QString format = englishDateForm();
  QHash<QString, std::pair<PersonalData, PersonalData>> changed;
  for (const int record : edits.changedRecords()) {
    if (edits.now.isAdded(record)) continue;
    const PersonalData was = inEnglish(vietnameseOf(edits.seen.row(record)), format),
                       is = inEnglish(vietnameseOf(edits.now.row(record)), format);
    if (std::ranges::any_of(kEnglish, [&](const auto& field) { return was.*field.part != is.*field.part; }))
      changed.insert(edits.now.row(record).text("mahs").trimmed(), {was, is});
  }
  QMap<QString, QList<sql::Params>> followers;  // by column
  for (const sql::Row row : StudentRows(changed.keys(), "select * from udeHoSoSVe where mahs %1")) {
    const QString code = row.text("mahs").trimmed();
    const auto& [was, is] = changed[code];
    for (const auto& [column, caption, part] : kEnglish)
      if (was.*part != is.*part && row.text(column).compare(was.*part, Qt::CaseInsensitive) == 0)
        followers[column].append({is.*part, code});
  }
  for (const auto& [column, rows] : followers.asKeyValueRange())
    db().execMany("update udeHoSoSVe set " + column + " = ? where mahs = ?", rows);
}

}  // namespace records
