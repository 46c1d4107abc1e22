#pragma once
#include <QPointer>

#include "rules/printcentre/userreport.h"
#include "windows/base/childwindow.h"

class ReportView;
class ReportWizard;

/// "Danh mục báo cáo": the reports that users have put together on this workstation.
class udeListBaoCao : public ChildWindow {
  Q_OBJECT
 public:
  udeListBaoCao();
  grid::Grid& list() { return *grid_; }

 private:
  static const ToolOf<udeListBaoCao> kTools[];
  QString chosenFile() const;
  void load();
  void newOfStudents();
  void newOfStaff();
  void edit();
  void startWizard(const printcentre::UserReport& report, const QString& path);
  void open();
  void remove();

  grid::Grid* grid_;
  QPointer<ReportWizard> wizard_;
  QPointer<ReportView> view_;
};
