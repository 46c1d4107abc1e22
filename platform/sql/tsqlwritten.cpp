#include "sql/tsqlwritten.h"

#include "sql/embeddeddates.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

Written computed(QString sql, Type type) { return {std::move(sql), type}; }

int longestText(Type type) {
  switch (type.kind) {
    case Kind::Bit:
      return 1;
    case Kind::TinyInt:
      return 3;
    case Kind::SmallInt:
      return 6;
    case Kind::Int:
      return 11;
    case Kind::BigInt:
      return 20;
    default:
      return 40;
  }
}

bool isNull(const Written& value) { return value.type.isUnknown() && value.sql == u"NULL"; }

std::optional<QString> dateConstant(const QString& text, int style) {
  const std::optional<Moment> moment = readMoment(text.toStdString(), style);
  return moment ? std::optional(QString::fromStdString(stored(*moment))) : std::nullopt;
}

}  // namespace

QString quoted(const QString& text) { return u'\'' + QString(text).replace(u"'"_s, u"''"_s) + u'\''; }

QString quotedName(const QString& name) { return u'"' + QString(name).replace(u"\""_s, u"\"\""_s) + u'"'; }

QString called(const char* function, const QStringList& args) {
  return QLatin1String(function) + u'(' + args.join(u", ") + u')';
}

Written textConstant(const QString& text) {
  Written made{quoted(text), {Kind::NVarChar, int(text.size())}};
  made.simple = true;
  made.constant = text;
  return made;
}

Written asText(Written value) {
  if (value.type.isText() || value.type.kind == Kind::Binary || isNull(value)) return value;
  if (value.constant && value.type.isNumber()) return textConstant(*value.constant);
  const Type type{Kind::NVarChar, value.type.isUnknown() ? -1 : longestText(value.type)};
  if (value.type.isInteger()) return computed(u"CAST(%1 AS TEXT)"_s.arg(value.sql), type);
  if (value.type.isDate()) return computed(called("date_text", {value.sql, u"0"_s}), type);
  if (value.type.kind == Kind::Money)
    return computed(called("number_text", {value.sql, u"0"_s, u"2"_s}), type);
  if (value.type.kind == Kind::Decimal && value.type.length >= 0)
    return computed(called("number_text", {value.sql, u"0"_s, QString::number(value.type.length)}), type);
  Written made = computed(called("text_of", {value.sql}), type);
  made.simple = value.simple && value.column.isEmpty();
  return made;
}

Written asNumber(Written value) {
  if (value.type.isNumber() || isNull(value)) return value;
  if (value.constant) {
    const QString text = value.constant->trimmed();
    bool whole = text.isEmpty(), number = false;
    if (!whole) text.toLongLong(&whole);
    if (!whole) text.toDouble(&number);
    if (whole || number) {
      Written made{text.isEmpty() ? u"0"_s : text, whole ? kInt : Type{Kind::Decimal, -1}};
      if (made.sql.startsWith(u'+')) made.sql.remove(0, 1);
      made.simple = true;
      made.constant = made.sql;
      return made;
    }
  }
  Written made = computed(called("number_of", {value.sql}), {Kind::Decimal, -1});
  made.simple = value.simple && value.column.isEmpty();
  return made;
}

Written asDate(Written value) {
  if (value.type.isDate() || isNull(value)) return value;
  if (value.constant && value.type.isText()) {
    if (const std::optional<QString> date = dateConstant(*value.constant, 0)) {
      Written made = textConstant(*date);
      made.type = kDateTime;
      return made;
    }
  }
  return computed(called("date_of", {value.sql}), kDateTime);
}

Written meeting(Written value, Type other) {
  const Type common = commonType(value.type, other);
  if (common.isDate()) return asDate(std::move(value));
  if (common.kind == Kind::Real && value.type.isUnknown() && !isNull(value))
    return computed(called("real_of", {value.sql}), common);
  if (common.kind == Kind::Float && value.type.kind == Kind::Real)
    return computed(called("widened", {value.sql}), common);
  if (common.isInteger() && !value.type.isNumber() && !isNull(value)) {
    bool small = false;
    if (value.constant) value.constant->toShort(&small);
    if (!small) return computed(called("number_beside", {value.sql, quoted(nameOf(common))}), common);
  }
  if (common.isNumber()) return asNumber(std::move(value));
  if (common.isText()) return asText(std::move(value));
  return value;
}

