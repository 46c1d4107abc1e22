#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <ctime>

#include "bench/figure.h"
#include "bench/filedriver.h"
#include "data/school/school.h"
#include "program/shell/windows/dispatcher.h"
#include "program/subsystems/subsystems.h"
#include "system/machine.h"
#include "tests/support/schoolfile.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"

// Every command is given for a class, a major, a faculty and the whole school, and the tools of its
// window are run, with 400 and with 20,000 students. Some of them alone: bench_commands ql_sv bc_th

using namespace sweeping;

namespace {

constexpr double kSlowSeconds = 2;
/// Two for each of the sample's majors. The large school has cases that the small one lacks, a retake in
/// every major for one; a statement for each class or student comes far more often.
constexpr int kRepeatsByMajor = 12;
/// Buttons that fill a window are known by their words.
const QRegularExpression kLoadingCaption("^(Xem|Tìm|Lọc|Đọc|Nạp|Thống kê)");

/// What opening a window or running one of its tools took.
struct Cost {
  QHash<QString, int> statements;  ///< how often each was sent, by its text up to the first value
  double seconds = 0;              ///< of the processor, so that a busy machine counts for less
};
using Costs = QMap<QString, Cost>;

QHash<QString, int> sent;

/// Notes statements but for batches, and keeps all that is written in one transaction that it takes back.
class WatchedDriver : public bench::FileDriver {
 public:
  explicit WatchedDriver(const sql::Login& login) : FileDriver(login) { FileDriver::begin(); }
  ~WatchedDriver() override { FileDriver::rollback(); }

  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    static const QString fullList = sql::placeholders(1000);
    if (!command.sql.contains(fullList)) ++sent[command.sql.left(command.sql.indexOf('?'))];
    return FileDriver::run(command, result);
  }
  void begin() override {}
  void commit() override {}
  void rollback() override {}
};

class Visit {
 public:
  Visit(const QString& name, Costs& costs, WillingUser& user) : name_(name), costs_(costs), user_(user) {}

  void give(const Command& command, const TreeChoice& choice) {
    udeMain main;
    main.show();
    main.begin();
    currentChoice = [choice] { return choice; };
    user_.useDialog = [this](QDialog& dialog) { load(&dialog); };
    step("opening", [&] { runCommand(command.key, choice); });
    load(openWindows(main).value(0));
    for (QWidget* window : openWindows(main))
      if (!window->close()) window->deleteLater();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

 private:
  void load(const QPointer<QWidget>& window) {
    step("choosing", [&] {
      for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window))
        if (box) fillIfEmpty(*box);
    });
    for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window))
      for (const ui::Tool& tool : bar ? flat(bar->tools()) : QList<ui::Tool>())
        if (tool.icon != "delete")  // the tools after it would have nothing to work on
          step(tool.key, [&] {
            if (bar && isEnabled(*bar, tool.key)) emit bar->triggered(tool);
          });
    for (const QPointer<QPushButton>& button : partsOf<QPushButton>(window))
      if (button && !button->menu() && button->text().remove('&').contains(kLoadingCaption))
        step(button->text(), [&] { button->click(); });
  }

  void step(const QString& what, const std::function<void()>& action) {
    const QString name = user_.doing = name_ + " > " + what;
    const QScopedValueRollback outer(sent, {});
    const std::clock_t begun = std::clock();
    action();
    QCoreApplication::processEvents();
    costs_[name] = {sent, double(std::clock() - begun) / CLOCKS_PER_SEC};
  }

  const QString name_;
  Costs& costs_;
  WillingUser& user_;
};

/// A copy of a sample school, with its photos and outside databases beside it.
sql::Login schoolIn(const QTemporaryDir& folder, int students) {
  const sql::Login login{sql::kEmbeddedServer, folder.filePath("school.db")};
  QFile::copy(schoolFile(students), login.database);
  sql::Connection connection(login);
  school::addSurroundings(connection, folder.path());
  return login;
}

Costs giveForEachNode(const Command& command, const sql::Login& login, WillingUser& user) {
  const auto connect = [&] {
    useConnection(smallSchool());  // lets go of the file
    useConnection(std::make_unique<sql::Connection>(
        login, [](const sql::Login& to) { return std::make_unique<WatchedDriver>(to); }));
    logInAs("ADMIN");
  };
  connect();
  Costs costs;
  const TreeChoice narrow = choiceFor(command);
  QList<TreeChoice> choices{narrow};
  if (narrow.kind == "lo")
    choices += {{"ng", narrow.code.left(5), "Ngành"},
                {"ko", narrow.code.left(3), "Khoa"},
                {"ko", narrow.code.left(1), "Trường"}};
  for (const TreeChoice& choice : std::as_const(choices)) {
    if (!shell::missingChoice(command, choice).isEmpty()) continue;
    connect();  // nothing is kept in memory from the command before
    gClipSV.clear();
    Visit(command.key + " for " + (choice.code.size() > 5 ? choice.kind : choice.code), costs, user)
        .give(command, choice);
  }
  return costs;
}

/// Names what the large school sends more often.
bool grows(const QString& name, const Cost& small, const Cost& large) {
  bool found = false;
  for (const auto& [statement, count] : large.statements.asKeyValueRange())
    if (count > std::max(small.statements[statement], kRepeatsByMajor)) {
      std::printf("grows: %s, from %d to %d: %s\n", qPrintable(name), small.statements[statement], count,
                  qPrintable(statement.left(110)));
      found = true;
    }
  return found;
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder, smallFolder, largeFolder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  WillingUser user(folder.path());
  const QStringList keys = app.arguments().mid(1);
  const sql::Login smallSchool = schoolIn(smallFolder, 400), largeSchool = schoolIn(largeFolder, 20000);
  int growing = 0;
  for (const Command& command : CommandRegistry::instance().all()) {
    if (kLeftOut.contains(command.key) || !(keys.isEmpty() || keys.contains(command.key))) continue;
    const Costs small = giveForEachNode(command, smallSchool, user),
                large = giveForEachNode(command, largeSchool, user);
    for (const auto& [name, cost] : large.asKeyValueRange()) {
      if (cost.seconds > kSlowSeconds) std::printf("slow: %s, %.1f s\n", qPrintable(name), cost.seconds);
      growing += grows(name, small[name], cost);
    }
    std::fflush(stdout);
  }
  for (const QString& fault : std::as_const(user.faults)) std::printf("fails: %s\n", qPrintable(fault));
  bench::atMost("commands: steps whose statements grow with the school", growing, 0);
  bench::atMost("commands: failures", double(user.faults.size()), 0);
  return bench::result();
}
