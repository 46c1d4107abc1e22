// The certificates that stand in for the diploma and tell only the averages: two on A5 in a frame, and one
// for paper that already bears the school's head.

#include "reportlib/certificates/graduation/graduationcertificate.h"
#include "reportlib/core/papertitle.h"
#include "rules/grades/results/periodresult.h"
#include "system/numberformat.h"

using namespace grades;
using namespace results;

namespace certificates {
namespace {

class FramedCertificate : public GraduationCertificate {
 protected:
  FramedCertificate(int right, int top)
      : GraduationCertificate({.paper = report::Paper::A5,
                               .landscape = true,
                               .left = 500,
                               .top = kit::printLength("CNTNM1", top),
                               .right = right,
                               .bottom = 0},
                              paperTitle("TenBCCNTNM1", kGraduationTitle)) {}

  /// What follows the line of the major.
  virtual void addResults(Form& form, const Case& one) const = 0;
  virtual bool tellsYears() const { return true; }

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 360, 10530);
    addBackground(form);
    Letterhead head = letterhead(false);
    head.logo.clear();
    form.head(315, head);
    addTitle(form, 1125);
    form.centred(1575, "HIỆU TRƯỞNG " + school_);
    form.centred(1890, "CHỨNG NHẬN", kHeading);
    form.left = 540;
    form.row(2295, {{540, isMale(student) ? "Anh:" : "Chị:", 2160, student.name.toUpper(), kBold}});
    form.row(2610, {{540, "Sinh ngày:", 2160, student.born}, {6480, "Tại:", 7065, student.birthplace}});
    form.row(2925, {{540, "Đã tốt nghiệp chương trình:", 3285, student.level},
                    {6480, "Hình thức:", 7560, student.mode}});
    form.row(3240, {{540, "Ngành đào tạo:", 2160, student.major, kBold},
                    {6480, tellsYears() ? "Khóa học:" : "", 7560, student.years}});
    addResults(form, caseOf(student));

    Signing foot = signing(5580, 5085, 7150, true);
    if (registered_)
      foot.beside = {{5805, "Số vào sổ:" + dots(36)}, {6120, "Ngày ...... tháng ...... năm 20......."}};
    foot.beside.append({7065, footnote_, kSmall});
    form.sign(foot);
  }

  void addBackground(Form& form) const {
    constexpr int kUnprintable = 170;
    const QRect whole(0, 0, 10935, std::min(8055, page.printableHeight() - kUnprintable));
    if (!background_.isNull()) return form.picture(whole, background_);
    const QColor ink(20, 60, 130);
    // Many printers leave 4.3 mm free at every edge of the sheet.
    form.frame(whole.adjusted(30, 90, -30, -80), report::Line::Thick, ink);
    form.frame(whole.adjusted(100, 160, -100, -150), report::Line::Solid, ink);
  }

  const QImage background_ = pictureOption("NenCNTNM1");
  const bool registered_ = kit::printOption("InSoVS") == "0";
};

class rptCNTN_TC : public FramedCertificate {
 public:
  rptCNTN_TC() : FramedCertificate(280, 160) {}

 private:
  struct ResultRow {
    QString caption, mark;
    QString rankCaption = {}, rank = {};
  };

  void addResults(Form& form, const Case& one) const override {
    if (!one.student.speciality.isEmpty())
      form.row(3555, {{540, "Chuyên ngành:", 2160, one.student.speciality}});
    form.text(3870, "Với kết quả học tập như sau:");
    int top = 4185;
    for (const ResultRow& row : one.learnsTrade() ? tradeRows(one) : examRows(one)) {
      QList<Entry> entries{{540, row.caption, 4410, row.mark, kBold}};
      if (!row.rankCaption.isEmpty()) entries.append({5310, row.rankCaption, 8010, row.rank, kBold});
      form.row(std::exchange(top, top + 295), entries);
    }
  }

  static QList<ResultRow> tradeRows(const Case& one) {
    const Figure end = graduationFigure(one.student);
    if (one.level() == Level::Elementary)
      return {{"        - Điểm tổng kết khóa học:", end.mark}, {"        - Xếp loại tốt nghiệp:", end.rank}};
    return {{"  - Điểm trung bình chung toàn khóa:", periodFigure(one).mark},
            {"  - Điểm đánh giá xếp loại tốt nghiệp:", end.mark, "- Xếp loại tốt nghiệp:", end.rank}};
  }

