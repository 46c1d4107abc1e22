#include "windows/transcripts/bestmarks.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QSpinBox>

#include "reportlib/core/clsreport.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/faculty.h"
#include "rules/common/texts/texts.h"
#include "system/numberformat.h"
#include "widgets/progress.h"
#include "widgets/tabstrip.h"
#include "windows/transcripts/figurecolumns.h"

using namespace transcripts;

namespace {

// clang-format off
enum Row { ParentRow = 1, SchoolRow, RuleRow, DateRow, TitleRow, NoteRow, PeriodRow, ClassRow,
           GroupRow = ClassRow + 3, UnitRow, CaptionRow, FirstStudent };
enum Column { Number = 1, Name = 3, BirthDate, Birthplace, Conduct, ConductRank, Average, Classification, FirstMark };
// clang-format on
const QList<int> kWidths{32, 100, 165, 80, 120, 38, 92, 42, 104};  ///< before the marks
constexpr int kMarkMargins = 10;                                   ///< that the grid keeps beside a mark
constexpr int kFootRows = 10;
constexpr int kLineHeight = 22;
constexpr auto kLeft = grid::Align::Left;

const QString kFirstAttempt = "1", kBestAttempt = "2";  ///< the tabs, as the keys of their texts name them
const QString kUsualTitle = "BẢNG ĐIỂM TỔNG HỢP";

QString GachNgang(int length) { return QString(length, u'¯'); }

/// The first page has room for seven units in narrow columns, else for six; the foot needs four.
int edgeOf(int lastMark, int width) {
  return std::clamp(lastMark, FirstMark + 4 * 3 - 1, FirstMark + (width < 26 ? 7 : 6) * 3 - 1);
}

}  // namespace

udeDiemtatCaMax::udeDiemtatCaMax(const QString& classCode)
    : OverviewFrame({"ql_chitietmax", "Bảng điểm tổng hợp chi tiết", "Đọc bảng điểm ", "mstDiemTatCaMax.brt",
                     "Max", 25, 25},
                    classCode),
      attempts_(new ui::TabStrip),
      txtTGhiChu_(new QLineEdit),
      repeatHeadings_(makeBox("bmCheck1", "In Lặp lại tiêu đề cột")),
      repeatNames_(makeBox("bmCheck2", "In lặp lại cột Mã, Họ tên", [this] { writeTitle(); })),
      numberUnits_(makeBox("bmCheck3", "In số thứ tự học phần")),
      withoutConduct_(makeBox("bmCheck4", "Không in điểm rèn luyện")) {
  grid_->setFont(QFont("Times New Roman", 10));
  grid_->setVerticalLines(false);
  txtTieuDe_->setPlaceholderText(kUsualTitle);
  txtTGhiChu_->setObjectName("txtTGhiChu");
  txtTGhiChu_->setMinimumWidth(txtTieuDe_->minimumWidth());
  txtTGhiChu_->setMaxLength(kLongestSetting);
  for (QCheckBox* box : {repeatHeadings_, repeatNames_, numberUnits_}) box->setChecked(true);
  attempts_->addTab(kFirstAttempt, "ĐIỂM LẦN 1");
  attempts_->addTab(kBestAttempt, "ĐIỂM MAX");
  attempts_->select(kBestAttempt);
  connect(attempts_, &ui::TabStrip::chosen, this, [this] { safely([this] { loadTexts(); }); });
  addChoices({{"Học kỳ:", cboHK_},
              {{}, attempts_},
              {"Tiêu đề:", txtTieuDe_},
              {"Ghi chú:", txtTGhiChu_},
              {"Rộng", width_},
              {"Cao", height_},
              {{}, repeatHeadings_},
              {{}, repeatNames_},
              {{}, numberUnits_},
              {{}, withoutConduct_}});
  finishTools();
  showLatestTerm();
}

// --- What is kept ----------------------------------------------------------------------------------------

/// Title and note are the school's, for each kind of period and each tab.
QString udeDiemtatCaMax::textKey(const QLineEdit* box) const { return textsOf_ + box->objectName(); }

void udeDiemtatCaMax::keepTexts() const {
  if (textsOf_.isEmpty()) return;
  for (const QLineEdit* box : {txtTieuDe_, txtTGhiChu_}) keep(textKey(box), box->text());
}

void udeDiemtatCaMax::loadTexts() {
  if (!chosenPeriod()) return;
  keepTexts();
  textsOf_ = cboHK_->currentKey() + attempts_->currentKey();
  for (QLineEdit* box : {txtTieuDe_, txtTGhiChu_}) box->setText(kept(textKey(box)));
}

