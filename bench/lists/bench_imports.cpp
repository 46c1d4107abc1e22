#include <QApplication>

#include "bench/figure.h"
#include "windows/lists/files/clipimport.h"

// What it costs to find whose the lines of a file are: as much for each in a long list as in a short one.

namespace {

/// In seconds, where the file has everybody's name and birth date.
double lineOf(int people) {
  using grid::Cell, grid::Names, grid::RowName;
  grid::Grid list;
  list.setColumns(std::vector<grid::Column>{{"mahs", "Mã HS", 90, Cell::Text, Names(RowName::Given)},
                                            {"hoten", "Họ và Tên", 160, Cell::Text, Names(RowName::Title)},
                                            {"ngaysinh", "Ngày sinh", 90},
                                            {"gc", "Ghi chú", 90}});
  const grid::Grid::Loading loading(list);
  QList<QStringList> file;
  for (int i = 0; i < people; ++i) {
    const QString name = "Nguyễn Thị " + QString::number(i / 2, 36);
    const QString born = QDate(2005, 1, 1).addDays(i % 700).toString("dd/MM/yyyy");
    const int row = list.addRow();
    list.setText(row, "hoten", name);
    list.setText(row, "ngaysinh", born);
    file += QStringList{name, born, "x"};
  }
  const auto find = [&] { lists::findTargets(file, {"hoten", "ngaysinh", "gc"}, list, false, 0); };
  return bench::seconds(find) / people;
}

}  // namespace

int main(int argc, char** argv) {
  const QApplication app(argc, argv);
  const double few = lineOf(400), many = lineOf(20'000);
  bench::atMost("A line of an import into a list of 20,000, against one of 400", many / few, 3);
  return bench::result();
}
