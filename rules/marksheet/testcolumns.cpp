#include "rules/marksheet/testcolumns.h"

#include "rules/common/accountscope.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/grades/formulas/formularecords.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/marksheet/owners.h"

using namespace grades;

namespace marksheet {
namespace {

constexpr int kMostTests = 10, kLongestCaption = 15;
constexpr int kFirstPlace = 5;       ///< a definition's `lan` is its column in the sheet
constexpr double kWithoutTests = 2;  ///< weight of the formulas that take none

QList<MarkColumn> testsOf(const UnitSheet& sheet) {
  QList<MarkColumn> tests = sheet.columns();
  tests.removeIf([](const MarkColumn& column) { return !column.isTest(); });
  return tests;
}

bool hasTest(const UnitSheet& sheet, int coefficient, const QString& title) {
  return std::ranges::any_of(sheet.columns(), [&](const MarkColumn& column) {
    return testCoefficient(column.key) == coefficient &&
           column.caption.compare(title, Qt::CaseInsensitive) == 0;
  });
}

/// The majors in whose mark tables an owner's tests are defined: a group's in those of all its students.
std::map<QString, QStringList> definedIn(const QString& owner, const QStringList& students) {
  return byMajor(isGroup(owner) ? students : QStringList(owner));
}

/// A test that comes or goes changes the means. Locked ones stay, unless they still follow an open test.
bool areMeansSettled(const UnitSheet& sheet, const EntryGate& gate) {
  const auto isClosed = [&](const MarkColumn& column) { return gate.isClosed(column); };
  const auto isClosedMean = [&](double weight) {
    const MarkColumn* mean = sheet.columnOfWeight(weight);
    return mean && isClosed(*mean);
  };
  return (isClosedMean(Lan::Assessment) || isClosedMean(Lan::Final)) &&
         std::ranges::all_of(testsOf(sheet), isClosed);
}

/// A sheet whose tests are about to change.
struct OpenSheet {
  explicit OpenSheet(const MarkEntry& entry)
      : entry(entry),
        students(everybodyOf(entry.owner, entry.unit)),
        transaction(db()),
        gate(entry, students) {
    lockMarks(isGroup(entry.owner) ? students : students + QStringList(entry.owner));
    sheet = UnitSheet(entry.unit, entry.owner, students);
    requireScope(entry.owner);
    refuseFor(gate.refusal());
    if (!mayChangeTests(sheet, gate)) throw Refusal("Không thêm được cột");
  }

  /// Puts these in place of the owner's definitions.
  void define(const QList<MarkColumn>& tests) const {
    QList<sql::Params> rows;
    for (const MarkColumn& test : tests)
      rows += {entry.owner, entry.unit, test.caption + test.key, kFirstPlace + rows.size()};
    for (const auto& [major, ofMajor] : definedIn(entry.owner, students)) {
      const QString table = requireMarkTable(major);
      db().exec("delete from " + table + " where mahs = ? and mahp = ?", {entry.owner, entry.unit});
      if (!rows.isEmpty())
        db().execMany("insert into " + table + " (mahs, mahp, maheso, lan) values (?, ?, ?, ?)", rows);
    }
  }

  /// A teacher who adds a column gets it for himself; anybody else gives it to all who teach there.
  void GhiCotGiangVien(const QList<MarkColumn>& added, const QString& removed = {}) const {
    const bool ownOnly = removed.isEmpty() && userScope().isOwnTeaching();
    sql::Recordset shares = db().query(
        "select * from udeTKB_GV where Cotdiem is not null and MaGV like ? and makh in "
        "(select ID from udeTKB where Malop = ? and mahp = ?)",
        {ownOnly ? gMaHs : "%", entry.owner, entry.unit});
    for (int row = 0; row < shares.rowCount(); ++row) {
      TeacherColumns columns(shares.row(row).text("Cotdiem"));
      if (!removed.isEmpty()) columns.remove(removed);
      for (const MarkColumn& test : added) columns.open(test.caption + test.key);
      shares.set(row, "Cotdiem", columns.text());
    }
    shares.update();
  }

