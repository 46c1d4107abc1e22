#include "reportlib/core/designedlistpage.h"

#include "report/growth.h"
#include "reportlib/core/chosenterm.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/gridmeasures.h"
#include "reportlib/core/infolines.h"
#include "reportlib/core/leftout.h"
#include "reportlib/core/letterhead.h"
#include "reportlib/core/lines.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/persons/takers.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "rules/exams/admission.h"
#include "rules/exams/register/retakelist.h"
#include "rules/exams/rounds.h"
#include "rules/grades/book/markbook.h"
#include "rules/grades/register/bans.h"
#include "system/clock.h"
#include "system/numberformat.h"

using namespace report;

namespace {

const bool built = gReport().GetDanhSachTuTao.isMadeBy(
    [](QString VstrCode, int IDmau, QString mahp, QString vThongtinThi, QString VstrSBD, QString VstrPhach,
       bool view, QString Malop) -> Printout {
      QStringList students = VstrCode.split(u',', Qt::SkipEmptyParts), left;
      if (VstrSBD.isEmpty() && VstrPhach.isEmpty())  // else they have sat it, or have their seats
        left = leaveOffPaper(students, notTaking(mahp, students));
      rptDSTaoMau list({students, mahp, vThongtinThi, VstrSBD.split(u','), VstrPhach.split(u','), Malop},
                       LoadMauDS(IDmau), GetConfig("inthongtincanhtrai", "0") == "1");
      const Printout printout{list.run(), left + list.remarks()};
      if (!view) printAtOnce(printout.document);
      return printout;
    });

constexpr int kGivenName = 800, kLeastHeading = 800, kLeastRow = 240;
constexpr Font kBody{.size = 11}, kBold{.size = 11, .bold = true}, kTitle{.size = 14, .bold = true},
    kLine{.size = 12};
const QString kToFillIn(48, u'.');

QString orDots(const QString& text) { return text.isEmpty() ? kToFillIn : text; }

/// Codes of the mean of the tests and the final mark.
bool isComputed(const QString& code) { return code == "DTBKT" || code == "DTK"; }

/// In the study that he is in.
QString computedMark(const grades::StudentMarks* student, const QString& unit, const QString& code) {
  if (!student) return {};
  const grades::SittingMarks marks =
      grades::LayDiemMon22(*student, unit, grades::studiesAgain(*student, unit));
  const auto mark = marks.mark(code == "DTK" ? grades::Lan::Final : grades::Lan::Assessment);
  return mark ? sys::formatNumber(*mark, "0.0") : QString();
}

/// The others are no more than a remark: nothing here is to be told of them.
ListSubject withRecords(const StudentRecords& records, const ListSubject& asked) {
  ListSubject known = asked;
  for (QStringList* texts : {&known.students, &known.candidateNumbers, &known.anonymisationCodes})
    texts->clear();
  for (qsizetype place = 0; place < asked.students.size(); ++place) {
    if (!records.find(asked.students[place])) continue;
    known.students += asked.students[place].trimmed();
    known.candidateNumbers += asked.candidateNumbers.value(place);
    known.anonymisationCodes += asked.anonymisationCodes.value(place);
  }
  return known;
}

}  // namespace

/// The school may leave out who owes tuition for the term in which the class studies the unit, or have it
/// remarked.
struct rptDSTaoMau::Fees {
  enum { Ignored, Remarked, Required } mode = Ignored;
  QString otherTerm;  ///< with its school year, where no plan tells it
  QString remark;     ///< in place of the amount

  Fees() {
    if (GetConfig("KTHP") != "1") return;
    mode = GetSettingDbIni("Options", "GhiChuHP", "0", Scope::User) == "1" ? Remarked : Required;
    otherTerm = chosenYearAndTerm();
    remark = GetSettingDbIni("Options", "txtnohp", {}, Scope::User);
  }
  QString noteOn(double owed) const {
    return owed <= 0 ? QString() : remark.isEmpty() ? sys::formatNumber(owed, "### ### ### ###") : remark;
  }
};

