#include "rules/grades/book/marks.h"

#include <algorithm>

#include "rules/common/texts/celltexts.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// A row that only carries a note beside the final mark.
bool isNote(const MarkRow& row) {
  return row.component.compare(QLatin1String("GHICHU"), Qt::CaseInsensitive) == 0;
}

/// The row that counts for a sitting: one that holds a mark; of several the first component's.
const MarkRow* rowOf(const UnitMarks& rows, int lan) {
  const MarkRow* found = nullptr;
  for (const MarkRow& row : rows) {
    if (row.lan != lan || isNote(row)) continue;
    if (!found || (row.value && !found->value) ||
        (row.value.has_value() == found->value.has_value() && row.component < found->component))
      found = &row;
  }
  return found;
}

/// Sittings that each `MarkKind` reads; of several the best mark counts.
constexpr int kSittings[][3] = {
    {Lan::Final},       {Lan::FirstAverage}, {Lan::First, Lan::Second, Lan::Third},
    {Lan::Assessment},  {Lan::First},        {Lan::Second},
    {Lan::AfterRetake}, {Lan::Third},        {Lan::Second, Lan::Third},
};

const FormulaSet* formulaOf(const StudentMarks& student, const QString& unit) {
  return student.rules ? student.major().formulasOf(unit) : nullptr;
}

/// Formulas of short courses may keep no average after the first sitting.
bool keepsFirstAverage(const StudentMarks& student, const QString& unit) {
  const FormulaSet* formula = formulaOf(student, unit);
  return !formula || (!formula->byTests && formula->ofWeight(Lan::FirstAverage));
}

bool isExamined(const StudentMarks& student, const QString& unit) {
  const FormulaSet* formula = formulaOf(student, unit);
  return !formula || formula->isExamined();
}

bool leavesPassMarksAside(const StudentMarks& student) {
  return student.rules && student.regulation().by22() && student.options().cTBHS3;
}

bool isTested(const StudentMarks& student, const QString& unit) {
  const FormulaSet* formula = formulaOf(student, unit);
  return !formula || formula->ofWeight(Lan::Assessment);
}

/// The first average tells nothing without the mean of the tests: who has sat the exam once has his final
/// mark in its place. Sheets judge by what they show.
bool lacksFirstAverage(const StudentMarks& student, const QString& unit, const UnitMarks& rows) {
  const auto mark = [&](int lan) {
    const MarkRow* row = rowOf(rows, lan);
    return row && !(row->computed && row->value == 0) ? row->value : std::nullopt;
  };
  return student.rules && !mark(Lan::Assessment) && mark(Lan::Final) && mark(Lan::First) > 0 &&
         !mark(Lan::Second) && !mark(Lan::Third) && (isTested(student, unit) || !mark(Lan::FirstAverage));
}

}  // namespace

QString shownMark(std::optional<double> mark, const QString& pattern) {
  return numberText(mark, pattern == u"0" && mark < kPass ? "0.#" : pattern);
}

QString Mark::text() const { return numberText(value, "0.0"); }

Mark GetDiemMon(const StudentMarks& student, const QString& unit, MarkKind kind, bool aside) {
  if (kind == MarkKind::FirstAverage && !keepsFirstAverage(student, unit)) kind = MarkKind::Final;
  const UnitMarks& rows = student.marks(unit, aside);
  Mark mark = GetDiemMon(rows, kind, aside);
  if (kind == MarkKind::FirstAverage && lacksFirstAverage(student, unit, rows))
    mark.value = GetDiemMon(rows, MarkKind::Final, aside).value;
  if (kind == MarkKind::FirstSitting && !mark.value && !isExamined(student, unit)) {
    mark = GetDiemMon(rows, MarkKind::Final, aside);
    mark.fromFinal = true;
  }
  return mark;
}

