#include "windows/online/quizzes/resultpage.h"

#include <QCheckBox>
#include <QLineEdit>

#include "reportlib/core/gridmeasures.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/online/marktransfer.h"
#include "system/numberformat.h"
#include "windows/online/colours.h"
#include "windows/online/quizzes/quizpage.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"Stt",   "Stt",            35,  Cell::RowNumber},
    {"MaHS",  "Mã HS",          95},
    {"Masv",  "Account",        95},
    {"lop",   "Lớp",            105},
    {"HoTen", "Họ và tên",      160},
    {"d1",    "Câu đúng",       50,  Cell::Number},
    {"d11",   "Điểm moodle",    60,  Cell::Number},
    {"d2",    "Điểm thang 10",  65,  Cell::Number},
    {"d3",    "Điểm quy đổi",   60,  Cell::Number},
    {"d4",    "Ký tên",         95, Cell::Text, grid::Tag(kForSigning)},
    {"ip",    "IP cuối",        100},
    {"vtime", "Thời gian cuối", 70},
    {"d5",    "Ghi chú",        80},
};
// clang-format on

const ui::ComboItems kSources = {
    {"Điểm moodle", "d11"}, {"Điểm thang 10", "d2"}, {"Điểm quy đổi (60%)", "d3"}};
const QColor kSourceBack(255, 170, 255);

}  // namespace

// clang-format off
const ToolOf<ResultPage> ResultPage::kTools[] = {
    {"load",     "Xem điểm",    "refresh", Right::None, &ResultPage::LoadQuizResults},
    {"transfer", "Chuyển điểm", "mark",    Right::Edit, &ResultPage::transfer, false,
     "Chuyển điểm từ Moodle về phần mềm.\nChuyển điểm cho cột đang chọn."},
};
// clang-format on

ResultPage::ResultPage(const QuizPage& quizzes)
    : SitePage(online::kTestsCommand),
      quizzes_(quizzes),
      grid_(addList("frmAdmin_TracNghiem4", kColumns, "BẢNG ĐIỂM")),
      format_(new QLineEdit("0.0")),
      hideAbsent_(new QCheckBox("Ẩn học viên không thi")),
      component_(new ui::ComboList),
      source_(new ui::ComboList) {
  setTools(kTools);
  grid_->setEditable(false);
  format_->setToolTip("Định dạng điểm chuyển");
  format_->setMaximumWidth(fontMetrics().averageCharWidth() * 9);
  component_->setObjectName("cboDiem");
  source_->setObjectName("cboCotChuyen");
  source_->setPlaceholderText("Chọn điểm...");
  source_->setItems(kSources);
  source_->selectKey("d2");
  addChoices(
      {{"Chuyển:", source_}, {"Vào cột điểm:", component_}, {"Định dạng:", format_}, {"", hideAbsent_}});
  setContent(grid_);
  showColumns();

  connect(&quizzes, &QuizPage::quizChanged, this, [this] {
    grid_->clear();
    followResults({});
  });
  connect(format_, &QLineEdit::textChanged, this, &ResultPage::showColumns);
  connect(hideAbsent_, &QCheckBox::toggled, this, &ResultPage::ApplyNonTakerFilter);
  connect(source_, &ui::ComboList::chosen, this, &ResultPage::showColumns);
}

void ResultPage::enter() {
  if (!quizzes_.quiz() || grid_->rowCount() > 0) return;
  const QString chosen = component_->currentIndex() < 0 ? "KD01" : component_->currentKey();
  component_->setItems(online::LoadMarkColumns(quizzes_.course().code));
  for (const ui::ComboItem& item : component_->items())
    if (online::componentOf(item.key) == online::componentOf(chosen)) component_->selectKey(item.key);
  LoadQuizResults();
}

void ResultPage::showColumns() {
  const QString format = format_->text().trimmed().replace(',', '.');
  for (const ui::ComboItem& source : kSources)
    grid_->changeColumn(source.key, [&](grid::Column& column) {
      column.format = format.isEmpty() ? "0.0" : format;
      column.back = source.key == source_->currentKey() ? kSourceBack : QColor();
    });
}

void ResultPage::LoadQuizResults() {
  grid_->clear();
  if (quizzes_.quiz()) showResults(currentChoice().code);
}

void ResultPage::showResults(const QString& node) {
  followResults([=, this] { showResults(node); }, Reading::Elsewhere);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(quizzes_.quizHeading() + '\n' + quizzes_.courseHeading(node));
  for (const auto& [student, address, score] : moodle::resultsOf(quizzes_.quiz()->id, node)) {
    const int row = grid_->addRow(student.code, score.has_value());
    grid_->setText(row, "MaHS", student.code);
    grid_->setText(row, "Masv", student.number);
    grid_->setText(row, "lop", GetThongTinLop(student.code).name);
    grid_->setText(row, "HoTen", student.name);
    grid_->setText(row, "ip", address);
    if (!score) {
      grid_->setRowColours(row, online::kSetAside);
      continue;
    }
    if (score->correct) grid_->setNumber(row, "d1", *score->correct);
    grid_->setNumber(row, "d11", score->grade);
    grid_->setNumber(row, "d2", score->outOfTen);
    if (score->converted) grid_->setNumber(row, "d3", *score->converted);
  }
  ApplyNonTakerFilter();
}

void ResultPage::ApplyNonTakerFilter() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    grid_->setRowVisible(row, grid_->rowId(row) != 0 || !hideAbsent_->isChecked());
  grid_->numberRows();
  noteFiltered(*grid_);
}

void ResultPage::transfer() {
  const QString course = quizzes_.course().code;
  if (!quizzes_.quiz() || course.isEmpty() || component_->currentKey().isEmpty() ||
      source_->currentKey().isEmpty())
    throw Refusal("Kiểm tra lại các thông tin chuyển điểm (học phần, kỳ thi, loại cột điểm)");
  QList<online::QuizMark> marks;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const auto mark = sys::parseNumber(grid_->shownText(row, source_->currentKey()));
        mark && grid_->isRowVisible(row))
      marks.append({grid_->rowKey(row), *mark});
  if (marks.isEmpty()) throw Refusal("Không có điểm nào để chuyển. Hãy \"Xem điểm\" trước.");
  QStringList reasons;
  askBeforeReplacing(
      [&](const Replacing& decided) {
        reasons = online::TransferQuizMarks(course, component_->currentKey(), marks, decided);
      },
      "Chuyển điểm " + quizzes_.quizHeading() + "\nChuyển: " + source_->currentText() +
          "\nCột điểm: " + component_->currentText() + "\nChắc chắn chuyển điểm?");
  if (reasons.isEmpty()) return;
  const QString count =
      QString("Không chuyển được điểm của %1/%2 học viên:\n").arg(reasons.size()).arg(marks.size());
  reasons.removeDuplicates();
  throw Refusal(count + reasons.join('\n'));
}
