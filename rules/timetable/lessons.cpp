#include "rules/timetable/lessons.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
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

}  // namespace timetable
