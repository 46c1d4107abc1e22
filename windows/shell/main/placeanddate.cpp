#include "windows/shell/main/placeanddate.h"

#include <QRegularExpression>

#include "reportlib/core/clsreport.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/clock.h"

namespace shell {

QString placeOf(const QString& typed) {
  static const QRegularExpression date("[,\\s]*(\\bngày\\b.*)?$",
                                       QRegularExpression::CaseInsensitiveOption |
                                           QRegularExpression::UseUnicodePropertiesOption |
                                           QRegularExpression::DotMatchesEverythingOption);
  return typed.left(date.match(typed).capturedStart()).trimmed();
}

QString placeAndDate(const QString& typed, QDate today, bool fillIn) {
  const QString place = placeOf(typed);
  return (place.isEmpty() ? QString() : place + ", ") +
         today.toString(fillIn ? "'ngày' dd 'tháng' MM 'năm' yyyy" : "'ngày ... tháng ... năm' yyyy");
}

PlaceAndDate readPlaceAndDate() {
  const QString school = GetConfig("cuoibc0000000", "TPHCM, ngày   tháng   năm 20...");
  return {.typed = GetConfig("cuoibc" + gMaHs, school), .fillIn = GetConfig("cuoibcHT" + gMaHs) == "1"};
}

void savePlaceAndDate(const PlaceAndDate& line, const PlaceAndDate& shown) {
  if (line.typed != shown.typed) SetConfig("cuoibc" + gMaHs, line.typed);
  if (line.fillIn != shown.fillIn) SetConfig("cuoibcHT" + gMaHs, line.fillIn ? "1" : "0");
}

namespace {
PlaceAndDate used;
}  // namespace

void usePlaceAndDate(const PlaceAndDate& line) {
  used = line;
  renewPlaceAndDate();
}

void renewPlaceAndDate() {
  gCuoiBC = placeAndDate(used.typed, sys::today(), used.fillIn);
  gReport().CuoiBC(gCuoiBC);
}

}  // namespace shell
