#include "rules/attendance/roll.h"

#include <QRegularExpression>

#include "rules/catalog/unitrights.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/takers.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "rules/exams/register/eligibility.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/register/absences.h"
#include "rules/timetable/lessons.h"
#include "sql/lock.h"

namespace attendance {
namespace {

/// One for the rolls and the locked days, so that no roll slips in behind a lock.
constexpr char kLock[] = "attendance";

Condition recordsOf(const Roll& roll) {
  const Condition ofKey{"mahp = ?", {roll.key()}};
  return isGroup(roll.owner) ? ofKey : ofKey && Condition{"mahs like ?", {roll.owner + '%'}};
}

void requireRoll(const Roll& roll) {
  if (!mayTakeRoll(roll)) throw Refusal("Bạn không có quyền điểm danh học phần này.");
}

/// Of these those who aren't on the roll, or not any more.
Remarks whoIsNoMember(const Roll& roll, const QStringList& students) {
  QSet<QString> members;
  if (isGroup(roll.owner))
    for (const sql::Row row : db().query("select mahs from udeLopHocPhanCT where malopHP = ?", {roll.key()}))
      members += row.text(0).trimmed();
  Remarks others;
  for (const QString& student : students)
    if (!(isGroup(roll.owner) ? members.contains(student) : student.startsWith(roll.owner)))
      others.insert(student, "không thuộc lớp này");
  return others;
}

void deleteRecords(const sql::Params& ids) {
  for (const sql::InList& some : sql::inLists(ids))
    db().exec("delete from udeDiemdanh where ID in " + some.sql, some.values);
}

void requireUnchanged(const QList<RollEdit>& edits, const QList<AbsenceRecord>& seen,
                      const QList<AbsenceRecord>& stored) {
  Joining joining;
  for (const RollEdit& edit : edits) {
    const auto lay = [&](const std::optional<QString>& typed, const auto& textOf) {
      if (!typed) return;
      const auto textIn = [&](const QList<AbsenceRecord>& records) {
        QStringList texts;
        for (const AbsenceRecord& record : records)
          if (record.student == edit.student && edit.sitting.holds(record)) texts += textOf(record);
        texts.removeAll(QString());
        return texts.join('+');
      };
      joining.refuse(textIn(seen), *typed, textIn(stored),
                     GetHoSoSV(edit.student).name + ", " + edit.sitting.day.toString("dd/MM"));
    };
    lay(edit.missed ? std::optional(edit.missed->text()) : std::nullopt,
        [](const AbsenceRecord& record) { return record.missed.text(); });
    lay(edit.note, [](const AbsenceRecord& record) { return record.note; });
  }
  joining.finish();
}

/// The records of a roll while edits are worked into them.
class Changes {
 public:
  explicit Changes(const QList<AbsenceRecord>& stored) {
    for (const AbsenceRecord& record : stored) records_[record.student] += record;
  }

  void apply(const RollEdit& edit) {
    QList<AbsenceRecord>& records = records_[edit.student];
    const auto isHeld = [&](const AbsenceRecord& record) { return edit.sitting.holds(record); };
    QList<AbsenceRecord> held;
    std::ranges::copy_if(records, std::back_inserter(held), isHeld);
    records.removeIf(isHeld);
    if (held.isEmpty())
      held.append({.student = edit.student,
                   .day = edit.sitting.day,
                   .shift = edit.sitting.shift,
                   .practice = edit.sitting.practice});
    AbsenceRecord& first = held.first();
    if (edit.missed) {  // what is typed over the sum of a day stands for the whole day
      for (AbsenceRecord& record : held) {
        if (first.note.isEmpty()) first.note = record.note;
        record.missed = {};
        if (&record != &first) record.note.clear();
      }
      first.missed = *edit.missed;
      if (first.missed.periods == 0) first.note.clear();
    }
    if (edit.note)
      for (AbsenceRecord& record : held) record.note = &record == &first ? *edit.note : QString();
    if (edit.lesson > 0) first.lesson = edit.lesson;
    for (const AbsenceRecord& record : std::as_const(held)) touched_ += record.id;
    records += held;
  }

