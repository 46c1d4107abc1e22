// The sheet on which a student and the class assess one term's conduct, criterion by criterion.

#include "reportlib/certificates/certificate.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/tables.h"
#include "reportlib/core/papertitle.h"
#include "reportlib/transcripts/figures.h"
#include "rules/attendance/conductmarks.h"
#include "rules/attendance/criteria.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/standing/conduct.h"

using namespace grades;
using attendance::Criterion;
using report::Align;

namespace certificates {
namespace {

constexpr int kWidth = 10800;

struct Model {
  const char* criteria;
  int places;          ///< criteria that the sheet has a row for
  const char* suffix;  ///< of its settings
  const char* totalCaption;
};
constexpr Model rpt_RenLuyenKy{"R101", 5, "renluyenHK", "Tổng số điểm (1)+(2)+(3)+(4)+(5):"};
constexpr Model rpt_RenLuyenKy17{"R102", 4, "renluyenHK2", "Tổng số điểm (1)+(2)+(3)+(4):"};

QString scoreText(std::optional<double> score) { return kit::markText(score, {}); }

class TermSheet : public Certificate {
 public:
  TermSheet(const Model& model, int HocKy, bool inTrong)
      : Certificate({.left = 450, .top = kit::printLength(model.suffix, 300), .right = 400, .bottom = 10},
                    paperTitle(QString("TieuDeRL") + model.suffix, "PHIẾU ĐÁNH GIÁ KẾT QUẢ RÈN LUYỆN")),
        model_(model),
        term_(HocKy),
        blank_(inTrong),
        criteria_(attendance::loadCriteria(model.criteria)),
        size_(kit::printOption(QString("fontrenluyen") + model.suffix, "12").toDouble()) {}

 private:
  struct Totals {
    QString own, ofClass;
  };

  void read(const QStringList& students) override {
    if (blank_) return;
    QStringList codes{"KT"};
    for (const Criterion& criterion : criteria_) codes << criterion.code;
    for (const QString& code : codes) reasons_[code] = GetLyDoRenLuyen(students, term_, code);
    reasons_["KL"] = attendance::disciplineReasons(students, term_);
  }

  std::optional<double> score(const kit::Student& student, const QString& component) const {
    return blank_ ? std::nullopt : GetDiemCot(student.marks, component, term_, "RLHK");
  }
  QString reason(const kit::Student& student, const QString& criterion) const {
    return reasons_.value(criterion).value(student.code);
  }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(sheet, 0, kWidth);
    form.head(0, letterhead(true));
    form.centred(1305, title, {.size = 16, .bold = true});
    form.centred(1745, blank_ ? "Học kỳ " + dots(14) + " Năm học " + dots(14) + " - " + dots(14)
                              : GetHocKyFromMaLop(term_, student.code));
    addParticulars(form, student);
    sheet.top += 120;
    addSummary(form, student, addCriteria(sheet, student));
  }

  /// A blank form is for anybody of the major and cohort, so it tells nothing of a person.
  void addParticulars(Form& form, const kit::Student& student) const {
    const auto own = [&](const QString& text) { return blank_ ? QString() : text; };
    const sql::Row& record = student.record;
    form.row(2200, {{90, "Họ và tên:", 1250, own(student.name), kBold},
                    {5200, "Ngày sinh:", 6350, own(student.born)},
                    {7900, "Mã SV:", 9050, own(student.number)}});
    form.row(2520, {{90, "Lớp:", 1250, own(student.className)},
                    {5200, "Khóa:", 6350, student.years},
                    {7900, "Chức vụ:", 9050, own(GetTieuThuc(record.text("MaChucvu")))}});
    form.row(2840,
             {{90, "Ngành:", 1250, student.major}, {7900, "Điện thoại:", 9050, own(record.text("Mobile"))}});
    form.row(3160, {{90, "Địa chỉ:", 1250, own(record.text("diaChi"))}});
  }

