#include <QApplication>
#include <QTemporaryDir>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"
#include "windows/shared/clipboard/clipboardwindow.h"
#include "windows/shell/main/mainwindow.h"

// From the checked password to a main window that can be used, and every window that opens in it, in a school
// of 400 and in one of 20,000 students.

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

/// Opens and closes every window; the statements that each sent, by command.
QMap<QString, qint64> openAll(udeMain& window) {
  const TreeChoice choices[] = {{.kind = "lo", .code = "1010123A21", .name = "CĐ CNTT 23A"},
                                {.kind = "nh", .code = "10100012501", .name = "Nhóm 1"}};
  QMap<QString, qint64> statements;
  for (const Command& command : CommandRegistry::instance().all())
    for (const TreeChoice& choice : choices) {
      if (!command.window || command.opens == Opens::Dialog ||
          !shell::missingChoice(command, choice).isEmpty())
        continue;
      const qint64 before = db().statementCount();
      runCommand(command.key, choice);
      statements[command.key + ' ' + choice.kind] = db().statementCount() - before;
      if (auto* opened = window.findChild<QWidget*>(command.key); opened && !window.area().close(opened))
        opened->close();
      QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
  return statements;
}

/// Whoever gathered the whole school takes half of it out again.
void dropHalfOfClipboard() {
  gClipSV.clear();
  for (const sql::Row row : db().query("select MaHS from udeHoSoSV")) gClipSV += row.text(0);
  udeClipboard clipboard;
  clipboard.records().select({1, 1, clipboard.records().rowCount() / 2, 1});
  clipboard.DoToolBar("del");
  gClipSV.clear();
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  gStudentRowsAge = std::chrono::hours(1);
  sweeping::WillingUser user(folder.path());  // some windows begin with a box
  const auto begin = [] {
    udeMain window;
    window.begin();
  };
  double statements[2], seconds[2], dropping[2];
  QMap<QString, qint64> opened[2];
  for (const bool large : {false, true}) {
    useSmallSchool();
    if (large) addClasses(500);
    begin();  // the first one of a school fills what is kept in memory
    const qint64 before = db().statementCount();
    begin();
    statements[large] = double(db().statementCount() - before);
    seconds[large] = bench::seconds(begin, 10);

    udeMain window;
    window.begin();
    openAll(window);
    opened[large] = openAll(window);
    dropping[large] =
        bench::seconds(dropHalfOfClipboard) / db().value("select count(*) from udeHoSoSV").number();
  }
  std::printf("main window ready after %.0f ms, in the large school %.0f ms\n", seconds[0] * 1e3,
              seconds[1] * 1e3);
  bench::atMost("login: statements", statements[1], statements[0]);
  bench::atMost("login: time, large / small school", seconds[1] / seconds[0], 6);
  double all[2] = {};
  for (const auto& [command, count] : opened[1].asKeyValueRange()) {
    all[0] += double(opened[0][command]);
    all[1] += double(count);
    if (count > opened[0][command])
      std::printf("more statements in the large school: %s\n", qPrintable(command));
  }
  bench::atMost("all windows: statements", all[1], all[0]);
  bench::atMost("clipboard: time for each record, large / small school", dropping[1] / dropping[0], 2);
  return bench::result();
}
