#include <sqlite3.h>

#include <QCache>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QFile>
#include <filesystem>
#include <mutex>

#include "sql/driver.h"
#include "sql/embeddedcollation.h"
#include "sql/embeddeddates.h"
#include "sql/embeddedlocks.h"
#include "sql/rowbuffer.h"
#include "sql/tsql.h"
#include "sql/waiting.h"

// The embedded file. It keeps a write-ahead log, so that readers and one writer of several programs on the
// machine don't wait for each other, and a program that is killed leaves whole transactions behind or none.

namespace sql {
namespace {

constexpr int kStatementsKept = 500;

struct CloseDatabase {
  void operator()(sqlite3* database) const { sqlite3_close_v2(database); }
};
struct FinalizeStatement {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Database = std::unique_ptr<sqlite3, CloseDatabase>;
using Statement = std::unique_ptr<sqlite3_stmt, FinalizeStatement>;

/// What went wrong, in words for the person at the screen, followed by the engine's own. `undone` tells what
/// a full disk has cost.
Error failure(int code, const char* engineText, const char* undone = "dữ liệu chưa được lưu") {
  Error::Kind kind = Error::Kind::Failed;
  QString text;
  if (code == SQLITE_CONSTRAINT_PRIMARYKEY || code == SQLITE_CONSTRAINT_UNIQUE ||
      code == SQLITE_CONSTRAINT_ROWID) {
    kind = Error::Kind::Duplicate;
    text = "Dữ liệu bị trùng khóa";
  } else {
    switch (code & 0xff) {
      case SQLITE_CONSTRAINT:
        text = "Dữ liệu không đúng quy định của bảng";
        break;
      case SQLITE_BUSY:
      case SQLITE_LOCKED:
        text = "Chương trình khác đang ghi vào tệp dữ liệu, hãy thử lại sau ít phút";
        break;
      case SQLITE_FULL:
        text = QString("Ổ đĩa đã đầy, %1").arg(undone);
        break;
      case SQLITE_IOERR:
        text = "Không đọc hoặc không ghi được tệp dữ liệu, hãy kiểm tra ổ đĩa";
        break;
      case SQLITE_READONLY:
        text = "Tệp dữ liệu chỉ cho đọc, dữ liệu chưa được lưu";
        break;
      case SQLITE_CANTOPEN:
        text = "Không mở được tệp dữ liệu";
        break;
      case SQLITE_NOTADB:
        text = "Tệp này không phải là tệp dữ liệu hoặc đã bị hỏng";
        break;
      case SQLITE_CORRUPT:
        text = "Tệp dữ liệu đã bị hỏng, hãy phục hồi từ bản sao lưu";
        break;
      default:
        break;
    }
  }
  const QString engine = QString::fromUtf8(engineText);
  return {kind, text.isEmpty() ? engine : QString("%1 (%2).").arg(text, engine), code};
}

Error failure(sqlite3* database) {
  return failure(sqlite3_extended_errcode(database), sqlite3_errmsg(database));
}

void execute(sqlite3* database, const char* sql) {
  if (sqlite3_exec(database, sql, nullptr, nullptr, nullptr) != SQLITE_OK) throw failure(database);
}

/// Waits while another program writes. What an action does after a wait in vain, such as the save after its
/// audit row, isn't kept waiting as long again.
int waitForWriter(void* /*unused*/, int tries) {
  thread_local QElapsedTimer waiting;
  thread_local QDeadlineTimer waitedInVain;
  if (tries == 0) waiting.start();
  if (waiting.hasExpired(waitedInVain.hasExpired() ? busyMilliseconds : busyMilliseconds / 10)) {
    waitedInVain.setRemainingTime(busyMilliseconds / 2);
    return 0;
  }
  if (tellOfWaiting && waiting.hasExpired(kQuietMilliseconds)) tellOfWaiting();
  sqlite3_sleep(std::min(1 + tries, 50));
  return 1;
}

Database openFile(const QString& path, int flags) {
  static std::once_flag first;
  std::call_once(first, keepLocksByFile);
  sqlite3* opened = nullptr;
  const int code = sqlite3_open_v2(path.toUtf8(), &opened, flags | SQLITE_OPEN_NOMUTEX, nullptr);
  Database database(opened);
  if (code != SQLITE_OK) throw failure(code, opened ? sqlite3_errmsg(opened) : sqlite3_errstr(code));
  sqlite3_extended_result_codes(opened, 1);
  sqlite3_busy_handler(opened, waitForWriter, nullptr);
  return database;
}

int textOrderOf(sqlite3* database) {
  int order = 0;
  const auto read = [](void* order, int, char** values, char**) {
    *static_cast<int*>(order) = QByteArray(values[0]).toInt();
    return 0;
  };
  if (sqlite3_exec(database, "pragma user_version", read, &order, nullptr) != SQLITE_OK)
    throw failure(database);
  return order;
}

/// Before anything is looked up in a file that was written under another order of texts.
void renewIndexes(sqlite3* database) {
  if (textOrderOf(database) == kTextOrder) return;
  const QByteArray keepOrder = "pragma user_version = " + QByteArray::number(kTextOrder);
  execute(database, "begin immediate");
  if (textOrderOf(database) != kTextOrder) {  // no other program has just done it
    execute(database, "reindex vietnamese");
    execute(database, keepOrder);
  }
  execute(database, "commit");
}

void copyAll(sqlite3* from, sqlite3* to) {
  sqlite3_backup* backup = sqlite3_backup_init(to, "main", from, "main");
  if (!backup) throw failure(to);
  // Another program's short lock is waited for, as with any other statement.
  int code = SQLITE_OK;
  for (int waited = 0; (code = sqlite3_backup_step(backup, -1)) == SQLITE_BUSY || code == SQLITE_LOCKED;) {
    if (waited >= busyMilliseconds) break;
    waited += sqlite3_sleep(50);
  }
  sqlite3_backup_finish(backup);
  if (code != SQLITE_DONE) throw failure(code, sqlite3_errstr(code), "chưa tạo được bản sao lưu");
}

class EmbeddedDriver final : public Driver {
 public:
  explicit EmbeddedDriver(Database database) : database_(std::move(database)) {
    prepareEmbedded(database_.get());
    renewIndexes(database_.get());
  }

