#pragma once
#include "sql/recordset.h"

/// The staff record behind a login account, with what `setCurrentUser` needs and the password's hash; empty
/// when nobody has the account.
sql::Recordset accountRecord(const QString& account);

/// Makes the record's owner the current user (session.h).
void setCurrentUser(const sql::Row& record);

/// Reads the current user's record anew, by its number, so that another scope, account or staff code acts at
/// once. Commands, tools and rights ask for it, which an action reads once. Gives his rights as rows of
/// `udeRights`; there are none for somebody whose record or account is gone.
sql::Recordset followCurrentUser();

/// Whether the user is the administrator, and still is it when a transaction judges him.
bool isAdministrator();
