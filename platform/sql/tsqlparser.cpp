#include "sql/tsqlparser.h"

using namespace Qt::StringLiterals;

// Words, values and conditions; queries and statements are in files of their own.

namespace sql::tsql {
namespace {

// Words that end a value or a table, so that they can't be an alias without AS.
constexpr const char* kReserved[] = {
    "add",     "alter",  "and",       "as",     "asc",    "backup", "begin",  "between", "by",     "case",
    "create",  "cross",  "dbcc",      "delete", "desc",   "drop",   "else",   "end",     "except", "exec",
    "execute", "exists", "fetch",     "for",    "from",   "full",   "group",  "having",  "if",     "in",
    "inner",   "insert", "intersect", "into",   "is",     "join",   "left",   "like",    "not",    "null",
    "offset",  "on",     "option",    "or",     "order",  "outer",  "over",   "right",   "select", "set",
    "then",    "top",    "truncate",  "union",  "update", "use",    "values", "when",    "where",  "with"};

/// The rest of the server's reserved words: nothing here stumbles over them, but it takes them as names only
/// in brackets.
bool serverReserves(const Token& token) {
  static const QStringList words =
      u"all any authorization break browse bulk cascade check checkpoint close clustered coalesce collate "
      "column commit compute constraint contains containstable continue convert current current_date "
      "current_time current_timestamp current_user cursor database deallocate declare default deny distinct "
      "distributed double errlvl escape exit external file fillfactor foreign freetext freetexttable "
      "function "
      "goto grant holdlock identity identity_insert identitycol index key kill lineno merge national nocheck "
      "nonclustered nullif of off offsets open opendatasource openquery openrowset openxml percent pivot "
      "plan "
      "primary print proc procedure public raiserror read readtext reconfigure references replication "
      "restore "
      "restrict return revert revoke rollback rowcount rowguidcol rule save schema session_user setuser "
      "shutdown some statistics system_user table tablesample textsize to tran transaction trigger tsequal "
      "unique unpivot updatetext user varying view waitfor while writetext"_s.split(u' ');
  return token.kind == Token::Kind::Word && words.contains(token.text, Qt::CaseInsensitive);
}

bool isReserved(const Token& token) {
  return std::any_of(std::begin(kReserved), std::end(kReserved),
                     [&](const char* word) { return token.isWord(QLatin1String(word)); });
}

}  // namespace

void Parser::Level::deeper() {
  constexpr int kDeepest = 800;  // a pair of brackets takes four
  if (parser_.depth_ == kDeepest)
    parser_.source_.refuse(parser_.now().at, u"Câu lệnh lồng nhau quá nhiều tầng"_s);
  ++parser_.depth_;
  ++levels_;
}

bool Parser::accept(const char* word) {
  if (!isWord(word)) return false;
  ++next_;
  return true;
}

bool Parser::acceptSymbol(const char* symbol) {
  if (!isSymbol(symbol)) return false;
  ++next_;
  return true;
}

bool Parser::acceptAll(std::initializer_list<const char*> words) {
  int count = 0;
  for (const char* word : words)
    if (!ahead(count++).isWord(QLatin1String(word))) return false;
  next_ += count;
  return true;
}

void Parser::expect(const char* word) {
  if (!accept(word)) unexpected();
}

void Parser::expectSymbol(const char* symbol) {
  if (!acceptSymbol(symbol)) unexpected();
}

void Parser::unexpected() const {
  if (now().kind == Token::Kind::End) source_.fail(now().at, u"Câu lệnh chưa trọn vẹn"_s);
  source_.fail(now().at, u"Tệp dữ liệu không hiểu \"%1\""_s.arg(now().text));
}

bool Parser::atName() const {
  return now().kind == Token::Kind::Name || (now().kind == Token::Kind::Word && !isReserved(now()));
}

QString Parser::name() {
  if (!atName()) unexpected();
  const bool called = ahead().isSymbol(QLatin1String("("));
  if (!called && serverReserves(now()))
    source_.refuse(now().at, u"\"%1\" là từ dành riêng, hãy viết [%1]"_s.arg(now().text));
  return tokens_[next_++].text;
}

QString Parser::objectName() {
  const int at = now().at;
  QString found = name();
  if (!acceptSymbol(".")) return found;
  if (found.compare(u"dbo", Qt::CaseInsensitive) != 0 &&
      found.compare(u"information_schema", Qt::CaseInsensitive) != 0)
    source_.fail(at, u"Tệp dữ liệu không đọc được cơ sở dữ liệu khác"_s);
  const QString schema = found.compare(u"dbo", Qt::CaseInsensitive) == 0 ? QString() : found + u'.';
  return schema + name();
}

QStringList Parser::names() {
  QStringList found;
  expectSymbol("(");
  do found << name();
  while (acceptSymbol(","));
  expectSymbol(")");
  return found;
}

int Parser::integer() {
  bool ok = now().kind == Token::Kind::Number;
  const int value = ok ? now().text.toInt(&ok) : 0;
  if (!ok) unexpected();
  ++next_;
  return value;
}

QString Parser::string() {
  if (now().kind != Token::Kind::String) unexpected();
  return tokens_[next_++].text;
}

void Parser::skipBrackets() {
  expectSymbol("(");
  for (int depth = 1; depth > 0; ++next_) {
    if (now().kind == Token::Kind::End) unexpected();
    depth += isSymbol("(") - isSymbol(")");
  }
}

ExprPtr Parser::make(Expr::Form form, int at, QString name) const {
  auto made = std::make_unique<Expr>();
  made->form = form;
  made->at = at;
  made->name = std::move(name);
  return made;
}

ExprPtr Parser::joined(Expr::Form form, QString name, ExprPtr left, ExprPtr right) const {
  ExprPtr made = make(form, left->at, std::move(name));
  made->args.push_back(std::move(left));
  made->args.push_back(std::move(right));
  return made;
}

// Long chains of OR and AND stay one node, so that a filter over hundreds of codes doesn't nest as deep.
ExprPtr Parser::condition() {
  ExprPtr first = conjunction();
  if (!isWord("or")) return first;
  ExprPtr all = make(Expr::Form::Or, first->at);
  all->args.push_back(std::move(first));
  while (accept("or")) all->args.push_back(conjunction());
  return all;
}

ExprPtr Parser::conjunction() {
  ExprPtr first = negation();
  if (!isWord("and")) return first;
  ExprPtr all = make(Expr::Form::And, first->at);
  all->args.push_back(std::move(first));
  while (accept("and")) all->args.push_back(negation());
  return all;
}

ExprPtr Parser::negation() {
  const Level level(*this);
  const int at = now().at;
  if (!accept("not")) return comparison();
  ExprPtr made = make(Expr::Form::Not, at);
  made->args.push_back(negation());
  return made;
}

ExprPtr Parser::comparison() {
  if (isWord("exists")) {
    ExprPtr made = make(Expr::Form::Exists, now().at);
    ++next_;
    expectSymbol("(");
    made->query = query();
    expectSymbol(")");
    return made;
  }
  ExprPtr left = sum();
  for (const char* sign : {"=", "<>", "!=", "<", ">", "<=", ">=", "!<", "!>"}) {
    if (!acceptSymbol(sign)) continue;
    const QLatin1String written(sign);
    const QString same = written == QLatin1String("!=")   ? u"<>"_s
                         : written == QLatin1String("!<") ? u">="_s
                         : written == QLatin1String("!>") ? u"<="_s
                                                          : QString(written);
    return joined(Expr::Form::Compare, same, std::move(left), sum());
  }
  if (accept("is")) {
    const bool negated = accept("not");
    expect("null");
    ExprPtr made = make(Expr::Form::IsNull, left->at);
    made->args.push_back(std::move(left));
    if (!negated) return made;
    ExprPtr other = make(Expr::Form::Not, made->at);
    other->args.push_back(std::move(made));
    return other;
  }
  const bool negated = isWord("not") && accept("not");
  ExprPtr made;
  if (accept("between")) {
    made = make(Expr::Form::Between, left->at);
    made->args.push_back(std::move(left));
    made->args.push_back(sum());
    expect("and");
    made->args.push_back(sum());
  } else if (accept("like")) {
    made = joined(Expr::Form::Like, {}, std::move(left), sum());
    if (accept("escape")) made->args.push_back(sum());
  } else if (accept("in")) {
    made = make(Expr::Form::In, left->at);
    made->args.push_back(std::move(left));
    expectSymbol("(");
    if (isWord("select")) {
      made->query = query();
      expectSymbol(")");
    } else {
      do made->args.push_back(sum());
      while (acceptSymbol(","));
      expectSymbol(")");
    }
  } else if (negated) {
    unexpected();
  } else {
    return left;
  }
  if (!negated) return made;
  ExprPtr other = make(Expr::Form::Not, made->at);
  other->args.push_back(std::move(made));
  return other;
}

ExprPtr Parser::sum() {
  Level level(*this);
  ExprPtr left = product();
  for (;;) {
    const char* found = nullptr;
    for (const char* sign : {"+", "-", "&", "|", "^"})
      if (isSymbol(sign)) found = sign;
    if (!found) return left;
    ++next_;
    level.deeper();
    left = joined(Expr::Form::Arithmetic, QLatin1String(found), std::move(left), product());
  }
}

ExprPtr Parser::product() {
  Level level(*this);
  ExprPtr left = factor();
  for (;;) {
    const char* found = nullptr;
    for (const char* sign : {"*", "/", "%"})
      if (isSymbol(sign)) found = sign;
    if (!found) return left;
    ++next_;
    level.deeper();
    left = joined(Expr::Form::Arithmetic, QLatin1String(found), std::move(left), factor());
  }
}

ExprPtr Parser::factor() {
  const Level level(*this);
  const int at = now().at;
  if (acceptSymbol("+")) return factor();
  if (!acceptSymbol("-")) return primary();
  ExprPtr made = make(Expr::Form::Negative, at);
  made->args.push_back(factor());
  return made;
}

ExprPtr Parser::primary() {
  const Token& token = now();
  switch (token.kind) {
    case Token::Kind::Number:
      ++next_;
      return make(Expr::Form::Number, token.at, token.text);
    case Token::Kind::String:
      // A server would turn the letters that its code page lacks into others.
      if (!token.national && std::ranges::any_of(token.text, [](QChar c) { return c.unicode() > 127; }))
        source_.refuse(token.at, u"Chuỗi có dấu phải viết là N'…'"_s);
      ++next_;
      return make(Expr::Form::String, token.at, token.text);
    case Token::Kind::Variable:
      ++next_;
      return make(Expr::Form::Variable, token.at, token.text);
    case Token::Kind::Param: {
      ++next_;
      ExprPtr made = make(Expr::Form::Param, token.at);
      made->index = token.index;
      return made;
    }
    case Token::Kind::Symbol:
      if (token.text == u"(") return bracketed();
      break;
    default:
      break;
  }
  if (accept("null")) return make(Expr::Form::Null, token.at);
  if (accept("case")) return caseOf();
  return named();
}

ExprPtr Parser::bracketed() {
  const int at = now().at;
  expectSymbol("(");
  ExprPtr inside;
  if (isWord("select")) {
    inside = make(Expr::Form::Subquery, at);
    inside->query = query();
  } else {
    inside = condition();
  }
  expectSymbol(")");
  if (!inside->query || !inside->query->oneText) return inside;
  // (SELECT … FOR XML PATH(''), TYPE).value('.', 'nvarchar(1000)')
  expectSymbol(".");
  expect("value");
  expectSymbol("(");
  if (string() != u".") unexpected();
  expectSymbol(",");
  ExprPtr text = make(Expr::Form::Convert, at);
  text->type = typeDeclared(string());
  if (!text->type.isText()) source_.fail(at, u"Kết quả phải là chuỗi"_s);
  expectSymbol(")");
  text->args.push_back(std::move(inside));
  return text;
}

/// A column or a function.
ExprPtr Parser::named() {
  const int at = now().at;
  // LEFT and RIGHT are functions as well as joins.
  const bool callable = now().kind == Token::Kind::Word && ahead().isSymbol(QLatin1String("("));
  if (callable && (isWord("left") || isWord("right"))) {
    const QString side = now().text;
    ++next_;
    return call(at, {}, side);
  }
  QStringList names{name()};
  while (acceptSymbol(".")) names << name();
  const QString last = names.takeLast();
  if (names.size() > 1 && names.front().compare(u"dbo", Qt::CaseInsensitive) == 0) names.removeFirst();
  if (names.size() > 1) source_.fail(at, u"Tệp dữ liệu không đọc được cơ sở dữ liệu khác"_s);
  const QString qualifier = names.join(u'.');
  if (isSymbol("(")) return call(at, qualifier, last);
  ExprPtr made = make(Expr::Form::Column, at, last);
  made->qualifier = qualifier;
  return made;
}

ExprPtr Parser::call(int at, QString qualifier, QString name) {
  const bool plain = qualifier.isEmpty();
  if (plain && name.compare(u"convert", Qt::CaseInsensitive) == 0) return conversion(at, false);
  if (plain && name.compare(u"cast", Qt::CaseInsensitive) == 0) return conversion(at, true);
  ExprPtr made = make(Expr::Form::Call, at, name.toLower());
  made->qualifier = std::move(qualifier);
  expectSymbol("(");
  made->distinct = accept("distinct");
  if (acceptSymbol("*")) {
    made->args.push_back(nullptr);
  } else if (!isSymbol(")")) {
    made->args = list();
  }
  expectSymbol(")");
  if (accept("over")) {
    made->windowed = true;
    expectSymbol("(");
    if (acceptAll({"partition", "by"})) made->partition = list();
    if (acceptAll({"order", "by"})) made->order = orderTerms();
    expectSymbol(")");
  }
  return made;
}

ExprPtr Parser::conversion(int at, bool cast) {
  constexpr int kConvertedLength = 30;
  ExprPtr made = make(Expr::Form::Convert, at);
  expectSymbol("(");
  if (cast) {
    made->args.push_back(condition());
    expect("as");
    made->type = type(kConvertedLength);
  } else {
    made->type = type(kConvertedLength);
    expectSymbol(",");
    made->args.push_back(condition());
    if (acceptSymbol(",")) made->args.push_back(sum());
  }
  expectSymbol(")");
  return made;
}

/// CASE x WHEN v becomes CASE WHEN x = v.
ExprPtr Parser::caseOf() {
  ExprPtr made = make(Expr::Form::Case, now().at);
  const size_t subject = next_;
  const bool simple = !isWord("when");
  size_t afterSubject = next_;
  if (simple) {
    sum();
    afterSubject = next_;
  }
  while (accept("when")) {
    if (simple) {
      // Read once for each WHEN: every branch has a tree of its own.
      const size_t here = next_;
      next_ = subject;
      ExprPtr value = sum();
      Q_ASSERT(next_ == afterSubject);
      next_ = here;
      made->args.push_back(joined(Expr::Form::Compare, u"="_s, std::move(value), sum()));
    } else {
      made->args.push_back(condition());
    }
    expect("then");
    made->args.push_back(sum());
  }
  if (made->args.empty()) unexpected();
  if (accept("else")) made->args.push_back(sum());
  expect("end");
  return made;
}

std::vector<ExprPtr> Parser::list() {
  std::vector<ExprPtr> found;
  do found.push_back(condition());
  while (acceptSymbol(","));
  return found;
}

std::vector<OrderTerm> Parser::orderTerms() {
  std::vector<OrderTerm> terms;
  do {
    OrderTerm term{sum()};
    if (acceptAll({"collate", "Vietnamese_CI_AS"}))
      term.collation = OrderTerm::Collation::Vietnamese;
    else if (acceptAll({"collate", "Latin1_General_BIN"}))
      term.collation = OrderTerm::Collation::Binary;
    term.descending = accept("desc");
    if (!term.descending) accept("asc");
    terms.push_back(std::move(term));
  } while (acceptSymbol(","));
  return terms;
}

Type Parser::type(int textLength) {
  const int at = now().at;
  const QString typeName = name();
  int length = textLength, scale = 0;
  if (acceptSymbol("(")) {
    length = accept("max") ? -1 : integer();
    if (acceptSymbol(",")) scale = integer();
    expectSymbol(")");
  }
  const std::optional<Type> found = typeNamed(typeName, length, scale);
  if (!found) source_.fail(at, u"Tệp dữ liệu không có kiểu \"%1\""_s.arg(typeName));
  return *found;
}

}  // namespace sql::tsql
