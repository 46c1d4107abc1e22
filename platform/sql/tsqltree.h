#pragma once
#include <QString>
#include <memory>
#include <variant>
#include <vector>

#include "sql/tsqltypes.h"

// A T-SQL text as a tree. `at` is always the place in the text, for messages.

namespace sql::tsql {

struct Expr;
struct Query;
using ExprPtr = std::unique_ptr<Expr>;
using QueryPtr = std::unique_ptr<Query>;

struct OrderTerm {
  /// COLLATE Vietnamese_CI_AS, which is the file's own order, and Latin1_General_BIN, that of sort keys.
  enum class Collation : quint8 { None, Vietnamese, Binary };
  ExprPtr value;
  bool descending = false;
  Collation collation = Collation::None;
};

/// A value or a condition.
struct Expr {
  enum class Form : quint8 {
    Number,  ///< `name` as it was written
    String,  ///< `name` without its quotes
    Null,
    Param,     ///< `index`
    Variable,  ///< `name` with its "@"
    Column,    ///< `qualifier`.`name`
    Call,      ///< `qualifier`.`name`(args)
    Convert,   ///< args[0] to `type`, in the style args[1]
    Case,      ///< args: condition, value, condition, value ..., and the value of ELSE
    Negative,
    Arithmetic,  ///< args[0] `name` args[1]
    Compare,     ///< args[0] `name` args[1]
    And,
    Or,
    Not,
    IsNull,
    Between,
    Like,  ///< args: text, pattern, escape character
    In,    ///< args[0] in the other args or in `query`
    Exists,
    Subquery,
  };

  Form form;
  int at = 0;
  QString name;
  QString qualifier;
  int index = 0;
  bool distinct = false;
  std::vector<ExprPtr> args;
  QueryPtr query;
  Type type;
  // OVER (...)
  bool windowed = false;
  std::vector<ExprPtr> partition;
  std::vector<OrderTerm> order;
};

/// A table, a query in brackets, or the join of two sources.
struct Source {
  enum class Join : quint8 { None, Inner, Left, Right, Full, Cross };
  int at = 0;
  QString table;
  QString alias;
  QueryPtr query;
  Join join = Join::None;
  std::unique_ptr<Source> left, right;
  ExprPtr on;
};

struct SelectItem {
  int at = 0;
  bool star = false;
  QString qualifier;  ///< of a star
  ExprPtr value;
  QString alias;
};

/// TOP: how many rows, or how many per cent of them.
struct Top {
  ExprPtr count;
  bool percent = false;
};

struct Select {
  int at = 0;
  bool distinct = false;
  Top top;
  std::vector<SelectItem> items;
  QString into;
  std::vector<std::unique_ptr<Source>> from;
  ExprPtr where;
  std::vector<ExprPtr> groupBy;
  ExprPtr having;
};

/// A query with a name of its own, before the one that reads it: WITH name AS (…).
struct NamedQuery {
  QString name;
  QStringList columns;
  QueryPtr query;
};

/// One or more SELECTs joined by UNION and the like.
struct Query {
  std::vector<NamedQuery> with;
  std::vector<Select> parts;
  std::vector<QString> joints;  ///< "UNION", "UNION ALL", "EXCEPT", "INTERSECT" before parts[1] ...
  std::vector<OrderTerm> order;
  ExprPtr offset, fetch;
  bool oneText = false;  ///< FOR XML PATH(''), TYPE: all rows one after the other
};

struct Insert {
  int at = 0;
  QString table;
  QStringList columns;
  std::vector<std::vector<ExprPtr>> rows;  ///< a null pointer stands for DEFAULT
  QueryPtr query;
};

struct SetTerm {
  int at = 0;
  QString column;
  ExprPtr value;
};

struct Update {
  int at = 0;
  QString table;
  Top top;
  std::vector<SetTerm> set;
  std::vector<std::unique_ptr<Source>> from;
  ExprPtr where;
};

struct Delete {
  int at = 0;
  QString table;
  Top top;
  std::vector<std::unique_ptr<Source>> from;
  ExprPtr where;
};

struct KeyColumn {
  QString name;
  bool descending = false;
};

/// PRIMARY KEY, UNIQUE or an index.
struct Key {
  int at = 0;
  QString name;
  bool primary = false;
  bool unique = false;
  std::vector<KeyColumn> columns;
};

struct ColumnDefinition {
  int at = 0;
  QString name;
  Type type;
  bool notNull = false;
  std::optional<qint64> identity;  ///< the first number
  ExprPtr initial;                 ///< DEFAULT
  QString initialName;             ///< of the constraint that DEFAULT makes
  std::optional<Key> key;          ///< over this column alone
};

struct CreateTable {
  int at = 0;
  QString table;
  std::vector<ColumnDefinition> columns;
  std::vector<Key> keys;
};

struct AlterTable {
  struct NewDefault {
    QString name, column;
    ExprPtr value;
  };
  int at = 0;
  QString table;
  std::vector<ColumnDefinition> add;
  std::vector<Key> addKeys;
  std::vector<NewDefault> addDefaults;
  std::vector<ColumnDefinition> change;
  QStringList dropColumns;
  QStringList dropConstraints;
};

struct Rename {
  int at = 0;
  QString table, column, newName;  ///< the table itself when `column` is empty
};

struct CreateIndex {
  QString table;
  Key key;
};

struct DropIndex {
  QString table, name;
  bool ifExists = false;
};

struct CreateView {
  int at = 0;
  QString name;
  QStringList columns;
  QueryPtr query;
  bool replace = false;  ///< ALTER VIEW
};

struct Drop {
  enum class What : quint8 { Table, View, Routine };
  int at = 0;
  What what;
  QStringList names;
  bool ifExists = false;
};

/// CREATE or ALTER of a function or procedure.
struct DefineRoutine {
  int at = 0;
  QString name;
  QString text;  ///< from the word FUNCTION or PROCEDURE on
  bool replace = false;
};

struct Execute {
  int at = 0;
  QString procedure;
  std::vector<ExprPtr> args;
};

struct IdentityInsert {
  QString table;
  bool on = false;
};

struct Backup {
  QString path;
  int param = -1;
};

struct Truncate {
  QString table;
};

struct Shrink {};

/// SET NOCOUNT ON and others that change nothing here.
struct Nothing {};

struct If;

using Statement = std::variant<QueryPtr, Insert, Update, Delete, CreateTable, AlterTable, Rename, CreateIndex,
                               DropIndex, CreateView, Drop, DefineRoutine, Execute, IdentityInsert, Backup,
                               Truncate, Shrink, Nothing, std::unique_ptr<If>>;

struct If {
  ExprPtr condition;
  std::vector<Statement> then, otherwise;
};

/// A function that gives one value, or a procedure.
struct Routine {
  struct Param {
    QString name;  ///< with its "@"
    Type type;
  };
  QString name;
  std::vector<Param> params;
  Type returns;
  ExprPtr value;                ///< of a function
  std::vector<Statement> body;  ///< of a procedure
};

}  // namespace sql::tsql
