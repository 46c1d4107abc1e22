#include "sql/tsqlcalls.h"

#include <QScopedValueRollback>

#include "sql/embeddeddates.h"
#include "sql/tsqlparser.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

/// A function whose arguments go into a SQLite text. `args` has a letter for each: "t" text, "n" number, "d"
/// date, "p" part of a date (day, month ...), "a" anything.
struct Listed {
  QLatin1String name;
  const char* args;
  const char* sql;
  Type result;  ///< unknown: that of the first argument
};

constexpr Type kSame{};
constexpr Listed kListed[] = {
    {QLatin1String("len"), "t", "length(rtrim(%1))", kInt},
    {QLatin1String("ltrim"), "t", "ltrim(%1)", kSame},
    {QLatin1String("rtrim"), "t", "rtrim(%1)", kSame},
    {QLatin1String("upper"), "t", "upper_text(%1)", kSame},
    {QLatin1String("lower"), "t", "lower_text(%1)", kSame},
    {QLatin1String("replace"), "ttt", "replace_text(%1, %2, %3)", kAnyText},
    {QLatin1String("stuff"), "tnnt", "(substr(%1, 1, %2 - 1) || %4 || substr(%1, %2 + %3))", kAnyText},
    {QLatin1String("charindex"), "tt", "char_index(%1, %2, 1)", kInt},
    {QLatin1String("charindex"), "ttn", "char_index(%1, %2, %3)", kInt},
    {QLatin1String("replicate"), "tn", "repeated(%1, %2)", kAnyText},
    {QLatin1String("space"), "n", "repeated(' ', %1)", kAnyText},
    {QLatin1String("str"), "n", "number_text(%1, 10, 0)", kAnyText},
    {QLatin1String("str"), "nn", "number_text(%1, %2, 0)", kAnyText},
    {QLatin1String("str"), "nnn", "number_text(%1, %2, %3)", kAnyText},
    {QLatin1String("char"), "n", "char(%1)", {Kind::NVarChar, 1}},
    {QLatin1String("nchar"), "n", "char(%1)", {Kind::NVarChar, 1}},
    {QLatin1String("unicode"), "t", "unicode(%1)", kInt},
    {QLatin1String("abs"), "n", "abs(%1)", kSame},
    {QLatin1String("sign"), "n", "sign(%1)", kSame},
    {QLatin1String("ceiling"), "n", "ceil(%1)", kSame},
    {QLatin1String("floor"), "n", "floor(%1)", kSame},
    {QLatin1String("power"), "nn", "pow(%1, %2)", kFloat},
    {QLatin1String("sqrt"), "n", "sqrt(%1)", kFloat},
    {QLatin1String("round"), "nn", "round_to(%1, %2, 0)", kSame},
    {QLatin1String("round"), "nnn", "round_to(%1, %2, %3)", kSame},
    {QLatin1String("isnumeric"), "a", "is_numeric(%1)", kInt},
    {QLatin1String("isdate"), "a", "is_date(%1)", kInt},
    {QLatin1String("year"), "d", "date_part('year', %1)", kInt},
    {QLatin1String("month"), "d", "date_part('month', %1)", kInt},
    {QLatin1String("day"), "d", "date_part('day', %1)", kInt},
    {QLatin1String("datepart"), "pd", "date_part(%1, %2)", kInt},
    {QLatin1String("datediff"), "pdd", "date_difference(%1, %2, %3)", kInt},
    {QLatin1String("dateadd"), "pnd", "date_plus(%1, %2, %3)", kDateTime},
    {QLatin1String("getdate"), "", "present()", kDateTime},
    {QLatin1String("scope_identity"), "", "last_insert_rowid()", {Kind::BigInt}},
};

constexpr const char* kRankings[] = {"row_number", "rank", "dense_rank"};

/// `text` with the arguments in place of %1, %2 ...
QString filled(const char* text, const QStringList& args) {
  QString made;
  for (const char* c = text; *c; ++c) {
    if (*c != '%')
      made += QLatin1Char(*c);
    else if (*++c == '%')
      made += u'%';
    else
      made += args[*c - '1'];
  }
  return made;
}

/// A whole number that is known beforehand, -1 otherwise.
int knownCount(const Written& value) {
  return value.constant && value.type.isInteger() ? value.constant->toInt() : -1;
}

}  // namespace

