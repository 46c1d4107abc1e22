#include "rules/timetable/lessons.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/timetable/weeks.h"
#include "sql/optionalvalue.h"

namespace timetable {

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
  QList<Lesson> lessons;
  for (const sql::Row row :
       db().query("select l.ID, l.TkbID, w.idcode, w.Tuan, l.Thu, l.Tiet1, l.Tiet2, l.Ca, l.NgayHoc, "
                  "w.Malop, w.mahp, "
                  "l.MaGV, w.MaGV as weeklyTeacher, l.Sophong, w.soluong, l.IsLichThi, l.DiemDanh, l.DonGia, "
                  "l.Ghichu "
                  "from udeTKBCT l inner join udeTKB w on w.ID = l.TkbID where " +
                      where.sql +
                      " order by case when l.NgayHoc is null then 1 else 0 end, l.NgayHoc, l.Tiet1, l.ID",
                  where.values)) {
    const QString own = row.text("MaGV").trimmed();
    lessons.append({.id = row["ID"].integer(),
                    .weeklyRow = row["TkbID"].integer(),
                    .term = row.text("idcode").trimmed(),
                    .week = row.integer("Tuan"),
                    .weekday = row.integer("Thu"),
                    .first = row.integer("Tiet1"),
                    .last = row.integer("Tiet2"),
                    .part = row.isNull("Ca") ? partOfDay(row.integer("Tiet1"), perPart) : row.integer("Ca"),
                    .date = row.date("NgayHoc"),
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
  return lessons;
}

void dateLessons() {
  QHash<QString, QHash<int, Week>> weeks;  // by term and number
  QList<sql::Params> dated;
  for (const sql::Row row : db().query(
           "select l.ID, l.Thu, w.idcode, w.Tuan from udeTKBCT l inner join udeTKB w on w.ID = l.TkbID "
           "where l.NgayHoc is null and w.Tuan > 0 and l.Thu between ? and ?",
           {kMonday, kSunday})) {
    const QString term = row.text("idcode").left(kYearAndTerm);
    if (!weeks.contains(term)) {
      QHash<int, Week>& ofTerm = weeks[term];
      for (const Week& week : weeksOf(term.endsWith('0') ? term : term + "11"))
        ofTerm.insert(week.number, week);
    }
    if (const Week week = weeks[term].value(row.integer("Tuan")); week.number > 0)
      dated.append({week.day(row.integer("Thu")), row["ID"]});
  }
  db().execMany("update udeTKBCT set NgayHoc = ? where ID = ? and NgayHoc is null", dated);
}

}  // namespace timetable
