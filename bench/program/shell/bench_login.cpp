#include <QApplication>
#include <QTemporaryDir>

#include "bench/figure.h"
#include "program/common/database.h"
#include "program/shell/udemain.h"
#include "program/subsystems/subsystems.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"

// From the checked password to a main window that can be used, in a school of 400 and in one of 20,000
// students.

namespace {

constexpr int kStudentsInClass = 40;

/// Classes 1010150A21, 1010150B21 ... of one major.
void addClasses(int count) {
  sql::Transaction transaction(db());
  QList<sql::Params> classes, students;
  for (int one = 0; one < count; ++one) {
    const QString code = QString("10101%1%2%3").arg(50 + one / 26).arg(QChar('A' + one % 26)).arg(21);
    classes.append({code, "Lớp " + code});
    for (int number = 1; number <= kStudentsInClass; ++number) {
      const QString student = code + QString::number(number).rightJustified(2, '0');
      students.append({student, "Học viên " + student});
    }
  }
  db().execMany("insert into udeLop (Malop, tenLop) values (?, ?)", classes);
  db().execMany("insert into udeHoSoSV (MaHS, HoTen) values (?, ?)", students);
  transaction.commit();
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  const auto begin = [] {
    udeMain window;
    window.begin();
  };
  double statements[2], seconds[2];
  for (const bool large : {false, true}) {
    useSmallSchool();
    if (large) addClasses(500);
    begin();  // the first one of a school fills what is kept in memory
    const qint64 before = db().statementCount();
    begin();
    statements[large] = double(db().statementCount() - before);
    seconds[large] = bench::seconds(begin, 10);
  }
  std::printf("main window ready after %.0f ms, in the large school %.0f ms\n", seconds[0] * 1e3,
              seconds[1] * 1e3);
  bench::atMost("login: statements", statements[1], statements[0]);
  bench::atMost("login: time, large / small school", seconds[1] / seconds[0], 3);
  return bench::result();
}
