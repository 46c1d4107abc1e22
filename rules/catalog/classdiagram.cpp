#include "rules/catalog/classdiagram.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <algorithm>
#include <functional>

#include "rules/common/codes.h"
#include "rules/common/database.h"

namespace catalog {
namespace {

struct OpenClass {
  QString code, name;
};

/// A short diagram leaves out majors without classes and the cohort over a single class.
enum class Length : bool { Short, Full };

/// Puts classes under their cohorts, majors and units.
QList<DiagramRow> diagram(const QString& unitPrefix, const QSet<QString>& shownMajors, Length length,
                          const std::function<bool(const QString& classCode)>& shows) {
  QMap<QString, QMap<QString, QList<OpenClass>>> open;  // by major and cohort
  for (const sql::Row row :
       db().query("select Malop, tenLop from udeLop where (ketthuc = 0 or ketthuc is null) "
                  "and Malop like ? order by Malop",
                  {unitPrefix + '%'}))
    open[row.text(0).left(kMajorCode)][cohortOf(row.text(0))].append({row.text(0), row.text(1)});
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
      const qsizetype majorRow = rows.size();
      rows.append({Kind::Major, code,
                   major.text("tennganh") + (description.isEmpty() ? "" : '(' + description + ')')});
      for (const QList<OpenClass>& classes : open.value(code)) {
        const QString cohort = cohortOf(classes.first().code);
        if (!std::ranges::any_of(classes, shows, &OpenClass::code)) continue;
        if (length == Length::Full || classes.size() > 1)
          rows.append({Kind::Cohort, cohort, "Năm " + cohort});
        for (const OpenClass& one : classes)
          if (shows(one.code)) rows.append({Kind::Class, one.code, one.name});
      }
      if (length == Length::Short && rows.size() == majorRow + 1) rows.removeLast();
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
  return diagram("1", majors, Length::Short, [&](const QString& code) { return code != ownClass; });
}

QList<DiagramRow> classesOfUnit(const QString& unit, const QStringList& cohorts) {
  const QString prefix = unit.left(kUnitCode);
  QSet<QString> majors;
  for (const sql::Row row :
       db().query("select distinct left(Malop, 5) from udeLop where Malop like ?", {prefix + '%'}))
    majors.insert(row.text(0));
  QList<DiagramRow> rows = diagram(prefix, majors, Length::Full, [&](const QString& code) {
    return cohorts.isEmpty() || cohorts.contains(cohortOf(code));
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
