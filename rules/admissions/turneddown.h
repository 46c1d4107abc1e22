#pragma once
#include <QMap>
#include <QStringList>

namespace admissions {

/// Applicants who aren't admitted while others of their group are: by code, as "Lê An (2010126K2101)". In a
/// group where nobody is ticked, nobody is turned down.
QMap<QString, QString> turnedDownAmong(const QStringList& applicants);

}  // namespace admissions
