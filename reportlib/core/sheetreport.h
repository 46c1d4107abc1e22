#pragma once
#include "grid/grid.h"
#include "reportlib/core/reporttemplate.h"
#include "reportlib/core/schoolreport.h"

/// A grid that is laid out like a sheet of paper: a table whose headings are rows like the others, perhaps
/// with a title block above it and a foot below.
struct SheetShape {
  QStringList titles;  ///< above everything, for a sheet without a title block
  int firstHeading = 1, lastHeading = 0;
  int lastRow = 0;   ///< of the table
  int groupRow = 0;  ///< a heading row whose merged cells stay on one page, if they can
  bool repeatsHeadings = true;
  int repeatedColumns = 0;   ///< the first ones, again on the pages of further columns
  int firstPageColumns = 0;  ///< as far as title block and foot reach: they have to fit on one page
  int firstNumbers = 1;      ///< from this column on a workbook takes numbers as such
  QList<int> leftOut;        ///< columns, beside the hidden ones
};

/// Prints such a sheet cell by cell, with its own lines, letters, heights and merged cells. A table that is
/// too wide goes on, without title block and foot, on further pages. Of the template count paper, margins,
/// size, colours, page numbers and the time of printing.
class rptSheet : public SchoolReport {
 public:
  rptSheet(const grid::Grid& grid, const SheetShape& shape, const ReportTemplate& layout);

  /// The rows before which the first columns get a new page.
  QList<int> pageBreaks() const;

 protected:
  bool fetch() override;

 private:
  struct Leaf {
    QList<int> columns, rows;
  };
  int widthOf(int column) const;
  int heightOf(int row) const;
  QPoint groupOf(int column) const;
  int widestGroup(const QList<int>& columns) const;
  QList<QList<int>> splitColumns(const QList<int>& columns) const;
  void addLeaves(const QList<int>& columns, bool first);
  report::Control cellAt(QPoint anchor, QPoint first, QPoint last) const;

  const grid::Grid& grid_;
  const SheetShape shape_;
  const ReportTemplate layout_;
  double scale_ = 1;
  QHash<QPoint, QPoint> anchors_;  ///< of the covered cells; x is the column
  QList<Leaf> leaves_;
  QList<int> breaks_;
  qsizetype next_ = 0;
};

/// The columns of such a sheet that are printed, in their order.
QList<int> sheetColumns(const grid::Grid& grid, const SheetShape& shape);
