#pragma once
#include "windows/online/quizzes/accountlist.h"
#include "windows/online/sitewindow.h"

/// "Đăng ký thi trắc nghiệm": the units of a major become courses, and accounts are enrolled in them.
class CoursePage : public SitePage {
  Q_OBJECT
 public:
  CoursePage();
  void start() override;
  void enter() override;

 signals:
  void majorRead(const QString& major);

 private:
  static const ToolOf<CoursePage> kTools[];
  void loadUnits();
  void LoadUnitsOfMajor();
  void RegisterTickedUnits();
  void loadAccounts();
  void LoadCourseAccounts();
  void EnrolTickedAccounts();
  void EnrolMajorAccounts();
  void UnenrolTickedAccounts();
  qint64 chosenCourse() const;
  QString chosenName() const { return units_->text(units_->currentRow(), "TenHP"); }

  grid::Grid* units_;  ///< a row's id is its course
  AccountList *enrolled_, *accounts_;
  QString major_;
  qint64 enrolledIn_ = 0;  ///< the course whose accounts are shown
};
