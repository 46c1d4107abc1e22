// The papers of one exam room, or of one envelope of its scripts.

#include "reportlib/certificates/lists/examnotes.h"
#include "reportlib/certificates/lists/list.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/leftout.h"
#include "reportlib/core/students.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/takers.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"
#include "rules/exams/admission.h"
#include "rules/exams/candidates.h"
#include "rules/exams/printoptions.h"
#include "rules/exams/rounds.h"
#include "system/clock.h"

using exams::Among;
using exams::Candidate;
using Columns = QList<kit::Column>;
using Cells = QList<kit::Cell>;

namespace certificates {
namespace {

/// An exam that doesn't exist has the id 0 and no candidate.
exams::Exam examOf(int id) { return exams::findExam(id).value_or(exams::Exam{}); }

class ExamList : public List {
 public:
  ExamList(const exams::Exam& itsExam, const QString& itsSubject, exams::Paper paper)
      : List(itsExam.kind == exams::Kind::Graduation ? "TNOptions" : "Options"),
        exam(itsExam),
        subject(itsSubject.trimmed()),
        options(exams::loadPrintOptions(exam.kind == exams::Kind::Graduation, paper, termOf(exam))) {
    title = options.title;
    subtitle = paper == exams::Paper::List ? exam.note : options.tnhocky;
    setRowHeight(options.rowHeight);
    signers = {.counts = options.slbaithi,
               .upper = {options.coi1, options.coi2, options.QuanLyKyThi},
               .lower = {options.cham1, options.cham2, options.tnNguoiKy},
               .hinted = true};
    foot = [this](int width) { return signers.block(width); };
  }

  const exams::Exam exam;
  const QString subject;
  const exams::PrintOptions options;
  ListFoot signers;
  QList<Candidate> candidates;  ///< with a record that the user may see
  Everybody whom;               ///< they are

  void read(Among among) {
    among.beyondScope = true;
    take(exams::candidatesOf(exam.id, subject, among));
  }
  void take(const QList<Candidate>& all) {
    const QStringList asked = codesOf(all);
    records_.emplace(asked);
    remarks = records_->missing(asked);
    for (const Candidate& one : all)
      if (records_->find(one.student)) candidates << one;
    whom = Everybody(codesOf(candidates), {}, exam.owner());
    withClass_ = options.withClass || whom.level().isEmpty() || whom.mode().isEmpty();
  }
  /// For the lists of a room. Who was banned or has left since he got his seat keeps his line, so that
  /// numbers and counts stay. As long as the exam is to come, the line says that he doesn't sit.
  void markAbsent() {
    if (exam.date.isValid() ? exam.date < sys::today() : exam.held) return;
    absent_ = exams::Admission(exam.id, subject, codesOf(candidates), exam.column).leftOut();
    if (!exam.date.isValid() && exam.kind != exams::Kind::Entrance)
      absent_ = exams::withoutSitters(absent_, subject);
    remarks << linesOf(absent_);
  }
  QStringList notesOn(const Candidate& one) const {
    QStringList notes;
    if (withClass_) notes << GetThongTinLop(one.student).name;
    if (absent_.contains(one.student)) notes << "Không dự thi";
    return notes;
  }
  sql::Row recordOf(const Candidate& one) const { return *records_->find(one.student); }
  static QStringList codesOf(const QList<Candidate>& some) {
    QStringList codes;
    for (const Candidate& one : some) codes << one.student;
    return codes;
  }

  /// Of a graduation or entrance exam, whose subjects are no course units.
  bool hasSubjects() const {
    return exam.kind == exams::Kind::Graduation || exam.kind == exams::Kind::Entrance;
  }
  QString unitCaption() const { return whom.allLearnTrade() ? "Môn học/Module:" : "Học phần:"; }

  /// Majors name the subjects of their graduation exams each in its own way; for several the round's own name
  /// stands.
  QString subjectLine(const QString& caption, QString name = {}) const {
    if (exam.kind == exams::Kind::Graduation) {
      const QString theirs =
          whom.shared([this](const QString& code) { return GetTenDiem(code.left(kMajorCode), subject); });
      if (!theirs.isEmpty()) name = theirs;
    }
    if (name.isEmpty()) name = exams::subjectName(exam, subject);
    return caption + u' ' + (subject.isEmpty() ? dots(55) : name);
  }

  QString examLine(const QString& room, int envelope = 0) const {
    return "Ngày thi: " + orDots(exam.dateText(), 30) + "    *Thời gian thi: " + orDots(exam.duration, 19) +
           "    *Bắt đầu thi lúc: " + orDots(exam.time, 21) +
           (envelope > 0 ? "    * Số túi: " + QString::number(envelope)
                         : "    * Phòng thi: " + orDots(room, 7));
  }

