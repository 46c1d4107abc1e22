#include "windows/attendance/conduct/conductentry.h"

#include <QCheckBox>
#include <QLabel>

#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/markstore.h"
#include "system/numberformat.h"
#include "windows/base/gridhelpers.h"

using attendance::ConductEdit;
using grid::Back;
using grid::Cell;
using grid::Centred;
using grid::Group;
using grid::Locked;
using grid::MaxLength;

namespace {

constexpr char kCommand[] = "ql_rl";

// clang-format off
const grid::Column kAverage = {"L0", " Điểm  HK(L1)", 50, Cell::Text, Locked, Centred};
const QList<grid::Column> kTotals = {
    {"TongLop", "Lớp",               44,  Cell::Number, Locked, Centred, Group(" Điểm tổng cộng")},
    {"TongHS",  "HS/SV",             44,  Cell::Number, Locked, Centred, Group(" Điểm tổng cộng")},
    {"TDKT",    "Điểm khen thưởng",  54,  Cell::Number, Centred, Back(226, 246, 226)},
    {"GCKT",    "Lý do khen thưởng", 76,  Cell::Text,   MaxLength(1000)},
    {"TDKL",    "Điểm Kỷ luật",      50,  Cell::Number, Centred, Back(255, 230, 230)},
    {"MKL",     "Mức Kỷ luật",       70,  Cell::List},
    {"GCKL",    "Lý do Kỷ luật",     76,  Cell::Text,   MaxLength(250)},
    {"TC",      "Tổng công",         44,  Cell::Number, Locked, Centred},
    {"XL",      "Xếp loại",          96,  Cell::Text,   Locked},
    {"GC",      "Ghi chú",           80,  Cell::Text,   MaxLength(20)},
};
constexpr QRgb kCriterionColours[] = {0xffe6e6, 0xfff4d6, 0xe2f0ff, 0xe2f6e2, 0xf0e6ff};
// clang-format on

/// The columns that hold no points.
const QHash<QString, ConductEdit::Of> kWords = {{"GCKT", ConductEdit::Of::RewardReason},
                                                {"MKL", ConductEdit::Of::DisciplineForm},
                                                {"GCKL", ConductEdit::Of::DisciplineReason},
                                                {"GC", ConductEdit::Of::Note}};

constexpr double kBestScore = 100;
const QColor kTooMuch(255, 0, 255);

/// The form teacher needs no right to keep the conduct of the class.
int rightsIn(const QString& classCode) {
  return GetRight(kCommand) | (IsGVChuNhiem(classCode) ? Right::Edit | Right::Delete : Right::None);
}

}  // namespace

// clang-format off
const ToolOf<RL_NhapDiem> RL_NhapDiem::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu",                 "refresh",  Right::None,   &RL_NhapDiem::LoaddiemRenLuyen},
    {"def",        "Lấy điểm tối đa cho cột",         "down",     Right::Edit,   &RL_NhapDiem::fillWithMaximum, true},
    {"del",        "Xoá điểm rèn luyện học kỳ",       "clear",    Right::Delete, &RL_NhapDiem::deleteTerm},
    {"dn",         "Định nghĩa các tiêu chí",         "settings", Right::Print,  &RL_NhapDiem::defineCriteria, true},
    {"chitiet",    "Chi tiết phiếu đánh giá",         "card",     Right::Print,  &RL_NhapDiem::openSheet},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",     Right::Print,  &RL_NhapDiem::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",    Right::Print,  &RL_NhapDiem::clipAll},
    {"excel",      "Cập nhật điểm từ Clipboard",      "paste",    Right::Edit,   &RL_NhapDiem::importCells, true},
    {"cn",         "Cập nhật lại bảng điểm",          "save",     Right::Edit,   &RL_NhapDiem::saveAll},
    {"in",         "Thống kê và In danh sách",        "print",    Right::Print,  &RL_NhapDiem::printWithRanks, true},
};
// clang-format on

