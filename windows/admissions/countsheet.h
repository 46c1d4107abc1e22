#pragma once
#include "grid/grid.h"
#include "rules/admissions/counts.h"

namespace admissions {

/// One statistic as a grid shows it: a row for each group, the largest first, and the total under them.
struct CountSheet {
  struct Column {
    /// A share is of the row's members; a growth is of the two columns before it.
    enum class Shows : quint8 { Count, Share, Growth };
    grid::Column look;
    Measure measure;
    Shows shows = Shows::Count;
  };

  QList<grid::Column> names;  ///< number, code and name
  QList<Column> columns;
  QList<CountRow> rows;  ///< as `dealOut` gives them
  QString restName = "Chưa xác định *";
  bool keepsRest = false;  ///< the row of those without a group, also when it is empty
  bool keepsEmpty = true;  ///< the other rows without anybody

  QList<grid::Column> gridColumns() const;
  /// Into a grid with those columns.
  void show(grid::Grid& grid) const;
  /// What a row of that grid stands for; the total for everybody.
  CountRow rowAt(const grid::Grid& grid, int row) const;
  /// Who is counted in a cell, whoever may see him. Beside the counts: the row's members of the later period.
  QList<Counted> behind(const grid::Grid& grid, int row, int column) const;

 private:
  CountRow total() const;
  void showRow(grid::Grid& grid, int row, const CountRow& counted, bool isTotal) const;
};

/// Two periods and the growth between them.
CountSheet comparison(const QString& name, const QString& earlier, const QString& later);
/// A column for each source of information.
CountSheet bySources();
/// The steps from registering to a place in a class.
CountSheet funnel(const QString& code, const QString& name);

}  // namespace admissions
