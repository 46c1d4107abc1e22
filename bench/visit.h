#pragma once
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <ctime>

#include "bench/watchedschool.h"
#include "grid/grid.h"
#include "rules/grades/book/markbook.h"
#include "tests/support/sweeping.h"

namespace bench {

/// Buttons that fill a window are known by their words.
inline const QRegularExpression kLoadingCaption("^(Xem|Tìm|Lọc|Đọc|Nạp|Thống kê)");
/// Tools that take rows away are known by their pictures.
inline const QStringList kDeletingIcons = {"delete", "clear", "eye-off", "left"};

constexpr int kNewPasswords = 4;  ///< their hashes are slow on purpose

/// What opening a window or running one of its tools took.
struct Cost {
  QHash<QString, int> statements;  ///< how often each was sent, by its text up to the first value
  QHash<QString, qint64> steps;    ///< that SQLite took for each, where they are counted
  double seconds = 0;              ///< of the processor, so that a busy machine counts for less
  bool showedWork = false;         ///< by the bar or the waiting cursor
};
using Costs = QMap<QString, Cost>;

/// Notices a progress bar, and holds back what the program looks after every minute: on a busy machine it
/// would come into the middle of an action.
class StepWatch : public QObject {
 public:
  StepWatch() { qApp->installEventFilter(this); }
  bool eventFilter(QObject* object, QEvent* event) override {
    wasPainted |= event->type() == QEvent::Paint && qobject_cast<QProgressBar*>(object);
    const auto* timer = event->type() == QEvent::Timer ? qobject_cast<QTimer*>(object) : nullptr;
    return timer && timer->intervalAsDuration() >= std::chrono::minutes(1);
  }
  bool wasPainted = false;
};

/// Opens a command's window, fills it and runs its tools on all rows, with all students of the chosen node in
/// the clipboard.
class Visit {
 public:
  Visit(const QString& name, Costs& costs, sweeping::WillingUser& user)
      : name_(name), costs_(costs), user_(user) {}

  void give(const Command& command, const TreeChoice& choice) {
    open(command, choice, [this](QWidget* window) { load(window); });
  }
  /// Opens the window and closes it: what the program then keeps in memory is read only once.
  void look(const Command& command, const TreeChoice& choice) {
    open(command, choice, [](QWidget* /*window*/) {});
  }

 private:
  void open(const Command& command, const TreeChoice& choice, const std::function<void(QWidget*)>& use) {
    udeMain main;
    main.show();
    main.begin();
    QCoreApplication::processEvents();
    gClipSV = grades::studentsOf(choice.code);
    currentChoice = [choice] { return choice; };
    user_.useDialog = [use](QDialog& dialog) { use(&dialog); };
    step("opening", [&] { runCommand(command.key, choice); });
    use(sweeping::openWindows(main).value(0));
    for (QWidget* window : sweeping::openWindows(main))
      if (!window->close()) window->deleteLater();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

  void load(const QPointer<QWidget>& window) {
    step("choosing", [&] {
      for (const QPointer<ui::ComboList>& box : sweeping::partsOf<ui::ComboList>(window))
        if (box) sweeping::fillIfEmpty(*box);
    });
    runTools(window, Deleting::No);
    for (const QPointer<QPushButton>& button : sweeping::partsOf<QPushButton>(window))
      if (button && !button->menu() && button->text().remove('&').contains(kLoadingCaption))
        step(button->text(), [&] { button->click(); });
    runTools(window, Deleting::Yes);  // last, or the others would have nothing to work on
  }

  enum class Deleting : bool { No, Yes };
  void runTools(const QPointer<QWidget>& window, Deleting deleting) {
    for (const QPointer<ui::CommandBar>& bar : sweeping::partsOf<ui::CommandBar>(window))
      for (const ui::Tool& tool :
           bar && !bar->isHidden() ? sweeping::flat(bar->tools()) : QList<ui::Tool>()) {
        if (tool.icon == "close" || Deleting(kDeletingIcons.contains(tool.icon)) != deleting) continue;
        const int most = tool.key == "password" ? kNewPasswords : INT_MAX;
        for (grid::Grid* grid : sweeping::partsOf<grid::Grid>(window))
          if (grid->rowCount() > 0) grid->select({1, 1, std::min(grid->rowCount(), most), 1});
        step(tool.key, [&] {
          if (bar && sweeping::isEnabled(*bar, tool.key)) emit bar->triggered(tool);
        });
      }
  }

  void step(const QString& what, const std::function<void()>& action) {
    QString name = name_ + " > " + what;
    while (costs_.contains(name)) name += '+';  // pages and dialogs may have tools of the same key
    user_.doing = name;
    const QScopedValueRollback outer(sent, {});
    const QScopedValueRollback outerSteps(steps, {});
    const std::clock_t begun = std::clock();
    StepWatch watch;
    action();
    const bool showedWork = watch.wasPainted || QApplication::overrideCursor();
    QCoreApplication::processEvents();
    costs_[name] = {sent, steps, double(std::clock() - begun) / CLOCKS_PER_SEC, showedWork};
  }

  const QString name_;
  Costs& costs_;
  sweeping::WillingUser& user_;
};

}  // namespace bench
