#include "rules/grades/book/graduates.h"

#include <map>

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/meantfor.h"
#include "sql/optionalvalue.h"

namespace grades {
namespace {

/// For running classes: by class and subject, how many more still wait for it than are settled without
/// it. Whom it isn't for has no say: he is exempt, or has a topic in its place.
std::map<std::pair<QString, QString>, int> waitingFor(const QStringList& classes, const QString& markTable,
                                                      const QHash<QString, Settled>& settled) {
  std::map<std::pair<QString, QString>, int> waiting;
  const Condition theirs = inClasses("s.mahs", classes);
  for (const sql::Row row : db().query(
           "select s.mahs, n.MaDiem, s.luu from udeHoSoSV s join udeNganhdiem n on n.manganh = "
           "left(s.mahs, 5) where " +
               theirs.sql +
               " and not exists (select 1 from udeMienThi e where e.mahs = s.mahs and e.mahp = 'TN' + "
               "n.MaDiem and isnull(e.Loai, 0) = 0) and (isnull(n.heso, 0) = 0 or not exists (select 1 "
               "from " +
               markTable +
               " m join udeNganhdiem t on t.manganh = n.manganh and t.MaDiem = substring(m.maheso, 3, "
               "5) where m.mahs = s.mahs and m.mahp = 'TN' and m.diem > 0 and t.chuyende = 1))",
           theirs.values)) {
    const QString student = row.text(0).trimmed();
    int& balance = waiting[{classKey(student), row.text(1).trimmed().toUpper()}];
    if (settled.contains(student))
      --balance;
    else if (!row.flag(2))
      ++balance;
  }
  return waiting;
}

}  // namespace

QHash<QString, Settled> settledOf(const QStringList& classes, QSet<QString>* refused) {
  QHash<QString, Settled> lines;  // of two for a student the first counts
  QHash<QString, bool> byOffice;
  const Condition theirs = inClasses("mahs", classes);
  for (const sql::Row row : db().query(
           "select mahs, xeploai, DiemTN, nhaptay from udeVanBang where " + theirs.sql + " order by ID desc",
           theirs.values)) {
    const QString student = row.text(0).trimmed();
    lines.insert(student, {row.text(1).trimmed(), sql::numberIn(row[2])});
    byOffice.insert(student, !row.text(3).isEmpty());
  }
  lines.removeIf([&](const auto& line) {
    if (isRecognised(line->rank)) return line->rank.isEmpty();
    if (refused) *refused += line.key();
    return !byOffice[line.key()];
  });
  return lines;
}

QHash<QString, QSet<QString>> examinedSubjects(const QStringList& classes,
                                               const QHash<QString, Settled>& settled) {
  QHash<QString, QSet<QString>> examined;
  for (const auto& [student, line] : settled.asKeyValueRange()) examined[classKey(student)];
  QStringList running = examined.keys();
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select Malop from udeLop where ketthuc = 1 and Malop in " + some.sql, some.values)) {
      examined[classKey(row.text(0))];
      running.removeAll(classKey(row.text(0)));
    }

  for (const auto& [major, ofMajor] : byMajor(examined.keys())) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    const Condition theirs = inClasses("mahs", ofMajor);
    for (const sql::Row row :
         db().query("select distinct left(mahs, 10), substring(maheso, 3, 5) from " + table +
                        " where mahp = 'TN' and diem is not null and isnull(lan, 0) <> 100 and " + theirs.sql,
                    theirs.values))
      examined[classKey(row.text(0))] += row.text(1).trimmed().toUpper();
    QStringList mayWait = ofMajor;
    mayWait.removeIf([&](const QString& code) { return !running.contains(code); });
    if (mayWait.isEmpty()) continue;
    for (const auto& [subject, waiting] : waitingFor(mayWait, table, settled))
      if (waiting >= 0) examined[subject.first] += subject.second;
  }
  return examined;
}

}  // namespace grades
