#pragma once
#include <QString>

/// Whether the user may change what a command keeps about a course unit in a class or study group: holds the
/// command's right to edit, and is offered the unit there (`LoadHocPhanLop`; "TN" is the graduation exam).
/// Rights with the lowest bit set hold only where the user enters the marks.
bool mayEditUnit(const QString& command, const QString& classOrGroup, const QString& unit);
/// Whether a teacher teaches a study group; for others, whether somebody in it is within their scope.
bool maySeeGroup(const QString& group);
