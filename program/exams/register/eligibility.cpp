#include "program/exams/register/eligibility.h"

#include <map>

#include "program/common/database.h"
#include "program/common/requireright.h"
#include "program/common/settings.h"
#include "program/grades/averages.h"
#include "system/numberformat.h"

using grades::Process;

namespace exams {
namespace {

/// Sittings, their halves and the averages; means of single tests don't matter here.
bool isJudged(const MarkColumn& column) {
  constexpr double kWeights[] = {0.1, 0.2, 1, 1.1, 1.2, 2, 2.1, 2.2};
  return column.weight >= grades::Lan::AfterRetake ||
         std::ranges::any_of(kWeights, [&](double weight) { return qFuzzyCompare(weight, column.weight); });
}

grades::SheetLayout layoutOf(const MarkColumns& columns) {
  QList<grades::SheetLayout::Column> layout;
  for (const MarkColumn& column : columns) {
    QString formula = column.formula;
    for (qsizetype place = 0; place < columns.size(); ++place)
      formula.replace('[' + columns[place].component + ']', QString("[C%1]").arg(place), Qt::CaseInsensitive);
    layout.append({column.weight, formula});
  }
  return grades::SheetLayout(layout, 0);
}

void unite(MarkColumns& all, const MarkColumns& more) {
  for (const MarkColumn& column : more)
    if (const auto known = std::ranges::find(all, column.component, &MarkColumn::component);
        known == all.end())
      all += column;
    else
      known->order = std::max(known->order, column.order);
  std::ranges::stable_sort(all, {}, &MarkColumn::order);
}

Standing standingOf(const grades::RegisterEntry& entry) {
  if (entry.state == Process::Restudied) return Standing::Restudy;
  if (entry.retake) return Standing::Retake;
  return entry.state == Process::Normal ? Standing::Normal : Standing(entry.state);
}

grades::Absences missedOf(const QHash<QString, grades::RegisterEntry>& entries, const QString& unit) {
  QString latest = unit;  // a group's code is the unit's, the year and a serial number
  for (auto entry = entries.begin(); entry != entries.end(); ++entry)
    if (entry.key().startsWith(unit) && entry->absences.total() > 0) latest = std::max(latest, entry.key());
  const grades::RegisterEntry entry = entries.value(latest);
  return entry.state == Process::Restudied ? grades::Absences() : entry.absences;
}

void judge(JudgedStudent& one, const grades::StudentMarks& marks, const QString& unit,
           const MarkColumns& columns, const grades::SheetLayout& layout, const grades::SheetRules& rules) {
  grades::SheetRow row{.stored = grades::LayDiemMon22(marks, unit),
                       .exempt = one.standing == Standing::Exempt,
                       .theoryMissed = double(one.missed.theory()),
                       .practiceMissed = double(one.missed.practice())};
  for (const MarkColumn& column : columns) {
    const std::optional<double> mark = markIn(marks.marks(unit), column);
    if (mark) one.marks.insert(column.component, *mark);
    row.cells += mark ? sys::formatNumber(*mark, column.format) : QString();
  }
  one.verdict = grades::GetKetQuaRow(layout, row, rules);
  for (const int place : std::as_const(one.verdict.clear)) one.marks.remove(columns[place].component);
}

}  // namespace

QString absencesCountKey(const QString& classCode) { return "xetsotietvang" + classCode.mid(8, 2); }

bool absencesCount(const QString& classCode) {
  return GetConfig(absencesCountKey(classCode), GetConfig("xetsotietvang", "1")) == "1";
}

Eligibility judgeClass(const QString& classCode, int term, const QString& unit, bool countAbsences) {
  const QList<StudiedUnit> units = unit.isEmpty() ? plannedUnits(classCode, grades::Period::term(term))
                                                  : QList{studiedUnit(classCode, unit)};
  QStringList classes{classCode}, unitCodes;
  if (!unit.isEmpty()) classes += units.first().commonExam;
  for (const StudiedUnit& studied : units) unitCodes += studied.code;

  const QList<ListedStudent> students = listStudentsOfClasses(classes);
  const grades::MarkBook book = grades::loadMarks(codesOf(students), {.units = unitCodes});
  const grades::StudyRegister entries(codesOf(students));
  const QHash<QString, MarkColumns> formulas = formulaColumns(unitCodes);
  std::map<std::pair<int, bool>, grades::SheetRules> rulesOf;  // classes of a common exam may differ

  Eligibility result;
  for (const StudiedUnit& studied : units) {
    MarkColumns columns = formulas.value(studied.code);
    columns.removeIf(std::not_fn(isJudged));
    unite(result.columns, columns);
    const grades::SheetLayout layout = layoutOf(columns);
    JudgedUnit& judged = result.units.emplace_back(JudgedUnit{studied, {}});
    for (const ListedStudent& student : students) {
      const grades::StudentMarks* marks = book.find(student.code);
      if (!marks || (studied.isGeneral && !student.takesGeneral)) continue;
      const std::pair regulation(marks->regulation().pair(), marks->regulation().isNew);
      if (!rulesOf.contains(regulation)) rulesOf[regulation] = grades::sheetRules(marks->regulation());
      grades::SheetRules rules = rulesOf[regulation];
      rules.countAbsences = countAbsences;
      rules.theoryPeriods = studied.periods.theory;
      rules.practicePeriods = studied.periods.practice;

      JudgedStudent one{.student = student, .entry = entries.entry(student.code, studied.code)};
      one.standing = standingOf(one.entry);
      one.missed = missedOf(entries.entriesOf(student.code), studied.code);
      judge(one, *marks, studied.code, columns, layout, rules);
      judged.students += one;
    }
  }
  return result;
}

void registerRepeaters(const QList<Repeater>& students, grades::Repetition repetition) {
  requireRight("ql_dk", Right::Edit);
  std::map<std::pair<QString, int>, QStringList> alike;
  for (const Repeater& one : students) alike[{one.unit, one.attempt}] += one.student;
  sql::Transaction transaction(db());
  for (const auto& [what, who] : alike) grades::DangKyThiLai(who, what.first, repetition, what.second);
  transaction.commit();
}

}  // namespace exams
