#pragma once
#include <QDialog>
#include <QTimer>

class QLabel;
class QPushButton;

/// "Yêu cầu SERVER tạo Backup dữ liệu": asks the backup service at the server for a backup and waits for its
/// answer, both through the settings table.
class udeBackup : public QDialog {
  Q_OBJECT
 public:
  udeBackup();
  void request();
  void poll();  ///< what happens every five seconds while the service is at work
  QString status() const;
  bool mayRequest() const;

 private:
  void showStatus(const QString& text, const QColor& colour);
  void showLastBackup();
  void finish(const QString& text, const QColor& colour);

  QLabel* status_;
  QLabel* last_;
  QPushButton* request_;
  QTimer timer_;
  int polls_ = 0;
};
