#pragma once
#include "windows/lists/listwindow.h"

/// "Danh sách đợt khảo sát": the survey rounds of a year.
class frmAdmin_Khaosat_Dot : public ListWindow {
  Q_OBJECT
 public:
  frmAdmin_Khaosat_Dot();

  // For other lists of rounds, too.
  static QList<grid::Column> columns();
  static void markCurrent(grid::Grid& grid, int row);
  /// The years that can be chosen, with the survey year as the choice.
  static ui::ComboList* makeYears();

 signals:
  void roundsChanged();

 private:
  static const ToolOf<frmAdmin_Khaosat_Dot> kTools[];
  sql::Recordset read() override;
  void store(sql::Recordset& rounds, const Lines& lines) override;
  void dress(int row, const sql::Row& round) override;
  const char* neededColumn() const override { return "Dotkhaosat"; }
  void chooseYear();
  void deleteRound();
  void finish() { close(); }

  ui::ComboList* years_;
  int year_, current_ = 0;
};
