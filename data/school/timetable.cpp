#include <QSet>

#include "data/school/sample.h"
#include "data/school/terms.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planweeks.h"
#include "system/clock.h"

namespace school {
namespace {

constexpr int kPeriods = 3;                 ///< of one lesson; two fill a morning or an afternoon
constexpr int kDays = 6, kLessonsADay = 4;  ///< Monday to Saturday, until the evening
constexpr int kSlots = kDays * kLessonsADay;
constexpr int kPrice = 85000;
constexpr int kTermsBehind = 9;  ///< of the oldest cohort

struct Room {
  int id = 0;
  QString name;
};

/// A plan row on its way into the timetable.
struct Course {
  qint64 id = 0;
  QString classCode, unit, teacher;
  int students = 0, periods = 0;
};

struct Lesson {
  const Course* course = nullptr;
  int week = 0, slot = 0, periods = 0;
  const Room* room = nullptr;
  bool isExam = false;

  int day() const { return slot % kDays; }
  int first() const { return slot / kDays * kPeriods + 1; }
};

/// The timetable of one term. Every course keeps its weekdays and its room; no class, teacher or room is in
/// two places at once, and what finds no place in a very large school stays without lessons.
class Timetable {
 public:
  Timetable(Sample& sample, Term term, const std::vector<Room>& rooms)
      : sample_(sample), term_(term), rooms_(rooms) {
    for (const sql::Row row :
         sample.db.query("select w.ID, w.Malop, w.mahp, w.MaGV, w.soluong, u.sogio from udeTKB w "
                         "inner join udeHocPhan u on u.mahp = w.mahp where w.idcode = ? order by w.ID",
                         {term.plan()}))
      courses_.push_back(
          {row[0].integer(), row.text(1), row.text(2), row.text(3), row.integer(4), row.integer(5)});
    for (size_t i = 0; i < courses_.size(); ++i) place(courses_[i], int(i));
  }

  /// Sends one lesson into the room of another, as near to today as can be.
  void addClash() {
    std::vector<Lesson*> nearest;
    for (Lesson& lesson : lessons_) nearest.push_back(&lesson);
    std::ranges::stable_sort(nearest, {}, [&](Lesson* l) { return qAbs(today_.daysTo(dateOf(*l))); });
    QHash<std::pair<int, int>, const Room*> taken;
    for (Lesson* lesson : nearest) {
      const Room*& room = taken[{lesson->week, lesson->slot}];
      if (room) {
        lesson->room = room;
        return;
      }
      room = lesson->room;
    }
  }

  void store() const {
    const QString code = term_.plan().left(kYearAndTerm);
    const bool done = term_ != Term::running();
    Bulk weekly(sample_.db, "udeTKB", "idcode, Tuan, Malop, mahp, MaGV, soluong, hoanthanh, NgayBD, NgayKt");
    QSet<std::pair<const Course*, int>> known;
    for (const Lesson& lesson : lessons_) {
      const Course& course = *lesson.course;
      if (known.contains({&course, lesson.week})) continue;
      known.insert({&course, lesson.week});
      const QDate monday = monday_.addDays(7 * (lesson.week - 1));
      weekly.add({code, lesson.week, course.classCode, course.unit, course.teacher, course.students, done,
                  monday, monday.addDays(6)});
    }
    weekly.finish();

    QHash<std::pair<QString, int>, qint64> ids;
    for (const sql::Row row :
         sample_.db.query("select ID, Malop + mahp, Tuan from udeTKB where idcode = ?", {code}))
      ids.insert({row.text(1), row.integer(2)}, row[0].integer());
    Bulk lessons(sample_.db, "udeTKBCT",
                 "TkbID, Thu, Tiet1, Tiet2, Ca, Sophong, NgayHoc, MaGV, DonGia, IsLichThi, DiemDanh");
    for (const Lesson& lesson : lessons_)
      lessons.add({ids.value({lesson.course->classCode + lesson.course->unit, lesson.week}), lesson.day() + 2,
                   lesson.first(), lesson.first() + lesson.periods - 1,
                   lesson.first() <= 2 * kPeriods ? 1 : 2, lesson.room->name, dateOf(lesson),
                   lesson.course->teacher, done ? sql::Value(kPrice) : sql::Value(), lesson.isExam,
                   dateOf(lesson) < today_});
    lessons.finish();
    sample_.db.execMany("update udeTKB set Phonghoc = ? where ID = ?", roomOfCourse_);
  }

