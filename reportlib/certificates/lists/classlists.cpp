// The chosen students of a class, for an exam or a roll call. The first of them stands for the class.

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
#include "rules/common/persons/closedrecords.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/codelist.h"
#include "rules/grades/entry/markentry.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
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

  /// Takes out who had left the school before a day, and the record that somebody left behind in another
  /// major. Graduates stay.
  void leaveOutWhoLeft(QDate before) {
    Remarks gone = notMeantFor(Purpose::Results, codes), later;
    for (const QString& code : gone.keys()) {
      const sql::Row student = *records.find(code);
      const QDate archived = student.date("ngayluu"), left = archived.isValid() ? archived : sys::today();
      if (left >= before && student.text("lydoluu").trimmed() != kOtherMajor)
        later.insert(code, gone.take(code));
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
  if (term == 0) return sys::today().addDays(1);
  const SchoolTerm held = GetNamHocTuHocKy(term, classCode);
  return {held.year.toInt() + 1, held.term == 1 ? 2 : kFirstMonthOfPapers, 1};
}

/// In words where the stored pattern is a known one.
QString schoolDays(const SchoolClass& group) {
  const QString named = plans::GetLichHocText(group.schedule);
  return named.isEmpty() ? group.schedule : named;
}

/// What the four exam lists of a class share.
class ClassList : public List {
 public:
  ClassList(const QString& VstrCode, bool TotNghiep, const QString& MonThi, const QString& heightKey)
      : students(VstrCode),
        first(students.codes.value(0)),
        unit_(MonThi.trimmed()),
        graduation_(TotNghiep),
        term_(unit_.size() == kCourseUnitCode ? grades::GetHocKyHocPhan(unit_, first)
                                              : GetHocKyLop(chosenYearAndTerm(), first)) {
    dated = true;
    students.leaveOutWhoLeft(dayAfterExams(term_, first));
    remarks = students.remarks;
    setRowHeight(kit::printLength(heightKey, 250));
  }

  Students students;
  const QString first;  ///< of them

  bool hasUnit() const { return !unit_.isEmpty(); }
  /// Of a short course, which has neither terms nor a level.
  bool isShortCourse() const { return levelOf(first) == Level::Continuing && learnsTrade(first); }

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
    const QString major = GetTenNganh(first);
    if (learnsTrade(first)) return major.isEmpty() ? major : tradeCaption + major;
    QStringList parts;
    for (const auto& [caption, name] : {std::pair("Ngành: ", major),
                                        {"Cấp đào tạo: ", GetTenTieuThucTrongSo("CD", int(levelOf(first)))},
                                        {"Hệ: ", GetTenTieuThucTrongSo("HT", int(studyModeOf(first)))}})
      if (!name.isEmpty()) parts << caption + name;
    return parts.join(" - ");
  }

  /// `shortCourse` is what such a class is called.
  void setLines(const QString& shortCourse, const QString& major, const QString& unit) {
    const SchoolClass group = GetThongTinLop(first);
    QString line = "Lớp: " + (isShortCourse() ? shortCourse : group.name);
    if (const QString days = schoolDays(group); isShortCourse() && !days.isEmpty()) line += " - " + days;
    if (!isShortCourse() && term_ > 0)
      line += QString(";   Học kỳ %1 -  Năm học %2").arg(term_).arg(GetNamHocFromMaLop(first, term_));
    lines = {graduation_ ? "KHÓA THI NGÀY:" + dots(56) : line};
    if (!isShortCourse()) lines << major << unit;
    lines << kExamLine;
  }

  struct Notes {
    ExamNotes::Wording wording;
    bool fees = true;
    QString separator = "\n";
  };
  /// `cellsOf` gives those between the running number and the columns for handwriting.
  void addStudents(const Notes& notes, const std::function<Cells(const sql::Row&)>& cellsOf) {
    const bool withFees = notes.fees && printOption("KTHP") == "1";
    const bool onlyPaid = withFees && printOption("GhiChuHP") != "1";
    const bool withClass = printOption("ghichuten") == "1";
    const ExamNotes states = hasUnit() && printOption("ghichucam") == "1"
                                 ? ExamNotes(students.codes, unit_, notes.wording)
                                 : ExamNotes();
    Remarks owing;
    for (const sql::Row& student : students.rows()) {
      const QString code = student.text("mahs").trimmed();
      const double owed = withFees ? GetHocPhiConLai(code, feeTerm(code)) : 0;
      if (onlyPaid && owed > 0) {
        owing.insert(code, kOwesTuition);
        continue;
      }
      QString note = withFees ? sys::formatNumber(owed, {}) : QString();
      if (withClass) note += u'-' + GetThongTinLop(code).name;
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
                        ListFoot{stored.value("slbaithi"),
                                 {stored.value("coi1"), stored.value("coi2"), stored.value("NguoiKyThi")},
                                 {stored.value("cham1"), stored.value("cham2"), stored.value("NguoiKyThi1")},
                                 checked ? "Người kiểm tra" : ""});
  }

 private:
  /// A student of another cohort counts the same half year as another term.
  int feeTerm(const QString& student) const {
    if (term_ == 0) return 0;
    const SchoolTerm when = GetNamHocTuHocKy(term_, first);
    return GetHocKyLop(when.year + QString::number(when.term), student);
  }

  const QString unit_;
  const bool graduation_;
  const int term_;  ///< counted from the class's first; 0 when it is not known
};

