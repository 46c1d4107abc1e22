#pragma once
#include <QHash>

#include "sql/embeddedschema.h"
#include "sql/tsqllexer.h"
#include "sql/tsqltree.h"
#include "sql/tsqlwritten.h"

namespace sql::tsql {

/// Writes values, conditions and queries for SQLite. It knows the type of everything it writes, since the
/// server converts by type: "+" joins texts and adds numbers, a text is compared with a number as a number.
/// Parameters become "?1", "?2" ... with the caller's numbers.
class Writer {
 public:
  Writer(const SourceText& source, const Schema& schema) : source_(source), schema_(schema) {}

  struct Result {
    QString sql;
    QList<ColumnInfo> columns;
    bool oneRow = false;  ///< at the most, whatever the tables hold
  };
  Result query(const Query& query);
  /// A query inside another one or behind a view.
  Result inner(const Query& query);
  /// The columns of a view or of a query that is read as a table must each have a name of their own.
  void requireNames(const QList<ColumnInfo>& columns, int at) const;
  Written value(const Expr& expr);
  QString condition(const Expr& expr);

  /// Parameters that SQLite has to be given: up to the highest that was written.
  int paramCount() const { return paramCount_; }
  /// What "@name" stands for in the body of a routine.
  void setVariable(const QString& name, Written value) {
    variables_.insert(name.toLower(), std::move(value));
  }

  /// A table that names can belong to.
  struct Table {
    QString name;     ///< as statements call it
    QString stored;   ///< its own name; empty for a query in brackets
    QString written;  ///< in the SQLite text, with quotes
    QList<ColumnInfo> columns;
  };
  /// The tables of one SELECT, UPDATE or DELETE, for as long as the object lives.
  class Scope {
   public:
    explicit Scope(Writer& writer) : writer_(writer), outer_(writer.scope_) { writer.scope_ = this; }
    ~Scope() { writer_.scope_ = outer_; }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    std::vector<Table> tables;

   private:
    friend class Writer;
    friend class Calls;
    Writer& writer_;
    Scope* outer_;
    // What a grouped query may use outside of its aggregates.
    QStringList groups_;
    std::vector<const Expr*> strays_;
    bool aggregated_ = false;
  };

  /// The FROM part without the word; its tables go to the present scope.
  QString from(const std::vector<std::unique_ptr<Source>>& sources);
  /// The columns of a table or view; throws when there is none of that name.
  QList<ColumnInfo> columnsOf(const QString& table, int at);
  QString limit(const Top& top);

 private:
  friend class Calls;

  static Written written(const Table& table, const ColumnInfo& column);
  Written plain(const Expr& expr);
  Written column(const Expr& expr);
  Written arithmetic(const Expr& expr);
  Written joinedTexts(Written left, Written right);
  Written caseOf(const Expr& expr);
  Written scalar(const Query& query);
  Result subquery(const Query& query);
  /// The value of something that is compared, sorted, grouped or computed with.
  Written operand(const Expr& expr);
  void requireComparable(Type type, int at) const;
  QString compare(const QString& sign, Written left, Written right);
  QString like(const Expr& expr);
  QString in(const Expr& expr);
  QString chain(const Expr& expr, const QString& word);

  QString source(const Source& source);
  Result body(const Query& query);
  Result united(const Query& query);
  Result oneText(const Query& query, Result rows) const;
  Result select(const Select& select, const std::vector<OrderTerm>& order);
  /// `only` holds the values that may be ordered by, where not all may.
  QString order(const std::vector<OrderTerm>& terms, const QList<ColumnInfo>& result,
                const QStringList* only = nullptr);

  const SourceText& source_;
  const Schema& schema_;
  Scope* scope_ = nullptr;

  int paramCount_ = 0;
  bool summing_ = false;  ///< inside an aggregate or GROUP BY, where no query and no aggregate may stand
  QHash<QString, QList<ColumnInfo>> named_;  ///< queries of WITH that can be read here
  QHash<QString, Written> variables_;
  QString aliasPrefix_;  ///< keeps the tables of a function's body apart from those around its call
};

}  // namespace sql::tsql
