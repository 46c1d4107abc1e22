#pragma once
#include "windows/lists/listwindow.h"

/// "Danh sách học phần": the course units of one faculty.
class udeListHocPhan : public ListWindow {
  Q_OBJECT
 public:
  explicit udeListHocPhan(const TreeChoice& faculty);

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& units, const Lines& lines) override;
  void dress(int row, const sql::Row& unit) override;
  const char* neededColumn() const override { return "MaHP"; }
  bool isLeftOut(int row) const override;
  void summarise() override;
  bool save() override;
  void insertUnit();
  void deleteUnits();
  void addUpHours();
  void importUnits();
  void openTeaching();
  void showMajors();

  static const ToolOf<udeListHocPhan> kTools[];
  const QString faculty_;
};
