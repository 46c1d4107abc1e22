#pragma once
#include <map>

#include "rules/common/persons/addedtests.h"
#include "rules/common/persons/markcopies.h"
#include "rules/grades/book/markbook.h"
#include "rules/grades/formulas/markrow.h"

// The rows of the mark tables as those who write them need them. Nothing here tests a right or a lock: marks
// are stored through markstore.h.

namespace grades {

/// Rows of some students under some codes (course units, "TN", "RLHK" ...), read with one statement for each
/// major, and the changes to them, written with three.
class MarkRows {
 public:
  /// Reads the rows, and with them the `tests` of which only the owners are known (`AddedTests::awaitedFor`).
  MarkRows(const QStringList& students, const QStringList& codes, AddedTests* tests = nullptr);

  const UnitMarks& rows(const QString& student, const QString& code) const;
  /// The marks of a course unit by column, or those of an earlier study, which lie `aside` under such a code.
  Marks marks(const QString& student, const QString& unit, const QString& aside = {}) const;

  /// Makes `row` the only one that `is` holds for; nothing removes them all.
  void put(const QString& student, const QString& code, const std::function<bool(const MarkRow&)>& is,
           const std::optional<MarkRow>& row);
  /// The same for a column; an empty mark leaves no row.
  void put(const QString& student, const QString& code, const QString& key, int lan,
           std::optional<double> mark);
  /// What a student's rows are instead: some of those that were read.
  void replace(const QString& student, const QString& code, UnitMarks rows);
  /// Writes what differs from what was read. Once. New marks of a course unit are as visible on the web as
  /// their column is, on the sheet of this class or study group; without one, in the students' classes and
  /// groups. Gives the number of marks that were added, changed or removed, or got another result.
  int save(const QString& owner = {}) const;

 private:
  using Place = std::pair<QString, QString>;  ///< student and code
  std::map<Place, UnitMarks> read_, changed_;
};

}  // namespace grades
