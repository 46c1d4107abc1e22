#include "rules/attendance/absencestatistics.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/grades/register/absences.h"
#include "rules/plans/planheads.h"
#include "rules/timetable/lessonlog.h"

namespace attendance {
namespace {

void nameLesson(AbsenceLine& line, const timetable::LessonLog& log) {
  const timetable::BaiGiangRec held = timetable::FindBaiGiangNgay(line.record.day, log);
  const timetable::BaiGiangRec named = log.value(line.record.lesson - 1);
  line.plannedPeriods = named.SoTiet;
  line.lesson = !held.TieuDe.isEmpty()    ? held.TieuDe + ": " + held.NoiDung
                : !named.TieuDe.isEmpty() ? named.TieuDe
                                          : "Chưa cập nhật...";
}

/// On the days of a plan: from its first to that of the next with the same training form.
Condition onDaysOf(const QString& plan, QList<plans::PlanHead> heads) {
  heads.removeIf([&](const plans::PlanHead& head) {
    return head.code < plan || head.code.mid(kYearAndTerm) != plan.mid(kYearAndTerm) ||
           !head.begins.isValid();
  });
  if (heads.isEmpty() || heads.first().code != plan) return anyOf({});
  const Condition since{"ngay >= ?", {heads.first().begins}};
  return heads.size() == 1 ? since : since && Condition{"ngay < ?", {heads[1].begins}};
}

Condition inGroupsOf(const QString& plan) {
  return {"mahp in (select g.malopHP from udeLopHocPhan g where isnull(g.idcode, '') = ?)", {plan}};
}

/// Absences in what these classes ("w.Malop") and the study groups have in a plan. Where somebody has moved
/// since, a class that he has left counts, too, and the day tells the term: one of another cohort has the
/// unit in another.
Condition ofPlan(const QString& plan, const QList<plans::PlanHead>& heads, const Condition& classes) {
  const auto hasUnit = [&](const QString& student) {
    const Condition planned =
        Condition{"w.idcode = ? and w.mahp = udeDiemdanh.mahp and w.Malop = left(" + student + ", 10)",
                  {plan}} &&
        classes;
    return Condition{"exists (select 1 from udeTKB w where " + planned.sql + ')', planned.values};
  };
  const auto hasLeft = [isKnown = db().tableExists("udeMaCu")](const Condition& which) {
    if (!isKnown) return anyOf({});
    return Condition{
        "exists (select 1 from udeMaCu r join udeHoSoSV s on s.ID = r.IDHoSo where len(r.Ma) = "
        "12 and s.mahs = udeDiemdanh.mahs and r.Ngay > udeDiemdanh.ngay and " +
            which.sql + ')',
        which.values};
  };
  const Condition inClass = hasUnit("udeDiemdanh.mahs"), onDays = onDaysOf(plan, heads);
  return anyOf({inClass && Condition{"not " + hasLeft({}).sql},
                onDays && anyOf({inClass, hasLeft(hasUnit("r.Ma"))}), inGroupsOf(plan)});
}

/// In the term of a plan: trades may have one of their own for it.
Condition inTermOf(const QString& plan, const Condition& classes) {
  const QList<plans::PlanHead> heads = plans::planHeads();
  QList<Condition> ofTerm;
  for (const plans::PlanHead& head : heads) {
    if (head.code.left(kYearAndTerm) != plan.left(kYearAndTerm)) continue;
    // Of groups without a term the days tell it: those of one plan, as the others begin earlier or later.
    if (ofTerm.isEmpty()) ofTerm += onDaysOf(head.code, heads) && inGroupsOf("");
    ofTerm += ofPlan(head.code, heads, classes);
  }
  return anyOf(ofTerm);
}

}  // namespace

QList<AbsenceLine> absenceLines(const AbsenceChoice& choice) {
  const QString whose = (choice.student.isEmpty() ? choice.node : choice.student) + '%';
  // Whoever has changed his major stands under his new code in sums of several, and under the old one with
  // the old major.
  const bool isOfOneMajor = choice.node.size() >= kMajorCode;
  const Condition ofUnits =
      choice.unit.isEmpty()
          ? inTermOf(choice.plan, isOfOneMajor ? underCode("w.Malop", choice.node) : Condition())
          : Condition{"mahp like ?", {choice.unit + '%'}};
  QHash<QString, QString> names;
  for (const ListedStudent& student : listStudents(choice.node))
    if (isOfOneMajor || !isLeftBehind(student.archived, student.archiveReason))
      names.insert(student.code, student.name);
  const QHash<QString, timetable::LessonLog> logs = timetable::lessonLogsUnder(choice.node);

  QList<AbsenceLine> lines;
  for (const AbsenceRecord& record : loadAbsences(Condition{"mahs like ?", {whose}} && ofUnits)) {
    if (!names.contains(record.student) || grades::isLeftRoll(record.key)) continue;
    const QString unit = record.key.left(kCourseUnitCode);
    AbsenceLine line{record, unit, GetHocPhanInfo(unit).name, names[record.student]};
    nameLesson(line, logs.value(record.student.left(kClassCode) + unit));
    lines += line;
  }
  QHash<QString, QString> order;  // of the units
  for (const AbsenceLine& line : std::as_const(lines))
    if (!order.contains(line.unit)) order.insert(line.unit, VnSortKey(line.unitName) + ' ' + line.unit);
  std::ranges::stable_sort(lines, {}, [&](const AbsenceLine& line) { return order.value(line.unit); });
  return lines;
}

QHash<QString, QHash<QString, int>> absenceSums(const QString& classCode) {
  QHash<QString, QHash<QString, int>> sums;
  for (const sql::Row row :
       db().query("select mahs, mahp, sum(SoTietVang) from udeDiemdanh where mahs like ? group by mahs, mahp",
                  {classCode + '%'}))
    if (!grades::isLeftRoll(row.text(1).trimmed()))
      sums[row.text(0).trimmed()][row.text(1).left(kCourseUnitCode)] += row.integer(2);
  return sums;
}

QList<TermUnit> unitsOfTerm(const QString& classCode, int term) {
  QList<TermUnit> units;
  for (const sql::Row row : db().query(
           "select u.mahp, u.btvh, u.hpdieukien from udeHocBong p join udeHocPhan u on u.mahp = p.mahp "
           "where p.Malop = ? and p.lanhb = ? and p.lanhb > 0 order by p.stt, p.ID",
           {classCode, term}))
    units.append({row.text(0).trimmed(), GetTenHP(row.text(0)), row.flag(1), row.flag(2)});
  return units;
}

ui::ComboItems plannedTeachers() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select mahs, Hoten from udeHosoGV where mahs in (select MaGV from "
                                       "udeHocPhanCT) order by tenviet collate Latin1_General_BIN, mahs"))
    items.append({.text = row.text(1), .key = row.text(0), .more = {GetTenDonViMa(row.text(0))}});
  return items;
}

