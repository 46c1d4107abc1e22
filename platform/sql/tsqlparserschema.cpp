#include "sql/tsqlparser.h"

using namespace Qt::StringLiterals;

// Statements one after the other, and those that change tables, views and indexes.

namespace sql::tsql {

std::vector<Statement> Parser::statements() {
  std::vector<Statement> found;
  while (acceptSymbol(";")) {
  }
  while (now().kind != Token::Kind::End) {
    found.push_back(statement());
    while (acceptSymbol(";")) {
    }
  }
  return found;
}

Statement Parser::statement() {
  const int at = now().at;
  if (isWord("select") || isWord("with")) return query();
  if (isWord("insert")) return insert();
  if (isWord("update")) return update();
  if (isWord("delete")) return deleteRows();
  if (isWord("if")) return ifExists();
  if (accept("create")) return create();
  if (accept("alter")) return alter();
  if (accept("drop")) return drop();
  if (accept("set")) return setOption();
  if (accept("execute") || accept("exec")) return execute();
  if (accept("backup")) return backup();
  if (acceptAll({"truncate", "table"})) return Truncate{objectName()};
  if (accept("dbcc")) {
    if (name().compare(u"shrinkdatabase", Qt::CaseInsensitive) != 0)
      source_.fail(at, u"Tệp dữ liệu không có lệnh này"_s);
    skipBrackets();
    if (accept("with")) name();
    return Shrink{};
  }
  unexpected();
}

/// One statement, or several between BEGIN and END.
std::vector<Statement> Parser::block() {
  std::vector<Statement> found;
  if (!accept("begin")) {
    found.push_back(statement());
    acceptSymbol(";");
    return found;
  }
  while (!accept("end")) {
    found.push_back(statement());
    while (acceptSymbol(";")) {
    }
  }
  return found;
}

Statement Parser::ifExists() {
  auto made = std::make_unique<If>();
  expect("if");
  made->condition = condition();
  made->then = block();
  if (accept("else")) made->otherwise = block();
  return made;
}

Statement Parser::create() {
  const int at = now().at;
  if (accept("table")) return createTable(at);
  if (accept("view")) return createView(at, false);
  if (isWord("function") || isWord("procedure") || isWord("proc")) return defineRoutine(at, false);
  const bool unique = accept("unique");
  if (!accept("clustered")) accept("nonclustered");
  expect("index");
  return createIndex(unique);
}

Statement Parser::createTable(int at) {
  CreateTable made;
  made.at = at;
  made.table = objectName();
  expectSymbol("(");
  do {
    if (isSymbol(")")) break;  // a comma after the last column is allowed
    const int here = now().at;
    if (accept("constraint"))
      made.keys.push_back(key(here, name()));
    else if (isWord("primary") || isWord("unique"))
      made.keys.push_back(key(here, {}));
    else
      made.columns.push_back(columnDefinition());
  } while (acceptSymbol(","));
  expectSymbol(")");
  skipStorageOptions();
  return made;
}

ColumnDefinition Parser::columnDefinition() {
  ColumnDefinition column;
  column.at = now().at;
  column.name = name();
  column.type = type(1);
  for (;;) {
    const int at = now().at;
    const QString constraint = accept("constraint") ? name() : QString();
    if (accept("identity")) {
      column.identity = 1;
      column.notNull = true;
      if (acceptSymbol("(")) {
        column.identity = integer();
        expectSymbol(",");
        if (integer() != 1) source_.fail(at, u"Tệp dữ liệu chỉ đánh số từng một"_s);
        expectSymbol(")");
      }
    } else if (acceptAll({"not", "null"})) {
      column.notNull = true;
    } else if (accept("null") || acceptAll({"not", "for", "replication"})) {
      continue;
    } else if (accept("collate")) {
      name();
    } else if (accept("default")) {
      column.initial = sum();
      column.initialName = constraint;
    } else if (isWord("primary") || isWord("unique")) {
      column.key = key(at, constraint);
      column.key->columns = {{column.name}};
    } else if (constraint.isEmpty()) {
      return column;
    } else {
      unexpected();
    }
  }
}

/// From PRIMARY KEY or UNIQUE on; a column's own has no columns in brackets.
Key Parser::key(int at, QString name) {
  Key made;
  made.at = at;
  made.name = std::move(name);
  made.unique = true;
  made.primary = acceptAll({"primary", "key"});
  if (!made.primary) expect("unique");
  if (!accept("clustered")) accept("nonclustered");
  if (isSymbol("(")) made.columns = keyColumns();
  skipStorageOptions();
  return made;
}

std::vector<KeyColumn> Parser::keyColumns() {
  std::vector<KeyColumn> columns;
  expectSymbol("(");
  do {
    KeyColumn column{name()};
    column.descending = accept("desc");
    if (!column.descending) accept("asc");
    columns.push_back(column);
  } while (acceptSymbol(","));
  expectSymbol(")");
  return columns;
}

/// Where and how a server keeps the pages: WITH (…), ON [PRIMARY], TEXTIMAGE_ON [PRIMARY].
void Parser::skipStorageOptions() {
  for (;;) {
    if (isWord("with") && ahead().isSymbol(QLatin1String("("))) {
      ++next_;
      skipBrackets();
    } else if (accept("on") || accept("textimage_on")) {
      name();
    } else {
      return;
    }
  }
}

Statement Parser::createIndex(bool unique) {
  CreateIndex made;
  made.key.at = now().at;
  made.key.unique = unique;
  made.key.name = name();
  expect("on");
  made.table = objectName();
  made.key.columns = keyColumns();
  if (accept("include")) skipBrackets();
  skipStorageOptions();
  return made;
}

Statement Parser::createView(int at, bool replace) {
  CreateView made;
  made.at = at;
  made.replace = replace;
  made.name = objectName();
  if (isSymbol("(")) made.columns = names();
  expect("as");
  made.query = query();
  return made;
}

/// A routine is always alone in its batch, so its text goes to the end.
Statement Parser::defineRoutine(int at, bool replace) {
  const int start = now().at;
  const Routine read = routine();
  return DefineRoutine{at, read.name, source_.text().mid(start), replace};
}

Routine Parser::routine() {
  Routine made;
  const bool function = accept("function");
  if (!function && !accept("proc")) expect("procedure");
  made.name = objectName();
  const bool bracketed = acceptSymbol("(");
  while (now().kind == Token::Kind::Variable) {
    const QString param = tokens_[next_++].text;
    accept("as");
    made.params.push_back({param, type(1)});
    if (!acceptSymbol(",")) break;
  }
  if (bracketed) expectSymbol(")");
  if (function) {
    expect("returns");
    made.returns = type(1);
  }
  accept("as");
  if (function) {
    expect("begin");
    expect("return");
    made.value = sum();
    acceptSymbol(";");
    expect("end");
  } else {
    made.body = block();
  }
  acceptSymbol(";");
  if (now().kind != Token::Kind::End) unexpected();
  return made;
}

Statement Parser::alter() {
  const int at = now().at;
  if (accept("table")) return alterTable(at);
  if (accept("view")) return createView(at, true);
  if (isWord("function") || isWord("procedure") || isWord("proc")) return defineRoutine(at, true);
  unexpected();
}

Statement Parser::alterTable(int at) {
  AlterTable made;
  made.at = at;
  made.table = objectName();
  if (accept("with")) {
    if (!accept("nocheck")) expect("check");
  }
  if (acceptAll({"alter", "column"})) {
    made.change.push_back(columnDefinition());
    return made;
  }
  if (accept("drop")) {
    bool constraint = true;
    do {
      if (accept("column"))
        constraint = false;
      else if (accept("constraint"))
        constraint = true;
      (constraint ? made.dropConstraints : made.dropColumns) << name();
    } while (acceptSymbol(","));
    skipStorageOptions();
    return made;
  }
  expect("add");
  do {
    const int here = now().at;
    const QString constraint = accept("constraint") ? name() : QString();
    if (accept("default")) {
      AlterTable::NewDefault value{constraint, {}, sum()};
      expect("for");
      value.column = name();
      made.addDefaults.push_back(std::move(value));
    } else if (!constraint.isEmpty() || isWord("primary") || isWord("unique")) {
      made.addKeys.push_back(key(here, constraint));
    } else {
      made.add.push_back(columnDefinition());
    }
  } while (acceptSymbol(","));
  return made;
}

Statement Parser::drop() {
  const int at = now().at;
  if (accept("index")) {
    DropIndex made;
    made.ifExists = acceptAll({"if", "exists"});
    made.name = name();
    if (acceptSymbol(".")) {
      // table.index, the older form
      made.table = made.name;
      made.name = name();
    } else {
      expect("on");
      made.table = objectName();
    }
    skipStorageOptions();
    return made;
  }
  Drop made{at, Drop::What::Routine};
  if (accept("table"))
    made.what = Drop::What::Table;
  else if (accept("view"))
    made.what = Drop::What::View;
  else if (!accept("function") && !accept("procedure"))
    expect("proc");
  made.ifExists = acceptAll({"if", "exists"});
  do made.names << objectName();
  while (acceptSymbol(","));
  return made;
}

Statement Parser::setOption() {
  if (accept("identity_insert")) {
    IdentityInsert made{objectName()};
    made.on = accept("on");
    if (!made.on) expect("off");
    return made;
  }
  for (const char* option : {"nocount", "ansi_nulls", "ansi_padding", "ansi_warnings", "quoted_identifier",
                             "arithabort", "xact_abort", "concat_null_yields_null"}) {
    if (!accept(option)) continue;
    if (!accept("on")) expect("off");
    return Nothing{};
  }
  unexpected();
}

Statement Parser::execute() {
  Execute made;
  made.at = now().at;
  made.procedure = objectName();
  if (now().kind == Token::Kind::End || isSymbol(";")) return made;
  do made.args.push_back(sum());
  while (acceptSymbol(","));
  if (made.procedure.compare(u"sp_rename", Qt::CaseInsensitive) != 0) return made;

  // sp_rename 'table.old', 'new', 'COLUMN' and sp_rename 'table', 'new'
  for (const ExprPtr& arg : made.args)
    if (arg->form != Expr::Form::String) source_.fail(arg->at, u"Tên phải là một chuỗi"_s);
  if (made.args.size() < 2) source_.fail(made.at, u"Thiếu tên mới"_s);
  QString full = made.args[0]->name;
  full.remove(u'[').remove(u']');
  QStringList parts = full.split(u'.');
  if (parts.size() > 1 && parts.front().compare(u"dbo", Qt::CaseInsensitive) == 0) parts.removeFirst();
  Rename rename{made.at, parts.front(), {}, made.args[1]->name};
  if (parts.size() > 1) rename.column = parts.back();
  const QString what = made.args.size() > 2 ? made.args[2]->name.toLower() : u"object"_s;
  if ((what == u"column") != !rename.column.isEmpty() || (what != u"column" && what != u"object"))
    source_.fail(made.at, u"Tệp dữ liệu chỉ đổi tên bảng và cột"_s);
  return rename;
}

/// BACKUP DATABASE name TO DISK = 'path' WITH …
Statement Parser::backup() {
  expect("database");
  name();
  expect("to");
  expect("disk");
  expectSymbol("=");
  Backup made;
  if (now().kind == Token::Kind::Param)
    made.param = tokens_[next_++].index;
  else
    made.path = string();
  if (accept("with")) {
    while (now().kind != Token::Kind::End && !isSymbol(";")) ++next_;
  }
  return made;
}

}  // namespace sql::tsql
