#pragma once
#include <algorithm>

#include "rules/grades/standing/classification.h"

// The graduation exam: its components, whether it is passed, and what the graduate's diploma will say.

namespace grades {

enum class GraduationSitting : quint8 {
  Best = 0,
  First = 1,
  Retake = 2,  ///< the last one
};

struct GraduationMark {
  std::optional<double> value;  ///< as stored
  bool retaken = false;         ///< the component was sat again

  double number() const { return value.value_or(0); }
};
/// The stored result has this in place of a component when a subject was sat again.
inline constexpr char kAfterRetake[] = "9999";

/// Mark of a graduation component, given by its code with or without "TN".
GraduationMark GetDiemThiTN(const StudentMarks& student, const QString& component,
                            GraduationSitting sitting = GraduationSitting::Best);
bool isExemptFrom(const StudentMarks& student, const GraduationComponent& component);

/// Those of a class's subjects that count for a student. A topic with a mark stands for the subjects that
/// count in the mean; nobody has to take one where there are subjects.
template <class Subject>
QList<Subject> countingSubjects(QList<Subject> subjects, const auto& isExempt, const auto& bestMark) {
  const bool onlyTopics = std::ranges::all_of(subjects, &Subject::topic);
  subjects.removeIf(isExempt);
  const auto isTaken = [&](const Subject& one) { return one.topic && bestMark(one) > 0; };
  const bool topicTaken = std::ranges::any_of(subjects, isTaken);
  subjects.removeIf([&](const Subject& one) {
    if (one.topic) return !isTaken(one) && (topicTaken || !onlyTopics);
    return topicTaken && one.weight != 0;
  });
  return subjects;
}
/// What the student must pass.
QList<GraduationComponent> subjectsToPass(const StudentMarks& student);
/// Whether all of them have their marks.
bool isExamined(const StudentMarks& student);

/// Whether somebody who has marks of a later round sat a retake there: only if he had sat the subject, or
/// failed any, in one before. Nothing for who has none. `marks` are those of subjects, as they are stored.
std::optional<bool> hasRetaken(const QHash<QString, double>& marks);
/// The stored result of the graduation exam; `retaken` when it was reached after a retake.
GraduationMark GetDiemTN(const StudentMarks& student);
/// That result as the exam's mean; nothing where there is nothing to sit, or a subject waits for its mark. It
/// outlives a change of weights after the course.
std::optional<double> examMean(const StudentMarks& student);
/// The same as a question: was the graduation result reached after a retake?
bool CoThiLaiTN(const StudentMarks& student);

/// Mark of the component that counts in no mean but must be passed; 100 when the major has none.
struct ZeroWeightMark {
  double mark = 100;
  QString code;  ///< "TN" and the component, as the study-process register names it
};
ZeroWeightMark GetDiemTotNghiep(const StudentMarks& student);

/// Credits of the subjects to pass that are failed.
double TongTinChiNo(const StudentMarks& student);
/// Passed: a mean of 5, no mark below 4.5, at most one below 5 and none missing; also with nothing to sit.
bool KiemTraDatTN(const StudentMarks& student);

/// Whole-course average with the graduation components.
struct GraduationAverage {
  double value = 0;    ///< one decimal
  double credits = 0;  ///< of the course units
  int failed = 0;      ///< course units and components that are not passed
  int listed = 0;      ///< units that were failed at first or re-studied
  QString list;        ///< "Toán(4);Lý(4.5);"
};
GraduationAverage TinhDiemTBToanKhoaTN(const StudentMarks& student, Period period = Period::all());

/// Graduation classification of the intermediate level, full-time and upgrading.
struct GraduationClassification : Classification {
  bool disciplined = false;
  QString failures;  ///< summary of what failed at the first attempt
};
GraduationClassification XepLoaiTotNghiep(const StudentMarks& student, double average, double owed);
/// Of the intermediate level beside work.
Rank XepLoaiTotNghiepTN(const StudentMarks& student, double average);
/// Under the vocational regulations and in elementary trades. `demote` makes owed credits (`Rank::Denied`),
/// retakes and discipline count; `shown` are the retakes that the note names.
Classification XepLoaiTN(const StudentMarks& student, double average, double owed = 0, bool demote = false,
                         double shown = 0);

/// How many of the subjects to pass are failed. Any of them keeps the rank at `None`.
int failedComponents(const StudentMarks& student);
/// The best rank that sitting graduation components again leaves; nothing when none was sat again.
std::optional<Rank> capOfRetakes(const StudentMarks& student);

/// Whether the student may sit the graduation exam, in words; the second under options and from figures that
/// the caller has.
QString TextDuDieuKienThiTN(const StudentMarks& student);
QString TextDuDieuKienThiTN5(const GradeOptions& options, double average, const QString& failures, int count);
/// Marks from 4 to below 5 count 1, all else that is failed 1000; test-only and deferred units are counted
/// apart.
struct OwedUnits {
  int score = 0;
  int tests = 0;
  int deferred = 0;  ///< keep him from the graduation exam, but not from graduating behind it
  /// So little that he may graduate beside work.
  bool areFew() const { return (score == 0 && tests <= 2) || (score == 1 && tests == 0); }
};
OwedUnits DemMonNo(const StudentMarks& student, Period period = Period::all(),
                   MarkKind kind = MarkKind::Final);

}  // namespace grades
