#include "program/common/audit.h"

#include "program/common/database.h"
#include "program/common/session.h"
#include "system/machine.h"

void WriteAudit(const QString& text) { WriteAudit(QStringList(text)); }

void WriteAudit(const QStringList& texts) {
  if (texts.isEmpty()) return;
  static const QString address = sys::networkAddress();
  try {
    constexpr int kMachineLength = 50;  // of the column; a longer text would cost the row
    const QString now = GetServerNowText(), version = "/Ver: " + gVersion;
    const QString machine = sys::computerName().left(kMachineLength - version.size()) + version;
    QList<sql::Params> rows;
    for (const QString& text : texts) rows += {now, text.left(4000), gNhanVien, machine, address};
    db().execMany("insert into udeGiamSat (ngay, NoiDung, Nguoidung, maytinh, IP) values (?, ?, ?, ?, ?)",
                  rows);
  } catch (const sql::Error& error) {
    qWarning("audit row not written: %s", error.what());
  }
}

QString GetServerNowText() { return GetServerDate().toString("dd/MM/yyyy HH:mm:ss"); }
