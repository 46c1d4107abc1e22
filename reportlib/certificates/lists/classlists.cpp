// Chosen students, mostly those of a class, for an exam or a roll call.

#include "reportlib/certificates/certificate.h"
#include "reportlib/certificates/lists/examnotes.h"
#include "reportlib/certificates/lists/list.h"
#include "reportlib/core/chosenterm.h"
#include "reportlib/core/leftout.h"
#include "reportlib/core/lines.h"
#include "reportlib/core/students.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/takers.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"
#include "rules/common/texts/everybody.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "rules/plans/planrows.h"
#include "system/clock.h"
#include "system/numberformat.h"

using kit::printOption;
using report::Align;
using Columns = QList<kit::Column>;
using Cells = QList<kit::Cell>;

namespace certificates {
namespace {

const QString kExamLine = QStringLiteral(
    "Ngày thi:..............................* Thời gian thi:.............phút * Từ ................ đến "
    "................ * Phòng thi:...............");

/// The students of a comma list who have a record that the user may see.
struct Students {
  explicit Students(const QString& VstrCode) : asked(codesOf(VstrCode)), records(asked) {
    for (const QString& code : asked)
      if (const auto record = records.find(code)) codes << record->text("mahs").trimmed();
    remarks = records.missing(asked);
  }

  /// Takes out who doesn't take the course unit, who had left the school before his class's day, and the
  /// record that somebody left behind in another major. Graduates stay.
  void leaveOut(const QString& unit, const std::function<QDate(const QString& student)>& before) {
    Remarks gone = notTaking(unit, codes), later;
    for (const auto& [code, why] : notMeantFor(Purpose::Results, codes).asKeyValueRange()) {
      const sql::Row student = *records.find(code);
      const QDate archived = student.date("ngayluu"), left = archived.isValid() ? archived : sys::today();
      if (left < before(code) || student.text("lydoluu").trimmed() == kOtherMajor)
        gone.insert(code, why);
      else if (!gone.contains(code))
        later.insert(code, why);
    }
    remarks << leaveOffPaper(codes, gone) << stillPrinted(later);
  }

  QList<sql::Row> rows() const {
    QList<sql::Row> rows;
    for (const QString& code : codes) rows << *records.find(code);
    return rows;
  }

  const QStringList asked;
  const StudentRecords records;
  QStringList codes;
  QStringList remarks;  ///< on who isn't on the list, and on who has left since
};

/// Who leaves from this day on was there at the exams of a class's term. Those of a list without a term are
/// still to come.
QDate dayAfterExams(int term, const QString& classCode) {
  return term == 0 ? sys::today().addDays(1) : dayAfterTerm(term, classCode);
}

/// In words where the stored pattern is a known one.
QString schoolDays(const Everybody& whom) {
  const QString days = whom.shared([](const QString& code) { return GetThongTinLop(code).schedule; });
  const QString named = plans::GetLichHocText(days);
  return named.isEmpty() ? days : named;
}

/// A short course has neither terms nor a level.
bool isShortCourse(const QString& code) { return levelOf(code) == Level::Continuing && learnsTrade(code); }

/// What the four exam lists of a class share.
class ClassList : public List {
 public:
  ClassList(const QString& VstrCode, bool TotNghiep, const QString& MonThi, const QString& heightKey)
      : students(VstrCode),
        whom(students.codes, MonThi.trimmed()),
        unit_(MonThi.trimmed()),
        graduation_(TotNghiep),
        chosenTerm_(chosenYearAndTerm()) {
    dated = true;
    const qsizetype asked = students.codes.size();
    students.leaveOut(unit_, [this](const QString& code) { return dayAfterExams(termOf(code), code); });
    if (students.codes.size() < asked) whom = Everybody(students.codes, unit_);
    remarks = students.remarks;
    setRowHeight(kit::printLength(heightKey, 250));
  }

  Students students;
  Everybody whom;

  bool hasUnit() const { return !unit_.isEmpty(); }

  /// The user's choice where the caller gives none: an item of the dictionary, or a text.
  void setTitle(const QString& TieuDe) {
    const QString chosen = printOption("InTieuDe", {});
    title = !TieuDe.isEmpty() ? TieuDe : findCategory(chosen) ? GetTieuThuc(chosen) : chosen;
  }

