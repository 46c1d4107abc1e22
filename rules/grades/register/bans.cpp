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
  const QHash<QString, ExamCount> exams = countExam(unit, fellows);
  const QHash<QString, int> before = sittingsBefore(unit, students);
  QSet<QString> found;
  for (const StudentMarks& student : loadMarks(students, {.units = {unit}}))
    if (sittingsOf(student, unit) <= before.value(student.code) && !exams[fellows[student.code]].isOver())
      found += student.code;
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
