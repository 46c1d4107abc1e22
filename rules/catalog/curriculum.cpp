#include "rules/catalog/curriculum.h"

#include <QSet>

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/reprints.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/editedlist.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/book/markbook.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/entry/markdeletion.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

/// The table of marks, for a major that has classes of its own; empty for a specialisation.
QString ownMarkTable(const QString& major) {
  return major.size() == kMajorCode ? markTable(major) : QString();
}

void requireChange(const QString& major, int bits) {
  requireRight("ql_nganh", bits);
  requireKeeping(major);
}

/// What is deleted here goes from every class that has it, or from none.
void requireClasses(const sql::Recordset& having) {
  for (const sql::Row one : having) requireScope(one.text(0).trimmed());
}

void setChanged(sql::Recordset& rows, int row, const char* column, const sql::Value& value) {
  if (rows.row(row)[column].text().trimmed() != value.text()) rows.set(row, column, value);
}

/// Another place for a stored row. Two clerks who add rows both move those below, which is no reason to
/// refuse either.
void place(sql::Recordset& rows, int row, int order, QList<sql::Params>& moved) {
  if (rows.isAdded(row))
    rows.set(row, "stt", order);
  else if (rows.row(row).integer("stt") != order)
    moved.append({order, rows.row(row)["ID"]});
}

void check(const Component& component) {
  if (component.number.trimmed().isEmpty()) throw Refusal("Chưa có mã môn tốt nghiệp");
  bool isNumber = false;
  component.number.toInt(&isNumber);
  if (!isNumber) throw Refusal("Mã môn tốt nghiệp phải là số: 1-8");
  if (component.name.trimmed().isEmpty()) throw Refusal("Chưa có Tên môn tốt nghiệp");
}

/// What the major has by now, also from other workstations.
QSet<QString> storedCodes(const QString& sql, const QString& major) {
  QSet<QString> codes;
  for (const sql::Row row : db().query(sql, {major})) codes += row.text(0).trimmed().toUpper();
  return codes;
}

/// Marks that a unit's alternatives have from classes which study the unit.
Condition takenInstead(const QString& unit, const QStringList& alternatives) {
  QList<Condition> marks;
  for (const QString& one : alternatives) marks += marksOfUnit(one);
  return Condition{"left(mahs, 10) in (select Malop from udeHocBong where mahp = ?)", {unit}} && anyOf(marks);
}

QStringList classesWith(const Condition& marks, const QString& major) {
  const QString table = ownMarkTable(major);
  if (table.isEmpty()) return {};
  const Condition theirs = Condition{"len(mahs) = 12 and diem is not null"} && marks;
  return sql::codesIn(db().query(
      "select distinct left(mahs, 10) from " + table + " where " + theirs.sql + " order by left(mahs, 10)",
      theirs.values));
}

/// Only the curriculum tells what such marks stand for, also on the papers of classes that have ended.
void refuseTaken(const QString& major, const QList<Condition>& taken) {
  if (ownMarkTable(major).isEmpty() || taken.isEmpty()) return;
  lockMarks({major});
  if (const QStringList classes = classesWith(anyOf(taken), major); !classes.isEmpty())
    throw Refusal("Không bỏ được học phần thay thế đã có điểm ở các lớp: " +
                  GetLopHPListText(classes.join(',')).replace('\n', ", "));
}

void takeUnits(Curriculum& curriculum, const QList<StudiedUnit>& units, QList<sql::Params>& moved) {
  QList<Condition> taken;
  const QHash<QString, QStringList> alternatives = grades::LoadHocPhanTuChon(curriculum.major);
  const QSet<QString> elsewhere =
      storedCodes("select mahp from udeNganh_HocPhan where manganh = ?", curriculum.major);
  for (const StudiedUnit& unit : units) {
    int row = curriculum.units.find("mahp", unit.code);
    if (row < 0) {
      if (elsewhere.contains(unit.code.toUpper()))
        throw Refusal("Học phần " + unit.code + " đã được người khác thêm vào. Hãy đọc lại dữ liệu.");
      row = curriculum.units.addRow();
      curriculum.units.set(row, "manganh", curriculum.major);
      curriculum.units.set(row, "mahp", unit.code);
    }
    setChanged(curriculum.units, row, "HocKy", unit.term);
    place(curriculum.units, row, unit.order, moved);
    setChanged(curriculum.units, row, "tuChon", unit.alternatives.join(','));
    QStringList dropped = alternatives.value(unit.code).mid(1);  // behind the unit itself
    dropped.removeIf([&](const QString& one) { return unit.alternatives.contains(one); });
    if (!dropped.isEmpty()) taken += takenInstead(unit.code, dropped);
  }
  refuseTaken(curriculum.major, taken);
}

