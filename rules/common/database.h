#pragma once
#include "sql/connection.h"

// The program's connections. Rules call `db()` and let failures fly; the command that the user gave shows
// them once.

extern sql::Login gSqlLogin;    ///< school database
extern sql::Login gSqlLoginTN;  ///< database of the outside online-test site
extern sql::Login gSqlLoginDK;  ///< database of the school's web portal
/// Admissions catalogue on the main server; with an embedded file, another file in the same folder.
extern QString gDataTuyenSinh;

/// The main connection, opened at the first call. Throws `sql::Error`.
sql::Connection& db();
/// The optional connections; each throws when it is not set up or does not answer.
sql::Connection& dbTuyenSinh();
sql::Connection& dbTracNghiem();
sql::Connection& dbDangKy();
/// Closes a connection so that the next call opens it anew with the current login.
void closeConnections();
/// For tests: puts an open connection in place of the main one, such as a copy of a school in memory.
void useConnection(std::unique_ptr<sql::Connection> connection);

/// `OpenMainConn` and the others like it show a failure themselves and answer false. The program opens only
/// the last two so; for the others it calls `db()` and `dbTuyenSinh()`.
bool OpenMainConn();
bool OpenTuyenSinhConn();
bool OpenTracNghiemConn();
/// After one failure it answers false at once until the settings are read again.
bool OpenDangKyConn();

// For callers that go on after a failure, which these show themselves. The program's rules call `query` and
// `exec` of a connection instead, so that a failure takes back what an action has begun.

bool OpenRs(sql::Recordset& rs, const QString& sql, const sql::Params& params = {});
bool OpenRsTS(sql::Recordset& rs, const QString& sql, const sql::Params& params = {});
/// Unlike the others, this one throws.
bool OpenRsTN(sql::Recordset& rs, const QString& sql, const sql::Params& params = {});
bool OpenRsDK(sql::Recordset& rs, const QString& sql, const sql::Params& params = {});

bool ExecSqlOk(const QString& sql, const sql::Params& params = {});
bool ExecSqlTS(const QString& sql, const sql::Params& params = {});
bool ExecSqlTN(const QString& sql, const sql::Params& params = {});
bool ExecSqlDK(const QString& sql, const sql::Params& params = {});

/// The server's date and time; the workstation's when the server gives none.
QDateTime GetServerDate();

/// `where` is a condition with "?" for each value.
QString LookupValue(const QString& column, const QString& table, const QString& where,
                    const sql::Params& values, const QString& preset = {});
/// True when exactly one row was there to take the value; several rows all take it. Nothing in the program
/// calls it: rules write their own statements.
bool UpdateValue(const QString& column, const QString& table, const QString& where, const sql::Params& values,
                 const sql::Value& value);
/// The same in the admissions catalogue.
bool UpdateField(const QString& column, const QString& table, const QString& where, const sql::Params& values,
                 const sql::Value& value);
