#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/replacing.h"
#include "windows/base/childwindow.h"
#include "windows/base/gridhelpers.h"

/// A window that edits the rows of one table in a grid and saves them as a whole. A class made from it names
/// its columns (grid/column.h) with the fields that they show (windows/base/tablerows.h), and its tools, and
/// says which rows it reads and how they are stored.
class ListWindow : public ChildWindow {
  Q_OBJECT
 public:
  grid::Grid& grid() { return *grid_; }

 protected:
  ListWindow(const QString& caption, int rights, const QString& layoutName,
             std::span<const grid::Column> columns);

  virtual sql::Recordset read() = 0;
  /// Checks and stores the edited records; throws when it stored nothing.
  virtual void store(sql::Recordset& records, const Lines& lines) = 0;
  /// What the user has said to the `WouldReplace` that it threw. After a "no" nothing is stored.
  const Replacing& decided() const { return decided_; }
  /// Adds to a filled row what is no field of its record.
  virtual void dress(int /*row*/, const sql::Row& /*record*/) {}
  /// The column without which no row can be stored, where there is one.
  virtual const char* neededColumn() const { return nullptr; }
  /// A line that saving passes over: one without the needed text, or a new one in which nothing was typed.
  virtual bool isLeftOut(int row) const;
  /// Names the lines that were passed over although something was typed in them.
  virtual void tellUnstored(const QString& lines);
  /// Called after rows were read or changed, for sums and the like.
  virtual void summarise() {}

  void load();
  void refresh();  ///< asks about unsaved rows first
  void saveList() { save(); }
  void appendRow();
  void insertRow();
  void importCells();  ///< from a spreadsheet, by the clipboard
  /// The name of the class to which all rows belong, so that an import brings nobody else.
  virtual QString listedClass() const { return {}; }
  void moveUp() { moveRow(Move::Up); }
  void moveDown() { moveRow(Move::Down); }
  /// `ID` of the record that a row shows; 0 for a new row.
  qint64 storedId(int row) const;
  void removeRow(int row);  ///< from the grid only
  bool save() override;
  /// The rows now stand as they are to be kept. Those that are only sorted keep their places.
  void keepOrder();
  /// The records as they were last read or stored; a row's id counts them from 1.
  const sql::Recordset& records() const { return records_; }
  /// Brings what others have stored since into the grid, around the user's own changes. Names the rows where
  /// these had to give way.
  QString joinStored();
  /// Takes in what was stored since the list was read.
  void follow();

  grid::Grid* grid_;

 private:
  void storeRows();
  QStringList unstored() const;
  void insertRow(int row);
  int firstField() const;
  void moveRow(Move direction);
  sql::Recordset records_;
  Replacing decided_;
  bool arranged_ = false;  ///< by the list's own tools since it was stored
};
