#include "rules/statistics/organisation.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/addedtests.h"
#include "rules/common/persons/chosencohorts.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"
#include "rules/statistics/classes.h"
#include "rules/statistics/search.h"

namespace statistics {
namespace {

constexpr int kFaculty = 16, kMajor = 32, kGroup = 48, kLeaf = 64;
constexpr QColor kUsedComponent(248, 248, 24);

struct Faculty {
  QString code, name;
  QStringList majors;  ///< running ones
};

/// Those in which the node lies, as far as the user may see into them; `all` takes the offices too.
QList<Faculty> facultiesOf(const QString& node, bool all = false) {
  QHash<QString, QStringList> majors;
  for (const sql::Row row : db().query("select manganh from udeNganh where isnull(ketthuc, 0) = 0 and "
                                       "len(manganh) = 5 order by stt, manganh"))
    if (const QString code = row.text(0).trimmed().toUpper(); maySee(code))
      majors[code.left(kUnitCode)] += code;
  const Condition where =
      codesUnder("madv", node.isEmpty() ? "1" : node.left(node.size() < kUnitCode ? 1 : kUnitCode)) &&
      (all ? Condition() : Condition{"IsDaotao = 1"});
  QList<Faculty> faculties;
  for (const sql::Row row : db().query(
           "select madv, tendv from udeDonvi where len(madv) = 3 and " + where.sql + " order by stt, madv",
           where.values))
    if (const QString code = row.text(0).trimmed().toUpper(); maySee(code))
      faculties.append({code, row.text(1), majors.value(code)});
  return faculties;
}

QHash<QString, QList<CountedClass>> byMajor(const QList<CountedClass>& classes) {
  QHash<QString, QList<CountedClass>> majors;
  for (const CountedClass& one : classes) majors[one.major()] += one;
  return majors;
}

/// "A" to "Z", then "AA".
QString letters(int number) {
  return (number >= 26 ? letters(number / 26 - 1) : QString()) + QChar('A' + number % 26);
}

TableRow facultyRow(const Faculty& faculty, int place) {
  return {.level = kFaculty,
          .key = faculty.code,
          .texts = {{"TT", letters(place)}, {"KN", faculty.name}},
          .tint = tint::kBlue,
          .bold = true};
}

/// Of a major, or of a section that has none.
TableRow majorRow(const QString& code, int number, const QString& before = {}) {
  const QString section = GetTenDV(code), major = GetTenNganh(code, true);
  return {.level = kMajor,
          .key = code,
          .texts = {{"TT", "  " + QString::number(number)},
                    {"KN", before + (major.isEmpty() ? section : major)}}};
}

QList<TableColumn> outlineColumns() {
  return {textColumn("TT", " ", 85), textColumn("KN", "Khoa/Ngành/Lớp(Khoá)", 330)};
}

Table headCountTable() {
  return {.columns = outlineColumns() +
                     QList{countColumn("SL", "Số lượng"), countColumn("SLDH", "Đang học", tint::kBlue),
                           countColumn("SLLT", "Hồ sơ lưu trữ"), textColumn("ngayBD", "Ngày BĐ", 85),
                           textColumn("NgayKT", "Ngày KT", 85), textColumn("GhiChu", "Ghi chú", 100)}};
}

struct StudentTree {
  QString node;
  Condition classes;
  Grouping grouping = Grouping::ByCohortName;
  bool namesCohorts = false;  ///< behind the classes' names
  bool detailed = true;
};

Table studentTree(const StudentTree& tree) {
  const auto classes = byMajor(classesWhere(ofTickedCohorts() && tree.classes));
  const QHash<QString, int> studying = studentsByClass({"isnull(luu, 0) = 0"}),
                            archived = studentsByClass({"luu = 1"});
  const bool byYear = tree.grouping == Grouping::ByYear;
  Table table = headCountTable();
  table.title = joinFilled({cohortTitles(gListChoice.cohorts), kWithoutEnded}, " - ");
  int place = 0;
  for (const Faculty& faculty : facultiesOf(tree.node)) {
    QList<TableRow> rows;
    int number = 0, students = 0;
    for (const QString& major : faculty.majors) {
      QMap<QString, QList<CountedClass>> groups;
      for (const CountedClass& one : classes.value(major))
        groups[byYear ? one.cohort() : one.cohortName] += one;
      if (!groups.isEmpty()) rows += majorRow(major, ++number);
      for (const auto [name, members] : groups.asKeyValueRange()) {
        rows.append({.level = kGroup,
                     .key = name,
                     .texts = {{"KN", "    + " + (byYear ? "Năm " + name : cohortTitle(name))}},
                     .ink = Qt::blue});
        for (const CountedClass& one : members) {
          if (one.ended) continue;
          const int present = studying.value(one.code), gone = archived.value(one.code);
          students += present + gone;
          rows.append({.level = kLeaf,
                       .key = one.code,
                       .texts = {{"KN", "        - " + one.name +
                                            (tree.namesCohorts ? " (" + one.cohortName + ')' : "")},
                                 {"ngayBD", one.begins.toString("dd/MM/yyyy")},
                                 {"NgayKT", one.ends.toString("dd/MM/yyyy")}},
                       .counts = {{"SL", present + gone}, {"SLDH", present}, {"SLLT", gone}}});
        }
      }
    }
    if (tree.namesCohorts && (tree.detailed ? rows.isEmpty() : students == 0)) continue;
    table.rows += facultyRow(faculty, place++);
    table.rows.last().folded = !tree.detailed;
    table.rows += rows;
  }
  table.addTotal("KN", table.sumIntoHeadings(), tint::kSteel);
  return table;
}

/// The course units of the curricula, by major.
QHash<QString, QStringList> curricula(const QString& node) {
  const Condition where = codesUnder("MaNganh", node.left(kMajorCode));
  QHash<QString, QStringList> units;
  for (const sql::Row row : db().query("select MaNganh, MaHP from udeNganh_HocPhan where len(MaHP) > 0 and " +
                                           where.sql + " order by STT, ID",
                                       where.values))
    units[row.text(0).trimmed().toUpper()] += row.text(1).trimmed().toUpper();
  return units;
}

QList<TableRow> unitRows(const QStringList& codes,
                         const std::function<void(TableRow&, const CourseUnit&)>& fill) {
  QList<TableRow> rows;
  for (const QString& code : codes) {
    const CourseUnit unit = GetHocPhanInfo(code);
    rows.append({.level = kLeaf,
                 .key = code,
                 .texts = {{"TT", QString::number(rows.size() + 1)},
                           {"KN", "      - " + code + ": " + unit.name},
                           {"VietTat", unit.shortName}}});
    fill(rows.last(), unit);
  }
  return rows;
}

/// What the lesson plans hold, by the code of a class or major.
class LessonPlans {
 public:
  explicit LessonPlans(const QString& node) {
    const Condition where = codesUnder("Malop", node.left(kMajorCode));
    for (const sql::Row row : db().query("select Malop, mahp, count(TieuDe), sum(isnull(SotietLT, 0) + "
                                         "isnull(SotietTH, 0) + isnull(SotietKT, 0)) "
                                         "from udeHocPhanCT where " +
                                             where.sql + " group by Malop, mahp",
                                         where.values)) {
      const QString owner = row.text(0).trimmed().toUpper();
      topics_[owner] += row.integer(2);
      periods_.insert({owner, row.text(1).trimmed().toUpper()}, row.number(3));
    }
  }

