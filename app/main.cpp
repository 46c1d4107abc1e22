#include <QApplication>
#include <QDir>
#include <QSessionManager>
#include <QTemporaryFile>
#include <QWindow>

#include "app/subsystems.h"
#include "rules/administration/connectionfile.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "system/machine.h"
#include "widgets/icons.h"
#include "widgets/style.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/start/startform.h"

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

/// Makes the user's folder at the first start. Without it he can work, but has to connect anew each time.
void prepareFolder() {
  const QString folder = sys::appFolder();
  QDir().mkpath(folder);
  if (QTemporaryFile trial(folder + "XXXXXX"); !trial.open())
    ShowErrorMsg("Không ghi được vào thư mục " + folder +
                 "\nThiết lập của bạn sẽ không được giữ lại cho lần sau.");
}

}  // namespace

int main(int argc, char* argv[]) {
  Application application(argc, argv);
  application.setApplicationName(gAppName);
  application.setApplicationVersion(gVersion);
  // The desktop would start the program itself at the next login, and not by its starter, which names the
  // user's folder.
  QObject::connect(&application, &QGuiApplication::saveStateRequest,
                   [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
  ui::applyStyle();
  application.setWindowIcon(ui::icon("unit"));
  addAllCommands();
  prepareFolder();

  gSqlLogin = administration::readLogin(iniFile());
  udeStart start;
  if (start.exec() != QDialog::Accepted) return 0;

  udeMain window;
  window.show();
  // Seen before the server is asked: an upgrade may take minutes.
  while (!window.windowHandle()->isExposed())
    application.processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::ExcludeUserInputEvents);
  if (!window.begin()) return 1;
  QObject::connect(&application, &QGuiApplication::commitDataRequest, &window, [&](QSessionManager& session) {
    if (session.allowsInteraction() && !window.mayLogOff()) session.cancel();
  });
  return application.exec();
}
