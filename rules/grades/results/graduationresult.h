#pragma once
#include "rules/grades/standing/classification.h"

// What a student graduates with. Every window, statistic and paper that tells a graduation mark or class asks
// here. The diploma register tells it of whom the school has recognised, or refused though his marks
// sufficed. Of all others their marks do, under their own regulation. The window of recognition shows of
// everybody what the marks give (`LoadChoices::anew`).

namespace grades {

/// Whether a class is one that a diploma is given for.
constexpr bool isPassing(Rank rank) { return rank >= Rank::Average && rank <= Rank::Excellent; }

struct GraduationResult {
  std::optional<double> exam;  ///< the exam's mean; nothing where there was nothing to sit
  std::optional<double> mark;  ///< of course and exam together
  QString format = "0.0";      ///< the mark's decimals
  Rank code = Rank::None;      ///< the class
  ClassificationName rank;     ///< its names
  QString reason;              ///< why the class is lower than the mark, where the rule tells
};
/// By the marks only `format` is known while a subject of the exam waits for its mark. While a unit of the
/// course is open there is the exam's mean and nothing else, as for who has left after the exam.
GraduationResult graduationOf(const StudentMarks& student);

/// By his marks, or since the school has recognised him.
bool hasGraduated(const StudentMarks& student);
/// The same, for papers that also serve courses without marks. Once such a course has ended, everybody has
/// completed it who hadn't left before. Only the diploma register may refuse him.
bool hasCompleted(const StudentMarks& student);
inline const QString kNotGraduated = QStringLiteral("chưa tốt nghiệp");  ///< why somebody gets no such paper

}  // namespace grades
