#pragma once
#include <optional>

#include "grid/column.h"
#include "widgets/comboitem.h"

// In which form a column keeps what was typed, and what it takes for the same.

namespace grid {

/// Nothing when the column can't hold it.
std::optional<QString> inForm(const Column& column, const QString& typed);

/// With `Format("0")`: the table has no room for a fraction.
bool holdsInteger(const Column& column);

/// Numbers in the column's format.
QString asShown(const Column& column, const QString& text);

/// Whether two texts are one value there, however they are written. Where nothing can be typed, what a
/// spreadsheet has made of a number or date is, too.
bool isSameValue(const Column& column, const QString& text, const QString& other, bool isLocked);

/// The items that a text can mean: those of this name, else that of this code, else those whose name is
/// spelled another way, else those that are called so under a heading whose name follows theirs, as schools
/// under their provinces. Of namesakes a copied code chooses one.
QList<const ui::ComboItem*> findItems(const ui::ComboItems& items, const QString& typed, const QString& code);

}  // namespace grid
