#pragma once
#include <QtGlobal>

namespace sql {

/// One step of the user: a command, a click, a typed cell. While one lives, what was asked before is answered
/// from memory, so that an action reads a setting, a right or a formula once, however many parts of the
/// program want it. Nobody has to keep a copy or to announce a change:
///
/// - a table that this program writes is asked for anew;
/// - so is everything when a transaction or a lock begins, for what is read there decides what is written;
/// - and everything when the program waits for its user, as in a dialog, and at the next action.
///
/// One inside another is the same action. It belongs to its thread.
class Action {
  Q_DISABLE_COPY_MOVE(Action)
 public:
  Action();
  ~Action();

  /// For those who keep what they read in a form of their own: 0 outside an action, and another number
  /// whenever everything is asked anew. `Connection::lastWrite` tells of the written tables.
  static qint64 moment();
};

}  // namespace sql
