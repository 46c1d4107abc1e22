#pragma once
#include <QHash>
#include <QStringList>

#include "rules/grades/results/graduationresult.h"

// The whole course of one student, as the personal record shows it.

namespace records {

struct StudyResults {
  struct Unit {
    QString code, name, shortName;
    double credits = 0;
    bool hasSubstitutes = false;
    QHash<QString, double> marks;  ///< by component, added tests by their keys "KDZZ0"; in capitals
  };
  struct Term {
    QList<Unit> units;
    std::optional<int> conduct;
    std::optional<double> average;  ///< once its exams are over
  };
  struct Component {
    QString code, name, shortName;
    double weight = 0;
    std::optional<double> mark;
    bool retaken = false;
  };

  QString format;  ///< of the averages
  QList<Term> terms;
  std::optional<int> conduct;
  std::optional<double> average;  ///< once the course is over
  QList<Component> components;    ///< of the graduation exam
  grades::GraduationResult graduation;
};
StudyResults studyResultsOf(const QString& student);

/// Takes away all that a student has in these course units: marks, attendance, register rows and study
/// groups. Needs the rights to edit and to delete records, and to type each of the marks that go.
void HuyKetQua(const QString& student, const QStringList& units);

}  // namespace records
