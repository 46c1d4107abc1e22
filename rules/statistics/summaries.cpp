#include "rules/statistics/summaries.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/grades/results/periodresult.h"
#include "rules/statistics/classes.h"
#include "rules/statistics/majortree.h"
#include "rules/statistics/promotion.h"
#include "rules/statistics/search.h"
#include "rules/transcripts/figures.h"
#include "system/clock.h"

namespace statistics {
namespace {

using grades::Period, transcripts::Told, transcripts::toldOf;

constexpr char kUnknown[] = "chua";
constexpr char kCohort[] = "substring(udeHoSoSV.mahs, 6, 2)";

TableColumn unknownColumn() { return countColumn(kUnknown, "Chưa xác định", tint::kRed); }

Condition underNode(const SummaryRequest& request) {
  return underChosen("udeHoSoSV.mahs", request.node.left(kMajorCode));
}
Condition listed(const SummaryRequest& request) { return BuildHoSoFilter() && underNode(request); }
/// Whatever the main window's filters say.
Condition everyRecord(const SummaryRequest& request) {
  return visibleCodes("udeHoSoSV.mahs") && underNode(request);
}

/// Columns that come into being with the values that are met, in the order of their ranks.
class FoundColumns {
 public:
  /// Gives the key of the first.
  QString use(const QString& rank, const QList<TableColumn>& columns) {
    return found_.try_emplace(rank, columns).first->second.first().key;
  }
  QString use(int rank, const TableColumn& column) {
    return use(QString::number(rank).rightJustified(6, '0'), {column});
  }
  QList<TableColumn> all() const {
    QList<TableColumn> all;
    for (const auto& [rank, columns] : found_) all += columns;
    return all;
  }