Written Calls::write() {
  if (!call_.qualifier.isEmpty()) return routine();
  if (const std::optional<Written> made = aggregate()) return *made;
  if (call_.distinct || call_.windowed || (!call_.args.empty() && !call_.args[0]))
    fail(u"Hàm \"%1\" không dùng được như vậy"_s.arg(call_.name));
  if (const std::optional<Written> made = special()) return *made;
  if (const std::optional<Written> made = listed()) return *made;
  fail(u"Tệp dữ liệu không có hàm \"%1\" với %2 tham số"_s.arg(call_.name).arg(call_.args.size()));
}

std::optional<Written> Calls::listed() {
  for (const Listed& known : kListed) {
    if (known.name != call_.name || qstrlen(known.args) != call_.args.size()) continue;
    QStringList args;
    Type first;
    for (size_t i = 0; i < call_.args.size(); ++i) {
      if (known.args[i] == 'p') {
        const QString part = call_.args[i]->name.toLower();
        if (!partOf(Moment{QDate(2000, 1, 1)}, part.toStdString()))
          fail(u"Không có phần ngày \"%1\""_s.arg(part));
        args << quoted(part);
        continue;
      }
      Written each = arg(i);
      if (known.name != QLatin1String("charindex")) writer_.requireComparable(each.type, call_.at);
      if (known.args[i] == 't') each = asText(std::move(each));
      if (known.args[i] == 'n') each = asNumber(std::move(each));
      if (known.args[i] == 'd') each = asDate(std::move(each));
      if (i == 0) first = each.type;
      args << each.sql;
    }
    return Written{filled(known.sql, args), known.result.isUnknown() ? first : known.result};
  }
  return std::nullopt;
}

std::optional<Written> Calls::special() {
  const QString& name = call_.name;
  const size_t count = call_.args.size();
  if ((name == u"left" || name == u"right") && count == 2) return part(name == u"left");
  if (name == u"substring" && count == 3) return middle();
  if (name == u"isnull" && count == 2) {
    // The second value takes the type of the first.
    const Written first = arg(0), other = arg(1);
    if (first.type.isUnknown()) return Written{called("ifnull", {first.sql, other.sql}), other.type};
    const std::optional<Written> same = converted(other, first.type);
    if (!same) fail(u"Hai giá trị của ISNULL phải cùng kiểu"_s);
    return Written{called("ifnull", {first.sql, same->sql}), first.type};
  }
  if (name == u"coalesce" && count > 1) return firstKnown();
  if (name == u"nullif" && count == 2) {
    const Written first = arg(0);
    return Written{
        u"CASE WHEN %1 THEN NULL ELSE %2 END"_s.arg(writer_.compare(u"="_s, first, arg(1)), first.sql),
        first.type};
  }
  if (name == u"iif" && count == 3) {
    const Written yes = arg(1), no = arg(2);
    const Type common = commonType(yes.type, no.type);
    return Written{
        called("iif", {writer_.condition(*call_.args[0]), as(yes, common).sql, as(no, common).sql}), common};
  }
  if (name == u"concat" && count > 1) {
    QStringList texts;
    for (size_t i = 0; i < count; ++i) texts << called("ifnull", {asText(arg(i)).sql, u"''"_s});
    return Written{u'(' + texts.join(u" || ") + u')', kAnyText};
  }
  if (name == u"object_id" && (count == 1 || count == 2)) return objectId();
  return std::nullopt;
}

/// LEFT and RIGHT
Written Calls::part(bool fromLeft) {
  const Written text = asText(writer_.operand(*call_.args[0])), length = asNumber(arg(1));
  const int known = knownCount(length);
  Written made{called(fromLeft ? "left_part" : "right_part", {text.sql, length.sql}),
               {Kind::NVarChar, text.type.length}};
  if (known >= 0) {
    if (fromLeft) made.sql = called("substr", {text.sql, u"1"_s, length.sql});
    made.type.length = text.type.length < 0 ? known : std::min(known, text.type.length);
  }
  if (fromLeft && !text.column.isEmpty()) made.startOf = text.sql;
  return made;
}

/// SUBSTRING
Written Calls::middle() {
  const Written text = asText(arg(0)), start = asNumber(arg(1)), length = asNumber(arg(2));
  const int from = knownCount(start), known = knownCount(length);
  const bool plain = from > 0 && known >= 0;
  Written made{called(plain ? "substr" : "middle_part", {text.sql, start.sql, length.sql}),
               {Kind::NVarChar, known >= 0 ? known : text.type.length}};
  if (from == 1 && !text.column.isEmpty()) made.startOf = text.sql;
  return made;
}

Written Calls::firstKnown() {
  std::vector<Written> values;
  Type common;
  for (size_t i = 0; i < call_.args.size(); ++i) {
    values.push_back(arg(i));
    common = commonType(common, values.back().type);
  }
  QStringList texts;
  for (const Written& each : values) texts << as(each, common).sql;
  return {called("coalesce", texts), common};
}

