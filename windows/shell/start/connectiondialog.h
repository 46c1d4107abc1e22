#pragma once
#include <QDialog>
#include <array>

class QLabel;
class QLineEdit;

/// Chooses the database: server, database, user and password. The server "embedded" means a file on this
/// machine.
class udeServer : public QDialog {
  Q_OBJECT
 public:
  explicit udeServer(QWidget* parent = nullptr);

 private:
  void saveAndConnect();
  void compareWithReference();
  void takeBoxes();
  std::array<QLineEdit*, 4> boxes_;
  std::array<QLabel*, 4> marks_;
};