  /// What the teachers entered in their own plans for this week and the next.
  void storeTeachersWeeks() const {
    const QDate monday = GetThuNgay(today_);
    Bulk planned(sample_.db, "udeKeHoach_TKB", "idcode, MaGV, mahp, Malop, ngay, tiet, idPhong");
    for (const Lesson& lesson : lessons_)
      if (const QDate date = dateOf(lesson); date >= monday && date < monday.addDays(14))
        for (int period = lesson.first(); period < lesson.first() + lesson.periods; ++period)
          planned.add({term_.plan(), lesson.course->teacher, lesson.course->unit, lesson.course->classCode,
                       date, period, lesson.room->id});
    planned.finish();
  }

 private:
  QDate dateOf(const Lesson& lesson) const { return monday_.addDays(7 * (lesson.week - 1) + lesson.day()); }

  void place(const Course& course, int number) {
    const int weeks = int(monday_.daysTo(ends_) + 6) / 7;
    const int lessons = (course.periods + kPeriods - 1) / kPeriods;
    // The first and the last week may be short.
    const int aWeek = (lessons + weeks - 3) / (weeks - 2);
    const int from = sample_.number(kSlots);
    for (size_t i = 0; lessons > 0 && i < rooms_.size(); ++i) {
      const Room& room = rooms_[(number / 4 + i) % rooms_.size()];
      const quint32 busy = busy_[course.classCode] | busy_[course.teacher] | busy_[room.name];
      std::vector<int> times;
      for (int step = 0; step < kSlots && int(times.size()) < aWeek; ++step)
        if (const int slot = (from + 5 * step) % kSlots; !(busy >> slot & 1)) times.push_back(slot);
      if (int(times.size()) < aWeek) continue;

      std::ranges::sort(times, {}, [](int slot) { return std::pair(slot % kDays, slot); });
      for (const int slot : times)
        for (const QString& who : {course.classCode, course.teacher, room.name}) busy_[who] |= 1 << slot;
      roomOfCourse_.append({QString::number(room.id), course.id});
      // Short courses lie early, in the middle or late, so that every week has lessons.
      const int spare = weeks - (lessons + aWeek - 1) / aWeek;
      int left = course.periods;
      for (int week = 1 + number % 3 * spare / 2; week <= weeks; ++week)
        for (const int slot : times) {
          const Lesson lesson{&course, week, slot, std::min(left, kPeriods), &room, left <= kPeriods};
          if (left == 0 || dateOf(lesson) < begins_ || dateOf(lesson) > ends_) continue;
          lessons_.push_back(lesson);
          left -= lesson.periods;
        }
      return;
    }
  }

  Sample& sample_;
  const Term term_;
  const std::vector<Room>& rooms_;
  const QDate today_ = sys::today(), begins_ = term_.begins(), ends_ = term_.ends();  // the clock is slow
  const QDate monday_ = GetThuNgay(begins_);
  std::vector<Course> courses_;
  std::vector<Lesson> lessons_;
  QHash<QString, quint32> busy_;  ///< a bit for each slot of the week, by class, teacher and room
  QList<sql::Params> roomOfCourse_;
};

}  // namespace

void addTimetable(Sample& sample) {
  for (const plans::PlanHead& plan : plans::planHeads()) plans::TaoTuanKeHoach(plan.code);
  for (const int year : {schoolYear(), schoolYear() + 1}) TaoTuanNamHoc(year);

  std::vector<Room> rooms;
  for (const sql::Row row : sample.db.query("select ID, maPhong from udePhongHoc order by stt"))
    rooms.push_back({row.integer(0), row.text(1)});
  Term term = Term::running();
  for (int left = sample.isFull() ? kTermsBehind : 1; left > 0; --left)
    Timetable(sample, term = term.before(), rooms).store();
  Timetable running(sample, Term::running(), rooms);
  running.addClash();
  running.store();
  running.storeTeachersWeeks();
}

}  // namespace school
