#include "rules/graduation/diplomas.h"

#include "rules/common/database.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/studentrows.h"
#include "sql/lock.h"
#include "sql/optionalvalue.h"

namespace graduation {
namespace {

std::optional<bool> refusedByOffice(const sql::Row& line) {
  const sql::Value typed = line["nhaptay"];
  return typed.isNull() ? std::nullopt : std::optional(!typed.text().isEmpty());
}

}  // namespace

QHash<QString, Diploma> diplomasOf(const QStringList& students) {
  QHash<QString, Diploma> diplomas;
  for (const sql::Row row : StudentRows(students, "select * from udeVanBang where mahs %1 order by ID desc"))
    diplomas.insert(row.text("mahs").trimmed(), {.id = row.integer("ID"),
                                                 .namTN = row.text("namTN"),
                                                 .xeploai = row.text("xeploai"),
                                                 .XeploaiE = row.text("XeploaiE"),
                                                 .refusedByOffice = refusedByOffice(row),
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
                                                 .KyNhan = row.flag("KyNhan")});
  return diplomas;
}

QString decisionOf(const Diploma& diploma, const QString& usual) {
  if (diploma.id == 0 || !isRecognised(diploma.xeploai)) return {};
  return diploma.SoQD.isEmpty() ? usual : diploma.SoQD;
}

void nameStillArchived(const QStringList& students) {
  Remarks archived;
  for (const sql::Row row :
       StudentRows(students, "select mahs, lydoluu from udeHoSoSV where luu = 1 and mahs %1"))
    if (isGraduation(row.text(1)))
      archived.insert(row.text(0).trimmed(),
                      "Không còn được công nhận tốt nghiệp, nhưng hồ sơ vẫn lưu trữ là đã tốt nghiệp");
  if (!archived.isEmpty()) db().afterCommit([told = linesOf(archived).join('\n')] { ShowInfoMsg(told); });
}

RegisterChange::RegisterChange() : sql::Transaction(db()) { const sql::Lock lock(db(), "diploma register"); }

}  // namespace graduation