RL_NhapDiem::RL_NhapDiem(const TreeChoice& theClass)
    : ConductWindow("Điểm rèn luyện", rightsIn(theClass.code)), class_(theClass.code) {
  setTools(kTools);
  makeTermLists([this] { LoaddiemRenLuyen(); });
  makeRankList("XL");
  const auto makeSwitch = [this](const char* key, const char* caption, const char* preset) {
    QCheckBox* box = makeBox(key, caption, [this, key] {
      rememberHere("Options", key, findChild<QCheckBox*>(key)->isChecked() ? "1" : "0");
      showColumns();
    });
    box->setChecked(iniFile().read("Options", key, preset) == "1");
    return box;
  };
  classScores_ = makeSwitch("NhapRLlop", "Lớp đánh giá", "1");
  selfScores_ = makeSwitch("NhapRLhs", "HS/SV tự đánh giá", "0");
  blank_ = makeBox("bmCheck2", "Phiếu trắng", [this] { LoaddiemRenLuyen(); });
  addChoices({{"Năm học:", years_},
              {"Học kỳ:", digits_},
              {"", termLabel_},
              {"Xếp loại:", ranks_},
              {"", classScores_},
              {"", selfScores_},
              {"", blank_},
              {"", refusal_ = new QLabel}});
  setContent(grid_);
  connect(grid_, &grid::Grid::changing, this, [this](int row, int column, QString& text, bool& accept) {
    accept = accept && mayTake(column, text);
    if (column != grid_->column("MKL") || !text.isEmpty() || grid_->text(row, column).isEmpty()) return;
    accept =
        AskLoss("Xóa kỷ luật \"" + grid_->text(row, column) + "\" của " + grid_->text(row, "hoten") + '?');
    if (!accept) grid::Grid::refuse({});
  });
  lockClosedRecords();
  connect(grid_, &grid::Grid::changed, this, &RL_NhapDiem::cellChanged);
  connect(grid_, &grid::Grid::changesFinished, this, &RL_NhapDiem::SavediemCell);
  tellStoredAtOnce(*grid_);
  grid_->setEditable(grades::conductRefusal(kCommand, class_, 0).isEmpty());
  listYears(class_);
  listRanks(class_);
  safely([this] { LoaddiemRenLuyen(); });
}

void RL_NhapDiem::LoaddiemRenLuyen() {
  followResults([this] { LoaddiemRenLuyen(); });
  const grid::Grid::Loading loading(*grid_);
  term_ = termOf(class_);
  criteria_ = attendance::loadCriteria(attendance::criteriaSetOf(class_));
  layOutScores();
  grid_->setTitle(title());
  refusal_->setText(grades::conductRefusal(kCommand, class_, term_));
  grid_->setEditable(term_ > 0 && !blank_->isChecked() && refusal_->text().isEmpty());
  for (const char* tool : {"def", "cn"}) toolBar().setEnabled(tool, !blank_->isChecked());
  requireMarkTable(class_, attendance::kNoMarkTable);
  if (term_ == 0) return;
  const QList<ListedStudent> students = listStudents(class_);
  for (const ListedStudent& student : students) addStudent(student);
  if (blank_->isChecked()) return renumber();
  showStored(codesOf(students), attendance::WithAverage::Yes);
  CboLoai_Click();
  goToOpenCell();
}

void RL_NhapDiem::layOutScores() {
  QList<grid::Column> columns{kAverage};
  for (int number = 1; number <= attendance::criteriaCounted(class_); ++number) {
    const auto criterion = std::ranges::find(criteria_, number, &attendance::Criterion::number);
    const QString maximum =
        criterion == criteria_.end() ? QString() : sys::formatNumber(criterion->maximum, {});
    for (const auto& [key, who] : {std::pair(attendance::classScore(number), "Lớp"),
                                   std::pair(attendance::selfScore(number), "HS/SV")}) {
      grid::Column column(key, who + (maximum.isEmpty() ? QString() : "\n[" + maximum + ']'), 50,
                          Cell::Number, Centred);
      column.group = QString(" Điểm  (TC%1)").arg(number);
      column.tag = maximum;
      column.back = kCriterionColours[number - 1];
      columns += column;
    }
  }
  layOut(IsQuyDinhMoi(class_) ? "udenhapdiem_RL09" : "udenhapdiem_RL", columns + kTotals);
  grid_->setListItems("MKL", categoryItems("KL"));
  showColumns();
}

QString RL_NhapDiem::title() const {
  const QString teacher = GetThongTinLop(class_).teacher;
  const bool locked = term_ > 0 && IsLockedRL(class_, QString::number(term_));
  return termText() + (locked ? " (đã khóa)\n" : "\n") + classTitle(class_) +
         (teacher.isEmpty() ? QString() : " - GVCN: " + GetHoTenGV(teacher));
}

