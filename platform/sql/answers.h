#pragma once
#include <optional>

#include "sql/connection.h"

namespace sql {

/// The memory of an `Action`, as the connections of its thread use it.
class Answers {
 public:
  static Answers& ofThread();

  std::optional<Recordset> find(const Connection& connection, const QString& sql, const Params& params) const;
  void keep(const Connection& connection, const QString& sql, const Params& params, const Recordset& rows);
  /// Forgets the answers from tables that this statement may write.
  void forgetWritten(const QString& sql);
  void forgetAll();

 private:
  friend class Action;
  friend class Transaction;
  struct Answer {
    const Connection* connection;
    Params params;
    Recordset rows;
  };
  int actions_ = 0, transactions_ = 0;
  qint64 moment_ = 0;
  qsizetype rows_ = 0;
  QHash<QString, QList<Answer>> known_;  ///< by the statement
};

}  // namespace sql
