#pragma once
#include <QIcon>

namespace ui {

/// A picture of the program's own set in `icons/`, sharp at any size: "save", "print", "user" ...
/// Unknown names give an empty icon.
QIcon icon(const QString& name);

}  // namespace ui
