#include "windows/shared/students/webapplications.h"

#include "rules/admissions/applicants.h"
#include "rules/admissions/transfer.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "windows/base/commands.h"

void ChuyenHoSoWeb(QList<qint64> applications, const QString& group) try {
  admissions::requireGroup(group);
  if (!AskYesNo("Chuyển (các) Hồ sơ từ web này sang khoa tuyển sinh\nVào nhóm: " + GetLopHPInfo(group) +
                "\nChắc chắn chưa?"))
    return;
  const QMap<qint64, QString> deleted = admissions::deletedApplicants(applications);
  if (!deleted.isEmpty()) {
    const std::optional<bool> again =
        AskLossOrCancel("Đã chuyển trước đây, rồi hồ sơ bị xóa: " + QStringList(deleted.values()).join(", ") +
                        "\nChuyển lại thành hồ sơ mới? Nếu không, chỉ chuyển những người khác.");
    if (!again) return;
    if (!*again) applications.removeIf([&](qint64 application) { return deleted.contains(application); });
  }
  for (const admissions::OtherMajor& other : admissions::applicationsForOtherMajors(applications, group)) {
    const std::optional<bool> comes =
        AskYesNoOrCancel("Đăng ký ngành: " + other.major + "\nChuyển khác ngành đăng ký, Đồng ý chuyển?");
    if (!comes) return;
    if (!*comes) applications.removeAll(other.application);
  }
  const QMap<qint64, QString> there = admissions::applicantsWhoAreThere(applications, group);
  if (!there.isEmpty()) {
    const std::optional<bool> twice =
        AskLossOrCancel("Đã có hồ sơ của ngành này trong năm nay, hoặc đăng ký nhiều lần: " +
                        QStringList(there.values()).join(", ") +
                        "\nVẫn chuyển thành hồ sơ mới? Nếu không, mỗi người chỉ có một hồ sơ.");
    if (!twice) return;
    if (!*twice) applications.removeIf([&](qint64 application) { return there.contains(application); });
  }
  const admissions::Transfer transfer =
      admissions::takeOverApplications(applications, group, deleted.keys() + there.keys());
  if (transfer.taken > 0) recountInTrees({group});
  QString told = QString("%1 hồ sơ được chuyển").arg(transfer.taken);
  if (transfer.takenBefore > 0)
    told += QString("\n%1 hồ sơ đã được chuyển trước đây").arg(transfer.takenBefore);
  if (transfer.siteFailure.isEmpty())
    ShowInfoMsg(told);
  else
    ShowErrorMsg(told +
                 "\nChưa ghi được mã hồ sơ lên trang tuyển sinh; hãy chuyển lại những dòng này sau.\n" +
                 transfer.siteFailure);
} catch (const std::exception& failure) {
  ShowError(failure, "ChuyenHoSoWeb");
}
