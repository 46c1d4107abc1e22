#pragma once
#include "rules/printcentre/reportdata.h"
#include "windows/base/childwindow.h"

class QCheckBox;

/// "Dữ liệu báo cáo": the rows of a user's report, to look at, print and export.
class ReportView : public ChildWindow {
  Q_OBJECT
 public:
  /// Refuses a file that cannot be read or run.
  explicit ReportView(const QString& ReportFile);
  grid::Grid& list() { return *grid_; }

 private:
  static const ToolOf<ReportView> kTools[];
  QString node() const;
  void load();
  void layOut();
  void addGroup(const QString& code);
  void print();
  void saveWidths();

  const QString path_;
  printcentre::UserReport report_;
  QCheckBox* byTree_;
  grid::Grid* grid_;
};