  void useHalves() {
    page = {.left = 450, .top = 450, .right = 400, .bottom = 10};
    inHalves = true;
    table.secondLeft = 5580;
    table.size = 10;
  }

 private:
  std::optional<StudentRecords> records_;
  exams::Remarks absent_;
  bool withClass_ = false;  ///< in the notes: the user wants it, or the heading can't tell everybody's level
};

enum class RoomList : quint8 { Candidates, Signatures, Marks };

/// The columns for the number of sheets and the version of the questions, then the marks, and the signature,
/// which gets the room of those that are left out.
Columns sheetColumns(const exams::PrintOptions& options, int sheets, int questions, int signature,
                     const Columns& marks = {}) {
  Columns columns;
  if (options.withoutSheets && options.withoutQuestions)
    signature += sheets;
  else
    columns += {options.withoutSheets ? "Số đề" : "Số tờ", sheets};
  if (options.withoutSheets || options.withoutQuestions)
    signature += questions;
  else
    columns += {"Đề", questions};
  return columns + marks + Columns{{"Chữ ký", signature}};
}

Columns columnsOf(const ExamList& list, RoomList kind) {
  const QString notes = list.options.withClass ? "Lớp" : "Ghi chú";
  switch (kind) {
    case RoomList::Candidates:
      return Columns{{"STT", 450}, {"SBD", 990}} + list.nameColumns(2700) +
             Columns{{"Ngày sinh", 1200}, birthplaceColumn(2295)} +
             sheetColumns(list.options, 450, 450, 1170) + Columns{noteColumn(1305, notes)};
    case RoomList::Signatures:
      return Columns{{"STT", 450}, {"SBD", 1125}} + list.nameColumns(3645) +
             sheetColumns(list.options, 630, 720, 2025) + Columns{noteColumn(1980, notes)};
    case RoomList::Marks:
      break;
  }
  return Columns{{"STT", 450}, {"SBD", 990}} + list.nameColumns(2700) +
         Columns{{"Ngày sinh", 1200}, birthplaceColumn(1620)} +
         sheetColumns(list.options, 360, 360, 855, markColumns(540, 855)) + Columns{noteColumn(1080, notes)};
}

/// `Mon` is the subject's code, then blanks and its name.
template <RoomList kind>
Printout printRoom(int KhoaThi, QString phong, QString Mon) {
  const QString code = Mon.section(u' ', 0, 0, QString::SectionSkipEmpty);
  ExamList list(examOf(KhoaThi), code, exams::Paper::List);
  list.read({.room = phong});
  list.markAbsent();
  if (kind == RoomList::Signatures) list.page = {.left = 500, .top = 300, .right = 567, .bottom = 10};

  QString caption = "Môn thi:";
  if (kind == RoomList::Candidates && !list.hasSubjects()) caption = list.unitCaption();
  if (kind != RoomList::Candidates && list.exam.kind != exams::Kind::Entrance)
    caption = GetConfig("MonThi", caption);
  list.lines = {list.subjectLine(caption, Mon.trimmed().mid(code.size()).trimmed()), levelLine(list.whom),
                list.examLine(phong)};
  list.table.columns = columnsOf(list, kind);

  const bool ofUnit = code.size() == kCourseUnitCode;
  const ExamNotes states =
      kind != RoomList::Marks && ofUnit && list.options.withBans
          ? ExamNotes(ExamList::codesOf(list.candidates), code,
                      kind == RoomList::Signatures ? ExamNotes::Wording::Signing : ExamNotes::Wording::ByMode)
          : ExamNotes();
  for (const Candidate& one : list.candidates) {
    Cells cells = Cells{one.number} + list.nameCells(one.name);
    if (kind != RoomList::Signatures) cells += Cells{one.birthDate, one.birthplace};
    QStringList notes = list.notesOn(one);
    if (list.options.withGraduationNote && (kind != RoomList::Signatures || !ofUnit))
      notes << list.recordOf(one).text("ghichuTN").trimmed();
    notes.removeAll(QString());
    list.addRow(cells, states.addedTo(notes.join(u'\n'), one.student));
  }
  list.addBlankRows(list.options.blankRows);
  return list.print("Danh sách phòng thi");
}

Printout rptDSDanPhong(int maKhoa, QString mahp, QString phong) {
  ExamList list(examOf(maKhoa), mahp, exams::Paper::List);
  list.read({.room = phong});
  list.markAbsent();
  list.useHalves();
  list.lines = {list.subjectLine(list.hasSubjects() ? "Môn thi:" : "Học phần:"), levelLine(list.whom),
                list.examLine(phong)};
  const bool born = !list.options.withoutBirth;
  list.table.headingHeight = 360;
  list.table.columns = Columns{{"TT", 345}, {"SBD", 780}} + list.nameColumns(born ? 2340 : 3375) +
                       Columns(born, {"Ngày sinh", 1035}) +
                       Columns{noteColumn(900, list.options.withClass ? "Lớp" : "Ghi chú")};
  for (const Candidate& one : list.candidates)
    list.addRow(Cells{one.number} + list.nameCells(one.name) + Cells(born, one.birthDate),
                list.notesOn(one).join(u'\n'));
  return list.print("Danh sách dán phòng thi");
}

/// The two papers by anonymisation code: of an envelope, of a room, of all without either, or of the students
/// of `sMahs`, whose places in that list are then their codes.
class CodeList : public ExamList {
 public:
  CodeList(exams::Paper paper, int maKhoa, const QString& mahp, const QString& phong, int Tui,
           const QString& sMahs)
      : ExamList(examOf(maKhoa), mahp, paper) {
    useHalves();
    if (sMahs.trimmed().isEmpty()) {
      read({.room = Tui > 0 || phong.isEmpty() ? std::nullopt : std::optional(phong),
            .envelope = std::max(Tui, 0),
            .order = paper == exams::Paper::Marks ? Among::Order::Code : Among::Order::Number});
      return;
    }
    QStringList students = ::codesOf(sMahs);
    Remarks others = notTaking(mahp, students);
    others.insert(notMeantFor(Purpose::Results, students));
    const QStringList left = leaveOffPaper(students, others);
    QList<Candidate> listed;
    for (const QString& code : std::as_const(students))
      listed.append({.student = code, .code = int(listed.size()) + 1});
    take(listed);
    remarks << left;
    subtitle.clear();
  }

