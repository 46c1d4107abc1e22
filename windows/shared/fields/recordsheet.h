#pragma once
#include "grid/grid.h"
#include "rules/common/lookups/fieldkinds.h"
#include "sql/recordset.h"

/// "Sơ yếu lý lịch": one record in a grid, a row for each field with the editor of its kind. Code, name and
/// birth date are changed in the lists, passwords by their own commands.
class RecordSheet : public QObject {
  Q_OBJECT
 public:
  /// Lives as long as the grid. In the admissions it has only their fields, and the birth date is open too.
  explicit RecordSheet(grid::Grid& grid, bool inAdmissions = false);
  static std::span<const grid::Column> columns();

  /// Without a record only the captions.
  void show(const QString& table, const sql::Recordset& record);
  /// Reads the record anew, and takes over what somebody else has stored in it. What else was typed stays.
  void readAgain(sql::Recordset& record, const QString& code);
  /// What the user changed, by field. Refuses a number that is none.
  QHash<QString, sql::Value> changedValues() const;

 private:
  const RecordField& fieldAt(int row) const { return fields_[grid_.rowId(row)]; }
  void showValue(int row, const sql::Row& record);
  void fitEditor(int row);
  ui::ComboItems itemsAt(int row);

  grid::Grid& grid_;
  const bool inAdmissions_;
  QList<RecordField> fields_;
  QString table_, code_;
};
