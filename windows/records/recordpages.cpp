#include "windows/records/recordpages.h"

#include "rules/common/lookups/categories.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/formulas/formularecords.h"
#include "rules/records/personalrecord.h"
#include "rules/records/studyresults.h"
#include "system/numberformat.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using grid::Centred;
using grid::Locked;

namespace {

constexpr char kDate[] = "dd/MM/yyyy", kMark[] = "0.0";
constexpr int kFirstMarkColumn = 6, kTestsOfAKind = 10, kFinalWeight = 100;
constexpr grid::Trait kNumberBack = grid::Back(224, 233, 233), kMoney = grid::Format("### ### ###");
const QColor kNeutral(224, 224, 224), kSummary(255, 224, 192), kOverall(255, 0, 255),
    kGraduation(128, 255, 128), kGraduationMean(240, 158, 159), kRetaken(0, 255, 0);

int addLine(grid::Grid& grid, int level, grid::Grid::Col column, const QString& text, QColor back = {}) {
  const int row = grid.addRow();
  grid.setRowLevel(row, level);
  grid.setText(row, column, text);
  if (back.isValid()) {
    grid.setRowColours(row, back);
    grid.setRowFont(row, listFont(ListFont::Heading));
  }
  return row;
}

void showAmount(grid::Grid& grid, int row, const char* column, double amount) {
  if (amount != 0) grid.setNumber(row, column, amount);
}

// --- Absences

QList<grid::Column> absenceColumns() {
  // clang-format off
  return {{"~stt",       "TT",            40,  Cell::Text,   Locked, Centred},
          {"tieude",     "Tên học phần",  220, Cell::Text,   Locked},
          {"sotiet",     "Tổng số tiết",  60,  Cell::Number, Locked, Centred},
          {"Loai",       "Loại",          50,  Cell::Text,   Locked, Centred},
          {"Hoten",      "Tên bài giảng", 200, Cell::Text,   Locked},
          {"sotietvang", "Số tiết vắng",  60,  Cell::Number, Locked, Centred},
          {"ngay",       "Ngày vắng",     85,  Cell::Date,   Locked, Centred},
          {"Ghichu",     "Lý do",         120, Cell::Text,   Locked}};
  // clang-format on
}

void LoadDiemDanh(grid::Grid& grid, const QString& student) {
  QString unit;
  int units = 0;
  for (const records::MissedLesson& lesson : records::missedLessons(student)) {
    if (std::exchange(unit, lesson.unit) != lesson.unit)
      grid.setText(addLine(grid, grid::Heading, "tieude", lesson.unitName, kHeadingRow), "~stt",
                   QString::number(++units));
    const int row =
        addLine(grid, grid::Group1, "Hoten", lesson.title.isEmpty() ? "Chưa cập nhật..." : lesson.title);
    showAmount(grid, row, "sotiet", lesson.lessonPeriods);
    showAmount(grid, row, "sotietvang", lesson.periods);
    grid.setText(row, "Loai", lesson.kind);
    grid.setText(row, "ngay", lesson.day.toString(kDate));
    grid.setText(row, "Ghichu", lesson.reason);
  }
  grid.sumIntoHeadings("sotietvang", grid::Group1);
}

// --- Results

QList<grid::Column> resultColumns() {
  // clang-format off
  QList<grid::Column> columns{{"~tt",     "TT",           66,  Cell::Text,   Locked, Centred, kNumberBack},
                              {"MaHP",    "Mã HP",        70,  Cell::Text,   Locked},
                              {"TenHP",   "Tên học phần", 235, Cell::Text,   Locked},
                              {"VietTat", "Viết tắt",     60,  Cell::Text,   Locked, Centred},
                              {"Heso",    "ĐVHT",         48,  Cell::Number, Locked}};
  // clang-format on
  const auto addMarks = [&](const QString& key, const QString& caption, QColor back, int width) {
    columns.emplaceBack(key, caption, width, Cell::Text, Locked, Centred).back = back;
  };
  for (int test = 0; test < kTestsOfAKind; ++test)
    addMarks(QString("KDZZ%1").arg(test), QString("HS1.%1").arg(test), {255, 192, 192}, 46);
  for (int test = 0; test < kTestsOfAKind; ++test)
    addMarks(QString("KD~~%1").arg(test), QString("HS2.%1").arg(test), {192, 255, 192}, 46);
  QList<Category> components = categories("KD");
  const QStringList order = grades::componentOrder();
  std::ranges::stable_sort(
      components, {}, [&](const Category& component) { return order.indexOf(component.code.toUpper()); });
  for (const Category& component : std::as_const(components))
    addMarks(component.code, component.name, component.weight > 95 ? kSummary : QColor(),
             component.weight == kFinalWeight ? 95 : 42);
  columns.emplaceBack(kCancelColumn, "Hủy", 45, Cell::Check, grid::Back(192, 64, 0));
  return columns;
}

void showUnit(grid::Grid& grid, int row, const records::StudyResults::Unit& unit) {
  grid.setRowKey(row, unit.code);
  grid.setText(row, "MaHP", unit.code);
  grid.setText(row, "VietTat", unit.shortName);
  showAmount(grid, row, "Heso", unit.credits);
  grid.setChecked(row, kCancelColumn, false);
  if (unit.hasSubstitutes) {
    grid.setText(row, "TenHP", unit.name + " + HP thay thế");
    grid.setCellColours(row, "TenHP", {}, Qt::blue);
  }
  for (const auto& [component, mark] : unit.marks.asKeyValueRange()) {
    if (grid.column(component) < kFirstMarkColumn) continue;
    grid.setText(row, component, sys::formatNumber(mark, kMark));
    grid.setColumnVisible(component, true);
  }
}

void LoaddataDiem(grid::Grid& grid, const QString& student) {
  const records::StudyResults results = records::studyResultsOf(student);
  const Category* overall = findCategory("KD", kFinalWeight);
  const int final = overall ? grid.column(overall->code) : 0;
  for (int column = kFirstMarkColumn; column <= grid.columnCount(); ++column)
    grid.setColumnVisible(column, column == final);
  const auto summary = [&](int level, const QString& caption, const QString& value, QColor back) {
    grid.setText(addLine(grid, level, "TenHP", caption, back), final, value);
  };
  const auto average = [&](std::optional<double> value) { return numberText(value, results.format); };

  for (int term = 1, inCourse = 0; const records::StudyResults::Term& shown : results.terms) {
    addLine(grid, grid::Heading, "TenHP", QString("Học kỳ: %1").arg(term), kHeadingRow);
    for (int inTerm = 0; const records::StudyResults::Unit& unit : shown.units) {
      const int row = addLine(grid, grid::Group1, "TenHP", unit.name);
      grid.setText(row, "~tt", QString("%1.%2").arg(++inCourse).arg(++inTerm));
      showUnit(grid, row, unit);
    }
    summary(grid::Group1, QString("Điểm rèn luyện học kỳ %1").arg(term), numberText(shown.conduct), kNeutral);
    summary(grid::Group1, QString("Điểm trung bình chung học kỳ %1").arg(term++), average(shown.average),
            kNeutral);
  }
  summary(grid::Heading, "Điểm rèn luyện toàn khoá", numberText(results.conduct), kSummary);
  summary(grid::Heading, "Điểm trung bình chung toàn khoá", average(results.average), kOverall);
  addLine(grid, grid::Heading, "TenHP", "Điểm thi tốt nghiệp", kGraduation);
  for (const records::StudyResults::Component& component : results.components) {
    const int row = addLine(grid, grid::Group1, "TenHP", component.name);
    grid.setText(row, "MaHP", component.code);
    grid.setText(row, "VietTat", component.shortName);
    showAmount(grid, row, "Heso", component.weight);
    if (component.mark) grid.setText(row, final, sys::formatNumber(*component.mark, kMark));
    if (component.retaken) grid.setCellColours(row, final, kRetaken);
  }
  const grades::GraduationResult& graduation = results.graduation;
  summary(grid::Heading, "Điểm Trung bình thi Tốt nghiệp", numberText(graduation.exam, results.format),
          kGraduationMean);
  summary(grid::Heading, "Điểm xếp loại tốt nghiệp", numberText(graduation.mark, graduation.format),
          kOverall);
  summary(grid::Heading, "Xếp loại tốt nghiệp", graduation.rank.name, kSummary);
  grid.sumIntoHeadings("Heso", grid::Group1);
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.rowKey(row).isEmpty()) grid.setRowLocked(row);
}

