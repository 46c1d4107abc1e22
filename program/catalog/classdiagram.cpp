#include "program/catalog/classdiagram.h"

#include <QMap>

#include "program/common/codes.h"
#include "program/common/database.h"

namespace catalog {
namespace {

struct OpenClass {
  QString code, name;
};

QString cohortOf(const QString& classCode) { return classCode.mid(kMajorCode, 2); }

}  // namespace

QList<DiagramRow> classesWithUnit(const QString& unit, const QString& ownClass) {
  QMap<QString, QMap<QString, QList<OpenClass>>> open;  // by major and cohort
  for (const sql::Row row :
       db().query("select Malop, tenLop from udeLop where (ketthuc = 0 or ketthuc is null) "
                  "and Malop like '1%' order by Malop"))
    open[row.text(0).left(kMajorCode)][cohortOf(row.text(0))].append({row.text(0), row.text(1)});
  const sql::Recordset majors = db().query(
      "select manganh, tennganh, Mota from udeNganh where (ketthuc = 0 or ketthuc is null) "
      "and len(manganh) = 5 and manganh in (select manganh from udeNganh_HocPhan where mahp = ?) "
      "order by manganh",
      {unit});

  using Kind = DiagramRow::Kind;
  QList<DiagramRow> rows;
  for (const sql::Row faculty :
       db().query("select madv, tendv from udeDonvi where len(madv) = 3 and isDaoTao = 1 "
                  "and madv like '1%' order by stt, madv")) {
    const qsizetype start = rows.size();
    rows.append({Kind::Unit, faculty.text("madv"), faculty.text("tendv")});
    for (const sql::Row major : majors) {
      const QString code = major.text("manganh"), description = major.text("Mota");
      if (code.left(kUnitCode) != faculty.text("madv")) continue;
      const qsizetype majorRow = rows.size();
      rows.append({Kind::Major, code,
                   major.text("tennganh") + (description.isEmpty() ? "" : '(' + description + ')')});
      for (const QList<OpenClass>& classes : open.value(code)) {
        const QString cohort = cohortOf(classes.first().code);
        if (classes.size() > 1) rows.append({Kind::Cohort, cohort, "Năm " + cohort});
        for (const OpenClass& one : classes)
          if (one.code != ownClass) rows.append({Kind::Class, one.code, one.name});
      }
      if (rows.size() == majorRow + 1) rows.removeLast();
    }
    if (rows.size() == start + 1) rows.removeLast();
  }
  return rows;
}

}  // namespace catalog
