#pragma once
#include <QDialog>

#include "windows/base/commands.h"

class QCheckBox;
class QLabel;
class QLineEdit;
namespace ui {
class ComboList;
class DateBox;
}  // namespace ui

/// "Chuyển nhóm hồ sơ": puts the chosen students, or else those of the program's clipboard, into the archive
/// or back to studying.
class ChuyenNhom : public QDialog, public TakesChoice {
  Q_OBJECT
 public:
  explicit ChuyenNhom(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  void accept() override;

 private:
  bool moveStudents();

  QStringList students_;
  QLabel* count_;
  ui::ComboList* groups_;
  ui::DateBox* day_;
  QLineEdit* note_;
  QCheckBox* withHistory_;
};
