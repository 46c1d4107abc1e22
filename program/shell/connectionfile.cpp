#include "program/shell/connectionfile.h"

#include "program/common/machinesealer.h"

namespace shell {

sql::Login readLogin(const sys::SettingsFile& file) {
  const QString sealed = file.read("qelServer", "Sql_Password");
  return {.server = file.read("qelServer", "Sql_Server"),
          .database = file.read("qelServer", "Sql_Database"),
          .user = file.read("qelServer", "Sql_User"),
          .password = sealed.isEmpty() ? QString() : machineSealer().open(sealed).value_or(QString())};
}

void writeLogin(sys::SettingsFile& file, const sql::Login& login) {
  file.write("qelServer", "Sql_Server", login.server);
  file.write("qelServer", "Sql_Database", login.database);
  file.write("qelServer", "Sql_User", login.user);
  file.write("qelServer", "Sql_Password",
             login.password.isEmpty() ? QString() : machineSealer().seal(login.password));
}

QString connectionLine(const sql::Login& login) {
  return "Máy chủ: " + login.server.toUpper() + " || Dữ liệu: " + login.database;
}

QString referenceFile(const QString& server) {
  const qsizetype instance = server.indexOf('\\');
  return "//" + (instance > 0 ? server.left(instance) : server) + "/SharedDocs/Velmoran.ini";
}

}  // namespace shell
