#pragma once
#include "windows/online/sitewindow.h"

class QCheckBox;
class QLineEdit;
class QuizPage;

/// "Xem - Chuyển điểm": the results of the quiz that is chosen in another tab, and their way into the marks.
class ResultPage : public SitePage {
  Q_OBJECT
 public:
  explicit ResultPage(const QuizPage& quizzes);
  void enter() override;

 private:
  static const ToolOf<ResultPage> kTools[];
  void LoadQuizResults();
  void showResults(const QString& node);
  void showColumns();
  void ApplyNonTakerFilter();
  void transfer();

  const QuizPage& quizzes_;
  grid::Grid* grid_;  ///< the id of a row is 1 where the student has a result
  QLineEdit* format_;
  QCheckBox* hideAbsent_;
  ui::ComboList *component_, *source_;
};
