#include <QApplication>
#include <QWindow>

#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/common/session.h"
#include "program/shell/connectionfile.h"
#include "program/shell/windows/main/mainwindow.h"
#include "program/shell/windows/start/startform.h"
#include "program/subsystems/subsystems.h"
#include "widgets/icons.h"
#include "widgets/style.h"

namespace {

/// What no window caught is shown as well, so that nobody loses what he was typing.
class Application : public QApplication {
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override try {
    return QApplication::notify(receiver, event);
  } catch (const std::exception& failure) {
    ShowError(failure, "Velmoran");
    return true;
  }
};

}  // namespace

int main(int argc, char* argv[]) {
  Application application(argc, argv);
  application.setApplicationName(gAppName);
  application.setApplicationVersion(gVersion);
  ui::applyStyle();
  application.setWindowIcon(ui::icon("unit"));
  addAllCommands();

  gSqlLogin = shell::readLogin(iniFile());
  udeStart start;
  if (start.exec() != QDialog::Accepted) return 0;

  udeMain window;
  window.show();
  // Seen before the server is asked: an upgrade may take minutes.
  while (!window.windowHandle()->isExposed())
    application.processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::ExcludeUserInputEvents);
  return window.begin() ? application.exec() : 1;
}
