#include "rules/grades/register/studyregister.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/retakes.h"
#include "sql/lock.h"

namespace grades {
namespace {

constexpr int kRetakeKind = 4;

/// Without the blanks a long code of a study group has the length of a student's.
bool isOfGroup(const QString& unit) { return unit.size() > kCourseUnitCode && !isGraduationComponent(unit); }

/// An entry and the rows that it was read from.
struct Stored {
  RegisterEntry entry;
  QList<qint64> stateRows, retakeRows;
};
using StoredEntries = std::map<std::pair<QString, QString>, Stored>;

Registration registrationOf(const sql::Row& row) {
  return {std::max(row.integer("solan"), 1), row.number("LePhi"), row.date("NgayBDNop"),
          row.date("NgayKTNop")};
}

/// Older releases left several state rows, and absences in retake rows: the first row that tells something
/// counts.
void take(Stored& stored, const sql::Row& row, const QString& unit) {
  RegisterEntry& entry = stored.entry;
  const bool hasKind = !row.isNull("Loai");
  const int kind = row.integer("Loai");
  if (kind == kRetakeKind) {
    if (!entry.retake) entry.retake = registrationOf(row);
    stored.retakeRows += row.integer("ID");
  } else {
    if (entry.state == Process::Normal) {
      if (hasKind && kind >= 0 && kind < kRetakeKind) entry.state = Process(kind);
      if (!hasKind && isGraduationComponent(unit)) entry.state = Process::Exempt;
      entry.restudy = registrationOf(row);
    }
    stored.stateRows += row.integer("ID");
  }
  if (entry.absences.total() == 0)
    entry.absences = {row.integer("vangLT"), row.integer("vangLTK"), row.integer("vangTH"),
                      row.integer("vangTHK")};
  entry.allowance = row.integer("allowance");
  if (entry.note.isEmpty()) entry.note = row.text("Ghichu");
  if (entry.printedNote.isEmpty()) entry.printedNote = row.text("GhiChuIn");
}

StoredEntries read(const QStringList& students, const QString& onlyUnit) {
  StoredEntries entries;
  const Condition ofUnit = onlyUnit.isEmpty() ? Condition{} : Condition{"mahp = ?", {onlyUnit}};
  for (const sql::Row row :
       StudentRows(students,
                   "select *, (select max(Vang) from udeLopHocPhan where malopHP = udeMienThi.mahp) as "
                   "allowance from udeMienThi where " +
                       ofUnit.sql + " and mahs %1 order by case when Loai = 4 then 1 else 0 end, ID",
                   ofUnit.values)) {
    const QString unit = row.text("mahp").trimmed();
    take(entries[{row.text("mahs").trimmed(), unit}], row, unit);
  }
  return entries;
}

/// The rows that one action writes.
class Rows {
 public:
  void put(const QString& student, const QString& unit, const Stored& stored, const RegisterEntry& now) {
    const bool graduation = isGraduationComponent(unit);
    // Of a graduation component a row without a kind is the exemption, so it can't stay to hold a note.
    const bool hasState = now.state != Process::Normal ||
                          (!graduation && (!stored.stateRows.isEmpty() || now.absences.total() != 0 ||
                                           !now.note.isEmpty() || !now.printedNote.isEmpty()));
    const bool kindless = now.state == Process::Normal || (graduation && now.state == Process::Exempt);
    put(student, unit, stored.stateRows,
        hasState ? values(kindless ? sql::Value() : sql::Value(int(now.state)), now, now.restudy)
                 : sql::Params());
    put(student, unit, stored.retakeRows, now.retake ? values(kRetakeKind, {}, *now.retake) : sql::Params());
  }

  void write() const {
    for (const sql::InList& some : sql::inLists(deleted_))
      db().exec("delete from udeMienThi where ID in " + some.sql, some.values);
    const QStringList columns{"Loai",     "vangLT", "vangLTK", "vangTH",    "vangTHK",  "Ghichu",
                              "GhiChuIn", "solan",  "LePhi",   "NgayBDNop", "NgayKTNop"};
    if (!changed_.isEmpty())
      db().execMany("update udeMienThi set " + columns.join(" = ?, ") + " = ? where ID = ?", changed_);
    if (!added_.isEmpty())
      db().execMany("insert into udeMienThi (" + columns.join(", ") + ", mahs, mahp) values (" +
                        sql::placeholders(columns.size() + 2) + ')',
                    added_);
  }

 private:
  static sql::Params values(const sql::Value& kind, const RegisterEntry& entry, const Registration& fee) {
    sql::Params row{kind};
    for (const AbsenceKind& absence : kAbsenceKinds) row += entry.absences.*absence.count;
    return row + sql::Params{entry.note, entry.printedNote, std::max(fee.attempt, 1),
                             fee.fee,    fee.payFrom,       fee.payTo};
  }

  /// Leaves one row with the values, or none without any.
  void put(const QString& student, const QString& unit, QList<qint64> ids, const sql::Params& values) {
    if (!values.isEmpty() && ids.isEmpty()) added_ += values + sql::Params{student, unit};
    if (!values.isEmpty() && !ids.isEmpty()) changed_ += values + sql::Params{ids.takeFirst()};
    for (const qint64 id : std::as_const(ids)) deleted_ += id;
  }

