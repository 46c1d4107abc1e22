#include <QApplication>

#include "program/common/database.h"
#include "program/common/session.h"
#include "program/shell/connectionfile.h"
#include "program/shell/udemain.h"
#include "program/shell/udestart.h"
#include "program/subsystems/subsystems.h"
#include "widgets/style.h"

int main(int argc, char* argv[]) {
  QApplication application(argc, argv);
  application.setApplicationName(gAppName);
  application.setApplicationVersion(gVersion);
  ui::applyStyle();
  addAllCommands();

  gSqlLogin = shell::readLogin(iniFile());
  udeStart start;
  if (start.exec() != QDialog::Accepted) return 0;

  udeMain window;
  window.show();
  window.begin();
  return application.exec();
}