/// Whether a subject of the exam counts more or less than before.
bool isReweighed(const sql::Recordset& stored, const QList<Component>& components) {
  return std::ranges::any_of(components, [&](const Component& component) {
    const int row = component.id == 0 ? -1 : stored.find("ID", component.id);
    return row >= 0 && stored.row(row).number("heso") != component.credits;
  });
}

/// Those that papers tell otherwise now, by number, with the names that they had.
QMap<QString, QString> retoldAmong(const QList<Component>& components, const sql::Recordset& stored) {
  QMap<QString, QString> names;
  for (const Component& component : components) {
    const int row = component.id == 0 ? -1 : stored.find("ID", component.id);
    const QString before = row < 0 ? QString() : stored.row(row).text("tendiem").trimmed();
    if (!before.isEmpty() &&
        (before != component.name.trimmed() || stored.row(row).number("heso") != component.credits))
      names.insert(component.number, before);
  }
  return names;
}

/// By the classes that have marks in them.
QMultiHash<QString, QString> componentsOfClasses(const QStringList& numbers, const QString& major) {
  QMultiHash<QString, QString> marked;
  for (const QString& number : numbers)
    for (const QString& classCode : classesWith(marksOfUnit("TN" + number), major))
      marked.insert(classCode, number);
  return marked;
}

/// Whoever changes a subject of the exam for a major changes it for all its classes.
void requireAllClasses(const QString& major) {
  requireClasses(db().query("select Malop from udeLop where left(Malop, 5) = ?", {major}));
}

/// Classes that have ended keep the means of their time, and so does who is in the archive.
QStringList studentsOfRunningClasses(const QString& major) {
  return sql::codesIn(db().query(
      "select s.mahs from udeHosoSV s join udeLop c on c.Malop = left(s.mahs, 10) where s.mahs like "
      "? and isnull(c.ketthuc, 0) = 0 and isnull(s.luu, 0) = 0",
      {LiteralPattern(major) + '%'}));
}

/// The rows of the components, in their order.
QList<int> takeComponents(Curriculum& curriculum, const QList<Component>& components,
                          QList<sql::Params>& moved) {
  sql::Recordset& stored = curriculum.components;
  const QSet<QString> elsewhere =
      storedCodes("select MaDiem from udeNganhdiem where manganh = ?", curriculum.major);
  QSet<int> numbers;
  QList<int> rows;
  for (const Component& component : components) {
    check(component);
    if (numbers.contains(component.number.toInt()))
      throw Refusal("Mã môn tốt nghiệp bị trùng: " + component.number);
    numbers += component.number.toInt();

    int row = component.id == 0 ? -1 : stored.find("ID", component.id);
    if (row < 0) {
      const QString number = QString::number(component.number.toInt());
      if (elsewhere.contains(number))
        throw Refusal("Mã môn tốt nghiệp " + number + " đã được người khác thêm vào. Hãy đọc lại dữ liệu.");
      row = stored.addRow();
      stored.set(row, "manganh", curriculum.major);
      stored.set(row, "MaDiem", number);
    }
    setChanged(stored, row, "tendiem", component.name.trimmed());
    setChanged(stored, row, "heso", component.credits);
    setChanged(stored, row, "macongthuc", component.formula);
    setChanged(stored, row, "thuchanh", component.practice);
    setChanged(stored, row, "VietTat", component.shortName.trimmed());
    if (stored.row(row).flag("chuyende") != component.isTopic) stored.set(row, "chuyende", component.isTopic);
    place(stored, row, component.order, moved);
    rows += row;
  }
  return rows;
}

}  // namespace