  Totals addCriteria(kit::Sheet& sheet, const kit::Student& student) const {
    const kit::Table table{
        .columns = {{"Nội dung đánh giá", 6300, Align::Left, {}, size_ >= 4 && size_ <= 72 ? size_ : 12},
                    {"Điểm tối đa", 615},
                    {"Tự đánh giá", 615},
                    {"HSSV xem hướng dẫn và ghi lại lý do trừ điểm (nếu có)", 2565, Align::Left, {}, 10},
                    {"Đánh giá của lớp", 615}},
        .headingHeight = 900,
        .rowHeight = 400,
        .size = 12,
        .between = report::Line::Solid,
        .shaded = !stationery_.onWhite};
    kit::Rows rows;
    double most = 0;
    std::optional<double> own, ofClass;  // nothing before somebody has given points
    for (const Criterion& criterion : criteria_) {
      most += criterion.maximum;
      if (criterion.number < 1 || criterion.number > model_.places) continue;
      const QString component = QString("D%1").arg(criterion.number);
      const std::optional<double> claimed = score(student, component + u'1'),
                                  given = score(student, component);
      if (claimed) own = own.value_or(0) + *claimed;
      if (given) ofClass = ofClass.value_or(0) + *given;
      rows.append(
          {{(QString::number(criterion.number) + ". " + criterion.text + u'\n' + criterion.details).trimmed(),
            scoreText(criterion.maximum), scoreText(claimed), reason(student, criterion.code),
            scoreText(given)}});
      rows.last().height = 6000 / model_.places;  // to write reasons in
    }
    const Totals totals = blank_ ? Totals{dots(7), dots(7)} : Totals{scoreText(own), scoreText(ofClass)};
    rows.append(
        {{model_.totalCaption, scoreText(most), totals.own, blank_ ? dots(7) : QString(), totals.ofClass},
         kit::Row::Total});
    kit::addTable(sheet, table, rows);
    return totals;
  }

  void addSummary(Form& form, const kit::Student& student, const Totals& totals) const {
    const results::Figure result =
        blank_ ? results::Figure{dots(14), dots(14)} : results::conductOf(student.marks, Period::term(term_));
    const auto add = [&](const QString& caption, const QString& value, const QString& second,
                         const QString& secondValue) {
      form.row(form.foot() + 60,
               {{90, caption, 3100, value, kBold}, {4500, second, 4500, secondValue, kBold}});
    };
    add("Tổng điểm tự đánh giá:", totals.own, "Tổng điểm lớp đánh giá:", totals.ofClass);
    add("Điểm cộng khen thưởng:", blank_ ? dots(7) : scoreText(score(student, "TDKT")),
        "Lý do: " + reason(student, "KT"), {});
    add("Điểm trừ kỷ luật:", scoreText(score(student, "TDKL")), "Lý do: " + reason(student, "KL"), {});
    add("Điểm rèn luyện học kỳ:", result.mark, "Xếp loại rèn luyện:", result.rank);
    form.add(form.foot() + 200,
             placesToSign({"Lớp trưởng", "Học sinh, sinh viên", "Giáo viên chủ nhiệm"}, 0, kWidth));
  }

  const Model& model_;
  const int term_;
  const bool blank_;
  const QList<Criterion> criteria_;
  const double size_;                                ///< of the criteria's texts
  QHash<QString, QHash<QString, QString>> reasons_;  ///< by criterion and student
};

template <const Model& model>
Printout printBy(QString VstrCode, int HocKy, bool inTrong) {
  return kit::printStudents(VstrCode, TermSheet(model, HocKy, inTrong));
}

const bool built = gReport().InKetQuarenLuyenHK.isMadeBy(printBy<rpt_RenLuyenKy>) &&
                   gReport().InKetQuarenLuyenHK17.isMadeBy(printBy<rpt_RenLuyenKy17>);

}  // namespace
}  // namespace certificates
