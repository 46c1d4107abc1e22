#include "sql/connection.h"

#include <QScopedValueRollback>

#include "sql/answers.h"
#include "sql/driver.h"
#include "sql/rowbuffer.h"
#include "sql/waiting.h"

namespace sql {
namespace {

/// A server may have gone away while the user was thinking. After such a pause the connection is tried before
/// a statement that must not run twice.
constexpr qint64 kPauseMilliseconds = 5'000;

std::unique_ptr<Driver> openByLogin(const Login& login) {
  return login.isEmbedded() ? openEmbedded(login) : openServer(login);
}

Error lostError() {
  return {Error::Kind::ConnectionLost,
          "Mất kết nối với máy chủ dữ liệu. Thao tác chưa được lưu, hãy làm lại."};
}

/// The table that an INSERT writes, in small letters.
QString tableOfInsert(const QString& sql) {
  static const QRegularExpression target(R"(^\s*insert\s+into\s+\[?(\w+))",
                                         QRegularExpression::CaseInsensitiveOption);
  return target.match(sql).captured(1).toLower();
}

bool onlyReads(QStringView sql) {
  const QStringView text = sql.trimmed();
  return text.startsWith(u"select", Qt::CaseInsensitive) && !text.contains(u"into", Qt::CaseInsensitive);
}

qint64 nextWrite() {
  static std::atomic<qint64> last = 0;
  return ++last;
}

}  // namespace

struct Connection::Private {
  DriverFactory open;
  std::unique_ptr<Driver> driver;  ///< none after the connection was lost
  std::shared_ptr<Connection*> self;
  QElapsedTimer lastAnswer;
  qint64 statements = 0;

  int transactions = 0;  ///< open `Transaction` objects
  bool broken = false;   ///< an inner one was given up, or the engine ended it: nothing more may be written

  QHash<QString, qint64> writes;  ///< of the tables that somebody keeps a copy of

  std::vector<std::function<void()>> waiting;  ///< for the outermost transaction's end

  /// The identity of the last new row in each table that the open transaction wrote.
  QHash<QString, qint64> newRows;
  /// Those of a transaction of which nobody knows whether it was stored: the line broke in its commit.
  QHash<QString, qint64> doubted;

  int schemaVersion = -1;
  int schemaAtBegin = 0;  ///< the driver's version when the outermost transaction began
  QStringList tables;
  QHash<QString, QList<ColumnInfo>> columns;  ///< by the name in small letters

  QElapsedTimer away;  ///< since a server couldn't be reached, which took its time

  /// One action may need the server many times, as closing all windows does: its user waits only once.
  void connect(const Login& login) {
    driver.reset();
    if (away.isValid() && !away.hasExpired(kPauseMilliseconds)) throw lostError();
    away.invalidate();
    QElapsedTimer asked;
    asked.start();
    try {
      driver = open(login);
    } catch (const Error& error) {
      if (error.kind() == Error::Kind::ConnectionLost && asked.hasExpired(kQuietMilliseconds)) away.start();
      throw;
    }
    schemaVersion = -1;
    lastAnswer.start();
  }

  /// Makes sure of a living engine before a new action.
  void prepare(const Login& login) {
    if (transactions == 0) {
      // A file can be asked at any time, for nothing.
      const bool isDue = login.isEmbedded() || lastAnswer.hasExpired(kPauseMilliseconds);
      if (driver && isDue && !driver->isAlive()) driver.reset();
      if (!driver && isUnasked) throw lostError();
      if (!driver) connect(login);
    } else if (!driver) {
      throw lostError();
    } else if (broken) {
      throw Error(Error::Kind::Failed, "Thao tác đã bị hủy vì một bước trước đó không thành công.");
    }
  }

  /// Whether a statement that failed may be given once more: one that only reads, outside a transaction,
  /// unless it has had all of its time.
  bool mayRepeat(const Error& error, const QString& sql, const QElapsedTimer& asked) const {
    if (transactions > 0 || isUnasked || !onlyReads(sql)) return false;
    return error.kind() == Error::Kind::Deadlock ||
           (error.kind() == Error::Kind::ConnectionLost &&
            (answerSeconds == 0 || !asked.hasExpired(answerSeconds * 1000)));
  }

