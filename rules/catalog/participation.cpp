#include "rules/catalog/participation.h"

#include <QHash>

#include "rules/common/database.h"

namespace catalog {

Participation loadParticipation(const QString& unit, const QString& node) {
  Participation report;
  for (const sql::Row row :
       db().query("select malopHP from udeLopHocPhan where malopHP like ? order by malopHP", {unit + '%'}))
    report.groups.append(row.text(0).trimmed());

  struct Membership {
    QString progress, note;
  };
  QHash<QString, QHash<QString, Membership>> memberships;  // by student and group
  for (const sql::Row row : db().query("select mahs, malopHP, quatrinh, Ghichu from udeLopHocPhanCT where "
                                       "malopHP like ? and mahs like ? and isnull(Huy, 0) = 0",
                                       {unit + '%', node + '%'}))
    memberships[row.text("mahs")].insert(row.text("malopHP").trimmed(),
                                         {row.text("quatrinh"), row.text("Ghichu").trimmed()});

  const Condition running{
      "left(udeHoSoSV.mahs, 10) in (select Malop from udeLop where isnull(ketthuc, 0) = 0)"};
  for (const ListedStudent& listed : listStudents(node, running)) {
    Participation::Student student{listed};
    const auto own = memberships.value(student.code);
    for (const QString& group : std::as_const(report.groups)) {
      const auto membership = own.constFind(group);
      if (membership == own.cend()) continue;
      student.groups.append(group);
      student.progress = membership->progress;
      student.note = membership->note;
    }
    report.students.append(student);
  }
  return report;
}

}  // namespace catalog
