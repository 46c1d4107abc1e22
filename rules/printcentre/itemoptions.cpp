#include "rules/printcentre/itemoptions.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/lookups/terms.h"
#include "rules/exams/rounds.h"
#include "system/clock.h"

namespace printcentre::offered {
namespace {

using enum Kept;

// --- Kinds of boxes -------------------------------------------------------------------------------------

Option text(const QString& name, const QString& caption, const QString& preset = {}, Kept kept = ForSchool) {
  return {.name = name, .caption = caption, .kept = kept, .preset = preset};
}

Option lines(const QString& name, const QString& caption, const QString& preset = {}) {
  return {.name = name,
          .caption = caption,
          .preset = preset,
          .tip = "Có thể in 2 dòng.\nCác dòng cách nhau dấu \"|\""};
}

/// What one letter or card says, who has made it, or which term a paper is about.
Option ofOnePrint(Option option) {
  option.ofOnePrint = true;
  return option;
}

Option ownText(const QString& name, const QString& caption, const QString& preset = {}) {
  return ofOnePrint(text(name, caption, preset, OverSchool));
}

/// The setting of this name is what older versions stored for the last one who got this paper.
Option bookNumber(const QString& key) {
  Option option = ofOnePrint({.name = key, .caption = "Số vào sổ:", .kept = Kept::InWindow});
  option.carriedOver = [](const QString&, const Target&, const Target&) { return QString(); };
  return option;
}

Option title(const QString& name, const QString& preset) {
  return {.name = name, .caption = "Tiêu đề:", .preset = preset, .tip = "TÊN BÁO CÁO", .neverEmpty = true};
}

Option number(const QString& name, const QString& caption, int preset, int most, Kept kept = ForUser) {
  return {.name = name,
          .caption = caption,
          .box = Box::Number,
          .kept = kept,
          .preset = QString::number(preset),
          .most = most};
}

Option tick(const QString& name, const QString& caption, Kept kept = ForUser) {
  return {.name = name, .caption = caption, .box = Box::Tick, .kept = kept, .preset = "0"};
}

Option list(const QString& name, const QString& caption, ui::ComboItems (*items)(const Target&),
            Kept kept = ForUser, const QString& preset = {}) {
  return {.name = name, .caption = caption, .box = Box::List, .kept = kept, .preset = preset, .items = items};
}

Option picture(const QString& name, Kept kept) {
  return {.name = name, .caption = "Hình nền:", .box = Box::Picture, .kept = kept};
}

/// Ticked at the one model of a family that the setting names.
Option usualModel(const QString& name, const QString& key, const QString& first) {
  return {
      .name = name, .caption = "Mẫu mặc định", .box = Box::Tick, .preset = first, .on = key, .off = first};
}

Option only(Option option, const QString& other, const QStringList& values) {
  option.dependsOn = other;
  option.dependsOnValues = values;
  return option;
}

// --- What lists offer -----------------------------------------------------------------------------------

ui::ComboItems numbered(const QString& caption, int first, int last) {
  ui::ComboItems items;
  for (int i = first; i <= last; ++i) items.append({.text = caption.arg(i), .key = QString::number(i)});
  return items;
}

QString yearKey(int year) { return QString::number(year).right(2); }

ui::ComboItems schoolYears(const Target&) {
  ui::ComboItems items;
  for (int year = 2001; year <= runningYear() + 1; ++year)
    items.append({.text = QString("%1-%2").arg(year).arg(year + 1), .key = yearKey(year)});
  return items;
}

ui::ComboItems terms(const Target&) { return numbered("Học kỳ %1", 1, 2); }
ui::ComboItems fontSizes(const Target&) { return numbered("%1", 5, 13); }

constexpr char kWholeCourse[] = "10";
ui::ComboItems yearsOfCourse(const Target&) {
  return numbered("Năm: %1", 1, 5) + ui::ComboItems{{.text = "Toàn khóa", .key = kWholeCourse}};
}

ui::ComboItems cardModels(const Target&) {
  return numbered("Mẫu %1", 1, 6) + numbered("Mẫu %1 (LogoThe.gif:50x50)", 7, 8) + numbered("Mẫu %1", 9, 13);
}

/// "= 3: HK 1 (2024-2025)", "< 3: đến HK 2 (2023-2024)", "Năm 2: 2024-2025".
QString withItsTime(const QString& period, const QString& code) {
  const QString unit = period.section(' ', 0, 0);
  const bool isYear = unit == "Năm", isBefore = unit == "<";
  const int number = period.section(' ', 1).toInt();
  const SchoolTerm when = GetNamHocTuHocKy(isYear ? 2 * number : number - isBefore, code);
  const QString year = QString("%1-%2").arg(when.year).arg(when.year.toInt() + 1);
  if (isYear) return period + ": " + year;
  return period + (isBefore ? ": đến " : ": ") + QString("HK %1 (%2)").arg(when.term).arg(year);
}

/// As the first student counts them. Where others began later, they go on to the end of their course.
ui::ComboItems periods(const Target& target) {
  const QString first = target.classCode();
  int terms = GetSoHocKyNganh(first);
  bool isMixed = false;
  for (const QString& code : target.codes) {
    const int later = cohortYear(code) - cohortYear(first);
    terms = std::max(terms, GetSoHocKyNganh(code) + 2 * later);
    isMixed = isMixed || later != 0;
  }
  ui::ComboItems items = textItems(periodTexts(terms));
  if (isMixed)
    for (ui::ComboItem& item : items) item.text = withItsTime(item.key, first);
  return ui::ComboItems{{.text = "Toàn khóa"}} + items;
}

/// Fees are those of one term.
ui::ComboItems singleTerms(const Target& target) {
  ui::ComboItems items = periods(target);
  items.removeIf([](const ui::ComboItem& item) { return !item.key.isEmpty() && !item.key.startsWith('='); });
  return items;
}

ui::ComboItems listTitles(const Target&) { return categoryItems("TD"); }

ui::ComboItems feeChecks(const Target&) {
  return {{.text = "Ghi chú học phí", .key = "1"}, {.text = "Lọc theo danh sách học phí", .key = "0"}};
}

/// The subjects of the exams that the target's classes sit, the latest first.
ui::ComboItems sittings(const Target& target) {
  const Condition theirs = target.inItsClasses("mahs");
  QMultiHash<qint64, QString> subjects;
  for (const sql::Row row :
       db().query("select distinct maKT, mahp from udeKhoaThiCT where " + theirs.sql + " order by mahp desc",
                  theirs.values))
    subjects.insert(row.integer(0), row.text(1).trimmed());
  ui::ComboItems items;
  for (const exams::Exam& exam : exams::examsWhere(
           {"ID in (select maKT from udeKhoaThiCT where " + theirs.sql + ')', theirs.values}, "ID desc"))
    for (const QString& subject : subjects.values(exam.id))
      items.append({.text = exam.name + " - " + exams::subjectName(exam, subject),
                    .key = QString("%1 %2").arg(exam.id).arg(subject)});
  return items;
}

// --- What several families share ------------------------------------------------------------------------

/// The next class finds the same time chosen, as it counts it.
Option period(ui::ComboItems (*items)(const Target&) = periods) {
  Option option = list(kPeriod, "Chọn kỳ:", items, InWindow);
  option.carriedOver = [](const QString& value, const Target& typedFor, const Target& target) {
    return recounted(value, typedFor.classCode(), target.classCode());
  };
  return option;
}
Option unitFont(const QString& key, const QString& preset = "9") {
  return list("font" + key, "Font:", fontSizes, ForSchool, preset);
}

/// It may leave people out, so every print centre begins without it.
OptionList feeCheck() {
  return {ofOnePrint(tick("KTHP", "In danh sách có kiểm tra học phí", InWindow)),
          only(list("GhiChuHP", "Học phí:", feeChecks, ForUser, "0"), "KTHP", {"1"})};
}

OptionList feeOfTerm() {
  return {period(singleTerms), ofOnePrint(tick("xacnhanhocphiThang", "Học phí theo tháng", OverSchool)),
          only(ownText("hocphiThang", "Học phí tháng:"), "xacnhanhocphiThang", {"1"})};
}

OptionList footnote() {
  return {tick("InghichuTN", "In Ghi chú Giấy chứng nhận"),
          only(text("TieuDeTN", "Ghi chú:"), "InghichuTN", {"1"})};
}

OptionList oneSigner() {
  return {lines("NguoiKy", "Chức vụ người ký:", "HIỆU TRƯỞNG"),
          lines("NguoiKyThay", "Chức vụ ký thay:", "KT.HIỆU TRƯỞNG"), lines("NguoiKy1", "Tên người ký:")};
}

}  // namespace

QStringList periodTexts(int terms) {
  QStringList texts;
  for (int term = 1; term <= terms; ++term) {
    if (term > 3) texts += QString("< %1").arg(term);
    texts += QString("= %1").arg(term);
    if (term % 2 == 0) texts += QString("Năm %1").arg(term / 2);
  }
  return texts << QString("< %1").arg(terms + 1);
}

QString recounted(const QString& period, const QString& from, const QString& to) {
  const QString unit = period.section(' ', 0, 0);
  const bool isYear = unit == "Năm", isBefore = unit == "<";
  const int years = cohortYear(from) - cohortYear(to), terms = GetSoHocKyNganh(to);
  int number = period.section(' ', 1).toInt() + (isYear ? years : 2 * years);
  if (isBefore) number = std::min(number, terms + 1);
  const bool isOver = !isBefore && (isYear ? 2 * number - 1 : number) > terms;
  return number > isBefore && !isOver ? unit + ' ' + QString::number(number) : QString();
}

OptionList always() {
  Option spacing = number("KhoanCachTenTruong", "Khoảng cách tên trường:", 150, 1000, ForSchool);
  spacing.tip = "Điều chỉnh khoảng cách tên trường. Mặc định: 150";
  return {ofOnePrint(list(kTerm, "Học kỳ:", terms, ForTerm, runningTerm().right(1))),
          ofOnePrint(list(kSchoolYear, "Năm học:", schoolYears, ForTerm, yearKey(runningYear()))), spacing,
          tick("inmau", "Không in màu nền tiêu đề")};
}

OptionList studentCard(const QString& key) {
  const QStringList twoSided{"10", "11"};
  return {ofOnePrint(list(kCardModel, "Mẫu thẻ:", cardModels, ForSchool, "1")),
          text("tenThe", "Tên thẻ:", "THẺ SINH VIÊN"),
          only(text("GhiChuThe", "Ghi chú:"), kCardModel, {"2", "9"}),
          only(tick(kBackSide, "In mặt sau", InWindow), kCardModel, twoSided),
          only(lines("ThesvHieuTruong", "Người ký:"), kCardModel, twoSided),
          only(lines("ThesvHieuTruongCV", "Chức vụ Người ký:"), kCardModel, twoSided),
          only(tick("inmaunenmau10", "Có màu nền Mã số", ForSchool), kCardModel, {"10"}),
          only(tick("inmaunenmau11", "Có màu nền Mã số", ForSchool), kCardModel, {"11"}),
          only(picture("NenTheSV" + key, ByStaffCode), kCardModel, twoSided)};
}

OptionList examCard(const QString&) { return {list(kSitting, "Khóa thi, môn thi:", sittings, InWindow)}; }

OptionList classList(const QString& key) {
  const Option unitCaption = text(kUnitCaption, "Trước tên môn:", "Môn thi:");
  const Option blankRows = number(kBlankRows, "Số hàng trống:", 0, 200);
  if (key == "diemdanh") return {unitCaption, blankRows};

  OptionList options{list(kListTitle, "Tên báo cáo:", listTitles, ForUser, GetDefaultTieuThuc("TD")),
                     blankRows, tick("ghichuten", "Ghi chú Tên lớp"), tick("ghichucam", "Ghi chú Cấm thi")};
  if (key == "diemth") return options;

  options.insert(1, unitCaption);
  options += feeCheck();
  if (key == "dsthiTH") {
    options += {.name = "cotmauthuchanh",
                .caption = "Cột 1, Cột 2, Cột 3:",
                .box = Box::ThreeTexts,
                .preset = "TH|LT|TC",
                .tip = "Nhập thông tin cột"};
  } else {
    Option usual = tick("defdsthi", "Mẫu mặc định");
    if (key == "dsthi2") std::swap(usual.on, usual.off);
    options += usual;
  }
  return options + OptionList{ownText("slbaithi", "Số lượng bài thi:"),
                              lines("coi1", "Coi thi 1:", "Cán bộ coi thi 1"),
                              lines("coi2", "Coi thi 2:", "Cán bộ coi thi 2"),
                              lines("NguoiKyThi", "Người ký 1:"),
                              lines("cham1", "Chấm thi 1:", "Cán bộ chấm thi 1"),
                              lines("cham2", "Chấm thi 2:", "Cán bộ chấm thi 2"),
                              lines("NguoiKyThi1", "Người ký 2:")};
}

OptionList designedList(const QString&) {
  return feeCheck() << only(text("txtnohp", "Ghi chú nợ học phí:", {}, ForUser), "KTHP", {"1"});
}

OptionList letter(const QString& key) {
  const auto named = [&](const char* preset) { return OptionList{title("tenBC" + key, preset)}; };
  const Option content = ofOnePrint(text(key, "Nội dung:"));
  if (key == "CNQS") return (named("GIẤY CHỨNG NHẬN") << content) + signers(key);
  if (key == "CNVV") return (named("GIẤY ĐỀ NGHỊ") << content) + feeOfTerm() + signers(key);
  if (key == "denghi")
    return (named("ĐƠN ĐỀ NGHỊ CẤP TIỀN HỖ TRỢ MIỄN, GIẢM HỌC PHÍ") << ofOnePrint(text(key, "Kính gửi:"))) +
           feeOfTerm() + oneSigner();
  if (key == "CNDangHoc")
    return OptionList{content, ofOnePrint(text("noidungCNE" + key, "Tiếng anh:"))} + signers(key);

  OptionList options = named(key == "gioithieu" ? "GIẤY GIỚI THIỆU" : "GIẤY CHỨNG NHẬN");
  options += bookNumber(key);
  if (key == "gioithieu") options += ofOnePrint(lines("noidungCNE" + key, "Lý do:"));
  return options + footnote() + oneSigner() << picture("Nen" + key, ForUser);
}

OptionList graduation(const QString& key) {
  OptionList options;
  if (key != "CNTNM5")
    options += title("tenBC" + key, key == "CNTNM4" ? "GIẤY CHỨNG NHẬN" : "GIẤY CHỨNG NHẬN TỐT NGHIỆP");
  if (key == "CNTNM1") options += tick("InSoVS", "Không in số vào sổ");
  if (key == "CNTNM2" || key == "CNTNM3") options += bookNumber(key);
  if (key != "CNTNM4" && key != "CNTNM5") options += footnote();
  options += usualModel("defCN", key, "CNTNM1");
  options += oneSigner();
  if (key == "CNTNM1") options += picture("Nen" + key, ForUser);
  return options;
}

OptionList conduct(const QString& key) {
  if (key == "renluyen")
    return OptionList{title("TieuDeRL" + key, "BẢNG ĐIỂM KẾT QUẢ RÈN LUYỆN")} + signers(key);
  return {title("TieuDeRL" + key, "PHIẾU ĐÁNH GIÁ KẾT QUẢ RÈN LUYỆN"),
          list("fontrenluyen" + key, "Font:", fontSizes, ForUser, "9"),
          tick(kBlankForm, "In phiếu trống", InWindow)};
}

OptionList transcript(const QString& key) {
  const QString model = key.section("dsToanKhoa", 1);  // "", "M2" ...
  OptionList options{period(), title("tenBC" + key, "BẢNG ĐIỂM"), unitFont(key),
                     number("CaoDongdiem", "Cao dòng:", 250, 1000)};
  if (model != "M7") options += tick(kWithoutConduct, "Không in điểm rèn luyện");
  options +=
      {tick("InKT", "Không in Khen thưởng, Kỷ luật"),
       only(ownText("noidungkhenky", "Khen thưởng:", "II. KHEN THƯỞNG, KỶ LUẬT: KHÔNG"), "InKT", {"0"}),
       tick("Incaclanthitn", "In các lần thi tốt nghiệp"),
       tick("thaykhoahinhthuc", "Thay thế Khóa học - > Hình thức / Giới tính")};
  if (model.isEmpty() || model == "M2")
    options += tick("KoHeSo", "Không hiện hệ số môn tốt nghiệp và Xếp loại Học tập khóa");
  if (model.isEmpty()) options += tick("koinTongTN", "Không tính trung bình thi tốt nghiệp");
  if (model.isEmpty() || model == "M2" || model == "M8")
    options += tick("inDKmondieukien", "In ĐVHT = ĐK cho các HP điều kiện", ForSchool);
  return (options << usualModel("defBangDiem", key, "dsToanKhoa")) + signers(key);
}

OptionList detailedMarks(const QString& key) {
  return OptionList{period(), title("tenBC" + key, "BẢNG ĐIỂM"),
                    tick("koinKetQua", "Không in kết quả học tập")} +
         signers(key);
}

OptionList bilingualMarks(const QString& key) {
  return OptionList{text(kLowestMark, "Điểm>=", {}, InWindow)} + signers(key);
}

OptionList termMarks(const QString& key) {
  return OptionList{period(), unitFont("m15_diemhocky", "10")} + signers(key);
}

OptionList yearOfCourse(const QString&) {
  Option year = ofOnePrint(list(kYearOfCourse, "Năm:", yearsOfCourse, InWindow));
  year.presetFor = [](const Target& target) {
    return QString::number((runningTermOf(target.classCode()) + 1) / 2);
  };
  year.carriedOver = [](const QString& value, const Target& typedFor, const Target& target) {
    if (value == kWholeCourse) return value;
    return recounted("Năm " + value, typedFor.classCode(), target.classCode()).section(' ', 1);
  };
  return {year};
}

OptionList recordBook(const QString&) { return {list(kGraduation, "Năm:", yearsOfCourse, ForUser, "1")}; }

OptionList signers(const QString&) {
  Option preparer = ofOnePrint(lines("NguoiLap1", "Tên người lập:"));
  preparer.kept = ByStaffCode;
  return OptionList{lines("NguoiLap", "Chức vụ người lập:", "Người lập"), preparer} + oneSigner();
}

}  // namespace printcentre::offered
