#pragma once
#include <QDeadlineTimer>
#include <QHash>
#include <functional>

#include "program/common/database.h"

/// The rows of a small table of the main database, kept in memory and found by their code; letter case and blanks
/// around it don't count. Lists look up names for every row, so this asks the database once.
///
/// The rows are read again after any statement of this program that may have written the table, and when they are five
/// minutes old, which is how late a change made at another workstation may show. Nobody has to announce a change.
template <class Item>
class CachedTable {
 public:
  /// `select` reads the rows; `keyColumn` is the code's; `make` turns a row into an item.
  CachedTable(const char* table, const char* select, const char* keyColumn, Item (*make)(const sql::Row&))
      : table_(table), select_(select), keyColumn_(keyColumn), make_(make) {}

  /// A copy: it stays as it is when the table is read again. An empty item for an unknown code.
  Item operator[](const QString& code) { return rows().value(keyOf(code)); }
  bool contains(const QString& code) { return rows().contains(keyOf(code)); }

  /// Everything, in no order.
  const QHash<QString, Item>& rows() {
    const qint64 write = db().lastWrite(table_);
    if (write != write_ || age_.hasExpired()) {
      const sql::Recordset read = db().query(select_);
      const int key = read.column(keyColumn_);
      QHash<QString, Item> rows;
      rows.reserve(read.rowCount());
      for (const sql::Row row : read) rows.insert(keyOf(row.text(key)), make_(row));
      rows_ = std::move(rows);
      write_ = write;
      age_.setRemainingTime(std::chrono::minutes(5));
    }
    return rows_;
  }

 private:
  static QString keyOf(const QString& code) { return code.trimmed().toLower(); }

  const QString table_, select_;
  const char* keyColumn_;
  Item (*make_)(const sql::Row&);
  QHash<QString, Item> rows_;
  qint64 write_ = 0;
  QDeadlineTimer age_;
};
