// Which report of the library each item of the catalogue stands for, and what it is given.

#include "windows/printcentre/printswitch.h"

#include "reportlib/core/clsreport.h"
#include "reportlib/core/leftout.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/takers.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/printcentre/itemoptions.h"
#include "system/numberformat.h"
#include "widgets/dialogs.h"
#include "widgets/progress.h"
#include "windows/base/commands.h"
#include "windows/printing/questions.h"
#include "windows/printing/showreport.h"

namespace printcentre {
namespace {

using namespace offered;

constexpr char kChooseUnit[] = "Cần chọn học phần", kChooseUnitForMarks[] = "Cần chọn học phần để in điểm";

/// The arguments of the reports.
class Print : public Job {
 public:
  Print(const Job& job, int length)
      : Job(job), cls(job.target.classCode()), students(job.target.students()), length(length) {}

  const QString cls;  ///< the class, or the first student's
  QStringList students;
  const int length;
  const Condition filter = BuildHoSoFilter();

  QString codes() const {
    if (students.isEmpty()) throw Refusal("Không có sinh viên nào để in.");
    return students.join(',');
  }
  bool isTicked(const char* name) const { return option(name) == "1"; }
  int number(const char* name) const { return option(name).toInt(); }

  QString term() const { return option(kTerm); }
  QString firstYear() const { return "20" + option(kSchoolYear); }
  QString schoolYear() const { return QString("%1-%2").arg(firstYear()).arg(firstYear().toInt() + 1); }
  /// The chosen term of the chosen school year, as a class or a student counts it; 0 before his first.
  int countedTerm(const QString& code) const { return GetHocKyLop(firstYear() + term(), code); }
  int termOf(const QString& code) const {
    const int counted = countedTerm(code);
    if (counted == 0) throw MissingChoice("Kiểm tra lại học kỳ cần in.", kSchoolYear, true);
    return counted;
  }

  QString period() const { return option(kPeriod); }
  void requirePeriod(const char* orElse = "Chọn Học kỳ hoặc Năm học") const {
    if (period().isEmpty()) throw MissingChoice(orElse, kPeriod);
  }

  QString chosenUnit(const char* orElse, bool isHint = false) const {
    if (unit.isEmpty()) throw MissingChoice(orElse, kUnitBox, isHint);
    return unit;
  }
  QString handbookUnit() const { return chosenUnit("Chọn môn để in và học kỳ để in", true); }
  QString credits() const { return QString::number(GetHocPhanInfo(unit).credits); }

