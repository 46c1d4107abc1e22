// Forms on which the school confirms a student's tuition: for a loan, and for support with an exemption.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/papertitle.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/texts/faculty.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/standing/conduct.h"
#include "system/numberformat.h"

namespace certificates {
namespace {

constexpr int kWidth = 10500;

class FeeForm : public Certificate {
 protected:
  /// `key` names its top margin; `term` counts from the class's first.
  FeeForm(const QString& key, const QString& name, int term)
      : Certificate({.left = 850, .top = kit::printLength(key, 300), .right = 400, .bottom = 400}, name),
        term_(term) {}

  QString fee(const kit::Student& student) const {
    return orDots(moneyText(monthly_ ? monthlyFee_ : GetHocPhi(student.code, term_)), 20) + " VNĐ";
  }
  static QString addressed(const kit::Student& student) {
    return (isMale(student) ? "Anh " : "Chị ") + student.name.toUpper();
  }

  const int term_;
  const bool monthly_ = GetConfig("xacnhanhocphiThang", {}, Scope::User) == "1";

 private:
  const double monthlyFee_ = sys::parseAmount(GetConfig("hocphiThang", {}, Scope::User)).value_or(0);
};

class rptCNVayVon : public FeeForm {
 public:
  explicit rptCNVayVon(int HocKy) : FeeForm("CNVV", paperTitle("TenBCCNVV", "GIẤY ĐỀ NGHỊ"), HocKy) {}

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 0, kWidth);
    Form(sheet, 8790, kWidth).centred(0, "Mẫu số: 01/TDSV|(Do HSSV lập)", {.size = 9});
    form.head(450, letterhead(true));
    const QRect photo(8640, std::max(1575, form.foot()), 1260, 1620);
    form.photo(photo, {}, "Ảnh 4x6");
    Form beside(sheet, 1575, photo.left() - 90);
    addTitle(beside, 2115);
    beside.row(2835, {{0, "Họ và tên học sinh/sinh viên:", 3100, student.name.toUpper(), kBold}});
    form.row(photo.bottom() + 1,
             {{0, "Ngày sinh:", 1300, student.born}, {5600, "Giới tính:", 6700, student.sex}});
    addStudies(form, student);
    addTicks(form);
    form.text(
        9990,
        "       - Trong thời gian học tại Trường, " + addressed(student) +
            " không bị xử phạt hành chính trở lên về các hành vi: Cờ bạc, nghiện hút, trộm cắp, buôn lậu.");
    form.text(10800, closing_);
    form.sign(11790, 13700, signers_);
  }

  void addStudies(Form& form, const kit::Student& student) const {
    const sql::Row& record = student.record;
    const SchoolClass course = GetThongTinLop(student.code);
    const Major major = majorOf(student.code);
    form.row(3555, {{0, "Số CMND:", 1300, orDots(record.text("CMND").trimmed(), 24)},
                    {3100, "Ngày cấp:", 4200, orDots(record.text("NgayCap"), 18)},
                    {5600, "Nơi cấp:", 6700, orDots(record.text("NoiCap"), 17)}});
    form.row(3915, {{0, "Mã trường theo học (Mã quy ước trong tuyển sinh ĐH, CĐ, TCCN):", 6700,
                     admissionCode_, kBold}});
    form.row(4275, {{0, "Tên trường:", 1300, JoinLines(school_), kBold}});
    form.row(4635, {{0, learnsTrade(student.code) ? "Nghề học:" : "Ngành học:", 1300, student.major}});
    form.row(4995, {{0, "Hệ đào tạo (Đại học, Cao đẳng, Dạy nghề):", 4400, student.level}});
    form.row(5355, {{0, "Khóa:", 1300, student.years}, {5600, "Số thẻ HSSV:", 7100, student.number}});
    form.row(5715, {{0, "Loại hình đào tạo:", 2100, student.mode}});
    form.row(6075, {{0, "Lớp:", 1300, student.className}});
    form.row(6435, {{0, "Khoa:", 1300, afterFacultyCaption(GetTieuThuc(major.faculty))}});
    form.row(6795, {{0, "Thời gian nhập học:", 2100, dateText(course.begins)},
                    {5600, course.ends.isValid() ? "Thời gian ra trường (Tháng/năm):" : "", 9000,
                     course.ends.toString("M/yyyy")}});
    form.text(7155, "(Thời gian học tại trường: " + major.duration + u')');
    form.row(7515, {{0,
                     monthly_ ? "Số tiền học phí theo tháng:"
                     : term_  ? "Số tiền học phí theo kỳ:"
                              : "Tổng số tiền học phí:",
                     2800, fee(student), kBold}});
  }

  /// The office ticks them by hand.
  static void addTicks(Form& form) {
    constexpr std::pair<const char*, const char*> kTicks[] = {{"Thuộc diện:", "- Không miễn giảm"},
                                                              {"", "- Giảm học phí"},
                                                              {"", "- Miễn học phí"},
                                                              {"Thuộc đối tượng:", "- Mồ côi"},
                                                              {"", "- Không mồ côi"}};
    int top = 7965;
    for (const auto& [caption, choice] : kTicks) {
      form.row(std::max(top, form.foot() + 40), {{0, caption, 2700, {}}, {2800, choice, 5400, {}}});
      form.frame({5600, form.foot() - 250, 225, 225});
      top += 382;
    }
  }

