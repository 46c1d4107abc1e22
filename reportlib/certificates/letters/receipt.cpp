// A fee receipt, in two copies on one sheet.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/students.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/receipts.h"
#include "rules/common/messages.h"
#include "rules/common/texts/amountwords.h"
#include "rules/common/visibility.h"

using namespace report;

namespace certificates {
namespace {

constexpr int kCopy = 7650;  // from the top of the first to that of the second

class rptPhieuThu {
 public:
  explicit rptPhieuThu(const Receipt& receipt) : receipt_(receipt), records_({receipt.student}) {}

  Printout print() const {
    Printout printout = kit::printSheet({.left = 600, .top = 600, .right = 480, .bottom = 0}, "PHIẾU THU",
                                        [&](kit::Sheet& sheet) {
                                          InPhieu(sheet, 1, 0);
                                          if (sheet.top <= kCopy) return InPhieu(sheet, 2, kCopy);
                                          sheet.nextPaper();
                                          InPhieu(sheet, 2, 0);
                                        });
    if (!records_.find(receipt_.student)) printout.remarks << "Chưa có hồ sơ: " + receipt_.student;
    return printout;
  }

 private:
  void InPhieu(kit::Sheet& sheet, int copy, int top) const {
    const std::optional<sql::Row> payer = records_.find(receipt_.student);
    const auto of = [&](const char* field) { return payer ? payer->text(field).trimmed() : QString(); };
    Form form(sheet, 225, 10440);
    form.add(top + 225, head(copy));
    Form middle(sheet, 2970, 8100);
    middle.centred(top + 1170, "PHIẾU THU", kTitle);
    middle.centred(top + 1660, receipt_.date.toString("'Ngày 'd' tháng 'M' năm 'yyyy"), kItalic);
    form.row(top + 2160, {{1215, "Mã SV:", 2500, payer ? GetMaSVFromRs(*payer) : QString()}});
    form.row(top + 2520, {{1215, "Họ và Tên:", 2500, of("Hoten"), kBold},
                          {6000, "Lớp:", 7100, payer ? GetThongTinLop(receipt_.student).name : QString()}});
    form.row(top + 2880, {{1215, "Ngày sinh:", 2500, of("ngaySinh")},
                          {6000, "Nơi sinh:", 7100, GetTenDiaPhuong(of("NoiSinh"))}});
    form.row(top + 3240, {{1215, "Lý do thu:", 2500, receipt_.reason()}});
    form.row(top + 3600, {{1215, "Số tiền thực thu", 4000,
                           receipt_.total() == 0 ? "0" : moneyText(receipt_.total()), kBold}});
    form.row(top + 3960,
             {{1215, "Số tiền thực thu bằng chữ:", 4000, amountInWords(receipt_.total()), kItalic}});
    form.row(top + 4320, {{1215, "Ghi chú:", 2500, receipt_.note}});

    form.add(top + 4860, placesToSign({"Người nộp tiền", "Người thu tiền", "Thủ quỹ"}, 225, 10440));
    form.text(top + 7020, reminder_, kSmall);
    form.frame({45, top + 135, 10575, std::max(7200, form.foot() - top - 90)});
  }

  /// The school at the left; form, copy and number at the right.
  kit::Block head(int copy) const {
    kit::Block block, school;
    Letterhead head = letterhead_;
    head.motto = false;
    head.number.text = receipt_.instalment > 0 ? QString("LẦN %1").arg(receipt_.instalment) : QString();
    addLetterhead(school, head, 6400);
    kit::place(block, std::move(school), 225, 0);
    Lines lines(block, 6930, 3555);
    lines.addAll({.font = {.size = 9}, .align = Align::Centre},
                 "[B]Mẫu số: 01 TT|(Ban hành theo QĐ số 15/2006/QĐ- BTC|ngày 20/3/2006 của Bộ trưởng BTC):");
    lines.addAll({.align = Align::Centre}, QString("[B]LIÊN %1|Số: %2").arg(copy).arg(receipt_.number));
    return block;
  }

  const Receipt receipt_;
  const StudentRecords records_;
  const Letterhead letterhead_{LoadReportSettings()};
  const QString reminder_ = GetConfig("GhiNhoHP");
};

const bool built = gReport().InPhieuThu.isMadeBy([](int ID) {
  const std::optional<Receipt> receipt = findReceipt(ID);
  if (!receipt) throw Refusal(QString("Không có phiếu thu %1.").arg(ID));
  if (!maySee(receipt->student)) throw Refusal("Ngoài phạm vi quản lý của bạn: " + receipt->student);
  return rptPhieuThu(*receipt).print();
});

}  // namespace
}  // namespace certificates