  /// Does a piece of work on a living engine, if need be a second time.
  template <typename Work>
  auto ask(const Login& login, const QString& sql, const Work& work) {
    if (tellOfStatement) tellOfStatement();
    prepare(login);
    QElapsedTimer asked;
    asked.start();
    try {
      try {
        auto answer = work(*driver);
        lastAnswer.start();
        return answer;
      } catch (const Error& error) {
        if (!mayRepeat(error, sql, asked)) throw;
        if (error.kind() == Error::Kind::ConnectionLost) connect(login);
      }
      return work(*driver);
    } catch (const Error& error) {
      if (error.kind() == Error::Kind::ConnectionLost) driver.reset();
      if (transactions > 0 && !driver) throw lostError();
      if (transactions > 0 && !driver->inTransaction()) broken = true;
      throw;
    }
  }

  void noteWrites(const auto& concerns) {
    for (auto write = writes.begin(); write != writes.end(); ++write)
      if (concerns(write.key())) *write = nextWrite();
  }

  void noteStatement(const QString& sql) {
    if (onlyReads(sql)) return;
    Answers::ofThread().forgetWritten(sql);
    noteWrites([&](const QString& table) { return sql.contains(table, Qt::CaseInsensitive); });
  }

  void noteNewRow(const QString& sql, const Effect& effect) {
    if (effect.identity > 0) newRows[tableOfInsert(sql)] = effect.identity;
  }

  Effect run(const Login& login, const Command& command, RowBuffer* result) {
    ++statements;
    noteStatement(command.sql);
    const Effect effect = ask(login, command.sql, [&](Driver& engine) {
      if (result) *result = {};
      return engine.run(command, result);
    });
    noteNewRow(command.sql, effect);
    return effect;
  }

  std::vector<Effect> runTrip(const Login& login, std::span<const Command> trip) {
    ++statements;
    for (size_t i = 0; i < trip.size(); ++i)
      if (i == 0 || trip[i].sql != trip[i - 1].sql) noteStatement(trip[i].sql);
    std::vector<Effect> effects =
        ask(login, trip.front().sql, [&](Driver& engine) { return engine.runTrip(trip); });
    for (size_t i = 0; i < trip.size(); ++i)
      if (i + 1 == trip.size() || trip[i].sql != trip[i + 1].sql) noteNewRow(trip[i].sql, effects[i]);
    return effects;
  }

  /// The table's name as the schema spells it, or nothing.
  std::optional<QString> spelled(QAnyStringView table) const {
    for (const QString& name : tables)
      if (QAnyStringView::compare(name, table, Qt::CaseInsensitive) == 0) return name;
    return {};
  }

