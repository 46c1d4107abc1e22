#include "windows/statistics/organisationcounts.h"

#include <QRadioButton>

#include "rules/statistics/organisation.h"

using namespace statistics;

template <bool detailed>
void udeTK_NganhLop::countStudents() {
  shown_ = &udeTK_NganhLop::countStudents<detailed>;
  Table table = ThongKeSinhVien(chosenNode().code,
                                byYear_->isChecked() ? Grouping::ByYear : Grouping::ByCohortName, detailed);
  table.title = withCohort(table.title);
  showTable(*grid_, table);
}

template <bool detailed>
void udeTK_NganhLop::countStaff() {
  shown_ = &udeTK_NganhLop::countStaff<detailed>;
  showTable(*grid_, ThongKeGiaoVien(detailed));
}

// clang-format off
const ToolOf<udeTK_NganhLop> udeTK_NganhLop::kTools[] = {
    {"doclai",  "Đọc lại dữ liệu",                  "refresh", Right::None, &udeTK_NganhLop::countAgain},
    {"open",    "Thống kê danh sách sinh viên",     "chart",   Right::None, &udeTK_NganhLop::countStudents<false>},
    {"open1",   "Xem chi tiết danh sách sinh viên", "class",   Right::None, &udeTK_NganhLop::countStudents<true>, true},
    {"gvopen",  "Thống kê danh sách giáo viên",     "unit",    Right::None, &udeTK_NganhLop::countStaff<false>, true},
    {"gvopen1", "Xem chi tiết danh sách giáo viên", "users",   Right::None, &udeTK_NganhLop::countStaff<true>, true},
};
// clang-format on

udeTK_NganhLop::udeTK_NganhLop()
    : StatisticsWindow("Thống kê số lượng ngành - lớp", "rep_nl"),
      grid_(addList("ThongKe_NganhLop")),
      byYear_(new QRadioButton("Nhóm theo năm")) {
  setTools(kTools);
  byYear_->setChecked(true);
  addChoices({{"", byYear_}, {"", new QRadioButton("Nhóm theo khoá")}});
  setContent(grid_);
  countStudents<true>();
}
