#pragma once
#include <QString>

/// What a code stands for where lists, plans, exams and payments take several kinds.
enum class CodeKind : quint8 { Other, Major, Class, Student, Group };

/// Tells by the code's length: 5 a major, 10 a class, 12 a student. A study group has 11 characters or more;
/// the database pads its codes to 13, which is what tells a long one from a student.
CodeKind kindOf(const QString& code);
inline bool isGroup(const QString& code) { return kindOf(code) == CodeKind::Group; }
