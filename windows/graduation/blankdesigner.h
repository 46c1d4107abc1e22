#pragma once
#include "rules/graduation/blanks.h"
#include "windows/base/childwindow.h"
#include "windows/printing/designedblank.h"

class QCheckBox;
class QDoubleSpinBox;
class QLabel;
namespace ui {
class ComboList;
class DesignSurface;
}  // namespace ui

/// "Thiết kế Mẫu in": lays the fields out over the picture of a pre-printed blank, and prints it for the
/// students of the clipboard. The fields on the sheet outlast the blank that is chosen, so that a new one
/// begins as a copy of what is shown.
class TN_ThietKePhoi : public ChildWindow {
  Q_OBJECT
 public:
  TN_ThietKePhoi();

 private:
  void makeSheetBoxes();
  QWidget* makeFieldPanel();
  QDoubleSpinBox* makeNumber(const char* name, double from, double to, const QString& unit);
  QCheckBox* makeTick(const char* name, const QString& caption, std::function<void(bool)> clicked);

  void chooseBlank(int id);
  void load(int id);
  void showBlank(const graduation::Blank& blank);
  graduation::Blank designed() const;
  void LayoutTrang();
  void paintBackdrop(QPainter& painter) const;
  void choosePicture();

  void showField(int index);
  void showFields();
  void showSelection();
  void changeField(const std::function<void(graduation::BlankField&)>& change);
  void ChonFont();
  void touch();

  void add();
  void remove();
  bool save() override;
  void saveBlank() { save(); }
  void print();

  ui::DesignSurface* surface_;
  ui::ComboList *blanks_, *backdrops_;
  QDoubleSpinBox *width_, *height_, *marginLeft_, *marginTop_, *shiftLeft_, *shiftTop_;
  QCheckBox *landscape_, *spread_, *stretch_, *hideUnprinted_, *unprinted_, *capitals_, *bold_;
  QWidget* fieldPanel_;
  QLabel* fieldPlace_;

  graduation::Blank seen_;  ///< as stored; its id is 0 while none is chosen
  graduation::BlankFields fields_ = graduation::standardFields();
  QString ownPath_;
  QImage ownPicture_, sheetPicture_;
  const FontEncodings encodings_;
};
