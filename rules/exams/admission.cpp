#include "rules/exams/admission.h"

#include <array>
#include <cmath>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/persons/takers.h"
#include "rules/exams/register/eligibility.h"
#include "rules/exams/register/retakelist.h"
#include "rules/exams/roommarks.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/standing/graduation.h"
#include "rules/transcripts/classsheet.h"
#include "sql/columntexts.h"
#include "system/clock.h"

using grades::Process;

namespace exams {
namespace {

/// What students have been given in a subject: sittings of a course unit, anything in others.
class MarksSoFar {
 public:
  MarksSoFar(Kind kind, const QString& subject, const QStringList& students)
      : inSittings_(kind == Kind::CourseUnit || kind == Kind::RoomsOnly) {
    using Sheet = MarkedSubject::Sheet;
    const Sheet sheet = inSittings_                ? Sheet::Formula
                        : kind == Kind::Graduation ? Sheet::Attempts
                                                   : Sheet::Field;
    sheet_ = loadRoomSheet({.sheet = sheet, .code = subject, .unit = subject}, students);
    if (!inSittings_) return;
    const grades::StudyRegister entries(students);
    for (const QString& student : students)
      if (entries.entry(student, subject).state == Process::Banned &&
          !grades::retakesOf(student, subject, entries).isEmpty())
        wereBarred_ += student;
    const grades::MarkRows aside(students, grades::placesAside());
    for (const QString& student : QSet<QString>(students.begin(), students.end()))
      for (const QString& place : grades::placesAside()) {
        grades::UnitMarks study;
        for (grades::MarkRow row : aside.rows(student, place))
          if (grades::takeUnit(row.component) == subject) study.push_back(std::move(row));
        if (!study.empty()) before_[student] += grades::marksIn(study);
      }
  }

  /// Which one his next mark is for, or the one that he got after so many others of his study. Who was barred
  /// from the first begins with the second.
  int sitting(const QString& student, int marksBehind = INT_MAX) const {
    const grades::Marks marks = sheet_.lines.value(student).marks;
    int last = int(wereBarred_.contains(student));
    for (const grades::MarkColumn& column : sheet_.columns) {
      if (!marks.contains(column.key) || (inSittings_ && !column.isExam())) continue;
      last = inSittings_ ? std::max(last, column.lan()) : last + 1;
      if (marksBehind-- == 0) return last;
    }
    return last + 1;
  }

  /// A round has no column: any mark may be its own.
  int count(const QString& student, const QString& column) const {
    return countIn(sheet_.lines.value(student).marks, column) + countBefore(student, column);
  }
  /// In the studies before the one that he is in.
  int countBefore(const QString& student, const QString& column) const {
    int marks = 0;
    for (const grades::Marks& study : before_.value(student)) marks += countIn(study, column);
    return marks;
  }

 private:
  int countIn(const grades::Marks& marks, const QString& column) const {
    return int(std::ranges::count_if(sheet_.columns, [&](const grades::MarkColumn& one) {
      return (column.isEmpty() ? one.isExam() || !inSittings_ : one.key == column) && marks.contains(one.key);
    }));
  }