void udeDiemtatCaMax::periodChanged() { loadTexts(); }

// --- Reading ---------------------------------------------------------------------------------------------

void udeDiemtatCaMax::Loaddiem() {
  const std::optional<Period> period = chosenPeriod();
  if (!period) throw Refusal("Chọn học kỳ/Năm học");
  requireMarkTable(class_, kNoMarkTable);
  keepTexts();
  const QList<ListedStudent> students = studentsOnSheet({class_});
  const QList<SheetUnit> units = unitsOnSheet(class_, *period);
  const grades::MarkBook book = grades::loadMarks(codesOf(students));
  const bool first = attempts_->currentKey() == kFirstAttempt;
  periodLine_ = (period->isWholeCourse() ? "Toàn khóa học" : periodTitle(*period, class_)).toUpper();

  const grid::Grid::Loading loading(*grid_);
  TaoBangDiem(units, int(students.size()));
  Counts counts;
  ui::Progress progress(students.size(), windowTitle());
  for (int i = 0; i < students.size(); ++i) {
    const int row = FirstStudent + i;
    putStudent(row, i + 1, students[i]);
    const grades::StudentMarks* student = book.find(students[i].code);
    if (!student) continue;
    const Figures figures = figuresOf(*student, {Sheet::Transcript, regulation_, *period});
    if (!figures.open) ++counts[(first ? figures.firstRank : figures.rank).code];
    writeSummary(row, figures, first);
    for (int unit = 0; unit < units.size(); ++unit)
      writeUnit(row, FirstMark + 3 * unit,
                (first ? GetDiemLan1 : GetDiemMax)(*student, units[unit].course.code));
    progress.step();
  }
  ChenCuoi(counts, int(students.size()));
  applySizes();
}

void udeDiemtatCaMax::TaoBangDiem(const QList<SheetUnit>& units, int students) {
  lastMark_ = FirstMark + 3 * int(units.size()) - 1;
  edge_ = edgeOf(lastMark_, width_->value());
  lastStudent_ = CaptionRow + students;
  beginSheet(kWidths + QList<int>(std::max(lastMark_, edge_) - kWidths.size()), lastStudent_ + kFootRows);
  for (const int column : {BirthDate, Birthplace}) grid_->setColumnVisible(column, false);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowHeight(row, kLineHeight);
  writeLetterhead();
  writeTitle();
  ChenTieuDeCot(units);
  drawTable({GroupRow, Number, lastStudent_, lastMark_});
  drawLines({GroupRow, Average, lastStudent_, Average},
            withoutConduct_->isChecked() ? Qt::Edges() : Qt::LeftEdge, grid::Border::Thick);
  for (int column = Classification; column <= lastMark_; column += 3) {
    drawLines({GroupRow, column, lastStudent_, column}, Qt::RightEdge, grid::Border::Thick);
    drawLines({GroupRow, column + 1, lastStudent_, std::min(column + 1, lastMark_)}, Qt::LeftEdge,
              grid::Border::Thick);
  }
}

void udeDiemtatCaMax::applySizes() {
  const grid::Grid::Loading loading(*grid_);
  for (int column = FirstMark; column <= grid_->columnCount(); ++column)
    grid_->changeColumn(column,
                        [this](grid::Column& marks) { marks.width = width_->value() + kMarkMargins; });
  for (int row = FirstStudent; row <= lastStudent_; ++row) grid_->setRowHeight(row, height_->value());
}

// --- Above the table -------------------------------------------------------------------------------------

