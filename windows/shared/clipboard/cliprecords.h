#pragma once
#include <QStringList>

#include "grid/column.h"

// The columns of the program clipboard: the fields that the school shows in its lists.

namespace clipboard {

enum class Records : bool { Students, Staff };

/// "udehososv" or "udehosogv": table, and name of the lists' layouts.
QString recordTable(Records kind);

/// Number, code, class, and a column for each listed field of the dictionary, with the field's kind as its
/// tag.
QList<grid::Column> recordColumns(Records kind);

}  // namespace clipboard
