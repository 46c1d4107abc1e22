#include <sql.h>
#include <sqlext.h>

#include <QDir>
#include <QFileInfo>
#include <QLibraryInfo>
#include <QScopedValueRollback>
#include <charconv>
#include <clocale>
#include <cmath>

#include "sql/driver.h"
#include "sql/rowbuffer.h"
#include "sql/waiting.h"

using namespace Qt::StringLiterals;

// Microsoft SQL Server through ODBC and the FreeTDS driver.

namespace sql {
namespace {

constexpr int kLoginSeconds = 10;
constexpr int kLongestShortText =
    4000;  ///< characters of an nvarchar(n); longer texts travel as nvarchar(max)
constexpr int kLongestShortBlob = 8000;
constexpr int kLongestDecimal = 9;  ///< characters; a `real` holds no more
constexpr int kDecimalDigits = 18;

SQLWCHAR* wide(const QString& text) { return const_cast<SQLWCHAR*>(text.utf16()); }

/// All messages of a failed call as one error.
Error failure(SQLSMALLINT type, SQLHANDLE handle) {
  QStringList messages;
  Error::Kind kind = Error::Kind::Failed;
  int number = 0;
  SQLWCHAR state[6] = {}, text[2048] = {};
  SQLINTEGER native = 0;
  SQLSMALLINT length = 0;
  for (SQLSMALLINT i = 1;
       SQL_SUCCEEDED(SQLGetDiagRecW(type, handle, i, state, &native, text, std::size(text), &length)); ++i) {
    const QString code = QString::fromUtf16(reinterpret_cast<const char16_t*>(state));
    QString message = QString::fromUtf16(reinterpret_cast<const char16_t*>(text));
    messages << message.remove("[FreeTDS]").remove("[SQL Server]").remove("[unixODBC]").trimmed();
    if (!number) number = native;
    if (code.startsWith(u"08") || code == u"HYT00") kind = Error::Kind::ConnectionLost;
    if (native == 2601 || native == 2627) kind = Error::Kind::Duplicate;
    if (native == 1205)
      return {Error::Kind::Deadlock, "Máy khác đang ghi cùng dữ liệu, hãy làm lại.", native};
  }
  return {kind, messages.isEmpty() ? "Máy chủ dữ liệu không nhận lệnh này." : messages.join(u' '), number};
}

void check(SQLRETURN code, SQLSMALLINT type, SQLHANDLE handle) {
  if (!SQL_SUCCEEDED(code) && code != SQL_NO_DATA) throw failure(type, handle);
}

/// A handle of ODBC, freed with its scope: a statement that failed leaves no open cursor on the connection.
template <SQLSMALLINT type>
class Handle {
 public:
  explicit Handle(SQLHANDLE parent) {
    if (!SQL_SUCCEEDED(SQLAllocHandle(type, parent, &handle_)))
      throw Error(Error::Kind::ConnectionLost, "Không dùng được ODBC trên máy này.");
  }
  ~Handle() { SQLFreeHandle(type, handle_); }
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  operator SQLHANDLE() const { return handle_; }