void udeDiemtatCaMax::writeLetterhead() {
  const auto left = [this](int row, const QString& text, const Look& look) {
    PutTitleCell({row, Number, row, Name}, text, look);
  };
  const auto right = [this](int row, const QString& text, const Look& look) {
    PutTitleCell({row, FirstMark, row, edge_}, text, look);
  };
  const auto name = [&](int row, const QString& text, const Look& look) {
    left(row, SplitLines(text.toUpper()), look);
    constexpr int kLongest = 32, kHeight = 18;
    int lines = 0;
    for (const QString& line : text.split(u'|')) lines += 1 + int(line.size() - 1) / kLongest;
    if (lines > 1) grid_->setRowHeight(row, lines * kHeight);
  };
  const PaperNames& names = gReport().names();
  name(ParentRow, names.upperLine(), {});
  name(SchoolRow, names.lowerLine(), {.bold = true});
  left(RuleRow, GachNgang(12), {.bold = true});
  right(ParentRow, "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", {.bold = true});
  right(SchoolRow, "Độc lập - Tự do - Hạnh phúc", {.bold = true});
  right(RuleRow, GachNgang(21), {.bold = true});
  right(DateRow, names.CuoiBC, {.italic = true});
  grid_->setRowHeight(RuleRow, 15);

  const Major major = majorOf(class_);
  const QString lines[][4] = {
      {"Khoá học: ", GetKhoaLop(class_), "Ngành/Nghề: ", major.name},
      {"Khoa: ", afterFacultyCaption(GetTieuThuc(major.faculty)), "Lớp học: ", GetLopHPInfo(class_)},
      {"Bậc đào tạo: ", GetTenCapDT(class_), "Hình thức: ", GetTenHeDT(class_)},
  };
  const int places[] = {Conduct, Average, FirstMark + 3, FirstMark + 6, edge_ + 1};
  for (int line = 0; line < int(std::size(lines)); ++line)
    for (int cell = 0; cell < 4; ++cell)
      PutTitleCell({ClassRow + line, places[cell], ClassRow + line, places[cell + 1] - 1}, lines[line][cell],
                   {.bold = cell % 2 == 1, .align = kLeft});
}

/// The title keeps clear of the columns that stay in view and are printed again.
void udeDiemtatCaMax::writeTitle() {
  if (grid_->rowCount() == 0) return;
  const bool names = repeatNames_->isChecked();
  const auto line = [&](int row, const QString& text, const Look& look, int height) {
    for (const int column : {Number, Conduct}) grid_->setText(row, column, {});
    PutTitleCell({row, names ? Conduct : Number, row, edge_}, text, look);
    grid_->setRowHeight(row, text.isEmpty() ? 1 : height);
  };
  line(TitleRow, txtTieuDe_->text().isEmpty() ? kUsualTitle : txtTieuDe_->text(), {.size = 20, .bold = true},
       45);
  line(NoteRow, txtTGhiChu_->text(), {.italic = true}, 25);
  line(PeriodRow, periodLine_, {.size = 12, .bold = true}, 30);
  grid_->setFrozen(0, names ? Name : 0);
}

void udeDiemtatCaMax::ChenTieuDeCot(const QList<SheetUnit>& units) {
  const Look bold{.bold = true, .back = kSheetHeading}, plain{.back = kSheetHeading};
  const QStringList captions = studentCaptions();
  for (int column = Number; column < Conduct; ++column)
    PutTitleCell({GroupRow, column, CaptionRow, column}, captions[column - 1], bold);
  if (withoutConduct_->isChecked()) {
    PutTitleCell({GroupRow, Conduct, UnitRow, Classification}, "Điểm học tập", bold);
    PutTitleCell({CaptionRow, Conduct, CaptionRow, ConductRank}, "TBC", bold);
    PutTitleCell({CaptionRow, Average, CaptionRow, Classification}, "Xếp loại", bold);
  } else {
    PutTitleCell({GroupRow, Conduct, UnitRow, ConductRank}, "Điểm rèn luyện", bold);
    PutTitleCell({GroupRow, Average, UnitRow, Classification}, "Điểm học tập", bold);
    int column = Conduct;
    for (const char* caption : {"ĐRL", "Xếp loại", "TBC", "Xếp loại"})
      put(CaptionRow, column++, caption, plain);
  }
  grid_->setRowHeight(UnitRow, 50);
  if (units.isEmpty()) return;

  const bool vocational = regulation_.graduation == GraduationRule::Vocational;
  PutTitleCell({GroupRow, FirstMark, GroupRow, lastMark_},
               vocational ? "Chi tiết điểm môn học - mô-đun" : "Chi tiết điểm các học phần", bold);
  int column = FirstMark, number = 0;
  for (const SheetUnit& unit : units) {
    const QString numbered = numberUnits_->isChecked() ? QString("%1. ").arg(++number) : QString();
    PutTitleCell({UnitRow, column, UnitRow, column + 2},
                 numbered + unit.course.label() + "\n (" + sys::formatNumber(unit.course.credits, {}) + ')',
                 bold);
    for (const char* caption : {"TBKT", "Thi", "TK"})
      put(CaptionRow, column++, caption, {.size = 7, .back = kSheetHeading});
  }
}

// --- The students ----------------------------------------------------------------------------------------