  QString unitLine(const QString& caption, double credits) const {
    if (!hasUnit()) return caption + dots(70);
    const QString line = caption + u' ' + GetHocPhanInfo(unit_).name;
    return credits > 0 ? line + " - SỐ ĐVHT: " + sys::formatNumber(credits, {}) : line;
  }
  QString unitLine() const {
    return unitLine(GetConfig("MonThi", "Học phần:"), GetHocPhanInfo(unit_).credits);
  }

  QString majorLine(const QString& tradeCaption) const {
    const QString major = whom.major();
    if (whom.allLearnTrade()) return major.isEmpty() ? major : tradeCaption + major;
    const auto level = [](const QString& code) { return GetTenTieuThucTrongSo("CD", int(levelOf(code))); };
    QStringList parts;
    for (const auto& [caption, name] :
         {std::pair("Ngành: ", major), {"Cấp đào tạo: ", whom.shared(level)}, {"Hệ: ", whom.mode()}})
      if (!name.isEmpty()) parts << caption + name;
    return parts.join(" - ");
  }

  /// `shortCourse` is what such a class is called.
  void setLines(const QString& shortCourse, const QString& major, const QString& unit) {
    const bool isShort = whom.shared(isShortCourse);
    QString line = "Lớp: " + orDots(isShort ? shortCourse : whom.className(), 48);
    if (const QString days = schoolDays(whom); isShort && !days.isEmpty()) line += " - " + days;
    if (!isShort)
      line += whom.shared([this](const QString& code) {
        const int term = termOf(code);
        return term == 0
                   ? QString()
                   : QString(";   Học kỳ %1 -  Năm học %2").arg(term).arg(GetNamHocFromMaLop(code, term));
      });
    lines = {graduation_ ? "KHÓA THI NGÀY:" + dots(56) : line};
    if (!isShort && !major.isEmpty()) lines << major;
    if (!isShort) lines << unit;
    lines << kExamLine;
  }

  struct Notes {
    ExamNotes::Wording wording;
    bool fees = true;
    QString separator = "\n";
  };
  /// `cellsOf` gives those between the running number and the columns for handwriting.
  void addStudents(const Notes& notes, const std::function<Cells(const sql::Row&)>& cellsOf) {
    const bool withFees = notes.fees && GetConfig("KTHP") == "1";
    const bool onlyPaid = withFees && printOption("GhiChuHP") != "1";
    const bool withClass = printOption("ghichuten") == "1" || whom.className().isEmpty();
    const ExamNotes states = hasUnit() && printOption("ghichucam") == "1"
                                 ? ExamNotes(students.codes, unit_, notes.wording)
                                 : ExamNotes();
    Remarks owing;
    for (const sql::Row& student : students.rows()) {
      const QString code = student.text("mahs").trimmed();
      const double owed = withFees ? GetHocPhiConLai(code, termOf(code)) : 0;
      if (onlyPaid && owed > 0) {
        owing.insert(code, kOwesTuition);
        continue;
      }
      QString note = withFees ? sys::formatNumber(owed, {}) : QString();
      if (withClass) note += (note.isEmpty() ? QString() : "-") + GetThongTinLop(code).name;
      addRow(cellsOf(student), states.addedTo(note, code, notes.separator));
    }
    remarks << notPrinted(owing);
    addBlankRows(printOption("SoDong").toInt());
  }

  Cells nameAndBirth(const sql::Row& student) const {
    return nameCells(student.text("Hoten")) +
           Cells{student.text("ngaySinh"), GetTenDiaPhuong(student.text("NoiSinh").trimmed())};
  }

  void addInvigilators(bool checked) {
    const StoredSettings stored({"slbaithi", "coi1", "coi2", "NguoiKyThi", "cham1", "cham2", "NguoiKyThi1"});
    foot =
        std::bind_front(&ListFoot::block,
                        ListFoot{stored.value("slbaithi", {}, Scope::User),
                                 {stored.value("coi1"), stored.value("coi2"), stored.value("NguoiKyThi")},
                                 {stored.value("cham1"), stored.value("cham2"), stored.value("NguoiKyThi1")},
                                 checked ? "Người kiểm tra" : ""});
  }

 private:
  /// Counted from his first: in which his plan has the unit, or the chosen one; 0 when neither is known.
  int termOf(const QString& student) const {
    const int planned = whom.termOf(student);
    return planned > 0 ? planned : GetHocKyLop(chosenTerm_, student);
  }

