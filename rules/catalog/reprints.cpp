#include "rules/catalog/reprints.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/persons/meantfor.h"
#include "sql/columntexts.h"

namespace catalog {

QMap<QString, QString> renamed(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines,
                               const QList<const char*>& columns) {
  QMap<QString, QString> names;
  for (const int line : lines)
    for (const char* column : line < 0 ? QList<const char*>() : columns.mid(1))
      if (const QString before = textAsRead(seen, line, column);
          !before.isEmpty() && before != now.row(line).text(column).trimmed())
        names.insert(textAsRead(seen, line, columns[0]), textAsRead(seen, line, columns[1]));
  return names;
}

QMap<QString, QString> switched(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines,
                                const QList<const char*>& columns) {
  QMap<QString, QString> names;
  for (const int line : lines)
    for (const char* column : line < 0 || line >= seen.rowCount() ? QList<const char*>() : columns.mid(2))
      if (seen.row(line).flag(column) != now.row(line).flag(column))
        names.insert(textAsRead(seen, line, columns[0]), textAsRead(seen, line, columns[1]));
  return names;
}

void requireReprints(const Replacing& decided, const QMap<QString, QString>& renamed,
                     const QMultiHash<QString, QString>& toldBy,
                     const QMultiHash<QString, QString>& averaged) {
  if (toldBy.isEmpty()) return;
  const auto toldOf = [&](const QString& student) {
    return toldBy.values(student.left(kClassCode)) + toldBy.values(student.left(kMajorCode));
  };
  QStringList students;
  for (const int length : {kClassCode, kMajorCode}) {
    QStringList prefixes = toldBy.uniqueKeys();
    prefixes.removeIf([=](const QString& prefix) { return prefix.size() != length; });
    for (const sql::InList& some : sql::inLists(prefixes))
      students += sql::codesIn(
          db().query(QString("select mahs from udeHoSoSV where left(mahs, %1) in ").arg(length) + some.sql,
                     some.values));
  }
  const QSet<QString> graduated = graduatesAmong(students);
  QMap<QString, int> graduates, others;
  for (const QString& student : graduated)
    for (const QString& code : toldOf(student)) ++graduates[code];
  for (const auto& [student, code] : averaged.asKeyValueRange())
    if (!graduated.contains(student)) ++others[code];
  QMap<QString, QString> counts;
  for (const auto& [code, count] : graduates.asKeyValueRange())
    counts.insert(code, QString("%1 người đã tốt nghiệp").arg(count));
  for (const auto& [code, count] : others.asKeyValueRange())
    counts[code] +=
        QString(counts.contains(code) ? ", " : "") + QString("%1 người đang học đã có điểm").arg(count);
  requireDecided(decided,
                 others.isEmpty() ? "Giấy tờ in lại sẽ theo nội dung mới:"
                                  : "Giấy tờ in lại và điểm trung bình đã có sẽ theo nội dung mới:",
                 counts, [&](const QString& code) { return renamed[code]; });
}

}  // namespace catalog
