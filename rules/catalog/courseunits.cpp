#include "rules/catalog/courseunits.h"

#include "rules/catalog/change.h"
#include "rules/catalog/reprints.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/requireright.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

constexpr char kUnitList[] = "ql_hocphan";

/// By the classes whose study plans have them.
QMultiHash<QString, QString> unitsOfClasses(const QStringList& units) {
  QMultiHash<QString, QString> studied;
  for (const sql::InList& some : sql::inLists(units))
    for (const sql::Row row :
         db().query("select distinct Malop, mahp from udeHocBong where lanhb > 0 and mahp in " + some.sql,
                    some.values))
      studied.insert(row.text(0).trimmed(), row.text(1).trimmed());
  return studied;
}

/// The units that count otherwise in averages than before, by code, with their names.
QMap<QString, QString> reweighed(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines) {
  const auto weightOf = [](const sql::Row& unit) {
    return std::pair(unit.flag("hpdieukien") ? 0 : unit.number("Heso"), unit.flag("btvh"));
  };
  QMap<QString, QString> units;
  for (const int line : lines)
    if (line >= 0 && line < seen.rowCount() && weightOf(seen.row(line)) != weightOf(now.row(line)))
      units.insert(textAsRead(seen, line, "mahp"), textAsRead(seen, line, "TenHP"));
  return units;
}

/// By those who study and have a final mark in them that counts: their classes have planned them.
QMultiHash<QString, QString> unitsOfStudents(const QStringList& units,
                                             const QMultiHash<QString, QString>& ofClasses) {
  QMultiHash<QString, QString> marked;
  for (const auto& [major, classes] : byMajor(ofClasses.uniqueKeys()))
    if (const QString table = markTable(major); !table.isEmpty())
      for (const sql::InList& some : sql::inLists(units))
        for (const sql::Row row : db().query(
                 "select distinct m.mahs, m.mahp from " + table +
                     " m join udeHoSoSV s on s.mahs = m.mahs join udeHocBong p on p.Malop = left(m.mahs, 10) "
                     "and p.mahp = m.mahp where p.lanhb > 0 and isnull(s.luu, 0) = 0 and m.lan = 100 and "
                     "m.diem is not null and m.mahp in " +
                     some.sql,
                 some.values))
          marked.insert(row.text(0).trimmed(), row.text(1).trimmed());
  return marked;
}

}  // namespace

sql::Recordset loadCourseUnits(const QString& faculty) {
  return db().query("select * from udeHocPhan where left(mahp, 3) = ? order by stt, mahp", {faculty});
}

sql::Recordset loadCourseUnit(const QString& code) {
  return db().query("select * from udeHocPhan where mahp = ?", {code});
}

ui::ComboItems courseUnitItems() {
  ui::ComboItems items;
  for (const sql::Row unit :
       db().query("select mahp, TenHP from udeHocPhan order by TenHP collate Vietnamese_CI_AS, mahp"))
    items.append({.text = unit.text("TenHP"), .key = unit.text("mahp"), .more = {unit.text("mahp")}});
  return items;
}

QStringList knownCourseUnits(const QStringList& codes) {
  if (codes.isEmpty()) return {};
  QStringList known;
  for (const sql::Row unit : db().query("select mahp from udeHocPhan"))
    if (const QString code = unit.text(0).trimmed(); codes.contains(code, Qt::CaseInsensitive)) known += code;
  return known;
}

QStringList freeCourseUnitCodes(const QString& faculty, int count, const QStringList& unsaved) {
  constexpr int kSerial = 3;
  QStringList taken = unsaved + sql::codesIn(loadCourseUnits(faculty), "mahp"), free;
  while (free.size() < count) {
    const QString code = FormatBoPhanMa(faculty, taken, kSerial, true) + '1';
    if (code.size() != kCourseUnitCode) break;  // all numbers are taken
    taken += free.emplaceBack(code);
  }
  return free;
}

