#include "reportlib/transcripts/marktables.h"

#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/conduct.h"

using namespace grades;
using report::Align;

namespace books {

int plannedYears(const StudentMarks& marks) {
  const QList<PlannedUnit>& plan = marks.rules->plan;
  return plan.isEmpty() ? 0 : yearOfTerm(plan.last().term);
}

QString yearTitle(const kit::Student& student, int year) {
  return QString("NĂM THỨ %1  (NIÊN KHÓA  %2)").arg(year).arg(student.schoolYear(year));
}

QList<kit::Column> unitColumns(int name, int tests, int sitting, int final) {
  const QString results = "Kết quả học tập MH/MĐ", exam = results + "|Kiểm tra hết môn";
  return {{"Môn học/Mô đun", name, Align::Left},
          {"Kiểm tra định kỳ", tests, Align::Centre, results},
          {"Lần1", sitting, Align::Centre, exam},
          {"Lần2", sitting, Align::Centre, exam},
          {"Tổng kết", final, Align::Centre, results}};
}

kit::Rows unitRows(const StudentMarks& marks, Period period, const kit::ClassTests& tests,
                   const QString& separator) {
  kit::Rows rows;
  for (const PlannedUnit& unit : results::unitsOf(marks, period)) {
    const QString& code = unit.course.code;
    const QStringList sittings = kit::GetCacLanThi(marks, code);
    rows.append({{QString("%1. ").arg(rows.size() + 1) + unit.course.name,
                  tests.GetDiemThanhPhan(marks, code, separator), sittings[0], sittings[1],
                  kit::shortFinalMarkText(marks, code)}});
  }
  return rows;
}

results::Figure markedFigure(const StudentMarks& marks, Period period) {
  const results::Figure figure = results::periodFigure(marks, period);
  return figure.mark.toDouble() > 0 ? figure : results::Figure();
}

kit::Rows yearResultRows(const StudentMarks& marks, int year, bool filled) {
  const Period period = Period::year(year);
  const bool marked = averageOf(marks, period) > 0;
  QStringList texts(3);
  if (filled && marked)
    texts = {results::periodFigure(marks, period).rank, results::conductOf(marks, period).rank,
             GetKyLuat(marks, period, true).text};
  texts << (filled ? results::yearStatus(marks, year, marked) : QString());
  kit::Rows rows;
  for (const char* caption :
       {"Xếp loại học tập:", "Xếp loại rèn luyện:", "Khen thưởng, kỷ luật:", "Kết quả:"})
    rows.append({{caption, {texts[rows.size()], 4, Align::Left}}, kit::Row::Heading});
  return rows;
}

TestedUnit::TestedUnit(const StudentMarks& marks, const QString& unit, const kit::ClassTests& classTests)
    : results{kit::GetCacLanThi(marks, unit).first(), GetDiemMon(marks, unit, MarkKind::SecondSitting).text(),
              kit::finalMarkText(marks, unit)} {
  for (const std::optional<double>& mark : classTests.marks(marks, unit)) {
    tests << kit::markText(mark);
    given += mark.has_value();
  }
  while (!tests.isEmpty() && tests.last().isEmpty()) tests.removeLast();
}

QList<kit::Cell> TestedUnit::testCells(int first, int last) const {
  QList<kit::Cell> cells;
  for (int number = first; number <= last; ++number) cells << tests.value(number - 1);
  return cells;
}

QList<kit::Column> testColumns(int first, int last, int width) {
  QList<kit::Column> columns;
  for (int number = first; number <= last; ++number)
    columns.append(
        {QString("L%1").arg(number), width / (last - first + 1), Align::Centre, "Điểm kiểm tra định kỳ"});
  return columns;
}

}  // namespace books
