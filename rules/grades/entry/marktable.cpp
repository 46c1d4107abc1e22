#include "rules/grades/entry/marktable.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/register/studyplaces.h"
#include "sql/optionalvalue.h"

namespace grades {
namespace {

constexpr qsizetype kMostNamed = 500;

/// Component, sitting, mark and result, as they are stored.
sql::Params valuesOf(const MarkRow& row) {
  return {row.component, row.lan == Lan::None ? sql::Value() : row.lan, sql::orNull(row.value),
          row.result.isEmpty() ? sql::Value() : sql::Value(row.result)};
}

int differences(const Marks& before, const Marks& after) {
  int count = 0;
  for (const auto& [key, mark] : after.asKeyValueRange()) count += markOf(before, key) != mark;
  for (const QString& key : before.keys()) count += !after.contains(key);
  return count;
}

/// Where the web shows a column, it shows new marks too. The sheet of a class or study group decides that for
/// all who stand on it, though they may be of several majors. Marks that are entered without a sheet, as for
/// an exam room, follow the classes and groups in which the students take the unit or study it again.
class ShownColumns {
 public:
  /// `marked` are students and what the new marks are for.
  ShownColumns(const QString& owner, const QList<std::pair<QString, QString>>& marked) {
    QSet<QString> units, owners;
    QStringList students;
    for (const auto& [student, unit] : marked)
      if (unit.size() == kCourseUnitCode) {
        units += unit;
        owners += student.left(kClassCode);
        students += student;
      }
    if (units.isEmpty()) return;
    if (owner.size() >= kClassCode) owners = {owner_ = owner.trimmed()};
    const Condition ofUnits = oneOf("mahp", units.values());
    if (owner.isEmpty()) {
      const Condition joined = Condition{"isnull(Huy, 0) = 0"} && oneOf("left(malopHP, 7)", units.values());
      for (const sql::Row row : StudentRows(students,
                                            "select mahs, left(malopHP, 7), malopHP, hoclai from "
                                            "udeLopHocPhanCT where " +
                                                joined.sql + " and mahs %1",
                                            joined.values))
        owners += place(row, row.integer(3) > 0);
      for (const sql::Row row : StudentRows(
               students, "select mahs, mahp, Malop from udeHocLai where " + ofUnits.sql + " and mahs %1",
               ofUnits.values))
        owners += place(row, true);
    }
    QStringList groups = owners.values(), classes = groups;
    groups.removeIf([](const QString& one) { return !isGroup(one); });
    classes.removeIf(isGroup);
    readClasses(classes, ofUnits);
    readGroups(groups);
  }

  bool shows(const QString& student, const QString& unit, const QString& column) const {
    if (shown_.isEmpty()) return false;
    const auto isShown = [&](const QString& owner) { return shown_.contains({owner, unit, column}); };
    if (!owner_.isEmpty()) return isShown(owner_);
    const Places taken = places_.value({student, unit});
    return (!taken.again && isShown(student.left(kClassCode))) || std::ranges::any_of(taken.owners, isShown);
  }

 private:
  struct Places {
    bool again = false;  ///< the unit is studied again there, and the others are of studies before
    QStringList owners;
  };
  /// Student, course unit, and the class or group in which he takes it.
  QString place(const sql::Row& row, bool again) {
    const QString owner = row.text(2).trimmed();
    Places& known = places_[{row.text(0).trimmed(), row.text(1).trimmed()}];
    if (again && !known.again) known = {true, {}};
    if (again == known.again) known.owners += owner;
    return owner;
  }

  void readClasses(const QStringList& classes, const Condition& ofUnits) {
    std::map<QString, QList<Condition>> majors;
    for (const QString& one : classes)
      majors[one.left(kMajorCode)] += Condition{"mahs between ? and ?", {one, one + "zz"}};
    for (const auto& [major, ofMajor] : majors)
      read("left(mahs, 10)", requireMarkTable(major) + " t",
           Condition{kStudiedWithClass} && ofUnits && anyOf(ofMajor));
  }

  void readGroups(const QStringList& groups) {
    for (const sql::InList& some : sql::inLists(groups))
      for (const sql::Row row :
           db().query("select distinct left(mahs, 5) from udeLopHocPhanCT where malopHP in " + some.sql,
                      some.values))
        if (const QString table = markTable(row.text(0)); !table.isEmpty())
          read("malopHP",
               table + " m join udeLopHocPhanCT on udeLopHocPhanCT.mahs = m.mahs and left(malopHP, 7) = mahp",
               {"malopHP in " + some.sql, some.values});
  }

  void read(const QString& owner, const QString& marks, const Condition& whose) {
    const QString column = owner + ", mahp, maheso";
    for (const sql::Row row : db().query("select " + column + " from " + marks + " where " + whose.sql +
                                             " group by " + column + " having " + kShownOnWeb,
                                         whose.values))
      shown_ += {row.text(0).trimmed(), row.text(1).trimmed(), columnKey(row.text(2))};
  }

