#include "rules/common/database.h"

#include <QFileInfo>

#include "rules/common/accountscope.h"
#include "rules/common/borrowedconnection.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "system/clock.h"

sql::Login gSqlLogin;
sql::Login gSqlLoginTN;
sql::Login gSqlLoginDK;
QString gDataTuyenSinh;

namespace {

std::unique_ptr<sql::Connection> gMain, gTuyenSinh, gTracNghiem, gDangKy;
sql::Connection* gBorrowed = nullptr;

sql::Error failed(const QString& message) { return {sql::Error::Kind::Failed, message}; }

sql::Login loginTuyenSinh() {
  if (gDataTuyenSinh.isEmpty() || gSqlLogin.server.isEmpty())
    throw failed("Chưa khai báo dữ liệu tuyển sinh.");
  sql::Login login = gSqlLogin;
  login.database = gDataTuyenSinh;
  if (login.isEmbedded())
    login.database = QFileInfo(gSqlLogin.database).dir().absoluteFilePath(gDataTuyenSinh);
  return login;
}

std::unique_ptr<sql::Connection> openTracNghiem() {
  std::unique_ptr<sql::Connection> opened;
  try {
    opened = std::make_unique<sql::Connection>(gSqlLoginTN);
  } catch (const sql::Error&) {
    throw failed("Không Kết nối được Data thi trắc nghiệm: " + gSqlLoginTN.database);
  }
  if (!opened->tableExists("mdl_user"))
    throw failed(gSqlLoginTN.database + ": Không đúng Data Thi trắc nghiệm");
  return opened;
}

/// A connection doesn't outlive the login that it was opened with.
void closeIfOutdated(std::unique_ptr<sql::Connection>& connection, const sql::Login& login) {
  const auto parts = [](const sql::Login& of) {
    return std::tie(of.server, of.database, of.user, of.password);
  };
  if (connection && parts(connection->login()) != parts(login)) connection.reset();
}

/// Does a piece of work for a place that goes on after a failure, which is shown as `message` words it.
template <typename Work, typename Message>
bool orShow(const Work& work, const Message& message) {
  try {
    work();
    return true;
  } catch (const sql::Error& error) {
    ShowErrorMsg(message(error));
    return false;
  }
}

auto endingWith(const char* tag) {
  return [tag](const sql::Error& error) { return error.message() + tag; };
}

QString numbered(const sql::Error& error) {
  return QString("%1 (%2)-dbquery").arg(error.message(), QString::number(error.number()));
}

template <typename Open>
bool read(sql::Recordset& rs, const Open& open, const QString& sql, const sql::Params& params,
          const char* tag) {
  rs = {};
  return orShow([&] { rs = open().query(sql, params); }, endingWith(tag));
}

bool update(sql::Connection& (*connection)(), const QString& column, const QString& table,
            const QString& where, sql::Params values, const sql::Value& value) {
  qint64 rows = 0;
  values.prepend(value);
  const QString sql = QString("update %1 set %2 = ? where %3").arg(table, column, where);
  return orShow([&] { rows = connection().exec(sql, values); }, numbered) && rows == 1;
}

}  // namespace

BorrowedConnection::BorrowedConnection(sql::Connection& connection)
    : before_(std::exchange(gBorrowed, &connection)),
      user_(std::exchange(gUserRecord, 0)),  // which the other database gave
      wasAdmin_(std::exchange(gIsAdmin, true)),
      scope_(std::exchange(gAccountRight, AccountScope::kWholeSchool)) {}

BorrowedConnection::~BorrowedConnection() {
  gBorrowed = before_;
  gUserRecord = user_;
  gIsAdmin = wasAdmin_;
  gAccountRight = scope_;
}

sql::Connection& db() {
  if (gBorrowed) return *gBorrowed;
  if (!gMain) gMain = std::make_unique<sql::Connection>(gSqlLogin);
  return *gMain;
}

sql::Connection& dbTuyenSinh() {
  const sql::Login login = loginTuyenSinh();
  closeIfOutdated(gTuyenSinh, login);
  if (!gTuyenSinh) gTuyenSinh = std::make_unique<sql::Connection>(login);
  return *gTuyenSinh;
}

