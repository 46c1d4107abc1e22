#pragma once
#include <QList>
#include <QStringList>

namespace grid {

// Cells as spreadsheets put them on the clipboard: tabs between cells, a line end behind each row, quotes
// around cells that hold either.

void addSheetCell(QString& text, const QString& cell);
QList<QStringList> readSheetText(const QString& text);

}  // namespace grid
