#pragma once
#include <QStringList>
#include <functional>
#include <memory>
#include <stdexcept>
#include <vector>

#include "sql/recordset.h"
#include "sql/value.h"

namespace sql {

/// The server name that means the embedded file; `Login::database` is then the file's path.
/// Several programs on one machine may use the file at once; it doesn't belong on a network drive.
inline constexpr char kEmbeddedServer[] = "embedded";

/// Where a database is, and who opens it.
struct Login {
  QString server;  ///< "machine", "machine\instance", "machine,port", or `kEmbeddedServer`
  QString database;
  QString user;
  QString password;

  bool isEmbedded() const { return server.compare(QLatin1String(kEmbeddedServer), Qt::CaseInsensitive) == 0; }
};

/// A statement or a connection that failed. `what()` is the message in UTF-8.
class Error : public std::runtime_error {
 public:
  enum class Kind : quint8 {
    Failed,          ///< the engine refused the statement
    Untranslatable,  ///< the embedded file does not know this T-SQL; the message shows the spot
    ConnectionLost,  ///< the server went away
    Conflict,        ///< somebody else changed or deleted the row meanwhile
    Duplicate,       ///< a key that exists already
    Deadlock,        ///< two programs waited for each other, and this one lost; it may do the same again
  };
  Error(Kind kind, const QString& message, int number = 0)
      : std::runtime_error(message.toStdString()), kind_(kind), number_(number) {}

  Kind kind() const { return kind_; }
  int number() const { return number_; }
  QString message() const { return QString::fromUtf8(what()); }

 private:
  Kind kind_;
  int number_;
};

/// One column of a table, as the schema has it.
struct ColumnInfo {
  QString name;
  QString type;    ///< "nvarchar", "int", "bit" ... in small letters
  int length = 0;  ///< characters of a text column, -1 for max
  bool nullable = true;
  bool identity = false;
  bool key = false;  ///< part of the primary key
};

class Driver;
struct Command;
struct Effect;
/// Opens an engine; tests put their own behind a connection with it.
using DriverFactory = std::function<std::unique_ptr<Driver>(const Login&)>;

/// A connection to one database, on a server or in the embedded file. All program SQL is T-SQL; values travel
/// as parameters, one for each "?", never inside the text:
///
///     Recordset classes = conn.query("select malop, tenlop from udelop where left(malop, 3) = ?", {unit});
///     conn.exec("update udelop set tenlop = ? where malop = ?", {name, code});
///
/// Every failure is thrown as `Error`. A connection that was lost between two actions comes back by itself
/// once; inside a transaction it does not, since the transaction's earlier statements are gone. When it is
/// lost in the commit itself, the transaction's new rows are looked for, at once or before the same table
/// gets another one, so that nothing is entered twice. A connection belongs to the thread that made it.
class Connection {
 public:
  /// Opens at once. An embedded file that doesn't exist is an error: `createFile` makes a new one.
  explicit Connection(const Login& login);
  Connection(const Login& login, DriverFactory open);
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  const Login& login() const { return login_; }
  bool isEmbedded() const { return login_.isEmbedded(); }

  /// Reads all rows into memory.
  Recordset query(const QString& sql, const Params& params = {});
  /// First column of the first row; Null when there is none.
  Value value(const QString& sql, const Params& params = {});
  /// Runs a statement and gives the number of rows it touched.
  qint64 exec(const QString& sql, const Params& params = {});
  /// Runs one INSERT, UPDATE or DELETE of any form for many rows of parameters, in their order and in one
  /// transaction. About 2,000 values travel in one round trip.
  qint64 execMany(const QString& sql, const QList<Params>& rows);
  /// Runs an INSERT and gives the new row's identity.
  qint64 insert(const QString& sql, const Params& params = {});

  bool inTransaction() const;
  /// Does a piece of work once the outermost transaction is stored; at once when none is open, and never when
  /// it is given up. For what can't be taken back: files, and other databases. What it does is an action of
  /// its own and keeps its failures to itself, since the stored one stands.
  void afterCommit(std::function<void()> work);

  // The schema, read once and again after a CREATE, ALTER or DROP on this connection.
  QStringList tables();
  bool tableExists(QAnyStringView table);
  QList<ColumnInfo> columns(QAnyStringView table);
  /// The bracketed name of a table or column that comes from data (a mark table, a field of the dictionary),
  /// as the schema spells it. Throws when it has none of that name, so nothing else can get into a statement.
  QString table(const QString& name);
  QString column(QAnyStringView table, const QString& name);

  /// Another number after each statement of this connection that may have written the table, so that whoever
  /// keeps a copy of its rows knows when to read again. Two connections never give the same number.
  qint64 lastWrite(const QString& table);

  /// Round trips for statements since the connection was opened, on the file as a server would get them;
  /// tests and bench hold actions to it.
  qint64 statementCount() const;

  /// On a server: whether reading waits for whoever saves, as in a new database of Microsoft's. Its owner can
  /// switch that off.
  bool readersWait();

  /// Embedded file only: an online copy to `path`, and a fresh in-memory database filled from such a copy.
  void copyTo(const QString& path);
  static std::unique_ptr<Connection> memoryCopyOf(const QString& path);
  /// Makes an empty embedded file; throws when there is one already.
  static void createFile(const QString& path);

 private:
  friend class Transaction;
  friend class Recordset;
  struct Private;
  std::vector<Effect> runEach(const std::vector<Command>& commands);
  void requireUnstored(const QString& sql);
  bool isDoubtedStored();
  bool wasStored();
  Login login_;
  std::unique_ptr<Private> d;
};

/// One user action as one transaction: rolled back unless `commit` is reached. One inside another joins it,
/// so a rule can be atomic by itself and inside a larger action.
class Transaction {
 public:
  explicit Transaction(Connection& connection);
  ~Transaction();
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;
  void commit();

  /// For memories that gates ask, since in a transaction what stands now decides who may write. It has a new
  /// number whenever everything is asked anew. Outside one, be it on this connection or another, the number
  /// is 0.
  static qint64 moment();

 private:
  Connection& connection_;
  bool outermost_;
  bool done_ = false;
};

/// "?, ?, ?" for a condition `in (...)`; 2,000 values at the most.
QString placeholders(qsizetype count);

/// A list of any length for conditions `in (...)`, in portions that one statement can carry:
///
///     for (const sql::InList& some : sql::inLists(students))
///       read(db().query("select ... where mahp = ? and mahs in " + some.sql, sql::Params{unit} +
///       some.values));
struct InList {
  QString sql;  ///< "(?, ?, ?)"
  Params values;
};
QList<InList> inLists(const Params& values);
QList<InList> inLists(const QStringList& values);

}  // namespace sql
