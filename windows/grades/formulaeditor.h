#pragma once
#include <QCheckBox>
#include <QSpinBox>

#include "rules/grades/formulas/formularecords.h"
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"

/// "Công thức tính điểm": the mark components of a grading formula and how they are computed.
class udeHocPhanDiem : public ChildWindow {
  Q_OBJECT
 public:
  udeHocPhanDiem();

  ui::ComboList& formulas() { return *cboCongthuc_; }
  ui::ComboList& components() { return *CboDiem_; }
  QSpinBox& extraColumns() { return *txtCot_; }
  grid::Grid& rows() { return *grid_; }

 private:
  void chooseFormula();
  void LoadCongThuc();
  void addComponent(const ui::ComboItem& component);
  void checkRow(int row);
  void checkFormulas();
  bool allValid();
  void KtraCotThi();  ///< warns of missing first sitting, first average and final mark
  void SaveCongThuc();
  void XoaDongCongThuc();
  void moveUp();
  void moveDown();
  bool save() override;
  QList<grades::FormulaEntry> entries() const;
  void showEntry(int row, const grades::FormulaEntry& entry);

  static const ToolOf<udeHocPhanDiem> kTools[];
  QString formula_;
  grades::FormulaEntries read_;  ///< as stored
  ui::ComboList* cboCongthuc_;
  ui::ComboList* CboDiem_;
  QCheckBox* bmCheck4_;
  QSpinBox* txtCot_;
  grid::Grid* grid_;
};