  const QString unit_;
  const bool graduation_;
  const QString chosenTerm_;
};

const Columns kSheetsAndQuestions{{"Số tờ", 360}, {"Đề", 360}};

Printout rptDanhsach(const QString& VstrCode, bool TotNghiep, const QString& MonThi, const QString& TieuDe,
                     bool numbers) {
  ClassList list(VstrCode, TotNghiep, MonThi, numbers ? "dsthi2" : "dsthi");
  list.setTitle(TieuDe);
  list.setLines(list.whom.className(), list.majorLine("Nghề: "), list.unitLine());
  if (numbers) {
    list.table.left = 45;
    list.table.columns =
        Columns{{"STT", 450},
                {LookupValue("TenGoi", "udeSysFields", "Tab = ? and TenField = ?", {"udehososv", "masv"}),
                 1400,
                 Align::Centre,
                 {},
                 10}} +
        list.nameColumns(2835) + Columns{{"Ngày sinh", 1170}} + kSheetsAndQuestions + markColumns(540, 1215) +
        Columns{{"Chữ ký", 1165}, noteColumn(1755)};
    list.addStudents(
        {.wording = ExamNotes::Wording::ByMode, .separator = "; "}, [&](const sql::Row& student) {
          return Cells{isApplicant(student.text("mahs")) ? student.text("sohs") : GetMaSVFromRs(student)} +
                 list.nameCells(student.text("Hoten")) + Cells{student.text("ngaySinh")};
        });
  } else {
    list.table.columns = Columns{{"STT", 450}} + list.nameColumns(2700) +
                         Columns{{"Ngày sinh", 1200}, birthplaceColumn(2040)} + kSheetsAndQuestions +
                         markColumns(630, 1080) + Columns{{"Chữ ký", 1110}, noteColumn(1080)};
    list.addStudents({ExamNotes::Wording::ByMode},
                     [&](const sql::Row& student) { return list.nameAndBirth(student); });
  }
  list.addInvigilators(TotNghiep);
  return list.print("Danh sách thi");
}

Printout rptDSThiTH(QString VstrCode, bool TotNghiep, QString MonThi, QString TieuDe) {
  ClassList list(VstrCode, TotNghiep, MonThi, "dsthiTH");
  list.setTitle(TieuDe);
  const QString typed = list.hasUnit() ? QString() : GetConfig("tenhocphanIndanhsach" + gMaHs);
  list.setLines(list.whom.className(), levelLine(list.whom), typed.isEmpty() ? list.unitLine() : typed);
  Columns& columns = list.table.columns;
  columns = Columns{{"STT", 450}} + list.nameColumns(2700) +
            Columns{{"Ngày sinh", 1200}, birthplaceColumn(2040), {"Số tờ", 360}};
  const QStringList parts = GetConfig("cotmauthuchanh", "TH|LT|TC").split(u'|');
  for (int part = 0; part < 3; ++part) columns.append({parts.value(part), 660, Align::Centre, "Điểm"});
  columns += Columns{{"Chữ ký", 1200}, noteColumn(1080)};
  list.addStudents({ExamNotes::Wording::Plain},
                   [&](const sql::Row& student) { return list.nameAndBirth(student); });
  list.addInvigilators(false);
  return list.print("Danh sách thi thực hành");
}

/// The teacher writes in what each part of the work is worth.
kit::Block markingScheme(int width) {
  kit::Block block;
  Lines(block, 0, 1400, 150).add({.font = {.bold = true}}, "Điểm chuẩn:");
  Lines parts(block, 1400, 3600, 150);
  for (int part = 0; part < 5; ++part) parts.add({}, QString("_ ").repeated(14) + ": _ _ _ _", 40);
  Lines(block, 6120, width - 6120, 150).add({.font = {.bold = true}, .align = Align::Centre}, "Giảng viên");
  return block;
}

Printout rptThucHanh(QString VstrCode, QString TieuDe, QString, bool TotNghiep, QString MonThi,
                     QString heso) {
  ClassList list(VstrCode, TotNghiep, MonThi, "diemth");
  list.title = TieuDe;
  list.setLines(list.whom.major(), list.majorLine("Ngành: "),
                list.unitLine(list.whom.allLearnTrade() ? "Môn học/Module:" : "Học phần:",
                              sys::parseNumber(heso).value_or(0)));
  list.table.columns = Columns{{"STT", 450}, {"Họ và tên", 2745, Align::Left}} + Columns(4, {{}, 1260}) +
                       markColumns(765, 900) + Columns{noteColumn(1125)};
  list.addStudents({.wording = ExamNotes::Wording::Plain, .fees = false},
                   [](const sql::Row& student) { return Cells{student.text("Hoten")}; });
  list.foot = markingScheme;
  return list.print("Bảng điểm thi thực hành");
}

/// Who teaches, and when.
struct Teaching {
  QString teacher;
  QDate begins, ends;

