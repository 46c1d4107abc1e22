#pragma once
#include "grid/grid.h"
#include "sql/recordset.h"

// Rows of one table in a grid. The column table says everything: a column shows the field that its key names,
// or its tag when the key is another. The tag of a list column names what it is chosen from, behind the field
// if that has another name:
//
//     {"KT",        "Kết thúc",      90,  Cell::Check, Tag("ketthuc")},
//     {"loaiPhong", "Loại phòng",    140, Cell::List,  Tag("LP")},
//     {"GiaoVien",  "Giáo viên CN ", 150, Cell::List,  Tag("magv/staff")},
//
// A list is a group of the category dictionary, "staff", "rooms", "schedules" or "letters"; without one the
// window offers the items itself, and the field holds their numbers. What stands in a locked column is only
// shown; the record need not have its field.
//
// A tag can also be a kind of the field dictionary, as `fieldColumn` (fieldgrid.h) writes it: the column then
// shows and stores the field of its key by that kind.
//
// A row's id is the number of its record in the recordset, counted from 1, and 0 for a row that is not stored
// yet. Its key is "#" and the record's `ID`, unless the window gives it another.

/// Lets every column of the kind `Cell::List` offer its list.
void offerLists(grid::Grid& grid);

/// Gives the row its id and key.
void nameRow(grid::Grid& grid, int row, const sql::Row& record);

/// Fills the row with the record. Numbers of 0 stay blank.
void showRecord(grid::Grid& grid, int row, const sql::Row& record);

/// Gives the record what the user changed in the row, and nothing else, so that saving touches only that; a
/// row that is not stored yet becomes a new record with all its columns. The record's number, from 0.
int takeRecord(const grid::Grid& grid, int row, sql::Recordset& records);

/// Takes over what somebody else stored in the rows of a list since they were read: `stored` takes the place
/// of `records`, and what others added or deleted comes and goes. What the user changed stays, except where
/// both changed the same. `dress` adds to a row what is no field of its record, as it is edited. Names the
/// rows where changes of the user had to give way.
QString joinRecords(grid::Grid& grid, sql::Recordset& records, const sql::Recordset& stored,
                    const std::function<void(int row, const sql::Row& record)>& dress = {});
/// Stores edited records. Where somebody else has saved the same ones since they were read, `join` brings
/// these in by `joinRecords`, and they are stored again unless it names rows: then it refuses.
void storeJoined(const std::function<void()>& store, const std::function<QString()>& join);

/// Whether nothing was typed in the row.
bool isEmptyRow(const grid::Grid& grid, int row);
