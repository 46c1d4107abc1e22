#include "reportlib/certificates/certificate.h"

#include "reportlib/core/kit/studentphoto.h"
#include "rules/common/lookups/people.h"
#include "system/numberformat.h"

namespace certificates {

Certificate::Certificate(const report::PageSetup& setup, const QString& name)
    : footnote_(kit::printOption("InghichuTN") == "1" ? GetConfig("TieuDeTN") : QString()),
      signature_(report::loadPicture(GetSettingDbIni("chuky", "CNTN", {}, Scope::User))) {
  page = setup;
  title = name;
}

Letterhead Certificate::letterhead(bool dated, const QString& number) const {
  Letterhead head = stationery_.letterhead;
  if (!dated) head.placeAndDate.clear();
  head.number.text = number;
  return head;
}

void Certificate::addTitle(Form& form, int top) const {
  form.centred(top, title, kTitle, stationery_.titleColour());
}

Signing Certificate::signing(int left, int top, int nameTop, bool dated) const {
  return {.left = left,
          .top = top,
          .nameTop = nameTop,
          .placeAndDate = dated ? stationery_.letterhead.placeAndDate : QString(),
          .titles = {signers_.NguoiKy, signers_.NguoiKyThay},
          .name = signers_.NguoiKy1,
          .picture = signature_};
}

QImage Certificate::photoOf(const kit::Student& student) const { return kit::photoIn(photoFolder_, student); }

QImage pictureOption(const QString& key) { return report::loadPicture(kit::printOption(key, {})); }

QString moneyText(double amount) { return sys::formatNumber(amount, "### ### ### ###"); }

}  // namespace certificates