/// Null when there is no such table, view or function.
Written Calls::objectId() {
  if (call_.args[0]->form != Expr::Form::String) fail(u"Tên phải là một chuỗi"_s);
  QString name = call_.args[0]->name.section(u'.', -1);
  name.remove(u'[').remove(u']');
  if (!writer_.schema_.routine(name).isEmpty()) return {u"1"_s, kInt};
  return {
      u"(SELECT rowid FROM sqlite_schema WHERE type IN ('table', 'view') AND name = %1 COLLATE NOCASE)"_s.arg(
          quoted(name)),
      kInt};
}

std::optional<Written> Calls::aggregate() {
  const QString& name = call_.name;
  const bool ranking = std::any_of(std::begin(kRankings), std::end(kRankings),
                                   [&](const char* known) { return name == QLatin1String(known); });
  if (ranking) {
    if (!call_.windowed || !call_.args.empty()) fail(u"Hàm \"%1\" cần OVER"_s.arg(name));
    return Written{name + u"()"_s + window(), {Kind::BigInt}};
  }
  if (name != u"count" && name != u"sum" && name != u"avg" && name != u"min" && name != u"max")
    return std::nullopt;
  if (call_.args.size() != 1) fail(u"Hàm \"%1\" nhận số tham số khác"_s.arg(name));

  if (writer_.summing_)
    writer_.source_.refuse(call_.at, u"Hàm tổng hợp không được nằm trong hàm tổng hợp hoặc GROUP BY"_s);

  Writer::Scope* const scope = writer_.scope_;
  const size_t strays = scope->strays_.size();
  Written made{{}, kInt};
  if (!call_.args[0]) {
    if (name != u"count") fail(u"Chỉ COUNT nhận *"_s);
    made.sql = u"count(*)"_s;
  } else {
    const QScopedValueRollback summing(writer_.summing_, !call_.windowed);
    Written inner = writer_.operand(*call_.args[0]);
    if (name != u"count" && inner.type.kind == Kind::Bit)
      writer_.source_.refuse(call_.at, u"Hàm \"%1\" không nhận kiểu bit, hãy CAST sang int"_s.arg(name));
    if (name == u"sum" || name == u"avg") inner = asNumber(std::move(inner));
    if (name != u"count") made.type = inner.type;
    if (name == u"sum" && inner.type.kind == Kind::Real) made.type = kFloat;
    if (name == u"sum" && inner.type.isInteger()) made.type = commonType(inner.type, kInt);
    made.sql = name + u'(' + (call_.distinct ? u"DISTINCT "_s : QString()) + collated(inner) + u')';
  }
  if (call_.windowed) {
    made.sql += window();
  } else {
    scope->strays_.resize(strays);
    scope->aggregated_ = true;
  }
  // The mean of whole numbers is a whole number.
  if (name == u"avg" && made.type.isInteger()) made.sql = u"CAST("_s + made.sql + u" AS INTEGER)"_s;
  return name == u"sum" ? inRange(made) : made;
}

QString Calls::window() {
  QStringList partition;
  for (const ExprPtr& each : call_.partition) partition << collated(writer_.operand(*each));
  QString sql = u" OVER ("_s;
  if (!partition.isEmpty()) sql += u"PARTITION BY "_s + partition.join(u", ");
  return sql + writer_.order(call_.order, {}) + u')';
}

/// dbo.name(…): the value that the function returns takes the place of the call, so that SQLite can use the
/// tables' indexes.
Written Calls::routine() {
  const SourceText text(writer_.schema_.routine(call_.name));
  const QString name = call_.qualifier + u'.' + call_.name;
  if (text.text().isEmpty())
    writer_.source_.fail(call_.at, u"Không có hàm \"%1\""_s.arg(name), Error::Kind::Failed);
  const Routine routine = Parser(text).routine();
  if (!routine.value || routine.params.size() != call_.args.size())
    fail(u"Hàm \"%1\" không dùng được như vậy"_s.arg(name));
  Writer inside(text, writer_.schema_);
  inside.aliasPrefix_ = writer_.aliasPrefix_ + u"in "_s;
  for (size_t i = 0; i < call_.args.size(); ++i) {
    const std::optional<Written> value = converted(arg(i), routine.params[i].type);
    if (!value) fail(u"Tham số %1 của hàm \"%2\" có kiểu khác"_s.arg(QString::number(i + 1), name));
    inside.setVariable(routine.params[i].name, *value);
  }
  return *converted(inside.value(*routine.value), routine.returns);
}

}  // namespace sql::tsql
