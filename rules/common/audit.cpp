#include "rules/common/audit.h"

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "system/machine.h"

namespace {

void write(const QStringList& texts, const QString& account) {
  if (texts.isEmpty()) return;
  static const QString address = sys::networkAddress();
  constexpr int kMachineLength = 50;  // of the column; a longer text would cost the row
  const QString version = "/Ver: " + gVersion;
  const QString machine = sys::computerName().left(kMachineLength - version.size()) + version;
  QList<sql::Params> rows;
  for (const QString& text : texts) rows += {text.left(4000), account, machine, address};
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

}  // namespace

void WriteAudit(const QString& text) { write({text}, gNhanVien); }
void WriteAudit(const QString& text, const QString& account) { write({text}, account); }
void WriteAudit(const QStringList& texts) { write(texts, gNhanVien); }

QString GetServerNowText() { return GetServerDate().toString("dd/MM/yyyy HH:mm:ss"); }
