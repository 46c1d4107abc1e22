#include "rules/statistics/search.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"

namespace statistics {
namespace {

const QStringList kPersons{"students", "applicants", "staff"};

Condition digit(int place, int weight) {
  if (weight <= 0) return {};
  return {QString("substring(udeHoSoSV.mahs, %1, 1) = ?").arg(place), {QString::number(weight)}};
}

QStringList texts(const QJsonValue& list) { return list.toVariant().toStringList(); }

}  // namespace

QString tableOf(Persons persons) {
  return persons == Persons::Staff ? records::kStaffTable : records::kStudentTable;
}

bool isWithin(const Search& one, const Search& other) {
  const QStringList cohort = cohortUnder(other.node, other.lists);
  if (cohort.isEmpty()) return one.node.startsWith(other.node);
  const QStringList classes = cohortUnder(one.node, one.lists) << one.node.left(kClassCode);
  return std::ranges::any_of(classes, [&](const QString& code) { return cohort.contains(code); });
}

Condition codesUnder(const QString& column, const QString& node) {
  if (node.isEmpty()) return {};
  return {QString("left(%1, %2) = ?").arg(column).arg(node.size()), {node}};
}

Condition underChosen(const QString& column, const QString& node) {
  const QStringList cohort = cohortUnder(node, gListChoice);
  return cohort.isEmpty() ? codesUnder(column, node) : inClasses(column, cohort);
}

Condition conditionOf(const Search& search) {
  const Condition rows = conditionOf(tableOf(search.persons), search.rows);
  if (search.persons == Persons::Staff)
    return visibleStaff("udeHosoGV.mahs") && codesUnder("udeHosoGV.mahs", search.node) && rows;
  return BuildHoSoFilter(search.node, search.lists) && Condition{"len(udeHoSoSV.mahs) > 0"} &&
         codesUnder("udeHoSoSV.mahs", search.node) && digit(9, search.level) && digit(10, search.mode) &&
         rows;
}

sql::Recordset findRecords(Persons persons, const Condition& where, const QList<RecordField>& fields) {
  const QString table = tableOf(persons);
  QStringList columns{"mahs"};
  for (const RecordField& field : fields)
    if (!isField(field.name, {"mahs"})) columns += db().column(table, field.name);
  return db().query(QString("select %1 from %2 where %3 order by left(mahs, %4), stt, mahs")
                        .arg(columns.join(", "), table, where.sql,
                             QString::number(persons == Persons::Staff ? kUnitCode : kClassCode)),
                    where.values);
}

QString storedForm(const Search& search) {
  QJsonArray cohorts;
  for (const ui::ComboItem& cohort : search.lists.cohorts)
    cohorts += QJsonObject{{"year", cohort.number}, {"name", cohort.key}};
  const QJsonObject stored{{"persons", kPersons[int(search.persons)]},
                           {"node", search.node},
                           {"level", search.level},
                           {"mode", search.mode},
                           {"states", QJsonArray::fromStringList(search.lists.recordKinds)},
                           {"cohorts", cohorts},
                           {"classes", QJsonArray::fromStringList(search.lists.classes)},
                           {"rows", storedForm(search.rows)}};
  return QJsonDocument(stored).toJson(QJsonDocument::Compact);
}

Search searchFromStored(const QString& text) {
  const QJsonDocument stored = QJsonDocument::fromJson(text.toUtf8());
  const qsizetype persons = kPersons.indexOf(stored["persons"].toString());
  const std::optional<ConditionRows> rows = rowsFromStored(stored["rows"].toArray());
  if (persons < 0 || !rows)
    throw Refusal(
        "Báo cáo này không lưu các điều kiện tìm kiếm mà lưu một câu lệnh, nên không được chạy.\n"
        "Hãy lập lại các điều kiện và lưu thành báo cáo mới.");
  Search search{.persons = Persons(persons),
                .node = stored["node"].toString(),
                .level = stored["level"].toInt(),
                .mode = stored["mode"].toInt(),
                .lists = {.recordKinds = texts(stored["states"]), .classes = texts(stored["classes"])},
                .rows = *rows};
  for (const QJsonValue cohort : stored["cohorts"].toArray())
    search.lists.cohorts.append({.key = cohort["name"].toString(), .number = cohort["year"].toInt()});
  return search;
}

}  // namespace statistics
