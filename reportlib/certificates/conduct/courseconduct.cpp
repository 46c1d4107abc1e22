// A student's conduct marks, term by term and over the whole course.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/englishrecords.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/papertitle.h"
#include "reportlib/transcripts/figures.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/standing/conduct.h"

using namespace grades;

namespace certificates {
namespace {

class rpt_RenLuyen : public Certificate {
 public:
  explicit rpt_RenLuyen(bool Eng)
      : Certificate({.left = 450, .top = kit::printLength("renluyen", 300), .right = 400, .bottom = 10},
                    Eng ? "TRANSCRIPT OF ACADEMIC RECORD"
                        : paperTitle("TieuDeRLrenluyen", "BẢNG ĐIỂM KẾT QUẢ RÈN LUYỆN")),
        english_(Eng) {}

 private:
  QString said(const QString& vietnamese, const QString& english) const {
    return english_ ? english : vietnamese;
  }

  void read(const QStringList& students) override {
    if (english_) records_ = englishRecords(students);
  }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 0, 10485);
    Letterhead head = letterhead(true);
    head.english = english_;
    form.head(0, head);
    addTitle(form, 1845);
    FillStudentHeader(form, student);
    form.centred(4275, said("KẾT QUẢ ĐIỂM RÈN LUYỆN", "STUDY PROCESS"));
    sheet.top += 200;
    addTerms(sheet, student.marks);
    const results::Figure course = results::conductOf(student.marks, Period::all());
    form.row(form.foot() + 250,
             {{135, said("Kết quả rèn luyện toàn khóa", "Whole course"), 3375, course.mark, kBold},
              {5445, said("Xếp loại", "Grade"), 6795, course.rank, kBold}});
    form.sign(form.foot() + 500, form.foot() + 2570, signers_);
  }

  void FillStudentHeader(Form& form, const kit::Student& student) const {
    const EnglishRecord record = records_.value(student.code);
    const auto add = [&](int top, const QString& caption, const QString& value, const QString& second,
                         const QString& secondValue, const report::Font& font = kPlain) {
      form.row(top, {{180, caption, 2205, value, font}, {6075, second, 7500, secondValue}});
    };
    form.colons = true;
    add(2610, said("Họ và tên", "Name"), said(student.name.toUpper(), record.name),
        said("Nơi sinh", "Place of birth"), said(student.birthplace, record.birthplace), kBold);
    add(3015, said("Ngày sinh", "date of birth"), said(student.born, record.born), said("Lớp", "Class"),
        student.className);
    add(3420, said(learnsTrade(student.code) ? "Nghề đào tạo" : "Ngành đào tạo", "Specialty"),
        said(student.major, GetTenNganhE(student.code)), said("Khóa", "Started year"),
        said(student.years, "20" + cohortOf(student.code)));
    add(3825, said("Hình thức đào tạo", "Training form"), said(student.mode, GetTenHeDTE(student.code)),
        said("Cấp đào tạo", "Level"), student.level);
  }

  /// The first half of the course at the left, the second at the right.
  void addTerms(kit::Sheet& sheet, const StudentMarks& marks) const {
    constexpr int kLongestCourse = 20;
    kit::Rows rows(std::clamp(GetSoHocKyNganh(marks.code), 0, kLongestCourse));
    for (int term = 1; term <= kLongestCourse; ++term) {
      const std::optional<int> score = GetDiemRenLuyenHK(marks, term);
      if (!score) continue;
      if (rows.size() < term) rows.resize(term);
      const int discipline = GetKyLuat(marks, Period::term(term), true).level;
      rows[term - 1] = {{QString::number(term), QString::number(term), kit::markText(score, {}),
                         XepLoaiRenLuyen(marks, *score, discipline).name}};
    }
    kit::addHalves(sheet,
                   {.columns = {{said("TT", "NO"), 450},
                                {said("Học kỳ", "Term"), 945},
                                {said("Điểm", "Mark"), 1845},
                                {said("Xếp loại", "Grade"), 1800}},
                    .left = 135,
                    .secondLeft = 5445,
                    .rowHeight = 420,
                    .size = 12,
                    .between = report::Line::Solid,
                    .shaded = !stationery_.onWhite},
                   rows);
  }

  const bool english_;
  QHash<QString, EnglishRecord> records_;
};

const bool built = gReport().InKetQuarenLuyen.isMadeBy(printAs<rpt_RenLuyen, bool>);

}  // namespace
}  // namespace certificates
