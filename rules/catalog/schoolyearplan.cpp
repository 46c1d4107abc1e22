#include "rules/catalog/schoolyearplan.h"

#include <QHash>

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/visibility.h"

namespace catalog {

QHash<QString, SetExam> firstExams(const QString& node) {
  QHash<QString, SetExam> exams;
  for (const sql::Row row :
       db().query("select Lop, mahp, ngaythi, ThoiGianThi from udeKhoaThi where mahp is not null and "
                  "ngaythi is not null and Lop like ? order by ngaythi desc, ID desc",
                  {'%' + node + '%'}))
    for (const QString& classCode : row.text("Lop").split(',', Qt::SkipEmptyParts)) {
      SetExam& exam = exams[classCode.trimmed() + row.text("mahp")];
      exam.date = row.date("ngaythi");
      exam.time = row.text("ThoiGianThi");
      if (!exam.last.isValid()) exam.last = exam.date;
    }
  return exams;
}

QList<PlannedUnit> schoolYearPlan(const QString& node, const QString& year) {
  const QHash<QString, SetExam> exams = firstExams(node);
  const QString sql =
      "select w.ID, w.idcode, w.Malop, w.mahp, w.MaGV, w.NgayBD, w.NgayKt, w.ngaythi, w.tgThi, w.Ghichu, "
      "u.TenHP, u.VietTat, u.heso, u.sogio, u.lythuyet, u.thuchanh, u.tietkiemtra, "
      "(select min(b.stt) from udeHocBong b where b.Malop = w.Malop and b.mahp = w.mahp) as place "
      "from udeTKB w inner join udeHocPhan u on u.mahp = w.mahp inner join udeLop l on l.Malop = w.Malop "
      "where w.Tuan is null and len(w.Malop) = 10 "
      "and exists (select 1 from udeHocBong b where b.Malop = w.Malop and b.mahp = w.mahp) and ";
  Condition where = underCode("w.Malop", node) && visibleCodes("w.Malop");
  if (!year.isEmpty()) where = where && Condition{"w.idcode like ?", {year + "___"}};
  QList<PlannedUnit> units;
  for (const sql::Row row :
       db().query(sql + where.sql + " order by w.idcode, w.Malop, place, w.ID", where.values)) {
    PlannedUnit unit{.id = row["ID"].integer(),
                     .plan = row.text("idcode"),
                     .classCode = row.text("Malop"),
                     .unit = row.text("mahp"),
                     .name = row.text("TenHP"),
                     .shortName = row.text("VietTat"),
                     .credits = row.number("heso"),
                     .hours = row.number("sogio"),
                     .theory = row.number("lythuyet"),
                     .practice = row.number("thuchanh"),
                     .tests = row.number("tietkiemtra"),
                     .teacher = row.text("MaGV"),
                     .begins = row.date("NgayBD"),
                     .ends = row.date("NgayKt"),
                     .examDate = row.date("ngaythi"),
                     .examTime = row.text("tgThi"),
                     .note = row.text("Ghichu")};
    if (const auto exam = exams.constFind(unit.classCode + unit.unit); exam != exams.cend()) {
      unit.examDate = exam->date;
      unit.examTime = exam->time;
      unit.examIsSet = true;
    }
    units.append(unit);
  }
  return units;
}

QHash<QString, PlanDates> planDates() {
  QHash<QString, PlanDates> dates;
  for (const sql::Row row :
       db().query("select idcode, NgayBD, NgayKt from udeKehoach where isnull(MaHocPhan, '') = ''"))
    dates.insert(row.text("idcode"), {row.date("NgayBD"), row.date("NgayKt")});
  return dates;
}

}  // namespace catalog
