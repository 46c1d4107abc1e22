#pragma once
#include <QStringList>

// The course units of the curriculum from which one student is exempt.

namespace records {

struct Exemption {
  QString unit;
  bool exempt = false;
  QString reason;
};
/// Touches only these units. Refuses to exempt from one that is deferred or banned. Gives what `saveRegister`
/// has to remark.
QString saveExemptions(const QString& student, const QList<Exemption>& exemptions);

}  // namespace records
