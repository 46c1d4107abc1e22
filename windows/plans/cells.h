#pragma once
#include <QDate>

#include "rules/common/texts/celltexts.h"
#include "rules/plans/planrows.h"
#include "windows/base/commands.h"

// What the windows of plans have in common.

namespace plans {

inline QDate dateIn(const QString& cell) { return QDate::fromString(cell, "dd/MM/yyyy"); }

/// What is chosen in the main window's tree now; `before` while nothing is.
inline TreeChoice chosenNode(const TreeChoice& before) {
  const TreeChoice now = currentChoice ? currentChoice() : TreeChoice();
  return now.code.isEmpty() ? before : now;
}
inline Node nodeOf(const TreeChoice& choice) { return {choice.code, choice.classes}; }

}  // namespace plans
