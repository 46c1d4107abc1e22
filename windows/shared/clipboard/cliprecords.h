#pragma once
#include <QStringList>

#include "grid/column.h"

// Records of the program clipboard, with the fields that the school shows in its lists.

namespace clipboard {

enum class Records : bool { Students, Staff };

/// "udehososv" or "udehosogv": table, and name of the lists' layouts.
QString recordTable(Records kind);

/// Number, code, class, and a column for each listed field of the dictionary, with the field's kind as its
/// tag.
QList<grid::Column> recordColumns(Records kind);

struct ClipRecord {
  QString code, className;
  QStringList values;  ///< as stored, for the columns from the fourth on
};
/// In the order of the codes; codes without a record are left out.
QList<ClipRecord> loadClipRecords(Records kind, const QStringList& codes, const QList<grid::Column>& columns);

}  // namespace clipboard
