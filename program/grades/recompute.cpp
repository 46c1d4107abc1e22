#include "program/grades/recompute.h"

#include <algorithm>
#include <map>

#include "program/common/database.h"
#include "program/grades/marks.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// Added tests of a class: their key's last five characters tell how often they count.
int testWeight(const QString& component) {
  const QString key = component.right(5).left(4).toUpper();
  return key == "KDZZ" ? 1 : key == "KD~~" ? 2 : 0;
}

/// Mean of the tests; nothing without a test above 0.
std::optional<double> testMean(const UnitMarks& rows) {
  double sum = 0;
  int count = 0;
  for (const MarkRow& row : rows) {
    const int weight = testWeight(row.component);
    if (weight == 0 || !row.value) continue;
    sum += weight * *row.value;
    count += weight;
  }
  if (sum <= 0) return {};
  return sum / count;
}

auto findRow(auto& rows, const QString& component) {
  return std::ranges::find_if(
      rows, [&](const MarkRow& row) { return row.component.compare(component, Qt::CaseInsensitive) == 0; });
}

/// 0 for the first sitting, 1 or 2 when a later one is better.
int bestSitting(const UnitMarks& rows, bool aside) {
  const double marks[] = {GetDiemMon(rows, MarkKind::FirstSitting, aside).number(),
                          GetDiemMon(rows, MarkKind::SecondSitting, aside).number(),
                          GetDiemMon(rows, MarkKind::ThirdSitting, aside).number()};
  return int(std::ranges::max_element(marks) - marks);
}

}  // namespace

struct MarkFormulas::Step {
  QString component;
  QString pattern;
  double weight = 0;
  Formula formulas[3];  ///< by the sitting that is the best; only the final mark's differ
  QString failure;      ///< why the formula can never be used

  /// Nothing when there is nothing to compute. Throws `FormulaError`.
  std::optional<double> value(const UnitMarks& rows, bool aside) const {
    if (weight == Lan::Assessment) return testMean(rows);
    if (!failure.isEmpty()) throw FormulaError(failure);
    return formulas[bestSitting(rows, aside)].value([&](const QString& operand) {
      const auto row = findRow(rows, operand);
      return row == rows.end() ? 0 : row->value.value_or(0);
    });
  }
};

MarkFormulas::MarkFormulas(const FormulaSet& set) {
  if (set.elementary) return;
  QStringList placed;
  const std::function<void(const FormulaRow&)> place = [&](const FormulaRow& row) {
    if (placed.contains(row.component)) return;
    placed.append(row.component);
    for (const QString& operand : operandsOf(row.text))
      if (const FormulaRow* needed = set.find(operand)) place(*needed);
    if (!row.isComputed() && row.weight != Lan::Assessment) return;

    Step step{row.component, row.pattern, row.weight, {}, {}};
    try {
      if (set.needsItself(row.component))
        throw FormulaError("Công thức dùng chính kết quả của nó: " + row.text);
      for (const int sitting : {Lan::First, Lan::Second, Lan::Third}) {
        const FormulaRow* best = row.weight == Lan::Final ? set.ofWeight(sitting) : nullptr;
        Formula& formula = step.formulas[sitting - Lan::First];
        if (best)
          formula = Formula(set.finalWithBestSitting(row, best->component));
        else
          formula = sitting == Lan::First ? Formula(row.text) : step.formulas[0];
      }
    } catch (const FormulaError& error) {
      step.failure = error.message();
    }
    steps_.push_back(std::move(step));
  };
  for (const FormulaRow& row : set.rows) place(row);
}

MarkFormulas::~MarkFormulas() = default;
MarkFormulas::MarkFormulas(MarkFormulas&&) noexcept = default;

