#pragma once
#include "reportlib/core/listtemplate.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QSpinBox;
namespace ui {
class ComboList;
}

/// "Tạo danh sách thi": designs the school's own lists. A school that prints the information over a list in
/// columns (option "inthongtincanhtrai") has three more choices.
class QL_udeTaoDanhSach : public ChildWindow {
  Q_OBJECT
 public:
  QL_udeTaoDanhSach();
  grid::Grid& columns() { return *grid_; }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  QWidget* makeForm();
  QWidget* makeSignatures();
  void SetupGridMau();
  void togglePrinted(int row, int column);
  void listTemplates(int chosen);
  void templateChosen(int id);
  void loadIn(const ListTemplate& list);
  ListTemplate shown() const;
  bool save() override;

  void preview();
  void addTemplate();
  void saveTemplate() { save(); }
  void deleteTemplate();
  void leave() { close(); }

  static const ToolOf<QL_udeTaoDanhSach> kTools[];
  const bool inColumns_;
  int id_ = 0;         ///< of the template that is shown
  ListTemplate seen_;  ///< as it was read

  grid::Grid* grid_;
  ui::ComboList *templates_, *paper_;
  QComboBox* title_;
  QLineEdit *name_, *term_, *before_, *after_, *markCaption_;
  QList<QLineEdit*> signatures_;  ///< line by line
  QList<QCheckBox*> switches_;
  QList<QSpinBox*> measures_;
};