  void write(const QString& key) const {
    QList<sql::Params> added, changed;
    sql::Params deleted;
    for (const QList<AbsenceRecord>& records : records_)
      for (const AbsenceRecord& record : records) {
        if (!touched_.contains(record.id)) continue;
        const QString kind = record.missed.periods > 0 ? record.kind() : record.practice ? "TH" : "LT";
        const sql::Params values{kind, record.missed.periods, record.lesson, record.note};
        if (record.missed.periods == 0 && record.note.isEmpty()) {
          if (record.id) deleted += record.id;
        } else if (record.id) {
          changed += values + sql::Params{record.id};
        } else {
          added += values + sql::Params{record.student, key, record.day, record.shift};
        }
      }
    deleteRecords(deleted);
    if (!changed.isEmpty())
      db().execMany("update udeDiemdanh set Loai = ?, SoTietVang = ?, HPChiTiet = ?, Ghichu = ? where ID = ?",
                    changed);
    if (!added.isEmpty())
      db().execMany(
          "insert into udeDiemdanh (Loai, SoTietVang, HPChiTiet, Ghichu, mahs, mahp, ngay, Ca) "
          "values (?, ?, ?, ?, ?, ?, ?, ?)",
          added);
  }

 private:
  QMap<QString, QList<AbsenceRecord>> records_;
  QSet<qint64> touched_;
};

/// `join` gets the stored value and gives the new one.
void setLessonField(const Roll& roll, qint64 lesson, const QString& column,
                    const std::function<sql::Value(Joining& joining, const sql::Value& stored)>& join) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  requireRoll(roll);
  const QString owner = lessonClassOf(roll), where = " where ID = ? and Malop = ? and mahp = ?";
  requireScope(owner);
  const sql::Params which{lesson, owner, roll.unit};
  const sql::Recordset stored = db().query("select " + column + " from udeHocPhanCT" + where, which);
  if (stored.isEmpty()) throw Refusal("Bài giảng này không còn nữa.");
  Joining joining;
  const sql::Value value = join(joining, stored.first()[0]);
  joining.finish();
  db().exec("update udeHocPhanCT set " + column + " = ?" + where, sql::Params{value} + which);
  transaction.commit();
}

}  // namespace

QString Roll::key() const { return isGroup(owner) ? owner.trimmed() : unit; }

QString Roll::command() const { return isGroup(owner) ? "nh_dd" : "ql_dd"; }

QString Missed::text() const {
  return periods > 0 ? QString::number(periods) + (excused ? 'P' : 'K') : QString();
}

Missed typedAbsence(const QString& text) {
  static const QRegularExpression form("^(?:([0-9]{1,3}) ?([KP]?))?$");
  const QRegularExpressionMatch match = form.match(text.trimmed().toUpper());
  if (!match.hasMatch()) throw Refusal("Nhập liệu không đúng: Số tiết vắng + K/P ví dụ 2P,3K.");
  return {match.captured(1).toInt(), match.captured(2) == "P"};
}

QString AbsenceRecord::kind() const {
  return missed.periods > 0 ? QString(missed.excused ? "P" : "K") + (practice ? "TH" : "LT") : QString();
}

QList<AbsenceRecord> loadAbsences(const Condition& where) {
  const Condition seen = where && visibleCodes("mahs");
  QList<AbsenceRecord> records;
  for (const sql::Row row : db().query(
           "select * from udeDiemdanh where " + seen.sql + " order by mahs, ngay, Ca, ID", seen.values)) {
    const QString kind = row.text("Loai").trimmed().toUpper();
    records.append({.id = row["ID"].integer(),
                    .student = row.text("mahs").trimmed(),
                    .key = row.text("mahp").trimmed(),
                    .day = row.date("ngay"),
                    .shift = row.integer("Ca"),
                    .practice = kind.endsWith("TH"),
                    .missed = {row.integer("SoTietVang"), kind.startsWith('P')},
                    .lesson = row.integer("HPChiTiet"),
                    .note = row.text("Ghichu")});
  }
  return records;
}