Mark GetDiemMon(const UnitMarks& rows, MarkKind kind, bool aside) {
  Mark mark;
  const MarkRow* row = nullptr;
  for (const int lan : kSittings[int(kind)]) {
    if (lan == 0) break;
    row = rowOf(rows, lan);
    if (row && row->value) mark.value = std::max(mark.value.value_or(*row->value), *row->value);
  }
  if (mark.value) mark.value = sys::roundHalfUp(*mark.value, 1);
  if (kSittings[int(kind)][1] != 0) return mark;  // no single row, so no result text
  if (row) mark.result = row->result;
  if (aside) return mark;

  if ((kind == MarkKind::FirstAverage || kind == MarkKind::FirstSitting) && mark.number() == 0 &&
      CoDiemThanhPhan(rows)) {
    mark.value = GetDiemMon(rows, MarkKind::Final, false).value;
    mark.fromFinal = true;
  }
  if ((kind == MarkKind::FirstSitting || kind == MarkKind::SecondSitting) && mark.number() == 0 && row &&
      row->computed)
    mark.value.reset();
  return mark;
}

std::optional<double> GetDiemCot(const StudentMarks& student, const QString& component, int lan,
                                 const QString& unit) {
  for (const MarkRow& row : student.marks(unit))
    if (row.lan == lan && row.component.compare(component, Qt::CaseInsensitive) == 0) return row.value;
  return {};
}

bool CoDiemThanhPhan(const UnitMarks& rows) {
  bool final = false;
  for (const MarkRow& row : rows) {
    if (row.value.value_or(0) <= 0) continue;
    if (row.alone) return true;
    if (row.lan == Lan::Final)
      final = true;
    else if (row.lan != Lan::None)
      return false;
  }
  return final;
}

int SittingMarks::place(int lan) {
  static constexpr std::array kPlaces{Lan::First,      Lan::Second,       Lan::Third, Lan::AfterRetake,
                                      Lan::Assessment, Lan::FirstAverage, Lan::Final};
  const auto place = std::ranges::find(kPlaces, lan);
  Q_ASSERT(place != kPlaces.end());
  return int(place - kPlaces.begin());
}

double SittingMarks::bestSitting() const {
  return std::max({(*this)[Lan::First], (*this)[Lan::Second], (*this)[Lan::Third]});
}

SittingMarks LayDiemMon22(const StudentMarks& student, const QString& unit, bool aside) {
  SittingMarks marks;
  std::optional<double> highest;  // mark of the highest sitting: the final one when there is one
  bool other = false;
  const UnitMarks& rows = student.marks(unit, aside);
  const MarkRow* final = rowOf(rows, Lan::Final);
  const bool alone = final && final->alone && final->value > 0;
  for (const int lan : {Lan::Final, Lan::FirstAverage, Lan::Assessment, Lan::AfterRetake, Lan::Third,
                        Lan::Second, Lan::First}) {
    if (alone && lan != Lan::Final && lan != Lan::FirstAverage) break;
    const MarkRow* row = rowOf(rows, lan);
    if (!row || !row->value) continue;
    marks.set(lan, row->value);
    if (lan == Lan::Final) marks.result = row->result;
    if (!highest) highest = row->value;
    if (lan != Lan::Final && *row->value > 0) other = !alone;
  }
  if (highest.value_or(0) > 0 && !other) {
    marks.finalOnly = true;
    for (const int lan : {Lan::First, Lan::Assessment, Lan::FirstAverage})
      if (marks[lan] <= 0) marks.set(lan, highest);
    for (const int lan : {Lan::Second, Lan::Third, Lan::AfterRetake})
      if (marks.mark(lan)) marks.set(lan, highest);
  }
  if (!keepsFirstAverage(student, unit) || lacksFirstAverage(student, unit, rows))
    marks.set(Lan::FirstAverage, marks.mark(Lan::Final));
  if (!marks.mark(Lan::First) && !isExamined(student, unit)) marks.set(Lan::First, marks.mark(Lan::Final));
  if (!marks.mark(Lan::Assessment))
    marks.needsTests = isTested(student, unit) && !GetDiemMon(rows, MarkKind::Final, aside).passes();
  // Results that absences gave stay; only they tell a share.
  if (leavesPassMarksAside(student) && !marks.result.contains(u'%')) marks.result.clear();
  return marks;
}