  const MarkEntry entry;
  const QStringList students;
  sql::Transaction transaction;
  const EntryGate gate;
  UnitSheet sheet;
};

}  // namespace

bool mayChangeTests(const UnitSheet& sheet, const EntryGate& gate) {
  const Category* formula = findCategory(sheet.formulaCode());
  return !sheet.columns().isEmpty() && gate.refusal().isEmpty() && gate.addsTests() &&
         !(formula && formula->weight == kWithoutTests) && !areMeansSettled(sheet, gate);
}

QString freeTestTitle(const UnitSheet& sheet, int coefficient) {
  const QString usual = QString("HS%1").arg(coefficient);
  QString title = usual;
  for (int number = 2; hasTest(sheet, coefficient, title); ++number)
    title = usual + '-' + QString::number(number);
  return title;
}

QString ThemCotKiemTra(const MarkEntry& entry, const NewTests& wanted) {
  const QString title = wanted.title.trimmed(), prefix = wanted.coefficient == 1 ? "KDZZ" : "KD~~";
  if (title.isEmpty() || title.contains(',') || title.size() + (wanted.count > 1 ? 3 : 0) > kLongestCaption)
    throw Refusal("Tiêu đề cột dài từ 1 đến 12 ký tự và không có dấu phẩy.");
  OpenSheet open(entry);
  if (hasTest(open.sheet, wanted.coefficient, title)) throw Refusal("Đã có tên cột này");
  QList<MarkColumn> tests = testsOf(open.sheet), added;
  for (int serial = 0; serial < kMostTests && added.size() < wanted.count; ++serial)
    if (const QString key = prefix + QString::number(serial); !open.sheet.column(key))
      added.append(
          {.key = key, .caption = wanted.count == 1 ? title : title + '.' + QString::number(serial + 1)});

  const bool among = testCoefficient(wanted.before) == wanted.coefficient;
  const qsizetype place =
      among ? std::ranges::find(tests, wanted.before, &MarkColumn::key) - tests.begin() : tests.size();
  open.define(tests.first(place) + added + tests.sliced(place));
  open.GhiCotGiangVien(added);
  open.transaction.commit();
  return added.size() < wanted.count ? QString("Chỉ thêm được 10 cột hệ số %1").arg(wanted.coefficient)
                                     : QString();
}

void adoptTests(const MarkEntry& entry, const QList<MarkEdit>& edits) {
  QSet<QString> wanted;
  for (const MarkEdit& edit : edits)
    if (const QString key = columnKey(edit.column); testCoefficient(key) > 0) wanted += key;
  if (wanted.isEmpty()) return;
  QStringList owners{entry.owner};
  if (!isGroup(entry.owner)) owners += entry.owner.left(kMajorCode);
  const AddedTests defined = AddedTests::ofOwners(owners, {entry.unit});
  for (const QString& owner : std::as_const(owners))
    for (const AddedTest& test : defined.ofOwner(owner, entry.unit)) wanted -= test.key();
  if (wanted.isEmpty()) return;

  const QStringList students = everybodyOf(entry.owner, entry.unit);
  lockMarks(students);
  const QList<MarkColumn> tests = testsOf(UnitSheet(entry.unit, entry.owner, students));
  QList<sql::Params> rows;
  for (qsizetype i = 0; i < tests.size(); ++i)
    if (wanted.contains(tests[i].key))
      rows += {entry.owner, entry.unit, tests[i].caption + tests[i].key, kFirstPlace + i};
  for (const auto& [major, ofMajor] : definedIn(entry.owner, students))
    db().execMany("insert into " + requireMarkTable(major) + " (mahs, mahp, maheso, lan) values (?, ?, ?, ?)",
                  rows);
}

bool addUsualTests(const MarkEntry& entry, const UnitSheet& sheet, const EntryGate& gate) {
  if (!testsOf(sheet).isEmpty() || sheet.lines().isEmpty() || !mayChangeTests(sheet, gate.unasked()))
    return false;
  const int count = std::min(grades::extraColumnsOf(sheet.formulaCode()), kMostTests);
  if (count <= 0) return false;
  try {
    sql::Transaction transaction(db());
    lockMarks(everybodyOf(entry.owner, entry.unit));
    // A colleague may have opened the sheet at the same moment.
    if (testsOf(UnitSheet(entry.unit, entry.owner, {sheet.lines().first().student})).isEmpty())
      for (const int coefficient : {1, 2})
        ThemCotKiemTra(entry, {coefficient, QString("HS%1").arg(coefficient), count});
    transaction.commit();
  } catch (const Refusal&) {
    return false;  // somebody who sees only some of a group's members
  }
  return true;
}

void XoaCotKiemTra(const MarkEntry& entry, const QString& key) {
  OpenSheet open(entry);
  const MarkColumn* column = open.sheet.column(key);
  if (!column || !column->isTest()) throw Refusal("Cột này không thể xóa");
  refuseFor(open.gate.refusal(*column));
  QStringList changed;
  const QSet<QString> elsewhere = studyElsewhere(entry.unit, open.students, entry.owner);
  for (const QString& student : open.students) {
    if (!open.sheet.stored(student, key) || open.gate.gone().contains(student) || elsewhere.contains(student))
      continue;
    if (isGroup(entry.owner)) requireScope(student);
    refuseFor(open.gate.lockRefusal(open.sheet.line(student), *column));
    open.sheet.enter(student, *column, {});
    changed += student;
  }
  open.sheet.save();
  passOnToGraduation(entry.unit, open.sheet, changed);

  QList<MarkColumn> tests = testsOf(open.sheet);
  tests.removeIf([&](const MarkColumn& test) { return test.key == key; });
  open.define(tests);
  if (isGroup(entry.owner))  // its tests once stood under the major's code
    for (const auto& [major, ofMajor] : byMajor(open.students))
      db().exec(
          "delete from " + requireMarkTable(major) + " where mahs = ? and mahp = ? and right(maheso, 5) = ?",
          {major, entry.unit, key});
  open.GhiCotGiangVien({}, key);
  // The next test gets the key, and is another.
  db().exec("delete from udeDiemLock where Malop = ? and mahp = ? and right(MaDiem, 5) = ?",
            {entry.owner, entry.unit, key});
  WriteAudit("Xóa cột điểm " + column->caption + " - " + entry.owner + " - HP: " + entry.unit);
  open.transaction.commit();
}

void copyTests(const MarkEntry& entry, const QString& source) {
  const QStringList students = everybodyOf(entry.owner, entry.unit);
  const UnitSheet target(entry.unit, entry.owner, students);
  QList<MarkColumn> added = testsOf(UnitSheet(source, entry.owner, students));
  added.removeIf([&](const MarkColumn& test) { return target.column(test.key); });
  if (added.isEmpty()) return;
  OpenSheet open(entry);
  open.define(testsOf(open.sheet) + added);
  open.GhiCotGiangVien(added);
  open.transaction.commit();
}

}  // namespace marksheet
