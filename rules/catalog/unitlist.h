#pragma once
#include "rules/common/codes.h"
#include "widgets/comboitem.h"

// The list from which the windows of marks, attendance, exams and teaching hours choose a course unit of a
// class.

struct UnitList {
  int term = 0;             ///< of the class; 0 lists the whole plan
  bool graduation = false;  ///< graduation exams and their summary, for those who may see the whole class
  bool components = false;  ///< graduation components of the major
};

/// The units of a class's study plan that the user may work on, with those that may replace them. A shorter
/// code takes all classes that begin so, and a major without planned classes has its curriculum.
///
/// Texts: name, short name, credits, code, hours, theory, practice, term. The key is the unit's code, 13
/// blanks and the credits; the number 1 for general education, 2 for the others, 0 for the summary "TN".
ui::ComboItems LoadHocPhanLop(const QString& classCode, const UnitList& wanted = {});
QStringList unitListCaptions(const QString& classCode);
/// The course unit in such a key.
inline QString unitInKey(const QString& key) { return key.left(kCourseUnitCode).trimmed(); }
