#include <QApplication>
#include <QTemporaryDir>

#include "bench/figure.h"
#include "bench/watchedschool.h"
#include "rules/common/database.h"
#include "system/machine.h"
#include "windows/marksheet/marksheet.h"

// What a mark sheet costs: statements for a small and a large class, and the time for one mark in a small and
// a large school.

namespace {

/// A new class of the first major, with one course unit.
TreeChoice addClass(int size) {
  const QString code = "1010150A21";
  const QString unit =
      db().value("select min(p.mahp) from udeNganh_HocPhan p where p.manganh = '10101'").text().trimmed();
  QList<sql::Params> students;
  for (int i = 0; i < size; ++i)
    students.append({code + QString::number(i, 36).rightJustified(2, '0').toUpper(), "Học viên", i});
  db().exec("insert into udeLop (Malop, tenLop) values (?, 'A')", {code});
  db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 1)", {code, unit});
  db().execMany("insert into udeHosoSV (mahs, HoTen, stt, luu) values (?, ?, ?, 0)", students);
  return {.code = code, .courseUnit = unit};
}

struct Statements {
  double opening, pasting;
};

/// Without the batches in which rows are stored.
Statements countFor(const sql::Login& school, int size) {
  bench::watch(school);
  const TreeChoice choice = addClass(size);
  bench::sent.clear();
  udeDiemNhap_QD22 sheet(choice);
  const int opening = bench::total(std::exchange(bench::sent, {}));
  QList<grid::Grid::Edit> column;
  for (int row = 1; row <= size; ++row) column.append({row, "KD01", "7"});
  if (sheet.grid().editCells(column) != size) throw std::runtime_error("the sheet takes no marks");
  return {double(opening), double(bench::total(bench::sent))};
}

double typingIn(int students) {
  useConnection(sql::Connection::memoryCopyOf(schoolFile(students)));
  logInAs("DAOTAO");
  constexpr int kSize = 40;
  udeDiemNhap_QD22 sheet(addClass(kSize));
  int round = 0;
  return bench::seconds(
             [&] {
               ++round;
               for (int row = 1; row <= kSize; ++row)
                 sheet.grid().editCell(row, "KD01", QString::number(round));
             },
             8) /
         kSize;
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  const sql::Login school = bench::schoolIn(folder, 400);
  const Statements few = countFor(school, 20), many = countFor(school, 200);
  bench::atMost("opening a sheet of 200: statements", many.opening, few.opening);
  bench::atMost("pasting a column of 200: statements", many.pasting, few.pasting);
  const double small = typingIn(400), large = typingIn(20000);
  std::printf("typing a mark: %.2f ms among 400 students, %.2f ms among 20,000\n", small * 1e3, large * 1e3);
  bench::atMost("typing a mark: large school / small school", large / small, 1.5);
  return bench::result();
}
