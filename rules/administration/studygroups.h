#pragma once
#include <QList>
#include <QString>

namespace administration {

struct StudyGroup {
  QString code, name, note;
  QString teacher;  ///< full name of who manages it
  QString year;     ///< "2025"
};
/// Open groups of a kind (category "N1") and a year, or of all, the years in their order. A teacher
/// gets those that he teaches.
QList<StudyGroup> openStudyGroups(const QString& kind = {}, const QString& year = {});

}  // namespace administration