 private:
  SQLHANDLE handle_ = nullptr;
};
using StatementHandle = Handle<SQL_HANDLE_STMT>;

/// Holds the values of one execution in the form that ODBC reads them from.
class BoundParams {
 public:
  BoundParams(SQLHANDLE statement, const Params& values) : slots_(size_t(values.size())) {
    for (qsizetype i = 0; i < values.size(); ++i) {
      Slot& slot = slots_[size_t(i)];
      const Value& value = values[i];
      SQLSMALLINT from = SQL_C_WCHAR, to = SQL_WVARCHAR, digits = 0;
      SQLULEN size = kLongestShortText;
      SQLPOINTER data = slot.number;
      switch (value.type()) {
        case Value::Type::Null:
          slot.length = SQL_NULL_DATA;
          break;
        case Value::Type::Integer: {
          // As a literal of the same size would be, so that the server counts with the same type.
          const qint64 number = value.integer();
          const bool small =
              number >= std::numeric_limits<int>::min() && number <= std::numeric_limits<int>::max();
          from = SQL_C_SBIGINT;
          to = small ? SQL_INTEGER : SQL_BIGINT;
          size = small ? 10 : 19;
          std::memcpy(slot.number, &number, sizeof number);
          break;
        }
        case Value::Type::Real: {
          const double number = value.number();
          // Again as a literal: 3.2 as a decimal equals the 3.2 of a `real` column, as a float it doesn't.
          slot.blob = QByteArray::number(number, 'f', QLocale::FloatingPointShortest);
          if (std::isfinite(number) && slot.blob.contains('.') && slot.blob.size() <= kLongestDecimal) {
            from = SQL_C_CHAR;
            to = SQL_NUMERIC;
            size = kDecimalDigits;
            digits = SQLSMALLINT(slot.blob.size() - slot.blob.indexOf('.') - 1);
            slot.length = slot.blob.size();
            data = slot.blob.data();
            break;
          }
          from = SQL_C_DOUBLE;
          to = SQL_DOUBLE;
          size = 53;
          std::memcpy(slot.number, &number, sizeof number);
          break;
        }
        case Value::Type::Text:
          slot.text = value.text();
          slot.length = slot.text.size() * SQLLEN(sizeof(SQLWCHAR));
          data = wide(slot.text);
          if (slot.text.size() > kLongestShortText) {
            to = SQL_WLONGVARCHAR;
            size = SQLULEN(slot.text.size());
          }
          break;
        case Value::Type::DateTime: {
          const QDateTime when = value.dateTime();
          const QDate date = when.date();
          const QTime time = when.time();
          const SQL_TIMESTAMP_STRUCT stamp{SQLSMALLINT(date.year()),
                                           SQLUSMALLINT(date.month()),
                                           SQLUSMALLINT(date.day()),
                                           SQLUSMALLINT(time.hour()),
                                           SQLUSMALLINT(time.minute()),
                                           SQLUSMALLINT(time.second()),
                                           SQLUINTEGER(time.msec()) * 1'000'000};
          from = SQL_C_TYPE_TIMESTAMP;
          to = SQL_TYPE_TIMESTAMP;
          size = 23;
          digits = 3;
          static_assert(sizeof stamp <= sizeof slot.number);
          std::memcpy(slot.number, &stamp, sizeof stamp);
          break;
        }
        case Value::Type::Blob:
          slot.blob = value.blob();
          slot.length = slot.blob.size();
          data = const_cast<char*>(slot.blob.constData());
          from = SQL_C_BINARY;
          to = slot.blob.size() > kLongestShortBlob ? SQL_LONGVARBINARY : SQL_VARBINARY;
          size = std::max<SQLULEN>(SQLULEN(slot.blob.size()), kLongestShortBlob);
          break;
      }
      check(SQLBindParameter(statement, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, from, to, size, digits, data, 0,
                             &slot.length),
            SQL_HANDLE_STMT, statement);
    }
  }

