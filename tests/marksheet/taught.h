#pragma once
#include <QStringList>

#include "rules/common/database.h"
#include "sql/columntexts.h"

/// A course unit that a class of the small school is taking now, without marks or register rows.
struct Taught {
  QString classCode, unit;
  QString teacher, account;
  QStringList students;

  explicit Taught(const QString& formula = "KC01", const QString& major = "10101") {
    const sql::Recordset plan = db().query(
        "select p.Malop, p.mahp, p.MaGV, g.account from udeTKB p join udeHocPhan u on u.mahp = p.mahp "
        "join udeHosoGV g on g.mahs = p.MaGV where p.Tuan is null and p.hoanthanh = 0 and len(p.Malop) = 10 "
        "and "
        "p.Malop like ? and substring(p.Malop, 8, 1) = 'A' and u.macongthuc = ? order by p.Malop desc, "
        "p.mahp",
        {major + '%', formula});
    classCode = plan.first().text(0).trimmed();
    unit = plan.first().text(1).trimmed();
    teacher = plan.first().text(2).trimmed();
    account = plan.first().text(3).trimmed();
    db().exec("update udeHosoSV set luu = 0 where mahs like ?", {classCode + '%'});
    for (const sql::Row row :
         db().query("select mahs from udeHosoSV where mahs like ? order by stt", {classCode + '%'}))
      students += row.text(0).trimmed();
    db().exec("delete from udediem" + major + " where mahs like ? and mahp = ?", {classCode + "__", unit});
    db().exec("delete from udeMienThi where mahs like ? and mahp = ?", {classCode + '%', unit});
  }

  /// The class's units of the next term.
  QStringList nextUnits() const {
    return sql::textsIn(
        db().query("select p.mahp from udeHocBong p join udeHocBong a on a.Malop = p.Malop and a.lanhb + 1 = "
                   "p.lanhb where a.Malop = ? and a.mahp = ? order by p.stt, p.ID",
                   {classCode, unit}));
  }

  /// "KD01=7 KD10=6.6", by component.
  QString stored(int student, const QString& code = {}) const {
    QMap<QString, QString> marks;
    for (const sql::Row row :
         db().query("select maheso, diem from udediem" + classCode.left(5) + " where mahs = ? and mahp = ?",
                    {students[student], code.isEmpty() ? unit : code}))
      marks[row.text(0)] += row.text(0) + '=' + row.text(1);
    return marks.values().join(' ');
  }

  void lock(const QString& column, int study = 1) const {
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, ?, ?, 1)",
              {classCode, unit, column, study});
  }
};
