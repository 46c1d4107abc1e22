#include "rules/grades/register/studyregister.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/entry/marktable.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/absences.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyterms.h"
#include "sql/lock.h"

namespace grades {
namespace {

constexpr int kRestudyKind = 3, kRetakeKind = 4;

/// Without the blanks a long code of a study group has the length of a student's.
bool isOfGroup(const QString& unit) { return unit.size() > kCourseUnitCode && !isGraduationComponent(unit); }

/// An entry and the rows that it was read from.
struct Stored {
  RegisterEntry entry;
  QList<qint64> stateRows, restudyRows, retakeRows;
};
using Place = std::pair<QString, QString>;  ///< student and unit
using StoredEntries = std::map<Place, Stored>;
using Entries = std::map<Place, RegisterEntry>;

Registration registrationOf(const sql::Row& row) {
  return {std::max(row.integer("solan"), 1), row.number("LePhi"), row.date("NgayBDNop"),
          row.date("NgayKTNop")};
}

Absences absencesOf(const sql::Row& row) {
  return {row.integer("vangLT"), row.integer("vangLTK"), row.integer("vangTH"), row.integer("vangTHK")};
}

Process stateOf(const QString& kind) {
  const QStringList kinds{"0", "1", "2"};
  return kinds.contains(kind) ? Process(kind.toInt()) : Process::Normal;
}

/// Older releases left several state rows, and absences and notes in the rows of registrations: the first row
/// that tells something counts.
void take(Stored& stored, const sql::Row& row, const QString& unit) {
  RegisterEntry& entry = stored.entry;
  const int kind = row.integer("Loai");
  if (kind == kRetakeKind) {
    if (!entry.retake) entry.retake = registrationOf(row);
    stored.retakeRows += row.integer("ID");
  } else if (kind == kRestudyKind) {
    if (!entry.restudy) {
      entry.restudy = registrationOf(row);
      entry.before = stateOf(row.text("lydo"));
      entry.missedBefore = absencesOf(row);
    }
    stored.restudyRows += row.integer("ID");
  } else {
    if (entry.state == Process::Normal) entry.state = stateOf(row.text("Loai"));
    if (row.isNull("Loai") && isGraduationComponent(unit)) entry.state = Process::Exempt;
    stored.stateRows += row.integer("ID");
  }
  if (entry.absences.total() == 0) entry.absences = absencesOf(row);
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
                       ofUnit.sql + " and mahs %1 order by case when Loai in (3, 4) then Loai else 0 end, ID",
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
        hasState ? values(kindless ? sql::Value() : sql::Value(int(now.state)), now, {}) : sql::Params());
    put(student, unit, stored.restudyRows,
        now.restudy ? values(kRestudyKind, {.absences = now.missedBefore, .before = now.before}, *now.restudy)
                    : sql::Params());
    put(student, unit, stored.retakeRows, now.retake ? values(kRetakeKind, {}, *now.retake) : sql::Params());
  }

