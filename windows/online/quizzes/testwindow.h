#pragma once
#include "windows/online/sitewindow.h"

class QuizPage;

/// "Quản trị Thi trắc nghiệm": accounts, courses and quizzes of the school's Moodle site, and their results.
class frmAdmin_TracNghiem : public SiteWindow {
  Q_OBJECT
 public:
  frmAdmin_TracNghiem();

 private:
  void prepare(bool byButton) override;
  void tabChosen(const QString& key) override;

  QuizPage* quizzes_;
};
