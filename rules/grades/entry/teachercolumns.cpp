#include "rules/grades/entry/teachercolumns.h"

#include "rules/common/database.h"
#include "rules/grades/formulas/markrow.h"

namespace grades {
namespace {

/// Takes the place of the letter with which a key begins: "HS1KDZZ0" becomes "HS1-DZZ0".
constexpr QChar kAside = u'-';

QString opened(const QString& name) {
  QString whole = name.trimmed();
  const qsizetype sign = whole.lastIndexOf(kAside);
  if (sign < 0) return whole;
  whole[sign] = u'K';
  return columnKey(whole).size() == whole.size() - sign ? whole : name.trimmed();
}

QString closed(const QString& name) {
  QString aside = opened(name);
  aside[aside.size() - columnKey(aside).size()] = kAside;
  return aside;
}

}  // namespace

qsizetype TeacherColumns::place(const QString& column) const {
  for (qsizetype i = 0; i < names_.size(); ++i)
    if (columnKey(opened(names_[i])) == columnKey(column)) return i;
  return -1;
}

QSet<QString> TeacherColumns::keys() const {
  QSet<QString> keys;
  for (const QString& name : names_) keys += columnKey(opened(name));
  return keys;
}

void TeacherColumns::close(const QString& column) {
  if (const qsizetype at = place(column); at >= 0) names_[at] = closed(names_[at]);
}

void TeacherColumns::open(const QString& column) {
  if (const qsizetype at = place(column); at >= 0)
    names_[at] = opened(names_[at]);
  else
    names_ += column;
}

void TeacherColumns::remove(const QString& column) {
  if (const qsizetype at = place(column); at >= 0) names_.remove(at);
}

void TeacherColumns::join(const TeacherColumns& other) {
  for (const QString& name : other.names_)
    if (!has(opened(name)))
      names_ += name;
    else if (name.trimmed() == opened(name))
      open(name);
}

QString TeacherColumns::text() const {
  const QString whole = names_.join(',');
  if (whole.size() <= kLongest) return whole.isEmpty() ? QString("") : whole;
  QStringList keys;
  for (const QString& name : names_) keys += name.right(columnKey(opened(name)).size());
  return keys.join(',');
}

namespace {

struct Share {
  int row;  ///< of the recordset
  QString teacher;
  bool isMain;
};

/// Those whose column it was.
QList<Share> losersOf(const MarkLock& lock, const QList<Share>& shares, const sql::Recordset& stored) {
  const bool byTeacher = locksByTeacher();
  QList<Share> losers = shares;
  losers.removeIf([&](const Share& share) {
    return byTeacher ? share.teacher != lock.teacher.trimmed()
                     : !TeacherColumns(stored.row(share.row).text("Cotdiem")).has(lock.component);
  });
  if (losers.isEmpty() && !byTeacher && !shares.isEmpty())
    losers += *std::ranges::max_element(shares, {}, &Share::isMain);
  return losers;
}

}  // namespace

void returnColumns(const QList<MarkLock>& opened) {
  using Sheet = std::pair<QString, QString>;  // owner and unit
  QStringList owners;
  for (const MarkLock& lock : opened)
    if (lock.study == Study::First) owners += lock.classCode;
  owners.removeDuplicates();
  for (const sql::InList& some : sql::inLists(owners)) {
    const QString plan = " from udeTKB where Tuan is null and Malop in " + some.sql;
    QHash<qint64, std::pair<Sheet, QString>> plans;  // with the main teacher
    for (const sql::Row row : db().query("select ID, Malop, mahp, MaGV" + plan, some.values))
      plans.insert(row[0].integer(), {{row.text(1).trimmed(), row.text(2).trimmed()}, row.text(3).trimmed()});
    sql::Recordset stored = db().query(
        "select * from udeTKB_GV where Cotdiem is not null and makh in (select ID" + plan + ") order by ID",
        some.values);
    std::map<Sheet, QList<Share>> shares;
    for (const sql::Row row : stored) {
      const auto& [sheet, main] = plans[row["makh"].integer()];
      const QString teacher = row.text("MaGV").trimmed();
      shares[sheet].append({row.index(), teacher, teacher == main});
    }
    for (const MarkLock& lock : opened) {
      if (lock.study != Study::First) continue;
      for (const Share& share :
           losersOf(lock, shares[{lock.classCode.trimmed(), lock.unit.trimmed()}], stored)) {
        TeacherColumns columns(stored.row(share.row).text("Cotdiem"));
        columns.open(lock.component);
        stored.set(share.row, "Cotdiem", columns.text());
      }
    }
    stored.update();
  }
}

}  // namespace grades