  Effect run(const Command& command, RowBuffer* result) override {
    const QString& sql = command.sql;
    if (std::exchange(schemaChanged_, false)) statements_.clear();
    try {
      if (Prepared* known = statements_.object(sql)) return runPrepared(*known, command, result);
      const Translation translation = translate(sql, database_.get());
      if (translation.backupParam >= 0) {
        copyTo(command.params.value(translation.backupParam).text());
        return {};
      }
      if (!translation.backupPath.isEmpty()) {
        copyTo(translation.backupPath);
        return {};
      }
      if (translation.statements.size() == 1 && !translation.changesSchema) {
        auto prepared = std::make_unique<Prepared>(prepare(translation.statements.front()));
        Prepared* kept = prepared.get();
        statements_.insert(sql, prepared.release());
        return runPrepared(*kept, command, result);
      }
      return runSteps(translation, command, result);
    } catch (const Error& error) {
      // Another program may have changed the schema that a translation was made for.
      if (error.number() == SQLITE_ERROR) forgetSchema();
      throw;
    }
  }

  // A transaction that begins with reading could lose its place to another writer; this one waits for it at
  // once.
  void begin() override { execute(database_.get(), "begin immediate"); }
  void commit() override { execute(database_.get(), "commit"); }
  void rollback() override { execute(database_.get(), "rollback"); }
  bool inTransaction() override { return !sqlite3_get_autocommit(database_.get()); }

  /// Whoever moves the file away or puts another in its place, perhaps a backup, leaves this program with the
  /// old one, where nobody would find what is saved now.
  bool isAlive() override {
    int moved = 0;
    sqlite3_file_control(database_.get(), "main", SQLITE_FCNTL_HAS_MOVED, &moved);
    return !moved;
  }

  QStringList tables() override {
    QStringList names;
    const Statement list = prepareText(
        "select name from sqlite_schema where type in ('table', 'view') and name not glob 'sqlite_*' "
        "and name not glob '~*' order by name");
    while (step(list.get())) names << text(list.get(), 0);
    return names;
  }

  QList<ColumnInfo> columns(const QString& table) override { return embeddedColumns(database_.get(), table); }

  int schemaVersion() const override { return schemaVersion_; }
  void forgetSchema() override {
    ++schemaVersion_;
    schemaChanged_ = true;
  }

