#pragma once
#include <QMainWindow>
#include <memory>

#include "program/shell/dispatcher.h"
#include "program/shell/orgtree.h"
#include "widgets/ribbon.h"
#include "widgets/windowarea.h"

class QLabel;
class QSplitter;
class QTabWidget;

/// The main window: ribbon, command band, trees at the left, and the area in which every other window opens.
class udeMain : public QMainWindow {
  Q_OBJECT
 public:
  udeMain();

  /// Reads the trees anew, after units, majors or classes changed.
  void UpdateTree();
  TreeChoice choice() const;
  ui::WindowArea& area() { return *area_; }
  ui::Tree& tree() { return *trees_[0]; }

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QWidget* buildLeftPanel();
  ui::Tree* buildTree(shell::OrganisationTree::What what);
  void paintBackground(QPainter& painter, const QRect& area) const;
  void restoreLayout();
  void saveLayout();

  ui::Ribbon* ribbon_;
  ui::CommandBar* band_;
  QSplitter* splitter_;
  QTabWidget* treeTabs_;
  std::array<ui::Tree*, 2> trees_{};
  std::array<std::unique_ptr<shell::OrganisationTree>, 2> models_;
  ui::WindowArea* area_;
  shell::Dispatcher dispatcher_;
};
