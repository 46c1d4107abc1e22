#include "rules/statistics/promotion.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/statistics/search.h"
#include "rules/transcripts/figures.h"
#include "sql/columntexts.h"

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

/// How the latest school year ended that has a result.
struct Ending {
  int year = 0;
  Standing standing = Standing::Unknown;
};

Ending endingOf(const grades::StudentMarks& student) {
  constexpr int kLongestCourse = 8;
  for (int year = kLongestCourse; year > 0; --year)
    if (const QString result = transcripts::toldOf(student, grades::Period::year(year)).result.trimmed();
        !result.isEmpty())
      return {year, standingOf(result, student.options())};
  return {};
}

}  // namespace

Promotion promotionOf(const QString& major) {
  const QList<TableColumn> columns{serialColumn("~stt"),
                                   textColumn("mahs", "Mã HS", 150),
                                   textColumn("hoten", "Họ và Tên", 180),
                                   textColumn("ngaysinh", "Ngày sinh", 90),
                                   textColumn("NoiSinh", "Nơi sinh", 220),
                                   textColumn("NamHoc", "Năm học", 90)};
  Promotion lists{{"Học tiếp", columns}, {"Lưu ban", columns}};
  if (major.isEmpty()) return lists;
  const sql::Recordset records =
      findRecords(Persons::Students, codesUnder("mahs", major) && Condition{"isnull(luu, 0) = 0"},
                  {{"Hoten"}, {"ngaySinh"}, {"NoiSinh"}});
  QHash<QString, Ending> endings;
  forEachOf(sql::codesIn(records), [&](const grades::StudentMarks& student) {
    endings.insert(lookupKey(student.code), endingOf(student));
  });
  const QList<CountedClass> classes =
      classesWhere(Condition{"isnull(ketthuc, 0) = 0"} && codesUnder("malop", major));
  for (const auto& [table, standing] :
       {std::pair(&lists.goingOn, Standing::GoesOn), {&lists.repeating, Standing::Repeats}}) {
    QHash<QString, QList<TableRow>> students;
    for (const sql::Row student : records) {
      const Ending ending = endings.value(lookupKey(student.text(0)));
      if (ending.standing != standing) continue;
      QList<TableRow>& ofClass = students[student.text(0).left(kClassCode).toUpper()];
      ofClass.append({.level = 16,
                      .texts = {{"~stt", QString::number(ofClass.size() + 1)},
                                {"mahs", student.text(0)},
                                {"hoten", student.text(1)},
                                {"ngaysinh", student.text(2)},
                                {"NoiSinh", GetTenDiaPhuong(student.text(3))},
                                {"NamHoc", QString("Năm thứ %1").arg(ending.year)}}});
    }
    for (const CountedClass& one : classes) {
      table->rows.append({.texts = {{"mahs", one.name}}, .tint = tint::kGrey, .bold = true});
      table->rows += students.value(one.code);
    }
  }
  return lists;
}

}  // namespace statistics
