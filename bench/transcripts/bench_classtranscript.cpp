#include <QApplication>

#include "bench/figure.h"
#include "bench/grades/markedclasses.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "windows/transcripts/marktranscript.h"

// A whole-course transcript of 40 course units: the statements that it takes for few students and for many,
// and how long it takes to stand on the screen beside reading the students' marks.

namespace {

struct Measured {
  qint64 statements;
  bench::Times times;
};

Measured measure(int classes, int students) {
  useSmallSchool();
  db().exec("update udeLop set KetThuc = 1");
  bench::addMarkedClasses(classes, students);
  currentChoice = [] { return TreeChoice{.kind = "ng", .code = "10101"}; };
  udeBangDiemToanKhoa window("1010150A31");
  window.resize(1110, 600);
  window.show();
  auto* periods = window.findChild<ui::ComboList*>("cboHK");
  periods->selectKey("KHOA");
  emit periods->chosen(periods->current());
  const auto show = [&] {
    window.DoToolBar("load");
    QApplication::processEvents();
  };
  show();
  if (window.grid().rowCount() != 2 + classes * students) throw std::runtime_error("students are missing");
  const qint64 before = db().statementCount();
  show();
  const qint64 statements = db().statementCount() - before;
  const QStringList codes = grades::studentsOf("101015");
  return {statements, bench::sideBySide(
                          show, [&] { grades::loadMarks(codes); }, 5)};
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  bench::atMost("statements for 200 students", double(measure(4, 50).statements),
                double(measure(1, 20).statements));
  const auto [showing, loading] = measure(1, 50).times;
  std::printf("50 students: reading marks %.1f ms, the transcript %.1f ms\n", loading * 1e3, showing * 1e3);
  bench::atMost("transcript on the screen / reading marks", showing / loading, 3);
  return bench::result();
}
