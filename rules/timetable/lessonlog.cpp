#include "rules/timetable/lessonlog.h"

#include <cmath>

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/splitclasses.h"
#include "rules/timetable/lessons.h"

namespace timetable {
namespace {

/// The condition names `w`, which both the planned lessons and the weekly rows are called.
QHash<QString, LessonLog> logsOf(const Condition& where, bool byClass = false) {
  const auto keyOf = [&](const QString& classCode, const QString& unit) {
    return (byClass ? classCode.trimmed() : QString()) + unit.trimmed();
  };
  QHash<QString, LessonLog> logs;
  for (const sql::Row row :
       db().query("select * from udeHocPhanCT w where " + where.sql + " order by stt, ID", where.values)) {
    const double theory = row.number("SotietLT"), practice = row.number("SotietTH"),
                 tests = row.number("SotietKT");
    logs[keyOf(row.text("Malop"), row.text("mahp"))].append(
        {.TieuDe = row.text("TieuDe"),
         .NoiDung = row.text("NoiDung"),
         .NgayKeHoach = row.date("NgayHoc"),
         .LoaiBaiGiang = row.text("LoaiBaiGiang"),
         .Thietbi = row.text("Thietbi"),
         .MaGVKeHoach = row.text("MaGV"),
         .SotietLT = theory,
         .SotietTH = practice,
         .SotietKT = tests,
         .SoTiet = int(std::nearbyint(theory + practice + tests))});
  }
  QHash<QString, int> held;
  for (const Lesson& lesson : lessonsOf(withoutHalves(where))) {
    LessonLog& log = logs[keyOf(lesson.classCode, lesson.unit)];
    const int number = ++held[keyOf(lesson.classCode, lesson.unit)];
    if (log.size() < number) log.emplace_back();
    BaiGiangRec& entry = log[number - 1];
    entry.ViTri = number;
    entry.IDLich = lesson.id;
    entry.NgayHoc = lesson.date;
    entry.SoGio = lesson.periods();
    entry.Ca = lesson.part;
    entry.MaGV = lesson.teacher;
    entry.IsLichThi = lesson.isExam;
    entry.DiemDanh = lesson.rollCalled;
  }
  return logs;
}

}  // namespace

LessonLog LoadBaiGiang(const QString& unit, const QString& classCode) {
  return logsOf({"w.Malop = ? and w.mahp = ?", {classCode, unit}}).values().value(0);
}

QHash<QString, LessonLog> lessonLogsOf(const QString& classCode) {
  return logsOf({"w.Malop = ?", {classCode}});
}

QHash<QString, LessonLog> lessonLogsUnder(const QString& prefix) {
  return logsOf(underCode("w.Malop", prefix), true);
}

BaiGiangRec FindBaiGiangNgay(QDate day, const LessonLog& log) {
  const auto found = std::ranges::find(log, day, &BaiGiangRec::NgayHoc);
  return found == log.end() || !day.isValid() ? BaiGiangRec{} : *found;
}

}  // namespace timetable