  QList<sql::Params> added_, changed_;
  sql::Params deleted_;
};

/// Students of one major whose state in one course unit changed.
struct StateChanges {
  QStringList restudying, restudyEnded, exempted, exemptionEnded;
};

QString followInMarks(const QString& major, const QString& unit, const StateChanges& students) {
  const QString table = markTable(major);
  if (table.isEmpty()) return {};
  lockMarks({major});
  const QString remark = KhoiPhucDiemLan1(students.restudyEnded, unit);
  const QString update = "update " + table + " set ketqua = ? where mahp = ? and lan = 100 and ";
  for (const sql::InList& some : sql::inLists(students.exempted))
    db().exec(update + "mahs in " + some.sql, sql::Params{kExemptResult, unit} + some.values);
  for (const sql::InList& some : sql::inLists(students.exemptionEnded))
    db().exec(update + "ketqua = ? and mahs in " + some.sql,
              sql::Params{"", unit, kExemptResult} + some.values);
  ChuyenDiemLan1(students.restudying, unit);
  return remark;
}

}  // namespace

Absences& Absences::operator+=(const Absences& more) {
  for (const AbsenceKind& kind : kAbsenceKinds) this->*kind.count += more.*kind.count;
  return *this;
}

StudyRegister::StudyRegister(const QStringList& students, const QString& unit) {
  QStringList absentees;  // in study groups
  for (const auto& [key, stored] : read(students, unit)) {
    entries_[key.first].insert(key.second, stored.entry);
    if (isOfGroup(key.second) && stored.entry.absences.total() > 0) absentees += key.first;
  }
  leaveOutFormerGroups(absentees);
}

void StudyRegister::leaveOutFormerGroups(const QStringList& absentees) {
  const auto yearOf = [](const QString& group) { return group.mid(kCourseUnitCode, 2); };
  std::map<std::pair<QString, QString>, QStringList> present;  // by student and course unit
  for (const sql::Row row :
       StudentRows(absentees,
                   "select mahs, malopHP from udeLopHocPhanCT m where isnull(Huy, 0) = 0 and mahs %1 and not "
                   "exists (select 1 from udeHocLai a where a.mahs = m.mahs and a.mahp = left(m.malopHP, 7)) "
                   "order by substring(malopHP, 8, 2), ID")) {
    const QString student = row.text(0).trimmed(), group = row.text(1).trimmed();
    const QString unit = group.left(kCourseUnitCode);
    QStringList& groups = present[{student, unit}];
    if (!groups.isEmpty() &&
        (entry(student, unit).state == Process::Restudied || yearOf(groups.first()) != yearOf(group)))
      groups.clear();
    groups += group;
  }
  for (const QString& student : absentees)
    for (auto [key, entry] : entries_[student].asKeyValueRange())
      if (isOfGroup(key) && !present[{student, key.left(kCourseUnitCode)}].contains(key)) entry.absences = {};
}

RegisterEntry StudyRegister::entry(const QString& student, const QString& unit) const {
  return entries_.value(student).value(unit.trimmed());
}

QString StudyRegister::groupWithAbsences(const QString& student, const QString& unit) const {
  std::pair<int, QString> most;
  for (const auto& [key, entry] : entriesOf(student).asKeyValueRange())
    if (isOfGroup(key) && key.startsWith(unit) && entry.absences.total() > 0)
      most = std::max(most, {entry.absences.total(), key});
  return most.second;
}

QString saveRegister(const QList<RegisterChange>& changes, const Joining& joining) {
  if (changes.isEmpty()) return {};
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  QStringList students, units;
  for (const RegisterChange& change : changes) {
    requireScope(change.student);
    students += change.student;
    units += change.unit.trimmed();
  }
  students.removeDuplicates();
  units.removeDuplicates();

  holdStudents(students);
  StoredEntries stored = read(students, units.size() == 1 ? units.first() : QString());
  std::map<std::pair<QString, QString>, RegisterEntry> entries;
  for (const RegisterChange& change : changes) {
    const std::pair key(change.student, change.unit.trimmed());
    change.change(entries.try_emplace(key, stored[key].entry).first->second);
  }
  joining.finish();

  Rows rows;
  std::map<std::pair<QString, QString>, StateChanges> states;
  QStringList examined;
  std::map<QString, QStringList> judged;  // by course unit
  for (const auto& [key, now] : entries) {
    const auto& [student, unit] = key;
    const RegisterEntry& old = stored[key].entry;
    const Process before = old.state;
    if (now != old) rows.put(student, unit, stored[key], now);
    const bool exemption = (now.state == Process::Exempt) != (before == Process::Exempt);
    if (isGraduationComponent(unit)) {
      if (exemption) examined += student;
      continue;
    }
    // What is missed in a study group counts for its course unit, and in which of them depends on a re-study.
    const bool restudy = (now.state == Process::Restudied) != (before == Process::Restudied);
    if (exemption || restudy || now.absences != old.absences) judged[unit.left(kCourseUnitCode)] += student;
    if (now.state == before || unit.size() != kCourseUnitCode) continue;
    StateChanges& changed = states[{student.left(kMajorCode), unit}];
    if (now.state == Process::Restudied) changed.restudying += student;
    if (before == Process::Restudied) changed.restudyEnded += student;
    if (now.state == Process::Exempt) changed.exempted += student;
    if (before == Process::Exempt) changed.exemptionEnded += student;
  }
  rows.write();
  QStringList remarks;
  for (const auto& [key, changed] : states) remarks += followInMarks(key.first, key.second, changed);
  renewResults(judged);
  renewGraduationMeans(examined);
  transaction.commit();
  remarks.removeAll(QString());
  return remarks.join('\n');
}

}  // namespace grades
