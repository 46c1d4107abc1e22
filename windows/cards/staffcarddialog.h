#pragma once
#include <QDialog>

#include "windows/base/commands.h"

class QCheckBox;
class QLabel;
class QLineEdit;
namespace ui {
class ComboList;
}

/// "Tuỳ chọn in thẻ": template, background and title of the cards of some staff. It stays open while the user
/// looks at previews.
class intheGV : public QDialog, public TakesChoice {
  Q_OBJECT
 public:
  explicit intheGV(const TreeChoice& choice);
  void choose(const TreeChoice& choice) override { InitList(choice.staff); }
  /// Other staff, with the choices that are shown.
  void InitList(const QStringList& staff) { staff_ = staff; }

 private:
  QPushButton* makeButton(const QString& caption, const QString& tip, std::function<void()> run);
  void ShowTemplateOptions();
  void showBackground(const QString& path);
  void chooseBackground();
  void save();
  void PreviewStaffCards();

  QStringList staff_;
  QString background_;
  ui::ComboList* cboThe;
  QWidget* pictureRow_;
  QLabel* PictureThe;
  QLineEdit* txtTen;
  QCheckBox* back_;
};
