// The college transcript and its models 2, 4, 6 and 7. They are placed like those in the folder above.

#include "reportlib/core/clsreport.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/students.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/models.h"
#include "reportlib/transcripts/unitrows.h"
#include "reportlib/transcripts/wording.h"

using namespace grades;
using kit::markText;
using kit::SummaryLine;

namespace results {
namespace {

/// Without the optional units that the student is exempt from.
Units listedUnits(const Case& one) {
  Units units = unitsOf(one);
  units.removeIf([&](const PlannedUnit& unit) { return IsMienThiTuChon(one.marks, unit.course.code); });
  return units;
}

QString markFormat(bool withDecimal) { return withDecimal ? "0.0" : "0"; }
const QString kShortest;

Subjects weightedSubjects(const Case& one) {
  Subjects subjects = graduationSubjects(one);
  subjects.removeIf([](const GraduationComponent& subject) { return subject.weight == 0; });
  return subjects;
}

/// Subjects that count in no mean but must be passed stand below the table.
kit::Summary unweightedLines(const Case& one, const QString& dash = "- ") {
  kit::Summary lines;
  for (const GraduationComponent& subject : graduationSubjects(one)) {
    if (subject.weight != 0) continue;
    const GraduationMark retake = GetDiemThiTN(one.marks, subject.code, GraduationSitting::Retake);
    const GraduationMark last = retake.value ? retake : GetDiemThiTN(one.marks, subject.code);
    lines.append({.caption = dash + subject.name,
                  .value = isExemptFrom(one.marks, subject)
                               ? kit::kExempt
                               : markText(last.value, one.request.InRL ? kShortest : "0.0"),
                  .look = SummaryLine::Wide});
  }
  return lines;
}

/// Of the period, or of the whole course with its exam.
kit::Summary summary(const Case& one, const kit::Summary& unweighted,
                     const QString& graduationRank = "- Xếp hạng tốt nghiệp") {
  const bool whole = one.isWholeCourse();
  const Figure result = whole ? orCourseAverage(one.student) : periodFigure(one);
  return kit::Summary{rewardsLine(one)} + unweighted +
         kit::Summary{conductLine(one),
                      {whole ? "- Điểm trung bình chung toàn khóa" : "- Điểm trung bình các môn học",
                       result.mark, whole ? graduationRank : "- Xếp loại học tập", result.rank}};
}

/// Of the models 2, 6 and 7.
kit::Particulars classParticulars(const kit::Student& student) {
  return {{fullName(student), {"Nơi sinh", student.birthplace}},
          {{"Ngày sinh", student.born}, {"Lớp", student.className}},
          {{"Ngành đào tạo", student.major}, {"Khóa học", student.years}},
          {{"Hình thức", student.mode}, {"Bậc", student.level}}};
}

/// Of the models 1 and 4.
kit::Particulars specialityParticulars(const kit::Student& student, double nameSize) {
  return {{{"Họ và tên", student.name.toUpper(), nameSize, true}, {"Nơi sinh", student.birthplace}},
          {{"Ngày sinh", student.born}, {"Khóa học", student.years}},
          {{"Ngành đào tạo", student.major}, {"Hình thức", student.mode}},
          {specialityOrClass(student), {"Trình độ", student.level}}};
}

Transcript model1(const Case& one) {
  const Units units = listedUnits(one);
  kit::Rows rows = finalMarkRows(one, units, markFormat(one.learnsTrade()));
  const SummaryLine legend{.caption = markConditional(one, units, rows) ? kConditionalLegend : QString(),
                           .look = SummaryLine::Note};
  const qsizetype letters = one.student.name.size();
  return {.decision = one.isWholeCourse() ? onLines(one.notes.decision) : QString(),
          .particulars = specialityParticulars(one.student, letters < 30   ? 12
                                                            : letters < 35 ? 10
                                                                           : 7),
          .sectionTitle = sectionTitle(one),
          .columns = unitColumns(one, {360, 405, 3240, 540, 585}),
          .units = rows,
          .last = examRows(
              one, weightedSubjects(one), rows.size(),
              {.format = kShortest, .weights = !one.request.KoHeSo, .mean = !one.request.koinTongTN}),
          .summary = kit::Summary{legend} + summary(one, unweightedLines(one))};
}

/// What the models 2 and 6 share: the first attempt and the final mark beside each other.
Transcript withTwoMarks(const Case& one, const QString& format, const QList<kit::Column>& columns,
                        const kit::Summary& lines) {
  const kit::Rows rows = unitRows(listedUnits(one), [&](const QString& unit) {
    return attemptCells(one, unit, attemptsOf(one.marks, unit), format);
  });
  return {.decision = one.notes.decision,
          .particulars = classParticulars(one.student),
          .sectionTitle = sectionTitle(one, "I."),
          .columns = columns,
          .units = rows,
          .last = examRows(one, weightedSubjects(one), rows.size(),
                           {.format = kShortest, .bothSittings = true, .mean = false}),
          .summary = lines};
}

constexpr std::array kTwoMarkWidths{360, 540, 2790, 405, 900};

Transcript model2(const Case& one) {
  const bool isNew = one.isNewRegulation();
  return withTwoMarks(
      one, markFormat(isNew), twoMarkColumns(one, kTwoMarkWidths, "TÊN HỌC PHẦN", "ĐV HT"),
      summary(one, unweightedLines(one), isNew ? "- Xếp loại tốt nghiệp" : "- Xếp hạng tốt nghiệp"));
}

Transcript model4(const Case& one) {
  const kit::Rows rows = finalMarkRows(one, listedUnits(one), markFormat(one.learnsTrade()));
  Subjects subjects = graduationSubjects(one);
  subjects.removeIf([&](const GraduationComponent& subject) { return isExemptFrom(one.marks, subject); });
  return {.decision = onLines(one.notes.decision),
          .particulars = specialityParticulars(one.student, 0),
          .sectionTitle = sectionTitle(one),
          .columns = unitColumns(one, {360, 405, 3375, 450, 495}, unitCaption(one)),
          .units = rows,
          .last = examRows(one, subjects, rows.size(), {.format = kShortest, .mean = false}),
          .summary = summary(one, {})};
}

Transcript model6(const Case& one) {
  return withTwoMarks(one, "0",
                      twoMarkColumns(one, kTwoMarkWidths, unitCaption(one) + u':', "ĐV HT", "L1", "L2"),
                      summary(one, unweightedLines(one, {})));
}

/// For those who apply for the civil service; it sums up the whole course only.
Transcript model7(const Case& one) {
  const kit::Rows rows = finalMarkRows(one, listedUnits(one), markFormat(one.learnsTrade()));
  Transcript says{.decision = one.notes.decision,
                  .particulars = classParticulars(one.student),
                  .sectionTitle = sectionTitle(one),
                  .columns = unitColumns(one, {360, 540, 2790, 540, 720}, unitCaption(one) + u':'),
                  .units = rows,
                  .last = examRows(one, weightedSubjects(one), rows.size(),
                                   {.format = kShortest, .weights = !one.request.KoHeSo})};
  if (!one.isWholeCourse()) return says;
  const Figure graduation = graduationFigure(one.student);
  says.summary =
      kit::Summary{rewardsLine(one)} + unweightedLines(one) +
      kit::Summary{{"- Điểm trung bình chung học tập", periodFigure(one).mark},
                   {"- Điểm xếp hạng tốt nghiệp", graduation.mark, "- Xếp hạng tốt nghiệp", graduation.rank}};
  return says;
}

Model college(Model model) {
  model.firstFigure = {720, 4680};
  model.secondFigure = {5940, 8370};
  return model;
}

const Model rptKetQuaDHCD = college({.InKetQua1SV = model1,
                                     .suffix = "",
                                     .left = 700,
                                     .width = 10665,
                                     .particulars = {{90, 1710}, {6345, 7605}},
                                     .colon = kit::Colon::AfterCaption,
                                     .secondLeft = 5400,
                                     .headingHeight = 540,
                                     .signatures = Signed::CollegeFiles,
                                     .namesAt = 1340});

const Model rptKetQuaDHCD_Mau2 = college({.InKetQua1SV = model2,
                                          .suffix = "M2",
                                          .particularsTop = 2070,
                                          .particulars = {{315, 1845}, {6120, 7155}},
                                          .background = {135, 3015, 10125, 8550},
                                          .namesAt = 1425});

const Model rptKetQuaDHCD_Mau4 = college({.InKetQua1SV = model4,
                                          .suffix = "M4",
                                          .bottom = 0,
                                          .titleTop = 1035,
                                          .particularsTop = 1755,
                                          .particulars = {{90, 1755}, {6120, 7290}},
                                          .colon = kit::Colon::AfterCaption,
                                          .secondLeft = 5265,
                                          .sizesAllCells = true,
                                          .background = {180, 3060, 10125, 8550},
                                          .signatures = Signed::BySetting,
                                          .namesAt = 1340});

const Model rptKetQuaDHCD_Mau6 = college({.InKetQua1SV = model6,
                                          .suffix = "M6",
                                          .particularsTop = 2295,
                                          .particulars = {{315, 1935}, {6120, 7155}},
                                          .background = {135, 2970, 10125, 8550},
                                          .namesAt = 1515});

const Model rptKetQuaDHCD_Mau7 = college({.InKetQua1SV = model7,
                                          .suffix = "M7",
                                          .particulars = {{315, 1935}, {6120, 7155}},
                                          .background = {90, 2970, 10260, 8595}});

const Model& firstModel(const QString& code) {
  return regulationOf(code).isVocational() ? rptKetQuaSCNghe : rptKetQuaDHCD;
}

const bool built[] = {
    gReport().InKetQuaHTDHCD.isMadeBy(printByChoice<firstModel>),
    gReport().InKetQuaDHCDMau2.isMadeBy(printBy<rptKetQuaDHCD_Mau2>),
    gReport().InKetQuaHTDHCDM4.isMadeBy(printBy<rptKetQuaDHCD_Mau4>),
    gReport().InKetQuaHTDHCDM6.isMadeBy(printBy<rptKetQuaDHCD_Mau6>),
    gReport().InKetQuaHTDHCDM7.isMadeBy(printBy<rptKetQuaDHCD_Mau7>),
};

}  // namespace
}  // namespace results
