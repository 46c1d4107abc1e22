// Certificates in Vietnamese and English, for paper that already bears the school's head.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/englishrecords.h"
#include "reportlib/transcripts/figures.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/dates.h"
#include "rules/grades/results/graduationresult.h"

namespace certificates {
namespace {

constexpr int kWidth = 9000, kValues = 2900;
constexpr report::Font kEnglishBold{.size = 12, .bold = true, .italic = true};

/// An entry of an English line.
Entry english(int left, const QString& caption, int valueLeft, const QString& value, bool bold = false) {
  return {left, caption, valueLeft, value, bold ? kEnglishBold : kItalic, kItalic};
}

/// Continuing education is told by its dates and not by school years.
bool hasOwnDates(const kit::Student& student) { return levelOf(student.code) == Level::Continuing; }

struct Wording {
  int left;  ///< margin
  int numberDots;
  const char* englishTitle;
  const char* nameCaption;
};

class BilingualCertificate : public Certificate {
 protected:
  BilingualCertificate(const Wording& wording, int cao)
      : Certificate({.left = wording.left, .top = lowered(300, cao), .right = 100, .bottom = 200},
                    "GIẤY CHỨNG NHẬN"),
        wording_(wording) {}

  /// From the major to the closing statements.
  virtual void addCourse(Form& form, const kit::Student& student, const EnglishRecord& record) const = 0;

  static void addStatements(Form& form, const kit::Student& student, const EnglishRecord& record,
                            const QString& purpose, const QString& englishPurpose) {
    form.text(10128, "Nay cấp chứng nhận này cho " + student.name.toUpper() + u' ' + purpose);
    if (!record.name.isEmpty())
      form.text(10530, "This Certificate is issued for " + record.name + u' ' + englishPurpose, kItalic);
  }

 private:
  void read(const QStringList& students) override { english_ = englishRecords(students); }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const EnglishRecord record = english_.value(student.code);
    const sql::Row& own = student.record;
    const QString card = own.text("CMND").trimmed();
    const QDate issued = DateFromText(record.cardIssued).date();
    Form form(sheet, 0, kWidth);
    addDates(form);
    Form middle(sheet, 1350, kWidth - 1350);
    addTitle(middle, 2340);
    middle.centred(2880, wording_.englishTitle, kHeading);
    form.colons = true;
    form.row(4020, {{0, "Chứng nhận", kValues, student.name.toUpper(), kBold}});
    form.row(4470, {english(0, wording_.nameCaption, kValues, record.name, true)});
    form.row(5040, {{0, "Ngày sinh", kValues, student.born}});
    form.row(5460, {english(0, "Date of Birth", kValues, record.born)});
    form.row(6090, {{0, "Địa chỉ thường trú", kValues, own.text("diaChi")}});
    form.row(6480, {english(0, "Address", kValues, record.address)});
    form.row(7065, {{0, "Số CMND", 1150, card},
                    {3050, "Ngày cấp", 4250, own.text("NgayCap")},
                    {5900, "Tại:", 6400, own.text("NoiCap")}});
    form.row(7515,
             {english(0, "ID No", 1150, card),
              english(3050, "issued date", 4250, issued.isValid() ? englishDate(issued) : record.cardIssued),
              english(5900, "at:", 6400, record.cardIssuer)});
    addCourse(form, student, record);
    form.sign(11385, 13400, signers_);
  }

  void addDates(Form& form) const {
    const TodayInBoth today;
    kit::Block dates;
    const auto add = [&](int left, int top, const QString& text, const report::Font& font) {
      dates.add({.left = left,
                 .top = top,
                 .width = left ? kWidth - left : 3600,
                 .height = 300,
                 .text = text.trimmed(),
                 .font = font,
                 .align = left ? report::Align::Right : report::Align::Left});
    };
    add(3600, 0, today.vietnamese, kItalic);
    add(3600, 315, today.english, kItalic);
    add(0, 315, "Số: " + dots(wording_.numberDots), kPlain);
    dates.height = 630;
    form.add(1620, std::move(dates));
  }

