#include "rules/transcripts/classsheet.h"

#include <QScopedValueRollback>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentrows.h"
#include "sql/columntexts.h"

namespace transcripts {

using namespace grades;

namespace {

/// Whoever is of another class needn't take a unit that only this one's plan has.
bool concerns(const QString& unit, const StudentMarks& student) {
  return student.units.contains(unit) || student.process.contains(unit) ||
         std::ranges::any_of(student.rules->plan,
                             [&](const PlannedUnit& planned) { return planned.course.code == unit; });
}

}  // namespace

QList<ListedStudent> studentsOnSheet(const Listing& listing) {
  if (listing.student.isEmpty() && !listing.wholeMajor) return listStudents(listing.classCode);
  const QString major = listing.classCode.left(kMajorCode);
  const Condition sameRules{"substring(udeHoSoSV.mahs, 9, 2) = ?", {levelAndMode(listing.classCode)}};
  if (listing.student.isEmpty())
    return listStudents(
        major,
        sameRules &&
            Condition{"left(udeHoSoSV.mahs, 10) in (select Malop from udeLop where isnull(KetThuc, 0) = 0)"});
  const QScopedValueRollback unfiltered(gListChoice, ListChoice());
  return listStudents(major, sameRules && Condition{"udeHoSoSV.mahs = ?", {listing.student}});
}

QSet<QString> notAdmitted(const QStringList& students) {
  QStringList classes;
  for (const QString& student : students) classes += student.left(kClassCode);
  classes.removeDuplicates();
  const Condition running = inClasses("mahs", classes) && Condition{"isnull(luu, 0) = 0"};
  const QStringList classmates =
      sql::codesIn(db().query("select mahs from udeHoSoSV where " + running.sql, running.values));
  QSet<QString> others, deciding;  // classes of whom somebody is admitted
  for (const StudentMarks& student : loadMarks(students + classmates))
    if (const Outcome outcome =
            outcomeOf(figuresOf(student, {.goal = Goal::Admission}).result, student.options());
        outcome == Outcome::Admitted)
      deciding += student.code.left(kClassCode);
    else if (outcome == Outcome::NotAdmitted)
      others += student.code;
  others.removeIf([&](const QString& student) { return !deciding.contains(student.left(kClassCode)); });
  return others.intersect({students.begin(), students.end()});
}

QHash<QString, QString> ethnicGroupsOf(const QStringList& students) {
  QHash<QString, QString> groups;
  for (const sql::Row row : StudentRows(students, "select mahs, Dantoc from udeHoSoSV where mahs %1"))
    groups.insert(row.text(0).trimmed(), GetTieuThuc(row.text(1)));
  return groups;
}

int latestMarkedTerm(const QString& classCode) {
  const QString table = markTable(classCode);
  if (table.isEmpty()) return 0;
  // Of a class that has ended everybody is in the archive.
  const bool hasEnded = CountSVLop(classCode) == 0;
  const Condition members = Condition{"isnull(s.luu, 0) = ?", {hasEnded}} && inClass("s.mahs", classCode);
  const sql::Value latest = db().value(
      "select top 1 p.lanhb from udeHoSoSV s join " + table +
          " m on m.mahs = s.mahs join udeHocBong p on p.mahp = m.mahp where p.Malop = ? and p.lanhb > 0 "
          "and m.lan = ? and m.diem > 0 and " +
          members.sql +
          " group by p.lanhb having 2 * count(distinct s.mahs) >= (select count(*) from udeHoSoSV s where " +
          members.sql + ") order by p.lanhb desc",
      sql::Params{classCode, Lan::Final} + members.values + members.values);
  return std::clamp(int(latest.integer()), 1, runningTermOf(classCode));
}

QList<SheetUnit> unitsOnSheet(const QString& classCode, Period period, bool withSubstitutes) {
  const QHash<QString, QStringList> groups =
      withSubstitutes ? LoadHocPhanTuChon(classCode) : QHash<QString, QStringList>();
  QList<SheetUnit> units;
  for (const sql::Row row : db().query(
           "select p.lanhb, u.mahp, u.TenHP, u.VietTat, u.macongthuc, u.heso, u.btvh, u.hpdieukien, u.tuchon "
           "from udeHocBong p join udeHocPhan u on u.mahp = p.mahp where p.Malop = ? and p.lanhb > 0 "
           "order by p.lanhb, p.stt, p.ID",
           {classCode})) {
    if (!period.holds(row.integer("lanhb"))) continue;
    SheetUnit unit{.course = {.code = row.text("mahp").trimmed(),
                              .name = row.text("TenHP"),
                              .shortName = row.text("VietTat"),
                              .formulaSet = row.text("macongthuc").trimmed(),
                              .credits = row.number("heso"),
                              .generalCulture = row.flag("btvh"),
                              .conditional = row.flag("hpdieukien")},
                   .elective = row.flag("tuchon")};
    const QStringList substitutes = groups.value(unit.course.code).mid(1);
    if (!substitutes.isEmpty()) unit.group = unit.course.code;
    units << unit;
    for (const QString& code : substitutes) {
      const CourseUnit substitute = GetHocPhanInfo(code);
      unit.course.code = code;
      unit.course.name = substitute.name;
      unit.course.shortName = substitute.shortName;
      unit.course.credits = substitute.credits;
      units << unit;
    }
  }
  return units;
}

MarkColumns::MarkColumns(const QString& classCode, const Review& review)
    : review_(review), units_(unitsOnSheet(classCode, review.period, review.by22())) {
  int order = 0;
  for (const SheetUnit& unit : std::as_const(units_)) {
    const Course& course = unit.course;
    // A general-education unit that students may choose is open to everybody.
    const bool chosen = review.by22() ? !unit.group.isEmpty() : unit.elective && step() == 1;
    const bool withoutCredits = course.conditional && !course.generalCulture && !review.by22();
    columns_.append(
        {course.code, ++order, withoutCredits ? 0 : course.credits, course.generalCulture && !chosen});
    if (step() == 2) columns_.append({.unit = "HL" + course.code});
  }
}

double MarkColumns::totalCredits() const {
  double total = 0;
  for (const SheetUnit& unit : units_)
    if (!unit.isSubstitute() && (!unit.course.conditional || unit.course.generalCulture))
      total += unit.course.credits;
  return total;
}

TranscriptRow MarkColumns::lineOf(const StudentMarks& student, int lan) const {
  const TranscriptView view{
      .marks = lan == Lan::Final ? TranscriptMarks::Final : TranscriptMarks::FirstAttempt,
      .retakeDetail = step() == 2,
      .everyColumn = student.takesGeneralCulture};
  if (!review_.by22()) {
    TranscriptRow line = GetDiemCaoNhat(student, columns_, view, !student.regulation().isNew);
    for (qsizetype unit = 0; unit < units_.size(); ++unit)
      if (!concerns(units_[unit].course.code, student))
        std::fill_n(line.cells.begin() + unit * step(), step(), TranscriptCell{.written = true, .text = " "});
    return line;
  }
  TranscriptRow line = TinhDiemTB(student, columns_, lan, view);
  GiuTuChonCaoNhat(line, student);
  return line;
}

/// Exemptions at the head of a group stay; on the re-study sheet so does every unit that was sat.
void MarkColumns::GiuTuChonCaoNhat(TranscriptRow& line, const StudentMarks& student) const {
  const auto cell = [&](qsizetype unit) -> TranscriptCell& { return line.cells[unit * step()]; };
  for (qsizetype first = 0, end = 0; first < units_.size(); first = end) {
    end = first + 1;
    if (units_[first].group.isEmpty() || cell(first).state == Process::Exempt) continue;
    while (end < units_.size() && units_[end].isSubstitute()) ++end;
    // Where nothing was reached, the planned unit goes on telling why.
    const QString counting = GetDiemMon22(student, units_[first].course).code;
    for (qsizetype unit = first; unit < end; ++unit) {
      if (units_[unit].course.code == counting || (step() == 2 && !cell(unit).firstSitting.isEmpty()))
        continue;
      std::fill_n(&cell(unit), step(), TranscriptCell{.written = true});
    }
  }
}

}  // namespace transcripts
