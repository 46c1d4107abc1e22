// The graduation certificates on A4, with a photo and the marks of the exam's subjects.

#include "reportlib/certificates/graduation/graduationcertificate.h"
#include "reportlib/core/papertitle.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/faculty.h"

using namespace grades;
using namespace results;

namespace certificates {
namespace {

class SubjectCertificate : public GraduationCertificate {
 protected:
  /// `key` names its top margin and, after "TenBC", its title.
  SubjectCertificate(const QString& key, int right)
      : GraduationCertificate({.left = 600, .top = kit::printLength(key, 450), .right = right, .bottom = 0},
                              paperTitle("TenBC" + key, kGraduationTitle)) {}

  enum class Rules : quint8 { Vocational, Higher, Intermediate };
  static Rules rulesOf(const Case& one) {
    if (one.marks.regulation().isVocational()) return Rules::Vocational;
    return isHigherEducation(one.student.code) ? Rules::Higher : Rules::Intermediate;
  }

  /// Names and marks; none for a user who may not see them.
  static QList<std::pair<QString, QString>> subjectsOf(const kit::Student& student) {
    QList<std::pair<QString, QString>> subjects;
    if (student.showsGraduation)
      for (const GraduationComponent& subject : student.marks.subjects())
        subjects.emplaceBack(subject.name, kit::graduationMarkText(student.marks, subject));
    return subjects;
  }

  Letterhead headWith(const QString& number) const {
    Letterhead head = letterhead(true, number);
    head.logo.clear();
    return head;
  }
};

class rptCNTN_TCM2 : public SubjectCertificate {
 public:
  rptCNTN_TCM2() : SubjectCertificate("CNTNM2", 480) {}

 private:
  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const Case one = caseOf(student);
    const SchoolClass group = GetThongTinLop(student.code);
    Form form(sheet, 0, 10755);
    form.head(0, headWith(number_));
    const QRect photo(405, std::max(1935, form.foot()), 1530, 2115);
    form.photo(photo, photoOf(student));
    form.left = 2070;
    addTitle(form, 1440);
    form.centred(2205, "HIỆU TRƯỞNG " + school_);
    form.centred(2565, "CHỨNG NHẬN", kHeading);
    form.row(3330, {{2070, "Họ và tên:", 3285, student.name.toUpper(), kBold},
                    {7650, "Giới tính:", 8685, student.sex}});
    form.row(3780, {{2070, "Ngày sinh:", 3285, student.born}, {5850, "Nơi sinh:", 6885, student.birthplace}});
    form.left = 405;
    form.row(photo.bottom() + 226, {{405,
                                     one.marks.regulation().isVocational() ? "Đã dự kỳ thi tốt nghiệp nghề:"
                                                                           : "Đã dự kỳ thi tốt nghiệp ngành:",
                                     3870, student.major, kBold}});
    form.row(4725, {{405, "Bậc:", 1035, student.level}, {6570, "Hệ:", 7110, student.mode}});
    form.row(5175,
             {{405, "Kỳ thi ngày:", 1800,
               group.examPlace.isEmpty() ? group.examDate : group.examDate + " tại " + group.examPlace}});
    form.text(5625, "Với kết quả học tập như sau:");
    addResults(form, one);
    if (grades::hasGraduated(student.marks))
      form.text(std::max(8235, form.foot() + 150),
                "Đủ điều kiện công nhận tốt nghiệp theo " + decisionOf(student));
    const int top = std::max(9045, form.foot() + 300);
    form.sign(signing(5760, top, top + 2160, false));
    form.text(form.foot() + 120, footnote_, kSmall);
  }

  static void addResults(Form& form, const Case& one) {
    const auto add = [&](const QList<Entry>& entries) {
      form.row(std::max(6075, form.foot() + 110), entries);
    };
    const Rules rules = rulesOf(one);
    const Figure end = graduationFigure(one.student);
    if (rules != Rules::Vocational)
      add({{765, "Điểm trung bình chung toàn khóa:", 4410, periodFigure(one).mark, kBold}});
    auto subjects = subjectsOf(one.student);
    if (rules == Rules::Intermediate)
      subjects.emplaceBack("Trung bình thi tốt nghiệp", kit::markText(examResult(one)));
    QString caption = "Điểm thi tốt nghiệp:";
    for (const auto& [name, mark] : subjects)
      add({{765, std::exchange(caption, {}), 3200, {}}, {3285, name, 6975, mark, kBold}});
    if (rules != Rules::Vocational) add({{765, "Điểm xếp loại tốt nghiệp:", 4410, end.mark, kBold}});
    add({{765, "Xếp loại tốt nghiệp:", 4410, end.rank, kBold}});
  }

  const QString number_ = GetConfig("CNTNM2");
};

class rptCNTN_TCM3 : public SubjectCertificate {
 public:
  rptCNTN_TCM3() : SubjectCertificate("CNTNM3", 380) {}

