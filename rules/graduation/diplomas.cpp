#include "rules/graduation/diplomas.h"

#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "sql/lock.h"
#include "sql/optionalvalue.h"
#include "system/clock.h"

namespace graduation {

QHash<QString, Diploma> diplomasOf(const QStringList& students) {
  // The register's latest year says who graduated by the school's present decision.
  QHash<QString, Diploma> diplomas;
  for (const sql::Row row :
       StudentRows(students,
                   "select *, (select max(namTN) from udeVanBang where namTN like '[12][0-9][0-9][0-9]' and "
                   "namTN <= ?) as latest from udeVanBang where mahs %1 order by ID desc",
                   {QString::number(sys::today().year())}))
    diplomas.insert(row.text("mahs").trimmed(),
                    {.id = row.integer("ID"),
                     .namTN = row.text("namTN"),
                     .xeploai = row.text("xeploai"),
                     .XeploaiE = row.text("XeploaiE"),
                     .DiemTN = sql::numberIn(row["DiemTN"]),
                     .DanhHieu = row.text("DanhHieu"),
                     .SoQD = row.text("SoQD"),
                     .sohieu = row.text("sohieu"),
                     .SoVaoSo = row.text("SoVaoSo"),
                     .ngayVaoSo = row.date("ngayVaoSo"),
                     .NgayCap = row.date("NgayCap"),
                     .lanCap = row.integer("lanCap"),
                     .NguoiKy1 = row.text("NguoiKy1"),
                     .NguoiKy2 = row.text("NguoiKy2"),
                     .CvNguoiKy = row.text("CvNguoiKy"),
                     .KyNhan = row.flag("KyNhan"),
                     .earlier = !row.text("namTN").isEmpty() && row.text("namTN") < row.text("latest")});
  return diplomas;
}

QString decisionOf(const Diploma& diploma, const QString& usual) {
  if (diploma.id == 0 || !isRecognised(diploma.xeploai)) return {};
  return diploma.decision(usual);
}

RegisterChange::RegisterChange() : sql::Transaction(db()) { const sql::Lock lock(db(), "diploma register"); }

}  // namespace graduation
