#include <QApplication>

#include "program/common/audit.h"
#include "program/common/database.h"
#include "program/common/session.h"
#include "program/common/settings.h"
#include "program/shell/connectionfile.h"
#include "program/shell/udemain.h"
#include "program/shell/udestart.h"
#include "program/subsystems/subsystems.h"
#include "program/upgrade/commands.h"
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
  WriteAudit("Đăng nhập chương trình");
  SetConfig("BatDau" + gNhanVien, "1", GetServerNowText());
  window.show();
  UpdateCSDL();
  return application.exec();
}
