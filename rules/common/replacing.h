#pragma once
#include <QMap>
#include <QSet>
#include <functional>

#include "rules/common/messages.h"

// A tool that fills, numbers or renews something for many is meant for those who have nothing there yet, and
// so is an entry that others follow from. Whoever has something else is named with it, in the question that
// the tool asks anyway, if it has one. Return keeps it, and the tool does the rest. What a default or a
// formula has put there counts as nothing. Whatever writes finds them, and the user decides.

/// What the user decided, by student, or by whatever else the action calls those whom it reaches.
struct Replacing {
  QSet<QString> allowed;
  QSet<QString> kept;     ///< nothing of the action reaches these
  bool confirmed = true;  ///< the tool's own question has its answer
};

/// Thrown before anything is written for good.
class WouldReplace : public Refusal {
 public:
  /// Without `nameOf` the question has the names of the students' records.
  WouldReplace(const QString& what, const QMap<QString, QString>& having,
               const std::function<QString(const QString& student)>& nameOf = {});
  const QSet<QString> students;
};

/// Throws it for those about whom nothing is decided yet, and while the tool's own question isn't answered.
void requireDecided(const Replacing& decided, const QString& what, QMap<QString, QString> having,
                    const std::function<QString(const QString& student)>& nameOf = {});

/// Asks before what somebody has is given to somebody else. With data of the receiver's own it would be mixed
/// for good: the question says so, and Return says no.
bool askBeforeJoining(const QString& question, const QStringList& receiverHas);

/// Runs an action, which is begun anew with the user's answer when it would replace something: one question,
/// unless a colleague brings more into its way meanwhile. Gives what was decided. Where the tool has a
/// question of its own the action calls `requireDecided`; it doesn't go on when the user cancels that.
Replacing askBeforeReplacing(const std::function<void(const Replacing& decided)>& action,
                             const QString& question = {});
