#pragma once
#include <QList>
#include <QStringList>

namespace office {

/// Cells of a workbook's first sheet (.xlsx), row by row from the top: numbers with a point, with the
/// zeros before them that a format of zeros shows, and as "75%" where they are shown so; dates as dd/MM/yyyy,
/// ticks as "1" and "0". Empty rows stay; rows are as long as their last cell asks. Throws std::runtime_error
/// with a readable message for a file that is no workbook.
QList<QStringList> readFirstSheet(const QString& path);

}  // namespace office