Curriculum loadCurriculum(const QString& major) {
  Curriculum curriculum{.major = major};
  curriculum.terms = int(db().value("select sohk from udeNganh where manganh = ?", {major}).integer());
  curriculum.units =
      db().query("select * from udeNganh_HocPhan where manganh = ? order by HocKy, stt, ID", {major});
  curriculum.components = db().query(
      "select * from udeNganhdiem where manganh = ? "
      "order by case when chuyende = 1 then 1 else 0 end, stt, ID",
      {major});
  // Alternatives may come from any faculty.
  curriculum.details = db().query(R"(
      select * from udeHocPhan where exists (
        select 1 from udeNganh_HocPhan studied where manganh = ?
        and (studied.mahp = udeHocPhan.mahp or ',' + tuChon + ',' like '%,' + udeHocPhan.mahp + ',%')))",
                                  {major});
  return curriculum;
}

void saveCurriculum(Curriculum& curriculum, const QList<StudiedUnit>& units, QList<Component>& components,
                    const Replacing& replacing) {
  Change transaction;
  requireChange(curriculum.major, Right::Edit);
  Curriculum edited = curriculum;
  refuseWithout("udeNganh", "manganh", curriculum.major);
  QList<sql::Params> movedUnits, movedComponents;
  takeUnits(edited, units, movedUnits);
  const QList<int> rows = takeComponents(edited, components, movedComponents);
  const QMap<QString, QString> others = retoldAmong(components, curriculum.components);
  requireReprints(replacing, others, componentsOfClasses(others.keys(), curriculum.major));
  edited.units.update();
  edited.components.update();
  db().execMany("update udeNganh_HocPhan set stt = ? where ID = ?", movedUnits);
  db().execMany("update udeNganhdiem set stt = ? where ID = ?", movedComponents);
  if (curriculum.major.size() == kMajorCode && isReweighed(curriculum.components, components)) {
    requireAllClasses(curriculum.major);
    grades::renewGraduationMeans(studentsOfRunningClasses(curriculum.major));
  }
  transaction.commit();
  curriculum = edited;
  for (int i = 0; i < components.size(); ++i)
    components[i].id = curriculum.components.row(rows[i])["ID"].integer();
}

int marksOfUnit(const QString& major, const QString& unit) {
  const QString table = ownMarkTable(major);
  if (table.isEmpty()) return 0;
  const Condition theirs = marksOfUnit(unit);
  return int(db().value("select count(*) from " + table + " where " + theirs.sql, theirs.values).integer());
}

int nextSubject(const QString& major, int last) {
  if (const QString table = ownMarkTable(major); !table.isEmpty())
    for (const sql::Row row : db().query(
             "select substring(maheso, 3, 5) from " + table +
                 " where mahp = 'TN' and maheso like 'T%' union select substring(mahp, 3, 5) from " + table +
                 " where mahp like 'L%' and len(mahp) < 7 union select substring(mahp, 3, 5) "
                 "from udeMienThi where mahp like 'TN%' and mahs like ?",
             {LiteralPattern(major) + '%'}))
      if (const int number = row.text(0).toInt(); number != kTopicNumber) last = std::max(last, number);
  return last + 1 == kTopicNumber ? last + 2 : last + 1;
}

PlansWithUnit plansWithUnit(const QString& major, const QString& unit) {
  QList<Condition> units;
  for (const QString& one : grades::LoadHocPhanTuChon(major).value(unit, {unit})) units += marksOfUnit(one);
  const QStringList marked = classesWith(anyOf(units), major);
  PlansWithUnit classes;
  for (const sql::Row row :
       db().query("select distinct c.Malop, c.ketthuc from udeHocBong b join udeLop c on "
                  "c.Malop = b.Malop where b.mahp = ? and left(b.Malop, 5) = ? order by c.Malop",
                  {unit, major}))
    (row.flag(1) || marked.contains(row.text(0)) ? classes.withResults : classes.others) += row.text(0);
  return classes;
}

