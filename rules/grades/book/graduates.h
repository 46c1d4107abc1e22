#pragma once
#include "rules/common/codes.h"
#include "rules/grades/book/markbook.h"

// What is settled about graduations, whatever happens to marks and catalogues afterwards.

namespace grades {

/// The code of a class, or of a student's, in capitals: an old database may have small letters in one table
/// or another.
inline QString classKey(const QString& code) { return code.left(kClassCode).toUpper(); }

/// The students of the classes whom the register has with a class that is recognised, or whom the office
/// refused though their marks sufficed; by student. `refused` takes all whose class there isn't recognised.
QHash<QString, Settled> settledOf(const QStringList& classes, QSet<QString>* refused = nullptr);

/// The subjects of the graduation exam that a class has, for those of the classes that have ended or have
/// students who are `settled`: those in which somebody has a mark. In a running class nobody may have sat one
/// yet; it stays unless more of the students are settled without it than still wait for it. By `classKey`.
QHash<QString, QSet<QString>> examinedSubjects(const QStringList& classes,
                                               const QHash<QString, Settled>& settled);

}  // namespace grades
