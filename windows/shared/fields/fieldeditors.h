#pragma once
#include "grid/grid.h"
#include "rules/common/lookups/fieldkinds.h"

/// Columns for fields of the dictionary, to be edited with `FieldEditors`: long texts, schools and, where the
/// school picks them, addresses have a button. `showRecord`, `takeRecord` and so `ListWindow` know them;
/// rules/records/fieldedits.h checks and completes what they give.
QList<grid::Column> editableColumns(const QList<RecordField>& fields);

/// Says why `IsFieldVisible` refused a field.
void tellWhyFixed(const QString& table, const QString& field, bool inAdmissions);

/// Lets the user edit such columns of a grid by their kinds, and only those that the user has the right to.
/// It tidies names, dates and numbers, and hides a typed password at once. Lives as long as the grid.
///
///     new FieldEditors(*grid_, {.table = "udeHoSoSV", .owner = classCode});
class FieldEditors : public QObject {
  Q_OBJECT
 public:
  struct Records {
    QString table;  ///< whose rights on the fields hold, by the rows' keys; empty lets everybody edit
    QString owner;  ///< a code of the faculty whose majors are offered
    bool inAdmissions = false;
  };
  FieldEditors(grid::Grid& grid, Records records);
  /// After the grid got other columns.
  void offerLists(const QString& owner);

 private:
  bool mayEdit(int row, int column) const;
  const ui::ComboItems& items(const QString& kind);
  bool take(int row, int column, QString& text);
  void openPicker(int row, int column);

  grid::Grid& grid_;
  Records records_;
  QHash<QString, ui::ComboItems> items_;  ///< kept for the cells of one action
};
