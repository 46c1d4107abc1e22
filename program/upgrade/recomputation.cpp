#include "program/upgrade/recomputation.h"

#include <map>

#include "program/common/codes.h"
#include "program/common/database.h"
#include "program/common/lookups/catalogue.h"
#include "program/common/lookups/categories.h"
#include "program/common/lookups/terms.h"
#include "program/common/texts/dates.h"
#include "program/common/visibility.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

/// Its marks are typed, not computed.
bool isElementary(const QString& formula) { return GetTrongSoTieuThuc(formula) == "1"; }

using ClassAndUnit = std::pair<QString, QString>;

/// The units that the classes have completed; none when those are wanted, too.
QSet<ClassAndUnit> unitsToLeaveOut(const Candidates& candidates) {
  QSet<ClassAndUnit> finished;
  if (candidates.withFinished) return finished;
  for (const sql::Row row :
       db().query("select distinct Malop, mahp from udeTKB where hoanthanh = 1 and Malop like ?",
                  {candidates.node + '%'}))
    finished.insert({row.text(0).trimmed(), row.text(1).trimmed()});
  return finished;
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

QStringList studentsOfGroup(const QString& group) {
  QStringList students;
  for (const sql::Row row :
       db().query("select mahs from udeLopHocPhanCT where malopHP = ? and (Huy = 0 or Huy is null)", {group}))
    students.append(row.text(0).trimmed());
  return students;
}

}  // namespace

ClassUnitList unitsOfPlan(const Candidates& candidates) {
  Grouping groups;
  for (const sql::Row row : db().query(
           "select distinct u.TenHP, w.mahp, w.Malop, u.macongthuc from udeTKB w inner join udeHocPhan u on "
           "u.mahp = w.mahp where w.idcode = ? and w.Malop like ? and len(w.Malop) >= 10" +
               QString(candidates.withFinished ? "" : " and (w.hoanthanh = 0 or w.hoanthanh is null)") +
               " order by u.TenHP, w.mahp, w.Malop",
           {candidates.plan, candidates.node + '%'})) {
    if (isElementary(row.text("macongthuc"))) continue;
    const QString unit = row.text("mahp").trimmed(), classCode = row.text("Malop").trimmed();
    if (maySee(classCode)) groups.add(unit, row.text("TenHP"), {classCode, unit, GetLopHPInfo(classCode)});
  }
  return groups.take();
}

ClassUnitList unitsOfTerm(const Candidates& candidates) {
  const QSet<ClassAndUnit> finished = unitsToLeaveOut(candidates);
  Grouping groups;
  for (const sql::Row row : db().query(
           "select c.tenlop, h.Malop, h.mahp, h.lanhb, u.TenHP, u.VietTat, u.macongthuc from udeHocBong h "
           "inner join udeHocPhan u on u.mahp = h.mahp inner join udeLop c on c.Malop = h.Malop "
           "where h.Malop like ? and h.lanhb > 0 order by c.tenlop, h.Malop, h.stt, h.ID",
           {candidates.node + '%'})) {
    const QString classCode = row.text("Malop").trimmed(), unit = row.text("mahp").trimmed();
    const int term = GetHocKyLop(candidates.plan, classCode);
    if (row.integer("lanhb") != term || isElementary(row.text("macongthuc")) ||
        finished.contains({classCode, unit}) || !maySee(classCode))
      continue;
    const QString shortName = row.text("VietTat");
    groups.add(
        classCode, QString("%1 (HK: %2)").arg(row.text("tenlop")).arg(term),
        {classCode, unit, row.text("TenHP") + (shortName.isEmpty() ? QString() : " (" + shortName + ')')});
  }
  return groups.take();
}

ClassUnitList unitsOfCurriculum(const Candidates& candidates) {
  const QSet<ClassAndUnit> finished = unitsToLeaveOut(candidates);
  const sql::Recordset classes = db().query(
      "select Malop, tenlop from udeLop where Malop like ? order by Malop", {candidates.node + '%'});
  Grouping groups;
  for (const sql::Row row :
       db().query("select h.mahp, u.TenHP, u.macongthuc from udeNganh_HocPhan h inner join udeHocPhan u on "
                  "u.mahp = h.mahp where h.manganh = ? order by h.stt, h.ID",
                  {candidates.node.left(kMajorCode)})) {
    if (isElementary(row.text("macongthuc"))) continue;
    const QString unit = row.text("mahp").trimmed();
    for (const sql::Row one : classes)
      if (const QString code = one.text("Malop").trimmed(); !finished.contains({code, unit}) && maySee(code))
        groups.add(unit, row.text("TenHP"), {code, unit, one.text("tenlop")});
  }
  return groups.take();
}

ClassUnitList unitsEnteredOnline(const QDateTime& since) {
  Grouping groups;
  for (const sql::Row row :
       db().query("select distinct Malop, mahp, NgayNhapDiem from v_nhaponline order by mahp, Malop")) {
    const QDateTime entered = DateFromText(row.text("NgayNhapDiem"));
    if (entered.isValid() && entered < since) continue;
    const QString unit = row.text("mahp").trimmed(), classCode = row.text("Malop").trimmed();
    groups.add(
        unit, GetHocPhanInfo(unit).name,
        {classCode, unit, GetLopHPInfo(classCode), row.text("NgayNhapDiem").trimmed(), entered.isValid()});
  }
  return groups.take();
}

Recomputed recomputeClass(const QString& classCode, const QStringList& units, bool withSetAside) {
  const QStringList students =
      classCode.size() > kClassCode ? studentsOfGroup(classCode) : grades::studentsOf(classCode);
  Recomputed result{.students = int(students.size())};
  result.failures = grades::TinhLaiDiemLop(students, units, withSetAside, &result.changedMarks);
  return result;
}

Reclassified reclassify(const QStringList& students, grades::ResultKind kind, int number) {
  std::map<QString, QStringList> classes;
  for (const QString& student : students) classes[student.left(kClassCode)].append(student);
  ui::Progress progress(qint64(classes.size()), "Xếp loại");
  Reclassified result;
  for (const auto& [code, ofClass] : classes) {
    result.changed += grades::TinhKetQuaHocKy(ofClass, kind, number);
    result.students += int(ofClass.size());
    ++result.classes;
    progress.step(GetThongTinLop(code).name);
  }
  return result;
}

}  // namespace upgrade
