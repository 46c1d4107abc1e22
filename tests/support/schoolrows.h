#pragma once
#include <QMap>
#include <QSet>

#include "rules/common/database.h"

/// All that a school holds, but for who did what and when. Taken before an action, it tells what that
/// changed.
class SchoolRows {
 public:
  SchoolRows() {
    for (const QString& table : db().tables())
      if (!kRecords.contains(table.toLower()) && !table.startsWith("v_", Qt::CaseInsensitive))
        rows_[table] = rowsOf(db(), table);
  }

  /// The rows lost and found since, such as "-udeLop 1010124A21|..." and "+udeLop 1010124A21|...".
  QStringList changes() const {
    QStringList changes;
    const SchoolRows now;
    for (const auto& [table, is] : now.rows_.asKeyValueRange()) {
      const QSet<QString> was = rows_[table];
      for (const auto& [sign, rows] : {std::pair('-', was - is), std::pair('+', is - was)})
        for (const QString& row : rows) changes += sign + table + ' ' + row;
    }
    // What a row was stands above what it is.
    std::ranges::sort(changes, {}, [](const QString& change) { return change.mid(1) + change[0]; });
    return changes;
  }

  /// In which tables: "+udeDiemdanh udeLop" where one has got rows, and those of another were changed.
  static QString tablesOf(const QStringList& changes) {
    QMap<QString, QSet<QChar>> signs;
    for (const QString& change : changes) signs[change.section(' ', 0, 0).mid(1)] += change[0];
    QStringList tables;
    for (const auto& [table, found] : signs.asKeyValueRange())
      tables += (found.size() == 1 ? QString(*found.begin()) : QString()) + table;
    return tables.join(' ');
  }

  /// A row's number says nothing, nor who edited it last.
  static QSet<QString> rowsOf(sql::Connection& school, const QString& table) {
    static const QStringList kStamps{"id", "nguoitao", "ngaytao", "nguoisua", "ngaysua"};
    QStringList columns;
    for (const sql::ColumnInfo& column : school.columns(table))
      if (!kStamps.contains(column.name.toLower())) columns += '[' + column.name + ']';
    QSet<QString> rows;
    if (columns.isEmpty()) return rows;
    for (const sql::Row row : school.query("select " + columns.join(", ") + " from " + school.table(table))) {
      QStringList values;
      for (int column = 0; column < int(columns.size()); ++column) values += row.text(column).trimmed();
      rows += values.join('|');
    }
    return rows;
  }

 private:
  /// Audit, habits, a student's history and the codes that people gave up.
  inline static const QStringList kRecords{"udegiamsat", "udeconfig", "udeqtht", "udemacu"};

  QMap<QString, QSet<QString>> rows_;
};
