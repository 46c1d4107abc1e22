#include "rules/grades/register/bans.h"

#include "rules/grades/book/openunits.h"
#include "rules/grades/register/studyplaces.h"

namespace grades {

QSet<QString> awaitingNewExam(const QString& unit, const QStringList& students) {
  const QHash<QString, StudyPlaces> places = placesOf(unit, students);
  QStringList placed = students;
  placed.removeIf([&](const QString& student) { return !places.contains(student); });
  QHash<QString, QString> fellows = fellowsOf(unit, placed);
  for (const QString& student : students)  // without a place yet he is alone
    if (!places.contains(student)) fellows[student] = student;
  QHash<QString, int> sat, waiting;  // by class or study group
  QSet<QString> examined;
  const QHash<QString, int> before = sittingsBefore(unit, fellows.keys());
  for (const StudentMarks& student : loadMarks(fellows.keys(), {.units = {unit}})) {
    const QString owner = fellows.value(student.code);
    if (sittingsOf(student, unit) > before.value(student.code)) {
      examined += student.code;
      ++sat[owner];
    } else if (!student.archived && GetLoaiMienThi(student, unit) != Process::Banned) {
      ++waiting[owner];
    }
  }
  QSet<QString> found;
  for (const QString& student : students) {
    const QString owner = fellows.value(student);
    const bool isOver = sat.value(owner) > 0 && sat.value(owner) >= waiting.value(owner);
    if (!examined.contains(student) && !isOver) found += student;
  }
  return found;
}

QSet<QString> bannedFrom(const QString& unit, const QStringList& students) {
  return bannedFrom(unit, students, StudyRegister(students));
}

QSet<QString> bannedFrom(const QString& unit, const QStringList& students, const StudyRegister& entries) {
  QSet<QString> banned;
  QStringList retaking, studyingAgain;
  for (const QString& student : students) {
    const RegisterEntry entry = entries.entry(student, unit);
    if (entry.state != Process::Banned) continue;
    if (retakesOf(student, unit, entries).isEmpty())
      banned += student;
    else
      (entry.restudy ? studyingAgain : retaking) += student;
  }
  // The retake is for the next exam: the ban is from this one, as long as it is still to come.
  return banned + awaitingExam(retaking, unit) + awaitingNewExam(unit, studyingAgain);
}

QStringList retakesOf(const QString& student, const QString& unit, const StudyRegister& entries) {
  QStringList registered;
  for (const auto& [code, entry] : entries.entriesOf(student).asKeyValueRange())
    if (code.startsWith(unit) && entry.retake) registered += code;
  return registered;
}

}  // namespace grades
