// The two papers of an exam room with a frame for each candidate's photo, which is glued on by hand.
#include "reportlib/cards/commonparts.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/leftout.h"
#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/texts.h"
#include "rules/exams/admission.h"
#include "rules/exams/candidates.h"
#include "rules/exams/printoptions.h"
#include "rules/exams/rounds.h"

using report::SectionKind;

namespace cards {
namespace {

QString examLine(const exams::Exam& exam, const QString& room) {
  const auto orDots = [](const QString& text, int dots) {
    return text.isEmpty() ? QString(dots, u'.') : text + "  ";
  };
  return "Ngày thi: " + orDots(exam.dateText(), 30) + "  *Thời gian thi: " + orDots(exam.duration, 19) +
         "  *Bắt đầu thi lúc: " + orDots(exam.time, 21) + "    * Phòng thi: " + room;
}

/// Those of some students who sit a subject in a room, or in any when the room is empty.
class Sitting {
 public:
  Sitting(const QString& VstrCode, int KhoaThi, const QString& phong, const QString& Mon)
      : common(schoolTexts()) {
    const std::optional<exams::Exam> exam = exams::findExam(KhoaThi);
    const QString subject = Mon.section(u' ', 0, 0);
    QString name = Mon.mid(subject.size()).trimmed();
    if (name.isEmpty() && exam) name = exams::subjectName(*exam, subject);
    const bool isGraduation = exam && exam->kind == exams::Kind::Graduation;
    const exams::PrintOptions options = exams::loadPrintOptions(isGraduation, exams::Paper::Card);
    common.texts.insert({{"title", options.title},
                         {"hall", phong},
                         {"examLine", exam ? examLine(*exam, phong) : QString()},
                         {"council", SplitLines(options.QuanLyKyThi)},
                         {"signer", SplitLines(options.tnNguoiKy)},
                         {"coi1", SplitLines(options.coi1)},
                         {"coi2", SplitLines(options.coi2)},
                         {"cham1", SplitLines(options.cham1)},
                         {"cham2", SplitLines(options.cham2)}});

    const QStringList asked = SetupCodes(VstrCode);
    const StudentRecords students(asked);
    remarks = emptyCards(students, asked);
    exams::Among among{.beyondScope = true};
    if (!phong.isEmpty()) among.room = phong;
    QStringList known = asked;
    known.removeIf([&](const QString& code) { return !students.find(code); });
    const exams::Admission admission(KhoaThi, subject, known);
    remarks << exams::linesOf(admission.leftOut(),
                              [&](const QString& code) { return students.find(code)->text("Hoten"); });
    QStringList names;  // each major has its own for a subject of its graduation exam
    for (const exams::Candidate& one : exams::candidatesOf(KhoaThi, subject, among)) {
      if (!students.find(one.student) || !admission.admits(one.student)) continue;
      const QString its = isGraduation ? GetTenDiem(one.student.left(kMajorCode), subject) : QString();
      names << (its.isEmpty() ? name : its);
      candidates_[lookupKey(one.student)].texts = {
          {"name", one.name.toUpper()},        {"born", one.birthDate},   {"address", one.address},
          {"major", GetTenNganh(one.student)}, {"subject", names.last()}, {"number", one.number},
          {"fileNumber", one.fileNumber},      {"room", one.room}};
    }
    names.removeDuplicates();
    common.texts["subject"] = names.isEmpty() ? name : names.join(" / ");
    Remarks unplaced;
    for (const QString& code : asked)
      if (code.trimmed().isEmpty() || candidates_.contains(lookupKey(code)))
        codes << code;
      else if (students.find(code) && admission.admits(code))
        unplaced.insert(code, "chưa có chỗ thi");
    remarks << notPrinted(unplaced);
  }

  CardSheet::FillCard fill() const {
    return [this](const QString& code, QSize) { return candidates_[lookupKey(code)]; };
  }

  QStringList codes;  ///< an empty one gets an empty card
  Content common;
  QStringList remarks;

