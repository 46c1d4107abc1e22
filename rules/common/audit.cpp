#include "rules/common/audit.h"

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/storednews.h"
#include "system/machine.h"

namespace {

qint64 gOwnRows = 0;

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
    gOwnRows += rows.size();
  } catch (const sql::Error& error) {
    qWarning("audit row not written: %s", error.what());
  }
}

}  // namespace

void WriteAudit(const QString& text) { write({text}, gNhanVien); }
void WriteAudit(const QString& text, const QString& account) { write({text}, account); }
void WriteAudit(const QStringList& texts) { write(texts, gNhanVien); }

bool StoredNews::any() {
  qint64 rows = 0;
  if (first_ < 0)
    first_ = db().value("select isnull(max(ID), 0) from udeGiamSat").integer();
  else
    rows = db().value("select count(*) from udeGiamSat where ID > ?", {first_}).integer();
  qint64 write = 0;
  for (const QString& table : db().tables())
    if (table.compare("udeGiamSat", Qt::CaseInsensitive) != 0) write = std::max(write, db().lastWrite(table));
  const std::pair now(write, rows - gOwnRows);
  return std::exchange(seen_, now) != now;
}

QString GetServerNowText() { return GetServerDate().toString("dd/MM/yyyy HH:mm:ss"); }
