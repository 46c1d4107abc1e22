#pragma once
#include "sql/recordset.h"

/// The staff record behind a login account, with what `setCurrentUser` needs and the password's hash; empty
/// when nobody has the account.
sql::Recordset accountRecord(const QString& account);

/// Makes the record's owner the current user (session.h).
void setCurrentUser(const sql::Row& record);
