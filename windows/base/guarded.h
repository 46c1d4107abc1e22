#pragma once
#include <functional>

#include "rules/common/messages.h"
#include "sql/action.h"

/// Runs what a button, a box or an entry in a list sets off: a failure is shown with the tag, and false comes
/// back. Windows with tools have it as `ChildWindow::safely`.
inline bool guarded(const QString& tag, const std::function<void()>& action) {
  const sql::Action reading;
  try {
    action();
    return true;
  } catch (const std::exception& failure) {
    ShowError(failure, tag);
    return false;
  }
}
