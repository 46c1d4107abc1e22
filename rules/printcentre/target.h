#pragma once
#include <QStringList>

#include "rules/common/condition.h"

namespace printcentre {

/// What a paper is printed for. They are bits, as an item may serve several.
enum Kind : int { Nobody = 0, OneClass = 1, OneStudent = 2, StudentList = 4, OneOfStaff = 8, StaffList = 16 };

struct Target {
  Kind kind = Nobody;
  QStringList codes;  ///< the class, or the persons in the order in which they are printed

  // Within the user's scope; refused when nothing is left there.
  static Target ofClass(const QString& code);
  static Target ofStudents(QStringList students);

  static Target ofStaff(const QStringList& staff);

  /// The class, or that of the first student; empty for others.
  QString classCode() const;
  /// Of a class those whom the main window's filters let pass, in the order of its list.
  QStringList students() const;
  /// The rows of the students' classes; the column holds codes of students.
  Condition inItsClasses(const QString& column) const;
  /// "In theo lớp: CĐ CNTT 25A".
  QString title() const;
};

}  // namespace printcentre