Written inRange(Written value) {
  if (!value.type.isInteger() || value.type.kind == Kind::BigInt) return value;
  return computed(called("integer_of", {value.sql, quoted(nameOf(value.type))}), value.type);
}

Written as(Written value, Type type) {
  const bool alreadyReal = value.type.kind == Kind::Float || value.type.kind == Kind::Real;
  value = meeting(std::move(value), type);
  if ((type.kind != Kind::Float && type.kind != Kind::Real) || alreadyReal || isNull(value)) return value;
  if (value.constant && value.type.isInteger()) return computed(value.sql + u".0"_s, type);
  return computed(u"CAST(%1 AS REAL)"_s.arg(value.sql), type);
}

std::optional<Written> converted(Written value, Type type, int style) {
  const Type from = value.type;
  if (isNull(value)) {
    value.type = type;
    return value;
  }
  if (type.isText()) {
    if (from.isDate())
      value = computed(called("date_text", {value.sql, QString::number(style)}), {Kind::NVarChar, 30});
    else
      value = asText(std::move(value));
    const int length = value.type.length;
    if (type.length >= 0 && (length < 0 || length > type.length)) {
      value.sql = called("substr", {value.sql, u"1"_s, QString::number(type.length)});
      value.constant.reset();
      value.collated = value.simple = false;
      value.column.clear();
    }
    if (type.isPadded() && type.length >= 0)
      value = computed(called("pad", {value.sql, QString::number(type.length), u"''"_s}), type);
    if (type.length < 0) type.length = length;
    value.type = type;
    return value;
  }
  if (type.isInteger()) {
    if (from.isDate()) return std::nullopt;
    if (from.isInteger() && from.kind <= type.kind) {
      value.type = type;
      return value;
    }
    return computed(called("integer_of", {value.sql, quoted(nameOf(type))}), type);
  }
  if (type.isNumber()) {
    if (from.isDate()) return std::nullopt;
    if (type.kind == Kind::Real && from.kind != Kind::Real)
      return computed(called("real_of", {value.sql}), type);
    if (type.kind == Kind::Decimal || type.kind == Kind::Money)
      return computed(called("decimal_of", {value.sql, QString::number(type.length)}), type);
    return as(std::move(value), type);
  }
  if (type.isDate()) {
    const auto date = value.constant && from.isText() ? dateConstant(*value.constant, style) : std::nullopt;
    if (date)
      value = textConstant(*date);
    else if (!from.isDate())
      value = computed(called("date_of", {value.sql, QString::number(style)}), kDateTime);
    if (type.kind == Kind::SmallDateTime && from.kind != Kind::SmallDateTime && from.kind != Kind::Date)
      return computed(called("minute_of", {value.sql}), type);
    if (type.kind == Kind::Date && from.kind != Kind::Date)
      return computed(u"substr(date_of(%1), 1, 10)"_s.arg(value.sql), type);
    value.type = type;
    return value;
  }
  value.type = type;
  return value;
}

QString assigned(Written value, const ColumnInfo& column) {
  const Type type = typeOf(column);
  if (isNull(value)) return value.sql;
  if (!type.isText()) {
    const std::optional<Written> made = converted(value, type);
    return made ? made->sql : value.sql;
  }
  if (type.length < 0) return asText(std::move(value)).sql;
  const bool number = value.type.isUnknown();
  if (!number) value = asText(std::move(value));
  if (value.constant && value.constant->size() <= type.length)
    return quoted(type.isPadded() ? value.constant->leftJustified(type.length) : *value.constant);
  const bool fits = !number && value.type.length >= 0 && value.type.length <= type.length;
  if (fits && (!type.isPadded() || (value.type.isPadded() && value.type.length == type.length)))
    return value.sql;
  return called(type.isPadded() ? "pad" : "fit",
                {value.sql, QString::number(type.length), quoted(column.name)});
}

QString collated(const Written& value) {
  return value.type.isText() && !value.collated ? value.sql + u" COLLATE vietnamese"_s : value.sql;
}

}  // namespace sql::tsql
