#pragma once
#include <QWidget>

#include "windows/timetable/weekview.h"

/// "Xem thời khoá biểu theo tuần": asks for the term and the week, opens their timetable and closes.
class udeKeHoach_TKB_option : public QWidget {
  Q_OBJECT
 public:
  explicit udeKeHoach_TKB_option(XemTKB_Lop::By by);
  /// As its button does.
  void showTimetable();

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void offerWeeks();
  void open();

  const XemTKB_Lop::By by_;
  ui::ComboList *plans_, *weeks_, *sites_;
};
