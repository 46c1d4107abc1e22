#pragma once
#include "windows/base/commands.h"

/// For lists that read again under whatever the tree has chosen meanwhile: that node, or else the last one.
inline TreeChoice nodeNow(const TreeChoice& last) {
  const TreeChoice chosen = currentChoice();
  return chosen.code.isEmpty() || chosen.kind == "nh" ? last : chosen;
}