  QString topicsOf(const QString& owner) const {
    return topics_.contains(owner) ? QString::number(topics_[owner]) : QString();
  }
  void fill(TableRow& row, const QString& owner, double required) const {
    const auto planned = periods_.constFind({owner, row.key});
    row.texts.insert("DVHT", QString::number(required));
    if (planned != periods_.cend()) row.texts.insert("sl", QString::number(*planned));
    if (required != (planned == periods_.cend() ? 0 : *planned)) row.marked.insert("DVHT", tint::kMagenta);
  }

 private:
  QHash<QString, int> topics_;
  QHash<std::pair<QString, QString>, double> periods_;
};

/// The components that the classes' course units have, by formula or as tests of a class's own.
class Components {
 public:
  explicit Components(const QList<CountedClass>& classes) {
    for (const sql::Row row : db().query("select mact, MaDiem from udeCongThuc where len(MaDiem) > 0"))
      ofFormula_[row.text(0).trimmed().toUpper()] += row.text(1).trimmed().toUpper();
    const Condition where = classes.size() == 1 ? codesUnder("mahs", classes.first().code) : Condition();
    for (const QString& table : markTablesOf(classes).keys())
      for (const sql::Row row :
           db().query("select left(mahs, 10), mahp, maheso, count(lan) from " + table +
                          " where len(mahp) = 7 and " + where.sql +
                          " group by left(mahs, 10), mahp, maheso having len(maheso) > 5 or " + kShownOnWeb,
                      where.values)) {
        const QString unit = (row.text(0) + row.text(1)).toUpper(), component = row.text(2).trimmed();
        if (component.size() > AddedTest::kKey && component.right(AddedTest::kKey).startsWith("KD") &&
            row.integer(3) > 0)
          tests_[unit] += component;
        if (component.size() <= AddedTest::kKey) published_ += unit + component.toUpper();
      }
  }

