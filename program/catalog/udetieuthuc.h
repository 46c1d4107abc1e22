#pragma once
#include "program/catalog/dictionary.h"
#include "program/grid/listwindow.h"

class QLabel;
class QListWidget;

/// "Danh mục tiêu thức": the items of the category dictionary, one group at a time.
class udeTieuThuc : public ListWindow {
  Q_OBJECT
 public:
  /// `groups` limits it to the groups whose codes it holds. Other windows ask for it by the command
  /// "ql_tieuthuc" with a choice of the kind "tt" and the code "KS".
  explicit udeTieuThuc(const QString& groups = {});
  void choose(const TreeChoice& group) override;
  void chooseGroup(const QString& code);

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& items, const Lines& lines) override;
  void dress(int row, const sql::Row& item) override;
  void showGroup(const QString& code);
  void layOut();
  void saveAndReload();
  void deleteItem();
  void replaceCode();

  static const ToolOf<udeTieuThuc> kTools[];
  QListWidget* groups_;
  QLabel* help_;
  QString group_;
};
