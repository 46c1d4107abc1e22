#pragma once
#include <QString>

/// A faculty's name as it follows the caption "Khoa:", so without that word of its own. In "Khoa học cơ bản"
/// the word belongs to the subject, and stays.
inline QString afterFacultyCaption(const QString& name) {
  const QString word = QStringLiteral("Khoa "), rest = name.mid(word.size());
  const bool isTitled = name.startsWith(word, Qt::CaseInsensitive) &&
                        !rest.startsWith(QStringLiteral("học"), Qt::CaseInsensitive);
  return isTitled ? rest : name;
}