  void write() const {
    for (const sql::InList& some : sql::inLists(deleted_))
      db().exec("delete from udeMienThi where ID in " + some.sql, some.values);
    const QStringList columns{"Loai",     "vangLT", "vangLTK", "vangTH",    "vangTHK",   "Ghichu",
                              "GhiChuIn", "solan",  "LePhi",   "NgayBDNop", "NgayKTNop", "lydo"};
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
    return row +
           sql::Params{entry.note,
                       entry.printedNote,
                       std::max(fee.attempt, 1),
                       fee.fee,
                       fee.payFrom,
                       fee.payTo,
                       entry.before == Process::Normal ? sql::Value() : QString::number(int(entry.before))};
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

bool hasMarks(const Place& place) {
  return place.second.size() == kCourseUnitCode && !isGraduationComponent(place.second) &&
         !markTable(place.first).isEmpty();
}

/// Unless the change itself has set some, the conditions of an exam go with its study.
bool hasSameConditions(const RegisterEntry& now, const RegisterEntry& old) {
  return now.state == old.state && now.absences == old.absences;
}

/// A new study begins without the conditions of the one before.
void beginStudies(const StoredEntries& stored, Entries& entries) {
  std::map<QString, QStringList> registered;  // by course unit
  for (const auto& [place, now] : entries)
    if (now.restudy && hasMarks(place) && (now.further != Further::No || !stored.at(place).entry.restudy))
      registered[place.second] += place.first;
  for (auto& [unit, students] : registered) {
    const QStringList finished = haveFinalMark(students, unit);
    const MarkRows marks(students, {unit});
    const auto further = [&](const QString& student) { return entries[{student, unit}].further; };
    students.removeIf([&](const QString& student) {  // they go on with the one that they have begun
      return stored.at({student, unit}).entry.restudy && !finished.contains(student) &&
             further(student) != Further::Yes;
    });
    QStringList marked = students, leaving = students;
    marked.removeIf([&](const QString& student) { return marks.marks(student, unit).isEmpty(); });
    leaving.removeIf([&](const QString& student) {
      return !marked.contains(student) && further(student) != Further::Yes;
    });
    leavePlacesBehind(unit, leaving);
    ChuyenDiemLan1(students, unit);
    for (const QString& student : std::as_const(students)) {
      const RegisterEntry& old = stored.at({student, unit}).entry;
      RegisterEntry& now = entries[{student, unit}];
      if (hasSameConditions(now, old)) now.state = Process::Normal;
      // From a re-study that left no marks he comes back to the study before it.
      if (!old.restudy || marked.contains(student)) now.before = old.state;
      now.missedBefore = now.absences;
    }
  }
}

/// The marks of the study before come back, and its conditions. Gives the text for those whose don't.
QString takeStudiesBack(const StoredEntries& stored, Entries& entries) {
  std::map<QString, QStringList> ending;
  for (const auto& [place, now] : entries)
    if (!now.restudy && stored.at(place).entry.restudy && hasMarks(place))
      ending[place.second] += place.first;
  QStringList texts;
  Remarks unbanned;
  for (const auto& [unit, students] : ending) {
    QStringList kept;
    texts += KhoiPhucDiemLan1(students, unit, &kept);
    const QStringList further = haveMarksAside(students, unit);
    for (const QString& student : students) {
      const RegisterEntry& old = stored.at({student, unit}).entry;
      RegisterEntry& now = entries[{student, unit}];
      if (further.contains(student)) now.restudy = old.restudy;
      if (kept.contains(student)) continue;
      if (hasSameConditions(now, old)) {
        now.state = std::exchange(now.before, Process::Normal);
        if (old.state == Process::Banned && now.state != Process::Banned)
          unbanned.insert(student, "Không còn bị cấm thi " + GetHocPhanInfo(unit).name);
      }
      now.absences = now.missedBefore;
    }
  }
  if (!unbanned.isEmpty()) db().afterCommit([told = linesOf(unbanned).join('\n')] { ShowInfoMsg(told); });
  texts.removeAll(QString());
  return texts.join('\n');
}

/// The final marks of one course unit say who is exempt from it.
void followExemptions(const QString& major, const QString& unit, const QStringList& exempted,
                      const QStringList& others) {
  const QString update = "update " + markTable(major) + " set ketqua = ? where mahp = ? and lan = 100 and ";
  for (const sql::InList& some : sql::inLists(exempted))
    db().exec(update + "mahs in " + some.sql, sql::Params{kExemptResult, unit} + some.values);
  for (const sql::InList& some : sql::inLists(others))
    db().exec(update + "ketqua = ? and mahs in " + some.sql,
              sql::Params{"", unit, kExemptResult} + some.values);
}

}  // namespace

Absences& Absences::operator+=(const Absences& more) {
  for (const AbsenceKind& kind : kAbsenceKinds) this->*kind.count += more.*kind.count;
  return *this;
}

Absences Absences::operator-(const Absences& some) const {
  Absences rest;
  for (const AbsenceKind& kind : kAbsenceKinds)
    rest.*kind.count = std::max(this->*kind.count - some.*kind.count, 0);
  return rest;
}

void RegisterEntry::recount(const Absences& all, bool before) {
  for (const AbsenceKind& kind : kAbsenceKinds) {
    int &stored = absences.*kind.count, &earlier = missedBefore.*kind.count;
    if (restudy && before) earlier += all.*kind.count - stored;
    stored = all.*kind.count;
    earlier = std::clamp(earlier, 0, stored);
  }
}

StudyRegister::StudyRegister(const QStringList& students, const QString& unit) {
  QStringList members;  // of study groups
  for (const auto& [key, stored] : read(students, unit)) {
    entries_[key.first].insert(key.second, stored.entry);
    if (isOfGroup(key.second) && (stored.entry.absences.total() > 0 || stored.entry.retake))
      members += key.first;
  }
  leaveOutFormerGroups(members);
}

void StudyRegister::leaveOutFormerGroups(const QStringList& members) {
  for (const sql::Row row : StudentRows(
           members,
           "select mahs, malopHP, hoclai, (select count(*) from udeHocLai a where a.mahs = m.mahs and "
           "a.mahp = left(m.malopHP, 7)), (select max(idcode) from udeLopHocPhan g where g.malopHP = "
           "m.malopHP), (select max(lanhb) from udeHocBong p where p.Malop = left(m.mahs, 10) and p.mahp = "
           "left(m.malopHP, 7)), (select min(ngay) from udeDiemdanh d where d.mahs = m.mahs and d.mahp = "
           "m.malopHP and SoTietVang > 0) from udeLopHocPhanCT m where isnull(Huy, 0) = 0 and mahs %1 "
           "order by substring(malopHP, 8, 2), ID")) {
    const QString student = row.text(0).trimmed(), group = row.text(1).trimmed();
    const QString unit = group.left(kCourseUnitCode), term = termOfGroup(group, row.text(4));
    const bool again = entry(student, unit).restudy.has_value(), againHere = row.integer(2) > 0;
    Groups& groups = groups_[{student, unit}];
    if (again && !againHere) groups.before = group;
    if ((again && !againHere) || row.integer(3) > 0) continue;  // he takes it with a class
    if (again || isBefore(groups.term, term)) groups.now.clear();
    if (!again && isBefore(term, groups.term)) continue;
    groups.now += group;
    groups.term = term;
    // Made by hand from January on, a group has the number of the next school year's.
    const int classTerm = row.integer(5);
    const QDate firstMissed = term.size() < kYearAndTerm ? row.date(6) : QDate();
    groups.withClass = !again && (!isBefore(termOfClass(student, classTerm), term) ||
                                  (firstMissed.isValid() && firstMissed < dayAfterTerm(classTerm, student)));
  }
  for (const QString& student : members)
    for (auto [key, there] : entries_[student].asKeyValueRange()) {
      if (!isOfGroup(key)) continue;
      const QString unit = key.left(kCourseUnitCode);
      const Groups groups = groups_.value({student, unit});
      if (isLeftRoll(key) && there.restudy)
        there.absences = there.missedBefore;
      else if (groups.before == key || (isLeftRoll(key) && entry(student, unit).restudy))
        there.missedBefore = there.absences;
      else if (!groups.now.contains(key))
        there.absences = {};
    }
}

RegisterEntry StudyRegister::entry(const QString& student, const QString& unit) const {
  return entries_.value(student).value(unit.trimmed());
}

Absences StudyRegister::missed(const QString& student, const QString& unit) const {
  const QString group = groupWithAbsences(student, unit);
  Absences missed = entry(student, group).absences;
  if (group.isEmpty() || addsGroupToClass(student, unit)) missed += entry(student, unit).missed();
  return missed;
}

QString StudyRegister::groupWithAbsences(const QString& student, const QString& unit, bool before) const {
  std::pair<int, QString> most;
  for (const auto& [key, entry] : entriesOf(student).asKeyValueRange())
    if (const int missed = (before ? entry.missedBefore : entry.missed()).total();
        isOfGroup(key) && key.startsWith(unit) && missed > 0)
      most = std::max(most, {missed, key});
  return most.second;
}

QString saveRegister(const QList<RegisterChange>& changes, const Joining& joining) {
  sql::Transaction transaction(db());
  for (const RegisterChange& change : changes) requireScope(change.student);
  const QString remark = saveRegisterAnywhere(changes, joining);
  transaction.commit();
  return remark;
}

QString saveRegisterAnywhere(const QList<RegisterChange>& changes, const Joining& joining) {
  if (changes.isEmpty()) return {};
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  QStringList students, units;
  for (const RegisterChange& change : changes) {
    students += change.student;
    units += change.unit.trimmed();
  }
  students.removeDuplicates();
  units.removeDuplicates();

  holdStudents(students);
  StoredEntries stored = read(students, units.size() == 1 ? units.first() : QString());
  Entries entries;
  for (const RegisterChange& change : changes) {
    const Place place(change.student, change.unit.trimmed());
    change.change(entries.try_emplace(place, stored[place].entry).first->second);
  }
  joining.finish();

  std::map<QString, QStringList> judged;  // by course unit
  const auto isDeferred = [](const RegisterEntry& entry) { return entry.state == Process::Deferred; };
  // What is missed in a study group counts for its course unit, and in which of them depends on a re-study.
  for (const auto& [place, now] : entries)
    if (const RegisterEntry& old = stored[place].entry;
        !isGraduationComponent(place.second) &&
        (now.restudy.has_value() != old.restudy.has_value() || now.further != Further::No ||
         now.absences != old.absences || isDeferred(now) != isDeferred(old)))
      judged[place.second.left(kCourseUnitCode)] += place.first;
  const QString remark = takeStudiesBack(stored, entries);
  beginStudies(stored, entries);

  Rows rows;
  struct Exemptions {
    QStringList begun, ended;
  };
  std::map<Place, Exemptions> exemptions;  // by major and course unit
  QStringList examined;
  for (const auto& [place, now] : entries) {
    const auto& [student, unit] = place;
    const RegisterEntry& old = stored[place].entry;
    if (now != old) rows.put(student, unit, stored[place], now);
    if ((now.state == Process::Exempt) == (old.state == Process::Exempt)) continue;
    if (isGraduationComponent(unit))
      examined += student;
    else
      judged[unit.left(kCourseUnitCode)] += student;
    if (!hasMarks(place)) continue;
    Exemptions& ofUnit = exemptions[{student.left(kMajorCode), unit}];
    (now.state == Process::Exempt ? ofUnit.begun : ofUnit.ended) += student;
  }
  rows.write();
  for (const auto& [place, changed] : exemptions)
    followExemptions(place.first, place.second, changed.begun, changed.ended);
  renewResults(judged);
  renewGraduationMeans(examined);
  transaction.commit();
  return remark;
}

}  // namespace grades