  /// A list may hold students of several cohorts and levels. Those for whom `kindOf` says the same are
  /// printed together, in the list's order, so that what their form needs is read once. Where there is
  /// nothing to print for some, the others get theirs.
  Printout byKind(const std::function<int(const QString& student)>& kindOf,
                  const std::function<Printout(const QString& codes, int kind)>& print) const {
    QList<int> kinds;
    QHash<int, QStringList> members;
    for (const QString& student : codes().split(',')) {
      const int kind = kindOf(student);
      if (!kinds.contains(kind)) kinds += kind;
      members[kind] += student;
    }
    ui::Progress progress(kinds.size());
    Printout whole;
    for (const int kind : kinds) {
      try {
        const Printout run = print(members[kind].join(','), kind);
        if (whole.document.pageCount() == 0)
          whole.document = run.document;
        else
          whole.document.append(run.document);
        whole.remarks += run.remarks;
      } catch (const Refusal& nothing) {
        if (kinds.size() == 1) throw;
        whole.remarks += QString(nothing.what());
      }
      progress.step();
    }
    if (whole.document.pageCount() == 0) throw Refusal(whole.remarks.join('\n'));
    return whole;
  }
  /// Everybody gets the chosen time as he counts it. Who didn't study then is left out and named, like
  /// those of several for whom the paper isn't meant.
  Printout byPeriod(const std::function<Printout(const Print& those, const QString& period)>& print,
                    Remarks notMeant = {}) const {
    if (period().isEmpty()) return print(*this, {});
    for (const QString& student : students)
      if (!notMeant.contains(student) && recounted(period(), cls, student).isEmpty())
        notMeant.insert(student, "khi đó chưa vào học hoặc đã hết khóa");
    return without(notMeant, [&](const Print& meant) {
      return meant.byKind(cohortYear, [&](const QString& codes, int) {
        Print those(*this);
        those.students = codes.split(',');
        return print(those, recounted(period(), cls, codes));
      });
    });
  }
  /// For the others; those are named.
  Printout without(const Remarks& notMeant, const std::function<Printout(const Print& meant)>& print) const {
    Print meant(*this);
    const QStringList leftOut = leaveOffPaper(meant.students, notMeant);
    if (meant.students.isEmpty() && !leftOut.isEmpty()) throw Refusal(leftOut.join('\n'));
    Printout printout = print(meant);
    printout.remarks += leftOut;
    return printout;
  }
};

using P = const Print&;
using Transcript = Member<Printout(QString, QString, bool)>;
using ConductSheet = Member<Printout(QString, int, bool)>;

clsReport& library = gReport();

/// Neither in a trade nor upgrading.
bool hasPlainMode(const QString& code) { return studyModeOf(code) <= StudyMode::BesideWork; }
bool isPlainHigher(const QString& code) { return isHigherEducation(code) && hasPlainMode(code); }
int termIn(const QString& period) { return period.section(' ', 1).toInt(); }

/// A model is for the students of some regulations only.
void require(P p, bool (*fits)(const QString& student), const char* orElse) {
  if (!std::ranges::all_of(p.students, fits)) throw Refusal(orElse);
}

Printout transcript(P p, const Transcript& model) {
  return p.byPeriod([&](P those, const QString& period) {
    return model(those.codes(), period, !p.isTicked(kWithoutConduct));
  });
}

Printout transcript(P p, bool (*takesFirst)(const QString&), const Transcript& first,
                    const Transcript& other) {
  return p.byPeriod([&](P those, const QString& period) {
    return those.byKind(takesFirst, [&](const QString& codes, bool isFirst) {
      return (isFirst ? first : other)(codes, period, !p.isTicked(kWithoutConduct));
    });
  });
}

void requireIntermediate(P p) {
  require(
      p, [](const QString& code) { return levelOf(code) == Level::Intermediate; },
      "Chỉ dành cho hệ trung cấp");
}

Printout model3(P p) {
  require(
      p, [](const QString& code) { return studyModeOf(code) == StudyMode::FullTime; },
      "Mẫu chỉ dành cho hệ chính quy: ĐH , CĐ, TCCN chính quy");
  requireIntermediate(p);
  return transcript(p, library.InKetQuaMau3);
}

Printout model4(P p) {
  require(p, hasPlainMode, "Mẫu chỉ dành cho hệ chính quy: QĐ25, QD36, QĐ40");
  return transcript(p, isHigherEducation, library.InKetQuaHTDHCDM4, library.InKetQuaHTM4);
}

Printout model5(P p) {
  require(
      p, [](const QString& code) { return regulationOf(code).isVocational(); },
      "Mẫu chỉ dành cho hệ chính quy: QĐ14");
  return transcript(p, library.InKetQuaNghe);
}

Printout model6(P p) {
  require(
      p, [](const QString& code) { return studyModeOf(code) <= StudyMode::FullTime; },
      "Mẫu chỉ dành cho hệ chính quy: QĐ25, QĐ36, QĐ40");
  return transcript(p, isHigherEducation, library.InKetQuaHTDHCDM6, library.InKetQuaHTM6);
}

Printout model7(P p) {
  if (!p.period().isEmpty()) throw MissingChoice("Mẫu chỉ in điểm toàn khóa.", kPeriod);
  require(p, isPlainHigher, "Mẫu chỉ dành cho hệ chính quy: QĐ25");
  return transcript(p, library.InKetQuaHTDHCDM7);
}

Printout model8(P p) {
  require(
      p, [](const QString& code) { return studyModeOf(code) == StudyMode::FullTime; },
      "Mẫu chỉ dành cho hệ chính quy: QĐ40");
  requireIntermediate(p);
  return transcript(p, library.InKetQuaHTM8);
}

Printout model9(P p) {
  require(
      p, [](const QString& code) { return isModeOf22(studyModeOf(code)); },
      "Mẫu chỉ dành cho hệ chính quy: QD22");
  return transcript(p, library.InKetQuaMau9);
}

Printout bilingualTranscript(P p) {
  return library.InKetQuaSongNgu(p.codes(), p.length, sys::parseNumber(p.option(kLowestMark)).value_or(0));
}

Printout conductOfTerm(P p, const ConductSheet& sheet) {
  Remarks notBegun;
  for (const QString& student : p.students)
    if (p.countedTerm(student) == 0) notBegun.insert(student, "khi đó chưa vào học");
  if (notBegun.size() == p.students.size()) notBegun.clear();  // a wrong term was chosen
  return p.without(notBegun, [&](P meant) {
    return meant.byKind(
        [&](const QString& student) { return p.termOf(student); },
        [&](const QString& codes, int term) { return sheet(codes, term, p.isTicked(kBlankForm)); });
  });
}

Printout examCards(P p) {
  const QString sitting = p.option(kSitting);
  if (sitting.isEmpty()) throw MissingChoice("Chưa có khóa thi nào để in thẻ dự thi.", kSitting);
  return library.TheDuthi(p.codes(), sitting.section(' ', 0, 0).toInt(), {}, sitting.section(' ', 1));
}

/// Of a student's own term, who studies here.
Printout feeForm(P p, const Member<Printout(QString, int)>& form) {
  return p.byPeriod([&](P those, const QString& period) { return form(those.codes(), termIn(period)); },
                    p.students.size() > 1 ? notMeantFor(Purpose::Enrolment, p.students) : Remarks());
}

Printout exemptionRequest(P p) {
  p.requirePeriod("Phải chọn học kỳ cần in");
  return feeForm(p, library.InDeNghi);
}

/// The sheets of a chosen term or year, or also of the whole course.
Printout marksOfPeriod(P p, const Member<Printout(QString, QString)>& sheet, bool needsPeriod = true) {
  if (needsPeriod) p.requirePeriod();
  return p.byPeriod([&](P those, const QString& period) { return sheet(those.codes(), period); });
}

Printout attendanceList(P p) {
  return library.InDiemDanh(p.codes(), {}, GetLopHPInfo(p.cls), false, p.number(kBlankRows), p.length, p.unit,
                            p.credits(), p.option(kUnitCaption));
}

Printout practicalMarks(P p) {
  return library.GetThucHanh(p.codes(), GetTieuThuc(p.option(kListTitle)), {}, false, p.unit, p.credits());
}

Printout componentMarks(P p) {
  return library.InSoTay_diemTP1(p.cls, p.filter, p.chosenUnit(kChooseUnit), p.item.key);
}

Printout storedText(P p) {
  if (p.stored == 0) throw MissingChoice("Cần chọn mẫu in", kStoredTextBox);
  return library.InBaoCao(p.codes(), int(p.stored));
}

/// Of a class: everybody, those who take the chosen course unit, or as many of these as the user wants.
enum Rows : quint8 { AllRows, OfUnit, AskedRows };

struct Paper {
  const char* key;
  const char* caption;  ///< of the preview; without one the document's title
  Printout (*make)(P);
  Rows rows = AllRows;
};

// clang-format off
const Paper kPapers[] = {
  {"thesv",            nullptr,                            [](P p) { return library.InTheSV(p.codes(), p.number(kCardModel), p.isTicked(kBackSide)); }},
  {"theduthi",         "In thẻ dự thi",                    examCards},

  {"diemdanh",         "In danh sách",                     attendanceList, OfUnit},
  {"dsthi",            "In danh sách",                     [](P p) { return library.GetDanhSach(p.codes(), false, p.unit, false, 1, {}); }, AskedRows},
  {"dsthi2",           "In danh sách",                     [](P p) { return library.GetDanhSach(p.codes(), false, p.unit, false, 2, {}); }, AskedRows},
  {"dsthiTH",          "In danh sách",                     [](P p) { return library.GetDanhSachTH(p.codes(), false, p.unit, {}); }, AskedRows},
  {"diemth",           "In danh sách",                     practicalMarks, AskedRows},
  {"dsphach",          "In danh sách đối chiếu phách",     [](P p) { return library.InPhach(0, p.unit, {}, 0, p.codes()); }, OfUnit},
  {"dsphachdiem",      "In phiếu điểm",                    [](P p) { return library.InPhachDiem(0, p.unit, {}, 0, p.codes()); }, OfUnit},
  {kDesignedList,      "In danh sách ",                    [](P p) { return library.GetDanhSachTuTao(p.codes(), int(p.stored), p.unit, {}, {}, {}, true, {}); }, OfUnit},

  {"CNQS",             "In chứng nhận",                    [](P p) { return library.InCNQS(p.codes(), p.length); }},
  {"CNdanghocA5",      "In chứng nhận",                    [](P p) { return library.InDangHocA5(p.codes()); }},
  {"CNDangHoc",        "In chứng nhận đang theo học",      [](P p) { return library.InCNDangHoc(p.codes(), p.length); }},
  {"CNSongNgu",        "In chứng nhận",                    [](P p) { return library.InCNSongNgu(p.codes(), p.length); }},
  {"gioithieu",        "In Giấy giới thiệu",               [](P p) { return library.InGioiThieu(p.codes()); }},
  {"CNVV",             "In giấy chứng nhận vay vốn",       [](P p) { return feeForm(p, library.InVayVon); }},
  {"denghi",           "In đơn đề nghị miễn giảm",         exemptionRequest},
  {"giaybao",          "In giấy báo trúng tuyển",          [](P p) { return library.InTrungTuyen(p.codes(), p.length); }},
  {"baocao",           "Xem trang in",                     storedText},
  {"CNTNM1",           "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_M1(p.codes()); }},
  {"CNTNM2",           "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_TC2(p.codes()); }},
  {"CNTNM3",           "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_TC3(p.codes()); }},
  {"CNTNM4",           "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_TC4(p.codes()); }},
  {"CNTNM5",           "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_TC5(p.codes()); }},
  {"CNTNTova",         "In chứng nhận tốt nghiệp",         [](P p) { return library.InCNTN_VU(p.codes()); }},
  {"luubang",          "In sổ lưu bằng tốt nghiệp",        [](P p) { return library.InBangTN(p.cls, p.length); }},
  {"luuthe",           "In sổ lưu thẻ sinh viên",          [](P p) { return library.InLuuThe(p.cls, p.length); }},

  {"renluyenHK",       "In điểm rèn luyện HK QC 60/2007",  [](P p) { return conductOfTerm(p, library.InKetQuarenLuyenHK); }},
  {"renluyenHK2",      "In điểm rèn luyện HK QC 17/2017",  [](P p) { return conductOfTerm(p, library.InKetQuarenLuyenHK17); }},
  {"renluyen",         "In bảng điểm rèn luyện",           [](P p) { return library.InKetQuarenLuyen(p.codes(), false); }},

  {"dsToanKhoa",       "In bảng điểm tổng kết(M1)",        [](P p) { return transcript(p, isHigherEducation, library.InKetQuaHTDHCD, library.InKetQuaHT); }},
  {"dsToanKhoaM2",     "In bảng điểm tổng kết(M2)",        [](P p) { return transcript(p, isPlainHigher, library.InKetQuaDHCDMau2, library.InKetQuaMau2); }},
  {"dsToanKhoaM3",     "In bảng điểm tổng kết(M3)",        model3},
  {"dsToanKhoaM4",     "In bảng điểm tổng kết(M4)",        model4},
  {"dsToanKhoaM5",     "In bảng điểm tổng kết(M5)",        model5},
  {"dsToanKhoaM6",     "In bảng điểm tổng kết(M6)",        model6},
  {"dsToanKhoaM7",     "In bảng điểm tổng kết(M7)",        model7},
  {"dsToanKhoaM8",     "In bảng điểm tổng kết(M8)",        model8},
  {"dsToanKhoaM9",     "In bảng điểm tổng kết(M9)",        model9},
  {"diemchitiet",      "In bảng điểm",                     [](P p) { return marksOfPeriod(p, library.InKetChiTiet, false); }},
  {"songngu",          "In bảng điểm tổng kết",            bilingualTranscript},

  {"inll",             "In sổ quản lý học sinh (TCCN)",    [](P p) { return library.InlyLich(p.codes()); }},
  {"inso",             "In sổ quản lý sinh viên",          [](P p) { return library.InSo(p.codes(), p.number(kGraduation)); }},
  {"sokq1",            "In sổ kết quả học tập",            [](P p) { return library.InSYLL(p.codes()); }},
  {"sokq2",            "In sổ kết quả học tập",            [](P p) { return library.InSYLL2(p.codes()); }},
  {"M15_hoso",         "In Hồ sơ cá nhân",                 [](P p) { return library.InSoHoso(p.codes()); }},
  {"m15_diemhocky",    "In Điểm cá nhân",                  [](P p) { return marksOfPeriod(p, library.InM15_DiemHocKy); }},
  {"m15_totnghiep",    "In tốt nghiệp",                    [](P p) { return library.InM15_TotNghiep(p.codes()); }},
  {"HSSV_bia",         "HSSV - Bìa",                       [](P p) { return library.HSSV_inbia(p.cls, p.term(), p.schoolYear()); }},
  {"HSSV_hoso",        "HSSV - Hồ sơ cá nhân",             [](P p) { return library.HSSV_Hoso(p.codes()); }},
  {"HSSV_diem",        "HSSV - Điểm cá nhân",              [](P p) { return marksOfPeriod(p, library.HSSV_diem); }},

  {"sllBia",           "In Bìa sổ lên lớp",                [](P p) { return library.InSLL_Bia(p.cls); }},
  {"sllGV",            "In Danh sách giáo viên",           [](P p) { return library.InSLL_GV(p.cls); }},
  {"sllTKB",           "In Mẫu Thời khóa biểu",            [](P) { return library.InSLL_TKB(); }},
  {"sllDiemDanh",      "In Mẫu danh sách điểm danh",       [](P p) { return library.InSLL_DiemDanh(p.cls, p.filter); }},
  {"sllBaiGiang",      "In Bảng ghi tóm tắt nội dung (Mẫu)", [](P p) { return library.InSLL_NDung(p.cls); }},
  {"sllDiemHP",        "In Bảng ghi điểm",                 [](P p) { return library.InSLL_DiemHP(p.cls, p.chosenUnit(kChooseUnitForMarks), p.filter); }},
  {"sllDiemRL",        "In Xếp loại kết quả rèn luyện",    [](P p) { return library.InSLL_RL(p.cls, p.filter, 1); }},
  {"sllDiemRL2",       "In Xếp loại kết quả rèn luyện",    [](P p) { return library.InSLL_RL(p.cls, p.filter, 2); }},
  {"sllDiemNam",       "In Bảng ghi điểm Năm",             [](P p) { return library.InSLL_DiemNam(p.cls, true, p.filter); }},
  {"sllDiemKhoa",      "In Bảng ghi điểm Khóa",            [](P p) { return library.InSLL_DiemNam(p.cls, false, p.filter); }},
  {"sllA4Bia",         "In Bìa sổ lên lớp",                [](P p) { return library.InSLLA4_Bia(p.cls, p.term(), p.schoolYear()); }},
  {"sllA4diemdanh",    "In Mẫu danh sách điểm danh",       [](P p) { return library.InSLLA4_DiemDanh(p.cls, p.filter); }},
  {"sllBaiGiangCo",    "In Bảng ghi tóm tắt nội dung",     [](P p) { return library.InSLL_NDungCo(p.chosenUnit(kChooseUnitForMarks), p.cls); }},
  {"sllA4renluyen",    "In Xếp loại kết quả rèn luyện",    [](P p) { return library.InSLLA4_RL23(p.cls, p.filter, p.termOf(p.cls)); }},
  {"sllDiemHPA4",      "In Bảng ghi điểm",                 [](P p) { return library.InSLLA4_DiemHP(p.cls, p.chosenUnit(kChooseUnitForMarks), p.filter); }},
  {"sllGVA4",          "In Danh sách giáo viên",           [](P p) { return library.InSLL_GVA4(p.cls, p.firstYear(), true); }},

  {"sotayBia",         "Sổ tay giáo viên - Bìa",           [](P p) { return library.Inbia_SotayGV(p.cls, p.handbookUnit(), p.term(), p.schoolYear()); }},
  {"sotaybaigiang",    "Sổ tay GV- Nội dung bài giảng",    [](P p) { return library.InSoTay_BaiGiang(p.chosenUnit("Chọn môn học để in.", true), p.cls); }},
  {"sotaynghithang",   "In sổ tay - điểm danh",            [](P p) { return library.InsoTay_DiemDanh(p.cls, p.filter); }},
  {"sotaynghithang23", "In sổ tay - điểm danh",            [](P p) { return library.InsoTay_DiemDanh23(p.cls, p.filter, p.chosenUnit(kChooseUnit)); }},
  {"sotaynghitong",    "In sổ tay - Tổng hợp ngày nghỉ",   [](P p) { return library.InsoTay_DiemDanhThang(p.cls, p.filter); }},
  {"sotaynhanxet",     "In sổ tay - Đánh giá",             [](P p) { return library.InsoTay_NhanXet(p.cls, p.chosenUnit(kChooseUnit)); }},
  {"sotayketqua",      "In sổ tay - điểm",                 [](P p) { return library.InsoTay_Diem(p.cls, p.filter); }},
  {"sotayketquadiem",  "Sổ tay giáo viên - điểm",          [](P p) { return library.Indiem_SotayGV(p.cls, p.handbookUnit(), p.filter); }},
  {"sotaydiemTP",      "In sổ tay - điểm TP (M1)",         [](P p) { return library.InSoTay_diemTP(p.cls, p.filter, p.chosenUnit(kChooseUnit)); }},
  {"sotaydiemTP1",     "In sổ tay - điểm TP (M2)",         componentMarks},
  {"sotaydiemTP23",    "In sổ tay - điểm TP (M2)",         componentMarks},
};
// clang-format on

}  // namespace

bool printItem(const Job& job) {
  const ItemStates states;
  if (!states.isOffered(job.item, job.target)) throw Refusal("Bạn không có quyền in mẫu này.");
  if (job.target.kind == OneClass) requireScope(job.target.classCode());
  Print print(job, states.length(job.item, job.target));

  const QLatin1String key(job.item.key);
  if (key == "linkNhapdiem") {  // as a command, so that the sheet has its own rights
    runCommand("ql_ndiem", {.kind = "lo",
                            .code = print.cls,
                            .name = GetThongTinLop(print.cls).name,
                            .courseUnit = print.chosenUnit(kChooseUnitForMarks)});
    return true;
  }

  const auto paper = std::ranges::find_if(kPapers, [&](const Paper& one) { return key == one.key; });
  if (paper == std::end(kPapers)) throw std::logic_error("no report for " + std::string(job.item.key));
  if (job.target.kind == OneClass && paper->rows != AllRows) {
    const Remarks others = notTaking(print.unit, print.students);
    print.students.removeIf([&](const QString& student) { return others.contains(student); });
    if (print.students.isEmpty() && !others.isEmpty()) throw Refusal(notPrinted(others).join('\n'));
    if (paper->rows == AskedRows && !askForRows(print.students)) return false;
  }
  const Printout printout = paper->make(print);
  ShowPrintout(printout, paper->caption ? QString(paper->caption) : printout.document.title());
  return true;
}

}  // namespace printcentre
