#pragma once
#include <QString>

#include "widgets/ribbon.h"

// Where each command stands on the screen. Captions, icons and windows come from the command registry; a key
// that has no window, or that the user may not give, is left out.

namespace shell {

QList<ui::RibbonTab> ribbonTabs();

enum class TreeKind : quint8 { Organisation, Admissions };
/// The popup of a tree node by its two-letter kind ("ko", "ng", "lo" ...); empty when it has none.
QList<ui::Tool> treePopup(TreeKind tree, const QString& nodeKind);

/// Of a study group in the left panel, and of a record in the clipboard list.
QList<ui::Tool> studyGroupPopup();
QList<ui::Tool> clipboardPopup();

/// The tools of the band over the windows.
QList<ui::Tool> commandBand();

/// What rights are given on: a command, or a right that belongs to no window of its own.
struct RightsEntry {
  QString key;
  QString caption;
  int rights;  ///< the `Right::Bits` that can be given
};
struct RightsGroup {
  QString caption;
  QList<RightsEntry> entries;
};
/// In the order of the ribbon; what only popups offer stands last.
QList<RightsGroup> rightsGroups();

}  // namespace shell
