#include "rules/statistics/promotion.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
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

/// The codes that somebody had before, by the day on which he gave each up; of one day the first.
using FormerCodes = QMap<QDate, QString>;

/// By student; only of those who have been in another cohort's class.
QHash<QString, FormerCodes> formerCodes(const QString& major) {
  QHash<QString, FormerCodes> codes;
  if (!db().tableExists("udeMaCu")) return codes;
  const Condition theirs = codesUnder("s.mahs", major);
  for (const sql::Row row :
       db().query("select s.mahs, r.Ma, r.Ngay from udeMaCu r join udeHoSoSV s on s.ID = "
                  "r.IDHoSo where len(r.Ma) = 12 and r.Ma like '1%' and " +
                      theirs.sql + " order by r.ID desc",
                  theirs.values))
    codes[lookupKey(row.text(0))].insert(row.date(2), lookupKey(row.text(1)));
  codes.removeIf([](const auto& one) {
    return std::ranges::all_of(*one,
                               [&](const QString& code) { return cohortOf(code) == cohortOf(one.key()); });
  });
  return codes;
}

/// Somebody's code when his year was decided. `decided` has the latest year of each class: whoever comes
/// after its end, or before it is decided, brings the decision along.
QString codeThen(QString code, const FormerCodes& former, int year, const QHash<QString, int>& decided) {
  for (auto left = former.cend(); left != former.cbegin();) {
    --left;
    if (decided.value(code.left(kClassCode)) >= year && left.key() < dayAfterTerm(2 * year, code)) break;
    code = *left;
  }
  return code;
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
  const QHash<QString, FormerCodes> former = formerCodes(major);
  QHash<QString, int> decided;
  for (const auto& [student, decision] : decisions.asKeyValueRange())
    if (const QString ofClass = student.left(kClassCode); !former.contains(student))
      decided[ofClass] = std::max(decided[ofClass], decision.year);
  const sql::Recordset records = findRecords(Persons::Students, theirs && Condition{"isnull(luu, 0) = 0"},
                                             {{"Hoten"}, {"ngaySinh"}, {"NoiSinh"}});
  const grades::GradeOptions options = grades::loadGradeOptions();
  QHash<QString, QList<TableRow>> students;
  for (const sql::Row student : records) {
    const QString code = lookupKey(student.text(0));
    const Decision decision = decisions.value(code);
    if (standingOf(decision.result, options) != standing) continue;
    const QString then = codeThen(code, former.value(code), decision.year, decided);
    QList<TableRow>& ofClass = students[student.text(0).left(kClassCode).toUpper()];
    ofClass.append({.level = 16,
                    .texts = {{"~stt", QString::number(ofClass.size() + 1)},
                              {"mahs", student.text(0)},
                              {"hoten", student.text(1)},
                              {"ngaysinh", student.text(2)},
                              {"NoiSinh", GetTenDiaPhuong(student.text(3))},
                              {"NamHoc", GetNamHocFromMaLop(then, 2 * decision.year - 1)}}});
  }
  for (const CountedClass& one :
       classesWhere(Condition{"isnull(ketthuc, 0) = 0"} && codesUnder("malop", major))) {
    table.rows.append({.texts = {{"mahs", one.name}}, .tint = tint::kGrey, .bold = true});
    table.rows += students.value(one.code);
  }
  return table;
}

}  // namespace statistics
