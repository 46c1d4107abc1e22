#include "rules/catalog/classsplit.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/taughtunits.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/texts.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

/// Also archived ones: a class that has ended stays as it is.
bool hasStudents(const QString& classCode) {
  return db()
      .value("select count(*) from udeHoSoSV where mahs like ?", {LiteralPattern(classCode) + '%'})
      .flag();
}

/// Some of them, less than a day ago: they were moved by a slip, and come back.
bool haveJustLeft(const QStringList& students, const QString& classCode) {
  if (!db().tableExists("udeMaCu")) return false;
  const StudentRows left(students,
                         "select s.mahs from udeMaCu r join udeHoSoSV s on s.ID = r.IDHoSo where left(r.Ma, "
                         "10) = ? and r.Ngay > dateadd(day, -1, getdate()) and s.mahs %1",
                         {classCode});
  return left.begin() != left.end();
}

constexpr char kWithoutTeacher[] =
    "isnull(MaGV, '') = '' and not exists (select 1 from udeTKB_GV s where s.makh = udeTKB.ID)";

/// Units that a class has finished and in which most of these students have marks: they come back to it.
QStringList finishedWith(const QStringList& students, const QString& classCode) {
  const QString marks = markTable(classCode);
  if (marks.isEmpty()) return {};
  QHash<QString, int> having;
  for (const sql::Row row :
       StudentRows(students,
                   "select distinct m.mahs, m.mahp from " + marks +
                       " m join udeTKB w on w.mahp = m.mahp and w.Malop = ? and w.hoanthanh = 1 "
                       "where m.diem is not null and m.mahs %1",
                   {classCode}))
    ++having[row.text(1).trimmed()];
  having.removeIf([&](const auto& unit) { return 2 * *unit <= students.size(); });
  return having.keys();
}

/// The school's plans follow the class's own, but for units that stay as they are. Its row for what both
/// classes have in a term remains, and takes the other's days if it has none, or if that one has finished.
void goOnInSchoolPlans(const QString& from, const QString& to, const QStringList& staying) {
  const QStringList days = kExamFields + QStringList{"NgayBD", "NgayKt"};
  const auto rowsOf = [](const QString& classCode) {
    return db().query("select * from udeTKB where Tuan is null and Malop = ? order by ID", {classCode});
  };
  const auto unitOf = [](const sql::Row& row) { return row.text("mahp").trimmed(); };
  const auto termOf = [&](const sql::Row& row) { return GetHocKyLop(row.text("idcode"), to); };
  QSet<std::pair<QString, int>> studied;
  for (const sql::Row row : db().query("select mahp, lanhb from udeHocBong where Malop = ?", {to}))
    studied.insert({unitOf(row), row.integer("lanhb")});
  sql::Recordset own = rowsOf(to);
  QHash<std::pair<QString, QString>, QList<int>> rowsIn;  // by unit and plan
  for (const sql::Row row : own) {
    if (staying.contains(unitOf(row))) continue;
    rowsIn[{unitOf(row), row.text("idcode")}] += row.index();
    own.set(row.index(), "hoanthanh", false);  // unless the other one has finished it
  }
  for (const sql::Row old : rowsOf(from)) {
    const QString unit = unitOf(old);
    if (staying.contains(unit)) continue;
    studied.insert({unit, termOf(old)});
    QList<int>& same = rowsIn[{unit, old.text("idcode")}];
    const int row = same.isEmpty() ? own.addRow() : same.takeFirst();
    own.set(row, "Malop", to);
    for (const char* column : {"mahp", "idcode", "hoanthanh", "KhoaDiem", "DaHoc", "Giaodiem", "BoSung"})
      own.set(row, column, old[column]);
    const auto isEmpty = [&](const QString& day) { return own.row(row).text(day).isEmpty(); };
    if (old.flag("hoanthanh") || std::ranges::all_of(days, isEmpty))
      for (const QString& day : days)
        if (!old.text(day).isEmpty()) own.set(row, day, old[day]);
  }
  own.update();
  QList<sql::Params> gone;
  for (const sql::Row row : own)
    if (!staying.contains(unitOf(row)) && !studied.contains({unitOf(row), termOf(row)}))
      gone.append({row["ID"]});
  deleteRows(db(), "udeTKB", QString("ID = ? and ") + kWithoutTeacher, gone);
}

}  // namespace

QString splitClass(const QStringList& students, const QString& to) {
  const auto comesAlong = std::ranges::find_if(students, [&](const QString& one) {
    return one.left(kMajorCode) == to.left(kMajorCode) && isSameIntake(one, to);
  });
  if (isApplicant(to) || comesAlong == students.end() || hasStudents(to) || haveJustLeft(students, to))
    return {};
  const QString from = comesAlong->left(kClassCode);
  Change transaction;
  QStringList staying =
      finishedWith(students, to) +
      sql::codesIn(db().query(QString("select distinct mahp from udeTKB where Malop = ? and Tuan is null and "
                                      "isnull(hoanthanh, 0) = 0 and not (%1)")
                                  .arg(kWithoutTeacher),
                              {to}));
  const TaughtUnits taught({from});
  for (const sql::Row row : db().query("select mahp, lanhb from udeHocBong where Malop = ?", {from}))
    if (taught.contains(from, row.text(0), row.integer(1))) staying.removeAll(row.text(0).trimmed());
  const Condition others = staying.isEmpty()
                               ? Condition()
                               : Condition{"mahp not in (" + sql::placeholders(staying.size()) + ')',
                                           sql::Params(staying.begin(), staying.end())};
  QList<sql::Params> commonExams;
  for (const sql::Row row :
       db().query("select Thichung, mahp from udeHocBong where Malop = ? and Thichung <> ''", {to}))
    commonExams += {row[0], to, row[1]};

  const auto takeOver = [&](const char* table, const QString& columns, const Condition& which = {}) {
    const Condition own = Condition{"Malop = ?", {to}} && which,
                    old = Condition{"Malop = ?", {from}} && which;
    deleteRows(db(), table, own.sql, {own.values});
    db().exec(QString("insert into %1 (Malop, %2) select ?, %2 from %1 where ").arg(table, columns) +
                  old.sql + " order by ID",
              sql::Params{to} + old.values);
  };
  takeOver("udeHocBong", "mahp, lanhb, stt", others);
  db().execMany(
      "update udeHocBong set Thichung = ? where ID = (select min(ID) from udeHocBong where Malop = ? and "
      "mahp = ?)",
      commonExams);
  endCommonExam();
  goOnInSchoolPlans(from, to, staying);
  takeOver("udeDiemLock", "mahp, MaDiem, MaGV, idcode, Loai, lock, NGAYLOCK, USERS");
  takeOver("udeLockRL", "ListHK, Ghichu");
  takeOver("udeDiemLock_RL", "HocKy, NGAYLOCK");
  for (const char* lock : {"KhoaTN", "KhoaHoso"})
    db().exec(
        QString("update udeLop set %1 = (select %1 from udeLop where Malop = ?) where Malop = ?").arg(lock),
        {from, to});
  transaction.commit();
  return from;
}

}  // namespace catalog
