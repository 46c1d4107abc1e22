#pragma once
#include <span>

#include "sql/connection.h"

namespace sql {

/// Rows as an engine delivers them; the recordset takes them over as they are.
struct RowBuffer;

/// One of the two engines behind `Connection`. Drivers know statements and rows; retries, transactions inside
/// transactions, counting and the schema's memory are the connection's.
class Driver {
 public:
  virtual ~Driver() = default;
  virtual void run(const QString& sql, std::span<const Params> rows, RowBuffer* result, qint64* affected,
                   qint64* identity) = 0;
  virtual void begin() = 0;
  virtual void commit() = 0;
  virtual void rollback() = 0;
  virtual QStringList tables() = 0;
  virtual QList<ColumnInfo> columns(const QString& table) = 0;
};

std::unique_ptr<Driver> openEmbedded(const Login& login);
std::unique_ptr<Driver> openServer(const Login& login);

}  // namespace sql
