#include "rules/grades/register/bans.h"

#include "rules/common/database.h"
#include "rules/grades/book/openunits.h"

namespace grades {
namespace {

/// With whom students take a unit again, in a group or another class: the places of everybody there. Whoever
/// has none is alone.
QHash<QString, QStringList> companionsOf(const QString& unit, const QStringList& students) {
  const QString inGroups =
      "select m.mahs, m.malopHP from udeLopHocPhanCT m join udeLopHocPhanCT a on a.malopHP = m.malopHP "
      "where left(a.malopHP, 7) = ? and a.hoclai > 0 and isnull(a.Huy, 0) = 0 and isnull(m.Huy, 0) = 0 "
      "and a.mahs in ";
  const QString withClasses =
      " union select s.mahs, h.Malop from udeHocLai h join udeHoSoSV s on s.mahs = h.mahs or "
      "left(s.mahs, 10) = h.Malop where h.mahp = ? and h.mahs in ";
  QHash<QString, QStringList> places;
  for (const sql::InList& some : sql::inLists(students))
    for (const sql::Row row : db().query(inGroups + some.sql + withClasses + some.sql,
                                         sql::Params{unit} + some.values + sql::Params{unit} + some.values))
      places[row.text(0).trimmed()] += row.text(1).trimmed();
  for (const QString& student : students)
    if (!places.contains(student)) places[student] += student;
  return places;
}

}  // namespace

QSet<QString> awaitingNewExam(const QString& unit, const QStringList& students) {
  QSet<QString> found;
  if (students.isEmpty()) return found;
  const QHash<QString, QStringList> places = companionsOf(unit, students);
  QHash<QString, int> sat, waiting;  // by place
  QSet<QString> examined;
  for (const StudentMarks& student : loadMarks(places.keys())) {
    const bool isExamined = hasSat(student, unit, studiesAgain(student, unit));
    if (isExamined) examined += student.code;
    const bool waits = !student.archived && GetLoaiMienThi(student, unit) != Process::Banned;
    for (const QString& place : places.value(student.code))
      if (isExamined || waits) ++(isExamined ? sat : waiting)[place];
  }
  for (const QString& student : students)
    if (!examined.contains(student) && std::ranges::none_of(places.value(student), [&](const QString& place) {
          return sat.value(place) > 0 && sat.value(place) >= waiting.value(place);
        }))
      found += student;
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
