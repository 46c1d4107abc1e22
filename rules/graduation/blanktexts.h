#pragma once
#include <QHash>
#include <QStringList>

// What stands on a student's diploma, certificate or card.

namespace graduation {

/// By the field's number in the designer (blankfields.h). Fields that nothing is known for are
/// empty.
using BlankTexts = QStringList;

/// Of all these students at once; a code without a record is left out.
QHash<QString, BlankTexts> blankTexts(const QStringList& students);

}  // namespace graduation