  void refreshSchema(const Login& login) {
    prepare(login);
    if (schemaVersion == driver->schemaVersion()) return;
    columns.clear();
    tables = ask(login, "select", [](Driver& engine) { return engine.tables(); });
    schemaVersion = driver->schemaVersion();
  }
};

Connection::Connection(const Login& login) : Connection(login, openByLogin) {}
Connection::Connection(const Login& login, DriverFactory open) : login_(login), d(new Private) {
  d->open = std::move(open);
  d->connect(login_);
  d->self = std::make_shared<Connection*>(this);
  Answers::ofThread().forgetAll();  // of another one that stood at the same place
}
Connection::~Connection() = default;

Recordset Connection::query(const QString& sql, const Params& params) {
  Answers& answers = Answers::ofThread();
  if (auto known = answers.find(*this, sql, params)) return *std::move(known);
  RowBuffer rows;
  d->run(login_, {sql, params}, &rows);
  const Recordset read(std::move(rows), sql, d->self);
  if (onlyReads(sql)) answers.keep(*this, sql, params, read);
  return read;
}

Value Connection::value(const QString& sql, const Params& params) {
  const Recordset rows = query(sql, params);
  return rows.isEmpty() ? Value() : rows.first()[0];
}

qint64 Connection::exec(const QString& sql, const Params& params) {
  return d->run(login_, {sql, params}, nullptr).affected;
}

qint64 Connection::insert(const QString& sql, const Params& params) {
  requireUnstored(sql);
  return d->run(login_, {sql, params, true}, nullptr).identity;
}

qint64 Connection::execMany(const QString& sql, const QList<Params>& rows) {
  if (rows.size() == 1) return exec(sql, rows.first());  // which needs no transaction around it
  std::vector<Command> commands;
  commands.reserve(size_t(rows.size()));
  for (const Params& row : rows) commands.push_back({sql, row});
  qint64 affected = 0;
  for (const Effect& effect : runEach(commands)) affected += effect.affected;
  return affected;
}

std::vector<Effect> Connection::runEach(const std::vector<Command>& commands) {
  if (commands.empty()) return {};
  Transaction transaction(*this);
  for (const Command& command : commands)
    if (command.givesIdentity) requireUnstored(command.sql);
  std::vector<Effect> effects;
  for (const std::span<const Command> trip : tripsOf(commands))
    std::ranges::copy(d->runTrip(login_, trip), std::back_inserter(effects));
  transaction.commit();
  return effects;
}

/// What the line broke off is often saved again, and may stand already.
void Connection::requireUnstored(const QString& sql) {
  if (d->doubted.isEmpty() || !d->doubted.contains(tableOfInsert(sql)) || !isDoubtedStored()) return;
  throw Error(Error::Kind::Failed,
              "Lần lưu trước, lúc mất kết nối, đã được ghi vào cơ sở dữ liệu. Hãy đọc lại rồi mới nhập tiếp, "
              "để không bị trùng.");
}

bool Connection::isDoubtedStored() {
  QStringList conditions;
  Params rows;
  for (const auto [table, identity] : std::as_const(d->doubted).asKeyValueRange())
    for (const ColumnInfo& column : columns(table))
      if (column.identity) {
        // The server may not know yet that the old line is gone: this waits for its transaction to end.
        conditions += QString("exists (select 1 from %1 with (readcommittedlock) where %2 = ?)")
                          .arg(this->table(table), bracketed(column.name));
        rows += identity;
      }
  const bool isStored =
      value("select case when " + conditions.join(" or ") + " then 1 else 0 end", rows).flag();
  d->doubted.clear();  // not before the answer is there
  return isStored;
}

/// Whether the transaction was stored whose commit nobody answered. Throws where that can't be known yet.
bool Connection::wasStored() {
  const QScopedValueRollback outside(d->transactions, 0);
  d->doubted = d->newRows;
  try {
    if (!d->newRows.isEmpty()) return isDoubtedStored();
  } catch (const Error& error) {
    qWarning("looking for new rows: %s", error.what());
  }
  throw Error(
      Error::Kind::ConnectionLost,
      "Mất kết nối với máy chủ đúng lúc lưu, nên chưa rõ dữ liệu đã được lưu hay chưa. Hãy xem lại dữ "
      "liệu trước khi làm lại.");
}

bool Connection::inTransaction() const { return d->transactions > 0; }

qint64 Connection::lastWrite(const QString& table) {
  const auto known = d->writes.constFind(table);
  return known != d->writes.cend() ? *known : *d->writes.insert(table, nextWrite());
}

qint64 Connection::statementCount() const { return d->statements; }

QStringList Connection::tables() {
  d->refreshSchema(login_);
  return d->tables;
}

bool Connection::tableExists(QAnyStringView table) {
  d->refreshSchema(login_);
  return d->spelled(table).has_value();
}

QList<ColumnInfo> Connection::columns(QAnyStringView table) {
  d->refreshSchema(login_);
  const QString key = table.toString().toLower();
  auto known = d->columns.find(key);
  if (known != d->columns.end()) return *known;
  const QString name = d->spelled(table).value_or(table.toString());
  const auto read = [&](Driver& engine) { return engine.columns(name); };
  return *d->columns.insert(key, d->ask(login_, "select", read));
}

QString bracketed(const QString& name) { return u'[' + QString(name).replace("]", "]]") + u']'; }

QString Connection::table(const QString& name) {
  d->refreshSchema(login_);
  const auto known = d->spelled(name);
  if (!known) throw Error(Error::Kind::Failed, QString("Cơ sở dữ liệu không có bảng \"%1\".").arg(name));
  return bracketed(*known);
}

QString Connection::column(QAnyStringView table, const QString& name) {
  for (const ColumnInfo& info : columns(table))
    if (info.name.compare(name, Qt::CaseInsensitive) == 0) return bracketed(info.name);
  throw Error(Error::Kind::Failed, QString("Bảng \"%1\" không có cột \"%2\".").arg(table.toString(), name));
}

bool Connection::readersWait() {
  if (isEmbedded()) return false;
  const Value free =
      value("select is_read_committed_snapshot_on from sys.databases where database_id = db_id()");
  return !free.isNull() && !free.flag();
}

void Connection::copyTo(const QString& path) {
  d->prepare(login_);
  d->driver->copyTo(path);
}

std::unique_ptr<Connection> Connection::memoryCopyOf(const QString& path) {
  return std::make_unique<Connection>(Login{QLatin1String(kEmbeddedServer), ":memory:"},
                                      [path](const Login&) { return openMemoryCopy(path); });
}

void Connection::afterCommit(std::function<void()> work) {
  if (!inTransaction()) return work();
  d->waiting.push_back(std::move(work));
}

Transaction::Transaction(Connection& connection)
    : connection_(connection), outermost_(connection.d->transactions == 0) {
  Connection::Private& d = *connection_.d;
  d.prepare(connection_.login_);
  if (outermost_) {
    Answers::ofThread().forgetAll();
    d.broken = false;
    d.newRows.clear();
    try {
      d.driver->begin();
    } catch (const Error& error) {
      if (error.kind() != Error::Kind::ConnectionLost) throw;
      d.connect(connection_.login_);
      d.driver->begin();
    }
    d.schemaAtBegin = d.driver->schemaVersion();
  }
  ++d.transactions;
  if (outermost_) ++Answers::ofThread().transactions_;
}

Transaction::~Transaction() {
  Connection::Private& d = *connection_.d;
  --d.transactions;
  if (outermost_) --Answers::ofThread().transactions_;
  if (done_) return;
  if (!outermost_) {
    d.broken = true;
    return;
  }
  d.waiting.clear();
  Answers::ofThread().forgetAll();
  d.noteWrites([](const QString&) { return true; });  // copies may hold what is taken back now
  if (d.driver && d.driver->schemaVersion() != d.schemaAtBegin) d.driver->forgetSchema();
  try {
    if (d.driver && d.driver->inTransaction()) d.driver->rollback();
  } catch (const Error&) {
    // Without the connection the engine rolls back by itself; the next action opens a new one.
    d.driver.reset();
  }
}

qint64 Transaction::moment() {
  const Answers& answers = Answers::ofThread();
  return answers.transactions_ > 0 ? answers.moment_ : 0;
}

void Transaction::commit() {
  Connection::Private& d = *connection_.d;
  d.prepare(connection_.login_);
  if (outermost_) {
    try {
      if (connection_.isEmbedded() && !d.driver->isAlive()) throw lostError();
      d.driver->commit();
    } catch (const Error& error) {
      if (error.kind() != Error::Kind::ConnectionLost) throw;
      d.driver.reset();
      if (connection_.isEmbedded()) throw;
      if (!connection_.wasStored()) throw lostError();
    }
  }
  done_ = true;
  if (!outermost_) return;
  const QScopedValueRollback outside(d.transactions, 0);
  for (const std::function<void()>& work : std::exchange(d.waiting, {})) work();
}

QString placeholders(qsizetype count) {
  if (count < 1 || count > 2000)
    throw Error(Error::Kind::Failed,
                QString("Một lệnh chỉ nhận từ 1 đến 2000 giá trị, không phải %1.").arg(count));
  return QString("?, ").repeated(count).chopped(2);
}

QList<InList> inLists(const Params& values) {
  constexpr qsizetype kAtOnce = 1000;  // leaves room for a second list and the statement's other values
  QList<InList> lists;
  for (qsizetype first = 0; first < values.size(); first += kAtOnce) {
    Params some = values.mid(first, kAtOnce);
    lists.append({'(' + placeholders(some.size()) + ')', std::move(some)});
  }
  return lists;
}

QList<InList> inLists(const QStringList& values) { return inLists(Params(values.begin(), values.end())); }

}  // namespace sql