/// Who was banned, has left, or passes without this retake since the list was made. He keeps his line, so
/// that numbers and counts stay. As long as the exam is to come, the line says that he doesn't sit. Without a
/// day a unit's exam is to come for whoever hasn't sat it.
Remarks rptDSTaoMau::absentees() const {
  const QDate day = DateFromText(exam_.date).date();
  if (day.isValid() ? day < sys::today() : subject_.unit.isEmpty()) return {};
  Remarks absent = notMeantFor(Purpose::Results, subject_.students);
  absent.insert(notTaking(subject_.unit, subject_.students));
  const bool isComponent = subject_.unit.size() < kCourseUnitCode;
  for (const QString& student :
       grades::bannedFrom((isComponent ? "TN" : "") + subject_.unit, subject_.students))
    absent.insert(student, "bị cấm thi");
  // The batch of a class's exam is the name of its mark column.
  const bool isRetake = std::ranges::any_of(categories("KD"), [&](const Category& column) {
    return column.name == exam_.batch && exams::isRetake(column.code);
  });
  if (!isComponent && (isRetake || day.isValid()))
    for (const auto& [student, why] :
         exams::needNoRetake(subject_.unit, subject_.students, isRetake).asKeyValueRange())
      absent.insert(student, why + ", không phải thi lại");
  return day.isValid() ? absent : exams::withoutSitters(absent, subject_.unit);
}

rptDSTaoMau::rptDSTaoMau(const ListSubject& subject, const ListTemplate& list, bool inColumns)
    : records_(subject.students),
      remarks_(records_.missing(subject.students)),
      subject_(withRecords(records_, subject)),
      list_(list),
      inColumns_(inColumns),
      whom_(subject_.students, subject_.unit, subject_.owner) {
  title = firstLine(list_.Tieude);
  if (subject_.exam.contains(u'|')) {
    const QStringList parts = subject_.exam.split(u'|');
    exam_ = {parts.value(0), parts.value(1), parts.value(2), parts.value(3), parts.value(4)};
  }

  page.landscape = list_.LoaiGiay == "91";
  page.top = list_.CaoTren > 0 ? list_.CaoTren : 400;
  page.bottom = 400;
  chooseColumns();
  addHead();
  addHeadings();
  addCells();
  readRows();
  addFoot();
}

void rptDSTaoMau::chooseColumns() {
  // The model with free lines has no computed marks: they are dropped before the places are counted.
  int place = inColumns_ ? 0 : 2;
  double natural = 0;
  for (int i = 0; i < int(list_.columns.size()); ++i) {
    const ListTemplate::Column& column = list_.columns[i];
    const QString code = column.code.trimmed().toUpper();
    if (!inColumns_ && isComputed(code)) continue;
    const bool isMark = place >= ListTemplate::kFirstMark && place <= ListTemplate::kLastMark;
    ++place;
    if (!column.printed) continue;
    columns_.push_back({QString("c%1").arg(i), i == 0 ? "STT" : code, column.caption, int(natural),
                        std::max(1, column.width) * kPixel, isMark});
    natural += columns_.back().width;
  }
  if (columns_.empty()) throw Refusal("Mẫu danh sách chưa chọn cột nào để in.");
  const double stretch = page.printableWidth() / natural;
  for (Column& column : columns_) {
    const int right = int((column.left + column.width) * stretch);
    column.left = int(column.left * stretch);
    column.width = right - column.left;
  }
}

// --- Above the table -------------------------------------------------------------------------------------

