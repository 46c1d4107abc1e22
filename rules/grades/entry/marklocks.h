#pragma once
#include <QHash>
#include <QStringList>

// Mark columns that are closed for entry.

namespace grades {

enum class Study : quint8 { First = 1, Again = 2 };

struct MarkLock {
  QString classCode;  ///< class or course-unit group
  QString unit;
  QString component;  ///< of an added test its key, with or without the caption
  /// Counts only where the school locks marks teacher by teacher. A lock without one then holds for everybody
  /// who has none of his own, open or closed.
  QString teacher;
  Study study = Study::First;
  bool locked = false;
  bool operator==(const MarkLock&) const = default;
};

/// Writes locks, though its name says "get", with the time and the account that made them. A lock is the same
/// whatever the training plan under which it was made, which may be empty. A column that is opened goes back
/// to the teachers who had it. It tests no right: windows go through marksheet/columnlocks.h.
void GetMaDiemLopHP(const QString& plan, const QList<MarkLock>& locks, const QString& account);

/// The school locks marks teacher by teacher.
bool locksByTeacher();

/// The closed columns of some classes, read once: of one course unit, or of all.
class ClosedColumns {
 public:
  explicit ClosedColumns(const QStringList& classes, const QString& unit = {});
  bool IsDiemLocked(const QString& classCode, const QString& unit, const QString& component,
                    const QString& teacher, Study study) const;
  bool isClosed(const MarkLock& lock) const;  ///< whatever the lock itself says
  bool isClosedForAnybody(const MarkLock& lock) const;

 private:
  bool byTeacher_;
  QHash<QString, bool> locked_;  ///< by what tells one lock from another
  QSet<QString> lockedForSome_;  ///< the same without the teacher
};

}  // namespace grades
