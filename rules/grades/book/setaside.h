#pragma once
#include <QStringList>

#include "rules/common/codes.h"

namespace grades {

/// The marks of a first study are set aside under this unit. Their own stands behind the component:
/// "KD01 1010001". Of whoever studies a unit a third time, those of the second lie under "LAN2", and so on.
inline constexpr char kSetAside[] = "LAN1";
inline bool isSetAside(const QString& unit) {
  return unit.size() == 4 && unit.startsWith(QLatin1String("LAN"));
}

/// All such units.
inline QStringList placesAside() {
  QStringList places;
  for (int study = 1; study <= 9; ++study) places += "LAN" + QString::number(study);
  return places;
}

/// Takes the unit off such a component.
inline QString takeUnit(QString& component) {
  const QString unit = component.right(kCourseUnitCode);
  component.chop(std::min<qsizetype>(kCourseUnitCode + 1, component.size()));
  return unit;
}

}  // namespace grades
