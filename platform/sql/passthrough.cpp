#include "sql/tsql.h"

// Stands in for the translation of T-SQL until that is merged: statements go through as they are.

namespace sql {

Translation translate(const QString& tsql, const SchemaReader&) {
  static const QRegularExpression ddl(uR"(^\s*(create|alter|drop)\b)"_qs,
                                      QRegularExpression::CaseInsensitiveOption);
  EmbeddedStatement statement{tsql.toUtf8()};
  bool quoted = false;
  for (const char c : statement.text) {
    if (c == '\'') quoted = !quoted;
    if (c == '?' && !quoted) statement.params << int(statement.params.size());
  }
  return {{statement}, tsql.contains(ddl)};
}

void prepareEmbedded(sqlite3*) {}

}  // namespace sql
