#include "rules/grades/register/bans.h"

#include "rules/grades/book/openunits.h"

namespace grades {

QSet<QString> bannedFrom(const QString& unit, const QStringList& students) {
  return bannedFrom(unit, students, StudyRegister(students));
}

QSet<QString> bannedFrom(const QString& unit, const QStringList& students, const StudyRegister& entries) {
  QSet<QString> banned;
  QStringList again;
  for (const QString& student : students) {
    if (entries.entry(student, unit).state != Process::Banned) continue;
    if (retakesOf(student, unit, entries).isEmpty())
      banned += student;
    else
      again += student;
  }
  // The retake is for the next exam: the ban is from this one, as long as the class has it before it.
  return banned + awaitingExam(again, unit);
}

QStringList retakesOf(const QString& student, const QString& unit, const StudyRegister& entries) {
  QStringList registered;
  for (const auto& [code, entry] : entries.entriesOf(student).asKeyValueRange())
    if (code.startsWith(unit) && entry.retake) registered += code;
  return registered;
}

}  // namespace grades
