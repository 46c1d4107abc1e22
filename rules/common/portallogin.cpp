#include "rules/common/portallogin.h"

#include "rules/common/database.h"
#include "rules/common/settings.h"

void readPortalLogin() {
  const StoredSettings portal({"qelServerSql_ServerDK", "qelServerSql_DatabaseDK", "qelServerSql_UserDK"});
  gSqlLoginDK = {.server = portal.value("qelServerSql_ServerDK", gSqlLoginDK.server),
                 .database = portal.value("qelServerSql_DatabaseDK", gSqlLoginDK.database),
                 .user = portal.value("qelServerSql_UserDK", gSqlLoginDK.user),
                 .password = GetSecretConfig("qelServerSql_PasswordDK", gSqlLoginDK.password)};
}
