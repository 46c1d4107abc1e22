#pragma once
#include "windows/lists/listwindow.h"

class QLineEdit;

/// "Danh sách công ty": the partners that take students for internships.
class TT_DoiTac : public ListWindow {
  Q_OBJECT
 public:
  TT_DoiTac();

 signals:
  void partnersChanged();

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& partners, const Lines& lines) override;
  void dress(int row, const sql::Row& partner) override;
  const char* neededColumn() const override { return "TenDT"; }
  void search();
  void showAll();
  void deleteCurrent();
  void finish() { close(); }

  static const ToolOf<TT_DoiTac> kTools[];
  QLineEdit* sought_;
};
