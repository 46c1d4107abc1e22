#include "program/catalog/editedlist.h"

#include <QSet>

#include "program/common/messages.h"

namespace catalog {

void numberLines(sql::Recordset& records, const Lines& lines) {
  for (int i = 0; i < lines.size(); ++i)
    if (lines[i] >= 0 && records.row(lines[i]).integer("stt") != i + 1) records.set(lines[i], "stt", i + 1);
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

}  // namespace catalog
