#pragma once
#include <QDialog>

/// Names the program, its version and the system that it runs on.
class about : public QDialog {
  Q_OBJECT
 public:
  explicit about(QWidget* parent = nullptr);
};
