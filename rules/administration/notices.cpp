#include "rules/administration/notices.h"

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"

namespace administration {

Notice readNotice() {
  return {.text = GetConfig("mailthongbao"),
          .update = GetConfig("thongbaopathupdate"),
          .sent = GetConfig("daguithongbao")};
}

bool CheckThongBao() {
  const Notice notice = readNotice();
  const QDateTime sent = DateFromText(notice.sent);
  if (!sent.isValid() || notice.text.isEmpty()) return false;
  const QDateTime seen = DateFromText(GetConfig("daxemthongbao" + gMaHs));
  return !seen.isValid() || seen < sent;
}

void sendNotice(const QString& text, const QString& update) {
  sql::Transaction transaction(db());
  requireAdministrator();
  SetConfig("daguithongbao", GetServerNowText());
  SetConfig("mailthongbao", text, gMaHs);
  SetConfig("thongbaopathupdate", update);
  transaction.commit();
}

void acknowledge(const Notice& notice) { SetConfig("daxemthongbao" + gMaHs, notice.sent); }

}  // namespace administration
