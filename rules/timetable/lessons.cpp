#include "rules/timetable/lessons.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "sql/optionalvalue.h"

namespace timetable {
namespace {

/// Tells the days of lessons that have only a weekday and the number of a week. It counts in the plan of
/// their class; one without a plan in that term goes by the first.
class NumberedWeeks {
 public:
  QDate dayOf(const sql::Row& lesson) {
    const int weekday = lesson.integer("Thu"), number = lesson.integer("Tuan");
    if (number < 1 || weekday < kMonday || weekday > kSunday) return {};
    const QString term = lesson.text("idcode").left(kYearAndTerm), own = lesson.text("classPlan").trimmed();
    const QString plan = !own.isEmpty() ? own : term.endsWith('0') ? term : term + "11";
    if (!weeks_.contains(plan)) weeks_[plan] = weeksOf(plan);
    const auto week = std::ranges::find(weeks_[plan], number, &Week::number);
    return week == weeks_[plan].end() ? QDate() : week->day(weekday);
  }

 private:
  QHash<QString, QList<Week>> weeks_;  ///< by plan
};

}  // namespace

int periodsPerPart() {
  const int periods = GetConfig("Sotiet1Buoi").toInt();
  return periods > 0 ? periods : 6;
}

int partOfDay(int period, int periodsPerPart) {
  return period < 1 ? 0 : std::min<int>((period - 1) / periodsPerPart + 1, Evening);
}

Condition SqlNgayHocTuan(QDate from, QDate to) {
  return {"(l.NgayHoc >= ? and l.NgayHoc < ?)", {from, to.addDays(1)}};
}

QList<Lesson> lessonsOf(const Condition& where) {
  const int perPart = periodsPerPart();
  NumberedWeeks weeks;
  QList<Lesson> lessons;
  for (const sql::Row row :
       db().query("select l.ID, l.TkbID, w.idcode, w.Tuan, l.Thu, l.Tiet1, l.Tiet2, l.Ca, l.NgayHoc, "
                  "w.Malop, w.mahp, "
                  "l.MaGV, w.MaGV as weeklyTeacher, l.Sophong, w.soluong, l.IsLichThi, l.DiemDanh, l.DonGia, "
                  "l.Ghichu, case when l.NgayHoc is null then (select min(p.idcode) from udeTKB p "
                  "where p.Malop = w.Malop and p.Tuan is null and left(p.idcode, 5) = left(w.idcode, 5)) "
                  "end as classPlan "
                  "from udeTKBCT l inner join udeTKB w on w.ID = l.TkbID where " +
                      where.sql + " order by l.ID",
                  where.values)) {
    const QString own = row.text("MaGV").trimmed();
    const QDate date = row.isNull("NgayHoc") ? weeks.dayOf(row) : row.date("NgayHoc");
    lessons.append({.id = row["ID"].integer(),
                    .weeklyRow = row["TkbID"].integer(),
                    .term = row.text("idcode").trimmed(),
                    .week = row.integer("Tuan"),
                    .weekday = date.isValid() ? date.dayOfWeek() - 1 + kMonday : row.integer("Thu"),
                    .first = row.integer("Tiet1"),
                    .last = row.integer("Tiet2"),
                    .part = row.isNull("Ca") ? partOfDay(row.integer("Tiet1"), perPart) : row.integer("Ca"),
                    .date = date,
                    .classCode = row.text("Malop"),
                    .unit = row.text("mahp").trimmed(),
                    .teacher = own.size() == kStaffCode ? own : row.text("weeklyTeacher").trimmed(),
                    .room = row.text("Sophong").trimmed(),
                    .students = row.integer("soluong"),
                    .isExam = row.flag("IsLichThi"),
                    .rollCalled = row.flag("DiemDanh"),
                    .price = sql::numberIn(row["DonGia"]),
                    .note = row.text("Ghichu")});
  }
  std::ranges::stable_sort(lessons, {}, [](const Lesson& lesson) {
    return std::tuple(!lesson.date.isValid(), lesson.date, lesson.first);
  });
  return lessons;
}

QList<Lesson> lessonsIn(const Week& week, const Condition& where) {
  const Condition undated{"l.NgayHoc is null"};
  QList<Lesson> lessons = lessonsOf(where && anyOf({SqlNgayHocTuan(week.monday, week.sunday()), undated}));
  lessons.removeIf([&](const Lesson& lesson) {
    return lesson.date.isValid() ? !week.holds(lesson.date) : lesson.week != week.number;
  });
  return lessons;
}

void dateLessons() {
  QList<sql::Params> dated;
  for (const Lesson& lesson : lessonsOf({"l.NgayHoc is null and w.Tuan > 0"}))
    if (lesson.date.isValid()) dated.append({lesson.date, lesson.id});
  db().execMany("update udeTKBCT set NgayHoc = ? where ID = ? and NgayHoc is null", dated);
}

}  // namespace timetable
