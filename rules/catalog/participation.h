#pragma once
#include "rules/common/persons/listedstudents.h"

// Who of a class or major has joined which study group of a course unit.

namespace catalog {

struct Participation {
  struct Student : ListedStudent {
    QStringList groups;      ///< codes, in the order of `Participation::groups`
    QString progress, note;  ///< of the last of them
  };
  QStringList groups;  ///< codes of the unit's groups
  QList<Student> students;
};
/// The students whose codes begin with the node's, within the filters of the main window and without those of
/// ended classes. Who has cancelled a group has joined it no more, unless the group's lists show him, too.
/// Three statements for any number of students.
Participation loadParticipation(const QString& unit, const QString& node);

}  // namespace catalog
