#include "report/report.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/leftout.h"
#include "reportlib/core/letterhead.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/storedtext.h"
#include "reportlib/core/students.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "widgets/progress.h"

using namespace report;

namespace {

constexpr Font kHeadline{.size = 16, .bold = true}, kSubject{.size = 13, .bold = true}, kText{.size = 13},
    kValue{.size = 13, .bold = true}, kDate{.size = 13, .italic = true};

/// A letter in the school's own words, one page for each student. Its texts may hold the students' tags.
class rpt_TuTao : public Report {
 public:
  rpt_TuTao(const QStringList& students, int letter)
      : students_(students),
        records_(students),
        stored_(db().query("select * from udeBaoCao where ID = ?", {letter})),
        head_(LoadReportSettings()),
        isBold_(GetConfig(QString("InDam%1").arg(letter)) == "1") {
    if (stored_.isEmpty()) throw Refusal("Mẫu báo cáo này không còn trong cơ sở dữ liệu.");
    title = firstLine(text("TieuDe"));
    page.left = 850;
    page.right = 567;
    page.top = std::clamp(GetSettingDbIni("IN", "baocao", "300", Scope::User).toInt(), 0, 8000);
    page.bottom = 400;
    detail().newPage = NewPage::After;
    detail().ownSheet = true;
    head_.placeAndDate.clear();  // it stands above the signature
    if (!head_.logo.isEmpty()) head_.colour = Qt::blue;
  }

  /// Who has left the school gets his letter, too, since it may be about that.
  QStringList remarks() const {
    QStringList printed = students_;
    printed.removeIf([this](const QString& one) { return !records_.find(one); });
    return records_.missing(students_) + stillPrinted(notMeantFor(Purpose::Results, printed));
  }

 protected:
  bool fetch() override {
    while (next_ < students_.size())
      if (const std::optional<sql::Row> student = records_.find(students_[next_++])) {
        detail().clear();
        detail().height = 0;
        write(*student);
        progress_.step();
        return true;
      }
    return false;
  }

 private:
  QString text(const char* column) const { return stored_.first().text(column).trimmed(); }

  void write(const sql::Row& student) {
    const int width = page.printableWidth();
    const auto filled = [&](const char* column) { return ReplaceStudentTags(text(column), student); };
    Lines lines(detail(), 0, width, addLetterhead(detail(), head_, width) + 500);
    lines.addAll({.font = kHeadline, .align = Align::Centre}, filled("TieuDe"), 40);
    lines.addAll({.font = kSubject, .align = Align::Centre}, filled("VeViec"), 160);
    lines.addAll({.font = kSubject, .align = Align::Centre}, filled("KinhGui"), 40);
    lines.addAll({.font = kText, .align = Align::Centre}, filled("VeViec2"), 40);
    lines.top += 200;
    writeDetails(lines, student);
    lines.top += 160;

    Control body{.font = kText, .align = Align::Justify};
    body.font.bold = isBold_;
    const QString words = ReplaceStudentTags(plainText(stored_.first().text("NoiDung")), student);
    for (const QString& paragraph : words.split(u'\n')) lines.add(body, paragraph, 80);

    Lines sign(detail(), width / 2, width - width / 2, lines.top + 200);
    const Control centred{.font = kSubject, .align = Align::Centre};
    sign.addAll({.font = kDate, .align = Align::Centre}, gReport().names().CuoiBC, 60);
    sign.addAll(centred, filled("NguoiKy"));
    sign.addAll(centred, filled("KyThay"));
    sign.top += 1500;
    sign.addAll(centred, filled("ten"));
  }

  void writeDetails(Lines& lines, const sql::Row& student) {
    const QString code = student.text("mahs");
    const struct {
      QString label, value;
    } pairs[] = {
        {"Họ và tên:", student.text("Hoten")},
        {"Ngày sinh:", student.text("ngaySinh")},
        {"Lớp:", GetThongTinLop(code).name},
        {"Khóa:", GetNamHocLop(code)},
        {"Cấp đào tạo:", GetTenCapDT(code)},
        {"Hình thức:", GetTenHeDT(code)},
        {learnsTrade(code) ? "Nghề đào tạo:" : "Ngành đào tạo:", GetTenNganh(code)},
        {"Nơi sinh:", GetTenDiaPhuong(student.text("NoiSinh"))},
    };
    // Two on a line; the last two are long and have one each.
    const int width = page.printableWidth();
    int foot = lines.top;
    for (int i = 0; i < int(std::size(pairs)); ++i) {
      const bool alone = i >= 6, isSecond = !alone && i % 2 == 1;
      const int left = isSecond ? width * 11 / 20 : 500, labels = isSecond ? 1300 : 1700;
      const int right = alone || isSecond ? width : width * 11 / 20 - 100;
      const int top = isSecond ? lines.top : foot;
      lines.top = top;
      Lines(detail(), left, labels, top).add({.font = kText}, pairs[i].label);
      Lines value(detail(), left + labels, right - left - labels, top);
      value.add({.font = i == 0 ? kValue : kText}, pairs[i].value, 40);
      foot = std::max(foot, value.top);
    }
    lines.top = foot;
  }

  const QStringList students_;
  const StudentRecords records_;
  const sql::Recordset stored_;
  Letterhead head_;
  const bool isBold_;
  ui::Progress progress_{students_.size(), "Lập trang in"};
  qsizetype next_ = 0;
};

const bool built = gReport().InBaoCao.isMadeBy([](QString VstrCode, int mau) -> Printout {
  Printout printout = printFor(Purpose::Person, VstrCode, [mau](const QString& codes) -> Printout {
    rpt_TuTao letters(codes.split(u',', Qt::SkipEmptyParts), mau);
    return {letters.run(), letters.remarks()};
  });
  printout.remarks.removeDuplicates();
  return printout;
});

}  // namespace