// --- Fees

QList<grid::Column> feeColumns() {
  // clang-format off
  return {{"~tt",      "TT",        45,  Cell::Text,   Locked, Centred, kNumberBack},
          {"soCT",     "Số CT",     110, Cell::Text,   Locked},
          {"NgayCT",   "Ngày CT",   90,  Cell::Date,   Locked},
          {"ky",       "HK",        40,  Cell::Number, Locked},
          {"Khoan",    "Khoản thu", 170, Cell::Text,   Locked},
          {"SoTien",   "Số tiền",   95,  Cell::Number, Locked, kMoney},
          {"mien",     "Miễn giảm", 90,  Cell::Number, Locked, kMoney},
          {"nguoithu", "Người thu", 140, Cell::Text,   Locked, Centred},
          {"ghichu",   "Ghi chú",   100, Cell::Text,   Locked, Centred}};
  // clang-format on
}

void LoadCT(grid::Grid& grid, const QString& student) {
  double amounts = 0, reductions = 0;
  for (int number = 0; const records::Receipt& receipt : records::receiptsOf(student)) {
    const int head = addLine(grid, grid::Heading, "soCT", receipt.number, kSummary);
    grid.setText(head, "~tt", QString::number(++number));
    grid.setText(head, "NgayCT", receipt.day.toString(kDate));
    showAmount(grid, head, "ky", receipt.term);
    grid.setText(head, "nguoithu", receipt.collector);
    grid.setText(head, "ghichu", receipt.note);
    for (const records::Receipt::Line& line : receipt.lines) {
      const int row = addLine(grid, grid::Group1, "Khoan", line.item);
      showAmount(grid, row, "SoTien", line.amount);
      showAmount(grid, row, "mien", line.reduction);
      amounts += line.amount;
      reductions += line.reduction;
    }
  }
  grid.sumIntoHeadings("SoTien", grid::Group1);
  const int total = addLine(grid, grid::Heading, "Khoan", "Tổng cộng", kHeadingRow);
  showAmount(grid, total, "SoTien", amounts);
  showAmount(grid, total, "mien", reductions);
}

// clang-format off
constexpr ShownPage kPages[] = {
    {"ddanh",      "Điểm danh H.phần",       "calendar", "udeDiemdanh_TK",     absenceColumns, LoadDiemDanh},
    {kResultsPage, "Kết quả học tập",        "mark",     "udebangdiemchitiet", resultColumns,  LoaddataDiem},
    {"hocphi",     "Học phí, Các khoản thu", "money",    "Chitiethocphi",      feeColumns,     LoadCT},
};
// clang-format on

}  // namespace

std::span<const ShownPage> shownPages() { return kPages; }
