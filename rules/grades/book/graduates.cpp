#include "rules/grades/book/graduates.h"

#include <map>

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/marktablenames.h"
#include "sql/optionalvalue.h"

namespace grades {

bool isRecognised(const QString& xeploai) { return !xeploai.startsWith("Không", Qt::CaseInsensitive); }

QHash<QString, Certified> graduatesOf(const QStringList& classes) {
  QHash<QString, Certified> lines;  // of two for a student the first counts
  const Condition theirs = inClasses("mahs", classes);
  for (const sql::Row row :
       db().query("select mahs, xeploai, DiemTN from udeVanBang where " + theirs.sql + " order by ID desc",
                  theirs.values))
    lines.insert(row.text(0).trimmed(), {row.text(1).trimmed(), sql::numberIn(row[2])});
  lines.removeIf([](const auto& line) { return line->rank.isEmpty() || !isRecognised(line->rank); });
  return lines;
}

QHash<QString, QSet<QString>> examinedSubjects(const QStringList& classes,
                                               const QHash<QString, Certified>& graduates) {
  QHash<QString, QSet<QString>> examined;
  for (const auto& [student, line] : graduates.asKeyValueRange()) examined[student.left(kClassCode)];
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select Malop from udeLop where ketthuc = 1 and Malop in " + some.sql, some.values))
      examined[row.text(0).trimmed()];

  std::map<QString, QStringList> tables;
  for (const QString& code : examined.keys())
    if (const QString table = markTable(code); !table.isEmpty()) tables[table] += code;
  for (const auto& [table, ofMajor] : tables) {
    const Condition theirs = inClasses("mahs", ofMajor);
    for (const sql::Row row :
         db().query("select distinct left(mahs, 10), substring(maheso, 3, 5) from " + table +
                        " where mahp = 'TN' and diem is not null and isnull(lan, 0) <> 100 and " + theirs.sql,
                    theirs.values))
      examined[row.text(0).toUpper()] += row.text(1).trimmed().toUpper();
  }
  return examined;
}

}  // namespace grades
