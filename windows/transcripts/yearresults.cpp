#include "windows/transcripts/yearresults.h"

#include <QCheckBox>

#include "reportlib/core/clsreport.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"
#include "widgets/progress.h"
#include "windows/printing/questions.h"
#include "windows/printing/showreport.h"
#include "windows/shared/marks/transcriptgrid.h"
#include "windows/transcripts/figurecolumns.h"
#include "windows/transcripts/periodlist.h"

using namespace transcripts;

namespace {

using namespace shown;
using grid::Centred, grid::Locked;
using F = const Figures&;
constexpr grid::Cell Text = grid::Cell::Text;

const QList<grid::Column> kOrigin{{"noiSinh", "Nơi sinh", 100, Text, Locked},
                                  {"dantoc", "Dân tộc ", 65, Text, Locked, Centred}};
constexpr int kFirstFigure = kFirstFurther + 2;  ///< behind the origin

/// A column with the figures of one of the sheet's periods.
struct PeriodColumn {
  QString group;
  int period;  ///< its place among them
  grid::Column column;
  Show show;
};
struct Layout {
  QString name;
  QList<Period> periods;
  QList<PeriodColumn> columns = {};
};

// Titles have their "SV " under the older regulations only.
Show titleOf(bool by22, QString Honours::*title, Shown (*prefixed)(F)) {
  return by22 ? Show([title](F f) { return Shown{f.honours.*title}; }) : Show(prefixed);
}
Show failedAtFirst(bool by22) {
  return [by22](F f) { return count(by22 ? f.sums.ThiLai : f.older.first.failedCredits); };
}

// clang-format off
Layout yearLayout(const QString& classCode, bool by22, int year) {
  enum { Odd, Even, Year };
  const QString credits = creditsWord(classCode), conduct = by22 ? "Rèn luyện" : "Xếp loại rèn luyện";
  const QString atFirst = by22 ? "Thi lại" : credits + " TK1<5", atLast = by22 ? "Số ĐVHT TK<5" : credits + " TK<5";
  const Show first = failedAtFirst(by22);
  const Show last = [by22](F f) { return count(by22 ? f.sums.SoNo : f.older.final.failedCredits); };
  const grid::Trait even = by22 ? Green : Centred;
  Layout layout{"udeBangdiemNam", {Period::term(2 * year - 1), Period::term(2 * year), Period::year(year)}, {
      {"HK1",    Odd,  {"HK11",       "TBC1",              48,  Text, Centred, Peach}, firstAverage},
      {"HK1",    Odd,  {"HK12",       "TBC",               48,  Text, Centred, Peach}, finalAverage},
      {"HK2",    Even, {"HK21",       "TBC1",              48,  Text, Centred, even},  firstAverage},
      {"HK2",    Even, {"HK22",       "TBC",               48,  Text, Centred, even},  finalAverage},
      {"Cả năm", Year, {"CN",         "TBC1",              48,  Text, Centred, Peach}, firstAverage},
      {"Cả năm", Year, {"CN2",        "TBC",               48,  Text, Centred, Peach}, finalAverage},
      {"Cả năm", Year, {"CNXL",       "Xếp loại",          105, Text, Centred, Peach}, rank},
      {conduct,  Odd,  {"RL",         "HK1",               42,  Text, Centred},        shown::conduct},
      {conduct,  Even, {"RL2",        "HK2",               42,  Text, Centred},        shown::conduct},
      {conduct,  Year, {"RLN",        "CN",                42,  Text, Centred},        shown::conduct},
      {conduct,  Year, {"RLXL",       "Xếp loại",          100, Text, Centred},        conductRank},
      {{},       Year, {"danhhieu",   "Danh hiệu thi đua", 88,  Text, Centred},        titleOf(by22, &Honours::emulation, emulation)},
      {{},       Year, {"KhenThuong", "Khen thưởng",       88,  Text, Centred},        titleOf(by22, &Honours::reward, reward)},
      {{},       Year, {"KyLuat",     "Kỷ luật",           120, Text},                 discipline},
      {atFirst,  Odd,  {"No11",       "HK1",               42,  Text, Centred},        first},
      {atFirst,  Even, {"No12",       "HK2",               42,  Text, Centred},        first},
      {atFirst,  Year, {"No1N",       "CN",                42,  Text, Centred},        first},
      {atLast,   Odd,  {"No21",       "HK1",               42,  Text, Centred, Peach}, last},
      {atLast,   Even, {"No22",       "HK2",               42,  Text, Centred, Peach}, last},
      {atLast,   Year, {"No2N",       "CN",                42,  Text, Centred, Peach}, last},
  }};
  return layout;
}

/// The nine columns of a school year, or of the whole course.
QList<PeriodColumn> summaryOf(const QString& classCode, bool by22, Period period, int place) {
  const bool course = period.isWholeCourse();
  const QString n = course ? QString() : QString::number(period.number()), group = course ? "Toàn khóa" : "Năm thứ " + n;
  const QString atFirst = by22 ? "ĐVHT Thi lại" : creditsWord(classCode) + " TK1<5";
  const QString atLast = by22 ? "ĐVHT TK<5" : "Số " + unitWord(classCode) + " TK<5";
  const Show first = by22 && course ? Show([](F f) { return count(f.sums.SoNo1); }) : failedAtFirst(by22);
  const Show last = [by22](F f) { return count(by22 ? f.sums.SoNo : f.older.final.failedUnits); };
  return {
      {group, place, {course ? "TBCK1" : "TBC_1" + n,                "TBC1",                             48,  Text, Centred, Peach},                firstAverage},
      {group, place, {course ? "TBCK" : (by22 ? "TBC_N" : "TBC") + n, "TBC",                             48,  Text, Centred, by22 ? Green : Peach}, finalAverage},
      {group, place, {"XL" + n,                                      "Xếp loại",                         105, Text, Centred}, rank},
      {group, place, {"RL" + n,                                      "Điểm RL",                          48,  Text, Centred}, conduct},
      {group, place, {(by22 ? "AXLRL" : "XLRL") + n,                 "Xếp loại RL",                      100, Text, Centred}, conductRank},
      {group, place, {"DanhHieu" + n,                                by22 ? "Danh hiệu" : "Khen thưởng", 88,  Text, Centred}, titleOf(by22, &Honours::reward, reward)},
      {group, place, {"KyLuat" + n,                                  "Kỷ luật",                          110, Text},          discipline},
      {group, place, {course ? "NoK1" : "No_1" + n,                  atFirst,                            70,  Text, Centred}, first},
      {group, place, {course ? "NoK" : "No" + n,                     atLast,                             55,  Text, Centred}, last},
  };
}
// clang-format on

Layout courseLayout(const QString& classCode, bool by22) {
  Layout layout{"udeBangdiemKhoa", {}};
  for (const ui::ComboItem& item : yearsOnly(classCode)) {
    layout.columns += summaryOf(classCode, by22, periodOf(item), int(layout.periods.size()));
    layout.periods << periodOf(item);
  }
  return layout;
}

/// The last of a layout's periods decides.
Layout layoutOf(const QString& classCode, const Review& review) {
  const bool course = review.period.isWholeCourse();
  Layout layout = course ? courseLayout(classCode, review.by22())
                         : yearLayout(classCode, review.by22(), review.period.number());
  const int deciding = int(layout.periods.size()) - 1;
  if (review.by22()) {
    const QString group = "TBC Tích luỹ";
    layout.columns.append(
        {group, deciding, {"DTBTL", course ? "Điểm" : "Điểm TB", 52, Text, Centred}, cumulative});
    layout.columns.append({group, deciding, {"no_TL", "ĐVHT Nợ", 52, Text, Centred}, owed});
  }
  layout.columns.append({{}, deciding, {"ketqua", "Kết quả", 170, Text, Centred}, result});
  return layout;
}

}  // namespace

