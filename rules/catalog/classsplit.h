#pragma once
#include <QString>

namespace catalog {

/// Before students move into an empty class: if some of them come from one of the same major and intake,
/// that old class is split, and the new one goes on as it was.
/// - The new class gets the old one's plan, completed units, and locks on marks, conduct and records.
/// - The new class keeps its teachers, days, rooms and notes where both have the unit in a term.
/// - For units that the old class has finished, the old days hold.
/// - Units that the old class hasn't begun stay wholly as they are in the new one if somebody teaches them
///   there, or if they are finished and most of those who come have marks in them.
/// - Nothing changes if some of those who come left the new class since yesterday: that was a slip.
/// Gives the old class, or nothing if none was split.
QString splitClass(const QStringList& students, const QString& to);

}  // namespace catalog
