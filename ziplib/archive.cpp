#include "ziplib/archive.h"

#include <QCoreApplication>
#include <QInputDialog>
#include <QMessageBox>

namespace {

class Boxes : public ArchiveQuestions {
 public:
  Overwrite overwrite(const QString& entry) override {
    QMessageBox box(QMessageBox::Warning, "qelZip - File Already Exists!", "Overwrite " + entry + "?",
                    QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    box.setTextFormat(Qt::PlainText);
    switch (box.exec()) {
      case QMessageBox::Yes:
        return Overwrite::Yes;
      case QMessageBox::No:
        return Overwrite::No;
      default:
        return Overwrite::Cancel;
    }
  }
  QString password() override {
    return QInputDialog::getText(nullptr, QCoreApplication::applicationName(), "Please Enter The Password!",
                                 QLineEdit::Password);
  }
};

}  // namespace

ArchiveQuestions& ArchiveQuestions::boxes() {
  static Boxes boxes;
  return boxes;
}
