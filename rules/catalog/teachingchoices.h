#pragma once
#include <QHash>
#include <QStringList>

#include "widgets/comboitem.h"

// Which teachers registered to teach which course units.

namespace catalog {

/// The staff of a faculty by given name. Columns: code.
ui::ComboItems teachersOf(const QString& faculty);

/// The teachers who registered to teach the course units of a faculty, by unit.
QHash<QString, QStringList> teachersOfUnits(const QString& faculty);

void registerTeacher(const QString& teacher, const QString& courseUnit, bool teaches);

}  // namespace catalog
