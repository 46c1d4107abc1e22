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

QString TeacherColumns::text() const {
  const QString whole = names_.join(',');
  if (whole.size() <= kLongest) return whole.isEmpty() ? QString("") : whole;
  QStringList keys;
  for (const QString& name : names_) keys += name.right(columnKey(opened(name)).size());
  return keys.join(',');
}

namespace {

struct ShareOfSheet {
  int row;  ///< of the recordset
  QString owner, unit, teacher;
  bool isMain;
};

/// Whose column it was.
QList<ShareOfSheet> losersOf(const MarkLock& lock, QList<ShareOfSheet> shares, const sql::Recordset& stored) {
  shares.removeIf([&](const ShareOfSheet& share) {
    return share.owner != lock.classCode.trimmed() || share.unit != lock.unit.trimmed();
  });
  QList<ShareOfSheet> losers = shares;
  losers.removeIf([&](const ShareOfSheet& share) {
    return locksByTeacher() ? share.teacher != lock.teacher.trimmed()
                            : !TeacherColumns(stored.row(share.row).text("Cotdiem")).has(lock.component);
  });
  if (losers.isEmpty() && !locksByTeacher() && !shares.isEmpty())
    losers += *std::ranges::max_element(shares, {}, &ShareOfSheet::isMain);
  return losers;
}

}  // namespace

void returnColumns(const QList<MarkLock>& opened) {
  QStringList owners;
  for (const MarkLock& lock : opened)
    if (lock.study == Study::First) owners += lock.classCode;
  owners.removeDuplicates();
  for (const sql::InList& some : sql::inLists(owners)) {
    const QString plans = " from udeTKB where Tuan is null and Malop in " + some.sql;
    const sql::Recordset sheets = db().query("select ID, Malop, mahp, MaGV" + plans, some.values);
    sql::Recordset stored = db().query(
        "select * from udeTKB_GV where Cotdiem is not null and makh in (select ID" + plans + ") order by ID",
        some.values);
    QList<ShareOfSheet> shares;
    for (const sql::Row row : stored) {
      const sql::Row sheet = sheets.row(sheets.find("ID", row["makh"]));
      const QString teacher = row.text("MaGV").trimmed();
      shares.append({row.index(), sheet.text(1).trimmed(), sheet.text(2).trimmed(), teacher,
                     teacher == sheet.text(3).trimmed()});
    }
    for (const MarkLock& lock : opened) {
      if (lock.study != Study::First) continue;
      for (const ShareOfSheet& share : losersOf(lock, shares, stored)) {
        TeacherColumns columns(stored.row(share.row).text("Cotdiem"));
        columns.open(lock.component);
        stored.set(share.row, "Cotdiem", columns.text());
      }
    }
    stored.update();
  }
}

}  // namespace grades
