#include "tests/lists/marklist.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",    "TT",          35,  Cell::RowNumber},
    {"mahs",   "Mã SV",       110, Cell::Text},
    {"hoten",  "Họ và tên",   170, Cell::Text},
    {"ngay",   "Ngày sinh",   90,  Cell::Date},
    {"diem",   "Điểm",        60,  Cell::Number, grid::Format("0.0"),         grid::Group("Học kỳ 1")},
    {"tien",   "Học phí",     90,  Cell::Number, grid::Format("### ### ###"), grid::Group("Học kỳ 1")},
    {"nu",     "Nữ",          40,  Cell::Check},
    {"xeploai", "Xếp loại",   90,  Cell::List},
};

struct { int level; const char *code, *name, *date, *mark, *fee, *woman, *result; } const kRows[] = {
    {grid::Heading, "",    "Lớp A",          "",           "",    "",        "",  ""},
    {grid::Group1,  "001", "Nguyễn Thị Ánh", "05/03/2005", "7.5", "1500000", "1", "Khá"},
    {grid::Group1,  "002", "Trần Văn Bình",  "20/11/2004", "5",   "0",       "0", "Trung bình"},
    {grid::Heading, "",    "Lớp B",          "",           "",    "",        "",  ""},
    {grid::Group1,  "003", "Lê Thị Cúc",     "",           "8",   "900000",  "1", "Giỏi"},
};
// clang-format on

}  // namespace

void fillMarkList(grid::Grid& grid) {
  grid.setColumns(kColumns);
  grid.setLayoutName("marks");
  grid.setTitle("Bảng điểm \"lớp A, B\"");
  grid.setListItems(
      "xeploai",
      {{.text = "Giỏi", .key = "G"}, {.text = "Khá", .key = "K"}, {.text = "Trung bình", .key = "TB"}});
  for (const auto& [level, code, name, date, mark, fee, woman, result] : kRows) {
    const int row = grid.addRow();
    grid.setRowLevel(row, level);
    int column = 1;
    for (const char* text : {code, name, date, mark, fee, woman, result}) grid.setText(row, ++column, text);
  }
  grid.numberRows();
}

QStringList shownTexts(const grid::Grid& grid, const char* column) {
  QStringList texts;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (grid.isRowVisible(row)) texts << grid.text(row, column);
  return texts;
}