  const Wording wording_;
  QHash<QString, EnglishRecord> english_;
};

class rptCNDangHoc : public BilingualCertificate {
 public:
  explicit rptCNDangHoc(int cao)
      : BilingualCertificate({2500, 39, "CERTIFICATE OF ATTENDANCE", "Full name"}, cao) {}

 private:
  void addCourse(Form& form, const kit::Student& student, const EnglishRecord& record) const override {
    constexpr int kCourse = 3600;
    const SchoolClass course = GetThongTinLop(student.code);
    form.row(8100, {{0, "Đang theo học khóa", kCourse, student.major, kBold}});
    form.row(8505,
             {english(0, "Has been studying in the course of", kCourse, GetTenNganhE(student.code), true)});
    if (hasOwnDates(student)) {
      form.row(9150, {{0, "Thời gian đào tạo", kCourse,
                       "Từ ngày " + dateText(course.begins) + "  đến ngày " + dateText(course.ends)}});
      form.row(9540, {english(0, "Training period", kCourse,
                              "From " + englishDate(course.begins) + "  to " + englishDate(course.ends))});
    } else {
      form.row(9150, {{0, "Niên khóa", kCourse, student.years}});
      form.row(9540, {english(0, "School year", kCourse, student.years)});
    }
    addStatements(form, student, record, purpose_, englishPurpose_);
  }

  const QString purpose_ = GetConfig("CNDangHoc"), englishPurpose_ = GetConfig("NoiDungCNECNDangHoc");
};

class rptCNSongNgu : public BilingualCertificate {
 public:
  explicit rptCNSongNgu(int cao)
      : BilingualCertificate({2300, 25, "CERTIFICATE", "This is to certify that"}, cao) {}

 private:
  QString whyLeftOut(const grades::StudentMarks& marks) const override {
    return grades::hasCompleted(marks) ? QString() : grades::kNotGraduated;
  }
  void addCourse(Form& form, const kit::Student& student, const EnglishRecord& record) const override {
    constexpr int kCourse = 4400;
    form.photo({0, 2340, 1200, 1520}, {}, "Hình");
    form.row(8100, {{0, "Đã hoàn tất khóa học:", kCourse, student.major, kBold}});
    form.row(8505, {english(0, "Has successfully completed the course on:", kCourse,
                            GetTenNganhE(student.code), true)});
    if (hasOwnDates(student)) return addShortCourse(form, student);
    form.row(9150, {{0, "Niên khóa:", kCourse, student.years}});
    form.row(9540, {english(0, "School year:", kCourse, student.years)});
    addStatements(form, student, record, "để tiện việc sử dụng.", "purpose of work.");
  }

  static void addShortCourse(Form& form, const kit::Student& student) {
    const SchoolClass course = GetThongTinLop(student.code);
    form.row(9150, {{0, "Thời gian đào tạo:", 2100, {}},
                    {2300, "Từ ngày:", 4100, dateText(course.begins)},
                    {5900, "Đến ngày:", 7100, dateText(course.ends)}});
    form.row(9540, {english(0, "Training period:", 2100, {}),
                    english(2300, "From:", 4100, englishDate(course.begins)),
                    english(5900, "To:", 7100, englishDate(course.ends))});
    const results::Figure result = results::orCourseAverage(student);
    form.row(10128, {{0, "Kết quả thi:", 2100, {}},
                     {2300, "Điểm trung bình:", 4100, result.mark, kBold},
                     {5900, "- Xếp loại:", 7100, result.rank, kBold}});
    form.row(10530,
             {english(0, "Exam result:", 2100, {}), english(2300, "Average marks:", 4100, result.mark, true),
              english(5900, "- Grade:", 7100, result.english, true)});
  }
};

const bool built = gReport().InCNDangHoc.isMadeBy(printForStudying<rptCNDangHoc, int>) &&
                   gReport().InCNSongNgu.isMadeBy(printAs<rptCNSongNgu, int>);

}  // namespace
}  // namespace certificates
