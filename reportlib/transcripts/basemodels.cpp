// The base transcript, its twin for regulation 22, and the models 2, 3 and 4.

#include "reportlib/core/lines.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/models.h"
#include "reportlib/transcripts/unitrows.h"
#include "reportlib/transcripts/wording.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/grades/standing/regulation22.h"

using namespace grades;

namespace results {
namespace {

/// `hideRank`: that of the course's average.
kit::Summary summary(const Case& one, bool hideRank = false) {
  const Figure average = periodFigure(one);
  if (!one.isWholeCourse())
    return {conductLine(one),
            {"- Điểm trung bình các môn học", average.mark, average.rank.isEmpty() ? "" : "- Xếp loại",
             average.rank}};
  const Figure graduation = graduationFigure(one.student);
  return {
      rewardsLine(one),
      conductLine(one),
      {"- Điểm trung bình chung toàn khóa", average.mark, hideRank ? "" : "- Xếp loại học tập", average.rank},
      {"- Điểm xếp loại tốt nghiệp", graduation.mark, "- Xếp loại tốt nghiệp", graduation.rank}};
}

kit::Particulars baseParticulars(const kit::Student& student, const kit::Particular& name) {
  return {{name, {"Nơi sinh", student.birthplace}},
          {{"Ngày sinh", student.born}, {"Khóa học", student.years}},
          {{"Ngành đào tạo", student.major}, {"Hình thức", student.mode}},
          {specialityOrClass(student), {"Trình độ", student.level}}};
}

kit::Rows twoMarkRows(const Case& one, bool firstStudy) {
  return unitRows(unitsOf(one), [&](const QString& unit) {
    return attemptCells(one, unit, attemptsOf(one.marks, unit, firstStudy));
  });
}

Transcript base(const Case& one) {
  const kit::Rows units = finalMarkRows(one, unitsOf(one));
  return {.decision = onLines(one.notes.decision),
          .particulars = baseParticulars(one.student, fullNameInThreeSizes(one.student)),
          .sectionTitle = sectionTitle(one),
          .columns = unitColumns(one, {360, 450, 3330, 450, 540}),
          .units = units,
          .last = examRows(one, graduationSubjects(one), units.size(), {.weights = !one.request.KoHeSo}),
          .summary = summary(one, one.request.KoHeSo)};
}

Transcript regulation22(const Case& one) {
  const kit::Rows units = unitRows(withSubstitutes(one, unitsOf(one)), [&](const QString& unit) {
    // The average counts a first study that was the better one, so that is the mark to print.
    const bool better = one.marks.options().dvhthoclai && !CoMienThi(one.marks, unit) &&
                        LayDiemMon22(one.marks, unit, true).worth() > LayDiemMon22(one.marks, unit).worth();
    return Cells{better ? GetDiemMon(one.marks, unit, MarkKind::Final, true).text()
                        : kit::finalMarkText(one.marks, unit)};
  });
  return {.decision = one.notes.decision,
          .particulars = baseParticulars(one.student, fullName(one.student)),
          .sectionTitle = sectionTitle(one),
          .columns = unitColumns(one, {360, 540, 2790, 540, 720}, "TÊN HỌC PHẦN:"),
          .units = units,
          .last = examRows(one, graduationSubjects(one), units.size(), {.weights = !one.request.KoHeSo}),
          .summary = summary(one, one.request.KoHeSo)};
}

Transcript model2(const Case& one) {
  const kit::Student& student = one.student;
  const RegulationLabels labels = GetNhanDonViHocTrinh(one.marks.regulation());
  const bool withSex = one.request.thaykhoahinhthuc;
  const kit::Particular level{one.isNewRegulation() ? "Trình độ" : "Bậc", student.level};
  kit::Particulars particulars{{fullName(student), {"Nơi sinh", student.birthplace}},
                               {{"Ngày sinh", student.born}, {"Khóa học", student.years}},
                               {{labels.major, student.major}, {"Lớp", student.className}},
                               {{"Hình thức", student.mode}, level}};
  if (withSex) {
    particulars[1][1] = {"Giới tính", student.sex};
    particulars[3] = {level};
  }
  const kit::Rows units = twoMarkRows(one, one.marks.options().dvhthoclai);
  return {
      .decision = one.notes.decision,
      .particulars = particulars,
      .sectionTitle = one.request.printsRewards ? sectionTitle(one, "I. ", labels.unit.toUpper()) : QString(),
      .columns =
          twoMarkColumns(one, {360, 450, 2850, 525, 900}, labels.unit, withSex ? "ĐV HT" : labels.credits),
      .units = units,
      .last = examRows(one, graduationSubjects(one), units.size(), {.bothSittings = true}),
      .summary = summary(one)};
}

Transcript model3(const Case& one) {
  const kit::Student& student = one.student;
  const kit::Rows units = twoMarkRows(one, false);
  return {.decision = one.notes.decision,
          .particulars = {{fullName(student), {"Nơi sinh", student.birthplace}},
                          {{"Ngày sinh", student.born}, {"Lớp", student.className}},
                          {majorOrTrade(student), {"Khóa học", student.years}},
                          {{"Hình thức", "Chính quy tập trung"},
                           {"Thời gian đào tạo", majorOf(student.code).duration}}},
          .sectionTitle = sectionTitle(one),
          .columns = twoMarkColumns(one, {360, 540, 2790, 405, 900}, unitCaption(one) + u':', kCredits),
          .units = units,
          .last = examRows(one, graduationSubjects(one), units.size(), {.bothSittings = true}),
          .summary = summary(one)};
}

Transcript model4(const Case& one) {
  const kit::Student& student = one.student;
  const kit::Rows units = finalMarkRows(one, unitsOf(one));
  return {.particulars = {{fullName(student)},
                          {{"Ngày sinh", student.born}, {"Nơi sinh", student.birthplace}},
                          {majorOrTrade(student), {"Khóa học", student.years}},
                          {{"Hình thức", student.mode}, {"Trình độ", student.level}}},
          .sectionTitle = sectionTitle(one),
          .columns = unitColumns(one, {360, 540, 2790, 540, 720}, unitCaption(one) + u':'),
          .units = units,
          .last = examRows(one, graduationSubjects(one), units.size(), {}),
          .summary = summary(one)};
}

}  // namespace

const Model rptKetQua{.InKetQua1SV = base,
                      .suffix = "",
                      .particularsTop = 2295,
                      .particulars = {{0, 1440}, {7020, 7965}},
                      .headingHeight = 450,
                      .background = {0, 4185, 10440, 8505},
                      .tinted = false,
                      .signatures = Signed::SchoolFiles,
                      .namesAt = 1340};

const Model rptKetQua22{.InKetQua1SV = regulation22,
                        .suffix = "",
                        .titleTop = 990,
                        .particularsTop = 1935,
                        .particulars = {{0, 1440}, {5805, 6795}},
                        .headingHeight = 450,
                        .background = {0, 2970, 10125, 8505},
                        .tinted = false,
                        .signatures = Signed::SchoolFiles,
                        .namesAt = 1340};

const Model rptKetQua_Mau2{.InKetQua1SV = model2,
                           .suffix = "M2",
                           .width = 10575,
                           .titleTop = 1035,
                           .particularsTop = 1890,
                           .particulars = {{135, 1530}, {5940, 6930}},
                           .colon = kit::Colon::AfterCaption,
                           .secondLeft = 5355,
                           .namesAt = 1940};

const Model rptKetQua_Mau3{.InKetQua1SV = model3,
                           .suffix = "M3",
                           .particulars = {{0, 1620}, {5805, 6930}},
                           .background = {45, 3105, 10125, 8550}};

const Model rptKetQua_Mau4{.InKetQua1SV = model4,
                           .suffix = "M4",
                           .titleTop = 1215,
                           .particularsTop = 1980,
                           .particulars = {{45, 1665}, {5850, 6975}},
                           .colon = kit::Colon::AfterCaption,
                           .headingHeight = 450,
                           .background = {45, 2970, 10125, 8415},
                           .tinted = false,
                           .signatures = Signed::BySetting};

}  // namespace results