QList<PlannedLesson> lessonsOfTeacher(const QString& teacher, const QString& plan, QDate from, QDate to) {
  Condition where = Condition{"l.MaGV = ?", {teacher}} && visibleCodes("l.Malop");
  if (from.isValid()) where = where && Condition{"l.NgayHoc >= ?", {from}};
  if (to.isValid()) where = where && Condition{"l.NgayHoc < ?", {to.addDays(1)}};
  QList<PlannedLesson> lessons;
  qint64 before = 0;
  for (const sql::Row row : db().query(
           "select l.*, p.lanhb, w.idcode from udeHocPhanCT l join udeHocBong p on p.Malop = l.Malop "
           "and p.mahp = l.mahp left join udeTKB w on w.Tuan is null and w.Malop = l.Malop and w.mahp = "
           "l.mahp where " +
               where.sql + " order by l.mahp, l.Malop, l.stt, l.ID",
           where.values)) {
    // A class may be taught a unit in another term than it should study it.
    const QString taught = row.text("idcode").left(kYearAndTerm);
    const int term = row.integer("lanhb");
    const bool isOfTerm = taught.isEmpty() ? term > 0 && term == GetHocKyLop(plan, row.text("Malop"))
                                           : taught == plan.left(kYearAndTerm);
    if (!isOfTerm && !from.isValid() && !to.isValid()) continue;
    const qint64 id = row["ID"].integer();  // the class may have the unit in two terms
    if (std::exchange(before, id) == id) continue;
    const double parts = row.number("SotietLT") + row.number("SotietTH") + row.number("SotietKT");
    lessons.append({row.text("mahp").trimmed(), row.text("TieuDe"), row.text("NoiDung"),
                    parts > 0 ? parts : row.number("Sotiet"), row.text("LoaiBaiGiang"), row.date("NgayHoc")});
  }
  return lessons;
}

}  // namespace attendance
