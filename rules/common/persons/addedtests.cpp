#include "rules/common/persons/addedtests.h"

#include <algorithm>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/studentrows.h"

QString definesTest(const QString& table) {
  return QString("(%1.lan is not null and len(%1.maheso) > %2 and left(right(%1.maheso, %2), 2) = 'KD')")
      .arg(table)
      .arg(AddedTest::kKey);
}

AddedTests AddedTests::ofOwners(const QStringList& owners, const QStringList& units) {
  std::map<QString, QStringList> byMajor;
  QStringList groups;
  for (const QString& owner : owners)
    if (isGroup(owner))
      groups += owner.trimmed();
    else
      byMajor[owner.left(kMajorCode)] += owner;
  for (const sql::InList& some : sql::inLists(groups))
    for (const sql::Row row : db().query(
             "select distinct left(mahs, 5), malopHP from udeLopHocPhanCT where malopHP in " + some.sql,
             some.values))
      byMajor[row.text(0)] += row.text(1).trimmed();
  AddedTests tests;
  tests.read(byMajor, units);
  return tests;
}

AddedTests AddedTests::ofStudents(const QStringList& students, const QStringList& units) {
  AddedTests tests;
  std::map<QString, QStringList> byMajor;
  for (const QString& student : students) {
    QStringList& owners = byMajor[student.left(kMajorCode)];
    if (const QString own = student.left(kClassCode); !owners.contains(own)) owners += own;
  }
  for (auto& [major, owners] : byMajor) owners += major;
  const auto add = [&](const QString& student, const QString& owner, const QString& unit,
                       const QString& major) {
    if (!units.isEmpty() && !units.contains(unit)) return;
    QStringList& known = tests.elsewhere_[{student.left(kClassCode), unit}];
    if (known.contains(owner)) return;
    known += owner;
    byMajor[major] += owner;
  };
  for (const sql::Row row :
       StudentRows(students, "select mahs, malopHP from udeLopHocPhanCT where mahs %1 order by malopHP")) {
    const QString student = row.text(0).trimmed(), group = row.text(1).trimmed();
    add(student, group, group.left(kCourseUnitCode), student.left(kMajorCode));
  }
  for (const sql::Row row :
       StudentRows(students, "select mahs, Malop, mahp from udeHocLai where mahs %1 order by Malop")) {
    const QString host = row.text(1).trimmed();
    add(row.text(0).trimmed(), host, row.text(2).trimmed(), host.left(kMajorCode));
  }
  tests.read(byMajor, units);
  return tests;
}

void AddedTests::read(const std::map<QString, QStringList>& ownersByMajor, const QStringList& units) {
  // Of many units it is quicker, and within what a statement can carry, to read them all.
  constexpr int kMostUnits = 60;
  const sql::Params wanted(units.begin(), units.size() > kMostUnits ? units.begin() : units.end());
  const QString ofUnits = wanted.isEmpty() ? "" : " and t.mahp in (" + sql::placeholders(wanted.size()) + ')';
  for (auto [major, owners] : ownersByMajor) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    owners.removeDuplicates();
    for (const sql::InList& some : sql::inLists(owners))
      for (const sql::Row row : db().query("select t.mahs, t.mahp, t.maheso, t.lan from " + table +
                                               " t where " + definesTest("t") + " and t.mahs in " + some.sql +
                                               ofUnits + " order by t.lan, t.maheso",
                                           some.values + wanted)) {
        const AddedTest test{row.text(0).trimmed(), row.text(2).trimmed(), row.integer(3)};
        QList<AddedTest>& known = tests_[{test.owner, row.text(1).trimmed()}];
        if (std::ranges::find(known, test.key(), &AddedTest::key) == known.end()) known += test;
      }
  }
}

QList<AddedTest> AddedTests::ofOwner(const QString& owner, const QString& unit) const {
  const auto found = tests_.find({owner.trimmed(), unit});
  return found == tests_.end() ? QList<AddedTest>() : found->second;
}

QList<AddedTest> AddedTests::ofClass(const QString& classCode, const QString& unit) const {
  QStringList owners{classCode, classCode.left(kMajorCode)};
  if (const auto more = elsewhere_.find({classCode, unit}); more != elsewhere_.end()) owners += more->second;
  QList<AddedTest> tests;
  for (const QString& owner : std::as_const(owners))
    for (const AddedTest& test : ofOwner(owner, unit))
      if (std::ranges::find(tests, test.key(), &AddedTest::key) == tests.end()) tests += test;
  return tests;
}
