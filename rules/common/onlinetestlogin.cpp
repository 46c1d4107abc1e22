#include "rules/common/onlinetestlogin.h"

#include "rules/common/database.h"
#include "rules/common/machinesealer.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"

void readOnlineTestLogin() {
  const QString section = "qelServer", password = "Sql_PasswordTN";
  const StoredSettings site(
      {section + "Sql_ServerTN", section + "Sql_DatabaseTN", section + "Sql_UserTN", section + password});
  // What the user or the workstation has counts only where the school has nothing.
  const auto own = [&](const QString& key, const QString& held) {
    return site.value(section + key, iniFile().read(section, key, held), Scope::User);
  };
  const auto value = [&](const QString& key, const QString& held) {
    return site.value(section + key, own(key, held));
  };
  if (const QString sealed = own(password, {}); !sealed.isEmpty() && site.value(section + password).isEmpty())
    gSqlLoginTN.password = machineSealer().open(sealed).value_or(QString());
  gSqlLoginTN = {.server = value("Sql_ServerTN", gSqlLoginTN.server),
                 .database = value("Sql_DatabaseTN", gSqlLoginTN.database),
                 .user = value("Sql_UserTN", gSqlLoginTN.user),
                 .password = GetSecretConfig(section + password, gSqlLoginTN.password)};
}
