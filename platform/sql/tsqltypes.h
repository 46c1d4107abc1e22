#pragma once
#include <QString>
#include <optional>

#include "sql/connection.h"

// The server's types, as far as they decide what a statement means.

namespace sql::tsql {

/// In the server's order of precedence: where two kinds meet, the lower one is converted to the higher.
enum class Kind : quint8 {
  Unknown,  ///< a parameter or Null: takes the type of whatever it meets
  Binary,
  Char,
  VarChar,
  NChar,
  NVarChar,
  Text,
  NText,
  Bit,
  TinyInt,
  SmallInt,
  Int,
  BigInt,
  Money,
  Decimal,
  Real,
  Float,
  Date,
  SmallDateTime,
  DateTime,
};

struct Type {
  Kind kind = Kind::Unknown;
  int length = 0;  ///< characters of a text, -1 for any number; digits after the point of a decimal

  bool isUnknown() const { return kind == Kind::Unknown; }
  bool isText() const { return kind >= Kind::Char && kind <= Kind::NText; }
  /// `text` and `ntext`, which a server keeps but doesn't compare or compute with.
  bool isLongText() const { return kind == Kind::Text || kind == Kind::NText; }
  bool isPadded() const { return kind == Kind::Char || kind == Kind::NChar; }
  bool isInteger() const { return kind >= Kind::Bit && kind <= Kind::BigInt; }
  bool isNumber() const { return kind >= Kind::Bit && kind <= Kind::Float; }
  bool isDate() const { return kind >= Kind::Date; }

  friend bool operator==(const Type&, const Type&) = default;
};

inline constexpr Type kInt{Kind::Int};
inline constexpr Type kFloat{Kind::Float};
inline constexpr Type kDateTime{Kind::DateTime};
inline constexpr Type kAnyText{Kind::NVarChar, -1};

/// The type that a name such as "nvarchar" or "smalldatetime" stands for; nothing for a name that the file
/// can't keep. `length` is what stands in brackets; `scale` the second number there.
std::optional<Type> typeNamed(QStringView name, int length = 0, int scale = 0);
/// The type that `declarationOf` wrote; unknown for an empty text.
Type typeDeclared(const QString& declaration);
/// "nvarchar", "int" ... in small letters.
QString nameOf(Type type);
/// The type as the file declares it: "nvarchar(50)", and "nvarchar(-1)" for any length.
QString declarationOf(Type type);

Type typeOf(const ColumnInfo& column);
ColumnInfo columnOf(const QString& name, Type type);

/// The type that two values are converted to where they meet in a comparison, a CASE or a UNION.
Type commonType(Type a, Type b);

}  // namespace sql::tsql
