#include "rules/upgrade/resultsteps.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/oneof.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/results/results.h"
#include "rules/upgrade/marktables.h"
#include "sql/columntexts.h"
#include "sql/lock.h"
#include "sql/optionalvalue.h"

namespace upgrade {
namespace {

/// The usable formulas of the course units, read when the first is asked for.
class UnitFormulas {
 public:
  explicit UnitFormulas(sql::Connection& connection) : connection_(connection) {}

  const grades::RowFormulas& of(const QString& unit) {
    if (codes_.isEmpty()) {
      sets_ = grades::loadFormulas();
      for (const sql::Row row : connection_.query("select mahp, macongthuc from udeHocPhan"))
        codes_.insert(row.text(0).trimmed(), row.text(1).trimmed());
    }
    const QString code = codes_.value(unit);
    if (!usable_.contains(code)) usable_.insert(code, grades::usableFormulas(sets_.value(code)));
    return usable_[code];
  }

 private:
  sql::Connection& connection_;
  QHash<QString, QString> codes_;
  QHash<QString, grades::FormulaSet> sets_;
  QHash<QString, grades::RowFormulas> usable_;
};

/// Marks by student and course unit. Before the unit of a first study that is set aside stands "LAN1".
using Studies = std::map<std::pair<QString, QString>, grades::UnitMarks>;

Studies readStudies(sql::Connection& connection, const QString& table, const Condition& where) {
  Studies studies;
  for (const sql::Row row :
       connection.query("select ID, mahs, mahp, maheso, lan, diem, ketqua from " + connection.table(table) +
                            " m where " + where.sql + " order by ID",
                        where.values)) {
    grades::MarkRow mark{.id = row[0].integer(),
                         .component = row.text(3),
                         .lan = row.isNull(4) ? grades::Lan::None : row.integer(4),
                         .value = sql::numberIn(row[5]),
                         .result = row.text(6)};
    QString unit = row.text(2).trimmed();
    if (unit == grades::kSetAside) unit += grades::takeUnit(mark.component);
    studies[{row.text(1).trimmed(), unit}].push_back(std::move(mark));
  }
  return studies;
}

/// Numbers of the rows that hold what formulas make of the tests before an exam.
QList<sql::Params> resultsBeforeExam(sql::Connection& connection, const QString& table,
                                     UnitFormulas& formulas) {
  const QString other =
      " (select 1 from " + connection.table(table) + " o where o.mahs = m.mahs and o.mahp = m.mahp and ";
  QList<sql::Params> results;
  for (auto& [place, rows] :
       readStudies(connection, table,
                   {"(len(mahp) = 7 or mahp = 'LAN1') and exists" + other +
                    "o.lan in (99, 100) and o.diem is not null) and (mahp = 'LAN1' or not exists" + other +
                    "o.lan in (1, 2, 3) and o.diem > 0))"})) {
    grades::UnitMarks left = rows;
    if (!formulas.of(place.second.right(kCourseUnitCode)).leaveOutAwaited(left)) continue;
    for (const grades::MarkRow& row : rows)
      if (std::ranges::find(left, row.id, &grades::MarkRow::id) == left.end())
        results.append(sql::Params{row.id});
  }
  return results;
}

QStringList sortedMarkTables(sql::Connection& connection) {
  QStringList tables = markTables(connection);
  tables.sort();  // as locks are taken
  return tables;
}

/// Computes the final marks that students lack in units which tests alone decide.
void computeResultsOfTests(sql::Connection& connection, const QString& table, const QStringList& formulas) {
  std::map<QString, QStringList> studentsOf, setAsideOf;  // by unit
  QStringList units, students;
  const Condition ofTests = oneOf("macongthuc", formulas);
  const QString inUnits = " in (select mahp from udeHocPhan where " + ofTests.sql + ')';
  for (const auto& [place, rows] :
       readStudies(connection, table,
                   {"diem is not null and len(mahs) = 12 and (mahp" + inUnits +
                        " or (mahp = 'LAN1' and right(maheso, 7)" + inUnits + "))",
                    ofTests.values + ofTests.values})) {
    if (std::ranges::find(rows, grades::Lan::Final, &grades::MarkRow::lan) != rows.end()) continue;
    const QString unit = place.second.right(kCourseUnitCode);
    (place.second == unit ? studentsOf : setAsideOf)[unit] += place.first;
    units += unit;
    students += place.first;
  }
  if (students.isEmpty()) return;
  units.removeDuplicates();
  students.removeDuplicates();
  const grades::SheetData data(units, {}, students);
  for (const QString& unit : std::as_const(units)) {
    grades::UnitSheet sheet(data, unit, {}, studentsOf[unit] + setAsideOf[unit]);
    for (const QString& student : studentsOf[unit]) sheet.replace(student, sheet.typed(student));
    for (const QString& student : setAsideOf[unit]) sheet.recomputeFirstStudy(student);
  }
  data.save();
}

QStringList studentsWithResults(sql::Connection& connection) {
  QStringList students;
  for (const QString& table : sortedMarkTables(connection))
    students += sql::codesIn(connection.query("select distinct mahs from " + connection.table(table) +
                                              " where mahp in ('KQHK', 'KQNH', 'KQTK') and len(mahs) = 12"));
  return students;
}

}  // namespace

void agreeToRemoveResults(Run& run) {
  UnitFormulas formulas(run.db);
  const auto hasSome = [&](const QString& table) {
    return !resultsBeforeExam(run.db, table, formulas).isEmpty();
  };
  if (std::ranges::any_of(markTables(run.db), hasSome) && !run.mayConvertMarks())
    throw NotNow{.askAgain = true};
}

void removeResultsBeforeExam(Run& run) {
  UnitFormulas formulas(run.db);
  for (const QString& table : sortedMarkTables(run.db)) {
    const sql::Lock lock(run.db, "marks " + table.right(kMajorCode));
    run.db.execMany("delete from " + run.db.table(table) + " where ID = ?",
                    resultsBeforeExam(run.db, table, formulas));
  }
}

void restoreResultsOfTests(Run& run) {
  if (config(run.db, kRemovalMarker, "0") == "0") return;
  QStringList ofTests;
  for (const auto& [code, set] : grades::loadFormulas().asKeyValueRange())
    if (set.byTests && set.ofWeight(grades::Lan::First)) ofTests += code;
  if (ofTests.isEmpty()) return;
  for (const QString& table : sortedMarkTables(run.db)) {
    const sql::Lock lock(run.db, "marks " + table.right(kMajorCode));
    computeResultsOfTests(run.db, table, ofTests);
  }
}

void judgeFailuresAnew(Run& run) {
  const Condition failed{
      "lan = 100 and diem >= 4.95 and ketqua <> '' and ketqua not like N'Đạt%' and ketqua <> ?",
      {grades::kExemptResult}};
  for (const QString& table : sortedMarkTables(run.db)) {
    if (run.db.query("select top 1 ID from " + run.db.table(table) + " where " + failed.sql, failed.values)
            .isEmpty())
      continue;
    sql::Transaction transaction(db());
    grades::judgeAnew(table.right(kMajorCode), failed);
    // No sheet judges a study that is set aside. Whoever has its final mark has sat the exam.
    run.db.exec("update " + run.db.table(table) +
                    " set ketqua = '' where mahp like 'LAN_' and lan = 100 and diem >= 4.95 and ketqua = ?",
                {grades::kNotExaminedYet});
    transaction.commit();
  }
}

void renewResults(Run& run) {
  const QStringList students = studentsWithResults(run.db);
  if (students.isEmpty()) return;
  if (!run.mayConvertMarks()) throw NotNow{.askAgain = true};
  grades::renewStoredResults(students);
}

}  // namespace upgrade
