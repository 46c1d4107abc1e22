#pragma once
#include "rules/online/moodle/courses.h"
#include "rules/online/moodle/quizzes.h"
#include "windows/online/sitewindow.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QRadioButton;
namespace ui {
class DateBox;
}

/// "Tổ chức kỳ thi trắc nghiệm": a major's courses, their quizzes, and the settings of one.
class QuizPage : public SitePage {
  Q_OBJECT
 public:
  QuizPage();
  void start() override;
  void enter() override;
  void LoadQuizUnits(const QString& major);

  /// The chosen quiz as it is stored, and its course.
  const std::optional<moodle::Quiz>& quiz() const { return quiz_; }
  const moodle::Course& course() const { return course_; }
  /// What stands over its results: name and day; then the unit, the tree's node, questions and time.
  QString quizHeading() const;
  QString courseHeading(const QString& node) const;

 signals:
  void quizChanged();

 private:
  static const ToolOf<QuizPage> kTools[];
  QWidget* makeEditor();
  void loadUnits();
  void LoadCourseQuizzes(qint64 chosenQuiz = 0);
  void ApplyClosedQuizFilter();
  void ShowQuizDetails(const std::optional<moodle::Quiz>& quiz);
  void fillBoxes(const moodle::Quiz& quiz);
  const moodle::Quiz& chosenQuiz() const;
  moodle::Quiz quizWith(qint64 id) const;
  static void goTo(grid::Grid& list, qint64 id);
  moodle::Quiz typedQuiz() const;
  void createQuiz();
  void saveQuiz();
  bool save() override;
  void deleteQuiz();
  void ExportQuizToExcel();

  grid::Grid *courseList_, *quizList_;  ///< the ids of their rows are Moodle's
  QCheckBox* hideClosed_;
  QWidget* editor_;
  QLineEdit *word_, *name_, *intro_, *minutes_, *password_;
  ui::DateBox* day_;
  QRadioButton *open_, *closed_;
  QLabel* count_;

  bool isModern_ = true;
  QList<moodle::Course> courses_;
  QList<moodle::Quiz> quizzes_;
  moodle::Course course_;
  std::optional<moodle::Quiz> quiz_;
};
