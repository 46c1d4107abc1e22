#include "sql/tsqltypes.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

struct TypeName {
  QLatin1String name;
  Kind kind;
};

// The first name of a kind is the one that is written.
constexpr TypeName kTypeNames[] = {
    {QLatin1String("varbinary"), Kind::Binary},  {QLatin1String("binary"), Kind::Binary},
    {QLatin1String("image"), Kind::Binary},      {QLatin1String("char"), Kind::Char},
    {QLatin1String("varchar"), Kind::VarChar},   {QLatin1String("nchar"), Kind::NChar},
    {QLatin1String("nvarchar"), Kind::NVarChar}, {QLatin1String("sysname"), Kind::NVarChar},
    {QLatin1String("text"), Kind::Text},         {QLatin1String("ntext"), Kind::NText},
    {QLatin1String("bit"), Kind::Bit},           {QLatin1String("tinyint"), Kind::TinyInt},
    {QLatin1String("smallint"), Kind::SmallInt}, {QLatin1String("int"), Kind::Int},
    {QLatin1String("integer"), Kind::Int},       {QLatin1String("bigint"), Kind::BigInt},
    {QLatin1String("money"), Kind::Money},       {QLatin1String("smallmoney"), Kind::Money},
    {QLatin1String("decimal"), Kind::Decimal},   {QLatin1String("numeric"), Kind::Decimal},
    {QLatin1String("real"), Kind::Real},         {QLatin1String("float"), Kind::Float},
    {QLatin1String("date"), Kind::Date},         {QLatin1String("smalldatetime"), Kind::SmallDateTime},
    {QLatin1String("datetime"), Kind::DateTime}, {QLatin1String("datetime2"), Kind::DateTime},
};

}  // namespace

std::optional<Type> typeNamed(QStringView name, int length, int scale) {
  for (const TypeName& known : kTypeNames) {
    if (name.compare(known.name, Qt::CaseInsensitive) != 0) continue;
    Type type{known.kind};
    if (type.kind == Kind::Text || type.kind == Kind::NText)
      type.length = -1;
    else if (known.name == QLatin1String("sysname"))
      type.length = 128;
    else if (type.isText())
      type.length = length;
    else if (type.kind == Kind::Decimal)
      type.length = scale;
    else if (type.kind == Kind::Money)
      type.length = 4;
    return type;
  }
  return std::nullopt;
}

QString nameOf(Type type) {
  for (const TypeName& known : kTypeNames)
    if (known.kind == type.kind) return known.name;
  return {};
}

QString declarationOf(Type type) {
  const QString name = nameOf(type);
  if (type.kind == Kind::Text || type.kind == Kind::NText) return name;
  if (type.isText()) return name + u"(%1)"_s.arg(type.length);
  if (type.kind == Kind::Decimal) return name + u"(38,%1)"_s.arg(type.length);
  return name;
}

Type typeDeclared(const QString& declaration) {
  const QString numbers = declaration.section(u'(', 1).section(u')', 0, 0);
  const bool any = numbers.trimmed().compare(u"max", Qt::CaseInsensitive) == 0;
  const int length = any ? -1 : numbers.section(u',', 0, 0).toInt();
  return typeNamed(declaration.section(u'(', 0, 0), length, numbers.section(u',', 1).toInt())
      .value_or(Type());
}

Type typeOf(const ColumnInfo& column) {
  const std::optional<Type> type = typeNamed(column.type, column.length, column.length);
  return type.value_or(Type());
}

ColumnInfo columnOf(const QString& name, Type type) {
  ColumnInfo info;
  info.name = name;
  info.type = nameOf(type);
  info.length = type.length;
  return info;
}

Type commonType(Type a, Type b) {
  if (a.isUnknown()) return b;
  if (b.isUnknown()) return a;
  Type common = a.kind >= b.kind ? a : b;
  if (a.isText() && b.isText())
    common.length = a.length < 0 || b.length < 0 ? -1 : std::max(a.length, b.length);
  else if (a.kind == Kind::Decimal || b.kind == Kind::Decimal)
    common.length = std::max(a.isNumber() ? a.length : 0, b.isNumber() ? b.length : 0);
  return common;
}

}  // namespace sql::tsql
