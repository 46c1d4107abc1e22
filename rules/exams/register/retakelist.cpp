#include "rules/exams/register/retakelist.h"

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/requireright.h"
#include "rules/grades/entry/marktable.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/standing/graduation.h"
#include "sql/lock.h"
#include "system/numberformat.h"

using grades::Process;
using grades::RegisterEntry;
using grades::Repetition;

namespace exams {
namespace {

constexpr char kCommand[] = "ql_tl";

bool isGraduation(const RetakeList& list) { return grades::isGraduationComponent(list.unit); }
QString courseUnitOf(const RetakeList& list) { return list.unit.left(kCourseUnitCode); }
QString unitName(const RetakeList& list) {
  return isGraduation(list) ? GetTenDiem(list.node.left(kMajorCode), list.unit)
                            : GetHocPhanInfo(courseUnitOf(list)).name;
}

auto& registrationOf(auto& entry, Repetition repetition) {
  return repetition == Repetition::Restudy ? *entry.restudy : *entry.retake;
}

bool isRegistered(const RegisterEntry& entry, Repetition repetition) {
  return (repetition == Repetition::Restudy ? entry.restudy : entry.retake).has_value();
}

void addUnitMarks(Retakes& retakes, const RetakeList& list, const QStringList& students) {
  const grades::UnitSheet sheet(courseUnitOf(list), list.node.size() < kMajorCode ? QString() : list.node,
                                students);
  if (sheet.columns().isEmpty()) throw Refusal(sheet.faultText());
  retakes.columns = sheet.columns();
  if (list.repetition == Repetition::Retake)
    retakes.students.removeIf(
        [&](const RegisteredStudent& one) { return !sheet.line(one.student.code).retakes; });
  for (RegisteredStudent& one : retakes.students) one.marks = sheet.line(one.student.code).marks;
}

void addGraduationMarks(Retakes& retakes, const RetakeList& list, const QStringList& students) {
  retakes.columns = {{.key = "diem", .caption = "Điểm thi"}};
  const grades::MarkBook book = grades::loadMarks(students, {.units = {"TN"}});
  for (RegisteredStudent& one : retakes.students)
    if (const grades::StudentMarks* marks = book.find(one.student.code))
      if (const std::optional<double> mark = grades::GetDiemThiTN(*marks, list.unit).value)
        one.marks.insert("diem", *mark);
}

}  // namespace

Retakes loadRetakes(const RetakeList& list) {
  const bool isOfOneMajor = list.node.size() >= kMajorCode && !isGroup(list.node);
  if (isOfOneMajor) requireMarkTable(list.node);
  // Of a class each student is looked up; of the whole school only those who registered. The members of a
  // study group are of any class.
  const Condition registered{
      isOfOneMajor
          ? "exists (select 1 from udeMienThi r where r.mahs = udeHoSoSV.mahs and r.mahp = ? and r.Loai = ?)"
          : "udeHoSoSV.mahs in (select mahs from udeMienThi where mahp = ? and Loai = ?)",
      {list.unit, list.repetition == Repetition::Restudy ? 3 : 4}};
  QList<ListedStudent> students = isGroup(list.node) ? listStudentsOfClasses({QString()}, registered)
                                                     : listStudents(list.node, registered);
  if (!isOfOneMajor)
    students.removeIf(
        [](const ListedStudent& student) { return isLeftBehind(student.archived, student.archiveReason); });
  const grades::StudyRegister entries(codesOf(students), list.unit);
  Retakes retakes;
  for (const ListedStudent& student : std::as_const(students))
    if (const RegisterEntry entry = entries.entry(student.code, list.unit);
        isRegistered(entry, list.repetition))
      retakes.students.append({.student = student,
                               .registration = registrationOf(entry, list.repetition),
                               .note = entry.note,
                               .deferred = entry.state == Process::Deferred,
                               .paid = hasPaid(student.code, list.unit, list.repetition)});
  (isGraduation(list) ? addGraduationMarks : addUnitMarks)(retakes, list, codesOf(students));
  return retakes;
}

Remarks needNoRetake(const QString& unit, QStringList students, bool isRetake) {
  const grades::StudyRegister entries(students);
  students.removeIf(
      [&](const QString& student) { return grades::retakesOf(student, unit, entries).isEmpty(); });
  if (students.isEmpty()) return {};
  const grades::UnitSheet sheet(unit, {}, students);
  const grades::MarkColumn *second = sheet.columnOfWeight(grades::Lan::Second),
                           *third = sheet.columnOfWeight(grades::Lan::Third), *last = third ? third : second;
  const QHash<QString, int> sitWithGroup = grades::sittingsBefore(unit, students);
  Remarks reasons;
  for (const grades::MarkLine& line : sheet.lines()) {
    const bool passes = line.verdict.outcome == grades::Outcome::Passed || line.state == Process::Exempt;
    const bool hasPassedOne = passes && second && line.marks.contains(second->key);
    const bool hasFailedAll = line.verdict.outcome == grades::Outcome::Restudy && last &&
                              line.marks.contains(last->key) && !sitWithGroup.contains(line.student);
    if (hasPassedOne || (!line.retakes && (passes || isRetake)))
      reasons.insert(line.student, passes ? "đã đạt" : "đang học lại");
    else if (hasFailedAll && !isRetake)
      reasons.insert(line.student, "phải học lại");
  }
  return reasons;
}

QString latestRetakeUnit(const QString& node) {
  return db()
      .value(
          "select top 1 mahp from udeMienThi where Loai = 4 and len(mahp) = ? and mahs like ? order by ID "
          "desc",
          {kCourseUnitCode, node + '%'})
      .text()
      .trimmed();
}

QStringList registrationsIn(const QString& unit, const QString& student, Repetition repetition,
                            const grades::StudyRegister& entries) {
  if (repetition == Repetition::Retake) return grades::retakesOf(student, unit, entries);
  return entries.entry(student, unit).restudy ? QStringList{unit} : QStringList();
}

bool hasPaid(const QString& student, const QString& unit, Repetition repetition) {
  return DaNopKhoan(student, unit, repetition == Repetition::Restudy ? 2 : 1);
}

void saveRegistrations(const RetakeList& list, QList<RegistrationEdit>& edits) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireRight(kCommand, Right::Edit);
  QStringList students;
  for (const RegistrationEdit& edit : std::as_const(edits)) students += edit.student;
  holdStudents(students);
  storeOnlyFor(Purpose::Person, students);
  edits.removeIf([&](const RegistrationEdit& edit) { return !students.contains(edit.student); });
  Joining joining;
  QList<grades::RegisterChange> changes;
  for (RegistrationEdit& edit : edits) {
    if (edit.now.fee < 0 || edit.now.attempt < 1)
      throw Refusal("Lệ phí không được âm, số lần phải từ 1 trở lên.");
    changes.append({edit.student, list.unit, [&](RegisterEntry& entry) {
                      if (!isRegistered(entry, list.repetition))
                        throw Refusal("Học viên " + edit.student + " không còn trong danh sách này.");
                      using grades::Registration;
                      Registration& stored = registrationOf(entry, list.repetition);
                      joining.lay(edit, stored, GetHoSoSV(edit.student).name,
                                  Part{"Số lần", &Registration::attempt}, Part{"Lệ phí", &Registration::fee},
                                  Part{"Nộp từ ngày", &Registration::payFrom},
                                  Part{"Nộp đến ngày", &Registration::payTo});
                      stored = edit.now;
                    }});
  }
  grades::saveRegister(changes, joining);
  QStringList trail;
  const QString name = unitName(list);
  for (const RegistrationEdit& edit : std::as_const(edits))
    trail += edit.student + "- HP: " + name + "; Le Phi: " + sys::formatNumber(edit.now.fee, "0") +
             "; NgayBD :" + edit.now.payFrom.toString("dd/MM/yyyy") +
             "; NgayKT :" + edit.now.payTo.toString("dd/MM/yyyy");
  WriteAudit(trail);
  transaction.commit();
}

QString removeRegistrations(const RetakeList& list, const QList<ListedStudent>& students) {
  sql::Transaction transaction(db());
  requireRight(kCommand, Right::Delete);
  const bool restudy = list.repetition == Repetition::Restudy;
  const QString action = (restudy ? "Xoá HỌC LẠI Học phần: " : "Xoá THI LẠI Học phần: ") + unitName(list);
  QList<grades::RegisterChange> changes;
  QStringList trail;
  for (const ListedStudent& student : students) {
    changes.append({student.code, list.unit,
                    [restudy](RegisterEntry& entry) { (restudy ? entry.restudy : entry.retake).reset(); }});
    trail += action + "; sv: " + student.name;
  }
  const QString remark = grades::saveRegister(changes);
  transaction.commit();
  WriteAudit(trail);
  return remark;
}

}  // namespace exams
