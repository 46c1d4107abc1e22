#include <QApplication>
#include <QTemporaryDir>

#include "bench/figure.h"
#include "report/report.h"
#include "rules/grades/book/markbook.h"
#include "tests/support/transcriptclass.h"

// 1,000 transcripts of 40 course units each, from the database to a PDF, beside reading their marks and
// printing as many plain tables.

namespace {

constexpr int kClasses = 20, kStudents = 50, kUnits = 40;

QStringList addStudents() {
  sql::Transaction transaction(db());
  QStringList codes;
  QList<sql::Params> units, plan, students, marks;
  for (int unit = 0; unit < kUnits; ++unit)
    units.append({QString::number(9980000 + unit), QString("Học phần %1").arg(unit)});
  for (int one = 0; one < kClasses; ++one) {
    const QString code = QString("1010150%1%2").arg(QChar('A' + one)).arg(31);
    for (int unit = 0; unit < kUnits; ++unit) plan.append({code, units[unit][0], 1 + unit / 10});
    for (int number = 1; number <= kStudents; ++number) {
      codes << code + QString::number(number).rightJustified(2, '0');
      students.append({codes.last(), "Học viên " + codes.last()});
      for (int unit = 0; unit < kUnits; ++unit)
        for (const int lan : {1, 98, 99, 100})
          marks.append(
              {codes.last(), units[unit][0], QString("KD%1").arg(lan), 4 + (number + unit) % 60 / 10.0, lan});
    }
  }
  db().execMany("insert into udeHocPhan (mahp, TenHP, heso) values (?, ?, 2)", units);
  db().execMany("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, ?)", plan);
  db().execMany("insert into udeHoSoSV (mahs, HoTen) values (?, ?)", students);
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)", marks);
  transaction.commit();
  return codes;
}

void printPlainTables(int pages, const QString& path) {
  report::Report table;
  table.detail().height = table.page.printableHeight() / kUnits;
  table.detail().addRow(
      {.kind = report::Kind::Field, .height = table.detail().height, .borders = report::Borders::all()},
      {{"tt", 700}, {"term", 700}, {"name", 5000}, {"credits", 700}, {"mark", 700}});
  QList<report::Report::Record> rows;
  for (int i = 0; i < pages * kUnits; ++i)
    rows.append({{"tt", i % kUnits},
                 {"term", 1},
                 {"name", QString("Học phần %1").arg(i % kUnits)},
                 {"credits", 2},
                 {"mark", "7.5"}});
  table.setRecords(rows);
  table.run().savePdf(path);
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  useTranscriptSchool();
  const QStringList students = addStudents();
  const QTemporaryDir folder;
  const QString path = folder.filePath("pages.pdf");

  const auto statements = [&](int count) {
    const qint64 before = db().statementCount();
    gReport().InKetQuaHT(students.first(count).join(u','), "", true);
    return double(db().statementCount() - before);
  };
  statements(1);  // reads the catalogues
  // A list of codes goes to the server in portions of some hundreds.
  bench::atMost("statements for 8 classes", statements(8 * kStudents), statements(1));

  const auto [transcripts, plain] =
      bench::sideBySide([&] { gReport().InKetQuaHT(students.join(u','), "", true).document.savePdf(path); },
                        [&] {
                          grades::loadMarks(students);
                          printPlainTables(int(students.size()), path);
                        });
  std::printf("marks and plain tables %.2f s, transcripts %.2f s\n", plain, transcripts);
  bench::atMost("1,000 transcripts / (marks + plain tables)", transcripts / plain, 3);
  return bench::result();
}