  QString classLine(const QString& levelLabel) const {
    if (hasSubjects()) return levelLine(whom, levelLabel);
    const RegulationLabels words = whom.labels();
    return "Lớp: " + orDots(whom.className(), 48) + "   *" + words.major + ": " + orDots(whom.major(), 48) +
           "   *" + words.level + ": " + orDots(whom.level(), 24);
  }
};

Printout rptDSPhach(int maKhoa, QString mahp, QString phong, int Tui, QString sMahs) {
  CodeList list(exams::Paper::Codes, maKhoa, mahp, phong, Tui, sMahs);
  list.lines = {list.subjectLine(list.hasSubjects() ? "Môn thi:" : list.whom.labels().unit + u':'),
                list.classLine(list.whom.labels().level), list.examLine(phong, Tui)};
  list.table.columns =
      Columns{{"TT", 405}, {"SBD", 1125}} + list.nameColumns(2565) + Columns{{"Phách", 675}, noteColumn(630)};
  for (const Candidate& one : list.candidates)
    list.addRow(Cells{one.number} + list.nameCells(list.recordOf(one).text("Hoten")) + Cells{one.codeText()});
  return list.print("Bảng đối chiếu phách");
}

/// The markers' sheet. Neither a cell nor the order of its rows may tell whose a script is.
Printout rptDSPhach_Diem(int maKhoa, QString mahp, QString phong, int Tui, QString sMahs) {
  CodeList list(exams::Paper::Marks, maKhoa, mahp, phong, Tui, sMahs);
  if (list.title.isEmpty()) list.title = "DANH SÁCH PHÁCH - ĐIỂM";
  list.lines = {list.subjectLine(list.hasSubjects() ? "Môn thi:" : list.unitCaption()),
                list.classLine("Cấp đào tạo"), list.examLine(phong, Tui)};
  list.table.size = 11;
  list.table.columns = Columns{{"Phách", 675}} + markColumns(810, 945) + markColumns(765, 990, "Điểm sửa") +
                       Columns{noteColumn(1215)};
  for (const Candidate& one : list.candidates) list.rows.append({{one.codeText()}});
  list.signers.checker = list.options.ktra;
  if (list.options.tnNguoiKy.isEmpty())
    list.signers.lower.last() =
        exams::loadPrintOptions(list.exam.kind == exams::Kind::Graduation, exams::Paper::List).tnNguoiKy;
  return list.print({});
}

const bool built = gReport().InDSThiTN.isMadeBy(printRoom<RoomList::Candidates>) &&
                   gReport().InDSThiTN_kyten.isMadeBy(printRoom<RoomList::Signatures>) &&
                   gReport().InDSThiTN_diem.isMadeBy(printRoom<RoomList::Marks>) &&
                   gReport().InDanPhong.isMadeBy(rptDSDanPhong) && gReport().InPhach.isMadeBy(rptDSPhach) &&
                   gReport().InPhachDiem.isMadeBy(rptDSPhach_Diem);

}  // namespace
}  // namespace certificates
