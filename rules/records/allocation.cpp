#include "rules/records/allocation.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/students.h"

namespace records {
namespace {

QString command() { return allows(GetRight("xt_xt"), Right::Edit) ? "xt_xt" : "xt_hs"; }

}  // namespace

QList<ClassSeats> classesToFill(const QString& major, const QString& cohort) {
  QList<ClassSeats> classes;
  for (const sql::Row row : db().query(
           "select l.Malop, l.tenLop, isnull(nullif(l.phong, ''), max(r.maPhong)), max(r.sochohoc), "
           "max(s.held) from udeLop l left join udePhongHoc r on r.maPhong = nullif(l.phong, '') or "
           "(isnull(l.phong, '') = '' and r.ID = l.idPhong) left join (select left(mahs, 10) as Malop, "
           "count(*) as held from udeHoSoSV where mahs like ? and isnull(luu, 0) = 0 group by "
           "left(mahs, 10)) s on s.Malop = l.Malop where isnull(l.ketthuc, 0) = 0 and "
           "left(l.Malop, 7) = ? group by l.Malop, l.tenLop, l.phong order by l.Malop",
           {major + cohort + '%', major + cohort}))
    if (maySee(row.text(0)))
      classes.append({row.text(0), row.text(1), row.text(2), std::max(row.integer(3) - row.integer(4), 0)});
  return classes;
}

int allocationRights() { return GetRight(command()); }

Remarks whoNeverCame(QStringList applicants) {
  leaveOut(applicants, Purpose::Class);
  Remarks absent;
  bool anyCame = false;
  for (const sql::Row row : StudentRows(applicants, "select mahs, NhapHoc from udeHoSoSV where mahs %1"))
    if (row.flag(1))
      anyCame = true;
    else
      absent.insert(row.text(0).trimmed(), "chưa nhập học");
  return anyCame ? absent : Remarks();
}

MoveResult TuDongXepLop(QStringList applicants, const QList<ClassSeats>& classes) {
  if (!std::ranges::all_of(applicants, isApplicant))
    throw Refusal("Chỉ xếp lớp tự động cho hồ sơ tuyển sinh.");
  requireApplicants(applicants);
  for (const ClassSeats& one : classes) requireClass(one.code);
  MoveResult all;
  all.failed = linesOf(leaveOut(applicants, Purpose::Class));
  qsizetype next = 0;
  for (const ClassSeats& one : classes)
    // Who cannot be placed leaves the seat to the next one.
    for (int free = one.seats; free > 0 && next < applicants.size();) {
      const QStringList coming = applicants.mid(next, free);
      const MoveResult placed = moveStudents(coming, one.code, command(), "Xếp lớp",
                                             "Trúng tuyển nhóm: %1 - Mã HS: %2 -  Người chuyển: %3");
      next += coming.size();
      free -= placed.moved;
      all.moved += placed.moved;
      all.newCodes.insert(placed.newCodes);
      all.failed += placed.failed;
    }
  Remarks waiting;
  for (const QString& applicant : applicants.mid(next)) waiting.insert(applicant, "chưa có ghế trống");
  all.failed += linesOf(waiting);
  return all;
}

}  // namespace records
