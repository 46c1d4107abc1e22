#pragma once
#include "rules/common/persons/studentmoves.h"

// Who moves into a class of a later intake may repeat terms that he has behind him.
namespace transcripts {

/// Those who moved there and have, in a term that their new class hasn't finished,
/// - failed a unit,
/// - been disciplined,
/// - had points added to their conduct or taken off, where it is assessed anew, or
/// - had something decided for them by the office.
QStringList mayRepeat(const MoveResult& move);

/// Students of one class repeat these terms: what the office decided for them overrules the marks no more,
/// their discipline doesn't count, and with their new class they study again what they have failed. Their
/// conduct is assessed anew where most of the class have no score yet and the school year isn't over; nothing
/// else is deleted. `command` is the one that moved them.
void repeatOpenTerms(const QStringList& students, const QString& command);

}  // namespace transcripts
