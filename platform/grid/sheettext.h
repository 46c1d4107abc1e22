#pragma once
#include <QList>
#include <QStringList>

namespace grid {

/// Cells as spreadsheets put them on the clipboard: tabs between cells, line ends between rows, quotes around
/// cells that hold either.
QString sheetText(const QList<QStringList>& rows);
QList<QStringList> readSheetText(const QString& text);

}  // namespace grid
