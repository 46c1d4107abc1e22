#pragma once
#include <QSet>

#include "rules/grades/register/studyregister.h"

namespace certificates {

/// What a list notes of those who don't sit a course unit's exam as the others do. Read once for the list.
class ExamNotes {
 public:
  enum class Wording : quint8 {
    Plain,
    ByMode,   ///< trade students get the reason, also when only their tests keep them away
    Signing,  ///< the same, and a word of its own for re-study under regulation 22
  };
  ExamNotes() = default;  ///< notes nothing
  ExamNotes(const QStringList& students, const QString& unit, Wording wording);

  /// The note with the student's remark after it, if there is one.
  QString addedTo(const QString& note, const QString& student, const QString& separator = "\n") const;

 private:
  QString unit_;
  Wording wording_ = Wording::Plain;
  grades::StudyRegister register_;
  QSet<QString> banned_;
  QSet<QString> examined_;        ///< of those whose exam was deferred
  QHash<QString, QString> bans_;  ///< by tests
};

}  // namespace certificates