  QString owner_;                                      ///< whose sheet it is
  QHash<std::pair<QString, QString>, Places> places_;  ///< by student and course unit
  QSet<QStringList> shown_;                            ///< class or group, course unit and column
};

}  // namespace

MarkRows::MarkRows(const QStringList& students, const QStringList& codes, AddedTests* tests) {
  struct Wanted {
    QStringList students, owners;
  };
  std::map<QString, Wanted> majors;
  for (const QString& student : students) majors[student.left(kMajorCode)].students += student;
  if (tests)
    for (const auto& [major, owners] : tests->owners())
      if (majors.contains(major) || !markTable(major).isEmpty()) majors[major].owners = owners;
  const Condition ofCodes = oneOf("mahp", codes);
  QList<AddedTests::Definition> definitions;
  for (const auto& [major, wanted] : majors) {
    const sql::InList around = aroundStudents(wanted.students);
    Condition whose{"mahs " + around.sql, around.values};
    if (!wanted.owners.isEmpty())
      whose = anyOf({whose, wanted.owners.size() > kMostNamed ? Condition{definesTest("t")}
                                                              : oneOf("mahs", wanted.owners)});
    const Condition where = ofCodes && whose;
    const QSet<QString> ofMajor(wanted.students.begin(), wanted.students.end());
    for (const sql::Row row :
         db().query("select ID, mahs, mahp, maheso, lan, diem, ketqua from " + requireMarkTable(major) +
                        " t where " + where.sql + " order by ID",
                    where.values)) {
      const QString whom = row.text(1).trimmed(), code = row.text(2).trimmed();
      if (ofMajor.contains(whom))
        read_[{whom, code.toUpper()}].push_back({.id = row[0].integer(),
                                                 .component = row.text(3),
                                                 .lan = row.isNull(4) ? Lan::None : row.integer(4),
                                                 .value = sql::numberIn(row[5]),
                                                 .result = row.text(6)});
      else if (const AddedTest test{whom, row.text(3).trimmed(), row.integer(4)};
               wanted.owners.contains(whom) && !row.isNull(4) && test.isDefinition())
        definitions.append({code, test});
    }
  }
  if (tests) tests->take(std::move(definitions));
}

const UnitMarks& MarkRows::rows(const QString& student, const QString& code) const {
  static const UnitMarks none;
  for (const auto* known : {&changed_, &read_})
    if (const auto found = known->find({student, code.toUpper()}); found != known->end())
      return found->second;
  return none;
}

Marks MarkRows::marks(const QString& student, const QString& unit, const QString& aside) const {
  if (aside.isEmpty()) return marksIn(rows(student, unit));
  UnitMarks ofUnit;
  for (MarkRow row : rows(student, aside))
    if (takeUnit(row.component).compare(unit, Qt::CaseInsensitive) == 0) ofUnit.push_back(std::move(row));
  return marksIn(ofUnit);
}

void MarkRows::replace(const QString& student, const QString& code, UnitMarks rows) {
  changed_[{student, code.toUpper()}] = std::move(rows);
}

void MarkRows::put(const QString& student, const QString& code, const std::function<bool(const MarkRow&)>& is,
                   const std::optional<MarkRow>& row) {
  UnitMarks& now = changed_.try_emplace({student, code.toUpper()}, rows(student, code)).first->second;
  const auto old = std::ranges::find_if(now, is);
  // The first mark in the row of somebody who was exempt is as visible as its column, too.
  const bool isFirst = old != now.end() && !old->value && row && row->value;
  const qint64 id = old == now.end() || isFirst ? 0 : old->id;
  std::erase_if(now, is);
  if (!row) return;
  now.push_back(*row);
  now.back().id = id;
}

void MarkRows::put(const QString& student, const QString& code, const QString& key, int lan,
                   std::optional<double> mark) {
  const auto is = [&](const MarkRow& row) { return columnKey(row.component) == key; };
  const UnitMarks& now = rows(student, code);
  const auto old = std::ranges::find_if(now, is);
  const MarkRow row{
      .component = key, .lan = lan, .value = mark, .result = old == now.end() ? "" : old->result};
  put(student, code, is, mark ? std::optional(row) : std::nullopt);
}

int MarkRows::save(const QString& owner) const {
  enum : qsizetype { Column = 0, Student = 4, Unit = 5 };  // in an added row
  struct Changes {
    QList<sql::Params> added, changed, removed;
  };
  std::map<QString, Changes> majors;
  QList<Place> filled;
  int marks = 0;
  for (const auto& [place, after] : changed_) {
    Changes& changes = majors[place.first.left(kMajorCode)];
    const auto read = read_.find(place);
    const UnitMarks before = read == read_.end() ? UnitMarks() : read->second;
    for (const MarkRow& row : after) {
      if (row.id == 0) {
        changes.added += valuesOf(row) + sql::Params{place.first, place.second};
        if (filled.isEmpty() || filled.last() != place) filled += place;
      } else if (const MarkRow& old = *std::ranges::find(before, row.id, &MarkRow::id);
                 valuesOf(row) != valuesOf(old)) {
        changes.changed += valuesOf(row) + sql::Params{row.id};
        marks += row.value == old.value && row.result != old.result;
      }
    }
    for (const MarkRow& row : before)
      if (std::ranges::find(after, row.id, &MarkRow::id) == after.end())
        changes.removed.append(sql::Params{row.id});
    marks += differences(marksIn(before), marksIn(after));
  }
  const ShownColumns shown(owner, filled);
  for (auto& [major, changes] : majors) {
    const QString table = requireMarkTable(major);
    if (!changes.removed.isEmpty()) db().execMany("delete from " + table + " where ID = ?", changes.removed);
    if (!changes.changed.isEmpty())
      db().execMany("update " + table + " set maheso = ?, lan = ?, diem = ?, ketqua = ? where ID = ?",
                    changes.changed);
    if (changes.added.isEmpty()) continue;
    for (sql::Params& row : changes.added)
      row += shown.shows(row[Student].text(), row[Unit].text(), columnKey(row[Column].text())) ? sql::Value(1)
                                                                                               : sql::Value();
    db().execMany("insert into " + table +
                      " (maheso, lan, diem, ketqua, mahs, mahp, viewWeb) values (?, ?, ?, ?, ?, ?, ?)",
                  changes.added);
  }
  return marks;
}

}  // namespace grades
