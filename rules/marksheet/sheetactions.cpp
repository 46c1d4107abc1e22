#include "rules/marksheet/sheetactions.h"

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/marksheet/owners.h"
#include "rules/marksheet/testcolumns.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

using namespace grades;

namespace marksheet {
namespace {

/// The table of each major with its students among these.
void eachTable(const QStringList& students,
               const std::function<void(const QString&, const sql::InList&)>& use) {
  for (const auto& [major, ofMajor] : byMajor(students))
    for (const sql::InList& some : sql::inLists(ofMajor)) use(requireMarkTable(major), some);
}

void copyRegister(const QString& source, const QString& target, const QStringList& students) {
  const StudyRegister entries(students, source);
  QList<RegisterChange> changes;
  for (const QString& student : students) {
    const RegisterEntry from = entries.entry(student, source);
    if (from == RegisterEntry()) continue;
    changes.append({student, target, [from](RegisterEntry& entry) {
                      if (from.state != Process::Normal) entry.state = from.state;
                      if (from.restudy && !entry.restudy) entry.restudy.emplace();
                      if (from.retake && !entry.retake) entry.retake.emplace();
                      if (Absences missed = from.missed(); missed.total() > 0)
                        entry.recount(missed += entry.missedBefore, false);
                      if (!from.note.isEmpty()) entry.note = from.note;
                    }});
  }
  saveRegister(changes);
}

/// Those who take the unit with this group, class or cohort. With a class or cohort come those who study the
/// unit again there: they are shown where they do so.
QStringList shownWith(const QString& owner, const QString& unit, QStringList students) {
  const QSet<QString> elsewhere = studyElsewhere(unit, students, owner);
  students.removeIf([&](const QString& student) { return elsewhere.contains(student); });
  if (isGroup(owner)) return students;
  const Condition guests =
      Condition{"mahp = ? and Malop like ?", {unit, LiteralPattern(owner) + '%'}} && visibleCodes("Malop");
  return students + sql::codesIn(db().query("select mahs from udeHocLai where " + guests.sql, guests.values));
}

bool removeOldZeros(const MarkEntry& entry) {
  const QString done = "09.11.13" + entry.unit + entry.owner;
  if (entry.owner.size() != kClassCode || entry.unit.size() != kCourseUnitCode || GetConfig(done, "0") != "0")
    return false;
  sql::Transaction transaction(db());
  lockMarks({entry.owner});
  XoaDiemThiLai0(entry.owner, entry.unit);
  SetConfig(done, "1");
  transaction.commit();
  return true;
}

bool DatDiem0CamThi(const MarkEntry& entry, const UnitSheet& sheet, const EntryGate& gate) {
  const MarkColumn *first = sheet.columnOfWeight(Lan::First), *second = sheet.columnOfWeight(Lan::Second);
  if (!first) return false;
  QList<MarkEdit> zeros;  // none for a deferred exam, which is still to be sat
  for (const MarkLine& line : sheet.lines())
    for (const MarkColumn* sitting : {first, line.verdict.tag == "HL" ? second : nullptr})
      if (sitting && !line.verdict.tag.isEmpty() && line.state != Process::Deferred &&
          !sheet.hasOtherResultStored(line) && !sheet.stored(line.student, sitting->key) &&
          gate.refusal(line, *sitting).isEmpty())
        zeros.append({line.student, sitting->key, 0});
  if (zeros.isEmpty()) return false;
  QStringList students;
  for (const MarkEdit& zero : std::as_const(zeros)) students += zero.student;
  const Remarks archived = archivedAmong(students);  // whose papers tell their marks as they are
  zeros.removeIf([&](const MarkEdit& zero) { return archived.contains(zero.student); });
  const auto audit = [&](const MarkEdit& edit, std::optional<double>) {
    const bool restudies = sheet.line(edit.student).verdict.tag == "HL";
    return (restudies ? "Update D=0 cho HOC LAI" : "Update D=0 cho THI LAI") + edit.student;
  };
  storeMarks(entry, zeros, {.audit = audit, .barred = true});
  return !zeros.isEmpty();
}

void LuuGhiChu(const MarkEntry& entry, const QMap<QString, QString>& notesByStudent,
               const QMap<QString, QString>& seenNotes) {
  if (notesByStudent.isEmpty()) return;
  const EntryGate gate(entry, notesByStudent.keys());
  Joining joining;
  QList<RegisterChange> changes;
  for (const auto& [student, note] : notesByStudent.asKeyValueRange()) {
    refuseFor(gate.refusal(MarkLine{.student = student}));
    changes.append({student, entry.unit,
                    [&joining, name = gate.nameOf(student), seen = seenNotes.value(student),
                     now = note](RegisterEntry& stored) mutable {
                      joining.layTyped(seen, now, stored.note, name + " - Ghi chú");
                      stored.note = now;
                    }});
  }
  saveRegister(changes, joining);
}

}  // namespace

QList<MarkLine> storeEntries(const MarkEntry& entry, const QList<MarkEdit>& edits,
                             const QMap<QString, QString>& notesByStudent, const StoreOptions& options,
                             const QMap<QString, QString>& seenNotes) {
  sql::Transaction transaction(db());
  QList<MarkEdit> marks = edits;
  QMap<QString, QString> notes = notesByStudent;
  for (const QString& student : options.replacing.kept) notes.remove(student);
  if (!notes.isEmpty()) {  // marks alone are looked after by their store
    QStringList edited = notes.keys();
    for (const MarkEdit& edit : std::as_const(marks)) edited += edit.student;
    const Remarks gone = EntryGate(entry, edited).whoIsGone(options.nameOf);
    const QSet<QString> passed = passedOver(gone, edited, options.nameOf);
    marks = without(passed, marks);
    for (const QString& student : passed) notes.remove(student);
  }
  LuuGhiChu(entry, notes, seenNotes);
  adoptTests(entry, marks);
  const QList<MarkLine> lines = storeMarks(entry, marks, options);
  transaction.commit();
  return lines;
}

QSet<QString> columnsOnWeb(const MarkEntry& entry, const QStringList& students) {
  QSet<QString> columns;
  eachTable(shownWith(entry.owner, entry.unit, students), [&](const QString& table, const sql::InList& some) {
    for (const sql::Row row : db().query("select maheso from " + table + " where mahs in " + some.sql +
                                             " and mahp = ? group by maheso having " + kShownOnWeb,
                                         some.values + sql::Params{entry.unit}))
      columns += columnKey(row.text(0));
  });
  return columns;
}

void LuuViewWeb(const MarkEntry& entry, QStringList students, bool wholeCohort,
                const QList<WebChange>& changes, const QString& heading) {
  constexpr int kCohortCode = 7;
  if (changes.isEmpty()) return;
  sql::Transaction transaction(db());
  requireRight(entry.command, Right::Edit);
  const QString owner = wholeCohort ? entry.owner.left(kCohortCode) : entry.owner;
  if (!isGroup(owner)) students = studentsOf(owner);
  students.removeIf([](const QString& student) { return !maySee(student); });
  students = shownWith(owner, entry.unit, students);
  QString audit = (wholeCohort ? "(KHÓA) Lưu viewweb: " : "(LỚP) Lưu viewweb: ") + heading + ": ";
  for (const WebChange& change : changes) {
    eachTable(students, [&](const QString& table, const sql::InList& some) {
      db().exec("update " + table + " set viewWeb = ? where mahp = ? and maheso = ? and mahs in " + some.sql,
                sql::Params{change.shown, entry.unit, change.column} + some.values);
    });
    audit += "Cot: " + change.caption + " = " + (change.shown ? "1" : "0") + "| ";
  }
  WriteAudit(audit);
  transaction.commit();
}

QStringList PasteDiem(const MarkEntry& entry, const QString& source, const QStringList& students) {
  if (source.isEmpty() || source == entry.unit || students.isEmpty()) return {};
  sql::Transaction transaction(db());
  const sql::Lock first(db(), "study register");  // in the order in which the register takes the two
  lockMarks(students);
  refuseFor(EntryGate(entry, {}).refusal());
  copyTests(entry, source);

  const UnitSheet target(entry.unit, entry.owner, students), copied(source, entry.owner, students);
  const EntryGate gate(entry, students);
  const MarkRows from(students, {source});
  const QSet<QString> elsewhere = studyElsewhere(entry.unit, students, entry.owner);
  const Remarks archived = archivedAmong(students);  // whose papers tell their marks as they are
  QStringList taken, leftOut;
  for (const MarkLine& line : target.lines()) {
    bool open = gate.refusal(line).isEmpty() && maySee(line.student) && !elsewhere.contains(line.student) &&
                !archived.contains(line.student);
    for (const MarkRow& row : from.rows(line.student, source)) {
      const MarkColumn* known = target.column(row.component);
      const MarkColumn column =
          known ? *known : MarkColumn{columnKey(row.component), row.component, double(row.lan)};
      if (!row.value) continue;
      refuseFor(gate.refusal(column));
      open = open && gate.refusal(line, column).isEmpty();
    }
    for (const MarkColumn& column : target.columns())
      if (line.marks.contains(column.key)) open = open && gate.refusal(line, column).isEmpty();
    (open ? taken : leftOut) += line.student;
  }

  copyRegister(source, entry.unit, taken);  // a re-study sets the marks aside that stood here
  UnitSheet sheet(entry.unit, entry.owner, taken);
  for (const QString& student : std::as_const(taken))
    if (const Marks typed = copied.typed(student); !typed.isEmpty()) sheet.replace(student, typed);
  sheet.save();
  renewResults({{entry.unit, taken}});
  WriteAudit("Paste điểm " + entry.owner + ": " + source + " -> " + entry.unit);
  transaction.commit();
  return leftOut;
}

bool tidySheet(const MarkEntry& entry, const UnitSheet& sheet, const EntryGate& gate) {
  if (sheet.columns().isEmpty() || !gate.refusal().isEmpty()) return false;
  const auto computedRetake = [](const MarkColumn& column) {
    return column.isComputed() && column.isExam() && column.weight != Lan::First;
  };
  const bool removed = std::ranges::any_of(sheet.columns(), computedRetake) && removeOldZeros(entry);
  // Absences are judged by today's limits, so marks that are closed stay as they were decided.
  return DatDiem0CamThi(entry, sheet, gate.unasked()) || removed;
}

bool hasComponentLayout() {
  return db().value("select count(*) from udeGridRong where Tenmau = 'InbangdiemThanhPhan'").flag();
}

}  // namespace marksheet
