#include <QStandardPaths>
#include <QTemporaryDir>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "bench/visit.h"
#include "system/machine.h"

// Every window is opened in a full school, as the first one after the login, for a class, a major, a faculty
// and the whole school. Some of them alone: bench_openings ql_sv bc_dd

using namespace sweeping;

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  const QStringList keys = app.arguments().mid(1);
  WillingUser user(folder.path());
  const sql::Login school = bench::schoolIn(folder, 20000);
  bench::Costs costs;
  for (const Command& command : CommandRegistry::instance().all()) {
    if (kLeftOut.contains(command.key) || !(keys.isEmpty() || keys.contains(command.key))) continue;
    bench::watch(school);
    for (const TreeChoice& choice : choicesFor(command)) {
      bench::watch(school);
      bench::Visit(command.key + " for " + choice.code, costs, user).look(command, choice);
    }
  }
  useConnection(smallSchool());  // lets go of the file

  std::vector<std::pair<double, QString>> openings;
  for (const auto& [name, cost] : costs.asKeyValueRange()) openings.emplace_back(cost.seconds, name);
  std::ranges::sort(openings, std::greater());
  constexpr size_t kPrinted = 5;
  for (size_t i = 0; i < openings.size() && (i < kPrinted || openings[i].first > 1); ++i)
    std::printf("%s: %.2f s\n", qPrintable(openings[i].second), openings[i].first);
  for (const QString& fault : std::as_const(user.faults)) std::printf("fails: %s\n", qPrintable(fault));
  bench::atMost("windows: seconds until the slowest is open in a full school", openings.front().first, 1);
  bench::atMost("windows: failures", double(user.faults.size()), 0);
  return bench::result();
}
