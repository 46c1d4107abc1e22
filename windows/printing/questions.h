#pragma once
#include <QStringList>

// What windows of several subsystems ask before they print or export.

/// Narrows a list to the places that the user names: "5-10" is the fifth to the tenth, "12" the first twelve.
/// False when the user cancelled.
bool askForRows(QStringList& students);

/// Where a sheet goes as a workbook; empty when the user cancelled.
QString askForWorkbook();
