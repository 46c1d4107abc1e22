// Transcripts in one column, with the marks of a unit's first study and of its re-study beside each other:
// the models 2 and 9 of regulation 22, and model 8.

#include "reportlib/core/lines.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/models.h"
#include "reportlib/transcripts/unitrows.h"
#include "reportlib/transcripts/wording.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/grades/standing/conduct.h"
#include "system/numberformat.h"

using namespace grades;
using kit::markText;
using kit::Row;
using report::Align;

namespace results {
namespace {

/// First attempt and final mark of the first study, then of the re-study.
constexpr int kPlaces = 4;

struct Study {
  std::optional<double> first;
  std::optional<double> second;  ///< the final mark, where a retake made it

  double firstValue() const { return sys::roundHalfUp(first.value_or(0), 1); }
  double finalValue() const { return second ? sys::roundHalfUp(*second, 1) : firstValue(); }
  double best() const { return std::max(firstValue(), finalValue()); }
};

Study studyOf(const SittingMarks& marks) {
  const std::optional<double> first = marks.mark(Lan::FirstAverage), final = marks.mark(Lan::Final);
  const bool retaken = marks[Lan::Second] > 0 || marks[Lan::Third] > 0;
  if (!first && !retaken) return {final, {}};  // some formulas keep no first average
  return {first, retaken || final != first ? final : std::nullopt};
}

/// The four columns of marks, and the averages under them.
class StudyColumns {
 public:
  explicit StudyColumns(const Case& one) : marks_(one.marks), period_(one.period) {}

  /// The unit's cells. It goes into the averages as it does into the one that the student is ranked by.
  Cells FormatDiemHocPhan(const Course& course) {
    const Process state = GetLoaiMienThi(marks_, course.code);
    if (state == Process::Exempt) return {{kit::kExempt, kPlaces}};
    const bool again = isRestudied(marks_, course.code);
    const Study current = studyOf(LayDiemMon22(marks_, course.code));
    const Study first = again ? studyOf(LayDiemMon22(marks_, course.code, true)) : current;
    if (counts(state) && !course.conditional) add(course.credits, first, again ? &current : nullptr);
    const Study second = again ? current : Study{};
    return {markText(first.first), markText(first.second), markText(second.first), markText(second.second)};
  }

  /// One under each column that holds a mark. The last is the one that the student is ranked by.
  Cells FormatDiemTBToanKhoa(const QString& rankedBy) const {
    Cells cells;
    for (int i = 0; i < kPlaces; ++i)
      cells << (used_[i] ? averageText(marks_, period_, sums_[i] / credits_) : QString());
    const auto last = std::find(std::rbegin(used_), std::rend(used_), true);
    if (last != std::rend(used_)) cells[std::rend(used_) - last - 1] = rankedBy;
    return cells;
  }

 private:
  void add(double credits, const Study& first, const Study* again) {
    if (credits <= 0) return;
    // A first study that was better than the re-study may stand for it.
    const double least = !again || marks_.options().dvhthoclai ? first.best() : 0;
    const double values[kPlaces] = {first.firstValue(), first.finalValue(),
                                    std::max(least, again ? again->firstValue() : 0),
                                    std::max(least, again ? again->finalValue() : 0)};
    const bool shown[kPlaces] = {true, first.second.has_value(), again != nullptr, again && again->second};
    for (int i = 0; i < kPlaces; ++i) {
      sums_[i] += credits * values[i];
      used_[i] |= shown[i];
    }
    credits_ += credits;
  }

