#include <QApplication>

#include "bench/figure.h"
#include "rules/common/database.h"
#include "tests/support/smallschool.h"
#include "windows/lists/files/clipimport.h"

// What it costs to find whose the lines of a file are: as much for each of many people as of a few.

namespace {

enum class Study : bool { InThisClass, Elsewhere };

/// In seconds, where the file has everybody's name and birth date.
double lineOf(int people, Study study) {
  using grid::Cell, grid::Names, grid::RowName;
  useSmallSchool();
  grid::Grid list;
  list.setColumns(std::vector<grid::Column>{{"mahs", "Mã HS", 90, Cell::Text, Names(RowName::Given)},
                                            {"hoten", "Họ và Tên", 160, Cell::Text, Names(RowName::Title)},
                                            {"ngaysinh", "Ngày sinh", 90},
                                            {"soHS", "Số HS", 50},
                                            {"gc", "Ghi chú", 90}});
  const grid::Grid::Loading loading(list);
  QList<QStringList> file;
  QList<sql::Params> others;
  for (int i = 0; i < people; ++i) {
    const QString name = "Nguyễn Thị " + QString::number(i / 2, 2).replace('0', 'a').replace('1', 'i');
    const QString born = QDate(2005, 1, 1).addDays(i % 700).toString("dd/MM/yyyy");
    file += QStringList{name, born, "x"};
    if (study == Study::Elsewhere) {
      others += {QString("1010199A%1").arg(i, 4, 10, QChar('0')), name};
      continue;
    }
    const int row = list.addRow();
    list.setText(row, "hoten", name);
    list.setText(row, "ngaysinh", born);
  }
  db().execMany("insert into udeHoSoSV (mahs, Hoten) values (?, ?)", others);
  const auto find = [&] { lists::findTargets(file, {"hoten", "ngaysinh", "gc"}, list, false, 0, "Lớp"); };
  return bench::seconds(find) / people;
}

}  // namespace

int main(int argc, char** argv) {
  const QApplication app(argc, argv);
  bench::atMost("A line of an import into a list of 20,000, against one of 400",
                lineOf(20'000, Study::InThisClass) / lineOf(400, Study::InThisClass), 3);
  bench::atMost("A newcomer's line, where 4,000 study elsewhere, against 400",
                lineOf(4'000, Study::Elsewhere) / lineOf(400, Study::Elsewhere), 3);
  return bench::result();
}
