#include "rules/catalog/classes.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/shareowners.h"
#include "rules/catalog/uses.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/upgrade/timetableremoval.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

/// What both classes plan stands in the other's row from then on, with the shares and lessons of both.
void joinPlanRows(const QString& from, const QString& to) {
  QHash<QString, qint64> rowOf;  // by plan and unit
  QHash<qint64, qint64> doubles;
  QList<sql::Params> teachers, lessons, gone;
  for (const sql::Row row :
       db().query("select ID, idcode, mahp, Malop, MaGV from udeTKB where Malop in (?, ?) "
                  "and Tuan is null order by case when Malop = ? then 0 else 1 end, ID",
                  {from, to, to})) {
    const QString key = lookupKey(row.text("idcode")) + '/' + lookupKey(row.text("mahp"));
    const qint64 id = row["ID"].integer(), own = rowOf.value(key, id);
    rowOf.insert(key, own);
    if (own == id || row.text("Malop").trimmed().compare(from, Qt::CaseInsensitive) != 0) continue;
    doubles.insert(id, own);
    teachers.append({row["MaGV"], own});
    lessons.append({own, row["MaGV"], id});
    gone.append(sql::Params{id});
  }
  handOverShares(doubles.keys() + doubles.values(), [&](const ShareOwner& owner) {
    return ShareOwner{doubles.value(owner.planRow, owner.planRow), owner.teacher};
  });
  db().execMany("update udeTKB set MaGV = ? where ID = ? and isnull(MaGV, '') = ''", teachers);
  // A lesson without a teacher has that of its row.
  db().execMany(
      "update udeTKBCT set TkbID = ?, MaGV = case when isnull(MaGV, '') = '' then ? else MaGV end "
      "where TkbID = ?",
      lessons);
  db().execMany("delete from udeTKB where ID = ?", gone);
}

/// An exam names all its classes in one list.
void moveExams(const QString& from, const QString& to) {
  QList<sql::Params> exams;
  for (const sql::Row exam :
       db().query("select ID, Lop from udeKhoaThi where Lop like ?", {'%' + from + '%'})) {
    QStringList classes = exam.text(1).split(',');
    if (classes.contains(to))
      classes.removeAll(from);
    else
      classes.replaceInStrings(from, to);
    exams.append({classes.join(','), exam[0]});
  }
  db().execMany("update udeKhoaThi set Lop = ? where ID = ?", exams);
}

}  // namespace

sql::Recordset loadClasses(const QString& major) {
  const Condition where = Condition{"left(Malop, 5) = ?", {major}} && visibleCodes("Malop");
  return db().query("select * from udeLop where " + where.sql +
                        (options().locdulieuloc ? " and (lock = 0 or lock is null)" : "") +
                        " order by tenLop collate Vietnamese_CI_AS, Malop",
                    where.values);
}

QString newClassCode(const QString& major, const QString& year, const QString& letter, int level, int mode) {
  const QString code = major + year.right(2) + letter.trimmed().toUpper() +
                       (level ? QString::number(level) : "") + (mode ? QString::number(mode) : "");
  if (code.size() != kClassCode) throw Refusal("Chưa đủ thông tin để xác lập mã lớp");
  if (!db().query("select Malop from udeLop where Malop = ?", {code}).isEmpty())
    throw Refusal("Mã lớp này đã có: " + code);
  return code;
}

void saveClasses(sql::Recordset& classes, const Lines& lines, const QString& major) {
  Change transaction;
  refuseTaken(classes, lines, "udeLop", "Malop", "Mã lớp này đã có: %1");
  refuseWithout("udeNganh", "manganh", major);
  QHash<QString, QString> cohorts;
  for (const sql::Row row : db().query("select Malop, khoa from udeLop where left(Malop, 5) = ?", {major}))
    cohorts.insert(row.text("Malop"), row.text("khoa"));
  classes.update();

  QList<sql::Params> changed;
  for (const int line : lines) {
    if (line < 0) continue;
    const sql::Row row = classes.row(line);
    const QString code = row.text("Malop"), cohort = row.text("khoa");
    if (!cohorts.contains(code)) ChepKhungVaoLop(major, code);
    if (cohorts.value(code) != cohort) changed.append({cohort, code + '%'});
  }
  db().execMany("update udeHoSoSV set khoa = ? where mahs like ?", changed);
  transaction.commit();
}

QStringList usesOfClass(const QString& classCode) {
  static constexpr Use kUses[] = {
      {"sinh viên", "select count(*) from udeHoSoSV where left(mahs, 10) = ?"},
      {"kế hoạch học tập", "select count(*) from udeHocBong where Malop = ?"},
      {"kế hoạch giảng dạy", "select count(*) from udeTKB where Malop = ?"},
      {"bài giảng", "select count(*) from udeHocPhanCT where Malop = ?"},
  };
  return usesOf(classCode, kUses);
}

void deleteClass(const QString& classCode) {
  Change transaction;
  const QStringList students =
      sql::textsIn(db().query("select mahs from udeHoSoSV where mahs like ?", {classCode + '%'}));
  if (const QStringList staying = DeleteHoSoSV(students); !staying.isEmpty())
    throw Refusal("Không xóa được lớp này:\n" + staying.join('\n'));
  upgrade::removePlanRows(db(), {"Malop = ?", {classCode}});
  for (const char* table : {"udeLop", "udeHocBong", "udeHocPhanCT"})
    db().exec(QString("delete from %1 where Malop = ?").arg(table), {classCode});
  transaction.commit();
}

void moveClassData(const QString& from, const QString& to) {
  Change transaction;
  joinPlanRows(from, to);
  db().exec("update udeTKB set Malop = ? where Malop = ?", {to, from});
  moveExams(from, to);
  db().exec("update udeMucHP set manganh = ? where manganh = ?", {to, from});
  transaction.commit();
}

}  // namespace catalog
