#pragma once
#include <QStringList>
#include <optional>

// A major is a category in Moodle, and each of its course units and graduation subjects a course.

namespace moodle {

/// The course of a graduation subject has the code "T", major, subject.
struct GraduationCourse {
  QString major, subject;

  QString code() const { return 'T' + major + subject; }
  /// Nothing for the code of a course unit.
  static std::optional<GraduationCourse> of(const QString& code);
};

/// A course unit or graduation subject of a major.
struct Unit {
  QString code, name, shortName;
  double credits = 0;
  int term = 0;       ///< 0 for a graduation subject
  qint64 course = 0;  ///< 0 while it isn't registered

  QString fullName() const { return code + '-' + name; }
};
/// Term by term, then the graduation subjects; none of a major without terms. What only the plans of running
/// classes have stands behind its term.
QList<Unit> unitsOfMajor(const QString& major);

/// A course that stands in Moodle under another name than its unit has now.
struct OtherName {
  QString code, stored, wanted;
};
QList<OtherName> otherNames(const QString& major, const QStringList& codes);

/// Makes the courses that are missing, and the major's category, all or none. A course that was left half
/// made is completed, one without a major becomes this major's, and those in `renamed` get their unit's
/// names.
void registerUnits(const QString& major, const QStringList& codes, const QStringList& renamed = {});

struct Course {
  qint64 id = 0;
  QString code, name, shortName;
};
/// The courses in the major's category, by name; nothing when it has none.
std::optional<QList<Course>> coursesOf(const QString& major);

}  // namespace moodle