 private:
  std::map<QString, QList<TableColumn>> found_;
};

/// The rows and their sums; `columnsOf` names the columns in which a tally's students count.
Table studentTable(const SummaryRequest& request, const QList<Tally>& tallies,
                   const std::function<QStringList(const QStringList& values)>& columnsOf) {
  QList<MajorCounts> majors;
  for (const Tally& tally : tallies) {
    majors.append({tally.major, tally.level, tally.mode, {{kStudents, tally.students}}});
    for (const QString& column : columnsOf(tally.values)) majors.last().counts.insert(column, tally.students);
  }
  Table table{withCountedKinds({}), leadingColumns()};
  addMajorRows(table, majors, request.outline);
  table.addTotal("he", table.sumIntoHeadings(), tint::kGrey);
  return table;
}

/// The same with one column for each value that is met.
Table spread(const SummaryRequest& request, const QList<Tally>& tallies,
             const std::function<QString(const QStringList& values, FoundColumns& columns)>& columnOf) {
  FoundColumns found;
  Table table = studentTable(request, tallies,
                             [&](const QStringList& values) { return QStringList{columnOf(values, found)}; });
  table.columns += found.all();
  return table;
}

// --- Records ----------------------------------------------------------------------------------------------

Table TKTheoKhoa(const SummaryRequest& request) {
  return spread(request, tallyStudents(listed(request), {kCohort}),
                [](const QStringList& values, FoundColumns& found) {
                  return found.use(values[0], {countColumn('A' + values[0], "20" + values[0])});
                });
}

Table TKNoiSinh(const SummaryRequest& request) {
  Table table = spread(
      request, tallyStudents(listed(request), {"left(udeHoSoSV.NoiSinh, 2)"}),
      [](const QStringList& values, FoundColumns& found) -> QString {
        const QString province = GetTenDiaPhuong(values[0]);
        return province.isEmpty() ? kUnknown : found.use(values[0], {countColumn('A' + values[0], province)});
      });
  table.columns += unknownColumn();
  return table;
}

Table TKHoSoLuu(const SummaryRequest& request) {
  Table table =
      studentTable(request, tallyStudents(everyRecord(request), {"udeHoSoSV.luu", "udeHoSoSV.lydoluu"}),
                   [](const QStringList& values) -> QStringList {
                     if (values[0] != "1") return {"SLDH"};
                     return {"SLLT", values[1].toUpper()};
                   });
  table.title.clear();  // it shows all kinds side by side
  table.columns +=
      {countColumn("SLDH", "Đang học", tint::kBlue), countColumn("SLLT", "Hồ sơ lưu trữ", tint::kSalmon)};
  for (const Category& reason : categories("LD"))
    table.columns += countColumn(reason.code.toUpper(), reason.name);
  return table;
}

Table TKGioiTinhDanToc(const SummaryRequest& request) {
  QString kinh;  // whichever group applicants get
  for (const Category& people : categories("DT"))
    if (people.name.startsWith("Kinh", Qt::CaseInsensitive)) kinh = people.code;
  Table table =
      studentTable(request, tallyStudents(listed(request), {"udeHoSoSV.GioiTinh", "udeHoSoSV.DanToc"}),
                   [&](const QStringList& values) -> QStringList {
                     const QString gender = values[0] == "1" ? "nam" : "nu";
                     if (values[1].isEmpty()) return {gender, kUnknown};
                     if (values[1].compare(kinh, Qt::CaseInsensitive) == 0)
                       return {gender, "SL1", gender + '1'};
                     return {gender, "SL", gender + '2'};
                   });
  table.columns += {countColumn("nam", "Nam"),
                    countColumn("nu", "Nữ"),
                    countColumn("SL1", "Dân tộc kinh", tint::kMagenta),
                    countColumn("nam1", "Nam", tint::kMagenta),
                    countColumn("nu1", "Nữ", tint::kMagenta),
                    countColumn("SL", "Dân tộc khác", tint::kSalmon),
                    countColumn("nam2", "Nam", tint::kSalmon),
                    countColumn("nu2", "Nữ", tint::kSalmon),
                    unknownColumn()};
  return table;
}

Table TKDoTuoi(const SummaryRequest& request) {
  const int thisYear = sys::today().year();
  TableRow born{.texts = {{"he", "Năm sinh"}}, .tint = QColor(224, 240, 240)};
  Table table = spread(request, tallyStudents(listed(request), {"right(rtrim(udeHoSoSV.ngaySinh), 4)"}),
                       [&](const QStringList& values, FoundColumns& found) {
                         const int year = values[0].toInt(), age = thisYear - year;
                         if (year < 1900 || age < 0) return found.use(0, countColumn("nam", "Chưa có"));
                         const QString key = "nam" + QString::number(age);
                         born.texts.insert(key, values[0]);
                         return found.use(age + 1, countColumn(key, QString::number(age)));
                       });
  table.rows.prepend(born);
  return table;
}

// --- Study results ----------------------------------------------------------------------------------------

/// Counts students by a word that is told of each.
QList<Tally> tallyResults(const SummaryRequest& request,
                          const std::function<QString(const grades::StudentMarks&)>& wordOf) {
  QList<Tally> students = tallyStudents(listed(request), {"udeHoSoSV.mahs"});
  QStringList codes;
  for (const Tally& student : std::as_const(students)) codes += student.values;
  QHash<QString, QString> words;
  forEachOf(codes, [&](const grades::StudentMarks& student) { words.insert(student.code, wordOf(student)); });
  for (Tally& student : students) student.values = {words.value(student.values[0])};
  return students;
}

/// What is told of the chosen term, which each cohort numbers in its own way.
Told toldOfTerm(const grades::StudentMarks& student, const SummaryRequest& request) {
  const int term = GetHocKyLop(request.term, student.code);
  return term > 0 ? toldOf(student, Period::term(term)) : Told();
}

Table TKNamDaoTao(const SummaryRequest& request) {
  const auto yearOf = [&](const grades::StudentMarks& student) {
    return toldOfTerm(student, request).average
               ? QString::number((GetHocKyLop(request.term, student.code) + 1) / 2)
               : QString();
  };
  Table table = spread(
      request, tallyResults(request, yearOf), [](const QStringList& values, FoundColumns& found) -> QString {
        const QString& year = values[0];
        return year.isEmpty() ? kUnknown
                              : found.use(year.toInt(), {countColumn('A' + year, "Năm thứ " + year)});
      });
  table.columns += unknownColumn();
  return table;
}

Table byClassification(const SummaryRequest& request,
                       const std::function<QString(const grades::StudentMarks&)>& rankOf) {
  const QList<Category> labels = classificationLabels();
  Table table = spread(
      request, tallyResults(request, rankOf), [&](const QStringList& values, FoundColumns& found) -> QString {
        const Category label = labelOf(labels, values[0]);
        return label.code.isEmpty() ? kUnknown : found.use(label.code, {countColumn(label.code, label.name)});
      });
  table.columns += unknownColumn();
  return table;
}

Table TKXepLoaiKy(const SummaryRequest& request) {
  return byClassification(
      request, [&](const grades::StudentMarks& student) { return toldOfTerm(student, request).rank; });
}

/// Whoever still studies has the rank of the terms behind him. The calendar doesn't tell these: some classes
/// begin in March.
QString rankSoFar(const grades::StudentMarks& student) {
  QString rank = toldOf(student, Period::all()).rank;
  if (student.archived || student.rules->plan.isEmpty()) return rank;
  for (int term = student.rules->plan.last().term; term > 0 && rank.isEmpty(); --term)
    rank = resultOf(student, Period::upTo(term)).rank.name;
  return rank;
}
Table TKXepLoaiTichLuy(const SummaryRequest& request) { return byClassification(request, rankSoFar); }

/// Goes on, is warned, has to leave, or has no result.
QString standingColumn(const QString& result, const grades::GradeOptions& options) {
  return 'A' + QString::number(1 + int(standingOf(result, options)));
}

/// Most regulations decide once a year, so the year's result stands in where the term has none.
Table TKKetQuaHocTap(const SummaryRequest& request) {
  const auto columnOf = [&](const grades::StudentMarks& student) {
    QString result = toldOfTerm(student, request).result;
    if (const int term = GetHocKyLop(request.term, student.code); result.isEmpty() && term > 0)
      result = toldOf(student, Period::year((term + 1) / 2)).result;
    return standingColumn(result, student.options());
  };
  Table table = studentTable(request, tallyResults(request, columnOf),
                             [](const QStringList& values) { return values; });
  table.columns +=
      {countColumn("A1", GetConfig("xetketquaBT", "BT")), countColumn("A2", GetConfig("xetketquaCB", "CB")),
       countColumn("A3", GetConfig("xetketquaTH", "TH")), countColumn("A4", "Chưa có kết quả", tint::kRed)};
  return table;
}

// --- Graduates --------------------------------------------------------------------------------------------

/// What is known of a student in the statistics of graduates, in the order of `Tally::values`.
enum Value { Graduate, Title, Cohort, Decision, Classification };

QList<Tally> tallyGraduates(const SummaryRequest& request, int type) {
  // Who wasn't recognised has a row in the diploma register too.
  Condition rows{"isnull(xeploai, '') not like N'KHÔNG%'"};
  if (type > 1) rows = {"Loai = ?", {type}};
  if (request.graduationYear > 0)
    rows = rows && Condition{"namTN = ?", {QString::number(request.graduationYear)}};
  const bool certificates = type > 1 && db().tableExists("udeTotNghiep");
  if (type > 1 && !certificates) rows = anyOf({});
  return tallyStudents(
      request.outline == Outline::Units ? everyRecord(request) : listed(request),
      {"g.found", "g.title", kCohort, "g.decision", "g.label"},
      {QString("left join (select mahs as student, max(1) as found, max(DanhHieu) as title, max(SoQD) as "
               "decision, "
               "max(xeploai) as label from %1 where %2 group by mahs) g on g.student = udeHoSoSV.mahs")
           .arg(certificates ? "udeTotNghiep" : "udeVanBang", rows.sql),
       rows.values});
}

using ColumnOfGraduates = std::function<QString(const QStringList& values)>;

/// A major stands under every title that it gave, each time with all its students; the total has them once.
Table tableOfTitles(const QList<Tally>& tallies, const ColumnOfGraduates& columnOf) {
  using Row = std::tuple<QString, int, int>;
  std::map<Row, int> students;
  std::map<QString, std::map<Row, Counts>> titles;
  for (const Tally& tally : tallies) {
    const Row row{tally.major, tally.level, tally.mode};
    students[row] += tally.students;
    if (!tally.values[Graduate].isEmpty())
      add(titles[tally.values[Title].toUpper()][row],
          {{kGraduates, tally.students}, {columnOf(tally.values), tally.students}});
  }
  Table table{kWithArchived, leadingColumns()};
  table.columns[1].caption = "Danh hiệu/ Cấp đào tạo";
  table.columns[2].caption = "Hình thức đào tạo/ Khoa/ Ngành";
  std::map<Row, int> shown;
  for (auto& [title, rows] : titles) {
    QList<MajorCounts> majors;
    for (auto& [row, counts] : rows) {
      counts[kStudents] = shown[row] = students[row];
      majors.append({get<0>(row), get<1>(row), get<2>(row), counts});
    }
    table.rows.append({.texts = {{"cap", "*** " + GetTieuThuc(title)}}, .tint = tint::kGrey, .bold = true});
    addMajorRows(table, majors, Outline::Units, 16);
  }
  Counts total = table.sumIntoHeadings();
  total[kStudents] = 0;
  for (const auto& [row, count] : shown) total[kStudents] += count;
  table.addTotal("he", total, tint::kGrey);
  return table;
}

Table graduateTable(
    const SummaryRequest& request, int type,
    const std::function<QString(const QStringList& values, FoundColumns& columns)>& columnOf) {
  FoundColumns found;
  const ColumnOfGraduates column = [&](const QStringList& values) { return columnOf(values, found); };
  const QList<Tally> tallies = tallyGraduates(request, type);
  Table table =
      request.outline == Outline::Units
          ? tableOfTitles(tallies, column)
          : studentTable(request, tallies, [&](const QStringList& values) {
              return values[Graduate].isEmpty() ? QStringList() : QStringList{kGraduates, column(values)};
            });
  table.columns.last().tint = tint::kBlue;
  table.columns += {divider("DDDD1"), countColumn(kGraduates, "Tốt nghiệp (SL)", tint::kGreen),
                    shareColumn("tTN1", "Tốt nghiệp (%)", kGraduates, kStudents, "0.00", tint::kMagenta),
                    divider("DDDDD")};
  table.columns += found.all();
  return table;
}

QList<TableColumn> countAndShare(const QString& count, const QString& share, const QString& gap,
                                 const QString& name) {
  return {countColumn(count, name + " (SL)"),
          shareColumn(share, name + " (%)", count, kGraduates, "0.00", tint::kMagenta), divider("DD" + gap)};
}

Table TKTotNghiepTheoKhoa(int type, const SummaryRequest& request) {
  return graduateTable(request, type, [](const QStringList& values, FoundColumns& found) {
    const QString& cohort = values[Cohort];
    return found.use(cohort, countAndShare('S' + cohort, 'P' + cohort, cohort, "20" + cohort));
  });
}

/// "Chưa xác định" are all students of a row whom no decision names.
Table TKTotNghiepTheoQD(int type, const SummaryRequest& request) {
  constexpr char kWithout[] = "without";
  Table table = graduateTable(request, type, [&](const QStringList& values, FoundColumns& found) -> QString {
    const QString& decision = values[Decision];
    return decision.isEmpty() ? kWithout
                              : found.use(decision.toUpper(), {countColumn("QD" + decision, decision)});
  });
  table.columns += unknownColumn();
  for (TableRow& row : table.rows)
    if (const int rest =
            row.counts.value(kStudents) - row.counts.value(kGraduates) + row.counts.value(kWithout))
      row.counts.insert(kUnknown, rest);
  return table;
}

Table TKTotNghiepXepLoai(int type, const SummaryRequest& request) {
  const QList<Category> labels = classificationLabels();
  Table table = graduateTable(request, type, [&](const QStringList& values, FoundColumns& found) -> QString {
    const Category label = labelOf(labels, values[Classification]);
    if (label.code.isEmpty()) return kUnknown;
    return found.use(label.code, countAndShare(label.code + 'S', label.code + 'P', label.code, label.name));
  });
  table.columns += unknownColumn();
  return table;
}

constexpr std::pair<const char*, Table (*)(const SummaryRequest&)> kOfStudents[] = {
    {"tkkhoa", TKTheoKhoa},     {"tknoisinh", TKNoiSinh},   {"luu", TKHoSoLuu},
    {"tkhs", TKGioiTinhDanToc}, {"tktuoi", TKDoTuoi},       {"tknam", TKNamDaoTao},
    {"tkxl", TKXepLoaiKy},      {"tktl", TKXepLoaiTichLuy}, {"tklenlop", TKKetQuaHocTap},
};
constexpr std::pair<const char*, Table (*)(int, const SummaryRequest&)> kOfGraduates[] = {
    {"tn_khoa", TKTotNghiepTheoKhoa}, {"tn_qd", TKTotNghiepTheoQD}, {"tn_xl", TKTotNghiepXepLoai}};

}  // namespace

Table summary(const QString& kind, const SummaryRequest& request) {
  for (const auto& [key, count] : kOfStudents)
    if (kind == key) return count(request);
  for (const auto& [key, count] : kOfGraduates)
    if (kind.startsWith(key)) return count(kind.right(1).toInt(), request);
  throw std::invalid_argument("no statistic " + kind.toStdString());
}

ui::ComboItems resultTerms() {
  std::map<QString, bool> terms;  // whether they are over
  for (const sql::Row row :
       db().query("select min(Malop), lanhb from udeHocBong where lanhb > 0 group by substring(Malop, 6, 2), "
                  "lanhb union select min(mahs), HocKy from udeKetQua where Loai = 'HK' and HocKy > 0 "
                  "group by substring(mahs, 6, 2), HocKy")) {
    const int number = row.integer(1);
    const SchoolTerm term = GetNamHocTuHocKy(number, row.text(0));
    if (sys::today() >= dayAfterTerm(number - 1, row.text(0)))
      terms[term.year + QString::number(term.term)] = sys::today() >= dayAfterTerm(number, row.text(0));
  }
  ui::ComboItems items;
  for (const auto& [term, isOver] : terms)
    items.prepend(
        {.text =
             QString("Học kỳ %1, %2-%3").arg(planTerm(term), planYear(term)).arg(planYear(term).toInt() + 1),
         .key = term,
         .number = isOver});
  return items;
}

}  // namespace statistics
