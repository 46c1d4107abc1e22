#include "windows/statistics/classificationwindows.h"

#include <QCheckBox>

#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/transcripts/classsheet.h"

using namespace statistics;

// clang-format off
const ToolOf<udeRepKhaGioi> udeRepKhaGioi::kTools[] = {
    {"lop",    "Phân tích lớp",               "class",   Right::None,  &udeRepKhaGioi::takeClass},
    {"load",   "Đọc danh sách thống kê",      "refresh", Right::None,  &udeRepKhaGioi::load, true},
    {"loadhp", "Danh sách thống kê học phần", "list",    Right::None,  &udeRepKhaGioi::countCourseUnits, true},
    {"in",     "In danh sách",                "print",   Right::Print, &udeRepKhaGioi::printList, true},
    {"CN",     "Cập nhật lại danh sách",      "mark",    Right::Edit,  &udeRepKhaGioi::recompute, true},
};
const ToolOf<udeDSKhaGioi> udeDSKhaGioi::kTools[] = {
    {"lop",  "Phân tích lớp",          "class",   Right::None,  &udeDSKhaGioi::takeClass},
    {"load", "Đọc dữ liệu theo lớp",   "refresh", Right::None,  &udeDSKhaGioi::DocDSKhaGioi, true},
    {"in",   "In danh sách",           "print",   Right::Print, &udeDSKhaGioi::printList, true},
    {"CN",   "Cập nhật lại danh sách", "mark",    Right::Edit,  &udeDSKhaGioi::recompute, true},
};
// clang-format on

ClassificationWindow::ClassificationWindow(const QString& caption, const QString& command,
                                           const QString& layoutName, const QList<Stretch>& stretches,
                                           bool widely)
    : StatisticsWindow(caption, command),
      grid_(addList(layoutName)),
      stretch_(makeList("cboHK", {})),
      cohort_(makeList("cboKhoa", years().mid(widely ? 0 : 1))),
      level_(makeWeightList("cboCap", "CD", widely)),
      mode_(makeWeightList("cboHe", "HT", widely)),
      command_(command),
      stretches_(stretches) {
  ui::ComboItems periods;
  for (const Stretch& one : stretches) periods.append({.text = one.caption()});
  stretch_->setItems(periods);
  cohort_->selectNumber(runningYear());
  if (const QString usual = GetDefaultTieuThuc("CD"); !usual.isEmpty()) level_->selectKey(usual);
  mode_->selectNumber(1);
  setContent(grid_);
}

std::optional<Stretch> ClassificationWindow::stretch() const {
  if (stretch_->currentIndex() < 0) return {};
  return stretches_[stretch_->currentIndex()];
}

Intake ClassificationWindow::intake() const {
  return {cohort_->currentKey(), level_->currentNumber(), mode_->currentNumber()};
}

void ClassificationWindow::takeClass() {
  const QString code = chosenNode().code;
  if (code.size() != kClassCode) return;
  cohort_->selectKey(cohortOf(code));
  level_->selectNumber(int(levelOf(code)));
  mode_->selectNumber(int(studyModeOf(code)));
}

bool ClassificationWindow::takeClassAndTerm() {
  const QString code = chosenNode().code;
  if (code.size() != kClassCode) return false;
  takeClass();
  return stretch_->selectText(Stretch{Stretch::Kind::Term, transcripts::latestMarkedTerm(code)}.caption());
}

void ClassificationWindow::printList() { print(*grid_); }

void ClassificationWindow::recompute() {
  if (!AskYesNo(
          "Kết quả xếp loại học tập sẽ được lưu lại trong bảng điểm tổng hợp. Tuy nhiên, khi thay đổi điểm "
          "thành phần cần thực hiện chức năng này để lưu lại kết quả xếp loại."))
    return;
  const std::optional<Stretch> chosen = stretch();
  if (!chosen) throw Refusal("Phải chọn học kỳ cập nhật");
  const TreeChoice node = chosenNode();
  if (!AskYesNo("Chắc chắn cập nhật lại: " + chosen->caption() + " của " + node.name)) return;
  grades::OpenClasses skipped;
  if (chosen->kind == Stretch::Kind::Graduation)
    ShowInfoMsg("Lấy dữ liệu trong quản lý văn bằng để thống kê");
  else
    skipped = updateResults(command_, *chosen, node.code);
  ShowInfoMsg("Đã cập nhật xong" + grades::openNote(skipped));
}