UnitMarks MarkFormulas::recompute(UnitMarks rows, bool aside, QHash<QString, QString>& failures) const {
  for (const Step& step : steps_) {
    const int lan = int(step.weight);
    const auto row = findRow(rows, step.component);
    if (lan == Lan::AfterRetake && !GetDiemMon(rows, MarkKind::SecondSitting, aside).value) {
      if (row != rows.end() && row->lan == lan) rows.erase(row);
      continue;
    }
    std::optional<double> value;
    try {
      value = step.value(rows, aside);
    } catch (const FormulaError& error) {
      failures.insert(step.component, error.message());
    }
    if (!value) continue;

    const double mark = sys::formatNumber(*value, step.pattern).toDouble();
    if (row == rows.end()) {
      rows.push_back({0, step.component, lan, mark, {}, true});
    } else {
      row->lan = lan;
      row->value = mark;
    }
    if (!aside && lan >= Lan::First && lan <= Lan::Third)  // a computed 0 is no sitting
      std::erase_if(rows, [&](const MarkRow& other) { return other.lan == lan && other.value == 0.0; });
  }
  return rows;
}

namespace {

/// What a student's recomputed rows change in the mark table.
struct TableChanges {
  QList<sql::Params> added, changed, removed;

  void collect(const StudentMarks& student, const QString& unit, bool aside, const UnitMarks& before,
               const UnitMarks& after) {
    for (const MarkRow& row : after) {
      if (row.id == 0) {
        if (aside)
          added.append({student.code, "LAN1", row.component + ' ' + unit, row.lan, *row.value});
        else
          added.append({student.code, unit, row.component, row.lan, *row.value});
        continue;
      }
      const auto old = std::ranges::find(before, row.id, &MarkRow::id);
      if (old->value != row.value || old->lan != row.lan) changed.append({*row.value, row.lan, row.id});
    }
    for (const MarkRow& row : before)
      if (std::ranges::find(after, row.id, &MarkRow::id) == after.end()) removed.append(sql::Params{row.id});
  }

  int count() const { return int(added.size() + changed.size() + removed.size()); }

  void save(const QString& major) const {
    if (count() == 0) return;
    const QString table = db().table("udediem" + major);
    if (!removed.isEmpty()) db().execMany("delete from " + table + " where ID = ?", removed);
    if (!changed.isEmpty()) db().execMany("update " + table + " set diem = ?, lan = ? where ID = ?", changed);
    if (!added.isEmpty())
      db().execMany("insert into " + table + " (mahs, mahp, maheso, lan, diem) values (?, ?, ?, ?, ?)",
                    added);
  }
};

}  // namespace

QList<FormulaFailure> TinhLaiDiemLop(const QStringList& students, const QStringList& units, bool withSetAside,
                                     int* changedMarks) {
  const MarkBook book = loadMarks(students, {.units = units});
  std::map<QString, MarkFormulas> compiled;  // by formula code
  std::map<QString, TableChanges> changes;   // by major
  QList<FormulaFailure> failures;
  for (const QString& unit : units) {
    QHash<QString, QString> failed;
    for (const StudentMarks& student : book) {
      const FormulaSet* set = student.major().formulasOf(unit);
      if (!set) continue;
      const QString& code = student.major().courses[unit].formulaSet;
      const MarkFormulas& formulas = compiled.try_emplace(code, *set).first->second;
      for (const bool aside : {true, false}) {
        const UnitMarks& rows = student.marks(unit, aside);
        if (CoDiemThanhPhan(rows)) continue;
        if (aside && !(withSetAside && GetLoaiMienThi(student, unit) == Process::Restudied)) continue;
        changes[student.major().major].collect(student, unit, aside, rows,
                                               formulas.recompute(rows, aside, failed));
      }
    }
    for (const auto& [component, reason] : failed.asKeyValueRange())
      failures.append({unit, component, reason});
  }
  sql::Transaction transaction(db());
  int changed = 0;
  for (const auto& [major, rows] : changes) {
    rows.save(major);
    changed += rows.count();
  }
  transaction.commit();
  if (changedMarks) *changedMarks = changed;
  return failures;
}

}  // namespace grades