void deleteFromCurriculum(Curriculum& curriculum, const QString& unit, Marks marks,
                          const std::optional<QStringList>& leaving) {
  const QString& major = curriculum.major;
  Change transaction;
  requireChange(major, Right::Delete);
  sql::Recordset units = curriculum.units;
  QList<sql::Params> dropped;
  if (major.size() == kMajorCode) {
    const sql::Recordset having =
        db().query("select distinct Malop from udeHocBong where mahp = ? and Malop like ?",
                   {unit, LiteralPattern(major) + '%'});
    requireClasses(having);
    refuseTaken(major, {takenInstead(unit, grades::LoadHocPhanTuChon(major).value(unit).mid(1))});
    if (marks == Marks::Delete) grades::requireDeletableMarks(unit, major);
    lockMarks({major});
    const PlansWithUnit classes = plansWithUnit(major, unit);
    for (const sql::Row one : having) {
      const QString code = one.text(0);
      const bool isOther = !classes.withResults.contains(code);
      if (isOther ? !leaving || leaving->contains(code) : marks == Marks::Delete)
        dropped.append({unit, one[0]});
    }
  }
  if (const int row = units.find("mahp", unit); row >= 0) units.remove(row);
  db().execMany("delete from udeHocBong where mahp = ? and Malop = ?", dropped);
  endCommonExam();
  if (major.size() == kMajorCode) {
    if (marks == Marks::Delete) {
      db().exec("delete from udeMienThi where mahp = ? and mahs like ?", {unit, LiteralPattern(major) + '%'});
      if (const QString table = ownMarkTable(major); !table.isEmpty())
        db().exec("delete from " + table + " where " + marksOfUnit(unit).sql, marksOfUnit(unit).values);
    }
  }
  transaction.commit();
  curriculum.units = units;
}

void deleteComponent(Curriculum& curriculum, qint64 id, Marks marks, const Replacing& replacing) {
  Change transaction;
  requireChange(curriculum.major, Right::Delete);
  sql::Recordset components = curriculum.components;
  const int row = components.find("ID", id);
  if (row < 0) return;
  const QString number = components.row(row).text("MaDiem").trimmed();
  if (curriculum.major.size() == kMajorCode) {
    requireAllClasses(curriculum.major);
    if (marks == Marks::Delete) grades::requireDeletableMarks("TN" + number, curriculum.major);
  }
  components.remove(row);
  if (const QString table = ownMarkTable(curriculum.major); !table.isEmpty() && !number.isEmpty()) {
    requireReprints(replacing, {{number, curriculum.components.row(row).text("tendiem").trimmed()}},
                    componentsOfClasses({number}, curriculum.major));
    // First, as by the subject's marks it finds those who have nothing else.
    grades::renewGraduationMeans(studentsOfRunningClasses(curriculum.major));
    const Condition theirs = marksOfUnit("TN" + number);
    if (marks == Marks::Delete) db().exec("delete from " + table + " where " + theirs.sql, theirs.values);
  }
  transaction.commit();
  curriculum.components = components;
}

void copyCurriculum(const QString& from, const QString& to) {
  Change transaction;
  requireChange(to, Right::Edit);
  db().exec(R"(
      insert into udeNganh_HocPhan (manganh, mahp, HocKy, stt, Note, listdieukien)
      select ?, mahp, HocKy, stt, Note, listdieukien from udeNganh_HocPhan
      where manganh = ? and mahp not in (select mahp from udeNganh_HocPhan where manganh = ?))",
            {to, from, to});
  db().exec(R"(
      insert into udeNganhdiem (manganh, MaDiem, tendiem, heso, macongthuc, VietTat, thuchanh, chuyende, stt)
      select ?, MaDiem, tendiem, heso, macongthuc, VietTat, thuchanh, chuyende, stt from udeNganhdiem
      where manganh = ? and MaDiem not in (select MaDiem from udeNganhdiem where manganh = ?))",
            {to, from, to});
  transaction.commit();
}

}  // namespace catalog
