#include "windows/attendance/conduct/rankcounts.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/grades/standing/conduct.h"
#include "system/numberformat.h"
#include "windows/base/listfonts.h"

using attendance::ConductCount;
using grid::Cell;
using grid::Centred;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"Khoa", "Khóa",     50,  Cell::Text,   Centred},
    {"~stt", "TT",       36,  Cell::Text,   Centred},
    {"Lop",  "Tên lớp",  170, Cell::Text},
    {"Sl",   "Số lượng", 64,  Cell::Number, Centred},
};
// clang-format on

const QColor kSums(221, 221, 236);

/// Their numbers are the digits that class codes have for them.
ui::ComboItems digitItems(const QString& group) {
  ui::ComboItems items = categoryItems(group);
  for (ui::ComboItem& item : items) item.number = GetTrongSoTieuThuc(item.key).toInt();
  return withAll(items);
}

}  // namespace

// clang-format off
const ToolOf<Rl_ThongKe> Rl_ThongKe::kTools[] = {
    {"load", "Đọc danh sách", "refresh", Right::None,  &Rl_ThongKe::load},
    {"lop",  "Phân tích lớp", "class",   Right::None,  &Rl_ThongKe::takeClassFromTree},
    {"in",   "In danh sách",  "print",   Right::Print, &Rl_ThongKe::print, true},
};
// clang-format on

Rl_ThongKe::Rl_ThongKe()
    : StudentListWindow("Thống kê điểm rèn luyện", GetRight("rep_rl")),
      periods_(makeList("cboHK", [this] { load(); })),
      levels_(makeList("cboCap", [this] { load(); })),
      modes_(makeList("cboHe", [this] { load(); })),
      cohorts_(makeList("cboKhoa", [this] { load(); })) {
  setTools(kTools);
  grid_->setEditable(false);
  periods_->setItems(allPeriodItems());
  levels_->setItems(digitItems("CD"));
  levels_->setCurrentIndex(0);
  modes_->setItems(digitItems("HT"));
  modes_->selectNumber(1);
  ui::ComboItems cohorts = yearItems();
  for (ui::ComboItem& cohort : cohorts) cohort.key = cohort.key.right(2);
  cohorts_->setItems(withAll(cohorts));
  cohorts_->selectNumber(runningYear());
  addChoices({{"Học kỳ:", periods_}, {"Cấp đào tạo:", levels_}, {"Hệ", modes_}, {"Khóa:", cohorts_}});
  setContent(grid_);
  periods_->setCurrentIndex(0);
  kindOf(currentChoice().code) == CodeKind::Class ? takeClassFromTree() : load();
}

void Rl_ThongKe::load() {
  if (periods_->currentKey().isEmpty()) throw Refusal("Chọn học kỳ");
  const QMap<QString, QList<ConductCount>> cohorts =
      attendance::countConduct({levels_->currentNumber(), modes_->currentNumber(), cohorts_->currentKey()},
                               periodOf(periods_->current()));
  const grid::Grid::Loading loading(*grid_);
  layOutRanks(cohorts);
  QString title = periods_->current().text;
  for (const auto& [caption, list] : {std::pair(" - Khóa: ", cohorts_),
                                      std::pair(" - Cấp đào tạo: ", levels_), std::pair(" - Hệ: ", modes_)})
    if (!list->currentKey().isEmpty()) title += caption + list->current().text;
  grid_->setTitle(withCountedKinds(title));
  for (const auto& [cohort, classes] : cohorts.asKeyValueRange()) addCohort(cohort, classes);
}

void Rl_ThongKe::layOutRanks(const QMap<QString, QList<ConductCount>>& cohorts) {
  QMap<bool, QString> classUnder;  // one of the old regulation, one of the new
  for (const QList<ConductCount>& classes : cohorts)
    for (const ConductCount& one : classes) classUnder.insert(IsQuyDinhMoi(one.classCode), one.classCode);
  QList<grid::Column> columns = kColumns;
  for (const auto& [isNew, classCode] : classUnder.asKeyValueRange())
    for (const Category& rank : grades::conductScale(classCode)) {
      columns.append({rank.code, rank.name, 58, Cell::Text, Centred});
      if (classUnder.size() > 1) columns.last().group = isNew ? "Quy định mới" : "Quy định cũ";
    }
  layOutAll("uderepRenLuyen", columns);
  grid_->setColumnVisible("Khoa", true);
}

void Rl_ThongKe::addCohort(const QString& cohort, const QList<ConductCount>& classes) {
  const bool showsZeros = periods_->currentKey() != "HK";
  QMap<QString, int> inRank, rankable;  // by rank: who has it, and who is counted by its regulation
  int number = 0, students = 0;
  for (const ConductCount& one : classes) {
    const int row = grid_->addRow(one.classCode);
    if (number == 0) grid_->setText(row, "Khoa", "20" + cohort);
    grid_->setText(row, "~stt", QString::number(++number));
    grid_->setText(row, "Lop", one.name);
    showCount(row, "Sl", one.students);
    students += one.students;
    for (const Category& rank : grades::conductScale(one.classCode)) {
      const int count = one.ranks.value(rank.code);
      if (count > 0 || showsZeros) grid_->setText(row, rank.code, QString::number(count));
      inRank[rank.code] += count;
      rankable[rank.code] += one.students;
    }
  }
  const int sums = grid_->addRow(cohort), shares = grid_->addRow();
  grid_->setRowLocked(sums);
  grid_->setRowColours(sums, kSums);
  grid_->setRowFont(sums, listFont(ListFont::Heading));
  grid_->setText(sums, "Lop", "Tổng cộng");
  showCount(sums, "Sl", students);
  grid_->setRowColours(shares, kSums, Qt::red);
  grid_->setText(shares, "Lop", "  - Tỷ lệ %:");
  for (const auto& [rank, count] : inRank.asKeyValueRange()) {
    grid_->setText(sums, rank, QString::number(count));
    if (count > 0) grid_->setText(shares, rank, sys::formatNumber(100.0 * count / rankable[rank], "0.0"));
  }
}

void Rl_ThongKe::takeClassFromTree() {
  const QString code = currentChoice().code;
  if (kindOf(code) != CodeKind::Class) return;
  levels_->selectNumber(int(levelOf(code)));
  modes_->selectNumber(int(studyModeOf(code)));
  cohorts_->selectKey(cohortOf(code));
  load();
}
