#pragma once
#include "windows/base/childwindow.h"
#include "windows/shared/clipboard/cliprecords.h"

class QRadioButton;

/// "Clipboard": the records that were gathered in the program clipboard, students or staff.
class udeClipboard : public ChildWindow {
  Q_OBJECT
 public:
  udeClipboard();
  void load();
  void choose(const TreeChoice&) override { load(); }
  void show(clipboard::Records kind);
  grid::Grid& records() { return *grid_; }

 private:
  void print();
  void openRecord();
  void drop();
  void dropAll();
  QStringList& codes() const;

  static const ToolOf<udeClipboard> kTools[];
  grid::Grid* grid_;
  clipboard::Records kind_ = clipboard::Records::Students;
  QRadioButton *students_, *staff_;
};
