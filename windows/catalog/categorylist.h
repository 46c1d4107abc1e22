#pragma once
#include "windows/lists/listwindow.h"

class QLabel;
class QListWidget;

/// "Danh mục tiêu thức": the items of the category dictionary, one group at a time.
class udeTieuThuc : public ListWindow {
  Q_OBJECT
 public:
  /// Offers every group, or those whose codes stand in a choice of the kind "tt": other windows ask for "KS"
  /// so, by the command "ql_tieuthuc".
  explicit udeTieuThuc(const TreeChoice& choice = {});
  void choose(const TreeChoice& choice) override;
  void chooseGroup(const QString& code);

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& items, const Lines& lines) override;
  void dress(int row, const sql::Row& item) override;
  /// A new row with too long a code is named and stays unsaved; the others are saved.
  bool save() override;
  bool isLeftOut(int row) const override;
  bool hasLongCode(int row) const;
  void offerGroups(const QString& codes);
  void showGroup(const QString& code);
  void layOut();
  void deleteItem();
  void replaceCode();

  static const ToolOf<udeTieuThuc> kTools[];
  QListWidget* groups_;
  QLabel* help_;
  QString offered_, group_;
};
