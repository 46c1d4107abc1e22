#pragma once
#include <QMainWindow>
#include <QTimer>

#include "widgets/ribbon.h"
#include "widgets/sidesplitter.h"
#include "widgets/tree.h"
#include "widgets/windowarea.h"
#include "windows/shell/dispatcher.h"
#include "windows/shell/main/banner.h"
#include "windows/shell/main/leftpanel.h"
#include "windows/shell/main/onlinepanel.h"
#include "windows/shell/main/rightpanel.h"

/// The main window: banner, ribbon and command band, trees at the left, clipboard at the right, and the area
/// in which every other window opens.
class udeMain : public QMainWindow {
  Q_OBJECT
 public:
  udeMain();
  ~udeMain() override;
  /// The one that is open; the actions of the shell's commands work on it.
  static udeMain* instance();

  /// After the window shows: brings the database forward, signs the user in and fills the panels. False when
  /// the database can't be read and the user gave up.
  bool begin();
  /// Reads the trees anew, after units, majors or classes changed.
  void UpdateTree() { left_->UpdateTree(); }
  TreeChoice choice() const { return left_->choice(); }

  void toggleTree();
  void toggleClipboard();
  void toggleRegistrations();
  void closeCurrentWindow();
  /// Closes before the desktop does. False when the user has cancelled, or has a box to answer first.
  bool mayLogOff();
  /// After options or appearance changed.
  void showSchool();
  void showCommands();

  ui::WindowArea& area() { return *area_; }
  ui::Tree& tree() { return left_->tree(lookups::OrganisationTree::What::Classes); }
  LeftPanel& left() { return *left_; }
  RightPanel& right() { return *right_; }

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  bool openSession();
  void connectParts();
  void pressInFront(const QKeySequence& keys);
  void uncover(QWidget& preview);
  void setHooks();
  void showTabMenu(QWidget* window, QPoint globalPos);
  void paintBackground(QPainter& painter, const QRect& area) const;
  void restoreLayout();
  void saveLayout() const;
  void startCounters();
  void showNotice();

  Banner* banner_;
  ui::Ribbon* ribbon_;
  ui::CommandBar* band_;
  LeftPanel* left_;
  RightPanel* right_;
  OnlinePanel* online_;
  ui::WindowArea* area_;
  ui::SideSplitter *onlineSplitter_, *rightSplitter_, *leftSplitter_;
  shell::Dispatcher dispatcher_;
  QTimer notices_{this}, requests_, marks_;
  QPixmap background_;
};
