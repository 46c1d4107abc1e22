#include "program/common/notice.h"

#include "program/common/dates.h"
#include "program/common/session.h"
#include "program/common/settings.h"

bool CheckThongBao() {
  const QDateTime sent = DateFromText(GetConfig("daguithongbao"));
  if (!sent.isValid()) return false;
  const QDateTime seen = DateFromText(GetConfig("daxemthongbao" + gMaHs));
  return !(seen.isValid() && seen >= sent) && !GetConfig("mailthongbao").isEmpty();
}
