#pragma once
#include <QDialog>

class QLabel;
class QProgressBar;

/// The window of an update's download: what comes from where, how much of it is there, and a button to
/// cancel.
class frmDnLoad : public QDialog {
  Q_OBJECT
 public:
  /// Loads the installer that the administrator's notice names, asks, starts it and ends the program; a user
  /// who says no keeps it for later. False when there is no sound installer; the user has been told.
  static bool ShowDownLoad(const QString& address, QWidget* owner = nullptr);

 private:
  frmDnLoad(const QString& address, QWidget* owner);
  bool showProgress(qint64 done, qint64 total);
  QLabel* amount_;
  QProgressBar* bar_;
};
