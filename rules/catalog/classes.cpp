#include "rules/catalog/classes.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/shareowners.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/terms.h"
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

/// Rows of a new class's plans with a day, a room or a note, for units that the class which is split has
/// ahead of it in the same term.
sql::Params preparedRows(const QString& from, const QString& to, const TaughtUnits& taught) {
  QSet<std::pair<QString, int>> ahead;
  const auto add = [&](const QString& unit, int term) {
    if (!taught.contains(from, unit, term)) ahead.insert({unit, term});
  };
  for (const sql::Row row : db().query("select mahp, lanhb from udeHocBong where Malop = ?", {from}))
    add(row.text(0).trimmed(), row.integer(1));
  for (const sql::Row row :
       db().query("select mahp, idcode from udeTKB where Malop = ? and Tuan is null", {from}))
    add(row.text(0).trimmed(), GetHocKyLop(row.text(1), from));
  sql::Params rows;
  for (const sql::Row row :
       db().query("select mahp, idcode, ID from udeTKB where Malop = ? and Tuan is null and " +
                      anyFilled(kExamFields + QStringList{"NgayBD", "NgayKt", "Phonghoc", "Ghichu"}),
                  {to}))
    if (ahead.contains({row.text(0).trimmed(), GetHocKyLop(row.text(1), to)})) rows += row[2];
  return rows;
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
  db().exec("update udeHocBong set Thichung = '' where Thichung = Malop");
}

QStringList movableData(const QString& classCode) { return usesOf(handedOn(), classCode); }

void moveClassData(const QString& from, const QString& to) {
  Change transaction;
  requireAdministrator();
  joinPlanRows(from, to);
  changeCodes(handedOn(), {{from, to}});
  transaction.commit();
}

QString splitClass(const QStringList& students, const QString& to) {
  const auto comesAlong = std::ranges::find_if(students, [&](const QString& one) {
    return one.left(kMajorCode) == to.left(kMajorCode) && cohortOf(one) == cohortOf(to);
  });
  if (isApplicant(to) || comesAlong == students.end() || !studentsIn(to).isEmpty()) return {};
  const QString from = comesAlong->left(kClassCode);
  constexpr char kWithoutTeacher[] =
      "Tuan is null and isnull(MaGV, '') = '' and not exists (select 1 from udeTKB_GV s where s.makh = "
      "udeTKB.ID)";
  Change transaction;
  QStringList staying = sql::codesIn(db().query(
      QString("select distinct mahp from udeTKB where Malop = ? and not (%1)").arg(kWithoutTeacher), {to}));
  const TaughtUnits taught({from});
  for (const sql::Row row : db().query("select mahp, lanhb from udeHocBong where Malop = ?", {from}))
    if (taught.contains(from, row.text(0), row.integer(1))) staying.removeAll(row.text(0).trimmed());
  const auto notIn = [](const char* column, const sql::Params& values) {
    return values.isEmpty()
               ? Condition()
               : Condition{QString("%1 not in (%2)").arg(column, sql::placeholders(values.size())), values};
  };
  const Condition others = notIn("mahp", sql::Params(staying.begin(), staying.end()));
  QList<sql::Params> commonExams;
  for (const sql::Row row :
       db().query("select Thichung, mahp from udeHocBong where Malop = ? and Thichung <> ''", {to}))
    commonExams += {row[0], to, row[1]};

  const auto takeOver = [&](const char* table, const QString& columns, const Condition& going = {},
                            const Condition& coming = {}) {
    const Condition own = Condition{"Malop = ?", {to}} && going,
                    old = Condition{"Malop = ?", {from}} && coming;
    deleteRows(db(), table, own.sql, {own.values});
    db().exec(QString("insert into %1 (Malop, %2) select ?, %2 from %1 where ").arg(table, columns) +
                  old.sql + " order by ID",
              sql::Params{to} + old.values);
  };
  takeOver("udeHocBong", "mahp, lanhb, stt", others, others);
  db().execMany(
      "update udeHocBong set Thichung = ? where ID = (select min(ID) from udeHocBong where Malop = ? and "
      "mahp = ?)",
      commonExams);
  takeOver("udeTKB",
           "idcode, mahp, NgayBD, NgayKt, DaHoc, Giaodiem, BoSung, ngayKiemTra, TGKiemTra, PhongKiemTra, "
           "ngaythi, tgThi, LichThi",
           Condition{kWithoutTeacher} && others && notIn("ID", preparedRows(from, to, taught)),
           Condition{"Tuan is null and not exists (select 1 from udeTKB own where own.Malop = ? and "
                     "own.idcode = udeTKB.idcode and own.mahp = udeTKB.mahp)",
                     {to}} &&
               others);
  for (const char* closed : {"hoanthanh", "KhoaDiem"})  // also where somebody teaches the new one
    db().exec(QString("update udeTKB set %1 = case when exists (select 1 from udeTKB old where old.Malop = ? "
                      "and old.idcode = udeTKB.idcode and old.mahp = udeTKB.mahp and old.%1 = 1) then 1 else "
                      "0 end where Malop = ?")
                  .arg(closed),
              {from, to});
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
