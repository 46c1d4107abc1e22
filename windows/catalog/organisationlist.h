#pragma once
#include "windows/lists/listwindow.h"

/// "Hệ thống tổ chức": faculties, offices and their departments.
class udeListTochuc : public ListWindow {
  Q_OBJECT
 public:
  udeListTochuc();

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& units, const Lines& lines) override;
  void dress(int row, const sql::Row& unit) override;
  void deleteUnit();

  static const ToolOf<udeListTochuc> kTools[];
};
