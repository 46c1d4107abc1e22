#include <QStandardPaths>
#include <QTemporaryDir>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "bench/watchedschool.h"
#include "system/machine.h"
#include "tests/support/sweeping.h"

// Every window is opened in a full school, as the first one after the login, for a class, a major, a faculty
// and the whole school. Some of them alone: bench_openings ql_sv bc_dd

using namespace sweeping;

namespace {

constexpr size_t kPrinted = 5;

/// Seconds of the processor until the window can be used; nothing for a command that opens none.
std::optional<double> opening(const Command& command, const TreeChoice& choice, WillingUser& user) {
  udeMain main;
  main.show();
  main.begin();
  QCoreApplication::processEvents();
  currentChoice = [choice] { return choice; };
  user.sawDialog = false;
  const double begun = bench::processorSeconds();
  runCommand(command.key, choice);
  QCoreApplication::processEvents();
  const double seconds = bench::processorSeconds() - begun;
  const QList<QWidget*> windows = openWindows(main);
  for (QWidget* window : windows)
    if (!window->close()) window->deleteLater();
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  return windows.isEmpty() && !user.sawDialog ? std::nullopt : std::optional(seconds);
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  const QStringList keys = app.arguments().mid(1);
  WillingUser user(folder.path());
  user.useDialog = [](QDialog&) {};
  const sql::Login school = bench::schoolIn(folder, 20000);
  std::vector<std::pair<double, QString>> openings;
  for (const Command& command : CommandRegistry::instance().all()) {
    if (kLeftOut.contains(command.key) || !(keys.isEmpty() || keys.contains(command.key))) continue;
    bench::watch(school);
    for (const TreeChoice& choice : choicesFor(command)) {
      bench::watch(school);
      user.doing = command.key + " for " + choice.code;
      if (const auto seconds = opening(command, choice, user)) openings.emplace_back(*seconds, user.doing);
    }
  }
  useConnection(smallSchool());  // lets go of the file
  std::ranges::sort(openings, std::greater());
  for (size_t i = 0; i < openings.size() && (i < kPrinted || openings[i].first > 1); ++i)
    std::printf("%s: open after %.2f s\n", qPrintable(openings[i].second), openings[i].first);
  for (const QString& fault : std::as_const(user.faults)) std::printf("fails: %s\n", qPrintable(fault));
  bench::atMost("windows: seconds until the slowest is open in a full school", openings.front().first, 1);
  bench::atMost("windows: failures", double(user.faults.size()), 0);
  return bench::result();
}
