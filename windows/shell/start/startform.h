#pragma once
#include <QDialog>

class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;

/// The start form: shows which database is in use and logs the user in.
class udeStart : public QDialog {
  Q_OBJECT
 public:
  udeStart();
  void showConnection();
  /// What the log-in button does; true when the user is in.
  bool DoLogin();

 private:
  void askConnection();
  void showUpdatePage(const QString& address);
  void showStep(int step, const QString& caption);
  bool changePassword();
  QLineEdit* account_;
  QLineEdit* password_;
  QLabel* connection_;
  QProgressBar* progress_;
  QPushButton* logIn_;
};
