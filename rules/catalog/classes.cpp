#include "rules/catalog/classes.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/shareowners.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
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

/// Classes and applicant groups have a list each, in which either may be opened.
void requireClassList(int bits) {
  if (!allows(GetRight("ql_loplistxt"), bits)) requireRight("ql_loplist", bits);
}

QStringList studentsIn(const QString& classCode) {
  return sql::codesIn(
      db().query("select mahs from udeHoSoSV where mahs like ?", {LiteralPattern(classCode) + '%'}));
}

QList<CodePlace> handedOn() {
  QList<CodePlace> places = placesOf(CodeOf::Class);
  places.removeIf([](const CodePlace& place) { return place.move != CodePlace::Move::HandedOn; });
  return places;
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
  if (code.size() != kClassCode) {
    QStringList missing;
    if (year.isEmpty()) missing += "Năm";
    if (!level) missing += "Cấp đào tạo";
    if (!mode) missing += "Hình thức";
    if (letter.trimmed().isEmpty()) missing += "Thứ tự (một chữ hoặc số, ví dụ A)";
    throw Refusal("Chưa đủ thông tin để xác lập mã lớp: " + missing.join(", "));
  }
  refuseOddSigns(code);
  if (!db().query("select Malop from udeLop where Malop = ?", {code}).isEmpty())
    throw Refusal("Mã lớp này đã có: " + code);
  return code;
}

void saveClasses(const sql::Recordset& seen, sql::Recordset& classes, const Lines& lines,
                 const QString& major) {
  Change transaction;
  requireClassList(Right::Edit);
  requireKeeping(major);
  for (const int line : lines)
    if (line >= 0 && classes.isAdded(line)) {
      requireKeeping(classes.row(line).text("Malop"));
      refuseOddSigns(classes.row(line).text("Malop").trimmed());
    }
  refuseTaken(classes, lines, "udeLop", "Malop", "Mã lớp này đã có: %1");
  refuseWithout("udeNganh", "manganh", major);
  QStringList added;
  QList<sql::Params> changed;
  for (const int line : lines) {
    if (line < 0) continue;
    const sql::Row row = classes.row(line);
    const QString code = row.text("Malop"), cohort = row.text("khoa");
    if (classes.isAdded(line)) added += code;
    if (textAsRead(seen, line, "khoa") != cohort.trimmed())
      changed.append({cohort, LiteralPattern(code) + '%'});
  }
  classes.update();
  for (const QString& code : std::as_const(added)) ChepKhungVaoLop(major, code);
  db().execMany("update udeHoSoSV set khoa = ? where mahs like ?", changed);
  transaction.commit();
}

QStringList usesOfClass(const QString& classCode) {
  QList<CodePlace> places = placesOf(CodeOf::Student);
  for (CodePlace& place : places) {
    place.form = CodePlace::Form::Begins;
    place.only = "len(mahs) = 12";  // the class's own rows aren't a student's
  }
  return usesOf(places + placesOf(CodeOf::Class), classCode);
}

void deleteClass(const QString& classCode) {
  Change transaction;
  lockRecords(studentsIn(classCode) + QStringList{classCode});  // nobody joins the class meanwhile
  lockStudentCodes(classCode);
  requireClassList(Right::Delete);
  requireStudents({classCode});
  if (const QStringList staying = DeleteHoSoSV(studentsIn(classCode)); !staying.isEmpty())
    throw Refusal("Không xóa được lớp này:\n" + staying.join('\n'));
  deleteClassCodes({classCode});
  transaction.commit();
}

void deleteClassCodes(const QStringList& classes) {
  // An exam of a course unit that was theirs alone, and has no guests, is nobody's.
  for (const sql::InList& some : sql::inLists(classes))
    deleteRows(db(), "udeKhoaThi",
               "len(mahp) = 7 and not exists (select 1 from udeKhoaThiCT c where c.maKT = udeKhoaThi.ID) and "
               "Lop in " +
                   some.sql,
               {some.values});
  deleteCodes(CodeOf::Class, classes);
  endCommonExam();
}

QStringList movableData(const QString& classCode) { return usesOf(handedOn(), classCode); }

void moveClassData(const QString& from, const QString& to) {
  Change transaction;
  requireAdministrator();
  joinPlanRows(from, to);
  changeCodes(handedOn(), {{from, to}});
  transaction.commit();
}

}  // namespace catalog
