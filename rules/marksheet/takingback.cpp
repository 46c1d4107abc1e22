#include "rules/marksheet/takingback.h"

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/marksheet/owners.h"
#include "sql/lock.h"

using namespace grades;

namespace marksheet {
namespace {

constexpr char kGraduation[] = "TN";
constexpr char kColumns[] = "mahp, maheso, lan, diem, diemK, ketqua, viewWeb";
enum : qsizetype { Unit, Component, Web = 6, Id };  // among them, and the row's number behind them

/// Rows that were written again have new numbers, and what the web shows of them isn't entered with marks.
bool sameRows(QList<sql::Params> one, QList<sql::Params> other) {
  for (QList<sql::Params>* rows : {&one, &other})
    for (sql::Params& row : *rows) row.resize(Web);
  return std::ranges::is_permutation(one, other);
}

StoredEntry::State read(const StoredEntry& action) {
  StoredEntry::State state;
  QStringList units{action.entry.unit};
  // A graduation subject's own sheet passes its mark on to that of the whole exam.
  if (isGraduationUnit(action.entry.unit)) units += kGraduation;
  const Condition ofUnits = oneOf("mahp", units);
  for (const auto& [major, students] : byMajor(action.students()))
    for (const sql::InList& some : sql::inLists(students))
      for (const sql::Row row :
           db().query(QString("select %1, ID, mahs from %2 where %3 and mahs in %4 order by ID")
                          .arg(kColumns, requireMarkTable(major), ofUnits.sql, some.sql),
                      ofUnits.values + some.values)) {
        sql::Params values;
        for (int column = 0; column <= Id; ++column) values += row[column];
        state.marks[row.text(Id + 1).trimmed()].append(values);
      }
  if (action.noted.isEmpty()) return state;
  const StudyRegister entries(action.noted, action.entry.unit);
  for (const QString& student : action.noted)
    state.notes.insert(student, entries.entry(student, action.entry.unit).note);
  return state;
}

/// In the order in which the register takes the two. The first mark in a study group's own column is stored
/// with that column for the majors of all its members.
void lockRows(const StoredEntry& action) {
  if (!action.noted.isEmpty()) sql::Lock(db(), "study register");
  const MarkEntry& entry = action.entry;
  lockMarks(action.students() +
            (isGroup(entry.owner) ? everybodyOf(entry.owner, entry.unit) : QStringList()));
}

void requireEntry(const StoredEntry& action, const EntryGate& gate) {
  const MarkEntry& entry = action.entry;
  if (entry.unit == kGraduation) {
    for (const QString& student : action.students()) refuseFor(gate.graduationRefusal(student));
    return;
  }
  const UnitSheet sheet(entry.unit, entry.owner, action.students());
  for (const QString& student : action.noted) refuseFor(gate.refusal(sheet.line(student)));
  for (const MarkEdit& edit : action.edits)
    if (const MarkColumn* column = sheet.column(edit.column))
      refuseFor(gate.refusal(sheet.line(edit.student), *column));
}

void requireUntouched(const StoredEntry& action, const StoredEntry::State& now, const EntryGate& gate) {
  QStringList changed;
  for (const QString& student : action.students())
    if (!now.isSame(action.after, student))
      changed += action.nameOf ? action.nameOf(student) : gate.nameOf(student);
  if (!changed.isEmpty())
    throw Refusal("Không lấy lại được, vì điểm đã được sửa sau đó: " + changed.join(", "));
}

void writeMarks(const StoredEntry& action, StoredEntry::State now) {
  struct Changes {
    QList<sql::Params> added, changed, removed;
  };
  std::map<QString, Changes> majors;
  for (const QString& student : action.students()) {
    Changes& changes = majors[student.left(kMajorCode)];
    QList<sql::Params>& rows = now.marks[student];
    for (const sql::Params& old : action.before.marks.value(student)) {
      const auto row = std::ranges::find_if(rows, [&](const sql::Params& other) {
        return other[Unit] == old[Unit] && other[Component] == old[Component];
      });
      if (row == rows.end()) {
        changes.added.append(old.first(Id) + sql::Params{student});
        continue;
      }
      if (row->first(Web) != old.first(Web)) changes.changed.append(old.first(Web) + sql::Params{(*row)[Id]});
      rows.erase(row);
    }
    for (const sql::Params& row : std::as_const(rows)) changes.removed.append(sql::Params{row[Id]});
  }
  for (const auto& [major, changes] : majors) {
    const QString table = requireMarkTable(major);
    if (!changes.removed.isEmpty()) db().execMany("delete from " + table + " where ID = ?", changes.removed);
    if (!changes.changed.isEmpty())
      db().execMany("update " + table +
                        " set mahp = ?, maheso = ?, lan = ?, diem = ?, diemK = ?, ketqua = ? where ID = ?",
                    changes.changed);
    if (!changes.added.isEmpty())
      db().execMany("insert into " + table + " (" + kColumns + ", mahs) values (?, ?, ?, ?, ?, ?, ?, ?)",
                    changes.added);
  }
}

void writeNotes(const StoredEntry& action) {
  QList<RegisterChange> changes;
  for (const QString& student : action.noted)
    changes.append(
        {student, action.entry.unit,
         [note = action.before.notes.value(student)](RegisterEntry& entry) { entry.note = note; }});
  saveRegister(changes);
}

}  // namespace

bool StoredEntry::State::isSame(const State& other, const QString& student) const {
  return notes.value(student) == other.notes.value(student) &&
         sameRows(marks.value(student), other.marks.value(student));
}

QStringList StoredEntry::students() const {
  QStringList students = noted;
  for (const MarkEdit& edit : edits) students += edit.student;
  students.removeDuplicates();
  return students;
}

void storeAsEntry(StoredEntry& action, const std::function<void()>& store) {
  sql::Transaction transaction(db());
  lockRows(action);
  action.before = read(action);
  store();
  action.after = read(action);
  ++gEntriesStored;
  transaction.commit();
  const auto isSame = [&](const QString& student) { return action.before.isSame(action.after, student); };
  action.noted.removeIf(isSame);
  action.edits.removeIf([&](const MarkEdit& edit) { return isSame(edit.student); });
}

void takeBack(StoredEntry action, const QStringList& shown) {
  sql::Transaction transaction(db());
  lockRows(action);
  const QStringList entered = action.students();
  const EntryGate gate(action.entry, entered);
  Remarks gone = gate.whoIsGone(action.nameOf);
  for (const QString& student : entered)
    if (!shown.contains(student) && !gone.contains(student))
      gone.insert(student, "không còn trong danh sách");
  const QSet<QString> passed = passedOver(gone, entered, action.nameOf);
  action.edits = without(passed, action.edits);
  action.noted.removeIf([&](const QString& student) { return passed.contains(student); });
  requireEntry(action, gate);
  const StoredEntry::State now = read(action);
  requireUntouched(action, now, gate);
  QStringList audit;
  for (const QString& student : action.students())
    audit += "Lấy lại điểm trước khi nhập: " + GetThongTinLop(student).name + '-' +
             GetHocPhanInfo(action.entry.unit).name + " :" + gate.nameOf(student);
  WriteAudit(audit);  // which keeps a broken line to itself: the statements behind it tell
  writeNotes(action);
  writeMarks(action, now);
  ++gEntriesStored;
  transaction.commit();
}

}  // namespace marksheet
