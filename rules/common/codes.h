#pragma once
#include <QString>

// A student's code begins with the code of the class, that one with the code of the major, and that one with
// the code of the unit.
inline constexpr int kUnitCode = 3, kMajorCode = 5, kClassCode = 10, kStudentCode = 12;
inline constexpr int kCourseUnitCode = 7, kStaffCode = 7;
inline constexpr int kPaddedGroup = 13;  ///< a study group's with blanks behind it, as some columns keep it

/// The year of intake, which follows the major in the codes of classes, students and applicants: "23".
inline QString cohortOf(const QString& code) { return code.mid(kMajorCode, 2); }
/// The same as a number, 2023.
inline int cohortYear(const QString& code) { return 2000 + cohortOf(code).toInt(); }

/// Applicants, their groups, and the majors and units of the admissions have codes of their own.
inline bool isApplicant(const QString& code) { return code.startsWith('2'); }

// A training plan's code begins with the first year of its school year and the term, "20251".
/// What weekly timetable rows keep of it.
inline constexpr int kYearAndTerm = 5;
inline QString planYear(const QString& plan) { return plan.left(4); }
inline QString planTerm(const QString& plan) { return plan.mid(4, 1); }

/// What a code stands for where lists, plans, exams and payments take several kinds.
enum class CodeKind : quint8 { Other, Major, Class, Student, Group };

/// Tells by the code's length: 5 a major, 10 a class, 12 a student. A study group has 11 characters or more;
/// the database pads its codes to 13, which is what tells a long one from a student.
CodeKind kindOf(const QString& code);
inline bool isGroup(const QString& code) { return kindOf(code) == CodeKind::Group; }
