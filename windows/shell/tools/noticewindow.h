#pragma once
#include <QWidget>

#include "rules/administration/notices.h"

class QLineEdit;
class QPlainTextEdit;

/// The administrator's notice: he writes and sends it here, the others read it.
class frmthongbao : public QWidget {
  Q_OBJECT
 public:
  frmthongbao();
  void send();
  void acknowledge();
  /// The notice doesn't come up again until the program is started anew.
  void postpone();
  void update();

  /// When the notice was sent that the user put off.
  static QString gThongBaoDaXem;

 private:
  void finish(const QString& button);
  bool isChanged() const;
  void store();

  QPlainTextEdit* text_;
  QLineEdit* txtPath_;
  administration::Notice notice_;
};
