#include "sql/tsqlwriter.h"

#include "sql/tsqlcalls.h"

using namespace Qt::StringLiterals;

// Values and conditions; queries are written in tsqlquery.cpp.

namespace sql::tsql {
namespace {

/// True for every text that begins with `start`; an index on the column answers it.
QString startsWith(const QString& column, const Written& start) {
  constexpr char32_t last = 0x10FFFF;
  if (start.constant) {
    QString first = *start.constant;
    while (first.endsWith(u' ')) first.chop(1);
    return u"%1 >= %2 AND %1 < %3"_s.arg(column, quoted(first), quoted(first + QString::fromUcs4(&last, 1)));
  }
  return u"%1 >= %2 AND %1 < rtrim(%2) || char(%3)"_s.arg(column, start.sql, QString::number(last));
}

/// A parameter that is compared with a column wide enough for long codes. Were it a number, a server would
/// turn every code into one, and fail at the first that is too long or has a letter.
Written besideCodes(Written value, const Written& column) {
  constexpr int kDigitsOfInt = 10;
  const bool wide = column.type.isText() && !column.column.isEmpty() && column.type.length >= kDigitsOfInt;
  if (!wide || !value.sql.startsWith(u'?')) return value;
  return {.sql = called("code_of", {value.sql, quoted(column.column)}), .type = kAnyText, .simple = true};
}

}  // namespace

Written Writer::value(const Expr& expr) {
  const size_t strays = scope_ ? scope_->strays_.size() : 0;
  Written made = plain(expr);
  // The columns inside an expression that the query is grouped by are used rightly.
  if (scope_ && scope_->strays_.size() > strays && scope_->groups_.contains(made.sql))
    scope_->strays_.resize(strays);
  return made;
}

void Writer::requireComparable(Type type, int at) const {
  if (type.isLongText())
    source_.refuse(at, u"Kiểu %1 không dùng được ở đây, hãy CAST sang nvarchar(max)"_s.arg(nameOf(type)));
}

Written Writer::operand(const Expr& expr) {
  Written made = value(expr);
  requireComparable(made.type, expr.at);
  return made;
}

Written Writer::plain(const Expr& expr) {
  using Form = Expr::Form;
  switch (expr.form) {
    case Form::Number: {
      const bool whole = std::all_of(expr.name.begin(), expr.name.end(), [](QChar c) { return c.isDigit(); });
      const qsizetype point = expr.name.indexOf(u'.');
      const bool exponent = expr.name.contains(u'e', Qt::CaseInsensitive);
      Written made{expr.name, whole      ? Type{expr.name.size() < 10 ? Kind::Int : Kind::BigInt}
                              : exponent ? kFloat
                                         : Type{Kind::Decimal, int(expr.name.size() - point - 1)}};
      if (made.sql.endsWith(u'.')) made.sql += u'0';
      made.simple = true;
      made.constant = made.sql;
      return made;
    }
    case Form::String:
      return textConstant(expr.name);
    case Form::Null:
      return {.sql = u"NULL"_s, .simple = true};
    case Form::Param:
      paramCount_ = std::max(paramCount_, expr.index + 1);
      return {.sql = u"?%1"_s.arg(expr.index + 1), .simple = true};
    case Form::Variable: {
      if (sameName(expr.name, u"@@identity"_s)) return {u"last_insert_rowid()"_s, {Kind::BigInt}};
      const auto known = variables_.constFind(expr.name.toLower());
      if (known == variables_.cend()) source_.fail(expr.at, u"Tệp dữ liệu không có biến"_s);
      return *known;
    }
    case Form::Column:
      return column(expr);
    case Form::Call:
      return Calls(*this, expr).write();
    case Form::Convert: {
      int style = 0;
      if (expr.args.size() > 1) {
        if (expr.args[1]->form != Form::Number)
          source_.fail(expr.args[1]->at, u"Kiểu chuyển đổi phải là một số"_s);
        style = expr.args[1]->name.toInt();
      }
      const std::optional<Written> made = converted(value(*expr.args[0]), expr.type, style);
      if (!made) source_.fail(expr.at, u"Tệp dữ liệu không đổi được sang kiểu này"_s);
      return *made;
    }
    case Form::Case:
      return caseOf(expr);
    case Form::Negative: {
      Written inner = asNumber(value(*expr.args[0]));
      Written made{u"-%1"_s.arg(inner.sql), inner.type};
      if (inner.sql.startsWith(u'-')) made.sql = u"-(%1)"_s.arg(inner.sql);
      made.simple = inner.simple;
      if (inner.constant) made.constant = made.sql;
      return made;
    }
    case Form::Arithmetic:
      return arithmetic(expr);
    case Form::Subquery:
      return scalar(*expr.query);
    default:
      source_.fail(expr.at, u"Cần một giá trị, không phải điều kiện"_s, Error::Kind::Failed);
  }
}

Written Writer::written(const Table& table, const ColumnInfo& column) {
  Written made{table.written + u'.' + quotedName(column.name), typeOf(column), column.name};
  made.collated = made.simple = true;
  return made;
}

Written Writer::column(const Expr& expr) {
  const QString full = expr.qualifier.isEmpty() ? expr.name : expr.qualifier + u'.' + expr.name;
  for (Scope* scope = scope_; scope; scope = scope->outer_) {
    std::optional<Written> found;
    for (const Table& table : scope->tables) {
      if (!expr.qualifier.isEmpty() && !sameName(table.name, expr.qualifier)) continue;
      for (const ColumnInfo& info : table.columns) {
        if (!sameName(info.name, expr.name)) continue;
        if (found) source_.fail(expr.at, u"Có nhiều cột tên \"%1\""_s.arg(full), Error::Kind::Failed);
        found = written(table, info);
      }
    }
    if (!found) continue;
    if (scope == scope_ || (!summing_ && !scope->groups_.contains(found->sql)))
      scope->strays_.push_back(&expr);
    return *found;
  }
  source_.fail(expr.at, u"Không có cột \"%1\""_s.arg(full), Error::Kind::Failed);
}

Written Writer::joinedTexts(Written left, Written right) {
  left = asText(std::move(left));
  right = asText(std::move(right));
  const bool known =
      left.type.length >= 0 && right.type.length >= 0 && left.type.isText() && right.type.isText();
  return {u"(%1 || %2)"_s.arg(left.sql, right.sql),
          {Kind::NVarChar, known ? left.type.length + right.type.length : -1}};
}

Written Writer::arithmetic(const Expr& expr) {
  Written left = operand(*expr.args[0]), right = operand(*expr.args[1]);
  const QChar sign = expr.name[0];
  const Type common = commonType(left.type, right.type);
  if (common.isUnknown() && sign == u'+')
    source_.fail(expr.at, u"Không biết \"+\" nối chuỗi hay cộng số, hãy dùng CAST"_s);
  if (common.isText() && sign == u'+') return joinedTexts(std::move(left), std::move(right));

  if (common.isDate()) {
    // A number of days more or less.
    Written& date = left.type.isDate() ? left : right;
    Written& days = left.type.isDate() ? right : left;
    if ((sign != u'+' && (sign != u'-' || !left.type.isDate())) || days.type.isDate() || days.type.isText())
      source_.fail(expr.at, u"Hãy dùng DATEADD hoặc DATEDIFF để tính ngày"_s);
    return {
        u"date_plus('day', %1%2, %3)"_s.arg(sign == u'-' ? u"-"_s : QString(), asNumber(days).sql, date.sql),
        date.type};
  }

  const bool param = left.type.isUnknown() || right.type.isUnknown();
  for (Written* side : {&left, &right})
    *side = side->type.isText() && common.isInteger() ? meeting(*side, common) : asNumber(*side);
  Type type = commonType(left.type, right.type);
  if (type.kind == Kind::Bit) type.kind = Kind::Int;
  if (type.kind == Kind::Decimal) type.length = -1;
  if ((sign == u'%' || sign == u'&' || sign == u'|') && !type.isInteger() && !param)
    source_.fail(expr.at, u"Phép tính này chỉ dùng cho số nguyên"_s);
  if (sign == u'^') source_.fail(expr.at, u"Tệp dữ liệu không có phép tính này"_s);
  if (sign == u'/' || sign == u'%') {
    // A decimal may be kept as a whole number, which SQLite would divide as one.
    const auto isReal = [](const Written& side) {
      return side.type.kind >= Kind::Real || (side.constant && side.constant->contains(u'.'));
    };
    if (!type.isInteger() && !param && !isReal(left) && !isReal(right))
      left.sql = u"CAST(%1 AS REAL)"_s.arg(left.sql);
    if (!right.constant || right.constant->toDouble() == 0) right.sql = u"divisor(%1)"_s.arg(right.sql);
  }
  const Written made{u"(%1 %2 %3)"_s.arg(left.sql, QString(sign), right.sql), type};
  return sign == u'+' || sign == u'-' || sign == u'*' ? inRange(made) : made;
}

Written Writer::caseOf(const Expr& expr) {
  std::vector<Written> values;
  QStringList conditions;
  Type common;
  const size_t branches = expr.args.size() / 2;
  const bool otherwise = expr.args.size() % 2;
  for (size_t i = 0; i < branches; ++i) {
    conditions << condition(*expr.args[2 * i]);
    values.push_back(value(*expr.args[2 * i + 1]));
  }
  if (otherwise) values.push_back(value(*expr.args.back()));
  for (const Written& each : values) common = commonType(common, each.type);
  QString sql = u"CASE"_s;
  for (size_t i = 0; i < branches; ++i)
    sql += u" WHEN %1 THEN %2"_s.arg(conditions[qsizetype(i)], as(values[i], common).sql);
  if (otherwise) sql += u" ELSE "_s + as(values.back(), common).sql;
  return {sql + u" END"_s, common};
}

Writer::Result Writer::subquery(const Query& query) {
  if (summing_)
    source_.refuse(query.parts.front().at, u"Truy vấn con không được nằm trong hàm tổng hợp hoặc GROUP BY"_s);
  return inner(query);
}

Written Writer::scalar(const Query& query) {
  const Result made = subquery(query);
  if (made.columns.size() != 1)
    source_.refuse(query.parts.front().at, u"Truy vấn con phải có đúng một cột"_s);
  return {
      made.oneRow
          ? u'(' + made.sql + u')'
          : u"(WITH \"~one\"(\"value\") AS (%1) SELECT only_value(\"value\") FROM \"~one\")"_s.arg(made.sql),
      typeOf(made.columns.front())};
}

QString Writer::condition(const Expr& expr) {
  using Form = Expr::Form;
  switch (expr.form) {
    case Form::And:
      return chain(expr, u" AND "_s);
    case Form::Or:
      return chain(expr, u" OR "_s);
    case Form::Not:
      return u"NOT (%1)"_s.arg(condition(*expr.args[0]));
    case Form::Compare:
      return compare(expr.name, operand(*expr.args[0]), operand(*expr.args[1]));
    case Form::IsNull:
      return value(*expr.args[0]).sql + u" IS NULL"_s;
    case Form::Like:
      return like(expr);
    case Form::In:
      return in(expr);
    case Form::Exists:
      return u"EXISTS (%1)"_s.arg(subquery(*expr.query).sql);
    case Form::Between: {
      Written middle = operand(*expr.args[0]), low = value(*expr.args[1]), high = value(*expr.args[2]);
      const Type common = commonType(commonType(middle.type, low.type), high.type);
      return u"%1 BETWEEN %2 AND %3"_s.arg(collated(meeting(middle, common)), meeting(low, common).sql,
                                           meeting(high, common).sql);
    }
    default:
      source_.fail(expr.at, u"Cần một điều kiện, không phải giá trị"_s, Error::Kind::Failed);
  }
}

QString Writer::chain(const Expr& expr, const QString& word) {
  QStringList all;
  for (const ExprPtr& each : expr.args) all << condition(*each);
  return u'(' + all.join(word) + u')';
}

QString Writer::compare(const QString& sign, Written left, Written right) {
  const Type common = commonType(left.type, right.type);
  right = besideCodes(std::move(right), left);
  left = meeting(std::move(left), common);
  right = meeting(std::move(right), common);
  const QString plain = collated(left) + u' ' + sign + u' ' + right.sql;
  if (sign != u"=" || !common.isText()) return plain;
  for (const auto& [start, other] : {std::pair(&left, &right), std::pair(&right, &left)})
    if (!start->startOf.isEmpty() && other->simple)
      return u"(%1 AND %2)"_s.arg(startsWith(start->startOf, *other), plain);
  return plain;
}

QString Writer::like(const Expr& expr) {
  Written text = value(*expr.args[0]);
  const Written pattern = asText(value(*expr.args[1]));
  const bool column = !text.column.isEmpty() && text.type.isText();
  const bool padded = text.type.isPadded();
  const QString name = text.sql;
  text = asText(std::move(text));
  if (padded) text.sql = u"rtrim(%1)"_s.arg(text.sql);
  if (expr.args.size() > 2)
    return u"like_text(%1, %2, %3)"_s.arg(text.sql, pattern.sql, asText(value(*expr.args[2])).sql);
  const QString plain = u"like_text(%1, %2)"_s.arg(text.sql, pattern.sql);
  if (!column || !pattern.simple) return plain;
  Written start{u"like_start(%1)"_s.arg(pattern.sql), kAnyText};
  if (pattern.constant) {
    start.constant = pattern.constant->left(pattern.constant->indexOf(QRegularExpression(u"[%_\\[]"_s)));
    if (start.constant->isEmpty()) return plain;
  }
  return u"(%1 AND %2)"_s.arg(startsWith(name, start), plain);
}

QString Writer::in(const Expr& expr) {
  Written left = operand(*expr.args[0]);
  if (expr.query) {
    const Result inner = subquery(*expr.query);
    if (inner.columns.size() != 1)
      source_.fail(expr.at, u"Truy vấn con phải có đúng một cột"_s, Error::Kind::Failed);
    const Type type = typeOf(inner.columns.front());
    const Type common = commonType(left.type, type);
    left = meeting(std::move(left), common);
    const Written each = meeting(Written{u"\"each\""_s, type}, common);
    if (each.sql == u"\"each\"") return u"%1 IN (%2)"_s.arg(collated(left), inner.sql);
    return u"%1 IN (WITH \"~all\"(\"each\") AS (%2) SELECT %3 FROM \"~all\")"_s.arg(collated(left), inner.sql,
                                                                                    each.sql);
  }
  std::vector<Written> values;
  Type common = left.type;
  for (size_t i = 1; i < expr.args.size(); ++i) {
    values.push_back(value(*expr.args[i]));
    common = commonType(common, values.back().type);
  }
  left = meeting(std::move(left), common);
  QStringList list;
  for (const Written& each : values) list << meeting(besideCodes(each, left), common).sql;
  return u"%1 IN (%2)"_s.arg(collated(left), list.join(u", "));
}

}  // namespace sql::tsql
