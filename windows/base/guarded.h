#pragma once
#include <functional>

#include "grid/grid.h"
#include "rules/common/messages.h"
#include "sql/action.h"

/// Tells why something isn't taken: beside the cell in which the user has just entered it, else in a box.
inline void tellRefusal(const QString& why) {
  if (!grid::Grid::refuse(why)) ShowErrorMsg(why);
}

/// Runs what a button, a box or an entry in a list sets off: a failure is shown with the tag, and false comes
/// back. Windows with tools have it as `ChildWindow::safely`.
inline bool guarded(const QString& tag, const std::function<void()>& action) {
  const sql::Action reading;
  try {
    action();
    return true;
  } catch (const Refusal& refusal) {
    tellRefusal(QString::fromUtf8(refusal.what()));
    return false;
  } catch (const std::exception& failure) {
    ShowError(failure, tag);
    return false;
  }
}