void rptDSTaoMau::addHead() {
  Section& head = section(SectionKind::ReportHeader);
  const int width = page.printableWidth();
  Letterhead letterhead(settings_);
  letterhead.placeAndDate.clear();  // it stands above the signatures
  if (const QString faculty = whom_.faculty(); inColumns_ && list_.InTenKhoa && !faculty.isEmpty()) {
    letterhead.upper = gReport().names().DonVi;
    letterhead.lower = GetTieuThuc(faculty);
    letterhead.motto = false;
  }
  Lines lines(head, 0, width, addLetterhead(head, letterhead, width) + 250);
  const Control centred{.font = kLine, .align = Align::Centre};
  lines.addAll({.font = kTitle, .align = Align::Centre}, list_.Tieude);
  QString term = list_.HocKy;
  if (term.isEmpty() && inColumns_) term = whom_.term().toUpper();
  if (!term.isEmpty()) lines.addAll(centred, "[B]" + term);
  lines.top += 80;

  if (inColumns_) {
    addInfoBlock(head, lines.top, width, infoPairs());
    if (!subject_.exam.contains(u'|')) lines.addAll(centred, subject_.exam);
    lines.addAll(centred, list_.ThongtinTruoc);
  } else {
    addInfoLines(head, lines.top, width, infoLines());
  }
  head.height = lines.top + 100;
}

/// Majors name the subjects of their graduation exams each in its own way.
QString rptDSTaoMau::subjectName() const {
  const QString& subject = subject_.unit;
  if (whom_.shared(isApplicant)) return exams::subjectName({.kind = exams::Kind::Entrance}, subject);
  if (subject.size() >= kCourseUnitCode) return GetHocPhanInfo(subject).name;
  return whom_.shared([&](const QString& code) { return GetTenDiem(code.left(kMajorCode), subject); });
}

QList<InfoPair> rptDSTaoMau::infoPairs() const {
  const bool isUnit = subject_.unit.size() == kCourseUnitCode;
  return InPhieuCaNhan({.whom = whom_,
                        .unit = isUnit ? subject_.unit : QString(),
                        .subject = isUnit ? QString() : subjectName(),
                        .period = exam_.batch,
                        .room = exam_.room,
                        .date = joinFilled({exam_.start, exam_.date}, ", "),
                        .time = exam_.duration,
                        .levelAndMode = !list_.KhongInCapdaotao});
}

/// The same in free lines; the numbers are places on the line.
QString rptDSTaoMau::infoLines() const {
  const RegulationLabels labels = whom_.labels();
  const QString unitName = subjectName().isEmpty() ? QString(28, u'.') : subjectName();
  const QString major = orDots(whom_.major()), level = whom_.level().isEmpty() ? " ......." : whom_.level();
  QString text;
  if (list_.TotNghiep || whom_.shared(isApplicant)) {
    text = "Môn thi: ^@2000@[B]" + unitName;
    if (!exam_.batch.isEmpty()) text += "^@8000@Đợt thi: ^[B]" + exam_.batch;
    text += "|" + labels.major + ": ^@2000@[B]" + major + "^@8000@" + labels.level + ": ^[B]" + level;
  } else {
    const double credits = GetHocPhanInfo(subject_.unit).credits;
    text = (whom_.allLearnTrade() ? "MH/MĐ" : "Học phần") + QString(": ^@1800@[B]") + unitName + "^@5100@" +
           labels.credits + ": ^[B]" + (credits > 0 ? QString::number(credits) : " .......");
    if (!exam_.batch.isEmpty()) text += "^   Đợt thi: ^[B]" + exam_.batch;
    text += "|Lớp: ^@1800@[B]" + orDots(whom_.className()) + "^@5100@" + labels.major + ": ^[B]" + major;
    const bool standsAlone = major.size() > 30 || level.size() > 10;
    text += (standsAlone ? "|" + labels.level + ": ^@1800@[B]" : "^   " + labels.level + ": ^[B]") + level;
  }
  if (!subject_.exam.contains(u'|')) {
    if (!subject_.exam.isEmpty()) text += "|" + subject_.exam;
  } else {
    QStringList parts;
    if (!exam_.date.isEmpty()) parts << "Ngày thi: ^@1800@" + exam_.date;
    if (!exam_.duration.isEmpty()) parts << "* Thời gian thi: " + exam_.duration;
    if (!exam_.start.isEmpty()) parts << "* Bắt đầu thi lúc: " + exam_.start;
    if (!exam_.room.isEmpty()) parts << "* Phòng: " + exam_.room;
    if (!parts.isEmpty()) text += "|" + parts.join("      ");
  }
  if (!list_.ThongtinTruoc.isEmpty()) text += "|" + list_.ThongtinTruoc;
  return text;
}

