#pragma once
#include <QLabel>

#include "rules/catalog/lessons.h"
#include "rules/timetable/lessonlog.h"
#include "widgets/combolist.h"
#include "windows/lists/listwindow.h"

/// "Chi tiết học phần": the planned lessons of a course unit for a class, or a major's template of them, and
/// beside them the lessons that were held.
class udeHocBongCT : public ListWindow {
  Q_OBJECT
 public:
  explicit udeHocBongCT(const TreeChoice& choice);

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& lessons, const Lines& lines) override;
  void dress(int row, const sql::Row& lesson) override;
  const char* neededColumn() const override { return "tieude"; }
  bool isLeftOut(int row) const override;
  void summarise() override;
  bool save() override;
  bool takeUnit();
  void open();
  void LoadBaiGiangCT();
  void LoadBaiGiangThucTe();
  void showHeldLesson(int row, const timetable::BaiGiangRec& lesson, int absences);
  void showHeld(bool held);
  void showHead(const QString& start, const QString& teaching = {});
  void newLesson();
  void copyPlan();
  void pastePlan();
  void moveUp();
  void moveDown();
  void move(int step);
  void removeLessons();
  void SaveBaiGiangNganh();
  void GetBaiGiangNganh();
  void importLessons();
  bool isLesson(int row) const;
  QString unitLine() const;

  static const ToolOf<udeHocBongCT> kTools[];
  ui::ComboList* cboHocPhan_;
  QLabel* hours_;
  catalog::LessonPlan plan_;
  QString ownerText_;
  bool showsHeld_ = false;
};
