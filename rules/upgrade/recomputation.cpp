#include "rules/upgrade/recomputation.h"

#include <map>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/rights.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/grades/book/formulaset.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

bool isLeftOut(const Candidates& candidates, const QString& classCode, const QString& unit) {
  return !candidates.withFinished && IsHocPhanHoanThanh(classCode, unit);
}

/// Groups in the order in which their codes first come.
class Grouping {
 public:
  void add(const QString& code, const QString& heading, ClassUnit item) {
    const auto [place, isNew] = places_.try_emplace(code, list_.size());
    if (isNew) list_.append({heading, {}});
    list_[place->second].items.append(std::move(item));
  }
  ClassUnitList take() { return std::move(list_); }

 private:
  std::map<QString, qsizetype> places_;
  ClassUnitList list_;
};

/// Of those students that the main window's lists show, and of those who study a unit again with a class that
/// they show.
QHash<QString, QStringList> unitsOfStudents(const QHash<QString, QStringList>& unitsOfClass) {
  QHash<QString, QStringList> wanted, ofGroups, units;
  QSet<QString> listed;  // classes
  for (const auto& [code, ofClass] : unitsOfClass.asKeyValueRange()) wanted[lookupKey(code)] += ofClass;
  for (const sql::Row row : db().query("select mahs, malopHP from udeLopHocPhanCT where isnull(Huy, 0) = 0"))
    ofGroups[lookupKey(row.text(0))] += wanted.value(lookupKey(row.text(1)));
  for (const QString& student : grades::studentsOf({}, BuildHoSoFilter())) {
    const QString key = lookupKey(student);
    const QStringList own = wanted.value(key.left(kClassCode)) + ofGroups.value(key);
    if (!own.isEmpty()) units.insert(student, own);
    listed += key.left(kClassCode);
  }
  for (const sql::Row row :
       db().query("select s.mahs, h.Malop, h.mahp from udeHocLai h inner join udeHoSoSV s "
                  "on s.mahs = h.mahs where isnull(s.luu, 0) = 0")) {
    const QString host = lookupKey(row.text(1)), unit = row.text(2).trimmed();
    if (listed.contains(host) && wanted.value(host).contains(unit)) units[row.text(0).trimmed()] += unit;
  }
  return units;
}

/// Classes and groups with students whom the main window's lists show: whose marks would be computed.
QSet<QString> listedClasses(const QString& node = {}) {
  const Condition shown = BuildHoSoFilter(node);
  QSet<QString> codes;
  for (const sql::Row row : db().query(
           "select distinct left(mahs, 10) from udeHoSoSV where " + shown.sql +
               " union select distinct m.malopHP from udeLopHocPhanCT m join udeHoSoSV on udeHoSoSV.mahs = "
               "m.mahs where isnull(m.Huy, 0) = 0 and " +
               shown.sql,
           shown.values + shown.values))
    codes += lookupKey(row.text(0));
  return codes;
}

}  // namespace

int markRights(const QString& command) { return (GetRight(command) | GetRight("ql_ndiem")) & Right::Edit; }

void requireMarkRights(const QString& command) {
  if (markRights(command) == Right::None) throw Refusal("Bạn không có quyền sửa điểm.");
}

bool listsWholeSchool() {
  const QStringList kinds = kindsThatCount(gListChoice);
  return visibleCodes("mahs").isEmpty() && (kinds.isEmpty() || kinds.contains("HT")) &&
         std::ranges::all_of(gListChoice.cohorts,
                             [](const ui::ComboItem& cohort) { return cohort.number == 0; });
}

ClassUnitList unitsOfPlan(const Candidates& candidates) {
  // A faculty answers for the units that it teaches, in whoever's classes.
  const Condition owned = candidates.node.size() < kMajorCode
                              ? Condition{"w.mahp like ?", {candidates.node + '%'}}
                              : underCode("w.Malop", candidates.node);
  const QSet<QString> listed = listedClasses(candidates.node);
  Grouping groups;
  for (const sql::Row row :
       db().query("select u.TenHP, w.mahp, w.Malop, u.macongthuc from udeTKB w inner join udeHocPhan u on "
                  "u.mahp = w.mahp where w.idcode = ? and " +
                      owned.sql + " and len(w.Malop) >= 10" +
                      (candidates.withFinished ? "" : " and (w.hoanthanh = 0 or w.hoanthanh is null)") +
                      " group by u.TenHP, w.mahp, w.Malop, u.macongthuc order by u.TenHP collate "
                      "Vietnamese_CI_AS, w.mahp, w.Malop",
                  sql::Params{candidates.plan} + owned.values)) {
    if (grades::isElementary(row.text("macongthuc"))) continue;
    const QString unit = row.text("mahp").trimmed(), classCode = row.text("Malop").trimmed();
    if (listed.contains(lookupKey(classCode)))
      groups.add(unit, row.text("TenHP"), {classCode, unit, GetLopHPInfo(classCode)});
  }
  return groups.take();
}

