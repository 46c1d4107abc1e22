#pragma once
#include <QStringList>

/// The codes of a comma list, without blanks around them and without empty ones.
inline QStringList codesOf(const QString& list) {
  QStringList codes;
  for (const QString& code : list.split(u','))
    if (!code.trimmed().isEmpty()) codes += code.trimmed();
  return codes;
}
