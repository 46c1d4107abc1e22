#pragma once
#include "windows/lists/listwindow.h"

/// "Danh sách phòng học": the rooms as a list to edit, or as a diagram by site, type and floor.
class TKB_Phong : public ListWindow {
  Q_OBJECT
 public:
  TKB_Phong();
  void LoadPhong();
  grid::Grid& rooms() { return grid(); }

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& rooms, const Lines& lines) override;
  void dress(int row, const sql::Row& room) override;
  const char* neededColumn() const override { return "phong"; }
  bool save() override;
  void summarise() override;
  void loadDiagram();
  void allowEditing(bool allowed);  ///< in the diagram nothing can be changed
  void copyRoom();
  void DelPhong();

  static const ToolOf<TKB_Phong> kTools[];
};