QList<AbsenceRecord> loadAbsences(const Roll& roll) { return loadAbsences(recordsOf(roll)); }

bool Sitting::holds(const AbsenceRecord& record) const {
  return record.day == day && record.practice == practice &&
         (laterShifts ? !laterShifts->contains(record.shift) : record.shift == shift);
}

QList<Sitting> timetabledSittings(const Roll& roll, const QList<AbsenceRecord>& records) {
  QList<Sitting> sittings;
  qsizetype firstOfDay = 0;
  QString room;
  int end = 0;  // the last period that is counted in the sitting
  bool isElsewhere = false;
  for (const timetable::Lesson& lesson :
       timetable::lessonsOf({"w.Malop = ? and w.mahp = ?", {roll.owner.trimmed(), roll.unit}})) {
    if (!lesson.date.isValid()) continue;
    const bool beginsDay = sittings.isEmpty() || sittings.last().day != lesson.date;
    if (beginsDay || sittings.last().shift != lesson.part) {
      if (beginsDay)
        firstOfDay = sittings.size();
      else
        sittings[firstOfDay].laterShifts->append(lesson.part);
      sittings.append({.day = lesson.date, .shift = lesson.part});
      if (!beginsDay) sittings.last().laterShifts.reset();
      room = lesson.room;
      end = 0;
    }
    // A class that is split has two lessons at one time.
    if (lesson.first > end) isElsewhere = lesson.room != room;
    (isElsewhere ? sittings.last().elsewhere : sittings.last().periods) +=
        std::clamp(lesson.last - end, 0, lesson.periods());
    end = std::max(end, lesson.last);
  }
  for (const AbsenceRecord& record : records)
    if (std::ranges::find(sittings, record.day, &Sitting::day) == sittings.end())
      sittings.append({.day = record.day, .shift = record.shift});
  std::ranges::stable_sort(sittings, {}, &Sitting::day);
  return sittings;
}

QList<Sitting> dailySittings(const Roll& roll, QDate from, QDate to) {
  constexpr int kMostDays = 366;
  if (!from.isValid() || !to.isValid() || to < from || from.daysTo(to) >= kMostDays)
    throw Refusal("Chọn từ ngày, đến ngày trong khoảng một năm.");
  const QList<Sitting> timetabled = timetabledSittings(roll);
  QList<Sitting> sittings;
  for (QDate day = from; day <= to; day = day.addDays(1)) {
    const auto first = std::ranges::find(timetabled, day, &Sitting::day);
    sittings += first == timetabled.end() ? Sitting{.day = day} : *first;
    sittings.last().laterShifts->clear();
  }
  return sittings;
}

Excused needNotAttend(const QStringList& students, const QString& unit) {
  const Remarks others = besideTakers(unit, students);
  Excused excused{.students = {others.keyBegin(), others.keyEnd()}};
  // Without an exam the first test already gives a final mark.
  if (!GetMaDiemTrongSo(unit, grades::Lan::First).isEmpty())
    for (const QString& student : exams::passedAhead(unit, students)) excused.students += student;
  for (const grades::StudentMarks& student : grades::loadMarks(students, {.units = {unit}})) {
    if (grades::GetLoaiMienThi(student, unit) == grades::Process::Exempt) excused.students += student.code;
    if (grades::CoDiemThanhPhan(student.marks(unit, grades::studiesAgain(student, unit))))
      excused.broughtAlong += student.code;
  }
  excused.students |= excused.broughtAlong;
  return excused;
}

bool hasPractice(const QString& unit) { return GetHocPhanInfo(unit).practiceHours > 0; }

bool mayTakeRoll(const Roll& roll) { return mayEditUnit(roll.command(), roll.owner, roll.unit); }

