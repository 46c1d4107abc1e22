#pragma once
#include <QDialog>

/// Somebody's photo in its full size, under the person's name.
class ViewHinh : public QDialog {
  Q_OBJECT
 public:
  ViewHinh(const QString& code, const QPixmap& photo, QWidget* parent = nullptr);
};
