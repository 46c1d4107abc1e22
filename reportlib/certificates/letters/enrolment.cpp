// The school says that somebody studies there: on A5, to an internship's company, and to the military.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/papertitle.h"
#include "reportlib/core/students.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/faculty.h"

namespace certificates {
namespace {

class ShortLetter : public Certificate {
 protected:
  /// `key` names its number line; after "TenBC" its title, and after "Nen" its background.
  explicit ShortLetter(const QString& key)
      : Certificate(paper(key),
                    paperTitle("TenBC" + key, key == "gioithieu" ? "GIẤY GIỚI THIỆU" : "GIẤY CHỨNG NHẬN")),
        head_(letterhead(true, GetConfig(key))),
        background_(pictureOption("Nen" + key)) {
    head_.logo.clear();
    head_.letterWidth = kShortPaperLetters;
  }

  virtual void addLastLines(Form& form, const kit::Student& student) const = 0;

 private:
  static report::PageSetup paper(const QString& key) {
    const int margin = std::min(kit::printLength(key, 250), 2000);
    // A sheet keeps its own foot free.
    return {
        .paper = report::Paper::A5, .landscape = true, .left = 500, .top = margin, .right = 180, .bottom = 0};
  }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 300, 10530);
    form.picture({10, 10, 10935, page.printableHeight() - page.top - 100}, background_);
    form.head(450, head_);
    addTitle(form, 1665);
    form.centred(2205, school_ + " CHỨNG NHẬN");
    form.left = 630;
    form.row(2970, {{630, isMale(student) ? "Anh:" : "Chị:", 2070, student.name.toUpper(), kBold}});
    form.row(3330, {{630, "Ngày sinh:", 2070, student.born}, {6300, "Nơi sinh:", 7500, student.birthplace}});
    form.row(3690, {{630, "Địa chỉ:", 2070, student.record.text("diaChi")}});
    form.row(4050, {{630, "Ngành học:", 2070, student.major}, {6300, "Khoá:", 7500, student.className}});
    addLastLines(form, student);
    Signing foot = signing(5670, std::max(5310, form.foot() + 60), 6750, false);
    foot.beside = {{6750, footnote_, kSmall}};
    form.sign(foot);
  }

  Letterhead head_;
  const QImage background_;
};

class rptCNDangHocA5 : public ShortLetter {
 public:
  rptCNDangHocA5() : ShortLetter("CNdanghocA5") {}

 private:
  void addLastLines(Form& form, const kit::Student& student) const override {
    form.row(4410, {{630, "Hệ:", 2070, student.level}, {6300, "Niên khoá:", 7500, student.years}});
  }
};

class rptCNThucTap : public ShortLetter {
 public:
  rptCNThucTap() : ShortLetter("gioithieu") {}

 private:
  void addLastLines(Form& form, const kit::Student& student) const override {
    form.row(4410, {{630, "Đến cơ quan:", 2070, GetCongTyThucTap(student.code), kBold}});
    form.row(4770, {{630, "Liên hệ:", 2070, ReplaceStudentTags(purpose_, student.record)}});
  }

  const QString purpose_ = GetConfig("noidungCNEgioithieu").replace(u'|', u'\n');
};

class rptCNNVQS : public Certificate {
 public:
  rptCNNVQS()
      : Certificate({.left = 850, .top = kit::printLength("CNQS", 300), .right = 100, .bottom = 200},
                    paperTitle("TenBCCNQS", "GIẤY CHỨNG NHẬN")) {}

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const sql::Row& record = student.record;
    const QString name = student.name.toUpper();
    Form form(sheet, 0, 10485);
    Letterhead head = letterhead(true, "Số: " + dots(35));
    head.logo.clear();
    form.head(0, head);
    const QRect photo(8550, std::max(1395, form.foot()), 1485, 1845);
    form.picture(photo, photoOf(student), false);
    Form beside(sheet, 2025, photo.left() - 90);
    addTitle(beside, 1800);
    beside.row(2925, {{0, "Họ và tên:", 2400, name, kBold}});
    form.row(photo.bottom() + 226,
             {{0, "Ngày, tháng, năm sinh:", 2400, student.born}, {6200, "Giới tính:", 7300, student.sex}});
    form.row(4005, {{0, "Nơi sinh:", 2400, student.birthplace}});
    form.row(4545, {{0, "Số CMND:", 1300, record.text("CMND").trimmed()},
                    {3500, "Ngày cấp:", 4600, record.text("NgayCap")},
                    {6200, "Nơi cấp:", 7300, record.text("NoiCap")}});
    form.row(5085, {{0, "Lớp:", 1300, student.className},
                    {3500, "Khóa:", 4600, student.years},
                    {6200, "Số thẻ:", 7300, student.number}});
    form.row(5625, {{0, learnsTrade(student.code) ? "Nghề học:" : "Ngành học:", 1300, student.major},
                    {6200, "Khoa:", 7300, afterFacultyCaption(GetTieuThuc(majorOf(student.code).faculty))}});
    form.row(6165,
             {{0, "Hệ đào tạo:", 1300, student.level}, {6200, "Hình thức đào tạo:", 8150, student.mode}});
    form.text(6750, (isHigherEducation(student.code) ? "Xác nhận sinh viên " : "Xác nhận học sinh ") + name +
                        u' ' + statement_);
    form.sign(7605, 9810, signers_);
  }

  const QString statement_ = GetConfig("CNQS");
};

const bool built =
    gReport().InDangHocA5.isMadeBy(printForStudying<rptCNDangHocA5>) &&
    gReport().InGioiThieu.isMadeBy(printForStudying<rptCNThucTap>) &&
    // The room above it is its top margin, which the same setting gives.
    gReport().InCNQS.isMadeBy([](QString VstrCode, int) { return printForStudying<rptCNNVQS>(VstrCode); });

}  // namespace
}  // namespace certificates
