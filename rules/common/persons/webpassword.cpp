#include "rules/common/persons/webpassword.h"

#include "rules/common/database.h"
#include "rules/common/settings.h"

QString ScramblePass(const QString& password) {
  QString stored;
  for (qsizetype i = 0; i < password.size(); ++i)
    stored += password[i] + QString::number(password.size() - i).left(1);
  return stored;
}

QString proposedWebPassword() { return GetSecretConfig(kWebPasswordSetting); }

void DatMatKhauWebSV(const QStringList& students, const QString& password) {
  const QString stored = ScramblePass(password);
  QList<sql::Params> rows;
  for (const QString& student : students) rows += {stored, student};
  db().execMany("update udeHoSoSV set matkhau = ? where mahs = ?", rows);
}
