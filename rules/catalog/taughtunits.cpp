#include "rules/catalog/taughtunits.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/terms.h"
#include "rules/grades/book/openunits.h"
#include "sql/columntexts.h"
#include "system/clock.h"

namespace catalog {
namespace {

QString keyOf(const QString& classCode, const QString& unit) {
  return lookupKey(classCode) + '/' + lookupKey(unit);
}

/// Those in which most of their class have marks, be it of tests only.
QSet<QString> unitsWithMarks(const QStringList& students) {
  QHash<QString, int> balance;  // how many more have marks than have none
  for (const grades::StudentMarks& student : grades::loadMarks(students))
    for (const grades::PlannedUnit& planned : student.rules->plan) {
      const QString& code = planned.course.code;
      const bool hasMarks = std::ranges::any_of(student.major().unitsFor(code), [&](const QString& unit) {
        return std::ranges::any_of(student.marks(unit),
                                   [](const grades::MarkRow& row) { return row.value.has_value(); });
      });
      if (hasMarks)
        ++balance[keyOf(student.rules->code, code)];
      else if (!student.archived && student.takes(planned.course))
        --balance[keyOf(student.rules->code, code)];
    }
  balance.removeIf([](const auto& unit) { return *unit <= 0; });
  return {balance.keyBegin(), balance.keyEnd()};
}

}  // namespace

TaughtUnits::TaughtUnits(const QStringList& classes) {
  QStringList students;
  for (const auto& [major, ofMajor] : byMajor(classes)) {
    const Condition theirs = inClasses("mahs", ofMajor);
    students += sql::codesIn(db().query("select mahs from udeHoSoSV where " + theirs.sql, theirs.values));
  }
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select Malop, mahp, idcode from udeTKB where Tuan is null "
                    "and (isnull(MaGV, '') <> '' or hoanthanh = 1) and left(idcode, 5) <= "
                    "(select max(left(idcode, 5)) from udeKehoach where NgayBD <= ?) and Malop in " +
                        some.sql,
                    sql::Params{sys::today()} + some.values))
      terms_[keyOf(row.text(0), row.text(1))] += GetHocKyLop(row.text(2), row.text(0));
  if (!students.isEmpty()) withMarks_ = unitsWithMarks(students);
}

bool TaughtUnits::contains(const QString& classCode, const QString& unit, int term) const {
  return withMarks_.contains(keyOf(classCode, unit)) || isPlanned(classCode, unit, term);
}

bool TaughtUnits::isPlanned(const QString& classCode, const QString& unit, int term) const {
  return terms_.value(keyOf(classCode, unit)).contains(term);
}

QString stayingText(const StayingUnits& units) {
  return "Những học phần sau đang học hoặc đã học nên vẫn ở học kỳ cũ trong kế hoạch toàn trường:\n" +
         grades::unitLines(units) + "\nHọc phần nào chưa học thì xóa ở học kỳ cũ rồi chuyển lại.";
}

}  // namespace catalog