udeRepKhaGioi::udeRepKhaGioi()
    : ClassificationWindow("Thống kê sinh viên khá giỏi", "rep_KhaGioi", "uderepKhaGioi",
                           stretches(16) << Stretch{Stretch::Kind::Graduation}, true),
      byMajor_(new QCheckBox("Thống kê theo ngành")),
      reviewed_(new QCheckBox("Thống kê theo ver 8.4")) {
  setTools(kTools);
  reviewed_->setToolTip("Cập nhật kết quả học tập trong bảng điểm tổng hợp trước khi thống kê");
  addChoices({{"Học kỳ:", stretch_},
              {"Khóa:", cohort_},
              {"Cấp đào tạo:", level_},
              {"Hệ", mode_},
              {"", byMajor_},
              {"", reviewed_}});
  connect(byMajor_, &QCheckBox::clicked, this, [this] { safely([&] { count(); }); });
  showTable(*grid_, {"Chọn học kỳ, rồi bấm \"Đọc danh sách thống kê\""});
  if (takeClassAndTerm()) count();
}

void udeRepKhaGioi::load() {
  if (!stretch()) throw Refusal("Chọn học kỳ");
  count();
}

void udeRepKhaGioi::count() {
  const bool byMajor = byMajor_->isChecked(), reviewed = reviewed_->isChecked();
  if (byMajor && level_->currentNumber() == 0) throw Refusal("Chọn cấp đào tạo");
  follow([=, this, chosen = stretch().value_or(Stretch()), intake = intake()] {
    showTable(*grid_, byMajor ? ThongKeTheoNganh(chosen, intake) : ThongKeTheoLop(chosen, intake, reviewed));
  });
}

void udeRepKhaGioi::countCourseUnits() {
  follow([this, chosen = stretch().value_or(Stretch()), intake = intake(), node = chosenNode().code] {
    showTable(*grid_, ThongKeHocPhan(chosen, intake, node));
  });
}

udeDSKhaGioi::udeDSKhaGioi()
    : ClassificationWindow("Danh sách học lực", "rep_kg", "Danhsachhocluc", stretches(10), false) {
  setTools(kTools);
  ui::ComboItems labels;
  for (const Category& label : classificationLabels()) labels.append({.text = label.name, .key = label.code});
  label_ = makeList("cboLoai", withAll(labels), [this] { showChosenLabel(); });
  label_->setCurrentIndex(0);
  addChoices(
      {{"Học kỳ:", stretch_}, {"Khóa:", cohort_}, {"Cấp ĐT:", level_}, {"Hệ", mode_}, {"Loại", label_}});
  showTable(*grid_, {"Chọn học kỳ và cấp đào tạo, rồi bấm \"Đọc dữ liệu theo lớp\"", standingColumns()});
  if (takeClassAndTerm()) DocDSKhaGioi();
}

void udeDSKhaGioi::DocDSKhaGioi() {
  if (!stretch()) throw Refusal("Chọn học kỳ");
  if (cohort_->currentKey().isEmpty()) throw Refusal("Chọn khoá cần thống kê");
  if (level_->currentNumber() == 0) throw Refusal("Chọn cấp cần thống kê");
  if (mode_->currentNumber() == 0) throw Refusal("Chọn hệ cần thống kê");
  follow([this, chosen = *stretch(), intake = intake(), node = chosenNode().code] {
    showTable(*grid_, standingList(chosen, intake, node));
    showChosenLabel();
  });
}

void udeDSKhaGioi::showChosenLabel() {
  const grid::Grid::Loading loading(*grid_);
  const ui::ComboItem label = label_->current();
  int serial = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowKey(row).isEmpty()) continue;
    const bool shown = label.key.isEmpty() ||
                       grid_->text(row, "loaiHT").compare(label.text.trimmed(), Qt::CaseInsensitive) == 0;
    grid_->setRowVisible(row, shown);
    if (shown) grid_->setText(row, "~stt", QString::number(++serial));
  }
  noteFiltered(*grid_);
}
