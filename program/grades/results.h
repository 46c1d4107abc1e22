#pragma once
#include "program/grades/classification.h"

// Results of a term, a school year or the whole course, as lists, statistics and the web portal read them: the
// average and the classification, under the regulation that the student's level and mode select.

namespace grades {

enum class ResultKind : quint8 { Term = 1, Year = 2, Course = 3 };

/// Nothing but empty places where the student's regulation knows no such result.
struct PeriodResult {
  std::optional<double> average;
  QString classification;  ///< the school's name for it
};
PeriodResult resultOf(const StudentMarks& student, ResultKind kind, int number);

/// Called after each finished class, with how many of the students are done.
using ResultProgress = std::function<void(const QString& classCode, int done, int all)>;

/// Computes and stores the results of the students anew ("KQHK", "KQNH" and "KQTK" in the mark tables). Each class is
/// one transaction, so a stop on the way leaves every student with the old or the new result.
void TinhKetQuaHocKy(const QStringList& students, ResultKind kind, int number, const ResultProgress& progress = {});

/// Classification of an average under the regulation of the window that asks. `pattern` is how the window shows
/// averages. Regulation 22 computes the average itself.
Classification RecalcKetQuaSV(const StudentMarks& student, int regulation, Period period, const QString& pattern,
                              double average);

/// Deletes rows of the mark tables that belong to nobody, and final marks without a component.
void PurgeEmptyResults();

}  // namespace grades