  const StudentMarks& marks_;
  const Period period_;
  double credits_ = 0;
  double sums_[kPlaces] = {};
  bool used_[kPlaces] = {};
};

/// A graduation subject's sittings under the four columns.
Cells FormatDiemTN(const QStringList& sittings) {
  Cells cells(sittings.begin(), sittings.end());
  cells.resize(kPlaces);
  return cells;
}

const QStringList kSittings{"Lần 1", "Lần 2", "Lần 3", "Lần 4"};

/// Heading, subjects and mean of the graduation exam. `before` columns stand left of the marks, name and
/// weight being the last of them.
kit::Rows examBlock(const Case& one, int before, const QString& heading, const QStringList& sittings,
                    const QString& mean) {
  const Subjects subjects = graduationSubjects(one);
  if (subjects.isEmpty()) return {};
  kit::Rows rows{{Cells{{heading, before, Align::Left}} + FormatDiemTN(sittings), Row::Heading}};
  for (const GraduationComponent& subject : subjects) {
    Cells cells{QString::number(rows.size())};
    cells.resize(before - 2);
    cells << subject.name << (one.request.KoHeSo ? QString() : weightText(subject.weight));
    cells += FormatDiemTN(kit::GetCacLanThiTN(one.marks, subject.code));
    cells << (isExemptFrom(one.marks, subject) ? kit::kExempt : QString());
    rows.append({cells, Row::Bold});
  }
  rows.append({{{mean, before, Align::Left}, {markText(examMean(one.marks)), kPlaces}}, Row::Total});
  return rows;
}

kit::Particulars particulars(const kit::Student& student, const QString& birthplace) {
  return {{fullName(student), {"Nơi sinh", birthplace}},
          {{"Ngày sinh", student.born}, {"Lớp", student.className}, {"Khóa học", student.years}},
          {{"Hình thức", student.mode}, {"Bậc", student.level}},
          {majorOrTrade(student)}};
}

/// What the models 2 and 8 differ in.
struct NotedModel {
  bool oneAverage;  ///< the last one alone
  QString periodCaption;
  QString periodRank;
  QStringList sittings;
};

/// A table that ends in a column of notes.
Transcript withNotes(const Case& one, const NotedModel& model) {
  const Units units = withSubstitutes(one, unitsOf(one));
  StudyColumns study(one);
  kit::Rows rows = unitRows(units, [](const QString&) { return Cells(); });
  for (qsizetype i = 0; i < units.size(); ++i)
    rows[i].cells << study.FormatDiemHocPhan(units[i].course) << one.notes.ofUnit.value(units[i].course.code);
  const bool conditional = markConditional(one, units, rows);

  const QString average = periodFigure(one).mark;
  Cells averages{
      {one.isWholeCourse() ? "* ĐIỂM TRUNG BÌNH CHUNG TOÀN KHÓA" : model.periodCaption, 4, Align::Left}};
  averages += model.oneAverage ? Cells{{average, kPlaces}} : study.FormatDiemTBToanKhoa(average);
  averages << (!one.isWholeCourse() ? model.periodRank : conditional ? kConditionalLegend : QString());

  kit::Rows exam = examBlock(one, 4, kExamHeading, model.sittings, "* " + kExamMean);
  if (!exam.isEmpty()) {
    const Figure graduation = graduationFigure(one.student);
    exam.append({{{"* ĐIỂM XẾP LOẠI TỐT NGHIỆP:   " + graduation.mark, 4, Align::Left},
                  {"* XẾP LOẠI TỐT NGHIỆP:   " + graduation.rank.toUpper(), kPlaces + 1, Align::Left}},
                 Row::Total});
  }

  QList<kit::Column> columns = unitColumns(one, {360, 540, 4050, 405, 0}).first(4);
  for (const char* group : {"ĐIỂM LẦN 1", "ĐIỂM H.LẠI"})
    for (const char* caption : {"TBC1", "TBC2"})
      columns.append({.caption = caption, .width = 675, .group = group});
  columns.append({"Ghi chú", 2745, Align::Left});
  return {.decision = one.notes.decision,
          .particulars = particulars(one.student, one.student.birthplace),
          .sectionTitle = sectionTitle(one),
          .columns = columns,
          .units = rows,
          .last = kit::Rows{{averages, Row::Total}} + exam,
          .summary = {rewardsLine(one), conductLine(one)}};
}

Transcript model2(const Case& one) {
  Transcript says = withNotes(one, {.oneAverage = false,
                                    .periodCaption = "Điểm trung bình các môn học",
                                    .periodRank = "Xếp loại: " + periodFigure(one).rank,
                                    .sittings = kSittings});
  says.decision = onLines(says.decision);
  // A school that has emptied its usual line wants each student's own.
  if (kit::SummaryLine& rewards = says.summary[0]; rewards.look == rewards.Title && rewards.caption.isEmpty())
    rewards.caption = rewardsAndDiscipline(one);
  return says;
}

Transcript model8(const Case& one) {
  return withNotes(one, {.oneAverage = true,
                         .periodCaption = "* ĐIỂM TRUNG BÌNH CÁC MÔN HỌC",
                         .periodRank = "* XẾP LOẠI: " + periodFigure(one).rank.toUpper(),
                         .sittings = {"(1)", "(2)"}});
}

/// The marks of exempt and of conditional units have columns of their own.
Row model9Row(const Case& one, qsizetype number, const Course& course, StudyColumns& study) {
  const bool exempt = GetLoaiMienThi(one.marks, course.code) == Process::Exempt;
  const QString weight = weightText(course.credits) + u'/' + weightText(GetHocPhanInfo(course.code).hours);
  Cells cells{QString::number(number), course.name,
              course.conditional && one.request.inDKmondieukien ? "" : weight};
  if (!exempt && !course.conditional) return {cells + study.FormatDiemHocPhan(course)};
  const Mark final = GetDiemMon(one.marks, course.code, MarkKind::Final);
  const bool conditionMet = course.conditional && final.number() > 0;
  cells += Cells(kPlaces);
  cells << (course.conditional ? QString() : final.text())
        << (exempt && !conditionMet ? kit::kExempt : final.text());
  return {cells};
}

kit::Summary model9Results(const Case& one) {
  kit::Summary lines;
  int section = 3;
  const auto heading = [&](const QString& caption, const QString& value = {}) {
    lines.append({QString("%1. %2:").arg(++section).arg(caption), value, {}, {}, kit::SummaryLine::Heading});
  };
  const Figure graduation = graduationFigure(one.student);
  heading("Điểm tốt nghiệp");
  lines.append({"- Điểm xếp loại tốt nghiệp", graduation.mark, "- Xếp loại tốt nghiệp", graduation.rank});
  if (one.request.InRL) {
    const Figure conduct = conductOf(one.marks, one.period);
    heading("Rèn luyện");
    lines.append({"- Điểm xếp loại rèn luyện", conduct.mark, "- Xếp loại rèn luyện", conduct.rank});
  }
  if (one.request.printsRewards) {
    heading("Khen thưởng", orNone(rewardOf(one)));
    heading("Kỷ luật", orNone(disciplineOf(one)));
  }
  return lines;
}

Transcript model9(const Case& one) {
  StudyColumns study(one);
  kit::Rows rows;
  for (const PlannedUnit& unit : withSubstitutes(one, unitsOf(one)))
    rows << model9Row(one, rows.size() + 1, unit.course, study);

  const Figure average = periodFigure(one);
  const bool whole = one.isWholeCourse();
  const Row averages{
      {{whole ? "2. Điểm trung bình chung toàn khoá:" : "2. Điểm trung bình chung học tập:", 3, Align::Left},
       {average.mark, kPlaces},
       {whole ? QString() : "* Xếp loại: " + average.rank, 2}},
      Row::Total};

  QList<kit::Column> columns{
      {"TT", 400}, {"TÊN HỌC PHẦN", 4650, Align::Left, {}, one.request.nameSize}, {"ĐVHT /Số tiết", 850}};
  for (const char* group : {"Điểm học phần", "Điểm học lại\nhọc phần"})
    for (const char* caption : {"Điểm\nlần 1", "Điểm\nlần 2"})
      columns.append({.caption = caption, .width = 700, .group = group});
  columns.append({{"Điểm\nhọc phần được miễn", 1050}, {"Điểm\nhọc phần điều kiện", 1050}});
  return {.decision = onLines(one.notes.decision),
          .particulars = particulars(one.student, QString(one.student.birthplace).replace(u',', " -")),
          .sectionTitle = "1. Điểm quá trình học tập:",
          .columns = columns,
          .units = rows,
          .last = kit::Rows{averages} +
                  examBlock(one, 3, "3. Thi tốt nghiệp:", kSittings, "Điểm trung bình thi tốt nghiệp"),
          .summary = whole ? model9Results(one) : kit::Summary()};
}

/// The three share their page.
Model oneColumn(Model model) {
  model.bottom = 500;
  model.width = 10890;
  model.titleTop = 1035;
  model.particularsTop = 1890;
  model.particulars = {{135, 1530}, {5940, 6840}, {8685, 9630}};
  model.shape = Shape::OneColumn;
  model.firstFigure = {990, 4950};
  model.secondFigure = {5940, 8685};
  return model;
}

}  // namespace

const Model rptKetQua22_Mau2 = oneColumn(
    {.InKetQua1SV = model2, .suffix = "M2", .left = 400, .signatures = Signed::SchoolFiles, .namesAt = 1340});

const Model rptKetQua_Mau8 = oneColumn(
    {.InKetQua1SV = model8, .suffix = "M8", .left = 500, .right = 0, .lowered = 20, .namesAt = 2030});

const Model rptKetQua22_Mau9 =
    oneColumn({.InKetQua1SV = model9, .suffix = "M9", .left = 500, .headingHeight = 880, .namesAt = 1400});

}  // namespace results
