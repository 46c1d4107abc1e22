#pragma once
#include <QStringList>

#include "rules/common/rights.h"

// For rules that write. Each throws a `Refusal` unless its comment holds.

/// The current user holds these bits on the command.
void requireRight(const QString& command, int bits);
/// The same for rights that he has from several commands.
void requireAmong(int rights, int bits);
void requireAdministrator();
/// The student or class is within the user's scope.
void requireScope(const QString& code);
/// The unit, major or class is the user's to keep (`mayKeep`).
void requireKeeping(const QString& code);
/// Students, or classes, within the user's scope whose records are not locked.
void requireStudents(const QStringList& students);
/// For the selection, as a group's lock closes its registration alone: applicants within the user's scope.
/// Who has a class by now is asked for as `requireStudents` does.
void requireApplicants(const QStringList& people);
/// Staff, or units, within the user's scope.
void requireStaff(const QStringList& staff);