  void copyTo(const QString& path) override {
    if (inTransaction())
      throw Error(Error::Kind::Failed, "Không sao lưu được khi một thao tác khác đang ghi dữ liệu.");
    // The earlier copy stays until the new one is whole, and half of one only takes the others' room.
    const QString unfinished = path + ".part";
    const auto remove = [&] {
      QFile::remove(unfinished);
      QFile::remove(unfinished + "-journal");
    };
    const auto tidied = qScopeGuard(remove);
    remove();
    copyAll(database_.get(), openFile(unfinished, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE).get());
    std::error_code failed;
    std::filesystem::rename(QFile::encodeName(unfinished).toStdString(),
                            QFile::encodeName(path).toStdString(), failed);
    if (failed)
      throw Error(
          Error::Kind::Failed,
          QString("Không ghi được bản sao \"%1\" (%2).").arg(path, QString::fromStdString(failed.message())));
  }

 private:
  struct Prepared {
    Statement handle;
    QList<int> params;
    std::shared_ptr<const ColumnNames> names;
    std::vector<bool> dates;  ///< which columns of the result hold dates
  };

  Statement prepareText(const QByteArray& sql) {
    sqlite3_stmt* handle = nullptr;
    const int code = sqlite3_prepare_v3(database_.get(), sql.data(), int(sql.size()) + 1,
                                        SQLITE_PREPARE_PERSISTENT, &handle, nullptr);
    if (code != SQLITE_OK) throw failure(database_.get());
    return Statement(handle);
  }

  Prepared prepare(const EmbeddedStatement& source) {
    Prepared prepared{prepareText(source.text), source.params};
    QStringList names;
    for (const ColumnInfo& column : source.columns) {
      names << column.name;
      prepared.dates.push_back(column.type.contains("date"));
    }
    if (source.returnsRows) prepared.names = std::make_shared<ColumnNames>(names);
    return prepared;
  }

  bool step(sqlite3_stmt* handle) {
    const int code = sqlite3_step(handle);
    if (code != SQLITE_ROW && code != SQLITE_DONE) throw failure(database_.get());
    return code == SQLITE_ROW;
  }

  static QString text(sqlite3_stmt* handle, int column) {
    return QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(handle, column)),
                             sqlite3_column_bytes(handle, column));
  }

  void bind(const Prepared& prepared, const Params& values) {
    sqlite3_stmt* handle = prepared.handle.get();
    for (int i = 0; i < prepared.params.size(); ++i) {
      if (prepared.params[i] >= values.size())
        throw Error(
            Error::Kind::Failed,
            QString("Lệnh cần %1 giá trị nhưng chỉ nhận %2.").arg(prepared.params[i] + 1).arg(values.size()));
      const Value& value = values[prepared.params[i]];
      int code = SQLITE_OK;
      switch (value.type()) {
        case Value::Type::Null:
          code = sqlite3_bind_null(handle, i + 1);
          break;
        case Value::Type::Integer:
          code = sqlite3_bind_int64(handle, i + 1, value.integer());
          break;
        case Value::Type::Real:
          code = sqlite3_bind_double(handle, i + 1, value.number());
          break;
        case Value::Type::Blob: {
          const QByteArray data = value.blob();
          code = sqlite3_bind_blob64(handle, i + 1, data.isNull() ? "" : data.data(), quint64(data.size()),
                                     SQLITE_TRANSIENT);
          break;
        }
        case Value::Type::Text:
        case Value::Type::DateTime: {
          const QByteArray data =
              value.type() == Value::Type::Text ? value.text().toUtf8() : toStoredDate(value.dateTime());
          code = sqlite3_bind_text64(handle, i + 1, data.data(), quint64(data.size()), SQLITE_TRANSIENT,
                                     SQLITE_UTF8);
          break;
        }
      }
      if (code != SQLITE_OK) throw failure(database_.get());
    }
  }

  void read(const Prepared& prepared, RowBuffer& result) {
    sqlite3_stmt* handle = prepared.handle.get();
    for (int i = 0; i < int(prepared.dates.size()); ++i) {
      switch (sqlite3_column_type(handle, i)) {
        case SQLITE_NULL:
          result.addNull();
          break;
        case SQLITE_INTEGER:
          result.addInteger(sqlite3_column_int64(handle, i));
          break;
        case SQLITE_FLOAT:
          result.addReal(sqlite3_column_double(handle, i));
          break;
        default: {
          const bool blob = sqlite3_column_type(handle, i) == SQLITE_BLOB;
          const char* data =
              static_cast<const char*>(blob ? sqlite3_column_blob(handle, i)
                                            : static_cast<const void*>(sqlite3_column_text(handle, i)));
          const std::string_view bytes(data ? data : "", size_t(sqlite3_column_bytes(handle, i)));
          if (const auto moment = prepared.dates[i] ? fromStored(bytes) : std::nullopt) {
            result.addDateTime(moment->date.toJulianDay() * kDayMilliseconds + moment->milliseconds);
          } else {
            result.addBytes(blob ? Value::Type::Blob : Value::Type::Text, bytes.data(), bytes.size());
          }
        }
      }
    }
  }

