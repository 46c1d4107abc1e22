#pragma once
#include "rules/plans/planheads.h"
#include "windows/base/childwindow.h"

class QCheckBox;
class QLineEdit;

/// "Danh mục kế hoạch đào tạo": makes the plan of a term, gives it its dates, or deletes it.
class udeListKH_Build : public ChildWindow {
  Q_OBJECT
 public:
  udeListKH_Build();
  /// With the row of this plan current.
  void LoadKeHoachDaotao(const QString& current);

 private:
  static const ToolOf<udeListKH_Build> kTools[];
  void build();
  void saveHeads() { save(); }
  bool save() override;
  void remove();
  void showNote(int row);
  void keepNote();
  void finish() { close(); }

  ui::ComboList *years_, *terms_;
  QCheckBox* fromCurricula_;
  QLineEdit* note_;
  grid::Grid* grid_;
  QHash<QString, plans::PlanHead> heads_;  ///< as they were read
  QHash<QString, QString> notes_;          ///< typed for them since
  QString shown_;                          ///< whose note is in the box
};