sql::Connection& dbTracNghiem() {
  closeIfOutdated(gTracNghiem, gSqlLoginTN);
  if (!gTracNghiem) gTracNghiem = openTracNghiem();
  return *gTracNghiem;
}

sql::Connection& dbDangKy() {
  closeIfOutdated(gDangKy, gSqlLoginDK);
  if (gDangKy) return *gDangKy;
  if (gSqlLoginDK.server.isEmpty()) throw failed("Chưa kết nối được dữ liệu đăng ký qua mạng.");
  try {
    gDangKy = std::make_unique<sql::Connection>(gSqlLoginDK);
  } catch (const sql::Error&) {
    // Windows ask for it often, and each try on a server that is away takes its time.
    gSqlLoginDK.server.clear();
    throw;
  }
  return *gDangKy;
}

void closeConnections() {
  for (auto* connection : {&gMain, &gTuyenSinh, &gTracNghiem, &gDangKy}) connection->reset();
}

void useConnection(std::unique_ptr<sql::Connection> connection) {
  gSqlLogin = connection->login();
  gMain = std::move(connection);
}

bool OpenMainConn() {
  return orShow([] { db(); }, endingWith(" Open DB"));
}

bool OpenTuyenSinhConn() {
  try {
    dbTuyenSinh();
    return true;
  } catch (const sql::Error&) {
    return false;
  }
}

bool OpenTracNghiemConn() {
  return orShow([] { dbTracNghiem(); }, endingWith(""));
}

bool OpenDangKyConn() {
  try {
    dbDangKy();
    return true;
  } catch (const sql::Error&) {
    return false;
  }
}

bool OpenRs(sql::Recordset& rs, const QString& sql, const sql::Params& params) {
  rs = {};
  return orShow([&] { rs = db().query(sql, params); },
                [](const sql::Error& error) {
                  return QString("Không đọc được dữ liệu  (%1 - %2")
                      .arg(error.message(), QString::number(error.number()));
                });
}

bool OpenRsTS(sql::Recordset& rs, const QString& sql, const sql::Params& params) {
  return read(rs, dbTuyenSinh, sql, params, " - GetRecordset tuyen sinh");
}

bool OpenRsTN(sql::Recordset& rs, const QString& sql, const sql::Params& params) {
  rs = dbTracNghiem().query(sql, params);
  return true;
}

bool OpenRsDK(sql::Recordset& rs, const QString& sql, const sql::Params& params) {
  return read(rs, dbDangKy, sql, params, " - GetRecordset Dang ky");
}

bool ExecSqlOk(const QString& sql, const sql::Params& params) {
  return orShow([&] { db().exec(sql, params); }, numbered);
}

bool ExecSqlTS(const QString& sql, const sql::Params& params) {
  return orShow([&] { dbTuyenSinh().exec(sql, params); }, endingWith("dbquery tuyen sinh"));
}

bool ExecSqlTN(const QString& sql, const sql::Params& params) {
  return orShow([&] { dbTracNghiem().exec(sql, params); }, endingWith("dbquery Trac Nghiem"));
}

bool ExecSqlDK(const QString& sql, const sql::Params& params) {
  return orShow([&] { dbDangKy().exec(sql, params); }, endingWith("dbquery dang ky"));
}

QDateTime GetServerDate() {
  sql::Recordset rs;
  const bool answered = OpenRs(rs, "select CUR_DATE=getdate()");
  const QDateTime now = answered ? rs.first().dateTime("CUR_DATE") : QDateTime();
  return now.isValid() ? now : sys::now();
}

QString LookupValue(const QString& column, const QString& table, const QString& where,
                    const sql::Params& values, const QString& preset) {
  sql::Recordset rs;
  const QString sql = QString("select top 1 %1 from %2 where %3").arg(column, table, where);
  return OpenRs(rs, sql, values) && !rs.isEmpty() ? rs.first().text(0) : preset;
}

bool UpdateValue(const QString& column, const QString& table, const QString& where, const sql::Params& values,
                 const sql::Value& value) {
  return update(db, column, table, where, values, value);
}

bool UpdateField(const QString& column, const QString& table, const QString& where, const sql::Params& values,
                 const sql::Value& value) {
  return update(dbTuyenSinh, column, table, where, values, value);
}
