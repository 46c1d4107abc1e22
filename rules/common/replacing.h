#pragma once
#include <QMap>
#include <QSet>
#include <functional>

#include "rules/common/messages.h"

// Marks that an entry would put others in place of, and that nothing brings back. The rule that writes finds
// them, and the user decides.

/// What the user decided, by student.
struct Replacing {
  QSet<QString> allowed;
  QSet<QString> kept;  ///< nothing of the action reaches these students
};

/// Thrown by a rule before anything is written for good.
class WouldReplace : public Refusal {
 public:
  /// Without `nameOf` the question has the names of their records.
  WouldReplace(const QString& what, const QMap<QString, QString>& marksByStudent,
               const std::function<QString(const QString& student)>& nameOf = {});
  const QSet<QString> students;
};

/// Runs an action, which is begun anew with the user's answer when it would replace something: one question,
/// unless a colleague brings more into its way meanwhile. Gives what was decided.
Replacing askBeforeReplacing(const std::function<void(const Replacing& decided)>& action);
