#pragma once
#include "sql/tsqltypes.h"

// Values as SQLite reads them, and how one type becomes another. What a type's values look like in the file:
// whole numbers as integers, float and real always as reals, dates as the texts of tsql.h, texts compared by
// the collation.

namespace sql::tsql {

struct Written {
  QString sql;
  Type type;
  QString column;         ///< its name, when it is one
  bool collated = false;  ///< brings the file's collation with it
  bool simple = false;    ///< a column, parameter or constant: costs nothing when it is written twice
  std::optional<QString> constant;  ///< the text or number itself
  QString startOf;                  ///< the column (in SQL) whose first letters these are
};

/// A text or name with its quotes.
QString quoted(const QString& text);
QString quotedName(const QString& name);
/// A call: function(arg, arg ...)
QString called(const char* function, const QStringList& args);

Written textConstant(const QString& text);

/// The value as it takes part in a comparison, a join of texts or a sum of that type; a column that fits
/// stays bare, so that its index can be used.
Written asText(Written value);
Written asNumber(Written value);
Written asDate(Written value);
Written meeting(Written value, Type other);

/// A computed whole number, which is an error when it has outgrown its type.
Written inRange(Written value);

/// The value in the type that a CASE, COALESCE or UNION gives.
Written as(Written value, Type type);

/// The value as CAST and CONVERT make it; nothing when the file can't do it.
std::optional<Written> converted(Written value, Type type, int style = 0);

/// The value as the column takes it; one that doesn't fit is an error that names the column when it happens.
QString assigned(Written value, const ColumnInfo& column);

/// The text with the file's collation named behind it, unless it brings that along.
QString collated(const Written& value);

}  // namespace sql::tsql