void RL_NhapDiem::showStored(const QStringList& students, attendance::WithAverage withAverage) {
  const QHash<QString, attendance::TermConduct> stored =
      attendance::loadConduct(students, term_, withAverage);
  for (const auto& [student, conduct] : stored.asKeyValueRange()) {
    seen_[student] = conduct;
    const int row = grid_->findRow(student);
    if (withAverage == attendance::WithAverage::Yes && conduct.average > 0)
      grid_->setText(row, "L0", sys::formatNumber(*conduct.average, grades::GetDiemFormat(class_)));
    for (int column = 1; column <= grid_->columnCount(); ++column)
      if (const grid::Column& shown = grid_->columnAt(column); shown.kind == Cell::Number && !shown.locked)
        showPoints(row, column, conduct.pointsOf(shown.key));
    showPoints(row, "TongLop", conduct.classSum);
    showPoints(row, "TongHS", conduct.selfSum);
    showPoints(row, "TC", conduct.score);
    grid_->setCellColours(
        row, "TC", conduct.classSum > kBestScore || conduct.selfSum > kBestScore ? kTooMuch : QColor());
    grid_->setText(row, "GCKT", conduct.rewardReason);
    grid_->setCell(row, "MKL", conduct.discipline.formName, conduct.discipline.form);
    grid_->setText(row, "GCKL", conduct.disciplineReason);
    showRank(row, "XL", conduct.rank);
    grid_->setText(row, "GC", conduct.note);
  }
  setChanged(false);
}

void RL_NhapDiem::showColumns() {
  for (int number = 1; number <= attendance::kMostCriteria; ++number) {
    grid_->setColumnVisible(attendance::classScore(number), classScores_->isChecked());
    grid_->setColumnVisible(attendance::selfScore(number), selfScores_->isChecked());
  }
  for (const char* column : {"TongLop", "TDKT"}) grid_->setColumnVisible(column, classScores_->isChecked());
  grid_->setColumnVisible("TongHS", selfScores_->isChecked());
}

/// A criterion takes its maximum, what has none the best score of a term.
bool RL_NhapDiem::mayTake(int column, const QString& text) const {
  const grid::Column& about = grid_->columnAt(column);
  const double maximum = about.tag.toDouble(), most = maximum > 0 ? maximum : kBestScore;
  if (about.kind != Cell::Number || sys::parseNumber(text).value_or(0) <= most) return true;
  grid::Grid::refuse("Điểm tối đa là " + sys::formatNumber(most, {}) + '.');
  return false;
}

void RL_NhapDiem::cellChanged(int row, int column) {
  const QString key = grid_->columnAt(column).key, text = grid_->text(row, column).trimmed();
  ConductEdit edit{studentAt(row), kWords.value(key, ConductEdit::Of::Points), text, {}};
  if (edit.of == ConductEdit::Of::DisciplineForm && !text.isEmpty()) edit.text = grid_->code(row, column);
  if (edit.of == ConductEdit::Of::Points) {
    edit.text = key;
    edit.points = sys::parseNumber(text);
  }
  edit.seen = seen_.value(edit.student);
  edits_ += edit;
}

/// Afterwards the rows show what is stored, whether that worked or not.
void RL_NhapDiem::SavediemCell() {
  const QList<ConductEdit> edits = std::exchange(edits_, {});
  QStringList students;
  for (const ConductEdit& edit : edits) students += edit.student;
  students.removeDuplicates();
  safely([&] {
    const Replacing decided = askBeforeReplacing(
        [&](const Replacing& now) { attendance::storeConduct(kCommand, class_, term_, edits, now); });
    if (!decided.kept.isEmpty()) grid::Grid::refuse({});
  });
  safely([&] { showStored(students, attendance::WithAverage::No); });
}

// --- Tools

void RL_NhapDiem::requireEntry() const {
  if (unchosen()) throw Refusal(termText());
  if (term_ == 0) throw Refusal("Học kỳ này không thuộc khóa học của lớp.");
  if (const QString reason = grades::conductRefusal(kCommand, class_, term_); !reason.isEmpty())
    throw Refusal(reason);
}

void RL_NhapDiem::fillWithMaximum() {
  requireEntry();
  const int column = grid_->currentColumn();
  const QString maximum = column > 0 ? grid_->columnAt(column).tag : QString();
  if (maximum.toDouble() <= 0) throw Refusal("Chọn cột của một tiêu chí.");
  if (!AskYesNo("Lấy điểm tối đa cho cột này.\nChỉ những ô còn trống được điền.\nBạn chắc chắn?")) return;
  QList<grid::Grid::Edit> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row) && !isLocked(studentAt(row)) && grid_->text(row, column).isEmpty())
      edits.append({row, column, maximum});
  grid_->editCells(edits);
}

void RL_NhapDiem::deleteTerm() {
  requireEntry();
  if (!AskLoss("Chắc chắn xoá điểm rèn luyện của lớp này?")) return;
  grades::deleteConductMarks(kCommand, class_, term_);
  LoaddiemRenLuyen();
}

void RL_NhapDiem::saveAll() {
  requireEntry();
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!isLocked(studentAt(row))) edits_.append({studentAt(row), ConductEdit::Of::Totals});
  SavediemCell();
}

void RL_NhapDiem::importCells() {
  requireEntry();
  ConductWindow::importCells();
}

void RL_NhapDiem::defineCriteria() { runCommand("rl_tc", {.kind = "lo", .code = class_}); }