// --- The table -------------------------------------------------------------------------------------------

void rptDSTaoMau::addHeadings() {
  Section& headings = section(SectionKind::GroupHeader, 1);
  headings.onEveryPage = true;
  const bool inWhite = GetSettingDbIni("Options", "inmau", "0", Scope::User) == "1";
  const Control pattern{.font = kBold,
                        .align = Align::Centre,
                        .valign = VAlign::Middle,
                        .back = inWhite ? QColor() : QColor(0xf0, 0xf0, 0xf0),
                        .borders = Borders::all()};
  const auto heading = [&](const QString& caption, int left, int width) {
    Control cell = pattern;
    cell.left = left;
    cell.width = width;
    cell.text = brokenLines(onLines(caption), cell.font, width - 2 * textMargin(cell));
    return cell;
  };
  int marksLeft = 0, marksWidth = 0;
  int height = std::max(list_.TieuDeCao * 20, kLeastHeading), band = 0;
  for (const Column& column : columns_) {
    height = std::max(height, neededHeight(heading(column.caption, column.left, column.width)) + 60);
    if (!column.isMark || list_.AnCotDiem) continue;
    if (band == 0) marksLeft = column.left;
    marksWidth += column.width;
    band = 320;
  }
  if (band > 0) height = std::max(height, 2 * band + 200);
  for (const Column& column : columns_) {
    Control cell = heading(column.caption, column.left, column.width);
    cell.top = column.isMark ? band : 0;
    cell.height = height - cell.top;
    headings.add(cell);
  }
  if (band > 0) {
    Control marks = heading(list_.txtDiem.isEmpty() ? "Điểm" : list_.txtDiem, marksLeft, marksWidth);
    marks.height = band;
    headings.add(marks);
  }
  headings.height = height;
}

void rptDSTaoMau::addCells() {
  Section& row = detail();
  row.height = std::max(list_.CaoDong, kLeastRow);
  for (const Column& column : columns_) {
    Control cell{.kind = Kind::Field,
                 .name = column.field,
                 .left = column.left,
                 .width = column.width,
                 .height = row.height,
                 .field = column.field,
                 .font = kBody,
                 .align = Align::Centre,
                 .valign = VAlign::Middle,
                 .borders = Borders::all(),
                 .canGrow = true,
                 .fullHeight = true};
    if (column.code.startsWith("GHICHU")) cell.font.size = 8;
    if (column.code == "HOTEN") {
      cell.align = Align::Left;
      if (settings_.intachhoten && column.width > 2 * kGivenName) {
        Control given = cell;
        given.name = given.field = "ten";
        given.left = cell.left + cell.width - kGivenName;
        given.width = kGivenName;
        given.borders.left = Line::None;
        cell.width -= kGivenName;
        cell.borders.right = Line::None;
        row.add(given);
      }
    }
    row.add(cell);
  }
}