ClassUnitList unitsOfTerm(const Candidates& candidates) {
  const QSet<QString> listed = listedClasses(candidates.node);
  Grouping groups;
  for (const sql::Row row : db().query(
           "select c.tenlop, h.Malop, h.mahp, h.lanhb, u.TenHP, u.VietTat, u.macongthuc from udeHocBong h "
           "inner join udeHocPhan u on u.mahp = h.mahp inner join udeLop c on c.Malop = h.Malop "
           "where h.Malop like ? and h.lanhb > 0 order by c.tenlop collate Vietnamese_CI_AS, h.Malop, h.stt, "
           "h.ID",
           {candidates.node + '%'})) {
    const QString classCode = row.text("Malop").trimmed(), unit = row.text("mahp").trimmed();
    const int term = GetHocKyLop(candidates.plan, classCode);
    if (row.integer("lanhb") != term || grades::isElementary(row.text("macongthuc")) ||
        isLeftOut(candidates, classCode, unit) || !listed.contains(lookupKey(classCode)))
      continue;
    const QString shortName = row.text("VietTat");
    groups.add(
        classCode, QString("%1 (HK: %2)").arg(row.text("tenlop")).arg(term),
        {classCode, unit, row.text("TenHP") + (shortName.isEmpty() ? QString() : " (" + shortName + ')')});
  }
  return groups.take();
}

ClassUnitList unitsOfCurriculum(const Candidates& candidates) {
  const sql::Recordset classes = db().query(
      "select Malop, tenlop from udeLop where Malop like ? order by Malop", {candidates.node + '%'});
  const QSet<QString> listed = listedClasses(candidates.node);
  Grouping groups;
  for (const sql::Row row :
       db().query("select h.mahp, u.TenHP, u.macongthuc from udeNganh_HocPhan h inner join udeHocPhan u on "
                  "u.mahp = h.mahp where h.manganh = ? order by h.stt, h.ID",
                  {candidates.node.left(kMajorCode)})) {
    if (grades::isElementary(row.text("macongthuc"))) continue;
    const QString unit = row.text("mahp").trimmed();
    for (const sql::Row one : classes)
      if (const QString code = one.text("Malop").trimmed();
          !isLeftOut(candidates, code, unit) && listed.contains(lookupKey(code)))
        groups.add(unit, row.text("TenHP"), {code, unit, one.text("tenlop")});
  }
  return groups.take();
}

ClassUnitList unitsEnteredOnline(const QDateTime& since) {
  const QDateTime minute = since.addSecs(-since.time().second());  // the web may leave the seconds out
  const QSet<QString> listed = listedClasses();
  Grouping groups;
  for (const sql::Row row :
       db().query("select distinct Malop, mahp, NgayNhapDiem from v_nhaponline order by mahp, Malop")) {
    const QDateTime entered = DateFromText(row.text("NgayNhapDiem"));
    if (entered.isValid() && entered < minute) continue;
    const QString unit = row.text("mahp").trimmed(), classCode = row.text("Malop").trimmed();
    if (!listed.contains(lookupKey(classCode))) continue;
    groups.add(
        unit, GetHocPhanInfo(unit).name,
        {classCode, unit, GetLopHPInfo(classCode), row.text("NgayNhapDiem").trimmed(), entered.isValid()});
  }
  return groups.take();
}

int graduatesIn(const QHash<QString, QStringList>& unitsOfClass) {
  return int(graduatesAmong(unitsOfStudents(unitsOfClass).keys()).size());
}

Recomputed recomputeClasses(const QHash<QString, QStringList>& unitsOfClass, bool withSetAside,
                            bool withGraduates, bool fromWeb) {
  requireMarkRights("ql_td");
  QHash<QString, QStringList> unitsOf = unitsOfStudents(unitsOfClass);
  if (!withGraduates)
    for (const QString& graduate : graduatesAmong(unitsOf.keys())) unitsOf.remove(graduate);
  ui::Progress progress(unitsOf.size(), "Cập nhật điểm");
  Recomputed result{.students = int(unitsOf.size())};
  for (auto& [major, students] : byMajor(unitsOf.keys())) {
    students.sort();
    QStringList units;
    for (const QString& student : students) units += unitsOf[student];
    units.removeDuplicates();
    int changed = 0;
    result.failures += grades::TinhLaiDiemLop(
        students, units, withSetAside, &changed,
        [&](const QString& student, const QString& unit) { return unitsOf[student].contains(unit); },
        fromWeb);
    result.changedMarks += changed;
    progress.step(students.size());
  }
  return result;
}

Reclassified reclassify(const QStringList& students, grades::ResultKind kind, int number,
                        const QString& command) {
  requireMarkRights(command);
  QSet<QString> classes;
  for (const QString& student : students) classes.insert(student.left(kClassCode));
  ui::Progress progress(classes.size(), "Xếp loại");
  Reclassified result{.classes = int(classes.size()), .students = int(students.size())};
  for (const auto& [major, ofMajor] : byMajor(students)) {
    const grades::ComputedResults computed =
        grades::TinhKetQuaHocKy(ofMajor, kind, number, [&](const QString& code, int) {
          if (classes.remove(code)) progress.step(GetThongTinLop(code).name);
        });
    result.changed += computed.changed;
    result.open.insert(computed.open);
  }
  return result;
}

}  // namespace upgrade
