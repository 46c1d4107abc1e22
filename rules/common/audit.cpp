#include "rules/common/audit.h"

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "system/machine.h"

void WriteAudit(const QString& text) { WriteAudit(QStringList(text)); }

void WriteAudit(const QStringList& texts) {
  if (texts.isEmpty()) return;
  static const QString address = sys::networkAddress();
  constexpr int kMachineLength = 50;  // of the column; a longer text would cost the row
  const QString version = "/Ver: " + gVersion;
  const QString machine = sys::computerName().left(kMachineLength - version.size()) + version;
  QList<sql::Params> rows;
  for (const QString& text : texts) rows += {text.left(4000), gNhanVien, machine, address};
  try {
    // The server's clock within the same statement: asking for it before would show a failure.
    db().execMany(
        "insert into udeGiamSat (ngay, NoiDung, Nguoidung, maytinh, IP) values "
        "(convert(nvarchar(10), getdate(), 103) + ' ' + convert(nvarchar(8), getdate(), 108), ?, ?, ?, ?)",
        rows);
  } catch (const sql::Error& error) {
    qWarning("audit row not written: %s", error.what());
  }
}

QString GetServerNowText() { return GetServerDate().toString("dd/MM/yyyy HH:mm:ss"); }
