#pragma once
#include <QScopedValueRollback>

#include "grid/rows.h"

namespace grid {

/// What Ctrl+Z takes back: the user's last actions. Every row that changes while one runs is kept as it was,
/// whether he typed there or the window filled something in. It is put back without asking the window or
/// telling it of single cells: what it would work out from the old text needn't be what stood there.
class History {
 public:
  /// Runs what the user does: an action of its own, or a part of the one that is under way.
  template <class Work>
  auto during(Work work) {
    const QScopedValueRollback inside(parts_, parts_ + 1);
    return work();
  }
  bool isDone() const { return parts_ == 0; }  ///< but for what the window does when it hears of the end
  bool beginEnd();                             ///< it hears of it now; false where nothing was changed
  void end(bool taken);                        ///< false where the user was refused
  bool inAction() const { return parts_ > 0 || ending_ > 0; }
  quint64 action() const { return action_; }  ///< later ones have larger numbers

  void keep(Row& row);                   ///< before it changes
  void keepEntry(Row& row, int column);  ///< before the user gives the cell a value
  void forget();

  bool isEmpty() const { return actions_.empty(); }
  /// A cell that changes now doesn't belong to an action: those before it can't be taken back any more.
  bool endsByWriting() const { return !inAction() && !takingBack_ && !isEmpty(); }
  /// Puts back what the last action has changed, but for the running numbers in that column: the list may be
  /// sorted since. Gives the row and column in which the user began.
  std::pair<const Row*, int> takeBack(int numbers);
  /// Runs what follows from that, such as new sums.
  template <class Work>
  void follow(Work work) {
    const QScopedValueRollback back(takingBack_, true);
    work();
  }

 private:
  struct Action {
    std::vector<std::pair<Row*, RowContent>> rows;  ///< as they were
    int column = 0;
  };
  std::vector<Action> actions_;
  Action running_;
  quint64 action_ = 1;
  int parts_ = 0, ending_ = 0;  ///< one inside the other
  bool changed_ = false;        ///< by the user, since the window heard of an end
  bool forgotten_ = false;      ///< what is under way can't be taken back
  bool takingBack_ = false;
};

}  // namespace grid
