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

}  // namespace shell
