#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/joining.h"
#include "rules/online/portal/questions.h"

// Survey rounds: which questions are asked when and in which class sections, and what was answered.

namespace surveys {

/// Characters of a round's list of questions.
inline constexpr int kLongestQuestionList = 250;

/// The year whose rounds are offered.
int surveyYear();
void setSurveyYear(int year);
/// The round that the portal runs; 0 for none.
int currentRound();
void setCurrentRound(int round);
/// Students have to answer before they see their marks.
bool isSurveyRequired();
void setSurveyRequired(bool required);

sql::Recordset LoadDotKhaoSat(int year);
/// A date that was emptied stays as it is stored.
void SaveDotKhaoSat(sql::Recordset& rounds, const Lines& lines, int year);
/// Refuses a round in which somebody has answered.
void requireUnanswered(int round);
void deleteRound(int round);
QString roundName(int round);

QList<Question> LoadCauHoiDot(int round);
/// Behind the others; false when the round has it already.
bool AddCauHoiDot(int round, int question);
void RemoveCauHoiDot(int round, int question);

struct Tally {
  int total = 0, chosen = 0;
  QStringList texts;  ///< typed under an "other" answer
};
struct QuestionResult {
  Question question;
  QList<Tally> tallies;  ///< one for each answer
  QStringList opinions;
};
/// The questions to choose in, then those that ask for an opinion. An empty teacher or section stands for
/// all.
QList<QuestionResult> resultsOf(int round, const QString& teacher = {}, const QString& section = {});

/// A study group as the portal knows it.
struct Section {
  QString code, name;
  int students = 0;
  QString teacher;
  int round = 0;
  QString roundName;
};
/// By code, so those of a course unit stand together; those of faculties within the user's scope.
QList<Section> LoadLopHPDot();
/// Stores their teachers and rounds.
void SaveLopHPDot(QList<Edited<Section>>& sections);

}  // namespace surveys
