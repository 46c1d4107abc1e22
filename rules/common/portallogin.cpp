#include "program/common/portallogin.h"

#include "program/common/database.h"
#include "program/common/settings.h"

void readPortalLogin() {
  const StoredSettings portal({"qelServerSql_ServerDK", "qelServerSql_DatabaseDK", "qelServerSql_UserDK"});
  gSqlLoginDK = {.server = portal.value("qelServerSql_ServerDK", gSqlLoginDK.server),
                 .database = portal.value("qelServerSql_DatabaseDK", gSqlLoginDK.database),
                 .user = portal.value("qelServerSql_UserDK", gSqlLoginDK.user),
                 .password = GetSecretConfig("qelServerSql_PasswordDK", gSqlLoginDK.password)};
}
