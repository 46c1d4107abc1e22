#pragma once
#include <span>
#include <vector>

#include "sql/batch.h"
#include "sql/connection.h"

namespace sql {

/// Rows as an engine delivers them; the recordset takes them over as they are.
struct RowBuffer;

/// What one execution of a statement did.
struct Effect {
  qint64 affected = 0;
  qint64 identity = 0;  ///< of the row it inserted, where asked for
};

/// One of the two engines behind `Connection`. Drivers know statements and rows; retries, transactions inside
/// transactions, counting and the schema's memory are the connection's.
class Driver {
 public:
  virtual ~Driver() = default;
  /// The rows that the statement reads go to `result` when there is one.
  virtual Effect run(const Command& command, RowBuffer* result) = 0;
  /// Runs one of `tripsOf`, inside a transaction.
  virtual std::vector<Effect> runTrip(std::span<const Command> trip) {
    std::vector<Effect> effects;
    for (const Command& command : trip) effects.push_back(run(command, nullptr));
    return effects;
  }
  virtual void begin() = 0;
  virtual void commit() = 0;
  virtual void rollback() = 0;
  /// False when the engine has ended the transaction by itself, as after a deadlock or on a full disk.
  virtual bool inTransaction() = 0;
  /// Asks whether the engine still answers.
  virtual bool isAlive() { return true; }

  virtual QStringList tables() = 0;
  /// Empty when there is no such table or view.
  virtual QList<ColumnInfo> columns(const QString& table) = 0;
  /// Another number after each change of the schema that the driver saw.
  virtual int schemaVersion() const = 0;
  /// A change of the schema was rolled back, so what was read of it is wrong.
  virtual void forgetSchema() = 0;

  virtual void copyTo(const QString& path) = 0;
};

/// A table's or column's name in brackets, as a statement takes it.
QString bracketed(const QString& name);

std::unique_ptr<Driver> openEmbedded(const Login& login);
/// A private copy in memory of an embedded file.
std::unique_ptr<Driver> openMemoryCopy(const QString& path);

std::unique_ptr<Driver> openServer(const Login& login);
std::unique_ptr<Driver> openServer(const QString& connectionString);

}  // namespace sql