void rptDSTaoMau::readRows() {
  const Fees fees;
  const bool withMarks = std::ranges::any_of(columns_, isComputed, &Column::code);
  const grades::MarkBook marks =
      withMarks ? grades::loadMarks(subject_.students, {.units = {subject_.unit}}) : grades::MarkBook();
  const auto apart = [&](const QString& name) {
    return SplitHoTen(name, section(SectionKind::Detail).find("ten") != nullptr);
  };

  QList<Record> rows;
  Remarks absent = absentees();
  Remarks owing;
  for (int place = 0; place < int(subject_.students.size()); ++place) {
    const QString code = subject_.students[place];
    const sql::Row student = *records_.find(code);
    const int planned = whom_.termOf(code), term = planned > 0 ? planned : GetHocKyLop(fees.otherTerm, code);
    const double owed = fees.mode == Fees::Ignored ? 0 : GetHocPhiConLai(code, term);
    if (fees.mode == Fees::Required && owed > 0) {
      owing.insert(code, kOwesTuition);
      absent.remove(code);
      continue;
    }
    Record row;
    for (const Column& column : columns_) {
      QVariant value;
      if (column.code == "STT") {
        value = rows.size() + 1;
      } else if (column.code == "HOTEN") {
        const HoTen name = apart(student.text("Hoten"));
        value = name.family;
        row["ten"] = name.given;
      } else if (isComputed(column.code)) {
        value = computedMark(marks.find(code), subject_.unit, column.code);
      } else if (column.code.startsWith("GHICHU") && absent.contains(code)) {
        value = "Không dự thi";
      } else if (column.code.startsWith("GHICHU") && fees.mode != Fees::Ignored) {
        // Who graduates has to settle all terms.
        value = fees.noteOn(list_.TotNghiep ? GetHocPhiConLai(code, 0) : owed);
      } else {
        value = valueOf(column, student, place);
      }
      row[column.field] = value;
    }
    rows << row;
  }
  remarks_ << notPrinted(owing) << stillPrinted(absent);
  if (rows.isEmpty() && !remarks_.isEmpty())
    throw Refusal("Danh sách không còn sinh viên nào.\n" + remarks_.join(u'\n'));
  for (int i = 0; i < list_.DongTrong; ++i) {
    Record blank;
    for (const Column& column : columns_)
      if (column.code == "STT") blank[column.field] = rows.size() + 1;
    rows << blank;
  }
  setRecords(rows);
}

/// What a column's code names; columns to be filled in by hand have codes of their own and stay empty.
QVariant rptDSTaoMau::valueOf(const Column& column, const sql::Row& student, int place) const {
  const QString& code = column.code;
  if (code == "GIOITINH") return student.flag("GioiTinh") ? "Nam" : "Nữ";
  if (code == "LOP") return GetLopHPInfo(student.text("mahs"));
  if (code == "SOHS") return sys::formatNumber(student.number("sohs"), "00000");
  if (code == "SBD") return subject_.candidateNumbers.value(place);
  if (code == "PHACH") return subject_.anonymisationCodes.value(place);
  if (code == "NOISINH") return GetTenDiaPhuong(student.text("NoiSinh"));
  return studentField(student, code).value_or(QString());
}

// --- Below the table -------------------------------------------------------------------------------------

void rptDSTaoMau::addFoot() {
  Section& foot = section(SectionKind::ReportFooter);
  const int width = page.printableWidth(), third = width / 3;
  Lines lines(foot, 0, width, 120);
  lines.addAll({.font = kLine}, list_.ThongtinSau);

  int top = lines.top;
  bool dated = false;
  for (const auto& row : list_.signatures) {
    if (std::ranges::all_of(row, [](const auto& one) { return one.title.isEmpty() && one.name.isEmpty(); }))
      continue;
    if (!std::exchange(dated, true) && !gReport().names().CuoiBC.isEmpty()) {
      Lines date(foot, width - third - 600, third + 600, top + 60);
      date.add({.font = {.size = 11, .italic = true}, .align = Align::Centre}, gReport().names().CuoiBC);
      top = date.top;
    }
    int lowest = top;
    for (int i = 0; i < int(row.size()); ++i) {
      const Control centred{.font = kBold, .align = Align::Centre};
      Lines block(foot, i * third, third, top + 40);
      block.addAll(centred, row[i].title);
      block.top = std::max(block.top, top + 300) + 1100;  // to sign in
      block.addAll(centred, row[i].name);
      lowest = std::max(lowest, block.top);
    }
    top = lowest + 60;
  }
  foot.height = top;

  addPageNumbers();
}
