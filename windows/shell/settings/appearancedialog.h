#pragma once
#include <QDialog>

#include "windows/shell/appearance.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;
namespace ui {
class Ribbon;
}

/// Colours and pictures of the program for the current user at this workstation. Every choice shows at once;
/// without saving, the former look comes back.
class qelSkin : public QDialog {
  Q_OBJECT
 public:
  explicit qelSkin(QWidget* parent = nullptr);
  void save();
  void done(int result) override;

 private:
  /// A picture with its buttons.
  struct Picture {
    QString path;
    QLabel* view;
    QPushButton *choose, *clear;
  };
  QComboBox* buildStyles(const QString& caption, int chosen);
  Picture buildPicture(const QString& path);
  void showPicture(Picture& picture, const QString& path);
  shell::Appearance appearance() const;
  void preview();

  shell::Appearance before_;
  QCheckBox* standard_;
  QComboBox *cboColor_, *cboMenu_;
  ui::Ribbon* ribbon_;
  Picture background_, header_;
};
