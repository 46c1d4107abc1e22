#include "rules/administration/studygroups.h"

#include "rules/common/database.h"
#include "rules/common/visibility.h"

namespace administration {

QList<StudyGroup> openStudyGroups(const QString& kind, const QString& year) {
  // A code holds the course unit (7), the year (2) and a number.
  QString sql =
      "select malopHP, tenLop, Ghichu, substring(malopHP, 8, 2) as nam, udeHosoGV.Hoten from udeLopHocPhan "
      "left join udeHosoGV on udeHosoGV.mahs = udeLopHocPhan.MaGV "
      "where (udeLopHocPhan.ketthuc = 0 or udeLopHocPhan.ketthuc is null)";
  sql::Params values;
  if (kind.size() > 1) {
    sql += " and Nhom = ?";
    values += kind;
  }
  if (!year.isEmpty()) {
    sql += " and substring(malopHP, 8, 2) = ?";
    values += year.right(2);
  }
  QList<StudyGroup> groups;
  for (const sql::Row row : db().query(sql + " order by nam, udeLopHocPhan.ID", values))
    groups.append({.code = row.text("malopHP").trimmed(),
                   .name = row.text("tenLop"),
                   .note = row.text("Ghichu"),
                   .teacher = row.text("Hoten"),
                   .year = "20" + row.text("nam")});
  if (maySee("2")) return groups;  // who sees no applicants is a teacher
  const QStringList taught = GetLopGVDayAll();
  groups.removeIf([&](const StudyGroup& group) { return !taught.contains(group.code); });
  return groups;
}

}  // namespace administration
