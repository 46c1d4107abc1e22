#pragma once
#include "rules/common/joining.h"
#include "rules/common/replacing.h"
#include "rules/grades/standing/conduct.h"

// The conduct of a term as the class and the student assess it, criterion by criterion, with rewards and
// discipline; and the marks of years and of the course that follow from it.

namespace attendance {

/// Components of the points: "D1" to "D5" are the class's scores, "D11" to "D51" the student's own.
inline constexpr char kReward[] = "TDKT", kPenalty[] = "TDKL";
inline constexpr int kMostCriteria = 5;
QString classScore(int criterion);
QString selfScore(int criterion);
/// The new regulation has one criterion less.
int criteriaCounted(const QString& code);

struct TermConduct {
  QHash<QString, double> points;  ///< by component; what is empty has no entry
  std::optional<double> classSum, selfSum;
  std::optional<double> score;  ///< 100 at the most
  grades::ConductRank rank;     ///< of the score, with the term's discipline
  grades::DisciplineSummary discipline;
  QString rewardReason, disciplineReason, note;
  std::optional<double> average;  ///< of the term's course units once it is over, when it was asked for

  std::optional<double> pointsOf(const QString& component) const;
};
/// What happened, by the last record of the term that counts, else as it was typed beside the points.
QHash<QString, QString> disciplineReasons(const QStringList& students, int term);

enum class WithAverage : bool { No, Yes };
/// By student, with a fixed number of statements for each major.
QHash<QString, TermConduct> loadConduct(const QStringList& students, int term, WithAverage = WithAverage::No);

inline constexpr char kNoMarkTable[] = "Chưa có bảng điểm của ngành này";

struct ConductEdit {
  enum class Of : quint8 { Points, RewardReason, DisciplineForm, DisciplineReason, Note, Totals, Nothing };
  QString student;
  Of of = Of::Nothing;
  QString text;  ///< component of the points, code of the form, or the words
  std::optional<double> points;
  std::optional<TermConduct> seen = {};  ///< what the user saw; refused where a colleague has changed it
};
/// Stores the edits of a class's students with the rank that follows, all or nothing. Points, and who asks
/// for the totals, renew the sums and the score, too. Before the class has given points there is no score,
/// but one that was entered as a whole; where the edits bring the first points, it throws `WouldReplace`. An
/// empty form deletes the one discipline record that `TermConduct::discipline` names.
void storeConduct(const QString& command, const QString& classCode, int term, const QList<ConductEdit>& edits,
                  const Replacing& replacing = {});

/// What a student wrote about the criteria, by their codes.
QHash<QString, QString> criterionReasons(const QString& student, int term);
void saveCriterionReason(const QString& student, int term, const QString& criterion, Edited<QString>& reason);

/// Reads no more than conduct needs.
grades::MarkBook loadConductBook(const QStringList& students);

}  // namespace attendance
