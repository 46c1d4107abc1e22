#pragma once
#include <optional>

#include "rules/common/replacing.h"
#include "sql/recordset.h"

// What the students of a major study: course units by term, each with others that may replace it, and the
// components of the graduation exam. A specialisation (7 characters) has a curriculum of its own; its
// students belong to the classes of its major, so plans and marks are never its own.

namespace catalog {

struct Curriculum {
  QString major;
  int terms = 0;
  sql::Recordset units;       ///< rows of the curriculum, by term and order
  sql::Recordset details;     ///< the course units of these rows and of their alternatives
  sql::Recordset components;  ///< of the graduation exam; topics (`chuyende`) last
};

/// Four statements, whatever the size. Major "10101" or specialisation "1010102".
Curriculum loadCurriculum(const QString& major);

struct StudiedUnit {
  QString code;
  int term = 0;
  int order = 0;
  QStringList alternatives;
};

/// A subject or the topic of the graduation exam. Its marks are found by its number, which stays as it was
/// given first.
struct Component {
  qint64 id = 0;  ///< 0 until it is stored
  QString number;
  QString name, shortName;
  double credits = 0;
  double practice = 0;
  QString formula;  ///< category "KC"
  bool isTopic = false;
  int order = 0;
};

/// Stores the curriculum as it stands in the window, in one transaction; rows that are missing in the lists
/// stay. New components get their id. With another weight of a component, the exam's means of running classes
/// are stored anew. Refuses to drop an alternative in which classes that study the unit have marks. Throws
/// `WouldReplace` for another name of a component in which graduates have marks.
void saveCurriculum(Curriculum& curriculum, const QList<StudiedUnit>& units, QList<Component>& components,
                    const Replacing& replacing = {});

/// Marks that go with a course unit, or with a component of the graduation exam ("TN1").
int marksOfUnit(const QString& major, const QString& unit);

inline constexpr int kTopicNumber = 9;
/// The number of a new subject: behind the last one of the window, and behind all that have left marks or
/// exemptions in the major, which would become its own.
int nextSubject(const QString& major, int last);

/// The classes of the major that have a course unit in their plans.
struct PlansWithUnit {
  QStringList withResults;  ///< have ended, or have marks in it or in one that may replace it
  QStringList others;       ///< have still to study it
};
PlansWithUnit plansWithUnit(const QString& major, const QString& unit);

enum class Marks : bool { Keep, Delete };
/// Takes a course unit out of the curriculum and of the plans of the major's classes. With their marks, the
/// classes that have results in it keep the unit, too. Of the others those lose it that are `leaving`, or all
/// without such a list. The other rows stay as they were read, so that saving them still finds out what
/// somebody else has changed.
///
/// Refused whole when
/// - a class beyond the user's scope has the unit;
/// - classes have marks in one of its alternatives;
/// - the user may not type one of the marks that would go.
void deleteFromCurriculum(Curriculum& curriculum, const QString& unit, Marks marks,
                          const std::optional<QStringList>& leaving = {});
/// The exam's means of running classes are stored anew. Throws `WouldReplace` where graduates have marks in
/// it.
void deleteComponent(Curriculum& curriculum, qint64 id, Marks marks, const Replacing& replacing = {});

/// Adds what a major lacks of another's curriculum.
void copyCurriculum(const QString& from, const QString& to);

}  // namespace catalog
