#pragma once
#include <QSet>
#include <QStringList>

// Mark columns that are closed for entry.

namespace grades {

enum class Study : quint8 { First = 1, Again = 2 };

struct MarkLock {
  QString classCode;  ///< class or course-unit group
  QString unit;
  QString component;
  QString teacher;  ///< counts only where the school locks marks teacher by teacher
  Study study = Study::First;
  bool locked = false;
};

/// Writes locks made under a training plan, one row for each column, with the time and the account that made them.
void GetMaDiemLopHP(const QString& plan, const QList<MarkLock>& locks, const QString& account);

/// The closed columns of some classes, read once.
class ClosedColumns {
 public:
  explicit ClosedColumns(const QStringList& classes);
  bool IsDiemLocked(const QString& classCode, const QString& unit, const QString& component, const QString& teacher,
                    Study study) const;

 private:
  bool byTeacher_;
  QSet<QString> keys_;
};

}  // namespace grades
