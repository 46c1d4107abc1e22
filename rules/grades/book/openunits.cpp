#include "rules/grades/book/openunits.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/grades/book/latecomers.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/results/storedresults.h"

namespace grades {
namespace {

/// That planned unit, or the one whose place it takes; one that the plan lacks has no term.
PlannedUnit plannedAs(const ClassRules& rules, const QString& unit) {
  PlannedUnit found{0, rules.major->courses.value(unit, {.code = unit})};
  for (const PlannedUnit& planned : rules.plan) {
    if (planned.course.code == unit) return planned;
    if (rules.major->unitsFor(planned.course.code).contains(unit)) found = planned;
  }
  return found;
}

bool countsFor(const StudentMarks& student, const PlannedUnit& planned, Period period) {
  return student.takes(planned.course) && counts(GetLoaiMienThi(student, planned.course.code), period);
}

bool isOpenFor(const StudentMarks& student, const PlannedUnit& planned, Period period) {
  return period.holds(planned.term) && !planned.course.conditional &&
         student.rules->open.contains(planned.course.code) && countsFor(student, planned, period);
}

bool hasOpenUnits(const StudentMarks& student, Period period) {
  return !student.rules->open.isEmpty() &&
         std::ranges::any_of(student.rules->plan,
                             [&](const PlannedUnit& planned) { return isOpenFor(student, planned, period); });
}

/// The exams that he never sat would count as 0. Whoever sat some of the period's last term or a later one
/// was there, but needs all of that term's if he was archived before it ended. Nor has he left before the end
/// of whom the office has saved a result that this term belongs to.
bool leftBeforeEnd(const StudentMarks& student, Period period) {
  if (!student.archived || !student.unfinished || !student.results) return false;
  int last = 0;
  for (const PlannedUnit& planned : student.rules->plan)
    if (period.holds(planned.term)) last = std::max(last, planned.term);
  const auto isSaved = [&](ResultKind kind, int number) {
    return student.results->find(student.code, kind, number) != nullptr;
  };
  const auto hasSatIt = [&](const PlannedUnit& planned) {
    return planned.term >= last &&
           std::ranges::any_of(student.major().unitsFor(planned.course.code),
                               [&](const QString& unit) { return hasSat(student, unit); });
  };
  const auto lacksIt = [&](const PlannedUnit& planned) {
    return planned.term == last && !planned.course.conditional && countsFor(student, planned, period) &&
           !hasSatIt(planned);
  };
  const QDate left = student.archivedOn;
  return last > 0 && !isSaved(ResultKind::Term, last) && !isSaved(ResultKind::Year, (last + 1) / 2) &&
         !isSaved(ResultKind::Course, 0) &&
         (std::ranges::none_of(student.rules->plan, hasSatIt) ||
          (left.isValid() && left < lastDayOfTerm(last, student.rules->code) &&
           std::ranges::any_of(student.rules->plan, lacksIt)));
}

}  // namespace

void ExamCount::add(const StudentMarks& student, const PlannedUnit& planned, const QStringList& units,
                    bool hasSat) {
  const auto isAmong = [&](const QSet<QString>& some) {
    return !some.isEmpty() && lastDayOfTerm(planned.term, student.rules->code) >= sys::today() &&
           std::ranges::any_of(units, [&](const QString& unit) { return some.contains(unit); });
  };
  const auto isBanned = [&](const QString& unit) { return GetLoaiMienThi(student, unit) == Process::Banned; };
  if (isAmong(student.unitsBefore))
    ++repeating;
  else if (!student.takes(planned.course) || !counts(GetLoaiMienThi(student, planned.course.code)))
    return;
  else if (hasSat)
    ++(isAmong(student.unitsBrought) ? bringing : examined);
  else
    ++(student.archived ? gone : std::ranges::any_of(units, isBanned) ? banned : waiting);
}

bool ExamCount::isToCome() const {
  if (waiting + examined + banned > 0) return waiting > examined;
  return repeating > 0 || (gone > 0 && bringing == 0);
}

QSet<QString> findOpenUnits(const ClassRules& rules, const std::vector<const StudentMarks*>& wholeClass) {
  QSet<QString> open;
  for (const PlannedUnit& planned : rules.plan) {
    const QStringList units = rules.major->unitsFor(planned.course.code);
    ExamCount count;
    for (const StudentMarks* student : wholeClass) {
      const auto isExamined = [&](const QString& unit) { return hasSat(*student, unit); };
      count.add(*student, planned, units, std::ranges::any_of(units, isExamined));
      if (2 * size_t(count.examined) >= wholeClass.size()) break;
    }
    if (count.isToCome()) open += planned.course.code;
  }
  return open;
}

QHash<QString, ExamCount> countExam(const QString& unit, const QHash<QString, QString>& places) {
  std::vector<StudentMarks> students = loadMarks(places.keys(), {.units = {unit}}).students();
  findUnitsBefore(students);
  const QHash<QString, int> before = sittingsBefore(unit, places.keys());
  QHash<QString, ExamCount> counts;
  for (StudentMarks& student : students) {
    const QString place = places[student.code];
    // Elsewhere only what he has sat there counts.
    if (!student.code.startsWith(place)) student.unitsBefore = student.unitsBrought = {};
    const PlannedUnit planned = plannedAs(*student.rules, unit);
    const QStringList units = student.major().unitsFor(planned.course.code);
    const auto isExamined = [&](const QString& one) {
      return sittingsOf(student, one) > before.value(student.code);
    };
    counts[place].add(student, planned, units, std::ranges::any_of(units, isExamined));
  }
  return counts;
}

QSet<QString> openUnitsOf(const StudentMarks& student) {
  QSet<QString> units;
  for (const QString& planned : student.rules->open)
    for (const QString& unit : student.major().unitsFor(planned)) units += unit;
  return units;
}

bool repeatsWithClass(const StudentMarks& student, const QString& unit) {
  return student.unitsBefore.contains(unit) && openUnitsOf(student).contains(unit);
}

bool isOpen(const StudentMarks& student, Period period) {
  return hasOpenUnits(student, period) || leftBeforeEnd(student, period);
}

QSet<QString> awaitingExam(const QStringList& students, const QString& unit) {
  QSet<QString> waiting;
  if (students.isEmpty()) return waiting;
  for (const StudentMarks& student : loadMarks(students))
    if (awaitsExam(student, unit)) waiting += student.code;
  return waiting;
}

QStringList haveFinished(const MarkBook& book, const QString& unit) {
  QStringList finished;
  for (const StudentMarks& student : book) {
    const auto hasMark = [](const MarkRow& row) { return row.value.has_value(); };
    if (studiesAgain(student, unit) || std::ranges::none_of(student.marks(unit), hasMark)) continue;
    if (GetLoaiMienThi(student, unit) == Process::Deferred) continue;
    // A class's exam says nothing of whoever takes the unit without it.
    const bool withClass = !isRestudied(student, unit) &&
                           std::ranges::any_of(student.rules->plan, [&](const PlannedUnit& planned) {
                             return student.major().unitsFor(planned.course.code).contains(unit);
                           });
    if (withClass ? !awaitsExam(student, unit) : hasSat(student, unit, false)) finished += student.code;
  }
  return finished;
}

bool isWithoutMarks(const StudentMarks& student) {
  return std::ranges::none_of(student.rules->plan, [&](const PlannedUnit& planned) {
    return countsFor(student, planned, Period::all()) && !student.rules->open.contains(planned.course.code);
  });
}

OpenClasses openClasses(const MarkBook& book, Period period) {
  OpenClasses classes;
  for (const StudentMarks& student : book)
    for (const PlannedUnit& planned : student.rules->plan)
      if (isOpenFor(student, planned, period))
        if (QStringList& units = classes[student.code.left(kClassCode)];
            !units.contains(planned.course.label()))
          units += planned.course.label();
  return classes;
}

QString unitLines(const QMap<QString, QStringList>& classes) {
  constexpr int kMostClasses = 25, kMostUnits = 4;
  QStringList lines;
  for (const auto& [code, units] : classes.asKeyValueRange())
    lines += "- " + GetLopHPInfo(code) + ": " +
             units.first(std::min<qsizetype>(units.size(), kMostUnits)).join(", ") +
             (units.size() > kMostUnits ? " ..." : "");
  if (const qsizetype more = lines.size() - kMostClasses; more > 0) {
    lines.resize(kMostClasses);
    lines += QString("... và %1 lớp khác").arg(more);
  }
  return lines.join('\n');
}

QString openText(const OpenClasses& classes) {
  return "Chưa có kết quả, vì quá nửa lớp chưa có điểm thi (chỉ tính ai phải thi):\n" + unitLines(classes);
}

Waiting waitingAmong(const MarkBook& book, Period period) {
  Waiting waiting{.classes = openClasses(book, period)};
  QHash<QString, int> surplus;  // by class, of those who wait over the others who study
  for (const StudentMarks& student : book)
    if (!student.archived) surplus[student.rules->code] += hasOpenUnits(student, period) ? 1 : -1;
  for (const StudentMarks& student : book)
    if (hasOpenUnits(student, period) || surplus[student.rules->code] > student.rules->graduates)
      waiting.students += student.code;
  return waiting;
}

}  // namespace grades
