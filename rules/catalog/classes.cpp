#include "rules/catalog/classes.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/shareowners.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/studentrows.h"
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

/// Some of them, less than a day ago: they were moved by a slip, and come back.
bool haveJustLeft(const QStringList& students, const QString& classCode) {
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
  if (isApplicant(to) || comesAlong == students.end() || !studentsIn(to).isEmpty() ||
      haveJustLeft(students, to))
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
