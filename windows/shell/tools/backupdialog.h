#pragma once
#include <QDialog>

class QCheckBox;
class QLineEdit;

/// "Sao lưu dữ liệu": a backup now, and whether this workstation makes one whenever the program ends.
class udeBkup : public QDialog {
  Q_OBJECT
 public:
  explicit udeBkup(QWidget* parent = nullptr);
  QLineEdit& folder() { return *folder_; }
  QCheckBox& automatic() { return *automatic_; }
  QCheckBox& zip() { return *zip_; }
  void backUp();
  void accept() override;

 private:
  void keepChoices();

  QLineEdit* folder_;
  QCheckBox* automatic_;
  QCheckBox* zip_;
};