udeBangDiemToanKhoa_Nam::udeBangDiemToanKhoa_Nam(const QString& classCode)
    : TranscriptFrame(QString("Kết quả học tập (Năm, Khóa) ") +
                          (levelOf(classCode) == Level::Intermediate ? "QĐ22" : "QĐ25,40"),
                      "ql_nam", Sheet::Yearly, classCode) {
  addReading("load", "Đọc bảng điểm", "refresh", [this] { LoaddiemTHCN(); });
  addReading("inthi", "In danh sách thi lại", "exam", [this] { printExamList(); });
  finishTools();
  Malop(classCode);
}

bool udeBangDiemToanKhoa_Nam::serves(const QString& classCode) {
  const Regulation regulation = regulationOf(classCode, false);
  return isHigher(regulation.level) ? regulation.mode == StudyMode::FullTime : regulation.by22();
}

void udeBangDiemToanKhoa_Nam::choose(const TreeChoice& choice) { Malop(choice.code); }

void udeBangDiemToanKhoa_Nam::LoaddiemTHCN() {
  if (!beginReading(Goal::Admission, "KẾT QUẢ HỌC TẬP", [this] { LoaddiemTHCN(); })) return;
  const Layout layout = layoutOf(class_, review_);
  QList<grid::Column> columns = kOrigin;
  for (const PeriodColumn& one : layout.columns) {
    columns << one.column;
    columns.last().group = one.group;
    columns.last().format = kFigure;
    columns.last().locked = one.column.key != "ketqua";
  }
  if (by22()) columns << grid::Column("GhiChu", "Ghi chú", 120);
  const QHash<QString, QString> ethnicGroups = ethnicGroupsOf(codesOf(students_));

  const grid::Grid::Loading loading(*grid_);
  setUpList(layout.name, columns, 0);
  ui::Progress progress(students_.size(), windowTitle());
  for (const ListedStudent& student : std::as_const(students_)) {
    const grades::StudentMarks* marks = book_.find(student.code);
    if (!marks) continue;
    QList<Figures> figures;
    for (const Period period : layout.periods)
      figures << figuresOf(*marks, {sheet_, regulation_, period, review_.goal});
    const int row = addStudentRow(student);
    grid_->setText(row, "dantoc", ethnicGroups.value(student.code));
    for (int i = 0; i < layout.columns.size(); ++i)
      showFigure(*grid_, row, kFirstFigure + i, layout.columns[i].show(figures[layout.columns[i].period]));
    if (review_.period.isYear()) markLowAverages(row);
    noteArchived(row, student);
    if (const auto& note = figures.last().decided.note) grid_->setText(row, "GhiChu", *note);
    progress.step();
  }
  finishReading();
}

