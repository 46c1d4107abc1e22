#include "sql/tsqlparser.h"

using namespace Qt::StringLiterals;

// Queries, and the statements that change rows.

namespace sql::tsql {

QueryPtr Parser::query() {
  auto made = std::make_unique<Query>();
  if (accept("with")) {
    do {
      NamedQuery& named = made->with.emplace_back();
      named.name = name();
      if (isSymbol("(")) named.columns = names();
      expect("as");
      expectSymbol("(");
      named.query = query();
      expectSymbol(")");
    } while (acceptSymbol(","));
  }
  made->parts.push_back(select());
  for (;;) {
    QString joint;
    if (acceptAll({"union", "all"}))
      joint = u"UNION ALL"_s;
    else if (accept("union"))
      joint = u"UNION"_s;
    else if (accept("except"))
      joint = u"EXCEPT"_s;
    else if (accept("intersect"))
      joint = u"INTERSECT"_s;
    else
      break;
    made->joints.push_back(joint);
    made->parts.push_back(select());
  }
  if (acceptAll({"order", "by"})) made->order = orderTerms();
  if (accept("offset")) {
    made->offset = sum();
    if (!accept("rows")) expect("row");
    if (accept("fetch")) {
      if (!accept("next")) expect("first");
      made->fetch = sum();
      if (!accept("rows")) expect("row");
      expect("only");
    }
  }
  if (accept("for")) {
    const int at = now().at;
    const bool path = acceptAll({"xml", "path"});
    if (path) expectSymbol("(");
    if (!path || !string().isEmpty()) source_.fail(at, u"Tệp dữ liệu chỉ hiểu FOR XML PATH(''), TYPE"_s);
    expectSymbol(")");
    expectSymbol(",");
    expect("type");
    made->oneText = true;
  }
  return made;
}

Select Parser::select() {
  Select made;
  made.at = now().at;
  expect("select");
  made.distinct = accept("distinct");
  if (!made.distinct) accept("all");
  made.top = top();
  do made.items.push_back(selectItem());
  while (acceptSymbol(","));
  if (accept("into")) made.into = objectName();
  if (accept("from")) made.from = sources();
  if (accept("where")) made.where = condition();
  if (acceptAll({"group", "by"})) made.groupBy = list();
  if (accept("having")) made.having = condition();
  return made;
}

Top Parser::top() {
  Top made;
  if (!accept("top")) return made;
  if (now().kind != Token::Kind::Number && !isSymbol("("))
    source_.refuse(now().at, u"Giá trị của TOP phải nằm trong ngoặc"_s);
  made.count = primary();
  made.percent = accept("percent");
  return made;
}

SelectItem Parser::selectItem() {
  SelectItem item;
  item.at = now().at;
  if (acceptSymbol("*")) {
    item.star = true;
    return item;
  }
  // table.* and dbo.table.*
  size_t dots = 0;
  while (ahead(int(dots)).kind != Token::Kind::End && ahead(int(dots) + 1).isSymbol(QLatin1String(".")))
    dots += 2;
  if (dots > 0 && ahead(int(dots)).isSymbol(QLatin1String("*"))) {
    item.star = true;
    item.qualifier = ahead(int(dots) - 2).text;
    next_ += dots + 1;
    return item;
  }
  if (atName() && ahead().isSymbol(QLatin1String("="))) {
    item.alias = name();
    ++next_;
    item.value = sum();
    return item;
  }
  item.value = sum();
  item.alias = aliasOf();
  return item;
}

QString Parser::aliasOf() {
  const bool named = accept("as");
  if (now().kind == Token::Kind::String) return string();
  return named || atName() ? name() : QString();
}

std::vector<std::unique_ptr<Source>> Parser::sources() {
  std::vector<std::unique_ptr<Source>> found;
  do found.push_back(joinedSource());
  while (acceptSymbol(","));
  return found;
}

std::unique_ptr<Source> Parser::joinedSource() { return joinedTo(singleSource()); }

std::unique_ptr<Source> Parser::joinedTo(std::unique_ptr<Source> left) {
  for (;;) {
    const int at = now().at;
    Source::Join join = Source::Join::None;
    if (acceptAll({"cross", "join"}))
      join = Source::Join::Cross;
    else if (acceptAll({"inner", "join"}) || accept("join"))
      join = Source::Join::Inner;
    else if (acceptAll({"left", "outer", "join"}) || acceptAll({"left", "join"}))
      join = Source::Join::Left;
    else if (acceptAll({"right", "outer", "join"}) || acceptAll({"right", "join"}))
      join = Source::Join::Right;
    else if (acceptAll({"full", "outer", "join"}) || acceptAll({"full", "join"}))
      join = Source::Join::Full;
    else
      return left;
    auto made = std::make_unique<Source>();
    made->at = at;
    made->join = join;
    made->left = std::move(left);
    made->right = singleSource();
    if (join != Source::Join::Cross) {
      // In "a join b join c on … on …" the last ON belongs to the first join.
      if (!isWord("on")) made->right = joinedTo(std::move(made->right));
      expect("on");
      made->on = condition();
    }
    left = std::move(made);
  }
}

std::unique_ptr<Source> Parser::singleSource() {
  const Level level(*this);
  auto made = std::make_unique<Source>();
  made->at = now().at;
  if (acceptSymbol("(")) {
    if (isWord("select")) {
      made->query = query();
      expectSymbol(")");
    } else {
      made = joinedSource();
      expectSymbol(")");
      return made;
    }
  } else {
    made->table = objectName();
    skipHints();
  }
  made->alias = aliasOf();
  if (made->query && made->alias.isEmpty()) source_.refuse(made->at, u"Truy vấn trong FROM phải có tên"_s);
  skipHints();
  return made;
}

/// WITH (NOLOCK) and others that only say how to read.
void Parser::skipHints() {
  if (isWord("with") && ahead().isSymbol(QLatin1String("(")))
    ++next_;
  else if (!isSymbol("(") || !ahead().isWord(QLatin1String("nolock")))
    return;
  skipBrackets();
}

Statement Parser::insert() {
  Insert made;
  made.at = now().at;
  expect("insert");
  accept("into");
  made.table = objectName();
  if (isSymbol("(") && !ahead().isWord(QLatin1String("select"))) made.columns = names();
  for (qsizetype i = 1; i < made.columns.size(); ++i)
    if (made.columns.first(i).contains(made.columns[i], Qt::CaseInsensitive))
      source_.refuse(made.at, u"Cột \"%1\" có hai lần"_s.arg(made.columns[i]));
  if (acceptAll({"default", "values"})) {
    made.rows.emplace_back();
    return made;
  }
  if (!accept("values")) {
    const bool bracketed = acceptSymbol("(");
    made.query = query();
    if (bracketed) expectSymbol(")");
    return made;
  }
  do {
    expectSymbol("(");
    std::vector<ExprPtr>& row = made.rows.emplace_back();
    do row.push_back(accept("default") ? nullptr : sum());
    while (acceptSymbol(","));
    expectSymbol(")");
  } while (acceptSymbol(","));
  return made;
}

Statement Parser::update() {
  Update made;
  made.at = now().at;
  expect("update");
  made.top = top();
  made.table = objectName();
  skipHints();
  expect("set");
  do {
    SetTerm term;
    term.at = now().at;
    term.column = name();
    while (acceptSymbol(".")) term.column = name();
    for (const SetTerm& earlier : made.set)
      if (earlier.column.compare(term.column, Qt::CaseInsensitive) == 0)
        source_.refuse(term.at, u"Cột \"%1\" có hai lần"_s.arg(term.column));
    expectSymbol("=");
    term.value = sum();
    made.set.push_back(std::move(term));
  } while (acceptSymbol(","));
  if (accept("from")) made.from = sources();
  if (accept("where")) made.where = condition();
  return made;
}

Statement Parser::deleteRows() {
  Delete made;
  made.at = now().at;
  expect("delete");
  made.top = top();
  accept("from");
  made.table = objectName();
  skipHints();
  if (accept("from")) made.from = sources();
  if (accept("where")) made.where = condition();
  return made;
}

}  // namespace sql::tsql
