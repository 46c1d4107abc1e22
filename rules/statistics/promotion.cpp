#include "rules/statistics/promotion.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/statistics/search.h"
#include "rules/transcripts/figures.h"

namespace statistics {

Table ThongKeLenLop(const Intake& intake) {
  if (intake.mode == 0) throw Refusal("Chọn hệ đào tạo");
  const QList<CountedClass> classes = runningClasses(intake);
  if (classes.isEmpty()) throw Refusal("Không có giá trị thống kê");
  const Condition students = intake.of("mahs");
  QHash<QString, Counts> counts;
  for (const sql::Row row : db().query("select left(mahs, 10), luu, lydoluu, count(*) from udeHoSoSV where " +
                                           students.sql + " group by left(mahs, 10), luu, lydoluu",
                                       students.values)) {
    const int records = row.integer(3);
    add(counts[row.text(0).toUpper()],
        {{"Sl", records}, {"Slht", row.flag(1) ? 0 : records}, {row.text(2).trimmed().toUpper(), records}});
  }

  Table table{intake.caption().mid(3),
              {textColumn("Khoa", "Khóa", 50), serialColumn("~stt"), textColumn("Lop", "Lớp", 170),
               countColumn("Sl", "Số lượng"), countColumn("Slht", "Học tiếp")}};
  for (const Category& reason : categories("LD"))
    table.columns += countColumn(reason.code.toUpper(), reason.name, {}, 85);
  table.columns += textColumn("GH", "Ghi chú", 100);
  const Counts total = addByCohort(table, classes, QColor(192, 192, 255), false, [&](const QString& code) {
    return counts.value(code, {{"Sl", 0}, {"Slht", 0}});
  });
  table.addTotal("Lop", total, QColor(170, 170, 192));
  return table;
}

Standing standingOf(const QString& result, const grades::GradeOptions& options) {
  using enum transcripts::Outcome;
  switch (transcripts::outcomeOf(result, options)) {
    case Continues:
    case Admitted:
    case Passed:
      return Standing::GoesOn;
    case Dismissed:
      return Standing::Leaves;
    case None:
      return result.startsWith("Tiếp tục") ? Standing::GoesOn
             : result.startsWith("Ngừng")  ? Standing::Repeats
                                           : Standing::Unknown;
    default:
      return Standing::Repeats;
  }
}

namespace {

/// What was saved last of a student's school years.
struct Decision {
  int year = 0;
  QString result;
};

/// By student.
QHash<QString, Decision> latestDecisions(const Condition& students) {
  QHash<QString, Decision> decisions;
  for (const sql::Row row : db().query("select mahs, HocKy, ketqua from udeKetQua where left(Loai, 2) = 'NH' "
                                       "and ketqua <> '' and " +
                                           students.sql + " order by HocKy, ID",
                                       students.values))
    decisions.insert(lookupKey(row.text(0)), {row.integer(1), row.text(2).trimmed()});
  return decisions;
}

}  // namespace

Table promotionList(const QString& major, Standing standing) {
  Table table{standing == Standing::GoesOn ? "Học tiếp" : "Lưu ban",
              {serialColumn("~stt"), textColumn("mahs", "Mã HS", 150), textColumn("hoten", "Họ và Tên", 180),
               textColumn("ngaysinh", "Ngày sinh", 90), textColumn("NoiSinh", "Nơi sinh", 220),
               textColumn("NamHoc", "Năm học", 90)}};
  if (major.isEmpty()) return table;
  const Condition theirs = codesUnder("mahs", major);
  const QHash<QString, Decision> decisions = latestDecisions(theirs);
  const sql::Recordset records = findRecords(Persons::Students, theirs && Condition{"isnull(luu, 0) = 0"},
                                             {{"Hoten"}, {"ngaySinh"}, {"NoiSinh"}});
  const grades::GradeOptions options = grades::loadGradeOptions();
  QHash<QString, QList<TableRow>> students;
  for (const sql::Row student : records) {
    const Decision decision = decisions.value(lookupKey(student.text(0)));
    if (standingOf(decision.result, options) != standing) continue;
    QList<TableRow>& ofClass = students[student.text(0).left(kClassCode).toUpper()];
    ofClass.append({.level = 16,
                    .texts = {{"~stt", QString::number(ofClass.size() + 1)},
                              {"mahs", student.text(0)},
                              {"hoten", student.text(1)},
                              {"ngaysinh", student.text(2)},
                              {"NoiSinh", GetTenDiaPhuong(student.text(3))},
                              {"NamHoc", QString("Năm thứ %1").arg(decision.year)}}});
  }
  for (const CountedClass& one :
       classesWhere(Condition{"isnull(ketthuc, 0) = 0"} && codesUnder("malop", major))) {
    table.rows.append({.texts = {{"mahs", one.name}}, .tint = tint::kGrey, .bold = true});
    table.rows += students.value(one.code);
  }
  return table;
}

}  // namespace statistics
