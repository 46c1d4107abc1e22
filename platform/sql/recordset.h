#pragma once
#include <QAnyStringView>
#include <QSharedDataPointer>
#include <QStringList>
#include <memory>

#include "sql/value.h"

namespace sql {

class Connection;
class Recordset;
struct RowBuffer;

/// One row of a recordset, to read from. Column names are found in any letter case; an unknown name throws.
/// In a loop over many rows ask `Recordset::column` once and use the number.
class Row {
 public:
  Value operator[](int column) const;
  Value operator[](QAnyStringView column) const;

  bool has(QAnyStringView column) const;
  bool isNull(auto column) const { return (*this)[column].isNull(); }
  QString text(int column) const;
  QString text(QAnyStringView column) const;
  int integer(int column) const;
  int integer(QAnyStringView column) const;
  double number(int column) const;
  double number(QAnyStringView column) const;
  bool flag(auto column) const { return number(column) != 0; }
  QDateTime dateTime(auto column) const { return (*this)[column].dateTime(); }
  QDate date(auto column) const { return dateTime(column).date(); }

  int index() const { return index_; }

 private:
  friend class Recordset;
  Row(const Recordset* set, int index) : set_(set), index_(index) {}
  const Recordset* set_;
  int index_;
};

/// The rows of a query, read whole into memory. Copies share their rows until one is changed.
///
///     for (const sql::Row row : conn.query("select * from udelop")) use(row.text("malop"));
///
/// Rows of one table can be edited in place. A change waits in the recordset until `update` writes it; only
/// the changed columns are written, and only if nobody else changed or deleted the row meanwhile
/// (`Error::Conflict`).
///
///     Recordset room = conn.query("select * from udePhongHoc where ID = ?", {id});
///     room.set(room.isEmpty() ? room.addRow() : 0, "maPhong", code);
///     room.update();
class Recordset {
 public:
  Recordset();
  Recordset(const Recordset&);
  Recordset(Recordset&&) noexcept;
  Recordset& operator=(const Recordset&);
  Recordset& operator=(Recordset&&) noexcept;
  ~Recordset();

  int rowCount() const;
  bool isEmpty() const { return rowCount() == 0; }
  int columnCount() const;
  QStringList columnNames() const;
  /// Number of a column from 0, -1 when there is none; of two columns with one name, the first.
  int column(QAnyStringView name) const;

  Row row(int index) const { return Row(this, index); }
  Row first() const { return row(0); }

  /// First row from `from` on whose column equals the value as the database compares texts (letter case and
  /// trailing blanks don't count); -1 when there is none.
  int find(QAnyStringView column, const Value& value, int from = 0) const;

  int addRow();
  bool isAdded(int row) const;  ///< not in the table yet
  void set(int row, QAnyStringView column, const Value& value);
  /// Gives the value that is there once more. It counts as changed, so that nobody's newer one is missed.
  void setAgain(int row, QAnyStringView column);
  /// Writes all waiting changes in one transaction; new rows get their identity.
  void update();
  /// Deletes the row in the table and here.
  void remove(int row);

  class Iterator {
   public:
    Iterator(const Recordset* set, int index) : set_(set), index_(index) {}
    Row operator*() const { return set_->row(index_); }
    Iterator& operator++() {
      ++index_;
      return *this;
    }
    bool operator!=(const Iterator& other) const { return index_ != other.index_; }

   private:
    const Recordset* set_;
    int index_;
  };
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, rowCount()}; }

 private:
  friend class Row;
  friend class Connection;
  struct Data;
  Recordset(RowBuffer&& rows, const QString& sql, std::weak_ptr<Connection*> connection);
  int needColumn(QAnyStringView name) const;
  QSharedDataPointer<Data> d;
};

}  // namespace sql