const Columns kSheetsAndQuestions{{"Số tờ", 360}, {"Đề", 360}};

Printout rptDanhsach(const QString& VstrCode, bool TotNghiep, const QString& MonThi, const QString& TieuDe,
                     bool numbers) {
  ClassList list(VstrCode, TotNghiep, MonThi, numbers ? "dsthi2" : "dsthi");
  list.setTitle(TieuDe);
  list.setLines(GetThongTinLop(list.first).name, list.majorLine("Nghề: "), list.unitLine());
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
  list.setLines(GetThongTinLop(list.first).name, levelLine(list.first),
                typed.isEmpty() ? list.unitLine() : typed);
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
  list.setLines(GetTenNganh(list.first), list.majorLine("Ngành: "),
                list.unitLine(learnsTrade(list.first) ? "Môn học/Module:" : "Học phần:",
                              sys::parseNumber(heso).value_or(0)));
  list.table.columns = Columns{{"STT", 450}, {"Họ và tên", 2745, Align::Left}} + Columns(4, {{}, 1260}) +
                       markColumns(765, 900) + Columns{noteColumn(1125)};
  list.addStudents({.wording = ExamNotes::Wording::Plain, .fees = false},
                   [](const sql::Row& student) { return Cells{student.text("Hoten")}; });
  list.foot = markingScheme;
  return list.print("Bảng điểm thi thực hành");
}

QString teachingLine(const SchoolClass& group) {
  QStringList parts;
  if (!group.teacher.trimmed().isEmpty()) parts << "Giảng viên: " + GetHoTenGV(group.teacher);
  if (group.begins.isValid()) parts << "Ngày bắt đầu: " + dateText(group.begins);
  if (group.ends.isValid()) parts << "Ngày kết thúc: " + dateText(group.ends);
  if (const QString days = schoolDays(group); !days.isEmpty()) parts << "Lịch học: " + days;
  if (!parts.isEmpty()) return parts.join(" - ");
  return "Giảng viên: " + dots(38) + "- Ngày bắt đầu: " + dots(23) + " - Ngày kết thúc: " + dots(23);
}

/// The first day that a roll covers: the unit's, or that of the running term.
QDate firstDay(const QString& classCode, const QString& unit) {
  const QDate planned =
      db().value("select min(NgayBD) from udeTKB where Malop = ? and mahp = ? and Tuan is null",
                 {classCode, unit})
          .date();
  return planned.isValid() ? planned : plans::planAt(sys::today()).begins;
}

Printout rpt_DiemDanh(QString VstrCode, QString, QString, bool, int SoDongTrong, int DongCao, QString MonThi,
                      QString, QString tenMonThi) {
  constexpr int kWeeks = 12, kLessons = 3;
  Students students(VstrCode);
  const SchoolClass group = GetThongTinLop(students.codes.value(0));
  List list;
  list.title = "BẢNG ĐIỂM DANH";
  if (!MonThi.isEmpty()) list.lines << tenMonThi.trimmed() + u' ' + GetHocPhanInfo(MonThi).name;
  if (!group.code.isEmpty())
    list.lines << "Lớp: " + group.name + " - " + GetTenNganh(group.code) + " - " + group.cohort;
  list.lines << teachingLine(group);
  list.table.columns = Columns{{"STT", 450}} + list.nameColumns(2610, "Tuần");
  // The weeks' headings are written by hand; their blanks only tell one week from the next.
  for (int week = 1; week <= kWeeks; ++week)
    list.table.columns += Columns(kLessons, {{}, 225, Align::Centre, QString(week, u' ')});
  list.setRowHeight(DongCao);
  students.leaveOutWhoLeft(firstDay(group.code, MonThi));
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
