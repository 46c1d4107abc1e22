#include "rules/common/editedlist.h"

#include <QSet>

#include "rules/common/database.h"
#include "rules/common/messages.h"

QList<int> changedRecords(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines) {
  QList<int> records;
  for (const int record : lines) {
    if (record < 0) continue;
    bool differs = now.isAdded(record);
    for (int column = 0; !differs && column < now.columnCount(); ++column)
      differs = now.row(record)[column] != seen.row(record)[column];
    if (differs) records += record;
  }
  return records;
}

QString textAsRead(const sql::Recordset& seen, int record, const char* column) {
  return record < seen.rowCount() ? seen.row(record).text(column).trimmed() : QString();
}

bool standAsStored(const sql::Recordset& records, const Lines& lines) {
  if (records.column("stt") < 0) return true;  // by name, or by code
  std::pair<int, int> before{INT_MIN, 0};      // records without a place stand as they were read
  for (const int record : lines) {
    if (record < 0 || records.isAdded(record)) continue;
    const std::pair place{records.row(record).integer("stt"), record};
    if (place < before) return false;
    before = place;
  }
  return true;
}

void numberLines(sql::Recordset& records, const Lines& lines) {
  int last = 0;
  if (!lines.inOrder)
    for (const sql::Row record : records) last = std::max(last, record.integer("stt"));
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i] < 0 || (!lines.inOrder && !records.isAdded(lines[i]))) continue;
    const int place = lines.inOrder ? i + 1 : ++last;
    if (records.row(lines[i]).integer("stt") != place) records.set(lines[i], "stt", place);
  }
}

void refuseDoubles(const sql::Recordset& records, const Lines& lines, const char* column,
                   const QString& message) {
  QSet<QString> seen;
  for (const int record : lines) {
    if (record < 0) continue;
    const QString code = records.row(record).text(column).trimmed();
    if (seen.contains(code.toUpper())) throw Refusal(message.arg(code));
    if (!code.isEmpty()) seen.insert(code.toUpper());
  }
}

void refuseOddSigns(const QString& code, QStringView more) {
  for (const QChar sign : code)
    if (!(sign >= '0' && sign <= '9') && !(sign >= 'A' && sign <= 'Z') && !more.contains(sign))
      throw Refusal(QString("Mã '%1' chỉ được có chữ số và chữ cái in hoa không dấu").arg(code));
}

void refuseWithout(const QString& table, const char* column, const QString& code) {
  if (db().query(QString("select top 1 %1 from %2 where %1 = ?").arg(column, table), {code}).isEmpty())
    throw Refusal("Mã " + code + " vừa bị xóa ở máy khác, không lưu được vào đó nữa.");
}

void refuseTaken(const sql::Recordset& records, const Lines& lines, const QString& table, const char* column,
                 const QString& message) {
  sql::Params codes;
  for (const int record : lines)
    if (record >= 0 && records.isAdded(record)) codes += records.row(record)[column];
  for (const sql::InList& some : sql::inLists(codes))
    for (const sql::Row row : db().query(QString("select %1 from %2 where %1 in %3")
                                             .arg(db().column(table, column), db().table(table), some.sql),
                                         some.values))
      throw Refusal(message.arg(row.text(0).trimmed()));
}