  void fill(TableRow& row, const QString& classCode, const QString& formula) {
    if (formula.isEmpty()) return;
    const QString unit = classCode + row.key;
    for (const QString& component : ofFormula_.value(formula.trimmed().toUpper()) + tests_.value(unit)) {
      const QString key = component.toUpper();
      used_.insert(key, component);
      row.marked.insert(key, kUsedComponent);
      if (published_.contains(unit + key.right(AddedTest::kKey))) row.texts.insert(key, "1");
    }
  }

  /// Of those that were filled in: the tests, whose codes end with their date, then the formulas' by weight.
  QList<TableColumn> columns() const {
    QStringList tests = used_.values();
    tests.removeIf([](const QString& code) { return code.size() <= 6; });
    std::ranges::stable_sort(tests, {}, [](const QString& code) { return code.right(5); });
    QList<TableColumn> columns;
    for (const QString& test : std::as_const(tests))
      columns += countColumn(test.toUpper(), test.chopped(5), {}, 50);
    QList<Category> components = categories("KD");
    std::ranges::stable_sort(components, {}, &Category::weight);
    for (const Category& component : std::as_const(components))
      if (used_.contains(component.code.toUpper()))
        columns += countColumn(component.code.toUpper(), component.name, {}, 50);
    return columns;
  }