  bool operator==(const Teaching&) const = default;
};

/// By class: as the latest plan has the unit.
QHash<QString, Teaching> plannedTeaching(const QStringList& students, const QString& unit) {
  QStringList classes;
  for (const QString& student : students) classes << student.left(kClassCode);
  classes.removeDuplicates();
  QHash<QString, Teaching> planned;
  if (unit.isEmpty() || classes.isEmpty()) return planned;
  for (const plans::PlanRow& row :
       plans::planRows(Condition{"w.mahp = ?", {unit}} && oneOf("w.Malop", classes)))
    planned[row.classCode.trimmed()] = {row.teacher, row.begins, row.ends};
  return planned;
}

QString teachingLine(const Teaching& teaching, const QString& days) {
  QStringList parts{"Giảng viên: " + orDots(GetHoTenGV(teaching.teacher), 38),
                    "Ngày bắt đầu: " + orDots(dateText(teaching.begins), 23),
                    "Ngày kết thúc: " + orDots(dateText(teaching.ends), 23)};
  if (!days.isEmpty()) parts << "Lịch học: " + days;
  return parts.join(" - ");
}

Printout rpt_DiemDanh(QString VstrCode, QString, QString, bool, int SoDongTrong, int DongCao, QString MonThi,
                      QString, QString tenMonThi) {
  constexpr int kWeeks = 12, kLessons = 3;
  Students students(VstrCode);
  const QHash<QString, Teaching> planned = plannedTeaching(students.codes, MonThi);
  const QDate termBegins = plans::planAt(sys::today()).begins;
  students.leaveOut(MonThi, [&](const QString& student) {
    const QDate begins = planned.value(student.left(kClassCode)).begins;
    return begins.isValid() ? begins : termBegins;
  });
  const Everybody whom(students.codes);
  // Short courses are a single unit, and without a unit the roll is the class's.
  const auto teachingOf = [&](const QString& code) {
    if (!MonThi.isEmpty() && !isShortCourse(code)) return planned.value(code);
    const SchoolClass group = GetThongTinLop(code);
    return Teaching{group.teacher.trimmed(), group.begins, group.ends};
  };
  List list;
  list.title = "BẢNG ĐIỂM DANH";
  if (!MonThi.isEmpty()) list.lines << tenMonThi.trimmed() + u' ' + GetHocPhanInfo(MonThi).name;
  list.lines << "Lớp: " + orDots(whom.className(), 38) + " - " + orDots(whom.major(), 38) + " - " +
                    orDots(whom.shared(GetKhoaLop), 10)
             << teachingLine(whom.shared(teachingOf), schoolDays(whom));
  list.table.columns = Columns{{"STT", 450}} + list.nameColumns(2610, "Tuần");
  // The weeks' headings are written by hand; their blanks only tell one week from the next.
  for (int week = 1; week <= kWeeks; ++week)
    list.table.columns += Columns(kLessons, {{}, 225, Align::Centre, QString(week, u' ')});
  list.setRowHeight(DongCao);
  for (const sql::Row& student : students.rows()) list.addRow(list.nameCells(student.text("Hoten")));
  list.addBlankRows(SoDongTrong);
  list.remarks = students.remarks;
  return list.print({});
}

const bool built = gReport().GetDanhSach.isMadeBy([](QString VstrCode, bool TotNghiep, QString MonThi,
                                                     bool Defa, int mau, QString TieuDe) {
  return rptDanhsach(VstrCode, TotNghiep, MonThi, TieuDe, Defa ? printOption("defdsthi") != "1" : mau != 1);
}) && gReport().GetDanhSachTH.isMadeBy(rptDSThiTH) &&
                   gReport().GetThucHanh.isMadeBy(rptThucHanh) && gReport().InDiemDanh.isMadeBy(rpt_DiemDanh);

}  // namespace
}  // namespace certificates
