#include "program/common/audit.h"

#include "program/common/database.h"
#include "program/common/session.h"
#include "system/machine.h"

void WriteAudit(const QString& text) {
  static const QString address = sys::networkAddress();
  try {
    db().exec(
        "insert into udeGiamSat (ngay, NoiDung, Nguoidung, maytinh, IP) values (?, ?, ?, ?, ?)",
        {GetServerNowText(), text.left(4000), gNhanVien, sys::computerName() + "/Ver: " + gVersion, address});
  } catch (const sql::Error& error) {
    qWarning("audit row not written: %s", error.what());
  }
}

QString GetServerNowText() { return GetServerDate().toString("dd/MM/yyyy HH:mm:ss"); }
