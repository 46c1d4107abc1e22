#pragma once
#include <QHash>
#include <QStringList>
#include <map>

// The tests that teachers add to a mark sheet. A row of a mark table defines each, under the code of the
// sheet's owner: a class, a major, or a study group, which has one in the table of each of its members'
// majors. It holds the caption and behind it the key that the students' marks carry, and no mark.

/// Condition on the rows of a mark table: those that define tests. `table` is its name in the statement.
QString definesTest(const QString& table);

struct AddedTest {
  static constexpr int kKey = 5;  ///< letters: "KDZZ0" counts once, "KD~~0" twice

  QString owner;
  QString name;   ///< as teachers' shares and locks have it: "HS1KDZZ0"
  int place = 0;  ///< on the owner's sheet

  /// Whether the row defines the test; rows of marks have the key alone.
  bool isDefinition() const { return name.size() > kKey && key().startsWith("KD"); }
  QString key() const { return name.right(kKey).toUpper(); }
  QString caption() const { return name.chopped(kKey); }
};

/// Which tests are defined, for whoever shows, moves or cleans up marks.
class AddedTests {
 public:
  AddedTests() = default;
  /// The tests of some owners, in some course units or in all.
  static AddedTests ofOwners(const QStringList& owners, const QStringList& units = {});
  /// The tests that students may have marks in: of their classes and majors, of their study groups, and of
  /// the classes where they study a unit again.
  static AddedTests ofStudents(const QStringList& students, const QStringList& units = {});

  /// The same in two steps, for whoever reads these rows of the mark tables together with others: first only
  /// the owners are known, by major, and then the tests come in any order.
  static AddedTests awaitedFor(const QStringList& students, const QStringList& units);
  const std::map<QString, QStringList>& owners() const { return owners_; }
  struct Definition {
    QString unit;
    AddedTest test;
  };
  void take(QList<Definition> definitions);

  /// By their place on the owner's sheet.
  QList<AddedTest> ofOwner(const QString& owner, const QString& unit) const;
  /// What the students of a class may have marks in, each key once: first the class's own tests.
  QList<AddedTest> ofClass(const QString& classCode, const QString& unit) const;

 private:
  using Place = std::pair<QString, QString>;  ///< an owner or a class, and a course unit
  void read(const QStringList& units);

  std::map<QString, QStringList> owners_;
  std::map<Place, QList<AddedTest>> tests_;
  std::map<Place, QStringList> elsewhere_;  ///< by class, the other owners of its students' tests
};
