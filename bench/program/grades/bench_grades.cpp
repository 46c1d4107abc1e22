#include <QApplication>

#include "bench/figure.h"
#include "program/common/database.h"
#include "program/grades/results.h"
#include "tests/support/smallschool.h"

// The whole-course results of classes with 50 students and 40 course units: how many statements they take,
// and how long computing takes beside reading the rows from the embedded file.

namespace {

constexpr int kStudents = 50;
constexpr int kUnits = 40;
constexpr int kUnitsInTerm = 8;
const QString kTable = "udediem10101";

/// Classes 1010150A31, 1010150B31 ... of one major, with tests, exam, averages and final marks.
void addClasses(int count) {
  sql::Transaction transaction(db());
  QList<sql::Params> units, plan, students, marks;
  for (int unit = 0; unit < kUnits; ++unit)
    units.append({QString::number(9990000 + unit), QString("Học phần %1").arg(unit), 1 + unit % 4, "KC01"});
  for (int one = 0; one < count; ++one) {
    const QString code = QString("10101%1%2%3").arg(50 + one / 26).arg(QChar('A' + one % 26)).arg(31);
    for (int unit = 0; unit < kUnits; ++unit) plan.append({code, units[unit][0], 1 + unit / kUnitsInTerm});
    for (int number = 1; number <= kStudents; ++number) {
      const QString student = code + QString::number(number).rightJustified(2, '0');
      students.append({student, "Học viên " + student});
      for (int unit = 0; unit < kUnits; ++unit) {
        const double mark = 4 + (number * 7 + unit * 3) % 60 / 10.0;
        for (const auto& [component, lan] :
             {std::pair("KDZZ0", 4), std::pair("KD~~0", 4), std::pair("KD98", 98), std::pair("KD01", 1),
              std::pair("KD99", 99), std::pair("KD10", 100)})
          marks.append({student, units[unit][0], component, mark, lan});
      }
    }
  }
  db().execMany("insert into udeHocPhan (mahp, TenHP, heso, macongthuc) values (?, ?, ?, ?)", units);
  db().execMany("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, ?)", plan);
  db().execMany("insert into udeHosoSV (mahs, HoTen) values (?, ?)", students);
  db().execMany("insert into " + kTable + " (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
  transaction.commit();
}

/// The plain alternative: the classes' rows and nothing else.
void readRows() {
  qint64 values = 0;
  for (const sql::Row row : db().query("select ID, mahs, mahp, maheso, lan, diem, ketqua from " + kTable +
                                       " where mahs between '1010150' and '1010160'"))
    for (int column = 0; column < 7; ++column) values += !row.isNull(column);
  if (values == 0) throw std::runtime_error("no rows");
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  qint64 statementsOfOne = 0;
  for (const int classes : {1, 10, 100}) {
    useSmallSchool();
    addClasses(classes);
    const QStringList students = grades::studentsOf("101015");
    const qint64 before = db().statementCount();
    const grades::MarkBook book = grades::loadMarks(students);
    const qint64 statements = db().statementCount() - before;
    if (classes == 1) statementsOfOne = statements;

    const double reading = bench::seconds(readRows);
    const double computing = bench::seconds([&] {
      for (const grades::StudentMarks& student : book)
        grades::resultOf(student, grades::ResultKind::Course, 0);
    });
    const double loading = bench::seconds([&] { grades::loadMarks(students); });
    std::printf("%d classes: reading rows %.1f ms, loading the book %.1f ms, computing %.1f ms\n", classes,
                reading * 1e3, loading * 1e3, computing * 1e3);
    const QByteArray name = QByteArray::number(classes) + " classes: ";
    bench::atMost((name + "statements").constData(), double(statements), double(statementsOfOne));
    bench::atMost((name + "computing / reading rows").constData(), computing / reading, 1);
  }
  return bench::result();
}