  static QList<ResultRow> examRows(const Case& one) {
    const Figure course = periodFigure(one), end = graduationFigure(one.student);
    const std::optional<double> exam = examResult(one);
    const QString examRank =
        exam && !one.marks.regulation().by22()
            ? rankName(one.marks, RecalcKetQuaSV(one.marks, one.period, sys::roundHalfUp(*exam, 1)).code)
            : QString();
    return {
        {"- Điểm trung bình thi tốt nghiệp:", kit::markText(exam), "- Xếp loại thi tốt nghiệp:", examRank},
        {"- Điểm trung bình chung toàn khóa:", course.mark, "- Xếp loại học tập:", course.rank},
        {"- Điểm xếp loại tốt nghiệp:", end.mark, "- Xếp loại tốt nghiệp:", end.rank}};
  }
};

class rptCNTN_DHCD : public FramedCertificate {
 public:
  rptCNTN_DHCD() : FramedCertificate(180, 450) {}

 private:
  bool tellsYears() const override { return !request_.thaykhoahinhthuc; }

  void addResults(Form& form, const Case& one) const override {
    const bool vocational = one.marks.regulation().isVocational();
    const Figure end = graduationFigure(one.student);
    form.text(3870, "Với kết quả học tập như sau:");
    form.row(4320,
             {{540, vocational ? "- Điểm đánh giá xếp loại tốt nghiệp" : "- Điểm trung bình chung toàn khóa",
               4410, end.mark, kBold}});
    form.row(4680, {{540, "- Xếp hạng tốt nghiệp:", 4410, end.rank, kBold}});
  }
};

class rptCNTN_VU : public GraduationCertificate {
 public:
  rptCNTN_VU()
      : GraduationCertificate(
            {.left = 2500, .top = 400 + kit::printLength("CNTNTova", 300), .right = 100, .bottom = 200},
            kGraduationTitle) {}

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const Figure end = graduationFigure(student);
    Form form(sheet, 90, 8505);
    form.centred(1665, title, kTitle);
    form.centred(2115, "(TẠM THỜI)", kHeading);
    form.centred(3240, school_, kHeading);
    form.centred(3645, "CHỨNG NHẬN", kHeading);
    form.left = 270;
    form.row(4545, {{270, "Anh(Chị):", 1620, student.name.toUpper(), kBold}});
    form.row(5040, {{270, "Sinh ngày:", 1620, student.born},
                    {3900, "Nơi sinh:", 4950, student.birthplace.toUpper()}});
    form.row(5490, {{270, "Lớp:", 1620, student.major}});
    form.row(5940, {{270, "Niên khóa:", 1620, student.years}});
    form.row(6390,
             {{270, "Đã tốt nghiệp chương trình:", 3150, student.level}, {5900, "Hệ:", 6350, student.mode}});
    form.row(6840, {{270, "Điểm trung bình chung toàn khóa:", 3900, end.mark, kBold}});
    form.row(7290, {{270, "Xếp loại tốt nghiệp:", 3900, end.rank, kBold}});
    form.text(7740, decisionOf(student));
    Signing foot = signing(3700, 8550, 10980, true);
    foot.picture = {};
    form.sign(foot);
    form.text(12150, footnote_, kSmall);
  }
};

/// One run for all: who is the only one of his level isn't asked for alone.
Printout printByLevel(QString VstrCode) {
  rptCNTN_DHCD higher;
  rptCNTN_TC other;
  return kit::printStudents(VstrCode, [&](const QString& code) -> kit::StudentPaper& {
    if (isHigherEducation(code)) return higher;
    return other;
  });
}

const bool built = gReport().InCNTN_TC.isMadeBy(printAs<rptCNTN_TC>) &&
                   gReport().InCNTN_DHCD.isMadeBy(printAs<rptCNTN_DHCD>) &&
                   gReport().InCNTN_M1.isMadeBy(printByLevel) &&
                   gReport().InCNTN_VU.isMadeBy(printAs<rptCNTN_VU>);

}  // namespace
}  // namespace certificates
