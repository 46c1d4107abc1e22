#pragma once
#include <QMap>

#include "rules/common/condition.h"

namespace admissions {

/// Applicants who aren't admitted while others of their group are, whatever a list shows. In a group where
/// nobody is ticked, nobody is turned down.
Condition turnedDown();
/// Which of these applicants are: by code, as "Lê An (2010126K2101)".
QMap<QString, QString> turnedDownAmong(const QStringList& applicants);

}  // namespace admissions
