#include "rules/upgrade/lessonplans.h"

#include <QHash>
#include <algorithm>

#include "rules/common/codes.h"

namespace upgrade {
namespace {

/// The larger, the better it suits the class.
auto fitness(const QString& owner, const QString& classCode) {
  return std::tuple(owner.left(kMajorCode) == classCode.left(kMajorCode), owner.size() == kMajorCode,
                    owner.mid(kMajorCode), owner);
}

}  // namespace

QList<LessonPlanCopy> missingLessonPlans(sql::Connection& connection) {
  QHash<QString, QStringList> owners;  // by course unit
  for (const sql::Row row : connection.query(
           "select distinct mahp, Malop from udeHocPhanCT where len(mahp) > 0 and len(Malop) > 0"))
    owners[row.text(0).trimmed()].append(row.text(1).trimmed());

  QList<LessonPlanCopy> copies;
  for (const sql::Row row : connection.query(
           "select distinct mahp, Malop from udeHocBong where len(Malop) = 10 order by mahp, Malop")) {
    const QString unit = row.text(0).trimmed(), classCode = row.text(1).trimmed();
    const QStringList planned = owners.value(unit);
    if (planned.isEmpty() || planned.contains(classCode)) continue;
    const auto best = std::ranges::max_element(
        planned, {}, [&](const QString& owner) { return fitness(owner, classCode); });
    copies.append({unit, *best, classCode});
  }
  return copies;
}

qint64 copyLessonPlans(sql::Connection& connection, const QList<LessonPlanCopy>& copies) {
  QList<sql::Params> rows;
  for (const LessonPlanCopy& copy : copies) rows.append({copy.to, copy.unit, copy.from, copy.unit, copy.to});
  const QString lesson =
      "mahp, stt, TieuDe, NoiDung, Sotiet, SotietLT, SotietTH, SotietKT, LoaiBaiGiang, Thietbi, Ghichu";
  return connection.execMany("insert into udeHocPhanCT (Malop, " + lesson + ") select ?, " + lesson +
                                 " from udeHocPhanCT where mahp = ? and Malop = ? and not exists "
                                 "(select 1 from udeHocPhanCT own where own.mahp = ? and own.Malop = ?)",
                             rows);
}

}  // namespace upgrade
