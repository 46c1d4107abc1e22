#include "rules/statistics/classifications.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/requireright.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/results/storedresults.h"
#include "rules/statistics/search.h"
#include "rules/transcripts/figures.h"
#include "rules/upgrade/recomputation.h"
#include "sql/columntexts.h"
#include "system/clock.h"

namespace statistics {
namespace {

using enum Stretch::Kind;

constexpr char kListed[] = "Sl", kPassed[] = "DATSL", kArchived[] = "LB";
constexpr QColor kCohortTotal(170, 170, 192), kGrandTotal(17, 170, 192), kMajorRow(0, 192, 192),
    kTotalOfMajors(192, 170, 16);

/// Whole cohorts, whose classes end when they graduate, but no class whose plan was over before the period.
/// Where none is chosen, they begin with the oldest that still has a running class, but with the first for
/// diplomas.
QList<CountedClass> countedClasses(const Stretch& stretch, const Intake& intake) {
  const int term = stretch.kind == Year ? 2 * stretch.number - 1 : stretch.number;
  const Condition isThere{
      "isnull((select max(p.lanhb) from udeHocBong p where p.malop = udeLop.malop and "
      "p.lanhb > 0), ?) >= ?",
      {term, term}};
  QList<CountedClass> classes = officialClasses(intake.of("malop") && ofTickedCohorts() && isThere);
  if (!intake.cohort.isEmpty()) return classes;
  const QList<CountedClass> running =
      stretch.kind == Graduation ? QList<CountedClass>() : runningClasses(intake);
  const QString first = running.isEmpty() ? QString() : running.first().cohort(),
                last = sys::today().toString("yy");
  classes.removeIf([&](const CountedClass& one) { return one.cohort() < first || one.cohort() > last; });
  return classes;
}

/// By the codes of their classes.
using ClassCounts = QHash<QString, Counts>;

grades::ResultKind resultKind(const Stretch& stretch) {
  return stretch.kind == Graduation ? grades::ResultKind::Course : grades::ResultKind(stretch.kind);
}

/// The labels' shares are taken of all students, those of diplomas of the graduates.
Table labelledTable(const Stretch& stretch, const Intake& intake) {
  const QString whole = stretch.kind == Graduation ? kPassed : kListed;
  Table table{withListChoice(stretch.caption() + intake.caption()),
              {textColumn("Khoa", "Khóa", 50), serialColumn("~stt"), textColumn("Lop", "Lớp", 210),
               countColumn(kListed, "Số lượng", {}, 55)}};
  table.namingColumns = 3;
  for (const Category& label : classificationLabels())
    table.columns += {countColumn(label.code + "SL", "(SL)" + label.name, tint::kGreen, 62),
                      shareColumn(label.code, "(%)" + label.name, label.code + "SL", whole, "0.0")};
  return table;
}

void addPassColumns(Table& table) {
  table.columns += {countColumn(kPassed, "(SL)ĐẠT", tint::kGrey, 62),
                    shareColumn("DATK1", "(%)ĐẠT", kPassed, kListed, "0.0", QColor(255, 192, 192)),
                    countColumn(kArchived, "HS Lưu", {}, 50)};
}

/// Takes rows of class, label, students and those of them who passed.
void addLabels(ClassCounts& classes, const sql::Recordset& rows) {
  const QList<Category> labels = classificationLabels();
  for (const sql::Row row : rows)
    if (const QString label = labelOf(labels, row.text(1)).code; !label.isEmpty())
      add(classes[row.text(0).toUpper()], {{label + "SL", row.integer(2)}, {kPassed, row.integer(3)}});
}

void addSavedResults(ClassCounts& classes, const Stretch& stretch, const Condition& students) {
  const Condition where =
      Condition{"m.Loai = ? and m.HocKy = ?", {grades::kindCode(resultKind(stretch)), stretch.number}} &&
      students;
  addLabels(classes, db().query("select left(m.mahs, 10), m.xeploai, count(distinct m.mahs), "
                                "count(distinct case when m.DiemTB >= 5 then m.mahs end) from udeKetQua m "
                                "join udeHoSoSV on udeHoSoSV.mahs = m.mahs where " +
                                    where.sql + " group by left(m.mahs, 10), m.xeploai",
                                where.values));
}

void addDiplomas(ClassCounts& classes) {
  addLabels(classes, db().query("select left(mahs, 10), xeploai, count(distinct mahs), count(distinct mahs) "
                                "from udeVanBang group by left(mahs, 10), xeploai"));
}

void addResults(ClassCounts& counts, const QList<CountedClass>& classes, const Stretch& stretch,
                const Condition& students) {
  if (stretch.kind == Graduation) return addDiplomas(counts);
  QSet<QString> counted;
  for (const CountedClass& one : classes) counted += one.code;
  QStringList codes = grades::studentsOf({}, students);
  codes.removeIf([&](const QString& code) { return !counted.contains(code.left(kClassCode).toUpper()); });
  const QList<Category> labels = classificationLabels();
  forEachOf(codes, [&](const grades::StudentMarks& student) {
    const transcripts::Told told = transcripts::toldOf(student, stretch.period());
    if (const QString label = labelOf(labels, told.rank).code; !label.isEmpty())
      add(counts[student.code.left(kClassCode).toUpper()],
          {{label + "SL", 1}, {kPassed, told.average >= grades::kPass}});
  });
}

/// The students who meet the condition, and all archived ones.
ClassCounts headCounts(const Condition& students, const Intake& intake) {
  ClassCounts classes;
  const auto take = [&](const char* column, const Condition& where) {
    const QHash<QString, int> counts = studentsByClass(where);
    for (const auto [code, count] : counts.asKeyValueRange()) classes[code].insert(column, count);
  };
  take(kListed, students);
  take(kArchived, Condition{"luu = 1"} && intake.of("mahs"));
  return classes;
}

Counts countsOf(const QString& classCode, const ClassCounts& classes) {
  Counts counts{{kPassed, 0}, {kArchived, 0}};
  add(counts, classes.value(classCode));
  return counts;
}

/// The students' final marks of each class's units by their labels; by class and unit.
QHash<QString, Counts> countFinalMarks(const QHash<QString, QStringList>& unitsOfClass,
                                       const Condition& students) {
  struct Major {
    QStringList students, units;
  };
  std::map<QString, Major> majors;
  for (const sql::Row row : db().query("select mahs from udeHoSoSV where " + students.sql, students.values))
    if (const QString code = row.text(0).trimmed().toUpper(); unitsOfClass.contains(code.left(kClassCode)))
      majors[code.left(kMajorCode)].students += code;
  for (const auto& [classCode, units] : unitsOfClass.asKeyValueRange())
    if (const auto major = majors.find(classCode.left(kMajorCode)); major != majors.end())
      major->second.units += units;

  const QList<Category> labels = classificationLabels();
  QHash<QString, Counts> counts;
  for (auto& [code, major] : majors) {
    major.units.removeDuplicates();
    for (const grades::StudentMarks& student : grades::loadMarks(major.students, {.units = major.units})) {
      const QString classCode = student.code.left(kClassCode).toUpper();
      for (const QString& unit : unitsOfClass.value(classCode)) {
        const std::optional<double> mark = grades::GetDiemMon(student, unit, grades::MarkKind::Final).value;
        const auto label =
            std::ranges::find_if(labels, [&](const Category& one) { return mark && *mark >= one.weight; });
        if (label != labels.end()) ++counts[classCode + unit][label->code + "SL"];
      }
    }
  }
  return counts;
}

Condition plannedIn(const Stretch& stretch) {
  if (stretch.kind == Term) return {"p.lanhb = ?", {stretch.number}};
  if (stretch.kind == Year) return {"p.lanhb in (?, ?)", {2 * stretch.number - 1, 2 * stretch.number}};
  return {};
}

}  // namespace

QString Stretch::caption() const {
  if (kind >= Course) return kind == Course ? "Toàn khóa học" : "Tốt nghiệp";
  return (kind == Term ? "Học kỳ " : "Năm thứ ") + QString::number(number);
}

grades::Period Stretch::period() const {
  if (kind >= Course) return grades::Period::all();
  return kind == Term ? grades::Period::term(number) : grades::Period::year(number);
}

QList<Stretch> stretches(int lastTerm) {
  QList<Stretch> all;
  for (int term = 1; term <= lastTerm; ++term) {
    all.append({Term, term});
    if (term % 2 == 0) all.append({Year, term / 2});
  }
  return all << Stretch{Course};
}

Table ThongKeTheoLop(const Stretch& stretch, const Intake& intake, bool reviewed) {
  QList<CountedClass> classes = countedClasses(stretch, intake);
  std::ranges::stable_sort(classes, {}, &CountedClass::cohort);
  const Condition students = BuildHoSoFilter() && intake.of("udeHoSoSV.mahs");
  ClassCounts counts = headCounts(students, intake);
  if (reviewed && stretch.kind != Graduation)
    addSavedResults(counts, stretch, students);
  else
    addResults(counts, classes, stretch, students);

  Table table = labelledTable(stretch, intake);
  addPassColumns(table);
  const Counts total = addByCohort(table, classes, kCohortTotal, true,
                                   [&](const QString& code) { return countsOf(code, counts); });
  if (intake.cohort.isEmpty()) table.addTotal("Lop", total, kGrandTotal);
  return table;
}

Table ThongKeTheoNganh(const Stretch& stretch, const Intake& intake) {
  const QList<CountedClass> classes = countedClasses(stretch, intake);
  // Whoever is recognised has graduated, whatever the archive calls it.
  QList<Condition> kinds{{"isnull(udeHoSoSV.luu, 0) = 0"},
                         {"exists (select 1 from udeVanBang d where d.mahs = udeHoSoSV.mahs and d.xeploai <> "
                          "'' and d.xeploai not like N'Không%')"}};
  if (const QStringList reasons = graduationReasons(); !reasons.isEmpty())
    kinds += oneOf("udeHoSoSV.lydoluu", reasons);
  const Condition students = BuildHoSoFilter() && anyOf(kinds) && intake.of("udeHoSoSV.mahs");
  ClassCounts counts = headCounts(students, intake);
  addResults(counts, classes, stretch, students);

  Table table = labelledTable(stretch, intake);
  table.columns.first().caption.clear();
  addPassColumns(table);
  int serial = 0;
  QString major;
  for (const CountedClass& one : classes) {
    if (std::exchange(major, one.major()) != major)
      table.rows.append({.texts = {{"Lop", GetTenNganh(major)}}, .tint = kMajorRow, .bold = true});
    table.rows.append({.level = 16,
                       .key = one.code,
                       .texts = {{"~stt", QString::number(++serial)}, {"Lop", one.name}},
                       .counts = countsOf(one.code, counts)});
  }
  table.addTotal("Lop", table.sumIntoHeadings(), kTotalOfMajors);
  return table;
}

Table ThongKeHocPhan(const Stretch& stretch, const Intake& intake, const QString& node) {
  const QList<CountedClass> classes = runningClasses(intake, codesUnder("udeLop.malop", node));
  const Condition students =
      BuildHoSoFilter() && intake.of("udeHoSoSV.mahs") && codesUnder("udeHoSoSV.mahs", node);
  const QHash<QString, int> sizes = studentsByClass(students);

  const Condition planned = plannedIn(stretch) && intake.of("p.malop") && codesUnder("p.malop", node);
  QHash<QString, QStringList> units;
  for (const sql::Row row :
       db().query("select p.malop, p.mahp from udeHocBong p join udeHocPhan u on u.mahp = p.mahp where " +
                      planned.sql + " order by p.lanhb, p.stt, p.ID",
                  planned.values))
    units[row.text(0).trimmed().toUpper()] += row.text(1).trimmed().toUpper();

  const QHash<QString, Counts> marks = countFinalMarks(units, students);

  Table table = labelledTable(stretch, intake);
  QString cohort;
  int serial = 0;
  for (const CountedClass& one : classes) {
    if (std::exchange(cohort, one.cohort()) != cohort) serial = 0;
    table.rows.append({.key = one.code,
                       .texts = {{"Khoa", serial == 0 ? "20" + cohort : ""},
                                 {"~stt", QString::number(serial + 1)},
                                 {"Lop", one.name}},
                       .tint = tint::kSalmon,
                       .bold = true});
    ++serial;
    int number = 0;
    for (const QString& unit : units.value(one.code))
      table.rows.append({.level = 16,
                         .texts = {{"~stt", QString::number(++number)}, {"Lop", GetHocPhanInfo(unit).name}},
                         .counts = marks.value(one.code + unit)});
  }
  // A class's row adds up marks, of which its number of students is no base.
  table.sumIntoHeadings();
  int size = 0;
  for (TableRow& row : table.rows)
    if (row.level == 0)
      size = sizes.value(row.key);
    else
      row.counts.insert(kListed, size);
  return table;
}

QList<TableColumn> standingColumns() {
  return {serialColumn("~stt"),
          textColumn("mahs", GetMaSVCaption(), 150),
          textColumn("Lop", "Lớp học", 150),
          textColumn("hoten", "Họ và Tên", 180),
          textColumn("ngaySinh", "Ngày sinh", 90),
          countColumn("diem", "Điểm", QColor(231, 240, 238), 60),
          textColumn("loaiHT", "Xếp loại", 110)};
}

Table standingList(const Stretch& stretch, const Intake& intake, const QString& node) {
  const sql::Recordset students =
      findRecords(Persons::Students,
                  BuildHoSoFilter() && intake.of("udeHoSoSV.mahs") && codesUnder("udeHoSoSV.mahs", node),
                  {{"masv"}, {"Hoten"}, {"ngaySinh"}});
  QHash<QString, transcripts::Told> results;
  forEachOf(sql::codesIn(students), [&](const grades::StudentMarks& student) {
    results.insert(student.code.toUpper(), transcripts::toldOf(student, stretch.period()));
  });

  Table table{withListChoice(stretch.caption() + intake.caption()), standingColumns()};
  QString classCode, className;
  int serial = 0;
  for (const sql::Row student : students) {
    const QString code = student.text(0).trimmed().toUpper();
    if (std::exchange(classCode, code.left(kClassCode)) != classCode) {
      className = GetLopHPInfo(classCode);
      table.columns[5].format = grades::GetDiemFormat(classCode);
      table.rows.append({.texts = {{"mahs", className}}, .tint = QColor(192, 192, 192), .bold = true});
    }
    const transcripts::Told told = results.value(code);
    table.rows.append({.level = 16,
                       .key = code,
                       .texts = {{"~stt", QString::number(++serial)},
                                 {"mahs", GetMaSVFromRs(student)},
                                 {"Lop", className},
                                 {"hoten", student.text("Hoten")},
                                 {"ngaySinh", student.text("ngaySinh")},
                                 {"diem", grades::shownMark(told.average, table.columns[5].format)},
                                 {"loaiHT", told.rank}}});
  }
  return table;
}

grades::OpenClasses updateResults(const QString& command, const Stretch& stretch, const QString& node) {
  requireRight(command, Right::Edit);
  QStringList students = grades::studentsOf(node, BuildHoSoFilter(node));
  students.removeIf([](const QString& student) { return markTable(student).isEmpty(); });
  return upgrade::reclassify(students, resultKind(stretch), stretch.number, command).open;
}

}  // namespace statistics
