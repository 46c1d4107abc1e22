#pragma once
#include <QDate>
#include <QList>
#include <optional>

#include "rules/common/joining.h"
#include "rules/common/persons/listedstudents.h"

namespace moodle {

struct Quiz {
  qint64 id = 0, course = 0;
  qint64 module = 0;  ///< its place on the course's page
  QString name;
  QString intro;  ///< without mark-up
  QString password;
  double minutes = 0;
  QDate day;  ///< on which it opens, if any
  bool open = true;

  bool operator==(const Quiz&) const = default;
};
/// By name.
QList<Quiz> quizzesOf(qint64 course);
int CountQuizQuestions(qint64 quiz);

/// Writes what the user changed. On another day it opens at the same hour, and its closing time moves by as
/// many days; without a day both stay.
void SaveQuizSettings(Edited<Quiz>& quiz);

// For installations before release 2; later ones make and delete their quizzes themselves.

/// Gives the quiz's id; that of the course's quiz with the same name and time where there is one already.
qint64 CreateQuizOld(const Quiz& quiz);
void DeleteQuiz(const Quiz& quiz);

struct Question {
  struct Answer {
    QString text;
    double share = 0;  ///< of the question's points; above 0 for a right answer
  };
  QString name;
  bool isRandom = false;  ///< drawn for each attempt, so it has no text
  QString text;
  QList<Answer> answers;
};
/// With the right answers, so it takes the right to edit.
QList<Question> questionsOf(const Quiz& quiz);

struct Score {
  std::optional<double> correct;  ///< raw score of the attempt that gave the grade
  double grade = 0;               ///< on the quiz's own scale
  double outOfTen = 0;
  std::optional<double> converted;  ///< see `ConvertScore60`
};
struct Result {
  ListedStudent student;
  QString lastAddress;
  std::optional<Score> score;  ///< nothing for who didn't take the quiz
};
/// Of every student under a node of the tree, and behind them of those who study the unit again there.
QList<Result> resultsOf(qint64 quiz, const QString& node);

/// 60 % of the questions earn 5 and all of them 10, evenly on both sides.
double ConvertScore60(double correct, int questions);

}  // namespace moodle