  const QString admissionCode_ = GetConfig("MaTuyenSinh"), closing_ = GetConfig("CNVV");
};

class rptDeNghiMien : public FeeForm {
 public:
  explicit rptDeNghiMien(int HocKy)
      : FeeForm("denghi", paperTitle("TenBCdenghi", "ĐƠN ĐỀ NGHỊ CẤP TIỀN HỖ TRỢ MIỄN, GIẢM HỌC PHÍ"),
                HocKy) {}

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 0, kWidth);
    form.head(0, letterhead(false));
    addRequest(form, student);
    kit::Block rule;
    rule.add({.kind = report::Kind::Line, .width = kWidth, .height = 0});
    rule.height = 90;
    form.add(8505, std::move(rule));
    addConfirmation(form, student);
  }

  void addRequest(Form& form, const kit::Student& student) const {
    const sql::Row& record = student.record;
    const QString father = record.text("tenba").trimmed();
    form.centred(1665, title, {.size = 16, .bold = true}, stationery_.titleColour());
    form.centred(2520, addressee_, kPlain);
    form.row(3015, {{0, "Họ và tên:", 1300, student.name.toUpper(), kBold}});
    form.row(3375, {{0, "Ngày sinh:", 1300, student.born}, {6500, "Giới tính:", 7600, student.sex}});
    form.row(3735, {{0, "Nơi sinh:", 1300, student.birthplace}});
    form.row(4095, {{0, "Họ tên Cha/Mẹ học sinh, sinh viên:", 3600,
                     father.isEmpty() ? record.text("tenme") : father}});
    form.row(4455, {{0, "Hộ khẩu thường trú:", 2200, record.text("diaChi")}});
    form.row(4815, {{0, "Ngành học:", 1300, student.major}, {6500, "Số thẻ:", 7600, student.number}});
    form.row(5175, {{0, "Đối tượng (Theo Thông tư 49):", 3200, GetTieuThuc(record.text("Doituong"))}});
    form.text(
        5580,
        "          Căn cứ vào nghị định số 49/2010/NĐ-CP ngày 14 tháng 5 năm 2010 của chính phủ. Tôi làm đơn "
        "này đề nghị được xem xét, giải quyết để được cấp tiền hỗ trợ miễn giảm học phí theo quy định và chế "
        "độ hiện hành.");
    form.sign({.left = 5040,
               .top = 6300,
               .nameTop = 8200,
               .placeAndDate = stationery_.letterhead.placeAndDate,
               .titles = {"Người làm đơn"},
               .hint = kSignHere});
  }

  void addConfirmation(Form& form, const kit::Student& student) const {
    const int year = (term_ + 1) / 2;
    const QString discipline = grades::GetKyLuat(student.marks, grades::Period::term(term_), true).text;
    form.centred(8595, "XÁC NHẬN CỦA CƠ SỞ GIÁO DỤC", kHeading);
    form.row(9135, {{0, "Trường:", 2000, JoinLines(school_), kBold}});
    form.row(9495, {{0, "Xác nhận anh/chị:", 2000, student.name.toUpper(), kBold}});
    form.row(9855, {{0, "Hiện là học sinh/sinh viên năm thứ:", 3600,
                     QString("%1      Học kỳ: %2        Năm học: %3")
                         .arg(year)
                         .arg(2 - term_ % 2)
                         .arg(student.schoolYear(year))}});
    form.row(10215, {{0, "Khóa:", 700, student.years},
                     {2300, "Thời gian khóa học:", 4350, majorOf(student.code).duration},
                     {6500, "Hệ đào tạo:", 7750, student.level}});
    form.row(10575, {{0, "Hình thức đào tạo:", 2000, student.mode + " của nhà trường"}});
    form.row(10935, {{0, "Kỷ luật:", 2000, discipline.isEmpty() ? "Không có" : discipline}});
    form.row(11295, {{0, monthly_ ? "Số tiền học phí hàng tháng:" : "Số tiền học phí học kỳ:", 2800,
                      fee(student), kBold}});
    form.text(11700,
              "          Đề nghị Phòng Lao động - Thương binh và Xã hội xem xét cấp tiền hỗ trợ miễn, giảm "
              "học phí cho " +
                  addressed(student) + " theo đúng quy định và chế độ hiện hành./.");
    Signing foot = signing(5040, 12375, 14400, true);
    foot.picture = {};
    form.sign(foot);
  }

  const QString addressee_ = GetConfig("denghi");
};

const bool built = gReport().InVayVon.isMadeBy(printForStudying<rptCNVayVon, int>) &&
                   gReport().InDeNghi.isMadeBy(printForStudying<rptDeNghiMien, int>);

}  // namespace
}  // namespace certificates
