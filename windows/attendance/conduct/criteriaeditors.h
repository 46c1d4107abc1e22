#pragma once
#include "rules/attendance/criteria.h"
#include "windows/base/childwindow.h"

/// The criteria of a set, to be reworded and given other maximums. None is added or removed here.
class CriteriaEditor : public ChildWindow {
  Q_OBJECT
 public:
  grid::Grid& grid() { return *grid_; }
  /// Shows the set that a class is assessed by; any other node leaves the window as it is.
  void choose(const TreeChoice& node) override;

 protected:
  CriteriaEditor(const QString& caption, const QString& command, const QString& layoutName);
  void load();
  void showAll();
  void refresh();
  void saveList() { save(); }
  bool save() override;
  virtual void showCriteria() = 0;
  /// Takes over from a criterion's row what only one window edits.
  virtual void take(int /*row*/, attendance::Criterion&) const {}

  grid::Grid* grid_;
  QString set_;
  QList<attendance::Criterion> seen_;

 private:
  void showSet(const QString& set);

  const QString command_;
  ui::ComboList* sets_;
};

/// A row for each criterion, in the order of the sheet.
class RL_Thangdiem : public CriteriaEditor {
  Q_OBJECT
 public:
  explicit RL_Thangdiem(const TreeChoice& node);

 private:
  void showCriteria() override;
  void openSubCriteria();
  static const ToolOf<RL_Thangdiem> kTools[];
};

/// Each criterion with its number, its details under it, and the sum of the maximums at the end.
class RL_NhapTieuchi : public CriteriaEditor {
  Q_OBJECT
 public:
  explicit RL_NhapTieuchi(const TreeChoice& node);

 private:
  void showCriteria() override;
  void take(int row, attendance::Criterion& criterion) const override;
  void showSum();
  void importCells();
  static const ToolOf<RL_NhapTieuchi> kTools[];
};

/// Shows the finer points of a criterion, or of its whole set where the criterion has none of its own.
class RL_ThangdiemCT : public ChildWindow {
  Q_OBJECT
 public:
  explicit RL_ThangdiemCT(const QString& set);

 private:
  void listCriteria();
  void load();

  static const ToolOf<RL_ThangdiemCT> kTools[];
  grid::Grid* grid_;
  ui::ComboList *sets_, *criteria_;
};
