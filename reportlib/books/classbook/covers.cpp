// The covers of the books that are kept for a whole class.

#include "reportlib/books/classbook/chosenyear.h"
#include "reportlib/books/cover.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/lines.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/classtexts.h"

namespace books {
namespace {

const QString kRecordBook = QStringLiteral("SỔ LÊN LỚP");
const QString kSignature = QStringLiteral("(Ký, ghi rõ họ tên)");

/// A study group has a name, but no school years.
QString yearsOf(const QString& code, std::optional<int> year = {}) {
  return isGroup(code) ? QString() : year ? GetNamHocFromMaLop(code, 2 * *year) : GetNamHocLop(code);
}

QList<kit::Particular> aboutClass(const QString& code) {
  requireScope(code);
  return {{"Lớp", GetLopHPInfo(code)},
          {"Trình độ", GetTenCapDT(code)},
          {"Nghề đào tạo", GetTenNganh(code)},
          {"Khóa học", yearsOf(code)}};
}

Printout SoLL_Bia(QString code) {
  const report::PageSetup page{
      .landscape = true, .left = 1800, .top = kit::printLength("sllBia", 900), .right = 400, .bottom = 400};
  return kit::printSheet(page, kRecordBook, [&](kit::Sheet& sheet) {
    sheet.add(Cover{.size = {page.printableWidth() - 500, sheet.height()},
                    .title = kRecordBook,
                    .titleSize = 40,
                    .about = aboutClass(code),
                    .lineHeight = 560,
                    .lastLine = "Năm học: " + yearsOf(code, chosenYear())}
                  .block());
  });
}

/// A sheet that is folded: the school's address on one half, the signatures on the other.
Printout foldedCover(const QString& key, const QString& title, const QList<kit::Particular>& about,
                     const QList<Signature>& signatures) {
  constexpr int kHalf = 6570, kFold = 700;  // which lies in the middle of the sheet
  const report::PageSetup page{
      .landscape = true, .left = 1500, .top = kit::printLength(key, 900), .right = 100, .bottom = 400};
  const Contacts school;
  return kit::printSheet(page, onLines(title).replace(u'\n', u' '), [&](kit::Sheet& sheet) {
    Cover front{.size = {kHalf, sheet.height()}, .title = title, .titleSize = 24, .about = about},
        inner = front;
    front.contacts = {school.address, school.phone, school.email, school.web};
    front.lastLine = "Năm học: ........................";
    inner.signatures = signatures;
    kit::Block both = front.block();
    kit::place(both, inner.block(), kHalf + kFold, 0);
    sheet.add(std::move(both));
  });
}

Printout SoLLA4_Bia(QString code, QString HocKy, QString Namhoc) {
  return foldedCover("sllA4Bia", kRecordBook,
                     aboutClass(code)
                         << kit::Particular{"Học kỳ", HocKy} << kit::Particular{"Năm học", Namhoc},
                     {{"Trưởng/Phó khoa", kSignature}, {"Giáo viên chủ nhiệm", kSignature}});
}

/// That book is kept for a whole school year, so it names no term.
Printout HSSV_BiaA4(QString code, QString, QString Namhoc) {
  return foldedCover("HSSV_bia", "SỔ QUẢN LÝ|HỌC SINH, SINH VIÊN",
                     aboutClass(code) << kit::Particular{"Năm học", Namhoc},
                     {{}, {"Quản lý HSSV", kSignature}});
}

const bool built = gReport().InSLL_Bia.isMadeBy(SoLL_Bia) && gReport().InSLLA4_Bia.isMadeBy(SoLLA4_Bia) &&
                   gReport().HSSV_inbia.isMadeBy(HSSV_BiaA4);

}  // namespace
}  // namespace books
