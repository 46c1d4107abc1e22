#pragma once
#include <QHash>
#include <QStringList>

namespace catalog {

/// The teachers who registered to teach the course units of a faculty, by unit.
QHash<QString, QStringList> teachersOfUnits(const QString& faculty);

void registerTeacher(const QString& teacher, const QString& courseUnit, bool teaches);

}  // namespace catalog
