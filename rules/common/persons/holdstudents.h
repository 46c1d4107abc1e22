#pragma once
#include <QStringList>

// Somebody else may move or delete the students whom a window shows. Their codes rest then (newcodes.h), so
// what the window still does reaches nobody else; whatever writes for students by their codes calls
// `holdStudents` first, which tells the user.

/// Inside a transaction: until it ends nobody moves or deletes these students. Refuses codes that are
/// nobody's (`NotMeant`, so that a list stores the others).
void holdStudents(const QStringList& students);

/// Among some codes those that no student has.
QStringList codesOfNobody(const QStringList& students);
/// What to tell the user about them.
QString codeGivenUp(const QString& code);
inline const QString kCodeGivenUp = "vừa được chuyển lớp hoặc bị xóa ở máy khác";
