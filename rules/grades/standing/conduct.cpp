#include "rules/grades/standing/conduct.h"

#include <map>

#include "system/numberformat.h"

namespace grades {
namespace {

/// Term marks of the student by term.
std::map<int, double> termMarks(const StudentMarks& student) {
  std::map<int, double> marks;
  for (const MarkRow& row : student.marks("RLHK"))
    if (row.component.compare(QLatin1String("TC"), Qt::CaseInsensitive) == 0)
      marks[row.lan] = row.value.value_or(0);
  return marks;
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

int GetDiemRenLuyenHK(const StudentMarks& student, int term) {
  if (term == 0) return GetDiemRenLuyenKhoa(student);
  const std::map<int, double> marks = termMarks(student);
  const auto mark = marks.find(term);
  return mark == marks.end() ? 0 : whole(mark->second);
}

int GetDiemRenLuyenNam(const StudentMarks& student, int year) {
  const std::map<int, double> marks = termMarks(student);
  const MajorRules& rules = student.major();
  double sum = 0;
  if (const auto first = marks.find(2 * year - 1); first != marks.end())
    sum += first->second * rules.firstTermWeight;
  if (const auto second = marks.find(2 * year); second != marks.end())
    sum += second->second * rules.secondTermWeight;
  return whole(sum / (rules.firstTermWeight + rules.secondTermWeight));
}

int GetDiemRenLuyenKhoa(const StudentMarks& student) {
  const std::map<int, double> marks = termMarks(student);
  double sum = 0, weights = 0, last = 0;
  for (auto term = marks.begin(); term != marks.end(); ++term) {
    const int year = (term->first + 1) / 2;
    const auto next = std::next(term);
    if (next != marks.end() && (next->first + 1) / 2 == year) continue;  // counts with the year's second term
    // A year without its second term so far stands with its first.
    last = term->first % 2 != 0 ? term->second : GetDiemRenLuyenNam(student, year);
    const double weight = student.major().yearWeights.value(year);
    sum += last * weight;
    weights += weight;
  }
  return whole(weights > 0 ? sum / weights : last);
}

double TongDiemTieuChiRL(const StudentMarks& student, int term) {
  double sum = 0;
  for (const MarkRow& row : student.marks("RLHK"))
    if (row.lan == term) sum += row.value.value_or(0);
  return sum;
}

ConductRank XepLoaiRenLuyen(const MajorRules& rules, bool newRegulation, double mark, int disciplineLevel) {
  ConductRank rank;
  rank.mark = whole(mark);
  if (rules.options.habacrenluyen) {
    const std::span<const Lowering> lowerings =
        newRegulation ? std::span<const Lowering>(kNewLowerings) : std::span<const Lowering>(kOldLowerings);
    for (const Lowering& lowering : lowerings) {
      if (disciplineLevel < lowering.level || rank.mark < lowering.from) continue;
      rank.mark = lowering.to;
      if (lowering.noted) rank.note = "Hạ bật xếp loại do kỷ luật";
      break;
    }
  }
  if (const Category* item = itemAt(ranksOf(rules, newRegulation), rank.mark)) {
    rank.name = item->name;
    rank.item = item->code;
  }
  return rank;
}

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
