#pragma once
#include <QAnyStringView>
#include <QStringList>
#include <deque>
#include <memory>
#include <vector>

#include "sql/value.h"

namespace sql {

/// The column names of a result, found in any letter case. Results of one statement share them.
class ColumnNames {
 public:
  explicit ColumnNames(QStringList names);
  const QStringList& list() const { return names_; }
  /// -1 when there is none; of two columns with one name, the first.
  int find(QAnyStringView name) const;

 private:
  QStringList names_;
  std::vector<qint16> slots_;  ///< open hash table of column numbers, -1 where free
};

/// Rows as an engine delivers them: fixed cells side by side and the bytes of all texts in one piece behind
/// them. A `QString` is made only for a cell that somebody reads.
struct RowBuffer {
  struct Cell {
    union {
      qint64 integer = 0;  ///< of a date and time the milliseconds since Julian day 0
      double real;
      qint64 offset;  ///< of a text or blob its place in `bytes`
    };
    quint32 size = 0;
    Value::Type type = Value::Type::Null;
  };

  std::shared_ptr<const ColumnNames> columns;
  std::deque<Cell> cells;  ///< grows without being copied, which a large result would feel
  std::string bytes;

  int columnCount() const { return columns ? int(columns->list().size()) : 0; }
  int rowCount() const { return cells.empty() ? 0 : int(cells.size() / columns->list().size()); }

  // Appending cell by cell, row after row.
  void addNull() { cells.emplace_back(); }
  void addInteger(qint64 value) { cells.push_back({{.integer = value}, 0, Value::Type::Integer}); }
  void addReal(double value) { cells.push_back({{.real = value}, 0, Value::Type::Real}); }
  void addDateTime(qint64 milliseconds) {
    cells.push_back({{.integer = milliseconds}, 0, Value::Type::DateTime});
  }
  void addBytes(Value::Type type, const char* data, size_t size) {
    cells.push_back({{.offset = qint64(bytes.size())}, quint32(size), type});
    bytes.append(data, size);
  }

  const Cell& cell(int row, int column) const { return cells[size_t(row) * columnCount() + column]; }
  Value value(const Cell& cell) const;
  void set(int row, int column, const Value& value);
};

inline constexpr qint64 kDayMilliseconds = 86'400'000;

}  // namespace sql
