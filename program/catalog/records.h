#pragma once
#include <QMap>
#include <QSet>

#include "grid/grid.h"
#include "program/common/choices.h"
#include "sql/recordset.h"

// Lists whose columns are the fields of one table: classes, study groups, planned lessons. The column table
// says everything: a column's tag names its field and, behind "/", the list that it is chosen from:
//
//     {"KT",       "Kết thúc",      90,  Cell::Check, Tag("ketthuc")},
//     {"GiaoVien", "Giáo viên CN ", 150, Cell::List,  Tag("magv/staff")},
//
// A list is a group of the category dictionary ("VT"), "staff", "rooms", "schedules" or "letters".

namespace catalog {

/// A row of a table with the fields that a window shows.
struct Record {
  QString code;  ///< of the class or the group
  qint64 id = 0;
  bool isNew = false;
  QMap<QString, sql::Value> fields;  ///< by name in small letters
  QMap<QString, sql::Value> before;  ///< of changed fields, as they were read

  sql::Value operator[](const char* field) const { return fields.value(QString(field).toLower()); }
  void set(const char* field, const sql::Value& value) { fields[QString(field).toLower()] = value; }
};

Record recordOf(const sql::Row& row, const sql::Recordset& rows);
/// Writes the fields that differ. Throws when somebody else changed one of them since it was read.
void writeFields(sql::Recordset& stored, int row, const Record& record);

void showRecord(grid::Grid& grid, int row, const Record& record);
/// The fields of the columns that aren't locked; with the record that the row was loaded from only those that
/// the user changed.
Record recordAt(const grid::Grid& grid, int row, const Record& loaded = {});
/// Lets every list column offer its list.
void offerLists(grid::Grid& grid);

/// Staff by given name. Columns: code, unit.
ui::ComboItems staffItems();
/// The patterns of school days that a class can follow, by their codes such as "10,2,4".
const ui::ComboItems& schedulePatterns();

}  // namespace catalog
