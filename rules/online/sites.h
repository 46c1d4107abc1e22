#pragma once
#include "sql/connection.h"

// The databases of other programs that the school works with.

namespace online {

inline constexpr char kTestsCommand[] = "sys_tn", kSurveysCommand[] = "sys_ks",
                      kRequestsCommand[] = "sys_web";

enum class Site : bool { Tests, Portal };

/// As the school's settings have it now; `dbTracNghiem` or `dbDangKy` goes by it from here on.
sql::Login readLogin(Site site);
/// The stored password can't be opened any more, and has to be typed again.
bool isPasswordLost(Site site);
/// Tries the login, and only when it works makes it that of the whole school. For the administrator.
void connectTo(Site site, const sql::Login& login);

/// Refuses everybody else.
void requireAdministrator();

/// Gives a table of a site those of the columns that it lacks, as data/schema describes them.
void addMissingColumns(sql::Connection& connection, Site site, const QString& table,
                       const QStringList& columns);

}  // namespace online