  Effect runPrepared(Prepared& prepared, const Command& command, RowBuffer* result) {
    sqlite3_stmt* handle = prepared.handle.get();
    const auto reset = qScopeGuard([&] {
      sqlite3_reset(handle);
      sqlite3_clear_bindings(handle);
    });
    bind(prepared, command.params);
    const qint64 changesBefore = sqlite3_total_changes64(database_.get());
    bool more = step(handle);
    if (sqlite3_stmt_status(handle, SQLITE_STMTSTATUS_REPREPARE, 1)) forgetSchema();
    if (result && !result->columns) result->columns = prepared.names;
    for (; more; more = step(handle))
      if (result) read(prepared, *result);
    Effect effect;
    if (sqlite3_total_changes64(database_.get()) != changesBefore)
      effect.affected = sqlite3_changes64(database_.get());
    if (command.givesIdentity) effect.identity = sqlite3_last_insert_rowid(database_.get());
    return effect;
  }

  /// The one value of a condition.
  bool isTrue(const Prepared& prepared, const Params& values) {
    bind(prepared, values);
    return step(prepared.handle.get()) && sqlite3_column_int(prepared.handle.get(), 0) != 0;
  }

  /// A text that became several statements happens whole or not at all, as on a server.
  Effect runSteps(const Translation& translation, const Command& command, RowBuffer* result) {
    const bool inner = inTransaction();
    execute(database_.get(), inner ? "savepoint steps" : "begin immediate");
    Effect whole;
    try {
      for (qsizetype i = 0; i < translation.statements.size(); ++i) {
        const EmbeddedStatement& source = translation.statements[i];
        if (source.action) {
          source.action(database_.get());
          continue;
        }
        Prepared prepared = prepare(source);
        if (source.passOver > 0) {
          if (!isTrue(prepared, command.params)) i += source.passOver;
          continue;
        }
        const Effect effect = runPrepared(prepared, command, source.returnsRows ? result : nullptr);
        whole.affected += effect.affected;
        whole.identity = effect.identity;
      }
      execute(database_.get(), inner ? "release steps" : "commit");
    } catch (const Error&) {
      if (inTransaction())
        sqlite3_exec(database_.get(), inner ? "rollback to steps; release steps" : "rollback", nullptr,
                     nullptr, nullptr);
      throw;
    }
    if (translation.changesSchema) forgetSchema();
    return whole;
  }

  Database database_;
  QCache<QString, Prepared> statements_{kStatementsKept};
  int schemaVersion_ = 0;
  bool schemaChanged_ = false;  ///< the kept statements are of no use to the next one
};

void keepLog(sqlite3* database) {
  // Where another program is busy this moment, or the disk is read-only, the file works with its present
  // journal.
  const int code = sqlite3_exec(database, "pragma journal_mode = wal", nullptr, nullptr, nullptr);
  if (code != SQLITE_OK && (code & 0xff) != SQLITE_BUSY && (code & 0xff) != SQLITE_READONLY)
    throw failure(database);
}

}  // namespace

std::unique_ptr<Driver> openEmbedded(const Login& login) {
  if (login.database == u":memory:")
    return std::make_unique<EmbeddedDriver>(
        openFile(login.database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE));
  if (!QFileInfo(login.database).isFile())
    throw Error(Error::Kind::Failed, QString("Không có tệp dữ liệu \"%1\".").arg(login.database));
  Database database = openFile(login.database, SQLITE_OPEN_READWRITE);
  keepLog(database.get());
  return std::make_unique<EmbeddedDriver>(std::move(database));
}

std::unique_ptr<Driver> openMemoryCopy(const QString& path) {
  if (!QFileInfo(path).isFile())
    throw Error(Error::Kind::Failed, QString("Không có tệp dữ liệu \"%1\".").arg(path));
  Database memory = openFile(":memory:", SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
  copyAll(openFile(path, SQLITE_OPEN_READWRITE).get(), memory.get());
  return std::make_unique<EmbeddedDriver>(std::move(memory));
}

void Connection::createFile(const QString& path) {
  if (QFileInfo::exists(path)) throw Error(Error::Kind::Failed, QString("Đã có tệp \"%1\".").arg(path));
  keepLog(openFile(path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE).get());
}

}  // namespace sql
