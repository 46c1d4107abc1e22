#include <QApplication>

#include "bench/figure.h"
#include "bench/grades/markedclasses.h"
#include "rules/grades/results/periodresult.h"
#include "tests/support/smallschool.h"

// The whole-course results of classes with 50 students and 40 course units: how many statements they take,
// and how long computing takes beside reading the rows from the embedded file.

namespace {

const QString kTable = "udediem10101";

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
    bench::addMarkedClasses(classes, 50);
    const QStringList students = grades::studentsOf("101015");
    const qint64 before = db().statementCount();
    const grades::MarkBook book = grades::loadMarks(students);
    const qint64 statements = db().statementCount() - before;
    if (classes == 1) statementsOfOne = statements;

    const auto compute = [&] {
      for (const grades::StudentMarks& student : book) grades::resultOf(student, grades::Period::all());
    };
    const auto [computing, reading] = bench::sideBySide(compute, readRows, 3);
    const double loading = bench::seconds([&] { grades::loadMarks(students); });
    std::printf("%d classes: reading rows %.1f ms, loading the book %.1f ms, computing %.1f ms\n", classes,
                reading * 1e3, loading * 1e3, computing * 1e3);
    const QByteArray name = QByteArray::number(classes) + " classes: ";
    bench::atMost((name + "statements").constData(), double(statements), double(statementsOfOne));
    bench::atMost((name + "computing / reading rows").constData(), computing / reading, 1);
  }
  return bench::result();
}
