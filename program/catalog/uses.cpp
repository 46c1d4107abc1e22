#include "program/catalog/uses.h"

#include "program/common/database.h"

QStringList catalog::usesOf(const QString& code, std::span<const Use> places) {
  QStringList uses;
  for (const Use& place : places)
    if (const qint64 count = db().value(place.count, {code}).integer())
      uses += QString("%1 (%2)").arg(place.where).arg(count);
  return uses;
}
