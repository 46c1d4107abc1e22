#include "rules/statistics/classes.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/chosencohorts.h"
#include "rules/common/visibility.h"
#include "system/clock.h"
#include "widgets/progress.h"

namespace statistics {

Condition Intake::of(const QString& column) const {
  const auto holds = [&](int place, const QString& text) -> Condition {
    if (text.isEmpty() || text == "0") return {};
    return {QString("substring(%1, %2, %3) = ?").arg(column).arg(place).arg(text.size()), {text}};
  };
  return holds(6, cohort) && holds(9, QString::number(level)) && holds(10, QString::number(mode));
}

QString Intake::caption() const {
  QString caption;
  if (!cohort.isEmpty()) caption += " - Khóa: 20" + cohort;
  if (level > 0) caption += " - Cấp đào tạo: " + GetTenTieuThucTrongSo("CD", level);
  if (mode > 0) caption += " - Hệ: " + GetTenTieuThucTrongSo("HT", mode);
  return caption;
}

QList<CountedClass> classesWhere(const Condition& where) {
  const Condition seen = where && visibleCodes("udeLop.malop");
  QList<CountedClass> classes;
  for (const sql::Row row :
       db().query("select malop, tenlop, khoa, NgayBD, NgayKt, ketthuc from udeLop where " + seen.sql +
                      " order by malop",
                  seen.values))
    classes.append({row.text(0).trimmed().toUpper(), row.text(1), row.text(2).trimmed(), row.date(3),
                    row.date(4), row.flag(5)});
  return classes;
}

QList<CountedClass> officialClasses(const Condition& where) {
  return classesWhere(Condition{"udeLop.malop like '1%'"} && where);
}

QList<CountedClass> runningClasses(const Intake& intake, const Condition& narrowed) {
  Condition running = Condition{"isnull(udeLop.ketthuc, 0) = 0"} && intake.of("udeLop.malop") && narrowed;
  if (intake.cohort.isEmpty())
    running = running && Condition{"substring(udeLop.malop, 6, 2) <= ?", {sys::today().toString("yy")}};
  QList<CountedClass> classes = officialClasses(running);
  std::ranges::stable_sort(classes, {}, &CountedClass::cohort);
  return classes;
}

Condition ofTickedCohorts() { return inCohorts(gListChoice.cohorts, "udeLop", "malop"); }

Counts addByCohort(Table& table, const QList<CountedClass>& classes, QColor sumTint, bool namesSums,
                   const std::function<Counts(const QString& classCode)>& countsOf) {
  Counts total;
  for (auto one = classes.begin(); one != classes.end();) {
    const QString cohort = one->cohort();
    Counts sum;
    for (int serial = 1; one != classes.end() && one->cohort() == cohort; ++one, ++serial) {
      table.rows.append({.key = one->code,
                         .texts = {{"Khoa", serial == 1 ? "20" + cohort : ""},
                                   {"~stt", QString::number(serial)},
                                   {"Lop", one->name}},
                         .counts = countsOf(one->code)});
      add(sum, table.rows.last().counts);
    }
    table.addTotal("Lop", sum, sumTint);
    if (namesSums) table.rows.last().texts["Lop"] += " 20" + cohort;
    add(total, sum);
  }
  return total;
}

QHash<QString, int> studentsByClass(const Condition& where) {
  QHash<QString, int> counts;
  for (const sql::Row row : db().query(
           "select left(mahs, 10), count(*) from udeHoSoSV where " + where.sql + " group by left(mahs, 10)",
           where.values))
    counts.insert(row.text(0).toUpper(), row.integer(1));
  return counts;
}

QMap<QString, QString> markTablesOf(const QList<CountedClass>& classes) {
  QMap<QString, QString> tables;
  for (const CountedClass& one : classes)
    if (const QString table = markTable(one.code); !table.isEmpty()) tables.insert(table, one.major());
  return tables;
}

void forEachOf(const QStringList& students, const std::function<void(const grades::StudentMarks&)>& take) {
  ui::Progress progress(students.size(), "Xếp loại");
  for (const auto& [major, ofMajor] : byMajor(students))
    for (const grades::StudentMarks& student : grades::loadMarks(ofMajor)) {
      take(student);
      progress.step();
    }
}

QList<Category> classificationLabels() { return grades::loadScale("HA"); }

Category labelOf(const QList<Category>& labels, const QString& nameOrCode) {
  const QString key = lookupKey(nameOrCode);
  for (const Category& label : labels)
    if (lookupKey(label.name) == key || lookupKey(label.code) == key) return label;
  return {};
}

}  // namespace statistics
