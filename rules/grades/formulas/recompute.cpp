#include "rules/grades/formulas/recompute.h"

#include <algorithm>
#include <map>

#include "rules/common/database.h"
#include "rules/common/persons/markcopies.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/formulas/markrow.h"
#include "system/numberformat.h"
#include "widgets/progress.h"

namespace grades {
namespace {

/// Mean of the tests; nothing without a test above 0.
std::optional<double> testMean(const UnitMarks& rows) {
  double sum = 0;
  int count = 0;
  for (const MarkRow& row : rows) {
    const int weight = testCoefficient(row.component);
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

}  // namespace

struct MarkFormulas::Step {
  QString component;
  QString pattern;
  double weight = 0;
  /// By the sitting that is the best. Only the final mark has more than the first, one for each sitting that
  /// the unit's formula knows.
  Formula formulas[3];
  QString failure;  ///< why the formula can never be used

  const Formula& withBestSitting(const UnitMarks& rows, bool aside) const {
    static constexpr MarkKind kSittings[] = {MarkKind::FirstSitting, MarkKind::SecondSitting,
                                             MarkKind::ThirdSitting};
    int best = 0;
    double bestMark = GetDiemMon(rows, kSittings[0], aside).number();
    for (const int sitting : {1, 2}) {
      const double mark =
          formulas[sitting].isEmpty() ? 0 : GetDiemMon(rows, kSittings[sitting], aside).number();
      if (mark <= bestMark) continue;
      best = sitting;
      bestMark = mark;
    }
    return formulas[best];
  }

  /// Nothing when there is nothing to compute. Throws `FormulaError`.
  std::optional<double> value(const UnitMarks& rows, bool aside) const {
    if (weight == Lan::Assessment) return testMean(rows);
    if (!failure.isEmpty()) throw FormulaError(failure);
    return withBestSitting(rows, aside).value([&](const QString& operand) {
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
        else if (sitting == Lan::First)
          formula = Formula(row.text);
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
  const bool isTaught = std::ranges::any_of(rows, [&](const MarkRow& row) {
    return row.value && std::ranges::none_of(steps_, [&](const Step& step) {
             // Without tests their mean is a typed mark.
             return step.weight != Lan::Assessment &&
                    step.component.compare(row.component, Qt::CaseInsensitive) == 0;
           });
  });
  for (const Step& step : steps_) {
    const int lan = int(step.weight);
    const auto row = findRow(rows, step.component);
    if (lan == Lan::AfterRetake && !GetDiemMon(rows, MarkKind::SecondSitting, aside).value) {
      if (row != rows.end() && row->lan == lan) rows.erase(row);
      continue;
    }
    if (row == rows.end() && !isTaught) continue;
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

/// What a student's recomputed rows change in the mark table. Rows are found by what they mean, not by their
/// number, so that the twin of a doubled one changes with it.
struct TableChanges {
  QList<sql::Params> added, changed, removed;

  void collect(const StudentMarks& student, const QString& unit, bool aside, const UnitMarks& before,
               const UnitMarks& after) {
    const auto keyOf = [&](const MarkRow& row) {
      return aside ? sql::Params{student.code, "LAN1", row.component + ' ' + unit}
                   : sql::Params{student.code, unit, row.component};
    };
    for (const MarkRow& row : after) {
      const auto old = std::ranges::find(before, row.id, &MarkRow::id);
      if (old == before.end())
        added.append(sql::Params{*row.value, row.lan} + keyOf(row));
      else if (old->value != row.value || old->lan != row.lan)
        changed.append(sql::Params{*row.value, row.lan} + keyOf(row));
    }
    for (const MarkRow& row : before)
      if (std::ranges::find(after, row.id, &MarkRow::id) == after.end())
        removed.append(sql::Params{row.lan} + keyOf(row));
  }

  int count() const { return int(added.size() + changed.size() + removed.size()); }

  void save(const QString& major) const {
    if (count() == 0) return;
    const QString table = db().table("udediem" + major);
    const QString ofKey = "mahs = ? and mahp = ? and maheso = ?";
    db().execMany("delete from " + table + " where lan = ? and " + ofKey, removed);
    db().execMany("update " + table + " set diem = ?, lan = ? where " + ofKey, changed);
    db().execMany("insert into " + table + " (diem, lan, mahs, mahp, maheso) values (?, ?, ?, ?, ?)", added);
  }
};

}  // namespace

QList<FormulaFailure> TinhLaiDiemLop(const QStringList& students, const QStringList& units, bool withSetAside,
                                     int* changedMarks,
                                     const std::function<bool(const QString&, const QString&)>& isWanted) {
  sql::Transaction transaction(db());
  lockMarks(students);
  const MarkBook book = loadMarks(students, {.units = units});
  std::map<QString, MarkFormulas> compiled;  // by formula code
  std::map<QString, TableChanges> changes;   // by major
  QList<FormulaFailure> failures;
  for (const QString& unit : units) {
    QHash<QString, QString> failed;
    for (const StudentMarks& student : book) {
      const FormulaSet* set = student.major().formulasOf(unit);
      if (!set || (isWanted && !isWanted(student.code, unit))) continue;
      ui::stillWorking();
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