 private:
  struct Slot {
    alignas(8) char number[16] = {};
    QString text;
    QByteArray blob;
    SQLLEN length = 0;
  };
  std::vector<Slot> slots_;
};

/// Reads a text or binary cell of any length in pieces.
void addLong(SQLHANDLE statement, SQLUSMALLINT column, bool binary, RowBuffer& rows) {
  alignas(8) char piece[8192];
  const SQLLEN room =
      binary ? sizeof piece : sizeof piece - sizeof(SQLWCHAR);  // a text piece ends with a zero
  QByteArray data;
  for (;;) {
    SQLLEN length = 0;
    const SQLRETURN code =
        SQLGetData(statement, column, binary ? SQL_C_BINARY : SQL_C_WCHAR, piece, sizeof piece, &length);
    check(code, SQL_HANDLE_STMT, statement);
    if (code == SQL_NO_DATA) break;
    if (length == SQL_NULL_DATA) return rows.addNull();
    const bool whole = length != SQL_NO_TOTAL && length <= room;
    data.append(piece, whole ? length : room);
    if (whole) break;
  }
  if (!binary)
    data = QStringView(reinterpret_cast<const char16_t*>(data.constData()), data.size() / 2).toUtf8();
  rows.addBytes(binary ? Value::Type::Blob : Value::Type::Text, data.constData(), size_t(data.size()));
}

void addCell(SQLHANDLE statement, SQLUSMALLINT column, SQLSMALLINT type, RowBuffer& rows) {
  SQLLEN length = 0;
  const auto get = [&](SQLSMALLINT as, auto& target) {
    check(SQLGetData(statement, column, as, &target, sizeof target, &length), SQL_HANDLE_STMT, statement);
    return length != SQL_NULL_DATA;
  };
  switch (type) {
    case SQL_BIT:
    case SQL_TINYINT:
    case SQL_SMALLINT:
    case SQL_INTEGER:
    case SQL_BIGINT: {
      SQLBIGINT number = 0;
      return get(SQL_C_SBIGINT, number) ? rows.addInteger(number) : rows.addNull();
    }
    case SQL_REAL: {
      // 0.1 in single precision is shown and computed with as 0.1, not as 0.10000000149.
      float number = 0;
      if (!get(SQL_C_FLOAT, number)) return rows.addNull();
      std::array<char, 32> digits;
      const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr;
      double exact = 0;
      std::from_chars(digits.data(), end, exact);
      return rows.addReal(exact);
    }
    case SQL_FLOAT:
    case SQL_DOUBLE:
    case SQL_DECIMAL:
    case SQL_NUMERIC: {
      double number = 0;
      return get(SQL_C_DOUBLE, number) ? rows.addReal(number) : rows.addNull();
    }
    case SQL_TYPE_DATE:
    case SQL_TYPE_TIMESTAMP: {
      SQL_TIMESTAMP_STRUCT when{};
      if (!get(SQL_C_TYPE_TIMESTAMP, when)) return rows.addNull();
      const QTime time(when.hour, when.minute, when.second, int(when.fraction / 1'000'000));
      return rows.addDateTime(QDate(when.year, when.month, when.day).toJulianDay() * kDayMilliseconds +
                              time.msecsSinceStartOfDay());
    }
    default:
      return addLong(statement, column,
                     type == SQL_BINARY || type == SQL_VARBINARY || type == SQL_LONGVARBINARY, rows);
  }
}

void readRows(SQLHANDLE statement, SQLSMALLINT count, RowBuffer& rows) {
  QStringList names;
  std::vector<SQLSMALLINT> types;
  for (SQLUSMALLINT i = 1; i <= count; ++i) {
    SQLWCHAR name[256] = {};
    SQLSMALLINT type = 0, digits = 0, nullable = 0;
    SQLULEN size = 0;
    check(SQLDescribeColW(statement, i, name, std::size(name), nullptr, &type, &size, &digits, &nullable),
          SQL_HANDLE_STMT, statement);
    names << QString::fromUtf16(reinterpret_cast<const char16_t*>(name));
    types.push_back(type);
  }
  rows.columns = std::make_shared<ColumnNames>(names);
  for (;;) {
    const SQLRETURN code = SQLFetch(statement);
    check(code, SQL_HANDLE_STMT, statement);
    if (code == SQL_NO_DATA) return;
    for (int i = 0; i < count; ++i) addCell(statement, SQLUSMALLINT(i + 1), types[size_t(i)], rows);
  }
}

class ServerDriver final : public Driver {
 public:
  explicit ServerDriver(const QString& connectionString) {
    SQLSetConnectAttr(connection_, SQL_ATTR_LOGIN_TIMEOUT, reinterpret_cast<SQLPOINTER>(kLoginSeconds),
                      SQL_IS_UINTEGER);
    check(SQLDriverConnectW(connection_, nullptr, wide(connectionString), SQL_NTS, nullptr, 0, nullptr,
                            SQL_DRIVER_NOPROMPT),
          SQL_HANDLE_DBC, connection_);
    // Dates in texts are read month first, as in the embedded file, whatever the login's language.
    execute("set dateformat mdy");
  }
  ~ServerDriver() override { SQLDisconnect(connection_); }

