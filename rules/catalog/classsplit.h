#pragma once
#include <QString>

namespace catalog {

/// Before students move into a class: if it has none, and some of them come from one of the same major and
/// cohort, that one is split, and the new class goes on as it was. It studies by the same plan, with the
/// units that are completed, and with the same locks on marks, conduct and records. Its teachers, days, rooms
/// and notes stay where both have the unit in a term; for what the old one has finished, its days hold. What
/// the old one hasn't begun with stays wholly as it is in the new one, once somebody has been given it there,
/// or if it is finished and most of those who come have marks in it. Nothing changes in a class that some of
/// them left since yesterday: it was a slip. Gives the class that was split, if any.
QString splitClass(const QStringList& students, const QString& to);

}  // namespace catalog