void udeDiemtatCaMax::writeSummary(int row, const Figures& figures, bool first) {
  const std::optional<double> value = first ? figures.firstAverage : figures.average;
  const QString average = shown::average(figures, value).text;
  const QString rank = (first ? figures.firstRank : figures.rank).name;
  const Look look{.bold = true, .underline = value && *value < grades::kPass, .back = kGreen};
  if (withoutConduct_->isChecked()) {
    PutTitleCell({row, Conduct, row, ConductRank}, average, look);
    PutTitleCell({row, Average, row, Classification}, rank, {});
    return;
  }
  put(row, Conduct, shown::conduct(figures).text, {.bold = true, .back = kPeach});
  put(row, ConductRank, figures.conductRank, {});
  put(row, Average, average, look);
  put(row, Classification, rank, {});
}

void udeDiemtatCaMax::writeUnit(int row, int column, const UnitSummary& marks) {
  const auto write = [&](int at, std::optional<double> mark, bool result) {
    const bool failed = mark && sys::roundHalfUp(*mark, 1) < grades::kPass;
    put(row, at, numberText(mark, "0.0"),
        {.bold = result,
         .underline = failed,
         .back = !result  ? QColor()
                 : failed ? grades::kBelow5
                          : kPeach});
  };
  write(column + 2, marks.result, true);
  if (marks.transferred) return PutTitleCell({row, column, row, column + 1}, "Chuyển", {});
  write(column, marks.assessment, false);
  write(column + 1, marks.exam, false);
}

// --- Below the table -------------------------------------------------------------------------------------

void udeDiemtatCaMax::ChenCuoi(const Counts& counts, int students) {
  int row = lastStudent_ + 1;
  for (const QString& line : {QString("Tổng HSSV: %1").arg(students),
                              QString("Đánh giá tỷ lệ theo xếp loại trung bình chung học tập ")}) {
    PutTitleCell({row, Conduct, row, edge_}, line, {.bold = true, .align = kLeft});
    ++row;
  }

  // Two halves side by side: name, count and rate, each from its column to the next one's.
  constexpr int kHalves[][4] = {{Conduct, Average, Classification, FirstMark},
                                {FirstMark + 1, FirstMark + 4, FirstMark + 6, FirstMark + 8}};
  constexpr std::pair<grades::Rank, const char*> kRanks[] = {
      {grades::Rank::Excellent, "Xuất sắc"}, {grades::Rank::VeryGood, "Giỏi"},
      {grades::Rank::Good, "Khá"},           {grades::Rank::Fair, "TK khá"},
      {grades::Rank::Average, "Trung bình"}, {grades::Rank::Weak, "Yếu"}};
  const auto* listed = kRanks;
  for (const auto& places : kHalves) {
    const auto line = [&](int at, const QStringList& texts, bool bold) {
      for (int i = 0; i < 3; ++i)
        PutTitleCell({at, places[i], at, places[i + 1] - 1}, texts[i], {.bold = bold});
    };
    line(row, {"Xếp loại", "SL", "Tỷ lệ %"}, true);
    for (int below = 1; below <= 3; ++below) {
      const auto& [rank, name] = *listed++;
      const int count = counts.value(rank);
      line(row + below,
           {name, QString::number(count), sys::formatNumber(count * 100.0 / std::max(students, 1), "0.00")},
           false);
    }
    drawTable({row, places[0], row + 3, places[3] - 1});
  }
  row += 5;

  const ReportTemplate options = printOptions();
  const int middle = (FirstMark + edge_ + 1) / 2;
  const std::tuple<const SignatureBlock&, int, int> signers[] = {
      {options.Rep_NguoiLap, Number, Name},
      {options.Rep_TruongPhong, Conduct, Classification},
      {options.Rep_TruongKhoa, FirstMark, middle - 1},
      {options.Rep_Giamdoc, middle, edge_}};
  for (const auto& [block, first, last] : signers) {
    if (!block.shown) continue;
    PutTitleCell({row, first, row, last}, QString(block.title).replace(u'|', u'\n'), {.bold = true});
    PutTitleCell({row + 2, first, row + 2, last}, QString(block.name).replace(u'|', u' '), {.bold = true});
    if (block.title.contains(u'|')) grid_->setRowHeight(row, 2 * kLineHeight);
  }
  grid_->setRowHeight(row + 1, 50);
}

SheetShape udeDiemtatCaMax::shape() const {
  return {.firstHeading = GroupRow,
          .lastHeading = CaptionRow,
          .lastRow = lastStudent_,
          .groupRow = UnitRow,
          .repeatsHeadings = repeatHeadings_->isChecked(),
          .repeatedColumns = repeatNames_->isChecked() ? Name : 0,
          .firstPageColumns = edge_,
          .firstNumbers = Conduct};
}