  Effect run(const Command& command, RowBuffer* result) override {
    static const QRegularExpression changesSchema(R"(\b(create|alter|drop|sp_rename|into)\b)",
                                                  QRegularExpression::CaseInsensitiveOption);
    if (command.givesIdentity) return runTrip({&command, 1}).front();
    const Command sent = result ? command : withNullsWritten(command);
    const qint64 affected = execute(sent.sql, sent.params, result);
    if (!command.sql.startsWith(u"insert", Qt::CaseInsensitive) && command.sql.contains(changesSchema))
      forgetSchema();
    return {affected};
  }

  std::vector<Effect> runTrip(std::span<const Command> trip) override {
    const Command script = scriptOf(trip);
    std::vector<Effect> effects;
    execute(script.sql, script.params, [&](SQLHANDLE statement, SQLSMALLINT columns) {
      RowBuffer answer;
      readRows(statement, columns, answer);
      if (answer.cells.size() == 2)
        effects.push_back({answer.value(answer.cells[0]).integer(), answer.value(answer.cells[1]).integer()});
    });
    if (effects.size() != trip.size())
      throw Error(Error::Kind::Failed,
                  QString("Máy chủ dữ liệu trả lời %1 trong %2 lệnh.").arg(effects.size()).arg(trip.size()));
    return effects;
  }

  void begin() override {
    const QScopedValueRollback atOnce(answerSeconds, kFewSeconds);  // it waits for nobody
    execute("begin transaction");
  }
  void commit() override { execute("commit transaction"); }
  void rollback() override { execute("rollback transaction"); }
  bool inTransaction() override {
    try {
      RowBuffer open;
      execute("select @@trancount", {}, &open);
      return open.value(open.cells.at(0)).integer() > 0;
    } catch (const Error&) {
      return false;
    }
  }
  bool isAlive() override {
    const QScopedValueRollback atOnce(answerSeconds, kFewSeconds);
    try {
      execute("select 1");
      return true;
    } catch (const Error&) {
      return false;
    }
  }

  // In capitals, as a case-sensitive database wants them.
  QStringList tables() override {
    RowBuffer rows;
    execute("select TABLE_NAME from INFORMATION_SCHEMA.TABLES order by TABLE_NAME", {}, &rows);
    QStringList names;
    for (const RowBuffer::Cell& cell : rows.cells) names << rows.value(cell).text();
    return names;
  }

  QList<ColumnInfo> columns(const QString& table) override {
    RowBuffer rows;
    execute(
        u"select c.COLUMN_NAME, lower(c.DATA_TYPE), isnull(c.CHARACTER_MAXIMUM_LENGTH, 0),"
        " case c.IS_NULLABLE when 'YES' then 1 else 0 end,"
        " isnull(columnproperty(object_id(quotename(c.TABLE_SCHEMA) + '.' + quotename(c.TABLE_NAME)),"
        " c.COLUMN_NAME, 'IsIdentity'), 0),"
        " (select count(*) from INFORMATION_SCHEMA.TABLE_CONSTRAINTS t join "
        "INFORMATION_SCHEMA.KEY_COLUMN_USAGE k"
        " on k.CONSTRAINT_SCHEMA = t.CONSTRAINT_SCHEMA and k.CONSTRAINT_NAME = t.CONSTRAINT_NAME"
        " where t.CONSTRAINT_TYPE = 'PRIMARY KEY' and k.TABLE_SCHEMA = c.TABLE_SCHEMA"
        " and k.TABLE_NAME = c.TABLE_NAME and k.COLUMN_NAME = c.COLUMN_NAME)"
        " from INFORMATION_SCHEMA.COLUMNS c where c.TABLE_NAME = ? order by c.ORDINAL_POSITION"_s,
        {table}, &rows);
    QList<ColumnInfo> found;
    for (int i = 0; i < rows.rowCount(); ++i) {
      const auto cell = [&](int column) { return rows.value(rows.cell(i, column)); };
      found << ColumnInfo{.name = cell(0).text(),
                          .type = cell(1).text(),
                          .length = int(cell(2).integer()),
                          .nullable = cell(3).flag(),
                          .identity = cell(4).flag(),
                          .key = cell(5).flag()};
    }
    return found;
  }

