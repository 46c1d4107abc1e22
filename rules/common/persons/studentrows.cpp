#include "rules/common/persons/studentrows.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"

namespace {

constexpr qsizetype kMostNamed = 1000;
constexpr qsizetype kMajorAndCohort = 7;

}  // namespace

sql::InList aroundStudents(const QStringList& students) {
  if (students.isEmpty()) return {"in (null)"};
  if (students.size() <= kMostNamed)
    return {"in (" + sql::placeholders(students.size()) + ')', {students.begin(), students.end()}};
  QStringList cohorts;
  for (const QString& student : students) cohorts += student.trimmed().left(kMajorAndCohort);
  // Only digits are sure to be sorted by the database as they are here.
  const auto isDigit = [](QChar letter) { return letter >= u'0' && letter <= u'9'; };
  if (!std::ranges::all_of(cohorts.join(QString()), isDigit)) return {"is not null"};
  cohorts.sort();
  return {"between ? and ?", {cohorts.first(), cohorts.last() + "zzzzzz"}};
}

StudentRows::StudentRows(const QStringList& students, const QString& select, const sql::Params& values) {
  if (students.isEmpty()) return;
  const sql::InList around = aroundStudents(students);
  read_ = db().query(select.arg(around.sql), values + around.values);
  QSet<QString> wanted;
  for (const QString& student : students) wanted.insert(lookupKey(student));
  for (const sql::Row row : read_)
    if (wanted.contains(lookupKey(row.text("mahs")))) rows_.push_back(row);
}