  const bool inSittings_;
  RoomSheet sheet_;
  QSet<QString> wereBarred_;                     ///< from the first sitting, and sit the next
  QHash<QString, QList<grades::Marks>> before_;  ///< by student, those of each study that is set aside
};

QString inRegister(const QString& subject) {
  return subject.size() == kCourseUnitCode ? subject : "TN" + subject;
}

/// Those whose majors don't have this subject of the graduation exam. One that no major has is for everybody.
Remarks ofOtherMajors(const QString& subject, const QStringList& students) {
  const QStringList majors = sql::codesIn(
      db().query("select distinct left(manganh, 5) from udeNganhdiem where MaDiem = ?", {subject}));
  Remarks others;
  for (const QString& student : students)
    if (!majors.isEmpty() && !majors.contains(student.left(kMajorCode), Qt::CaseInsensitive))
      others.insert(student, "ngành không có môn thi này");
  return others;
}

QString nameOf(const QString& subject) {
  const QString known = GetHocPhanInfo(subject).name;
  return known.isEmpty() ? "môn này" : known;
}

/// Of the exam that he sits now. Zeros also stand for one from which somebody was barred.
bool hasMark(const grades::StudentMarks& student, const QString& subject) {
  using grades::MarkKind;
  if (subject.size() != kCourseUnitCode) return grades::GetDiemThiTN(student, subject).number() > 0;
  const bool isNew = grades::studiesAgain(student, subject);
  return std::ranges::any_of(
      std::array{MarkKind::FirstSitting, MarkKind::SecondSitting, MarkKind::ThirdSitting},
      [&](MarkKind sitting) { return grades::GetDiemMon(student, subject, sitting, isNew).number() > 0; });
}

}  // namespace

Admission::Admission(qint64 exam, const QString& subject, const QStringList& students, QString column)
    : exam_(exam), subject_(subject), name_(nameOf(subject)), students_(students) {
  const Exam here = findExam(exam).value_or(Exam());
  if (column.isEmpty()) column = here.column;
  kind_ = column.isEmpty() ? here.kind : Kind::CourseUnit;
  if (kind_ != Kind::RoomsOnly) askOtherExams(exam, column);
  const bool isToCome = here.date.isValid() && here.date >= sys::today();
  const bool isOpenRound = column.isEmpty() && !here.date.isValid() && !here.held;
  if (subject.size() == kCourseUnitCode && (isRetake(column) || isToCome || isOpenRound)) {
    const Remarks needless = needNoRetake(subject, students, isRetake(column));
    const QHash<QString, Seat> seats = seatsIn(exam, subject, needless.keys());
    for (const auto& [student, why] : needless.asKeyValueRange())
      if (const Seat seat = seats.value(student); !seat.isMarked || seat.ofEarlierStudy)
        leaveOut(student, "Không phải thi lại vì " + why + ' ' + name_);
  }
  if (kind_ == Kind::Graduation && isToCome)
    for (const QString& student : graduatesAmong(students))
      leaveOut(student, "Không phải thi vì đã tốt nghiệp");
  askRegister(column);
  for (const auto& [student, why] : notMeantFor(Purpose::Results, students).asKeyValueRange())
    leaveOut(student, "Không dự thi vì " + why);
  const Remarks others =
      kind_ == Kind::Graduation ? ofOtherMajors(subject, students) : notTaking(subject, students);
  for (const auto& [student, why] : others.asKeyValueRange()) {
    leftOut_.insert(student, "Không dự thi vì " + why);
    remarks_.remove(student);
  }
  if (!column.isEmpty() || subject.size() != kCourseUnitCode) return;
  // Marks in this unit would be on no sheet of a class that has the other.
  for (const auto& [student, code] : lackingInPlan(subject, students).asKeyValueRange())
    if (!code.isEmpty() && admits(student))
      leaveOut(student, "Không dự thi vì kế hoạch của lớp có " + name_ + " với mã " + code);
}

void Admission::askOtherExams(qint64 exam, const QString& column) {
  // Passes over whoever has a seat here, unless he studies the unit again: it may be of the study before.
  const StudentRows seats(
      students_,
      "select c.mahs, e.ten, e.ma, e.ngaythi, c.SoDiem from udeKhoaThiCT c inner join udeKhoaThi e on e.ID = "
      "c.maKT where c.mahp = ? and c.maKT <> ? and c.phong <> '' and isnull(e.tcThi, 0) = 0 "
      "and (e.ngaythi is null or e.ngaythi >= ?) "
      "and (e.mahp is not null or e.TotNghiep is not null or e.thiTuyen = 1) and not exists "
      "(select 1 from udeKhoaThiCT o where o.maKT = ? and o.mahp = c.mahp and o.mahs = c.mahs and (o.SoDiem "
      "is null or not exists (select 1 from udeMienThi r where r.mahp = c.mahp and r.mahs = c.mahs and "
      "r.Loai = 3))) and c.mahs %1",
      {subject_, exam, sys::today(), exam});
  QStringList seated;
  for (const sql::Row row : seats) seated += row.text("mahs").trimmed();
  const MarksSoFar marks(kind_, subject_, seated);
  const QHash<QString, Seat> here = seatsIn(exam, subject_, seated);
  for (const sql::Row row : seats) {
    const QString student = row.text("mahs").trimmed(), other = row.text("ma").trimmed();
    if (here.contains(student) && !here[student].ofEarlierStudy) continue;
    const bool isAhead = row.date("ngaythi") > sys::today();
    if (!isAhead && marks.count(student, other) > row.integer("SoDiem")) continue;
    const auto sitting = [&](const QString& one) {
      return one.isEmpty() ? marks.sitting(student) : sittingOf(one);
    };
    if (other == column || ((column.isEmpty() || other.isEmpty()) && sitting(other) == sitting(column)))
      leaveOut(student, "Đã có chỗ trong kỳ thi khác chưa tổ chức, " + row.text("ten"));
  }
}

void Admission::askRegister(const QString& column) {
  const QString unit = inRegister(subject_);
  const grades::StudyRegister entries(students_);
  QSet<QString> banned = grades::bannedFrom(unit, students_, entries);
  QStringList deferred;
  for (const QString& student : students_) {
    const Process state = entries.entry(student, unit).state;
    // He sits the retake as his second, and doesn't come back into the first exam.
    if (state == Process::Banned && sittingOf(column) == grades::Lan::First) banned += student;
    if (state == Process::Exempt) leftOut_.insert(student, "Được miễn " + name_);
    if (state == Process::Deferred && !isRetake(column) && kind_ != Kind::RoomsOnly) deferred += student;
  }
  const MarksSoFar marks(kind_, subject_, deferred);
  for (const QString& student : std::as_const(deferred))
    if (marks.sitting(student) == grades::Lan::First)
      remarks_.insert(student, "Vẫn có trong danh sách dù hoãn thi " + name_);
  for (const QString& student : std::as_const(banned))
    leaveOut(student, "Không dự thi vì bị cấm thi " + name_);
}

Remarks Admission::remarks() const {
  Remarks all = remarks_;
  QStringList coming = students_;
  coming.removeIf(
      [&](const QString& student) { return leftOut_.contains(student) || all.contains(student); });
  if (kind_ == Kind::Graduation)
    for (const QString& student : transcripts::notAdmitted(coming))
      all.insert(student, "Vẫn có trong danh sách dù không đủ điều kiện dự thi tốt nghiệp");
  if (subject_.size() != kCourseUnitCode || coming.isEmpty()) return all;
  for (const QString& student : notEligible(subject_, coming))
    all.insert(student, "Vẫn có trong danh sách dù không đủ điều kiện dự thi " + name_);
  const QStringList passed = passedAhead(subject_, coming);
  const QHash<QString, Seat> seats = seatsIn(exam_, subject_, passed);
  for (const QString& student : passed)
    if (!seats.value(student).isMarked) all.insert(student, "Vẫn có trong danh sách dù đã đạt " + name_);
  return all;
}

void Admission::leaveOut(const QString& student, const QString& reason) {
  leftOut_.insert(student, reason);
  remarks_.insert(student, reason);
}

Remarks withoutSitters(Remarks absent, const QString& subject) {
  const QStringList students = absent.keys();
  const grades::StudyRegister entries(students);
  for (const grades::StudentMarks& student : grades::loadMarks(students, {.units = {subject, "TN"}}))
    if (hasMark(student, subject) && grades::retakesOf(student.code, inRegister(subject), entries).isEmpty())
      absent.remove(student.code);
  return absent;
}

int sittingOf(const QString& column) {
  const Category* category = findCategory(column);
  return category ? int(std::ceil(category->weight)) : 0;
}

QHash<QString, int> marksSoFar(Kind kind, const QString& subject, const QStringList& students,
                               const QString& column) {
  const MarksSoFar marks(kind, subject, students);
  QHash<QString, int> counts;
  for (const QString& student : students) counts.insert(student, marks.count(student, column));
  return counts;
}

QHash<QString, Seat> seatsIn(qint64 exam, const QString& subject, const QStringList& students) {
  const StudentRows rows(students,
                         "select mahs, SoDiem from udeKhoaThiCT where maKT = ? and mahp = ? and phong <> '' "
                         "and mahs %1",
                         {exam, subject});
  QStringList seated;
  for (const sql::Row row : rows) seated += row.text(0).trimmed();
  if (seated.isEmpty()) return {};
  const Exam here = findExam(exam).value_or(Exam());
  const MarksSoFar marks(here.kind, subject, seated);
  QHash<QString, Seat> seats;
  for (const sql::Row row : rows) {
    const QString student = row.text(0).trimmed();
    const int before = marks.countBefore(student, here.column);
    const int then = row.isNull(1) ? before : row.integer(1);
    const int behind = std::max(then - before, 0);
    seats.insert(student, {.marksBehind = behind,
                           .sitting = marks.sitting(student, behind),
                           .isMarked = marks.count(student, here.column) > then,
                           .ofEarlierStudy = before > std::max(then, 0)});
  }
  return seats;
}

}  // namespace exams
