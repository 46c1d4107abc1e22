#include <QPushButton>
#include <QStandardPaths>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "bench/watchedschool.h"
#include "rules/grades/entry/entrygate.h"
#include "system/machine.h"
#include "tests/support/choosing.h"
#include "tests/support/sweeping.h"
#include "windows/attendance/rollcall.h"
#include "windows/marksheet/marksheet.h"
#include "windows/printcentre/printcentre.h"

// How many statements a clerk's everyday actions send, each of them a trip through the network: when they are
// done again, long after the students were last read.

using namespace sweeping;

namespace {

void hold(const char* name, int most, const std::function<void()>& action) {
  action();
  bench::sent.clear();
  action();
  const int trips = bench::total(bench::sent);
  bench::atMost(qPrintable(QString(name) + ": statements"), trips, most);
  if (trips > most)
    for (const auto& [statement, count] : bench::sent.asKeyValueRange())
      std::printf("  %d: %s\n", count, qPrintable(statement.left(150)));
}

template <class Window>
Window& latest(const udeMain& main) {
  return *main.findChildren<Window*>().last();
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder, schoolFolder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  WillingUser user(folder.path());
  bench::watch(bench::schoolIn(schoolFolder, 400));
  gStudentRowsAge = {};
  logInAs("DAOTAO");
  udeMain main;
  main.show();
  main.begin();

  const auto open = [](const char* command) {
    const TreeChoice choice = choiceFor(*CommandRegistry::instance().find(command));
    return [=] { runCommand(command, choice); };
  };
  hold("opening the mark sheet", 28, open(grades::kMarkSheetCommand));
  hold("typing a mark", 14, [&, row = 0]() mutable {
    if (!latest<udeDiemNhap_QD22>(main).grid().editCell(++row, "KD01", "7"))
      throw std::runtime_error("the sheet takes no marks");
  });
  hold("opening the roll", 15, open("ql_dd"));
  hold("choosing its unit", 25, [&] { chooseIn(latest<udeDiemdanh>(main), "cboHocPhan", "1"); });
  hold("opening the print centre", 20, open("rep_rpt"));
  const QString student =
      db().value("select min(mahs) from udeHoSoSV where mahs like '1%' and luu = 0").text();
  int papers = 0;
  ShowChildForm = [&](QWidget* preview) {
    ++papers;
    preview->deleteLater();
  };
  for (const char* paper : {"CNDangHoc", "CNVV", "CNQS"}) {
    runCommand("rep_rpt", {.students = {student}, .print = paper});
    for (QPushButton* button : latest<udeListReport>(main).findChildren<QPushButton*>())
      if (button->text().remove('&') == "Xem trang in")
        hold(qPrintable(QString("certificate ") + paper), 20, [&] { button->click(); });
  }
  bench::atLeast("certificates that came", papers, 6);
  return bench::result();
}
