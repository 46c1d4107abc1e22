#pragma once
#include <QWidget>

/// What the colours in lists of marks mean.
class frmGhiChu : public QWidget {
  Q_OBJECT
 public:
  frmGhiChu();
};
