#pragma once
#include <QList>
#include <QStringList>

#include "grid/column.h"

class QMimeData;

namespace grid {

// Cells as spreadsheets put them on the clipboard: tabs between cells, a line end behind each row, quotes
// around cells that hold either.

QString sheetText(const QList<QStringList>& rows);
QList<QStringList> readSheetText(const QString& text);

/// For the clipboard. Spreadsheets divide such a text at commas, too, and take the zeros from codes: beside
/// it lies a table, which tells them what is a number.
QMimeData* sheetData(const QList<QStringList>& rows, const QList<Column>& columns);

}  // namespace grid