 private:
  static QString levelSentence(const kit::Student& student) {
    constexpr int kLastTradeCohort = 15;  // later ones no longer have "nghề" in their level's name
    static const QHash<int, QString> levels{{11, "ĐẠI HỌC"},
                                            {21, "CAO ĐẲNG"},
                                            {23, "CAO ĐẲNG"},
                                            {31, "TRUNG CẤP CHUYÊN NGHIỆP"},
                                            {33, "TRUNG CẤP"}};
    QString level = levels.value(student.marks.regulation().pair(), student.level.toUpper());
    if (level.isEmpty()) return "Đã tốt nghiệp";
    if (learnsTrade(student.code) && cohortOf(student.code).toInt() <= kLastTradeCohort &&
        !level.endsWith("NGHỀ"))
      level += " NGHỀ";
    // "Chính quy (nghề)": the level tells of the trade.
    const QString mode = student.mode.section(u'(', 0, 0).trimmed().toUpper();
    return "Đã tốt nghiệp " + level + (mode.isEmpty() ? "" : " - HỆ " + mode);
  }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const bool higher = isHigherEducation(student.code);
    Form form(sheet, 0, 10755);
    form.head(0, headWith(GetSoVaoSoVanBang(student.code, withoutNumber_)));
    const QRect photo(315, std::max(1710, form.foot()), 1530, 1530);
    form.photo(photo, photoOf(student));
    Form middle(sheet, 1900, 9080);
    addTitle(middle, 1485);
    middle.centred(2385, "HIỆU TRƯỞNG", kHeading);
    middle.centred(2745, school_, kHeading);
    form.left = 405;
    form.row(photo.bottom() + 60, {{405, higher ? "Chứng nhận sinh viên:" : "Chứng nhận học sinh:", 2925,
                                    student.name.toUpper(), kBold},
                                   {7785, "Giới tính:", 9090, student.sex}});
    form.row(3645, {{405, "Ngày sinh:", 2925, student.born}});
    form.row(4050, {{405, "Nơi sinh:", 2925, student.birthplace}});
    form.row(4455, {{405, higher ? "Là sinh viên lớp:" : "Là học sinh lớp:", 2925, student.className},
                    request_.thaykhoahinhthuc ? Entry{7785, "Hình thức:", 9090, student.mode}
                                              : Entry{7785, "Khóa học:", 9090, student.years}});
    form.row(4860, {{405, "Khoa:", 2925, afterFacultyCaption(GetTieuThuc(majorOf(student.code).faculty))}});
    form.row(5265, {{405, "Chuyên ngành đào tạo:", 2925, student.major}});
    form.text(5670, levelSentence(student), kBold);
    form.row(6075, {{405, "Khóa thi ngày:", 1990,
                     orDots(GetThongTinLop(student.code).examDate, 18) + "   " + decisionOf(student)}});
    form.text(6840, "Với kết quả học tập như sau:");
    addResults(form, caseOf(student));
    form.text(std::max(11250, form.foot() + 120), footnote_, kSmall);
    const int top = std::max(12015, form.foot() + 200);
    form.sign(signing(5760, top, top + 1845, false));
  }

  static void addResults(Form& form, const Case& one) {
    constexpr int kShortName = 32;
    const auto subjects = subjectsOf(one.student);
    const bool near = std::ranges::all_of(
        subjects, [](const auto& subject) { return subjectCaption(subject.first).size() <= kShortName; });
    int top = 7200;
    const auto add = [&](const QString& caption, const QString& value, const report::Font& font = kPlain) {
      form.row(std::exchange(top, top + 405), {{1395, caption, near ? 6500 : 8100, value, font, font}});
    };
    add("Điểm trung bình chung toàn khóa:", periodFigure(one).mark);
    add("Điểm thi tốt nghiệp:", {});
    for (const auto& [name, mark] : subjects) add(subjectCaption(name), mark);
    const bool higher = rulesOf(one) == Rules::Higher;
    const Figure end = graduationFigure(one.student);
    add(higher ? "Điểm xếp hạng tốt nghiệp:" : "Điểm xếp loại tốt nghiệp:", end.mark, kBold);
    add(higher ? "Xếp hạng tốt nghiệp:" : "Xếp loại tốt nghiệp:", end.rank, kBold);
  }

  static QString subjectCaption(const QString& name) { return "  - " + name + u':'; }

  const QString withoutNumber_ = GetConfig("CNTNM3");
};

const bool built = gReport().InCNTN_TC2.isMadeBy(printAs<rptCNTN_TCM2>) &&
                   gReport().InCNTN_TC3.isMadeBy(printAs<rptCNTN_TCM3>);

}  // namespace
}  // namespace certificates