void saveCourseUnits(const sql::Recordset& seen, sql::Recordset& units, const Lines& lines,
                     const QString& faculty, const Replacing& replacing) {
  Change transaction;
  requireRight(kUnitList, Right::Edit);
  requireKeeping(faculty);
  QStringList added;
  QList<CodeChange> changed;
  QMap<QString, int> lineOf;  // by the code that goes
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i] < 0) continue;
    const sql::Row unit = units.row(lines[i]);
    const QString code = unit.text("mahp").trimmed();
    if (code.size() != kCourseUnitCode)
      throw Refusal(QString("Kiểm tra lại mã học phần dòng %1\nMã học phần có đủ 7 ký tự").arg(i + 1));
    // The list of this faculty would no longer show it.
    if (code.left(kUnitCode) != faculty)
      throw Refusal(QString("Dòng %1: mã học phần phải bắt đầu bằng mã khoa %2").arg(i + 1).arg(faculty));
    const QString before = textAsRead(seen, lines[i], "mahp");
    if (code.compare(before, Qt::CaseInsensitive) == 0) continue;
    refuseOddSigns(code, u"Đ");  // of a module, "MĐ01"
    added += code;
    if (before.isEmpty()) continue;
    changed += {before, code};
    lineOf.insert(before, i + 1);
  }
  for (const auto& [code, uses] : usesOf(placesOf(CodeOf::CourseUnit), lineOf.keys()).asKeyValueRange())
    throw Refusal(QString("Dòng %1: không đổi được mã học phần %2 vì đang dùng trong: %3")
                      .arg(lineOf[code])
                      .arg(code, uses.join(", ")));
  refuseDoubles(units, lines, "mahp", "Mã học phần '%1' bị trùng");
  if (const QStringList known = knownCourseUnits(added); !known.isEmpty())
    throw Refusal("Mã học phần đã tồn tại: " + known.join(", "));
  QMap<QString, QString> others = renamed(seen, units, lines, {"mahp", "TenHP", "TenHPE", "Heso"});
  others.insert(switched(seen, units, lines, {"mahp", "TenHP", "hpdieukien", "btvh"}));  // count in averages
  const QMap<QString, QString> counting = reweighed(seen, units, lines);
  others.insert(counting);
  const QMultiHash<QString, QString> studied = unitsOfClasses(others.keys());
  requireReprints(replacing, others, studied, unitsOfStudents(counting.keys(), studied));

  const QString usualExam = GetDefaultTieuThuc("TI");
  for (const int unit : lines)
    if (unit >= 0 && units.row(unit)["ID"].integer() == 0 && !usualExam.isEmpty() &&
        units.row(unit).text("maThi").trimmed().isEmpty())
      units.set(unit, "maThi", usualExam);
  numberLines(units, lines);
  units.update();
  QList<CodePlace> followers = placesOf(CodeOf::CourseUnit);
  followers.removeIf([](const CodePlace& place) { return place.move == CodePlace::Move::None; });
  if (!changed.isEmpty()) changeCodes(followers, changed);
  transaction.commit();
}

void deleteCourseUnits(const QStringList& codes) {
  Change transaction;
  requireRight(kUnitList, Right::Delete);
  for (const QString& code : codes) requireKeeping(code.left(kUnitCode));
  for (const auto& [code, uses] : usesOf(placesOf(CodeOf::CourseUnit), codes).asKeyValueRange())
    throw Refusal(QString("Không xóa được học phần %1 vì đang dùng trong: %2").arg(code, uses.join(", ")));
  deleteCodes(CodeOf::CourseUnit, codes);
  transaction.commit();
}

QList<MajorWithUnit> majorsWithUnit(const QString& code) {
  QList<MajorWithUnit> majors;
  for (const sql::Row row : db().query(R"(
           select udeNganh.manganh, tennganh, Mota, HocKy from udeNganh
           inner join udeNganh_HocPhan on udeNganh_HocPhan.manganh = udeNganh.manganh
           where len(udeNganh.manganh) = 5 and (mahp = ? or ',' + tuChon + ',' like '%,' + ? + ',%')
           order by udeNganh.manganh, HocKy)",
                                       {code, code})) {
    const QString major = row.text("manganh").trimmed();
    majors.append({major.left(kUnitCode), major, row.text("tennganh"), row.text("Mota").trimmed(),
                   row.integer("HocKy")});
  }
  return majors;
}

}  // namespace catalog
