#pragma once
#include <QWidget>

/// How to work with the program, chapter by chapter, and the way to the school's own help file when there is
/// one.
class HelpWindow : public QWidget {
  Q_OBJECT
 public:
  HelpWindow();
};
