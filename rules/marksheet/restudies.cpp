#include "rules/marksheet/restudies.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/marksheet/owners.h"
#include "sql/lock.h"
#include "system/clock.h"

using namespace grades;

namespace marksheet {
namespace {

void requireHostClass(const MarkEntry& entry) {
  if (entry.owner.size() != kClassCode || entry.unit.size() != kCourseUnitCode)
    throw Refusal("Chọn học phần để đăng ký thi lại.");
  refuseFor(EntryGate(entry, {}).refusal());
}

/// The lines of those whom a sheet's results send to the next exam, or to study the unit again. Who has
/// passed by what is stored stays so, and whose exam was deferred before he had any mark takes the unit
/// later.
QList<MarkLine> repeatingLines(const UnitSheet& sheet, const EntryGate& gate, const MarkEntry& entry,
                               const QStringList& students, Repetition kind) {
  const bool restudy = kind == Repetition::Restudy;
  QStringList studyAgain;
  for (const MarkLine& line : sheet.lines())
    if (line.studiesAgain) studyAgain += line.student;
  const QSet<QString> waiting = awaitingExam(students, entry.unit) + awaitingNewExam(entry.unit, studyAgain);
  const MarkColumn* tests = sheet.columnOfWeight(Lan::Assessment);
  // Before the exam nobody has failed it; but who missed too much, or failed the tests, studies again.
  const auto isKnown = [&](const MarkLine& line) {
    if (!waiting.contains(line.student)) return true;
    return restudy &&
           (line.verdict.outcomeText.startsWith("Học lại") || (tests && line.marks.contains(tests->key)));
  };
  const auto comesLater = [&](const MarkLine& line) {
    return line.state == Process::Deferred && sheet.typed(line.student).isEmpty();
  };
  QList<MarkLine> lines = sheet.lines();
  lines.removeIf([&](const MarkLine& line) {
    return line.verdict.outcome != (restudy ? Outcome::Restudy : Outcome::Retake) || !isKnown(line) ||
           comesLater(line) || sheet.finalMark(line.student).passes() || !gate.refusal(line).isEmpty() ||
           !maySee(line.student);
  });
  return lines;
}

}  // namespace

bool lacksTests(const UnitSheet& sheet, const MarkLine& line) {
  QStringList tests;
  // Added tests have a mean among these. A computed one is 0 without any.
  for (const MarkColumn& column : sheet.columns())
    if (column.weight > Lan::Third && column.weight <= Lan::Assessment && !column.isComputed() &&
        !column.isTest())
      tests += column.key;
  return !tests.isEmpty() &&
         std::ranges::none_of(tests, [&](const QString& test) { return line.marks.contains(test); });
}

int repeatersWithoutTests(const MarkEntry& entry, const QStringList& students, Repetition kind) {
  const UnitSheet sheet(entry.unit, entry.owner, students);
  QStringList untested;
  for (const MarkLine& line : repeatingLines(sheet, EntryGate(entry, students), entry, students, kind)) {
    const bool hasMissedTooMuch = line.verdict.outcomeText.contains(u'%');
    const bool isRegistered = kind == Repetition::Retake && line.retakes;
    if (!hasMissedTooMuch && !isRegistered && (line.marks.isEmpty() || lacksTests(sheet, line)))
      untested += line.student;
  }
  return int(untested.size() - notMeantFor(Purpose::Study, untested).size());
}

int ChuyenThiLaiHocLai(const MarkEntry& entry, const QStringList& students, Repetition kind) {
  if (kind == Repetition::Restudy && isGroup(entry.owner))
    throw Refusal("Chức năng này không thực hiện cho nhóm.");
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  const UnitSheet sheet(entry.unit, entry.owner, students);
  const EntryGate gate(entry, students);
  refuseFor(gate.refusal());
  QList<Repeater> repeaters;
  for (const MarkLine& line : repeatingLines(sheet, gate, entry, students, kind))
    repeaters.append(
        {line.student, isGroup(entry.owner) ? entry.owner : entry.unit, line.verdict.failedComponents});
  const int count = DangKyThiLai(repeaters, kind);
  transaction.commit();
  return count;
}

int registerGraduationRetakes(const MarkEntry& entry, const QStringList& students) {
  sql::Transaction transaction(db());
  const GraduationSheet sheet(students);
  const EntryGate gate(entry, students);
  refuseFor(gate.refusal());
  QList<Repeater> repeaters;
  for (const GraduationSubject& subject : GraduationSheet::subjectsOf(entry.owner))
    for (const GraduationLine& line : sheet.lines()) {
      int failedAt = 0;
      for (int attempt = 1; attempt <= kGraduationAttempts; ++attempt)
        if (const auto mark = markOf(line.marks, attemptKey(attempt, subject.code)))
          failedAt = *mark < kPass ? attempt : 0;
      if (failedAt > 0 && !line.needless.contains(subject.code) &&
          gate.graduationRefusal(line.student).isEmpty())
        repeaters.append({line.student, attemptKey(1, subject.code), failedAt});
    }
  const int count = DangKyThiLai(repeaters, Repetition::Retake);
  transaction.commit();
  return count;
}

QList<ListedStudent> LoadDanhSachHocLai(const QString& node, const QString& unit) {
  const QStringList cohort = cohortUnder(node, gListChoice);
  const Condition guests = Condition{"mahp = ?", {unit}} && visibleCodes("Malop") &&
                           (cohort.isEmpty() ? underCode("Malop", node) : inClasses("Malop", cohort));
  QList<ListedStudent> students;
  for (const sql::Row row : db().query(
           "select mahs, masv, Hoten, ngaySinh, luu, lydoluu from udeHoSoSV where mahs in (select mahs "
           "from udeHocLai where " +
               guests.sql + ") order by left(mahs, 10), stt, mahs",
           guests.values)) {
    students.append({.code = row.text("mahs").trimmed(),
                     .name = row.text("Hoten"),
                     .number = GetMaSVFromRs(row),
                     .birthDate = row.text("ngaySinh"),
                     .archived = row.flag("luu"),
                     .archiveReason = row.text("lydoluu")});
  }
  return students;
}

void DangKyHocLai(const MarkEntry& entry, QStringList students) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireHostClass(entry);
  holdStudents(students);
  storeOnlyFor(Purpose::Study, students);
  QStringList known = codesOf(LoadDanhSachHocLai(entry.owner, entry.unit));
  const QHash<QString, StudyPlaces> places = placesOf(entry.unit, students);
  const MarkBook book = loadMarks(students);
  const QStringList finished =
      haveFinished(book, entry.unit) + haveMissedExam(entry.unit, book, students, entry.owner);
  QList<sql::Params> rows;
  QStringList again;
  for (const QString& student : std::as_const(students)) {
    requireScope(student);
    if (known.contains(student)) continue;
    known += student;
    const bool registers = finished.contains(student);
    const bool came = registers || places.value(student).came;
    rows += {student, entry.unit, entry.owner, came ? sql::Value(sys::today()) : sql::Value()};
    if (registers) again += student;
  }
  studyAnew(again, entry.unit);  // sets the marks aside that new ones would replace
  if (!rows.isEmpty())
    db().execMany("insert into udeHocLai (mahs, mahp, Malop, NgayDK) values (?, ?, ?, ?)", rows);
  transaction.commit();
}

void removeRestudy(const MarkEntry& entry, const QString& student) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireHostClass(entry);
  requireScope(student);
  holdStudents({student});
  const QString place = " from udeHocLai where mahs = ? and mahp = ? and Malop = ?";
  const sql::Params here{student, entry.unit, entry.owner};
  const bool beganHere = !db().value("select max(NgayDK)" + place, here).isNull();
  db().exec("delete" + place, here);
  if (beganHere) endStudyBegunThere(entry.unit, {student});
  transaction.commit();
}

}  // namespace marksheet