 private:
  QHash<QString, Content> candidates_;
};

Look arial(int style, double size = 10, const QColor& colour = Qt::black) {
  return {size, style, colour, kArial};
}

// clang-format off
Design admissionCard() {
  const QColor navy(0, 0, 128);
  const Look head = heading(8.5, navy), names = inLines(head, 280), thin = arial(Centred | OneLine, 8.5, navy);
  const Look text = arial(Plain), value = arial(Bold | Centred), signer = arial(Centred | Top);
  return {.page = {.landscape = true, .left = 450, .top = 450, .right = 100, .bottom = 100},
          .rowHeight = 5460, .step = 8325, .boxes = {
      {Rectangle, "",                   {},                             {{180, 180, 7785, 4905, 8280, 7785}}},
      {Label,     "{parent}",           names,                          {{135, 225, 3960, 270}}},
      {Label,     "{school}",           names,                          {{135, 495, 3960, 270}}},
      {Label,     QString(16, u'_'),    thin,                           {{135, 630, 3960, 270}}},
      {Label,     kNation,              head,                           {{4095, 225, 3510, 270}}},
      {Label,     kMotto,               thin,                           {{4095, 495, 3465, 270}}},
      {Label,     QString(20, u'_'),    thin,                           {{4095, 630, 3510, 270}}},
      {Label,     "{title}",            heading(16, QColor(128, 0, 0)), {{225, 810, 7335, 675, 8460, 7335}}},
      {Picture,   "",                   {.style = Boxed},               {{360, 1575, 1260, 1620, 8550, 1260}}},
      {Label,     "Họ và tên:",         text,                           {{1800, 1485, 1215, 405, 10170, 1215}}},
      {Label,     "{name}",             nameLook(10),                   {{2835, 1485, 4725, 405, 11025, 4770}}},
      {Label,     "Ngày sinh:",         text,                           {{1800, 1845, 1215, 405, 10170, 1215}}},
      {Label,     "{born}",             value,                          {{2835, 1845, 4725, 405, 11025, 4770}}},
      {Label,     "Hộ khẩu: {address}", text,                           {{1800, 2205, 5805, 405, 10170, 5805}}},
      {Label,     "Ngành(Nghề):",       text,                           {{1800, 2565, 1305, 405, 10170, 1305}}},
      {Label,     "{major}",            value,                          {{3015, 2565, 4545, 405, 11340, 4455}}},
      {Label,     "{today}",            arial(Italic | Centred),        {{3375, 2925, 4185, 315, 11745, 4050}}},
      {Label,     "{council}",          signer,                         {{3375, 3285, 4185, 675, 11745, 4050, 3285, 720}}},
      {Label,     "{signer}",           signer,                         {{3375, 4275, 4185, 720, 11790, 4050}}},
      {Label,     "SBD:",               arial(Plain, 16),               {{270, 3465, 1035, 405, 8505, 990}}},
      {Label,     "{number}",           arial(Bold, 16),                {{1260, 3465, 2295, 405, 9495, 2295}}},
      {Label,     "Môn thi:",           text,                           {{270, 3870, 1035, 405, 8505, 990}}},
      {Label,     "{subject}",          arial(Bold),                    {{1260, 3870, 2295, 405, 9495, 2295}}},
      {Label,     "Phòng thi:",         text,                           {{270, 4275, 1035, 405, 8505, 990}}},
      {Label,     "{room}",             arial(Bold),                    {{1260, 4275, 2295, 405, 9495, 2295}}},
  }};
}

Design photoRow() {
  const Look name{.size = 10, .style = Bold | Centred, .steps = {{20, 9}}, .back = QColor(240, 240, 240)};
  const Look caption{10}, value{10, Bold};
  return {.page = {.left = 450, .top = 550, .right = 100, .bottom = 100},
          .rowHeight = 4470, .step = 2790, .cardsInRow = 4, .fillsRow = false, .boxes = {
      {Picture, "",             {.style = Boxed}, {{270, 1575, 2205, 2475}}},
      {Label,   "{name}",       name,             {{90, 45, 2565, 405}}},
      {Label,   "Ngày sinh:",   caption,          {{90, 450, 1215, 360}}},
      {Label,   "{born}",       value,            {{1125, 450, 1530, 360}}},
      {Label,   "SBD:",         caption,          {{90, 810, 1215, 360}}},
      {Label,   "{number}",     value,            {{1125, 810, 1530, 360}}},
      {Label,   "Mã HS:",       caption,          {{90, 1170, 1215, 360}}},
      {Label,   "{fileNumber}", value,            {{1125, 1170, 1530, 360}}},
  }};
}

std::vector<Box> photoHeading() {
  const Look plain = arial(Centred | Top), bold = arial(Bold | Centred | Top), line = arial(Bold | Centred);
  const Look school = inLines(bold, 500);
  return {
      {Label, "{parent}",             plain,                {{0, 0, 6075, 360}}},
      {Label, "{school}",             school,               {{0, 315, 6075, 230}}},
      {Label, QString(17, u'_'),      arial(Centred),       {{0, 360, 6075, 315}}},
      {Label, kNation,                bold,                 {{6030, 0, 4995, 360}}},
      {Label, kMotto,                 bold,                 {{6030, 315, 4995, 360}}},
      {Label, QString(24, u'_'),      arial(Centred),       {{6030, 360, 4995, 315}}},
      {Label, "PHÒNG THI SỐ: {hall}", {18, Bold | Centred}, {{0, 855, 11025, 450}}},
      {Line,  "",                     {},                   {{90, 1305, 10935, 0}}},
      {Label, "MÔN THI: {subject}",   line,                 {{0, 1305, 11025, 360}}},
      {Label, "{examLine}",           line,                 {{0, 1665, 11025, 360}}},
  };
}

std::vector<Box> photoClosing() {
  const Look signer = arial(Centred | Top);
  return {
      {Label, "{today}",   arial(Italic | Centred), {{6300, 0, 4770, 315}}},
      {Label, "{coi1}",    signer,                  {{0, 315, 3195, 675}}},
      {Label, "{coi2}",    signer,                  {{3150, 315, 3195, 675}}},
      {Label, "{council}", signer,                  {{6300, 360, 4770, 675}}},
      {Label, "{cham1}",   signer,                  {{0, 1305, 3195, 720}}},
      {Label, "{cham2}",   signer,                  {{3150, 1305, 3195, 720}}},
      {Label, "{signer}",  signer,                  {{6300, 1350, 4770, 720}}},
  };
}
// clang-format on

class DoiChieuHinh : public CardSheet {
 public:
  DoiChieuHinh(const Sitting& sitting, const QString& room)
      : CardSheet("In danh sách đối chiếu hình", photoRow(), sitting.common, sitting.codes, sitting.fill()),
        room_(room) {
    detail().ownSheet = false;  // it is a list, which nobody cuts
    addBoxes(band(SectionKind::PageHeader, 2025), photoHeading());
    addBoxes(band(SectionKind::ReportFooter, 2070), photoClosing());
    band(SectionKind::PageFooter, 375)
        .add({.name = "lPage",
              .width = 10800,
              .height = 270,
              .font = {kArial, 10},
              .align = report::Align::Centre});
  }

 private:
  report::Section& band(SectionKind kind, int height) {
    section(kind).height = height;
    return section(kind);
  }
  void pageStart() override { control("lPage").text = QString("Trang: %1/").arg(pageNumber()) + room_; }
  void format(report::Section& section) override {
    constexpr int kRowsOnPage = 3;
    CardSheet::format(section);
    if (section.kind == SectionKind::Detail)
      section.newPage = recordNumber() % kRowsOnPage == 0 ? report::NewPage::After : report::NewPage::None;
  }

  const QString room_;
};

const bool built[] = {
    gReport().TheDuthi.isMadeBy([](QString VstrCode, int KhoaThi, QString phong, QString Mon) {
      const Sitting sitting(VstrCode, KhoaThi, phong, Mon);
      return CardSheet("In thẻ dự thi", admissionCard(), sitting.common, sitting.codes, sitting.fill())
          .print(sitting.remarks);
    }),
    gReport().DoiChieuHinh.isMadeBy([](QString VstrCode, int KhoaThi, QString phong, QString Mon) {
      const Sitting sitting(VstrCode, KhoaThi, phong, Mon);
      return DoiChieuHinh(sitting, phong).print(sitting.remarks);
    })};

}  // namespace
}  // namespace cards
