#include "windows/shell/dispatcher.h"

#include <QDialog>
#include <QKeyEvent>
#include <QScreen>

#include "rules/common/accountscope.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "sql/action.h"
#include "widgets/dialogs.h"
#include "widgets/progress.h"
#include "widgets/windowarea.h"
#include "windows/base/childwindow.h"
#include "windows/base/guarded.h"
#include "windows/shell/access.h"

namespace shell {
namespace {

/// Esc closes every window that floats above another one, when nothing in it needed the key.
class EscapeCloses : public QObject {
 public:
  explicit EscapeCloses(QObject* parent) : QObject(parent) { qApp->installEventFilter(this); }
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape)
      return false;
    auto* window = qobject_cast<QWidget*>(watched);
    // Dialogs know the key themselves.
    const bool floats = window && window->isWindow() && window->parentWidget() &&
                        (window->windowType() == Qt::Dialog || window->windowType() == Qt::Window) &&
                        !qobject_cast<QDialog*>(window);
    if (floats) window->close();
    return floats;
  }
};

/// Over the middle of the main window, where dialogs appear too, and ready for typing.
void showAbove(QWidget& owner, QWidget& window) {
  window.setParent(&owner, Qt::Dialog);
  window.setAttribute(Qt::WA_DeleteOnClose);
  ui::fitToScreen(window);
  const QPoint middle = owner.frameGeometry().center() - window.rect().center();
  const QPoint corner = owner.screen()->availableGeometry().topLeft();
  window.move(std::max(middle.x(), corner.x()), std::max(middle.y(), corner.y()));
  window.show();
  // A notice comes by itself and must not take the keyboard from somebody who is typing.
  if (!window.testAttribute(Qt::WA_ShowWithoutActivating)) window.activateWindow();
}

void handOver(const TreeChoice& choice, QWidget& window) {
  if (auto* child = qobject_cast<ChildWindow*>(&window))
    child->followTree(choice);
  else if (auto* taker = dynamic_cast<TakesChoice*>(&window))
    taker->choose(choice);
}

Needs needsOf(const Command& command) {
  const bool asTeacher = command.teacherNeeds != Needs::Nothing && userScope().isOwnTeaching();
  return asTeacher ? command.teacherNeeds : command.needs;
}

}  // namespace

bool takesGroup(const Command& command) {
  const Needs needs = needsOf(command);
  return needs == Needs::UnitOrGroup || needs == Needs::ClassOrGroup || needs == Needs::ClassMajorOrGroup ||
         needs == Needs::StudyGroup;
}

QString missingChoice(const Command& command, const TreeChoice& choice) {
  const bool isClass = choice.kind == "lo";
  const bool isMajor = choice.kind == "ng" || choice.kind == "cn" || choice.kind == "no";
  const bool isGroup = choice.kind == "nh";
  switch (needsOf(command)) {
    case Needs::Nothing:
      return {};
    case Needs::UnitOrGroup:
      return isGroup || choice.code.size() >= kUnitCode ? QString()
                                                        : "Chọn một đơn vị hoặc một nhóm học phần trước.";
    case Needs::Unit:
      // The tree's root is the whole school.
      return choice.code.size() < kUnitCode ? "Chọn một đơn vị trong cây trước." : QString();
    case Needs::Major:
      return isMajor || isClass ? QString() : "Chọn một ngành trong cây trước.";
    case Needs::Class:
      return isClass ? QString() : "Chọn một lớp trong cây trước.";
    case Needs::ClassOrMajor:
      return isClass || isMajor ? QString() : "Chọn một lớp hoặc một ngành trong cây trước.";
    case Needs::ClassOrGroup:
      return isClass || isGroup ? QString() : "Chọn một lớp hoặc một nhóm học phần trước.";
    case Needs::ClassMajorOrGroup:
      return isClass || isMajor || isGroup ? QString()
                                           : "Chọn một lớp, một ngành hoặc một nhóm học phần trước.";
    case Needs::ApplicantGroup:
      return isClass && isApplicant(choice.code) ? QString() : "Chọn một nhóm tuyển sinh trong cây trước.";
    case Needs::StudyGroup:
      return isGroup ? QString() : "Chọn một nhóm học phần trước.";
  }
  return {};
}

Dispatcher::Dispatcher(ui::WindowArea& area, std::function<void()> showTree)
    : area_(area), showTree_(std::move(showTree)) {
  new EscapeCloses(&area);
}

void Dispatcher::run(const QString& key, const TreeChoice& choice) {
  const sql::Action reading;
  followCurrentUser();
  const Command* command = CommandRegistry::instance().find(key);
  if (!command) return ShowErrorMsg("Không có chức năng \"" + key + "\".");
  if (!mayGive(*command) || (choice.kind == "lo" && !maySee(choice.code))) return ShowNoRightMsg();
  if (const QString missing = missingChoice(*command, choice); !missing.isEmpty()) {
    ShowInfoMsg(missing);
    return showTree_();
  }

  ui::showWaiting();
  gMenuKey = key;
  WriteAudit("Chương trình chính -> " + choice.name + " -> " + command->caption);
  guarded(key + "-RunCommand", [&] { command->action ? command->action(choice) : open(*command, choice); });
}

void Dispatcher::open(const Command& command, const TreeChoice& choice) {
  const QString variant = command.variant ? command.variant(choice) : QString();
  if (command.opens == Opens::Once)
    for (QWidget* window : area_.windows())
      if (window->objectName() == command.key && window->property("variant").toString() == variant) {
        area_.activate(window);
        handOver(choice, *window);
        return ui::keyTaker(*window)->setFocus();
      }

  if (auto* open = area_.window()->findChild<QWidget*>(command.key, Qt::FindDirectChildrenOnly);
      open && (command.opens == Opens::Floating || !open->close())) {
    open->show();  // it may have made way for a preview
    open->raise();
    open->activateWindow();
    if (command.opens == Opens::Floating) handOver(choice, *open);
    return;
  }

  QWidget* window = command.window(choice);
  window->setObjectName(command.key);
  window->setProperty("variant", variant);
  switch (command.opens) {
    case Opens::Dialog: {
      const std::unique_ptr<QWidget> owner(window);
      ui::dialogs().run(*qobject_cast<QDialog*>(window));
      return;
    }
    case Opens::Floating:
    case Opens::Anew:
      return showAbove(*area_.window(), *window);
    case Opens::NewEach:
      window->setWindowTitle(window->windowTitle() + " - " + choice.name);
      [[fallthrough]];
    default:
      area_.add(window);
  }
}

}  // namespace shell
