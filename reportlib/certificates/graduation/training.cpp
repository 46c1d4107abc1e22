// Certificates of a completed course, without marks: on A4, and folded on A5 for a driving licence's class.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/papertitle.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/graduation/diplomas.h"

namespace certificates {
namespace {

QString writtenDate(QDate date) { return ParseDateText(dateText(date)); }

/// "Ngày 05 tháng 3 năm 2025", or dots to fill in.
QString dateInFull(QDate date) {
  if (!date.isValid()) return "Ngày ...... tháng ...... năm ........";
  const QStringList parts = writtenDate(date).split(u'/');
  return QString("Ngày %1 tháng %2 năm %3").arg(parts.value(0), parts.value(1), parts.value(2));
}

QString datesOf(const SchoolClass& course) {
  return "Từ ngày: " + orDots(writtenDate(course.begins), 20) +
         " đến ngày: " + orDots(writtenDate(course.ends), 20);
}

class TrainingCertificate : public Certificate {
 protected:
  using Certificate::Certificate;

  virtual void FillCertificate(kit::Sheet& sheet, const kit::Student& student,
                               const graduation::Diploma& diploma) const = 0;
  static QString grantedTo(const kit::Student& student) {
    return isMale(student) ? "Cấp cho Ông:" : "Cấp cho Bà:";
  }

 private:
  QString whyLeftOut(const grades::StudentMarks& marks) const override {
    return grades::hasCompleted(marks) ? QString() : grades::kNotGraduated;
  }
  void read(const QStringList& students) override { diplomas_ = graduation::diplomasOf(students); }
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    FillCertificate(sheet, student, diplomas_.value(student.code));
  }

  QHash<QString, graduation::Diploma> diplomas_;
};

class rptCNTN_Mau4 : public TrainingCertificate {
 public:
  rptCNTN_Mau4()
      : TrainingCertificate({.left = 500, .top = kit::printLength("CNTNM4", 160), .right = 0, .bottom = 0},
                            paperTitle("TenBCCNTNM4", "GIẤY CHỨNG NHẬN")) {}

 private:
  void FillCertificate(kit::Sheet& sheet, const kit::Student& student,
                       const graduation::Diploma& diploma) const override {
    constexpr report::Font kText{.size = 14};
    constexpr int kLongMajor = 31;
    Form form(sheet, 540, 11070);
    form.motto(90, stationery_.letterhead);
    form.photo({540, 1935, 1485, 1980}, {}, "Ảnh 3x4");
    Form middle(sheet, 2100, 9510);
    addTitle(middle, 1485);
    middle.centred(2340, "HIỆU TRƯỞNG", kHeading);
    middle.centred(2880, school_, kHeading);
    const auto add = [&](int top, const QString& caption, int left, const QString& value,
                         const report::Font& font) {
      form.row(top, {{540, caption, left, value, font, kText}});
    };
    add(3990, grantedTo(student), 2385, student.name.toUpper(), kHeading);
    add(4500, "Sinh ngày:", 2385, student.born, kText);
    add(5040, "Nguyên quán:", 2385, student.record.text("diaChi"), kText);
    const bool below = student.major.size() >= kLongMajor;
    add(5580, "Đã hoàn thành chương trình đào tạo:", 5000, below ? QString() : student.major, kHeading);
    form.text(6165, below ? student.major : dots(140), below ? kHeading : kText);
    const SchoolClass course = GetThongTinLop(student.code);
    const bool dated = course.begins.isValid() && course.ends.isValid();
    form.text(6660,
              "Thời gian học " + (dated ? QString::number(course.begins.daysTo(course.ends) + 1) : dots(8)) +
                  " ngày, " + datesOf(course),
              kText);
    form.text(7200, "Tại: " + JoinLines(school_), kText);
    form.text(8055, "Số hiệu chứng chỉ: " + dots(24));
    form.text(8505, "Vào sổ số: " + orDots(diploma.SoVaoSo, diploma.id ? 30 : 37));
    form.text(8955, "Theo QĐ số: " + orDots(diploma.SoQD, 33));
    form.sign(signing(6210, 9585, 11880, true));
  }
};

class rptCNTN_Mau5 : public TrainingCertificate {
 public:
  rptCNTN_Mau5()
      : TrainingCertificate({.paper = report::Paper::A5,
                             .landscape = true,
                             .left = 500,
                             .top = kit::printLength("CNTNM5", 160),
                             .right = 0,
                             .bottom = 0},
                            "GIẤY CHỨNG NHẬN TỐT NGHIỆP") {}

 private:
  static constexpr int kFold = 5580;

  void FillCertificate(kit::Sheet& sheet, const kit::Student& student,
                       const graduation::Diploma& diploma) const override {
    Form whole(sheet, 0, 10980);
    Letterhead head = letterhead(false);
    head.logo.clear();
    whole.head(0, head);
    const int top = sheet.top;

    Form cover(sheet, 135, 5085);
    cover.centred(1100, "GIẤY CHỨNG NHẬN|TỐT NGHIỆP", kTitle);
    cover.centred(1980, "Số: " + orDots(diploma.sohieu, 24), kPlain);
    cover.photo({1890, std::max(2385, cover.foot() + 90), 1485, 1980}, {}, "Ảnh 3x4");
    cover.centred(4725, "Chữ ký của người được cấp", kItalic);
    cover.left = 540;
    cover.text(6390, "Vào sổ số: " + orDots(diploma.SoVaoSo, 30));
    cover.text(6705, dateInFull(diploma.ngayVaoSo));

    sheet.top = top;
    Form form(sheet, kFold, 11070);
    form.centred(1100, "HIỆU TRƯỞNG", kHeading);
    form.row(1845, {{kFold, grantedTo(student), 7100, student.name.toUpper(), kBold}});
    form.row(2205, {{kFold, "Ngày sinh:", 7100, student.born}});
    form.row(2565, {{kFold, "Nơi cư trú:", 7100, student.record.text("diaChi")}});
    form.text(2925, "Đã hoàn thành chương trình đào tạo");
    form.row(3285, {{kFold, "nâng hạng giấy phép lái xe hạng:", 8955, student.major, kBold}});
    form.text(3645, datesOf(GetThongTinLop(student.code)));
    form.text(4005, "Theo quyết định số: " + orDots(diploma.SoQD, 30));
    form.text(4365, dateInFull(diploma.NgayCap));
    form.sign(signing(6165, 4815, 6900, true));
  }
};

const bool built = gReport().InCNTN_TC4.isMadeBy(printAs<rptCNTN_Mau4>) &&
                   gReport().InCNTN_TC5.isMadeBy(printAs<rptCNTN_Mau5>);

}  // namespace
}  // namespace certificates
