#include "rules/online/sites.h"

#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "rules/common/onlinetestlogin.h"
#include "rules/common/portallogin.h"
#include "rules/common/settings.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"

namespace online {
namespace {

QString settingOf(Site site, const char* part) {
  return QString("qelServerSql_") + part + (site == Site::Tests ? "TN" : "DK");
}

sql::Login& heldLogin(Site site) { return site == Site::Tests ? gSqlLoginTN : gSqlLoginDK; }

void tryLogin(Site site, const sql::Login& login) {
  try {
    sql::Connection connection(login);
    if (site == Site::Tests && !connection.tableExists("mdl_user"))
      throw Refusal(login.database + ": Không đúng Data Thi trắc nghiệm");
  } catch (const sql::Error& error) {
    const QString failed = site == Site::Tests ? "Không Kết nối được Data thi trắc nghiệm: "
                                               : "Không thể kết nối Cơ sở dữ liệu: ";
    throw Refusal(failed + login.database + "\nKiểm tra lại các thông tin kết nối\n\n" + error.message());
  }
}

}  // namespace

sql::Login readLogin(Site site) {
  site == Site::Tests ? readOnlineTestLogin() : readPortalLogin();
  return heldLogin(site);
}

bool isPasswordLost(Site site) { return isSecretLost(settingOf(site, "Password")); }

void connectTo(Site site, const sql::Login& login) {
  tryLogin(site, login);  // which may take its time, and must not keep others waiting
  sql::Transaction transaction(db());
  requireAdministrator();
  SetConfig(settingOf(site, "User"), login.user);
  SetSecretConfig(settingOf(site, "Password"), login.password);
  SetConfig(settingOf(site, "Server"), login.server);
  SetConfig(settingOf(site, "Database"), login.database);
  transaction.commit();
  heldLogin(site) = login;
}

void requireAdministrator() {
  if (!isAdministrator()) throw Refusal("Chỉ người quản trị (ADMIN) mới thực hiện được việc này.");
}

void addMissingColumns(sql::Connection& connection, Site site, const QString& table,
                       const QStringList& columns) {
  const QList<schema::Table> tables = schema::outsideTables(site == Site::Tests ? "moodle" : "portal");
  const schema::Table& described = *std::ranges::find(tables, table, &schema::Table::name);
  for (const QString& column : columns)
    if (!upgrade::hasColumn(connection, table, column))
      connection.exec(QString("alter table %1 add [%2] %3")
                          .arg(connection.table(table), column, described.column(column).definition));
}

}  // namespace online
