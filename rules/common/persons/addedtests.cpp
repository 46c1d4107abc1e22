#include "rules/common/persons/addedtests.h"

#include <algorithm>

#include "rules/common/cachedtable.h"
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
  AddedTests tests;
  QStringList groups;
  for (const QString& owner : owners)
    if (isGroup(owner))
      groups += owner.trimmed();
    else
      tests.owners_[owner.left(kMajorCode)] += owner;
  for (const sql::InList& some : sql::inLists(groups))
    for (const sql::Row row : db().query(
             "select distinct left(mahs, 5), malopHP from udeLopHocPhanCT where malopHP in " + some.sql,
             some.values))
      tests.owners_[row.text(0)] += row.text(1).trimmed();
  tests.read(units);
  return tests;
}

AddedTests AddedTests::ofStudents(const QStringList& students, const QStringList& units) {
  AddedTests tests = awaitedFor(students, units);
  tests.read(units);
  return tests;
}

AddedTests AddedTests::awaitedFor(const QStringList& students, const QStringList& units) {
  AddedTests tests;
  if (students.isEmpty()) return tests;
  QSet<QString> wanted;
  for (const QString& student : students) {
    wanted += lookupKey(student);
    QStringList& owners = tests.owners_[student.left(kMajorCode)];
    if (const QString own = student.left(kClassCode); !owners.contains(own)) owners += own;
  }
  for (auto& [major, owners] : tests.owners_) owners += major;
  const sql::InList around = aroundStudents(students);
  for (const sql::Row row : db().query(
           QString("select mahs, malopHP as host, left(malopHP, 7) as unit, 0 as again from "
                   "udeLopHocPhanCT where mahs %1 union all select mahs, Malop, mahp, 1 from udeHocLai "
                   "where mahs %1 order by again, host")
               .arg(around.sql),
           around.values + around.values)) {
    const QString student = row.text(0).trimmed(), host = row.text(1).trimmed(), unit = row.text(2).trimmed();
    if (!wanted.contains(lookupKey(student)) || (!units.isEmpty() && !units.contains(unit))) continue;
    QStringList& known = tests.elsewhere_[{student.left(kClassCode), unit}];
    if (known.contains(host)) continue;
    known += host;
    tests.owners_[(row.flag(3) ? host : student).left(kMajorCode)] += host;
  }
  for (auto& [major, owners] : tests.owners_) owners.removeDuplicates();
  return tests;
}

void AddedTests::read(const QStringList& units) {
  // Of many units it is quicker, and within what a statement can carry, to read them all.
  constexpr int kMostUnits = 60;
  const sql::Params wanted(units.begin(), units.size() > kMostUnits ? units.begin() : units.end());
  const QString ofUnits = wanted.isEmpty() ? "" : " and t.mahp in (" + sql::placeholders(wanted.size()) + ')';
  QList<Definition> definitions;
  for (const auto& [major, owners] : owners_) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    for (const sql::InList& some : sql::inLists(owners))
      for (const sql::Row row :
           db().query("select t.mahs, t.mahp, t.maheso, t.lan from " + table + " t where " +
                          definesTest("t") + " and t.mahs in " + some.sql + ofUnits,
                      some.values + wanted))
        definitions.append(
            {row.text(1).trimmed(), {row.text(0).trimmed(), row.text(2).trimmed(), row.integer(3)}});
  }
  take(std::move(definitions));
}

void AddedTests::take(QList<Definition> definitions) {
  std::ranges::stable_sort(definitions, {},
                           [](const Definition& one) { return std::pair(one.test.place, one.test.name); });
  for (const auto& [unit, test] : std::as_const(definitions)) {
    QList<AddedTest>& known = tests_[{test.owner, unit}];
    if (std::ranges::find(known, test.key(), &AddedTest::key) == known.end()) known += test;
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
