#pragma once
#include <QWidget>
#include <functional>

#include "grid/grid.h"
#include "rules/printcentre/reportdata.h"

class QPushButton;
class QStackedWidget;

/// "Hỗ trợ lập báo cáo": first the columns of a report with their conditions, sorts and looks, then its
/// texts. It works on a copy of its own, and is deleted when it closes.
class ReportWizard : public QWidget {
  Q_OBJECT
 public:
  /// A new report has no file yet.
  ReportWizard(const printcentre::UserReport& report, const QString& ReportFile, QWidget* owner);
  grid::Grid& fields() { return *fields_; }
  grid::Grid& columns() { return *columns_; }

 signals:
  void saved(const QString& path);

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QWidget* makeColumnStep();
  QWidget* makeTextStep();
  QLayout* makeButtons();
  void run(const std::function<void()>& action);
  void goTo(int step);

  void listFields();
  void showColumns(int current);
  void add();
  void remove();
  void move(int by);
  void takeEdit(int row);
  void pick(int row, int column);

  bool save();
  void setUpPrinting();

  printcentre::UserReport report_, stored_;
  QString path_;
  const QList<printcentre::FieldGroup> offered_;
  QStackedWidget* steps_;
  grid::Grid *fields_, *columns_;
  QPushButton *back_, *next_;
};
