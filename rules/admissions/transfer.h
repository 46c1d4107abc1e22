#pragma once
#include <QList>
#include <QMap>
#include <QString>

// Applications that were made on the outside admissions site become applicants.

namespace admissions {

/// The names of those who were taken over and have no record any more, by application: it was deleted, or a
/// backup was restored that lacks it.
QMap<qint64, QString> deletedApplicants(const QList<qint64>& applications);

/// The names of those whom the group's major has this year in any case, by application: they came on paper
/// before, may be in a class by now, or have sent more than one. The first of theirs isn't among these.
QMap<qint64, QString> applicantsWhoAreThere(QList<qint64> applications, const QString& group);

struct OtherMajor {
  qint64 application;
  QString major;  ///< its name as the site has it
};
/// The applications, as far as they have no record yet, that ask for another major than the group's.
QList<OtherMajor> applicationsForOtherMajors(const QList<qint64>& applications, const QString& group);

struct Transfer {
  int taken = 0;
  int takenBefore = 0;  ///< these got no second record
  /// Why the site could not be told the new codes. Taking the same applications over again mends that.
  QString siteFailure;
};
/// All or none get a record in the group, in this order, and a line in their history; of those who were
/// deleted, or are there, only whoever comes `again`.
Transfer takeOverApplications(const QList<qint64>& applications, const QString& group,
                              const QList<qint64>& again = {});

}  // namespace admissions
