#pragma once
#include "sql/connection.h"

namespace sql::tsql {

/// A view of the server's own catalogue (sysobjects, syscolumns, INFORMATION_SCHEMA), read from SQLite's.
struct CatalogView {
  QString name;
  QString sql;
  QList<ColumnInfo> columns;
};

/// Null when there is none of that name.
const CatalogView* catalogView(const QString& name);

}  // namespace sql::tsql