void storeRoll(const Roll& roll, const QList<RollEdit>& wanted,
               const std::optional<QList<AbsenceRecord>>& seen) {
  if (wanted.isEmpty()) return;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  const sql::Lock registerLock(db(), "study register");  // which comes before the students' own
  requireRoll(roll);
  QStringList students, recounted;
  for (const RollEdit& edit : wanted) students += edit.student;
  lockMarks(students);
  const QList<RollEdit> edits = without(passedOverAsClosed(students, whoIsNoMember(roll, students)), wanted);
  const QSet<QDate> locked = lockedDays();
  const QList<AbsenceRecord> stored = loadAbsences(roll);
  if (seen) requireUnchanged(edits, *seen, stored);
  Changes changes(stored);
  for (const RollEdit& edit : edits) {
    if (locked.contains(edit.sitting.day))
      throw Refusal("Đã khóa: " + edit.sitting.day.toString("dd/MM/yyyy"));
    requireScope(edit.student);
    changes.apply(edit);
    if (edit.missed) recounted += edit.student;
  }
  recounted.removeDuplicates();
  const auto before = grades::recordedAbsences(recounted, roll.key());
  changes.write(roll.key());
  grades::CapNhatTietVang(recounted, roll.key(), before);
  transaction.commit();
}

int deleteRoll(const Roll& roll, const QString& student) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  const sql::Lock registerLock(db(), "study register");
  requireRoll(roll);
  const QSet<QDate> locked = lockedDays();
  const QList<AbsenceRecord> records = loadAbsences(roll);
  QStringList recorded, students;
  for (const AbsenceRecord& record : records) recorded += record.student;
  const QSet<QString> left = lockedRecords(recorded);
  sql::Params deleted;
  int kept = 0;
  for (const AbsenceRecord& record : records) {
    if (!student.isEmpty() && record.student != student) continue;
    if (locked.contains(record.day) || left.contains(record.student)) {
      ++kept;
    } else {
      deleted += record.id;
      students += record.student;
    }
  }
  students.removeDuplicates();
  const auto before = grades::recordedAbsences(students, roll.key());
  deleteRecords(deleted);
  grades::CapNhatTietVang(students, roll.key(), before);
  transaction.commit();
  return kept;
}

void setLessonTeacher(const Roll& roll, qint64 lesson, Edited<QString>& teacher) {
  setLessonField(roll, lesson, "MaGV", [&](Joining& joining, const sql::Value& stored) {
    joining.layTyped<QString>(teacher.seen, teacher.now, stored.text().trimmed(), "Giảng viên", GetHoTenGV);
    return teacher.now.isEmpty() ? sql::Value() : sql::Value(teacher.now);
  });
}

void setLessonDate(const Roll& roll, qint64 lesson, Edited<QDate>& day) {
  setLessonField(roll, lesson, "NgayHoc", [&](Joining& joining, const sql::Value& stored) {
    joining.layTyped(day.seen, day.now, stored.date(), "Ngày học");
    return sql::Value(day.now);
  });
}

QString lessonClassOf(const Roll& roll) {
  if (!isGroup(roll.owner)) return roll.owner;
  return db()
      .value("select top 1 mahs from udeLopHocPhanCT where malopHP = ? order by stt, ID", {roll.key()})
      .text()
      .left(kClassCode);
}

QSet<QDate> lockedDays() {
  QSet<QDate> days;
  for (const sql::Row row : db().query("select ngay from udeDiemDanh_lock where KhoaNhap = 1"))
    days += row.date(0);
  return days;
}

void saveDayLocks(const QMap<QDate, bool>& locked) {
  if (locked.isEmpty()) return;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  requireRight("ql_ddanh", Right::Edit);
  sql::Recordset stored = db().query("select * from udeDiemDanh_lock where ngay >= ? and ngay < ?",
                                     {locked.firstKey(), locked.lastKey().addDays(1)});
  QMap<QDate, bool> missing = locked;
  for (int row = 0; row < stored.rowCount(); ++row)
    if (const QDate day = stored.row(row).date("ngay"); locked.contains(day)) {
      stored.set(row, "KhoaNhap", locked[day]);
      missing.remove(day);
    }
  for (const auto& [day, isLocked] : missing.asKeyValueRange()) {
    const int row = stored.addRow();
    stored.set(row, "ngay", day);
    stored.set(row, "KhoaNhap", isLocked);
  }
  stored.update();
  transaction.commit();
}

}  // namespace attendance
