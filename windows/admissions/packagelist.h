#pragma once
#include "windows/lists/listwindow.h"

/// "Kế hoạch tuyển sinh": the packages of application files of a year. An empty last line waits for the next.
class TS_goiHSo : public ListWindow {
  Q_OBJECT
 public:
  TS_goiHSo();

 private:
  static const ToolOf<TS_goiHSo> kTools[];
  sql::Recordset read() override;
  void store(sql::Recordset& packages, const Lines& lines) override;
  const char* neededColumn() const override { return "tuso"; }
  void summarise() override;
  void followYear();
  void deleteCurrent();
  void finish() { close(); }

  ui::ComboList* years_;
  int year_;  ///< of the rows that are shown
};