 private:
  QHash<QString, QStringList> ofFormula_, tests_;
  QSet<QString> published_;
  QMap<QString, QString> used_;
};

}  // namespace

Table ThongKeNganhLop(const QString& node) { return studentTree({node}); }

Table ThongKeSinhVien(const QString& node, Grouping grouping, bool detailed) {
  Table table = studentTree({node, underChosen("udeLop.malop", node), grouping, true, detailed});
  for (TableRow& row : table.rows)
    if (row.level == kGroup) row.counts.clear();
  return table;
}

Table ThongKeGiaoVien(bool detailed) {
  QMap<QString, QStringList> names;
  for (const sql::Row row : findRecords(Persons::Staff, visibleStaff("mahs"), {{"Hoten"}}))
    names[row.text(0).left(kMajorCode).toUpper()] += row.text(1);
  Table table = headCountTable();
  table.columns.remove(3, 2);  // nobody of the staff studies
  const auto addStaff = [&](const QString& code, int level) {
    int number = 0;
    for (const QString& name : names.value(code))
      table.rows.append({.level = level, .texts = {{"KN", QString("      %1. ").arg(++number) + name}}});
    return number;
  };
  int place = 0, total = 0;
  for (const Faculty& unit : facultiesOf({}, true)) {
    const qsizetype heading = table.rows.size();
    table.rows += facultyRow(unit, place++);
    int staff = addStaff(unit.code + "00", kMajor), number = 0;
    QStringList sections = unit.majors;
    for (const QString& section : names.keys())  // some have no running major
      if (section.startsWith(unit.code) && section != unit.code + "00" && !sections.contains(section))
        sections += section;
    for (const QString& section : std::as_const(sections)) {
      table.rows += majorRow(section, ++number, '(' + section + ") ");
      staff += addStaff(section, kGroup);
    }
    table.rows[heading].counts = {{"SL", staff}};
    table.rows[heading].folded = !detailed;
    total += staff;
  }
  table.addTotal("KN", {{"SL", total}}, tint::kSteel);
  return table;
}

Table TKChuNhiem(const QString& node) {
  const Condition seen = visibleCodes("udeLop.malop");
  const Condition chosen = seen && ofTickedCohorts() && underChosen("udeLop.malop", node) &&
                           (options().locdulieuloc ? Condition{"isnull(udeLop.lock, 0) = 0"} : Condition());
  QHash<QString, QStringList> classes;
  for (const sql::Row row : db().query("select MaGV, tenlop from udeLop where " + chosen.sql +
                                           " group by MaGV, tenlop order by tenlop collate Vietnamese_CI_AS",
                                       chosen.values))
    classes[row.text(0).trimmed().toUpper()] += row.text(1);

  Table table{.columns = {serialColumn("Stt", "Stt"), textColumn("makhoa", "Khoa", 220),
                          textColumn("hoten", "Họ và tên giáo viên", 180),
                          textColumn("Lop", "Lớp được phân chủ nhiệm", 200),
                          textColumn("ghichu", "Ghi chú", 100)}};
  table.title = cohortTitles(gListChoice.cohorts);
  for (const sql::Row teacher :
       db().query("select mahs, Hoten from udeHosoGV where mahs <> '0000000' and mahs in (select MaGV from "
                  "udeLop where " +
                      seen.sql + ") order by left(mahs, 3), tenviet collate Latin1_General_BIN, mahs",
                  seen.values))
    table.rows.append({.texts = {{"Stt", QString::number(teacher.index() + 1)},
                                 {"makhoa", GetTenDonViMa(teacher.text(0))},
                                 {"hoten", teacher.text(1)},
                                 {"Lop", classes.value(teacher.text(0).trimmed().toUpper()).join('\n')}}});
  return table;
}

Table ThongKeBaiGiangLop(const QString& node, CurriculumView view) {
  const bool ofLessons = view == CurriculumView::Lessons, isClass = node.size() == kClassCode;
  const QList<CountedClass> all =
      classesWhere(underChosen("udeLop.malop", isClass ? node : node.left(kMajorCode)));
  const auto classes = byMajor(all);
  const QHash<QString, QStringList> units = curricula(node);
  const auto plans = ofLessons ? std::make_shared<const LessonPlans>(node) : nullptr;
  std::optional<Components> components;
  if (!ofLessons) components.emplace(all);

  Table table;
  const auto addCurriculum = [&](TableRow heading, const QString& owner) {
    heading.level = kGroup;
    heading.folded = !isClass;
    table.rows += heading;
    const QStringList codes = units.value(owner.left(kMajorCode));
    if (!ofLessons) {  // its columns are known only from all rows
      table.rows += unitRows(
          codes, [&](TableRow& row, const CourseUnit& unit) { components->fill(row, owner, unit.formula); });
      return;
    }
    const auto lessons = [codes, plans, owner] {
      return unitRows(codes,
                      [&](TableRow& row, const CourseUnit& unit) { plans->fill(row, owner, unit.hours); });
    };
    if (isClass)
      table.rows += lessons();
    else if (!codes.isEmpty())
      table.rows.last().details = lessons;
  };
  int place = 0;
  for (const Faculty& faculty : facultiesOf(node)) {
    table.rows += facultyRow(faculty, place++);
    int number = 0;
    for (const QString& major : faculty.majors) {
      if (!major.startsWith(node.left(kMajorCode), Qt::CaseInsensitive)) continue;
      table.rows += majorRow(major, ++number);
      table.rows.last().tint = tint::kSalmon;
      // The major's own plans get a heading, so that they fold without its classes.
      if (ofLessons) addCurriculum({.texts = {{"KN", "  - Khung chương trình"}}, .tint = tint::kGrey}, major);
      for (const CountedClass& one : classes.value(major))
        addCurriculum({.key = one.code,
                       .texts = {{"KN", "  - " + one.name + (one.ended ? " (Ket thuc)" : "")},
                                 {"sl", ofLessons ? plans->topicsOf(one.code) : QString()}},
                       .tint = tint::kBlue,
                       .ink = one.ended ? tint::kRed : QColor()},
                      one.code);
    }
  }
  table.columns = outlineColumns() << textColumn("VietTat", "Viết tắt", 80);
  table.columns += ofLessons ? QList{countColumn("DVHT", "Số tiết yêu cầu", tint::kBlue),
                                     countColumn("sl", "Số tiết đã bố trí")}
                             : components->columns();
  return table;
}

}  // namespace statistics