  int schemaVersion() const override { return schemaVersion_; }
  void forgetSchema() override { ++schemaVersion_; }

  void copyTo(const QString&) override {
    throw Error(Error::Kind::Failed, "Dữ liệu trên máy chủ được sao lưu bằng lệnh BACKUP DATABASE.");
  }

 private:
  /// The first rows go to `result`.
  qint64 execute(const QString& sql, const Params& values = {}, RowBuffer* result = nullptr) {
    return execute(sql, values, [&](SQLHANDLE statement, SQLSMALLINT columns) {
      if (result && !result->columns) readRows(statement, columns, *result);
    });
  }

  qint64 execute(const QString& sql, const Params& values,
                 const std::function<void(SQLHANDLE, SQLSMALLINT)>& takeRows) {
    try {
      return executeAll(sql, values, takeRows);
    } catch (const Error& error) {
      if (error.kind() != Error::Kind::ConnectionLost && !isBroken()) throw;
      throw Error(Error::Kind::ConnectionLost,
                  "Mất kết nối với máy chủ dữ liệu. Hãy xem lại dữ liệu trước khi làm lại.", error.number());
    }
  }

  /// A line that has just broken may give no other message than "Unknown error".
  bool isBroken() {
    SQLUINTEGER broken = SQL_CD_FALSE;
    SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &broken, SQL_IS_UINTEGER, nullptr);
    return broken == SQL_CD_TRUE;
  }

  /// Runs a text to its last result, since a later statement of it may still fail.
  qint64 executeAll(const QString& sql, const Params& values,
                    const std::function<void(SQLHANDLE, SQLSMALLINT)>& takeRows) {
    // The driver reads decimals with the locale's comma: 7.5 would be 7. Qt sets the user's at the start, and
    // what is loaded later may do so again.
    std::setlocale(LC_NUMERIC, "C");
    const StatementHandle statement(connection_);
    // Then the statement is cancelled, and the line closed when that has no answer for as long again.
    SQLSetStmtAttr(statement, SQL_ATTR_QUERY_TIMEOUT,
                   reinterpret_cast<SQLPOINTER>(intptr_t(isUnasked ? kFewSeconds : answerSeconds)),
                   SQL_IS_UINTEGER);
    const BoundParams bound(statement, values);
    check(SQLExecDirectW(statement, wide(sql), SQL_NTS), SQL_HANDLE_STMT, statement);
    qint64 affected = 0;
    do {
      SQLSMALLINT columns = 0;
      SQLLEN count = 0;
      check(SQLNumResultCols(statement, &columns), SQL_HANDLE_STMT, statement);
      if (columns > 0) {
        takeRows(statement, columns);
      } else if (SQL_SUCCEEDED(SQLRowCount(statement, &count)) && count > 0) {
        affected += count;
      }
    } while (nextResult(statement));
    return affected;
  }

  static bool nextResult(SQLHANDLE statement) {
    const SQLRETURN code = SQLMoreResults(statement);
    check(code, SQL_HANDLE_STMT, statement);
    return code != SQL_NO_DATA;
  }

