#pragma once
#include <QDate>
#include <QHash>
#include <QStringList>

// Whoever comes back from leave counts with 0 in each course unit whose exam his class has had without him,
// until the study-process register defers it.

namespace records {

/// The days on which archived students left, to be read before their return clears them. Who has come to
/// another class since gets an empty one: no exam there was his.
using DaysOfLeaving = QHash<QString, QDate>;
DaysOfLeaving daysOfLeaving(const QStringList& students);

/// By student the units that his class has sat since that day. Left out are those in which he has a mark of
/// the exam or a final one, an exemption or a ban, or which he studies again for another reason; and who is
/// still archived.
QHash<QString, QStringList> missedExams(const DaysOfLeaving& left);
/// Takes back what he was registered to study again, and lessons that he missed since that day. `command` is
/// the one that brought the students back.
void deferMissedExams(const DaysOfLeaving& left, const QString& command);

}  // namespace records
