// The admission letter with a fixed layout, whose wording is the school's.

#include "reportlib/certificates/certificate.h"
#include "rules/admissions/noticelayout.h"
#include "rules/common/lookups/catalogue.h"

namespace certificates {
namespace {

class rptTrungTuyen : public Certificate {
 public:
  explicit rptTrungTuyen(int cao)
      : Certificate({.left = 2000, .top = lowered(300, cao), .right = 100, .bottom = 200}, {}) {
    title = text("tieude");
  }

 private:
  QString text(const char* key) const { return wording_.line(key).text; }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    constexpr int kPerson = 1500, kDates = 3060;
    Form form(sheet, 0, 9600);
    form.head(0, letterhead(true));
    form.right = 9180;
    form.colons = true;
    addTitle(form, std::max(1680, form.foot() + 120));
    form.text(2340, text("cancu1"));
    form.text(2730, text("cancu2"));
    form.row(3150, {{0, "Họ và tên", kPerson, student.name.toUpper(), kBold}});
    form.row(3600, {{0, "Ngày sinh", kPerson, student.born}});
    form.row(4050, {{0, "Nơi sinh", kPerson, student.birthplace}});
    form.text(4500, text("nd"), kBold);
    form.row(4950, {{0, "Ngành", kPerson,
                     student.major.isEmpty() ? GetTenDonViMa(student.code) : student.major, kBold}});
    form.row(5400, {{0, "Khóa học", kPerson, GetKhoaLop(student.code)}});
    form.row(5850, {{0, "Đến làm thủ tục nhập học từ", kDates, text("tgiankg")}});
    form.row(6300, {{0, "Ngày khai giảng", kDates, text("ngaykg")}});
    form.row(6750, {{0, "Thời gian học", kDates, text("tghoc")}});
    form.row(7200, {{0, "Địa điểm", kDates, text("diadiem")}});
    form.text(7650, text("thongbao"));
    form.text(8430, text("loiket"));
    form.sign({.left = 4140,
               .top = 9315,
               .nameTop = 11460,
               .titles = {text("chucvu")},
               .name = text("nguoiky"),
               .beside = {{11760, text("ghichu"), kSmall}}});
  }

  const admissions::LetterLayout wording_ = admissions::loadLetterLayout();
};

const bool built = gReport().InTrungTuyen.isMadeBy([](QString VstrCode, int cao) {
  return printFor(Purpose::Admission, VstrCode,
                  [cao](const QString& codes) { return printAs<rptTrungTuyen>(codes, cao); });
});

}  // namespace
}  // namespace certificates