  /// ODBC's environment, one for the program.
  static SQLHANDLE environment() {
    static const Handle<SQL_HANDLE_ENV> handle(nullptr);
    static const SQLRETURN version =
        SQLSetEnvAttr(handle, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    Q_UNUSED(version);
    return handle;
  }

  Handle<SQL_HANDLE_DBC> connection_{environment()};
  int schemaVersion_ = 0;
};

/// The driver's file where Debian puts it, else the name that it is registered by.
QString driverName() {
  const QString file = QLibraryInfo::path(QLibraryInfo::LibrariesPath) + "/odbc/libtdsodbc.so";
  return QFileInfo::exists(file) ? file : "FreeTDS";
}

/// Whether the settings of FreeTDS have a section for a server. Only who is named as one has its certificate
/// checked as the section asks.
bool hasSection(const QString& server) {
  const QRegularExpression head(
      "^\\s*\\[" + QRegularExpression::escape(server) + "\\]",
      QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
  const QString ofAll = "/etc/freetds/freetds.conf";
  const QStringList paths{qEnvironmentVariable("FREETDSCONF", ofAll), QDir::home().filePath(".freetds.conf"),
                          ofAll};
  return std::ranges::any_of(paths, [&](const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && QString::fromUtf8(file.readAll()).contains(head);
  });
}

bool isThisMachine(const QString& server) {
  static const QRegularExpression names(R"(^(localhost|127(\.\d+){3}|::1)(\\.*)?$)",
                                        QRegularExpression::CaseInsensitiveOption);
  return server.contains(names);
}

/// A value in braces may hold anything but the signs that end it, for which FreeTDS knows no other spelling.
QString quoted(const QString& value) {
  if (value.contains("};"))
    throw Error(Error::Kind::Failed,
                "Tên máy chủ, dữ liệu, đăng nhập và mật khẩu không được chứa hai ký tự \"};\".");
  return u'{' + value + u'}';
}

}  // namespace

std::unique_ptr<Driver> openServer(const Login& login) {
  constexpr int kRefusedAfterContact = 20002;  // FreeTDS; a server that can't be reached has another number
  const qsizetype comma = login.server.lastIndexOf(u',');
  const QString server = login.server.left(comma).trimmed();
  const bool isDescribed = hasSection(server);
  QString text = QString("DRIVER=%1;%2=%3;DATABASE=%4;UID=%5;PWD=%6;")
                     .arg(quoted(driverName()), isDescribed ? "SERVERNAME" : "SERVER", quoted(server),
                          quoted(login.database), quoted(login.user), quoted(login.password));
  // The driver asks for a port, unless a section or an instance has one.
  constexpr int kDefaultInstance = 1433;
  if (comma >= 0)
    text += QString("PORT=%1;").arg(login.server.sliced(comma + 1).toInt());
  else if (!isDescribed && !server.contains(u'\\'))
    text += QString("PORT=%1;").arg(kDefaultInstance);
  text += "TDS_Version=7.4;ClientCharset=UTF-8;APP=Velmoran;Encryption=";
  const auto failed = [&](const Error& error, const QString& why) {
    return Error(error.kind(),
                 QString("Không kết nối được với máy chủ dữ liệu \"%1\" (%2).").arg(login.server, why),
                 error.number());
  };
  try {
    return openServer(text + "require");
  } catch (const Error& error) {
    if (error.number() != kRefusedAfterContact) throw failed(error, error.message());
    // Without encryption anybody on the way reads the password.
    if (isDescribed || !isThisMachine(server))
      throw failed(error,
                   "máy chủ không mã hóa đường truyền, hoặc chứng chỉ của máy chủ không đúng; mật khẩu chưa "
                   "được gửi đi");
  }
  try {
    return openServer(text + "request");
  } catch (const Error& error) {
    throw failed(error, error.message());
  }
}

std::unique_ptr<Driver> openServer(const QString& connectionString) {
  return std::make_unique<ServerDriver>(connectionString);
}

}  // namespace sql
