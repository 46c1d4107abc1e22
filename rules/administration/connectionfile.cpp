#include "rules/administration/connectionfile.h"

#include "rules/common/database.h"
#include "rules/common/machinesealer.h"

namespace administration {

sql::Login readLogin(const sys::SettingsFile& file) {
  sql::Login login{.server = file.read("qelServer", "Sql_Server"),
                   .database = file.read("qelServer", "Sql_Database"),
                   .user = file.read("qelServer", "Sql_User")};
  const QString sealed = file.read("qelServer", "Sql_Password");
  if (sealed.isEmpty()) return login;
  try {
    login.password = machineSealer().open(sealed).value_or(QString());
  } catch (const std::runtime_error& failure) {
    qWarning("password of the connection: %s", failure.what());  // it can be typed again
  }
  return login;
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

QString serverAdvice() {
  if (!db().readersWait()) return {};
  return "Trên máy chủ này, ai mở dữ liệu cũng phải chờ người đang lưu. Khi không còn ai làm việc, hãy chạy "
         "lệnh này một lần trên máy chủ:\n\nalter database [" +
         db().login().database + "] set read_committed_snapshot on with rollback immediate";
}

QString referenceFile(const QString& server) {
  const qsizetype instance = server.indexOf('\\');
  return "//" + (instance > 0 ? server.left(instance) : server) + "/SharedDocs/Velmoran.ini";
}

}  // namespace administration
