#include "windows/online/surveys/roundlist.h"

#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/online/portal/rounds.h"
#include "rules/online/sites.h"
#include "system/clock.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"
#include "windows/online/colours.h"

using grid::Cell;

QList<grid::Column> frmAdmin_Khaosat_Dot::columns() {
  // clang-format off
  return {
      {"stt",        "STT",                   40,  Cell::RowNumber},
      {"ngayBD",     "Từ ngày",               80,  Cell::Date,  grid::Centred},
      {"ngayKT",     "Đến ngày",              80,  Cell::Date,  grid::Centred},
      {"Dotkhaosat", "Đợt khảo sát",          200, Cell::Text,  grid::MaxLength(250)},
      {"NoiDung",    "Chi tiết đợt khảo sát", 220, Cell::Text,  grid::MaxLength(250)},
      {"listCauHoi", "Câu hỏi khảo sát",      130, Cell::Text,  grid::Centred, grid::MaxLength(surveys::kLongestQuestionList)},
      {"kiemTraHS",  "Có kiểm tra hồ sơ",     70,  Cell::Check, grid::Back(240, 158, 159)},
      {"XemKetQua",  "Cho xem kết quả",       70,  Cell::Check, grid::Back(255, 224, 192)},
  };
  // clang-format on
}

// clang-format off
const ToolOf<frmAdmin_Khaosat_Dot> frmAdmin_Khaosat_Dot::kTools[] = {
    {"load",   "Xem",               "refresh", Right::None,   &frmAdmin_Khaosat_Dot::refresh},
    {"add",    "Thêm dòng trống",   "add",     Right::Edit,   &frmAdmin_Khaosat_Dot::appendRow},
    {"save",   "Lưu",               "save",    Right::Edit,   &frmAdmin_Khaosat_Dot::saveList},
    {"delete", "Xoá",               "delete",  Right::Delete, &frmAdmin_Khaosat_Dot::deleteRound},
    {"excel",  "Cập nhật từ excel", "excel",   Right::Edit,   &frmAdmin_Khaosat_Dot::importCells},
    {"close",  "Xong",              "close",   Right::None,   &frmAdmin_Khaosat_Dot::finish, true},
};
// clang-format on

frmAdmin_Khaosat_Dot::frmAdmin_Khaosat_Dot()
    : ListWindow("Danh sách đợt khảo sát", GetRight(online::kSurveysCommand), "khaosat_Dot", columns()),
      years_(makeYears()),
      year_(surveys::surveyYear()) {
  setTools(kTools);
  addChoices({{"Năm:", years_}});
  connect(years_, &ui::ComboList::chosen, this, [this] {
    safely([this] { chooseYear(); });
    years_->selectNumber(year_);
  });
  resize(fontMetrics().averageCharWidth() * 150, fontMetrics().height() * 24);
  load();
}

ui::ComboList* frmAdmin_Khaosat_Dot::makeYears() {
  ui::ComboItems items = yearItems();
  std::ranges::reverse(items);
  auto* years = new ui::ComboList;
  years->setObjectName("CboNam");
  years->setItems(items);
  years->selectNumber(surveys::surveyYear());
  return years;
}

void frmAdmin_Khaosat_Dot::markCurrent(grid::Grid& grid, int row) {
  grid.setRowColours(row, online::kMarked);
  grid.setRowFont(row, listFont(ListFont::Heading));
}

sql::Recordset frmAdmin_Khaosat_Dot::read() {
  current_ = surveys::currentRound();
  return surveys::LoadDotKhaoSat(year_);
}

void frmAdmin_Khaosat_Dot::store(sql::Recordset& rounds, const Lines& lines) {
  surveys::SaveDotKhaoSat(rounds, lines, year_);
  emit roundsChanged();
}

void frmAdmin_Khaosat_Dot::dress(int row, const sql::Row& round) {
  for (const char* day : {"ngayBD", "ngayKT"})
    grid_->setText(row, day, round.date(day).toString("dd/MM/yyyy"));
  if (round.integer("ID") == current_) markCurrent(*grid_, row);
  grid_->fitRow(row);
}

void frmAdmin_Khaosat_Dot::chooseYear() {
  if (!mayLeaveRows()) return;
  year_ = years_->currentNumber();
  if (may(Right::Edit)) surveys::setSurveyYear(year_);
  load();
  emit roundsChanged();
}

void frmAdmin_Khaosat_Dot::deleteRound() {
  const int row = chosenRow(*grid_);
  const int round = int(storedId(row));
  if (round > 0) surveys::requireUnanswered(round);
  if (!AskLoss("Chắc chắn xoá dòng này?" + RowNames(*grid_, {row}, "NoiDung"))) return;
  if (round > 0) surveys::deleteRound(round);
  removeRow(row);
  emit roundsChanged();
}
