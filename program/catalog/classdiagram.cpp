#include "program/catalog/classdiagram.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <functional>

#include "program/common/database.h"

namespace catalog {
namespace {

constexpr int kUnitCode = 3, kMajorCode = 5;

struct OpenClass {
  QString code, name;
  QString cohort() const { return code.mid(kMajorCode, 2); }
};

enum class WithoutClasses : bool { LeaveOut, Keep };

/// Puts classes under their cohorts, majors and units.
QList<DiagramRow> diagram(const QString& unitPrefix, const QSet<QString>& shownMajors,
                          WithoutClasses majorsWithout, const std::function<bool(const OpenClass&)>& shows) {
  QMap<QString, QList<OpenClass>> classes;  // by major
  for (const sql::Row row :
       db().query("select Malop, tenLop from udeLop where (ketthuc = 0 or ketthuc is null) "
                  "and Malop like ? order by Malop",
                  {unitPrefix + '%'})) {
    const OpenClass one{row.text(0), row.text(1)};
    if (shows(one)) classes[one.code.left(kMajorCode)].append(one);
  }
  const sql::Recordset majors = db().query(
      "select manganh, tennganh, Mota from udeNganh where (ketthuc = 0 or ketthuc is null) "
      "and len(manganh) = 5 and manganh like ? order by manganh",
      {unitPrefix + '%'});

  using Kind = DiagramRow::Kind;
  QList<DiagramRow> rows;
  for (const sql::Row unit :
       db().query("select madv, tendv from udeDonvi where len(madv) = 3 and isDaoTao = 1 "
                  "and madv like ? order by stt, madv",
                  {unitPrefix + '%'})) {
    const QString unitCode = unit.text("madv");
    const qsizetype start = rows.size();
    rows.append({Kind::Unit, unitCode, unit.text("tendv")});
    for (const sql::Row major : majors) {
      const QString code = major.text("manganh"), description = major.text("Mota");
      if (code.left(kUnitCode) != unitCode || !shownMajors.contains(code)) continue;
      if (majorsWithout == WithoutClasses::LeaveOut && !classes.contains(code)) continue;
      rows.append({Kind::Major, code,
                   major.text("tennganh") + (description.isEmpty() ? "" : '(' + description + ')')});
      QString cohort;
      for (const OpenClass& one : classes.value(code)) {
        if (one.cohort() != cohort) rows.append({Kind::Cohort, one.cohort(), "Năm " + one.cohort()});
        cohort = one.cohort();
        rows.append({Kind::Class, one.code, one.name});
      }
    }
    if (rows.size() == start + 1) rows.removeLast();
  }
  return rows;
}

}  // namespace

QList<DiagramRow> classesWithUnit(const QString& unit, const QString& ownClass) {
  QSet<QString> majors;
  for (const sql::Row row : db().query("select manganh from udeNganh_HocPhan where mahp = ?", {unit}))
    majors.insert(row.text(0));
  return diagram("1", majors, WithoutClasses::LeaveOut,
                 [&](const OpenClass& one) { return one.code != ownClass; });
}

QList<DiagramRow> classesOfUnit(const QString& unit, const QStringList& cohorts) {
  const QString prefix = unit.left(kUnitCode);
  QSet<QString> majors;
  for (const sql::Row row :
       db().query("select distinct left(Malop, 5) from udeLop where Malop like ?", {prefix + '%'}))
    majors.insert(row.text(0));
  QList<DiagramRow> rows = diagram(prefix, majors, WithoutClasses::Keep, [&](const OpenClass& one) {
    return cohorts.isEmpty() || cohorts.contains(one.cohort());
  });
  QHash<QString, int> students;
  for (const sql::Row row :
       db().query("select left(mahs, 10), count(*) from udeHoSoSV where (luu = 0 or luu is null) "
                  "and mahs like ? group by left(mahs, 10)",
                  {prefix + '%'}))
    students.insert(row.text(0), row.integer(1));
  for (DiagramRow& row : rows)
    if (row.kind == DiagramRow::Kind::Class) row.students = students.value(row.code);
  return rows;
}

}  // namespace catalog
