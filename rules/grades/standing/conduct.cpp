#include "rules/grades/standing/conduct.h"

#include <map>

#include "system/numberformat.h"

namespace grades {
namespace {

constexpr double kHighest = 100;

/// The scores of the terms. Without points from the class a term has one only where it was entered as a
/// whole: the student's own points, rewards and penalties wait for the class's, though totals of these alone
/// were stored once.
std::map<int, double> termScores(const StudentMarks& student, Period period) {
  struct Term {
    std::optional<double> total;
    bool assessed = false;
    double besides = 0;
  };
  std::map<int, Term> terms;
  for (const MarkRow& row : student.marks("RLHK")) {
    if (!row.value || !period.holds(row.lan)) continue;
    Term& term = terms[row.lan];
    const QString component = row.component.trimmed().toUpper();
    if (component == u"TC") term.total = row.value;
    if (component == u"TDKT") term.besides += *row.value;
    if (component == u"TDKL") term.besides -= *row.value;
    term.assessed |= component.size() == 2 && component.startsWith(u'D');
  }
  std::map<int, double> scores;
  for (const auto& [number, term] : terms)
    if (term.total && (term.assessed || (*term.total > 0 && *term.total != term.besides)))
      scores[number] = std::min(*term.total, kHighest);
  return scores;
}

/// The scores of a school year's terms.
struct ScoredYear {
  double sum = 0, weights = 0;
};
std::map<int, ScoredYear> scoredYears(const StudentMarks& student, Period period) {
  std::map<int, ScoredYear> years;
  for (const auto& [term, score] : termScores(student, period)) {
    const double weight = term % 2 != 0 ? student.major().firstTermWeight : student.major().secondTermWeight;
    ScoredYear& year = years[(term + 1) / 2];
    year.sum += score * weight;
    year.weights += weight;
  }
  return years;
}

int whole(double mark) { return int(sys::roundHalfUp(mark, 0)); }

const Category* formOf(const MajorRules& rules, const QString& code) {
  const auto item = std::ranges::find(rules.disciplineForms, code, &Category::code);
  return item == rules.disciplineForms.end() ? nullptr : &*item;
}

/// How far discipline lowers a conduct mark: from `from` on it becomes `to`. The first line that holds
/// counts.
struct Lowering {
  int level;  ///< from this level on
  int from;
  int to;
  bool noted;
};
constexpr Lowering kNewLowerings[] = {{4, 50, 49, false}, {1, 70, 69, true}};
constexpr Lowering kOldLowerings[] = {{1, 60, 59, true}};

const Scale& ranksOf(const MajorRules& rules, bool newRegulation) {
  return newRegulation ? rules.conductNew : rules.conduct;
}

}  // namespace

std::optional<int> GetDiemRenLuyen(const StudentMarks& student, Period period) {
  const std::map<int, ScoredYear> years = scoredYears(student, period);
  if (years.empty()) return {};
  double sum = 0, weights = 0;
  int last = 0;
  for (const auto& [number, year] : years) {
    last = whole(year.sum / year.weights);
    const double weight = student.major().yearWeights.value(number);
    sum += last * weight;
    weights += weight;
  }
  return weights > 0 ? whole(sum / weights) : last;
}

double TongDiemTieuChiRL(const StudentMarks& student, int term) {
  double sum = 0;
  for (const MarkRow& row : student.marks("RLHK"))
    if (row.lan == term) sum += row.value.value_or(0);
  return sum;
}

ConductRank XepLoaiRenLuyen(const MajorRules& rules, bool newRegulation, std::optional<double> mark,
                            int disciplineLevel) {
  if (!mark) return {};
  ConductRank rank{.name = " ", .mark = whole(*mark)};
  if (rules.options.habacrenluyen) {
    const std::span<const Lowering> lowerings =
        newRegulation ? std::span<const Lowering>(kNewLowerings) : std::span<const Lowering>(kOldLowerings);
    for (const Lowering& lowering : lowerings) {
      if (disciplineLevel < lowering.level || rank.mark < lowering.from) continue;
      rank.mark = lowering.to;
      if (lowering.noted) rank.note = "Hạ bậc xếp loại do kỷ luật";
      break;
    }
  }
  if (const Category* item = itemAt(ranksOf(rules, newRegulation), rank.mark)) {
    rank.name = item->name;
    rank.item = item->code;
  }
  return rank;
}

Scale conductScale(const QString& code) { return loadScale(IsQuyDinhMoi(code) ? "R3" : "RL"); }

QString MoTaThangRenLuyen(const MajorRules& rules, bool newRegulation) {
  QStringList entries;
  for (const Category& rank : ranksOf(rules, newRegulation))
    entries.append(rank.name + " >= " + sys::formatNumber(rank.weight, {}));
  return entries.join(newRegulation ? ";    " : "; ");
}

DisciplineSummary GetKyLuat(const StudentMarks& student, Period period, bool countedOnly,
                            DisciplineText text) {
  DisciplineSummary summary;
  QStringList entries;
  bool found = false, leaves = false;
  for (const DisciplineRecord& record : student.discipline) {
    if (countedOnly && !record.counted) continue;
    // Who must leave in a term also counts where only the terms before it are listed.
    const bool inPeriod = period.isYear() ? period.holds(record.term) : record.term == period.number();
    if (record.leaves && inPeriod && !period.isWholeCourse()) leaves = true;
    if (!period.holds(record.term)) continue;
    found = true;
    const Category* form = formOf(student.major(), record.form);
    if (!form) continue;
    const bool heavier = form->weight > summary.level;
    if (heavier) summary.level = int(form->weight);
    if (text == DisciplineText::HeaviestOnly) {
      if (heavier) entries = {form->name};
      continue;
    }
    summary.form = form->code;
    summary.formName = form->name;
    entries.append(form->name + QString(" (Kỳ:%1)").arg(record.term));
  }
  if (found && leaves) summary.level = 3;
  summary.text = entries.join("; ");
  return summary;
}

}  // namespace grades
