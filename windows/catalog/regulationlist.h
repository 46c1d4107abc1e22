#pragma once
#include <QDialog>

/// "Quy chế đào tạo đang áp dụng": the regulation of every level and study mode, before and after the change
/// that a training unit can take part in.
class fQuyChe : public QDialog {
  Q_OBJECT
 public:
  fQuyChe();
};
