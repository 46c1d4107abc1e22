#pragma once
#include <QList>
#include <QStringList>

namespace office {

struct SheetContent {
  /// From the top: numbers with a point, with the zeros before them that a format of zeros shows, and as
  /// "75%" where they are shown so; dates as dd/MM/yyyy, ticks as "1" and "0". Empty rows stay; each row ends
  /// with its last text.
  QList<QStringList> rows;
  QString name;
  int sheets = 0;    ///< that the workbook shows
  int filtered = 0;  ///< rows that a filter hides, which aren't among these
  int turned = 0;    ///< dates in which the workbook had taken the day for the month
};
/// What the user of a workbook (.xlsx) saw when he saved it: the sheet that was open or, if that one is
/// empty, hidden or a chart, the first one with cells. Throws std::runtime_error with a readable message for
/// a file that is no workbook.
SheetContent readOpenSheet(const QString& path);

}  // namespace office