/// The six averages of a year; under the older regulations also where retakes changed one.
void udeBangDiemToanKhoa_Nam::markLowAverages(int row) {
  for (int column = kFirstFigure; column < kFirstFigure + 6; ++column) {
    const QString text = grid_->text(row, column);
    const bool firstOfPair = (column - kFirstFigure) % 2 == 0;
    if (!by22() && firstOfPair && text != grid_->text(row, column + 1))
      grid_->setCellColours(row, column, grades::kProcess);
    else if (!text.isEmpty() && text.toDouble() < grades::kPass)
      grid_->setCellColours(row, column, grades::kLow);
  }
}

void udeBangDiemToanKhoa_Nam::printExamList() {
  if (by22()) return TranscriptFrame::printExamList();
  QStringList chosen = studentsOfColumn(true);
  if (!askForRows(chosen)) return;
  if (chosen.isEmpty()) throw Refusal("Không có sinh viên nào trong khoảng đã chọn.");
  ShowPrintout(gReport().GetDanhSach(chosen.join(u','), false, unitOfColumn(), true, 1, {}),
               "In danh sách thi");
}

QString udeBangDiemToanKhoa_Nam::statistics() const {
  const bool year = review_.period.isYear();
  const QString conduct = year ? "RLXL" : by22() ? "AXLRL" : "XLRL";
  return grades::ThongKeXepLoai(*grid_, 1, year ? "CNXL" : "XL",
                                countConduct_->isChecked() ? conduct : QString(), {}, false);
}
