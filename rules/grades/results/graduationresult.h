#pragma once
#include "rules/grades/standing/classification.h"

// What a student graduates with. Every window, statistic and paper that tells a graduation mark or class asks
// here. Whom the school has recognised, or refused though his marks sufficed, has what the diploma register
// says; all others have what their marks give under their own regulation, which the window of recognition
// shows of everybody (`LoadChoices::anew`).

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
/// The same, for papers that also serve courses without marks: once these have ended, everybody has completed
/// them who hasn't left before, or been refused in the diploma register.
bool hasCompleted(const StudentMarks& student);
inline const QString kNotGraduated = QStringLiteral("chưa tốt nghiệp");  ///< why somebody gets no such paper

}  // namespace grades
