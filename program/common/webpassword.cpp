#include "program/common/webpassword.h"

QString ScramblePass(const QString& password) {
  QString stored;
  for (qsizetype i = 0; i < password.size(); ++i)
    stored += password[i] + QString::number(password.size() - i).left(1);
  return stored;
}
