#include "sql/tsql.h"

// Stands in for the translation of T-SQL until that is merged: statements go through as they are.

namespace sql {

Translation translate(const QString& tsql, const SchemaReader&) {
  static const QRegularExpression ddl(R"(^\s*(create|alter|drop)\b)",
                                      QRegularExpression::CaseInsensitiveOption);
  static const QRegularExpression cast(R"(cast\((\S+) as [^)(]+(\(max\))?\))");
  QString text = tsql;
  text.replace("int identity(1,1)", "integer").remove("dbo.").replace(cast, "\\1");
  EmbeddedStatement statement{text.toUtf8()};
  bool quoted = false;
  for (const char c : statement.text) {
    if (c == '\'') quoted = !quoted;
    if (c == '?' && !quoted) statement.params << int(statement.params.size());
  }
  return {{statement}, tsql.contains(ddl)};
}

void prepareEmbedded(sqlite3*) {}

}  // namespace sql
