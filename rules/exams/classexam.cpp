#include "rules/exams/classexam.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/grades/entry/unitsheet.h"
#include "sql/lock.h"
#include "system/clock.h"

namespace exams {
namespace {

/// By student, whatever the user's scope: numbers and codes are unique among all of them.
QHash<QString, Candidate> storedRows(qint64 exam, const QString& unit) {
  QHash<QString, Candidate> rows;
  for (const sql::Row row : db().query(
           "select ID, mahs, SBD, phong, Phach, Ghichu, MaGV from udeKhoaThiCT where maKT = ? and mahp = ?",
           {exam, unit}))
    rows.insert(row.text(1).trimmed(), {.id = row[0].integer(),
                                        .number = row.text(2).trimmed(),
                                        .room = row.text(3).trimmed(),
                                        .code = row.integer(4),
                                        .note = row.text(5),
                                        .teacher = row.text(6).trimmed()});
  return rows;
}

QHash<QString, Candidate> othersIn(const ClassExamKey& key, const QStringList& students) {
  QHash<QString, Candidate> others = storedRows(findClassExam(key).value_or(Exam()).id, key.courseUnit());
  for (const QString& student : students) others.remove(student);
  return others;
}

/// What colleagues have stored since stays, unless the user changed it.
void join(ListChanges& changes, const std::optional<Exam>& exam, const QHash<QString, Candidate>& candidates,
          ListDuty duty) {
  Joining joining;
  if (exam)
    joining.lay(changes.exam, *exam, exam->name, Part{"Ngày thi", &Exam::date}, Part{"Giờ", &Exam::time},
                Part{"Thời gian", &Exam::duration}, Part{"Ghi chú", &Exam::note});
  for (Edited<Candidate>& edit : changes.written) {
    const Candidate stored = candidates.value(edit.now.student);
    if (duty == ListDuty::Numbers) edit.now.code = edit.seen.code;
    if (duty == ListDuty::Codes)
      std::tie(edit.now.number, edit.now.room) = std::tie(edit.seen.number, edit.seen.room);
    if (stored.id != 0) {
      joining.lay(edit, stored, GetHoSoSV(edit.now.student).name, Part{"SBD", &Candidate::number},
                  Part{"Phòng", &Candidate::room}, Part{"Số phách", &Candidate::code},
                  Part{"Ghi chú", &Candidate::note}, Part{"GV nhập điểm", &Candidate::teacher, GetHoTenGV});
    } else if (!edit.seen.student.isEmpty() && !edit.now.room.isEmpty()) {
      joining.loseRow("Chỗ thi của " + GetHoSoSV(edit.now.student).name);
      edit = {{}, {.student = edit.now.student}};
    }
  }
  joining.finish();
}

/// Who was banned, say, since the list was made gets no seat, and is named when the others are stored.
void takeOut(ListChanges& changes, const Remarks& leftOut) {
  if (leftOut.isEmpty()) return;
  const QString told = linesOf(leftOut).join('\n');
  if (leftOut.size() == changes.written.size()) throw Refusal(told);
  for (Edited<Candidate>& edit : changes.written)
    if (leftOut.contains(edit.now.student)) edit = {{}, {.student = edit.now.student}};
  db().afterCommit([told] { ShowInfoMsg(told); });
}

qint64 storeHead(const ClassExamKey& key, const std::optional<Exam>& found, const Exam& now) {
  QStringList classes = (found ? found->classes : QStringList{key.classCode}) + key.common;
  classes.removeDuplicates();
  sql::Recordset row = db().query("select * from udeKhoaThi where ID = ?", {found ? found->id : 0});
  if (row.isEmpty()) {
    row.set(row.addRow(), "ten", key.examName());
    row.set(0, "mahp", key.unit);
    row.set(0, "ma", key.column);
  }
  row.set(0, "Lop", classes.join(','));
  row.set(0, "ngaythi", now.date);
  row.set(0, "GioThi", now.time);
  row.set(0, "ThoiGianThi", now.duration);
  row.set(0, "Ghichu", now.note);
  row.update();
  return row.first()["ID"].integer();
}

void refuseDoubles(const QList<Candidate>& written, const QHash<QString, Candidate>& others) {
  QSet<QString> numbers;
  QSet<int> codes;
  for (const Candidate& other : others) {
    numbers += other.number;
    codes += other.code;
  }
  for (const Candidate& one : written) {
    if (!one.number.isEmpty() && numbers.contains(one.number))
      throw Refusal("Số báo danh " + one.number + " đã tồn tại, Không lưu được");
    if (one.code > 0 && codes.contains(one.code))
      throw Refusal("Số phách " + one.codeText() + " đã tồn tại, Không lưu được");
    numbers += one.number;
    codes += one.code;
  }
}

void requireClassInScope(const ClassExamKey& key) {
  if (kindOf(key.classCode) == CodeKind::Class) requireInScope({key.classCode});
}

/// All lists for the same sitting.
Condition listsFor(const ClassExamKey& key) {
  return listedFor(isGroup(key.unit) ? key.unit : key.classCode, key.unit) &&
         Condition{"ma = ?", {key.column}};
}

/// Of these students those who need the next one and may sit it, and haven't got the mark yet.
QStringList stillToSit(const ClassExamKey& key, QStringList students) {
  if (students.isEmpty()) return {};
  const Admission admission(0, key.courseUnit(), students, key.column);
  const grades::UnitSheet sheet(key.courseUnit(), {}, students);
  students.removeIf([&](const QString& student) {
    const grades::MarkLine& line = sheet.line(student);
    const grades::Outcome outcome = line.verdict.outcome;
    const bool needsIt = line.retakes || (isRetake(key.column) ? outcome == grades::Outcome::Retake
                                                               : outcome != grades::Outcome::Passed);
    return !needsIt || !admission.admits(student) || line.marks.contains(key.column);
  });
  return students;
}

}  // namespace

QString ClassExamKey::className() const {
  const QString name = GetLopHPInfo(unit.size() > kCourseUnitCode ? unit : classCode);
  if (!name.isEmpty()) return name;
  return kindOf(classCode) == CodeKind::Major ? GetTenNganh(classCode) : GetTenDV(classCode);
}

QString ClassExamKey::examName() const {
  return QString("%1 - %2 (%3)").arg(className(), GetHocPhanInfo(courseUnit()).name, GetTieuThuc(column));
}

QString titleOf(const Exam& exam) {
  if (exam.isRound()) return exam.name;
  const ClassExamKey key{exam.classes.value(0), exam.unit, exam.column};
  return (key.examName() + ' ' + exam.whenText()).trimmed();
}

ClassExamKey classExamKey(const QString& classCode, const QString& unit, const QString& column,
                          const QStringList& common) {
  const QString group = (isGroup(classCode) ? classCode : unit).trimmed();
  if (!isGroup(group)) return {classCode, unit.trimmed(), column, common};
  const QString member =
      db().value("select min(mahs) from udeLopHocPhanCT where malopHP = ?", {group}).text();
  return {(member.isEmpty() ? classCode : member).left(kMajorCode), group, column, common};
}

std::optional<Exam> findClassExam(const ClassExamKey& key) {
  const Condition where = listsFor(key) && Condition{"isnull(tcThi, 0) = 0"};
  const sql::Value id = db().value("select min(ID) from udeKhoaThi where " + where.sql, where.values);
  return id.isNull() ? std::nullopt : findExam(id.integer());
}

QStringList withoutSeat(const ClassExamKey& key, const Exam& exam, QStringList students) {
  QStringList seated;
  for (const Candidate& one : candidatesOf(exam.id, key.courseUnit(), {.beyondScope = true}))
    if (students.contains(one.student)) seated += one.student;
  // Who studies the unit again may sit its first exam with others, but a retake's seat isn't the next one's.
  if (isRetake(key.column))
    for (const QString& student : examinedIn(exam.id, key.courseUnit(), seated)) seated.removeAll(student);
  students.removeIf([&](const QString& student) { return seated.contains(student); });
  return stillToSit(key, students);
}

bool wasForOthers(const ClassExamKey& key, const Exam& exam, const QStringList& students) {
  QStringList candidates, here;
  for (const Candidate& one : candidatesOf(exam.id, key.courseUnit(), {.beyondScope = true})) {
    candidates += one.student;
    if (students.contains(one.student)) here += one.student;
  }
  if (candidates.isEmpty()) return false;
  if (!here.isEmpty() && examinedBefore(exam.id, key.courseUnit(), here).size() == here.size()) return true;
  const bool isPast = exam.date.isValid() && exam.date < sys::today();
  const bool isMarked = !examinedIn(exam.id, key.courseUnit(), candidates).isEmpty();
  if (!isMarked && !(isPast && here.isEmpty())) return false;
  // Whoever missed a retake sits the next one, but a first sitting with the retakes.
  const bool isOver = isPast && isRetake(key.column);
  return !(isOver ? stillToSit(key, students) : withoutSeat(key, exam, students)).isEmpty();
}

QStringList withoutEarlierSitters(const ClassExamKey& key, const QStringList& students) {
  const Condition earlier = listsFor(key) && Condition{"tcThi = 1"};
  if (db().value("select min(ID) from udeKhoaThi where " + earlier.sql, earlier.values).isNull())
    return students;
  const QHash<QString, Candidate> here = storedRows(findClassExam(key).value_or(Exam()).id, key.courseUnit());
  const grades::UnitSheet sheet(key.courseUnit(), {}, students);
  QStringList coming = students;
  coming.removeIf(
      [&](const QString& one) { return !here.contains(one) && sheet.line(one).marks.contains(key.column); });
  return coming.isEmpty() ? students : coming;
}

void tickAsHeld(const ClassExamKey& key, qint64 exam, ListDuty duty) {
  if (findExam(exam).value_or(Exam()).held) return;  // a colleague has begun the next one
  ExamChange change(exam, commandOf(duty));
  requireClassInScope(key);
  db().exec("update udeKhoaThi set tcThi = 1 where ID = ?", {exam});
  change.commit();
}

ListDuty dutyOf(const QString& rightsKey) {
  if (GetConfig("tachquyenlamdanhsachthi") != "1") return ListDuty::All;
  return rightsKey == "ql_lap"        ? ListDuty::Numbers
         : rightsKey == "ql_taophach" ? ListDuty::Codes
                                      : ListDuty::All;
}

QString commandOf(ListDuty duty) {
  return duty == ListDuty::Numbers ? "ql_lap" : duty == ListDuty::Codes ? "ql_taophach" : "ql_ndiem";
}

QList<Candidate> proposeList(const ClassExamKey& key, const QStringList& students,
                             const NumberPattern& pattern, ListDuty duty) {
  const qint64 exam = findClassExam(key).value_or(Exam()).id;
  QHash<QString, Candidate> stored;
  for (const Candidate& one : candidatesOf(exam, key.courseUnit())) stored.insert(one.student, one);
  const Admission admission = admissionTo(key, students);
  QList<Candidate> list;
  for (const QString& student : students) {
    if (!maySee(student) || (!stored.contains(student) && !admission.admits(student))) continue;
    const Student record = GetHoSoSV(student);
    list += stored.value(student, {.student = student,
                                   .name = record.name,
                                   .birthDate = record.birthDate,
                                   .birthplace = GetTenDiaPhuong(record.birthplace)});
  }

  QStringList fresh;
  for (const Candidate& one : std::as_const(list))
    if (one.id == 0) fresh += one.student;
  const QStringList numbers = duty == ListDuty::Codes ? QStringList() : freeNumbers(key, fresh, pattern);
  const QList<int> codes = duty == ListDuty::Numbers ? QList<int>() : nextCodes(key, fresh, pattern);
  qsizetype next = 0;
  for (Candidate& one : list) {
    if (one.id != 0) continue;
    one.number = numbers.value(next);
    one.code = codes.value(next++);
  }
  return list;
}

Admission admissionTo(const ClassExamKey& key, const QStringList& students) {
  return Admission(findClassExam(key).value_or(Exam()).id, key.courseUnit(), students, key.column);
}

QStringList freeNumbers(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern) {
  QSet<QString> taken;
  for (const Candidate& other : othersIn(key, students)) taken += other.number;
  return candidateNumbers(pattern, students.size(), taken);
}

QList<int> nextCodes(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern,
                     int highest) {
  highest = std::max(highest, pattern.first.toInt() - 1);
  for (const Candidate& other : othersIn(key, students)) highest = std::max(highest, other.code);
  return codesAfter(highest, students.size());
}

QStringList overfullRooms(const ClassExamKey& key, const ListChanges& changes) {
  QHash<QString, QString> roomOf;
  for (const auto& [student, one] :
       storedRows(findClassExam(key).value_or(Exam()).id, key.courseUnit()).asKeyValueRange())
    roomOf.insert(student, one.room);
  QHash<QString, int> before, after;
  for (const QString& room : std::as_const(roomOf)) ++before[lookupKey(room)];
  for (const QString& student : changes.removed) roomOf.remove(student);
  for (const auto& [seen, now] : changes.written) roomOf[now.student] = now.room;
  for (const QString& room : std::as_const(roomOf)) ++after[lookupKey(room)];
  QStringList overfull;
  for (const sql::Row row : db().query("select maPhong, sochothi from udePhongHoc where sochothi > 0"))
    if (const QString room = lookupKey(row.text(0));
        after.value(room) > std::max(row.integer(1), before.value(room)))
      overfull += QString("%1: %2/%3").arg(row.text(0).trimmed()).arg(after[room]).arg(row.integer(1));
  return overfull;
}

qint64 saveClassExam(const ClassExamKey& key, ListChanges& changes, ListDuty duty) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "class exams");
  requireRight(commandOf(duty), Right::Edit);
  requireInScope(changes.removed);
  requireClassInScope(key);
  const qint64 shown = changes.exam.seen.id;
  const std::optional<Exam> found = shown != 0 ? lockExam(shown) : findClassExam(key);
  if (found) requireNotHeld(lockExam(found->id));
  QStringList students;
  for (const auto& [seen, now] : std::as_const(changes.written)) students += now.student;
  requireInScope(students);
  holdStudents(students);
  QHash<QString, Candidate> others = storedRows(found ? found->id : 0, key.courseUnit());
  join(changes, found, others, duty);
  const qint64 exam = storeHead(key, found, changes.exam.now);
  QStringList coming;
  for (const auto& [seen, now] : std::as_const(changes.written))
    if (!now.room.isEmpty() && !others.contains(now.student)) coming += now.student;
  takeOut(changes, Admission(exam, key.courseUnit(), coming, key.column).leftOut());
  const QHash<QString, int> marks = marksSoFar(Kind::CourseUnit, key.courseUnit(), coming, key.column);

  QStringList removed = duty == ListDuty::Codes ? QStringList() : changes.removed;
  QList<Candidate> written;
  QList<sql::Params> updates, additions, applicants, deletions;
  for (const auto& [seen, one] : std::as_const(changes.written)) {
    const Candidate stored = others.take(one.student);
    if (isApplicant(one.student)) applicants += sql::Params{one.number, one.student};
    if (one.room.isEmpty()) {
      removed += one.student;
      continue;
    }
    written += one;
    const sql::Params values{one.number,  one.room, one.code,         one.note,
                             one.teacher, exam,     key.courseUnit(), one.student};
    if (stored.id != 0)
      updates += values;
    else
      additions += values + sql::Params{marks.value(one.student)};
  }
  for (const QString& student : removed) {
    others.remove(student);
    deletions += sql::Params{exam, student};
  }
  refuseDoubles(written, others);

  db().execMany("delete from udeKhoaThiCT where maKT = ? and mahs = ?", deletions);
  db().execMany(
      "update udeKhoaThiCT set SBD = ?, phong = ?, Phach = ?, Ghichu = ?, MaGV = ? "
      "where maKT = ? and mahp = ? and mahs = ?",
      updates);
  db().execMany(
      "insert into udeKhoaThiCT (SBD, phong, Phach, Ghichu, MaGV, maKT, mahp, mahs, SoDiem, sttPhong, tui) "
      "values (?, ?, ?, ?, ?, ?, ?, ?, ?, 1, 1)",
      additions);
  db().execMany("update udeHoSoSV set SBD = ? where mahs = ?", applicants);
  transaction.commit();
  return exam;
}

}  // namespace exams
