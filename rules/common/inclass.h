#pragma once
#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/texts/texts.h"

/// The students of a class, by the column that holds their codes: those that begin with the class's. An index
/// finds them by `like`; `left(mahs, 10) = ...` would look at every student of the school. What is no class's
/// code has none, so that a write never takes a whole major.
inline Condition inClass(const QString& column, const QString& classCode) {
  const QString code = classCode.trimmed();
  return code.size() == kClassCode ? Condition{column + " like ?", {LiteralPattern(code) + '%'}} : anyOf({});
}

inline Condition inClasses(const QString& column, const QStringList& classCodes) {
  QList<Condition> each;
  for (const QString& code : classCodes) each += inClass(column, code);
  return anyOf(each);
}

/// Rows of the classes whose codes begin so, by the column that holds the class. One class is asked for by
/// its whole code: of two ranges the embedded file may follow the other one, through all classes. Study
/// groups are a faculty's; that their codes may begin like a major's means nothing.
inline Condition underCode(const QString& column, const QString& prefix) {
  if (prefix.size() == kClassCode) return {column + " = ?", {prefix}};
  const Condition under{column + " like ?", {prefix + '%'}};
  const bool ofMajor = prefix.size() >= kMajorCode && prefix.size() < kClassCode;
  return ofMajor ? under && Condition{"len(" + column + ") <= 10"} : under;
}
