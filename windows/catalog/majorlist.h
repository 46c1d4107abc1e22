#pragma once
#include "windows/lists/listwindow.h"

/// "Danh sách ngành": the majors of one faculty.
class udeListNganh : public ListWindow {
  Q_OBJECT
 public:
  explicit udeListNganh(const TreeChoice& faculty);
  void choose(const TreeChoice& faculty) override;

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& majors, const Lines& lines) override;
  void dress(int row, const sql::Row& major) override;
  QString auditSubject() const override;
  void addMajor();
  void deleteMajor();
  void openCurriculum();
  void takeOfficialName(int row);

  static const ToolOf<udeListNganh> kTools[];
  TreeChoice faculty_;
};
