#include "rules/exams/classexam.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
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

/// How many marks these students have without that exam's.
QHash<QString, int> marksBefore(qint64 exam, const ClassExamKey& key, const QStringList& students) {
  QHash<QString, int> marks = marksSoFar(Kind::CourseUnit, key.courseUnit(), students, key.column);
  for (const auto& [student, seat] : seatsIn(exam, key.courseUnit(), students).asKeyValueRange())
    marks[student] -= int(seat.isMarked);
  return marks;
}

void keepCodes(ListChanges& changes, const QHash<QString, Candidate>& before) {
  for (Edited<Candidate>& edit : changes.written) edit.now.code = before.value(edit.now.student).code;
}

/// `others` are on the list by now, and `marks` those that new ones have before it.
void storeCandidates(qint64 exam, const QString& unit, const QList<Edited<Candidate>>& changed,
                     QStringList removed, QHash<QString, Candidate> others,
                     const QHash<QString, int>& marks) {
  QList<Candidate> written;
  QList<sql::Params> updates, additions, applicants, deletions;
  for (const auto& [seen, one] : changed) {
    const Candidate stored = others.take(one.student);
    if (isApplicant(one.student)) applicants += sql::Params{one.number, one.student};
    if (one.room.isEmpty()) {
      removed += one.student;
      continue;
    }
    written += one;
    const sql::Params values{one.number, one.room, one.code, one.note, one.teacher, exam, unit, one.student};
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
}

void requireClassInScope(const ClassExamKey& key) {
  if (kindOf(key.classCode) == CodeKind::Class) requireInScope({key.classCode});
}

/// All lists for the same sitting.
Condition listsFor(const ClassExamKey& key) {
  return listedFor(isGroup(key.unit) ? key.unit : key.classCode, key.unit) &&
         Condition{"ma = ?", {key.column}};
}

/// The numbers and codes on all those lists, and on those of the classes that sit it together with this one.
/// What these students have on the last list doesn't count.
struct Given {
  explicit Given(const ClassExamKey& key, const QStringList& students = {}) {
    QList<Condition> all{listsFor(key)};
    for (const QString& other : key.common)
      all += listedFor(other, key.unit) && Condition{"ma = ?", {key.column}};
    const Condition lists = anyOf(all);
    const qint64 exam = findClassExam(key).value_or(Exam()).id;
    for (const sql::Row row : db().query("select maKT, mahs, SBD, Phach from udeKhoaThiCT where mahp = ? and "
                                         "maKT in (select ID from udeKhoaThi where " +
                                             lists.sql + ") order by maKT",
                                         sql::Params{key.courseUnit()} + lists.values)) {
      const QString student = row.text(1).trimmed(), number = row.text(2).trimmed();
      if (row[0].integer() == exam && students.contains(student)) continue;
      latest.insert(student, {number, row.integer(3)});
      numbers.insert(number, student);
      codes.insert(row.integer(3), student);
    }
  }

  QHash<QString, std::pair<QString, int>> latest;  ///< number and code, by student
  // Who had them last: two older lists may have the same ones.
  QHash<QString, QString> numbers;
  QHash<int, QString> codes;
};

bool needsSitting(const grades::MarkLine& line, const QString& column) {
  const grades::Outcome outcome = line.verdict.outcome;
  const bool awaitsFirst = line.studiesAgain && line.verdict.outcomeText == grades::kNotExaminedYet;
  return line.retakes || (isRetake(column) ? outcome == grades::Outcome::Retake && !awaitsFirst
                                           : outcome != grades::Outcome::Passed);
}

/// From this sitting, or from a retake after it.
bool hasMarkSince(const grades::MarkLine& line, const QString& column) {
  return std::ranges::any_of(line.marks.keys(), [&](const QString& one) {
    return one == column || (isRetake(one) && sittingOf(one) > sittingOf(column));
  });
}

/// Who has a seat for it in a round.
QSet<QString> seatedInRounds(const ClassExamKey& key, const QStringList& students) {
  QSet<qint64> rounds;
  for (const sql::Row seat :
       StudentRows(students,
                   "select mahs, maKT from udeKhoaThiCT where mahp = ? and maKT in (select ID from "
                   "udeKhoaThi where mahp is null) and mahs %1",
                   {key.courseUnit()}))
    rounds += seat[1].integer();
  QSet<QString> seated;
  for (const qint64 round : std::as_const(rounds))
    for (const auto& [student, seat] : seatsIn(round, key.courseUnit(), students).asKeyValueRange())
      if (!seat.ofEarlierStudy && seat.sitting == sittingOf(key.column)) seated += student;
  return seated;
}

/// What `StillToSit::beginsNew` is for those who have still to sit the exam.
std::optional<bool> presetAnswer(const StillToSit& still, const Exam& exam, bool isOver,
                                 const QString& column) {
  const bool isPast = exam.date.isValid() && exam.date < sys::today();
  const bool mostAreNew = still.newcomers.size() >= still.unmarked.size();
  if (!still.newcomers.isEmpty() && (isOver || (isPast && mostAreNew))) return mostAreNew || isRetake(column);
  if (!still.unmarked.isEmpty() && isOver && (exam.held || isRetake(column))) return false;
  return {};
}

/// The changes may be the next exam's, though they show the one before. Then that one was held: gives it.
std::optional<Exam> endShownExam(const ClassExamKey& key, ListChanges& changes, ListDuty duty) {
  if (key.left == 0 || changes.exam.seen.id != key.left) return {};
  const Exam last = asFound(lockExam(key.left), changes);
  requireNotHeld(last);
  if (last.date > sys::today()) throw Refusal("Kỳ thi vừa được dời ngày ở máy khác: " + titleOf(last));
  storeHead(key, last, last);
  tickAsHeld(key, key.left, duty);
  changes.exam.seen = findClassExam(key).value_or(Exam());
  return last;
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
  // One that was held without a list has none to open.
  const Condition where = listsFor(key) && Condition{"ID > ?", {key.left}} &&
                          Condition{"(isnull(tcThi, 0) = 0 or ID in (select maKT from udeKhoaThiCT))"};
  const sql::Value id =
      db().value("select top 1 ID from udeKhoaThi where " + where.sql +
                     " order by case when isnull(tcThi, 0) = 0 and ID in (select maKT from udeKhoaThiCT) "
                     "then 0 else 1 end, ID desc",
                 where.values);
  return id.isNull() ? std::nullopt : findExam(id.integer());
}

StillToSit stillToSit(const ClassExamKey& key, const Exam& exam, const QStringList& students) {
  const QStringList candidates = storedRows(exam.id, key.courseUnit()).keys();
  if (candidates.isEmpty()) return {};
  const QHash<QString, Seat> seats = seatsIn(exam.id, key.courseUnit(), candidates);
  const Admission admission(exam.id, key.courseUnit(), students, key.column);
  const Remarks remarks = admission.remarks();
  const grades::UnitSheet sheet(key.courseUnit(), {}, students);
  const bool isToCome = exam.date > sys::today();  // a mark is still the one of the exam before
  StillToSit still;
  for (const QString& student : students) {
    const grades::MarkLine& line = sheet.line(student);
    if (line.marks.contains(key.column) && seats.contains(student) && isToCome)
      still.examined.insert(student, "Không phải dự thi nữa vì đã có điểm " + GetTieuThuc(key.column));
    if (!needsSitting(line, key.column) || hasMarkSince(line, key.column) || !admission.admits(student) ||
        remarks.contains(student))
      continue;
    // A mark that isn't in the column any more was an earlier study's, or counts as his first sitting by now.
    if (!seats.contains(student))
      still.newcomers.insert(student, "Chưa có trong danh sách thi này");
    else if (!seats[student].isMarked)
      still.unmarked.insert(student, "Vắng thi hoặc bài đang chấm");
    else if (!isToCome)
      still.newcomers.insert(student, "Đã thi kỳ này, nay cần thi lần nữa");
  }
  const bool isOver = exam.held || (!isToCome && std::ranges::any_of(seats, &Seat::isMarked));
  still.beginsNew = presetAnswer(still, exam, isOver, key.column);
  return still;
}

QStringList withoutEarlierSitters(const ClassExamKey& key, const QStringList& students) {
  const Condition earlier = listsFor(key) && Condition{"tcThi = 1"};
  const bool wasHeld =
      !db().value("select min(ID) from udeKhoaThi where " + earlier.sql, earlier.values).isNull();
  const QSet<QString> inRounds = seatedInRounds(key, students);
  if (!wasHeld && inRounds.isEmpty()) return students;
  const QHash<QString, Candidate> here = storedRows(findClassExam(key).value_or(Exam()).id, key.courseUnit());
  const grades::UnitSheet sheet(key.courseUnit(), {}, students);
  QStringList coming = students;
  coming.removeIf([&](const QString& one) {
    return !here.contains(one) && sheet.line(one).marks.contains(key.column) &&
           (wasHeld || inRounds.contains(one));
  });
  // Who lists only people who have sat it wants papers. After a round of retakes it would be a third exam.
  return coming.isEmpty() && (inRounds.isEmpty() || !isRetake(key.column)) ? students : coming;
}

void tickAsHeld(const ClassExamKey& key, qint64 exam, ListDuty duty) {
  sql::Transaction transaction(db());
  requireRight(commandOf(duty), Right::Edit);
  requireClassInScope(key);
  lockExam(exam);
  db().exec("update udeKhoaThi set tcThi = 1 where ID = ?", {exam});
  transaction.commit();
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
  const Exam exam = findClassExam(key).value_or(Exam());
  QHash<QString, Candidate> stored;
  for (const Candidate& one : candidatesOf(exam.id, key.courseUnit())) stored.insert(one.student, one);
  const Admission admission = admissionTo(key, students);
  QList<Candidate> list;
  for (const QString& student : students) {
    if (!maySee(student) || (!stored.contains(student) && (exam.held || !admission.admits(student))))
      continue;
    const Student record = GetHoSoSV(student);
    list += stored.value(student, {.student = student,
                                   .name = record.name,
                                   .birthDate = record.birthDate,
                                   .birthplace = GetTenDiaPhuong(record.birthplace)});
  }

  const Given given(key);
  QStringList unnumbered, uncoded;
  for (Candidate& one : list) {
    if (one.id != 0) continue;
    const auto [number, code] = given.latest.value(one.student);
    if (given.numbers.value(number) == one.student) one.number = number;
    if (duty == ListDuty::All && given.codes.value(code) == one.student) one.code = code;
    if (one.number.isEmpty()) unnumbered += one.student;
    if (one.code <= 0) uncoded += one.student;
  }
  const QStringList numbers = duty == ListDuty::Codes ? QStringList() : freeNumbers(key, unnumbered, pattern);
  const QList<int> codes = duty == ListDuty::Numbers ? QList<int>() : nextCodes(key, uncoded, pattern);
  for (Candidate& one : list) {
    if (const qsizetype i = unnumbered.indexOf(one.student); i >= 0) one.number = numbers.value(i);
    if (const qsizetype i = uncoded.indexOf(one.student); i >= 0) one.code = codes.value(i);
  }
  return list;
}

Admission admissionTo(const ClassExamKey& key, const QStringList& students) {
  return Admission(findClassExam(key).value_or(Exam()).id, key.courseUnit(), students, key.column);
}

QStringList freeNumbers(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern) {
  const Given given(key, students);
  return candidateNumbers(pattern, students.size(), {given.numbers.keyBegin(), given.numbers.keyEnd()});
}

QList<int> nextCodes(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern,
                     int highest) {
  highest = std::max(highest, pattern.first.toInt() - 1);
  for (const int code : Given(key, students).codes.keys()) highest = std::max(highest, code);
  return codesAfter(highest, students.size());
}

Exam asFound(Exam exam, const ListChanges& changes) {
  const Exam& found = changes.found;
  if (exam.id == found.id && exam.date == changes.exam.seen.date && exam.date > sys::today())
    std::tie(exam.date, exam.time, exam.duration, exam.note) =
        std::tie(found.date, found.time, found.duration, found.note);
  return exam;
}

int sittersAmong(const Exam& exam, const QStringList& students) {
  if (exam.held) return 0;
  const QString unit = exam.unit.left(kCourseUnitCode);
  const Admission admission(exam.id, unit, students, exam.column);
  const QHash<QString, Seat> seats = seatsIn(exam.id, unit, students);
  return int(std::ranges::count_if(seats.keys(), [&](const QString& student) {
    return seats[student].isMarked || admission.admits(student);
  }));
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
  const std::optional<Exam> last = endShownExam(key, changes, duty);
  const qint64 shown = changes.exam.seen.id;
  const std::optional<Exam> found = shown != 0 ? lockExam(shown) : findClassExam(key);
  if (found) requireNotHeld(lockExam(found->id));
  QStringList students;
  for (const auto& [seen, now] : std::as_const(changes.written)) students += now.student;
  requireInScope(students);
  holdStudents(students);
  const QHash<QString, Candidate> stored = storedRows(found ? found->id : 0, key.courseUnit());
  join(changes, found, stored, duty);
  const qint64 exam = storeHead(key, found, changes.exam.now);
  // Until the next exam gets another day, its list may be of those who sat the last one, without the
  // absentees. They keep what they have there, also the codes that are a colleague's duty.
  const qint64 sat = last && changes.exam.now.date == last->date ? last->id : exam;
  QStringList coming;
  for (const auto& [seen, now] : std::as_const(changes.written))
    if (!now.room.isEmpty() && !stored.contains(now.student)) coming += now.student;
  takeOut(changes, Admission(sat, key.courseUnit(), coming, key.column).leftOut());
  const QHash<QString, int> marks = marksBefore(sat, key, coming);
  if (duty == ListDuty::Numbers && sat != exam) keepCodes(changes, storedRows(sat, key.courseUnit()));
  storeCandidates(exam, key.courseUnit(), changes.written,
                  duty == ListDuty::Codes ? QStringList() : changes.removed, stored, marks);
  transaction.commit();
  return exam;
}

}  // namespace exams