bool hasBan(const UnitMarks& rows) {
  return std::ranges::any_of(rows,
                             [](const MarkRow& row) { return row.component == u"CAMTHI" && row.value == 1; });
}

QString GetCamThiText(const StudentMarks& student, const QString& unit) {
  // Where he had no mark before, the new study stands in its place.
  const bool again = studiesAgain(student, unit) && student.setAside.contains(unit);
  const SittingMarks marks = LayDiemMon22(student, unit, again);
  const Regulation& regulation = student.regulation();
  const bool fails = !marks.finalOnly && !marks.passes() &&
                     marks.failsTests(passMarks(regulation, regulation.isNew).process);
  if (fails && marks.mark(Lan::Assessment)) return "C.Thi-Điểm TBKT<5";
  return fails || hasBan(student.marks(unit, again)) ? "C.Thi-Thiếu cột điểm" : QString();
}

double GetDiemLonNhat(const QString& text) {
  if (text.isEmpty()) return 10;
  double best = 0;
  for (const QString& part : text.split(u'/')) best = std::max(best, sys::parseNumber(part).value_or(0));
  return best;
}

Process GetLoaiMienThi(const StudentMarks& student, const QString& unit, QString* note) {
  const auto entry = student.process.constFind(unit);
  const bool found = entry != student.process.constEnd();
  Process state = found ? entry->state : Process::Normal;
  if (found && entry->restudied && state == Process::Normal) state = Process::Restudied;
  // Of whoever studies again the new exam is deferred, and what he had counts.
  if (found && entry->studiesAgain && state == Process::Deferred) state = Process::Normal;
  if (note) *note = state == Process::Normal ? QString() : entry->note;
  return state;
}

bool isRestudied(const StudentMarks& student, const QString& unit) {
  const auto entry = student.process.constFind(unit);
  return entry != student.process.constEnd() && entry->restudied && entry->state != Process::Exempt;
}

bool studiesAgain(const StudentMarks& student, const QString& unit) {
  const auto entry = student.process.constFind(unit);
  return entry != student.process.constEnd() && entry->studiesAgain;
}

bool IsMienThi(const StudentMarks& student, const QString& code) {
  const auto entry = student.process.constFind(code);
  return entry != student.process.constEnd() && entry->withoutKind;
}

bool CoMienThi(const StudentMarks& student, const QString& code) {
  const QString wanted = code.trimmed();
  if (wanted.size() > 6) return GetLoaiMienThi(student, wanted) == Process::Exempt;
  const QString component = wanted.startsWith(u'T') ? wanted : "TN" + wanted;
  return GetLoaiMienThi(student, component) == Process::Exempt || IsMienThi(student, component);
}

bool hasSat(const StudentMarks& student, const QString& unit, bool aside) {
  if (student.marks(unit, aside).empty()) return false;
  for (const MarkKind kind : {MarkKind::FirstSitting, MarkKind::SecondSitting, MarkKind::ThirdSitting})
    if (GetDiemMon(student, unit, kind, aside).value) return true;
  return !formulaOf(student, unit) && GetDiemMon(student, unit, MarkKind::Final, aside).value;
}

bool hasSat(const StudentMarks& student, const QString& unit) {
  return hasSat(student, unit, false) || hasSat(student, unit, true);
}

bool awaitsExam(const StudentMarks& student, const QString& unit) {
  return std::ranges::any_of(student.rules->open, [&](const QString& planned) {
    const QStringList units = student.major().unitsFor(planned);
    return units.contains(unit) &&
           std::ranges::none_of(units, [&](const QString& one) { return hasSat(student, one); });
  });
}

}  // namespace grades
