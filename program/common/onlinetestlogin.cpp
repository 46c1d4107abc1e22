#include "program/common/onlinetestlogin.h"

#include "program/common/database.h"
#include "program/common/settings.h"

void readOnlineTestLogin() {
  const StoredSettings site({"qelServerSql_ServerTN", "qelServerSql_DatabaseTN", "qelServerSql_UserTN"});
  gSqlLoginTN = {.server = site.value("qelServerSql_ServerTN", gSqlLoginTN.server),
                 .database = site.value("qelServerSql_DatabaseTN", gSqlLoginTN.database),
                 .user = site.value("qelServerSql_UserTN", gSqlLoginTN.user),
                 .password = GetSecretConfig("qelServerSql_PasswordTN", gSqlLoginTN.password)};
}
