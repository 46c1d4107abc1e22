#include "rules/grades/entry/marktable.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/studentrows.h"
#include "sql/optionalvalue.h"

namespace grades {
namespace {

constexpr qsizetype kMostNamed = 500;

/// Component, sitting, mark and result, as they are stored.
sql::Params valuesOf(const MarkRow& row) {
  return {row.component, row.lan == Lan::None ? sql::Value() : row.lan, sql::orNull(row.value),
          row.result.isEmpty() ? sql::Value() : sql::Value(row.result)};
}

/// Class, course unit and column of the marks that the web shows. The members of a study group stand for a
/// class.
QSet<QStringList> shownOnWeb(const QString& table, const QSet<QString>& classes, const QSet<QString>& units,
                             const QString& group) {
  QList<Condition> whose;
  for (const QString& one : classes) whose += Condition{"mahs between ? and ?", {one, one + "zz"}};
  if (!group.isEmpty()) whose = {{"mahs in (select mahs from udeLopHocPhanCT where malopHP = ?)", {group}}};
  const Condition where = Condition{"viewWeb = 1"} && oneOf("mahp", units.values()) && anyOf(whose);
  QSet<QStringList> shown;
  for (const sql::Row row :
       db().query("select distinct left(mahs, 10), mahp, maheso from " + table + " where " + where.sql,
                  where.values))
    shown += {group.isEmpty() ? row.text(0) : group, row.text(1).trimmed(), columnKey(row.text(2))};
  return shown;
}

/// Adds to each new row whether the web shows it: a mark is as visible as its column.
void addVisibility(QList<sql::Params>& added, const QString& table, const QString& group) {
  enum : qsizetype { Column = 0, Student = 4, Unit = 5 };
  QSet<QString> classes, units;
  for (const sql::Params& row : std::as_const(added))
    if (const QString unit = row[Unit].text(); unit.size() == kCourseUnitCode) {
      units += unit;
      classes += row[Student].text().left(kClassCode);
    }
  QSet<QStringList> shown;
  if (!units.isEmpty()) shown = shownOnWeb(table, classes, units, group);
  for (sql::Params& row : added) {
    const QString owner = group.isEmpty() ? row[Student].text().left(kClassCode) : group;
    const bool visible = shown.contains({owner, row[Unit].text(), columnKey(row[Column].text())});
    row += visible ? sql::Value(1) : sql::Value();
  }
}

}  // namespace

QString requireMarkTable(const QString& code) {
  const QString table = markTable(code);
  if (table.isEmpty()) throw Refusal("Chưa có bảng điểm cho ngành học này");
  return table;
}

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

Marks MarkRows::marks(const QString& student, const QString& unit, bool aside) const {
  Marks marks;
  const QString behind = aside ? ' ' + unit : QString();
  for (const MarkRow& row : rows(student, aside ? "LAN1" : unit)) {
    if (!row.value || !row.component.endsWith(behind, Qt::CaseInsensitive)) continue;
    const QString key = columnKey(row.component.chopped(behind.size()));
    if (!marks.contains(key)) marks.insert(key, *row.value);
  }
  return marks;
}

void MarkRows::put(const QString& student, const QString& code, const std::function<bool(const MarkRow&)>& is,
                   const std::optional<MarkRow>& row) {
  UnitMarks& now = changed_.try_emplace({student, code.toUpper()}, rows(student, code)).first->second;
  const auto old = std::ranges::find_if(now, is);
  const qint64 id = old == now.end() ? 0 : old->id;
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

void MarkRows::save(const QString& group) const {
  struct Changes {
    QList<sql::Params> added, changed, removed;
  };
  std::map<QString, Changes> majors;
  for (const auto& [place, after] : changed_) {
    Changes& changes = majors[place.first.left(kMajorCode)];
    const auto read = read_.find(place);
    const UnitMarks before = read == read_.end() ? UnitMarks() : read->second;
    for (const MarkRow& row : after) {
      if (row.id == 0)
        changes.added += valuesOf(row) + sql::Params{place.first, place.second};
      else if (valuesOf(row) != valuesOf(*std::ranges::find(before, row.id, &MarkRow::id)))
        changes.changed += valuesOf(row) + sql::Params{row.id};
    }
    for (const MarkRow& row : before)
      if (std::ranges::find(after, row.id, &MarkRow::id) == after.end())
        changes.removed.append(sql::Params{row.id});
  }
  for (auto& [major, changes] : majors) {
    const QString table = requireMarkTable(major);
    if (!changes.removed.isEmpty()) db().execMany("delete from " + table + " where ID = ?", changes.removed);
    if (!changes.changed.isEmpty())
      db().execMany("update " + table + " set maheso = ?, lan = ?, diem = ?, ketqua = ? where ID = ?",
                    changes.changed);
    if (changes.added.isEmpty()) continue;
    addVisibility(changes.added, table, group);
    db().execMany("insert into " + table +
                      " (maheso, lan, diem, ketqua, mahs, mahp, viewWeb) values (?, ?, ?, ?, ?, ?, ?)",
                  changes.added);
  }
}

}  // namespace grades
