#include "rules/catalog/studygroups.h"

#include "rules/catalog/change.h"
#include "rules/common/audit.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/persons/takers.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/absences.h"
#include "sql/columntexts.h"
#include "sql/lock.h"
#include "system/numberformat.h"

namespace catalog {
namespace {

constexpr char kGroupList[] = "nh_tao";
constexpr int kUnitAndYear = kCourseUnitCode + 2;  ///< with which a group's code begins
constexpr char kRetakeFee = '1';                   ///< behind it in an item of fees

QString money(double amount) { return sys::formatNumber(amount, "### ### ###").trimmed(); }

/// Students of a group for a condition on another table.
const QString kMembers = "(select mahs from udeLopHocPhanCT where malopHP = ?)";

QSet<QString> membersOf(const QString& group) {
  QSet<QString> students;
  for (const sql::Row row : db().query("select mahs from udeLopHocPhanCT where malopHP = ?", {group}))
    students.insert(row.text(0));
  return students;
}

/// Of the members those who have studied the unit there and are to do so again.
QSet<QString> whoStudiedThereBefore(const QString& group) {
  const QStringList students = sql::codesIn(db().query(
      "select mahs from udeLopHocPhanCT m where malopHP = ? and isnull(hoclai, 0) = 0 and exists (select 1 "
      "from udeMienThi r where r.mahs = m.mahs and r.mahp = left(m.malopHP, 7) and r.Loai = 3)",
      {group}));
  return {students.begin(), students.end()};
}

/// Who has paid for a group.
QSet<QString> payersOf(const QString& group) {
  QSet<QString> students;
  for (const sql::Row row : db().query(
           "select mahs from udeChiTietHP where Khoan = ? group by mahs having sum(sotien) > 0", {group}))
    students.insert(row.text(0));
  return students;
}

/// Who is in the group and missed something there.
int countAbsentees(const QString& group) {
  return int(
      db().value(
              "select count(distinct m.mahs) from udeLopHocPhanCT m inner join udeMienThi r on r.mahs = "
              "m.mahs and r.mahp = m.malopHP where m.malopHP = ? and isnull(m.Huy, 0) = 0 and "
              "isnull(r.vangLT, 0) + isnull(r.vangLTK, 0) + isnull(r.vangTH, 0) + isnull(r.vangTHK, 0) > 0",
              {group})
          .integer());
}

/// Fills in what the members did in the unit's other groups and what they paid for each.
void addOtherGroups(const QString& group, QList<GroupMember>& members) {
  const QString unit = group.left(kCourseUnitCode) + '%';
  QHash<QString, double> paid;  // by student and group
  for (const sql::Row row :
       db().query("select mahs, Khoan, sum(sotien) from udeChiTietHP where Khoan like ? and "
                  "len(Khoan) > 8 and mahs in " +
                      kMembers + " group by mahs, Khoan",
                  {unit, group}))
    paid[row.text(0) + row.text(1).trimmed()] += row.number(2);

  struct Other {
    QStringList texts;
    QString cancelled;
  };
  QHash<QString, Other> others;
  for (const sql::Row row : db().query("select m.mahs, g.malopHP, g.tenLop, m.Huy from udeLopHocPhanCT m "
                                       "inner join udeLopHocPhan g on g.malopHP = m.malopHP "
                                       "where g.malopHP like ? and g.malopHP <> ? and m.mahs in " +
                                           kMembers + " order by g.ID",
                                       {unit, group, group})) {
    const QString code = row.text("malopHP").trimmed();
    QString text = row.text("tenLop");
    Other& other = others[row.text("mahs")];
    if (row.flag("Huy")) {
      text += " -> Huỷ";
      other.cancelled = code;
    }
    if (const double fee = paid.value(row.text("mahs") + code); fee > 0)
      text += " (Lệ phí: " + money(fee) + ')';
    other.texts.append(text);
  }
  for (GroupMember& member : members) {
    member.paid = paid.value(member.code + group.trimmed());
    const Other other = others.value(member.code);
    member.otherGroups = other.texts.join("; ");
    member.cancelledGroup = other.cancelled;
  }
}

/// A group is kept by the clerks of the faculty that teaches its unit, and by whoever sees all its members.
void requireGroups(QStringList groups) {
  groups.removeIf([](const QString& group) { return maySeeStaff(group.left(kUnitCode)); });
  for (const sql::InList& some : sql::inLists(groups))
    for (const sql::Row row :
         db().query("select malopHP, mahs from udeLopHocPhanCT where malopHP in " + some.sql, some.values))
      if (!maySee(row.text(1)))
        throw Refusal("Nhóm " + GetTenLopHP(row.text(0)) +
                      " là của khoa khác và có sinh viên ngoài phạm vi quản lý của bạn.");
}

/// Inside a transaction that changes their places in groups.
void requireMembers(const QStringList& students) {
  for (const QString& student : students) requireScope(student);
  holdStudents(students);
}

/// What somebody missed in the unit's groups counts while he is in them. Who missed nothing there stays as he
/// was judged.
void renewResultsIn(const QString& group, const QStringList& students) {
  const QString unit = group.left(kCourseUnitCode);
  QStringList absentees;
  for (const sql::Row row :
       StudentRows(students,
                   "select distinct mahs from udeMienThi where left(mahp, 7) = ? and len(mahp) > 7 and "
                   "isnull(vangLT, 0) + isnull(vangLTK, 0) + isnull(vangTH, 0) + isnull(vangTHK, 0) > 0 and "
                   "mahs %1",
                   {unit}))
    absentees += row.text(0).trimmed();
  grades::renewResults({{unit, absentees}});
}

/// Who is in another group of the unit in the same plan, and hasn't cancelled there. Groups that were made by
/// hand belong to every plan of their year.
QStringList alsoInOthers(const QString& group, const QStringList& students) {
  QStringList lines;
  for (const sql::Row row :
       StudentRows(students,
                   "select m.mahs, s.Hoten, o.tenLop from udeLopHocPhan g join udeLopHocPhan o on "
                   "left(o.malopHP, 9) = left(g.malopHP, 9) and o.malopHP <> g.malopHP and (o.idcode = "
                   "g.idcode or isnull(o.idcode, '') = '' or isnull(g.idcode, '') = '') "
                   "join udeLopHocPhanCT m on m.malopHP = o.malopHP and isnull(m.Huy, 0) = 0 "
                   "join udeHoSoSV s on s.mahs = m.mahs where g.malopHP = ? and m.mahs %1 "
                   "order by m.mahs, o.ID",
                   {group}))
    lines += row.text(1) + ": " + row.text(2);
  return lines;
}

/// No transcript shows a mark in a unit that the class's own plan hasn't, unless it stands for one there.
QStringList outsidePlans(const QString& unit, QStringList students) {
  students.sort();
  const QHash<QString, QString> codes = codesInPlans(unit, students);
  QStringList lines;
  for (const QString& student : std::as_const(students))
    if (const QString classCode = student.left(kClassCode); codes.value(lookupKey(classCode)) != unit)
      lines += GetHoSoSV(student).name + ": " + GetLopHPInfo(classCode);
  return lines;
}

Enrolled enrol(const QString& group, QStringList students, const grades::StudiesAgain& decided) {
  sql::Transaction transaction(db());
  const sql::Lock registerLock(db(), "study register"), lock(db(), "group " + group);
  refuseWithout("udeLopHocPhan", "malopHP", group);
  requireMembers(students);
  storeOnlyFor(Purpose::Study, students);
  QSet<QString> members = membersOf(group), cancelled = whoCancelled(group);
  QStringList joining;
  QList<sql::Params> added, returning;
  for (const QString& student : std::as_const(students)) {
    if (cancelled.remove(student)) {
      joining += student;
      returning.append({group, student});
    }
    if (members.contains(student)) continue;
    members.insert(student);
    joining += student;
    added.append({group, student, members.size(), false});
  }
  db().execMany("update udeLopHocPhanCT set Huy = 0 where malopHP = ? and mahs = ?", returning);
  db().execMany("insert into udeLopHocPhanCT (malopHP, mahs, stt, Huy) values (?, ?, ?, ?)", added);
  grades::joinGroup(group, joining, decided);
  renewResultsIn(group, joining);
  db().afterCommit([joining] { emit recordNews().studentsChanged(joining); });
  transaction.commit();
  return {int(joining.size()), alsoInOthers(group, joining),
          outsidePlans(group.left(kCourseUnitCode), joining)};
}

}  // namespace

sql::Recordset loadGroups(const GroupChoice& choice) {
  const QString unitName = "(select TenHP from udeHocPhan where mahp = left(malopHP, 7))";
  QString sql = "select *, " + unitName + " as TenHP from udeLopHocPhan where ID > 0";
  sql::Params params;
  if (choice.kind.size() > 1) {
    sql += " and Nhom = ?";
    params << choice.kind;
  }
  if (choice.year) {
    // Until summer the autumn's groups go on, beside those that were made since New Year.
    const int also = choice.year == sys::today().year() ? runningYear() : choice.year;
    sql += " and substring(malopHP, 8, 2) in (?, ?)";
    for (const int year : {choice.year, also}) params << QString::number(year).right(2);
  }
  if (!choice.code.isEmpty()) {
    sql += " and malopHP = ?";
    params << choice.code;
  }
  if (choice.openOnly) sql += " and (ketthuc = 0 or ketthuc is null)";
  return db().query(
      sql + (choice.byUnit ? " order by " + unitName + " collate Vietnamese_CI_AS, malopHP" : " order by ID"),
      params);
}

QString newGroupCode(const QString& unit, int year, const QString& serial, const QStringList& unsaved) {
  if (unit.size() != kCourseUnitCode || !year) throw Refusal("Chọn năm và học phần của nhóm trước.");
  const QString start = unit + QString::number(year).right(2);
  const FreeCodes codes(CodeOf::Group, start);
  if (serial.trimmed().isEmpty()) {
    const QStringList next = codes.next(1, unsaved);
    if (next.isEmpty()) throw Refusal("Học phần đã có đủ 99 nhóm trong năm này.");
    return next.constFirst();
  }
  const int number = serial.toInt();
  if (number < 1 || number > 99) throw Refusal("Thứ tự của nhóm phải từ 1 đến 99.");
  const QString code = start + QString::number(number).rightJustified(2, '0');
  if (codes.isTaken(code) || unsaved.contains(code)) throw Refusal("Mã nhóm này đã có");
  return code;
}

void saveGroups(const sql::Recordset& seen, sql::Recordset& groups, const Lines& lines) {
  Change transaction;
  requireRight(kGroupList, Right::Edit);
  QStringList changed;
  for (const int group : changedRecords(seen, groups, lines))
    changed += groups.row(group).text("malopHP").trimmed();
  requireGroups(changed);
  refuseTaken(groups, lines, "udeLopHocPhan", "malopHP", "Mã nhóm này đã có: %1");
  groups.update();
  transaction.commit();
}

void deleteGroup(const QString& group) {
  sql::Transaction whole(db());
  const sql::Lock registerLock(db(), "study register");  // before that of the change
  Change transaction;
  const sql::Lock lock(db(), "group " + group);
  requireRight(kGroupList, Right::Delete);
  if (const auto payers = payersOf(group); !payers.isEmpty())
    throw Refusal(QString("Nhóm này có %1 hồ sơ đã nộp lệ phí, không được xoá.").arg(payers.size()));
  requireGroups({group});
  const QStringList members = membersOf(group).values();
  lockMarks(members);  // as whoever takes their roll does
  if (const int absentees = countAbsentees(group))
    throw Refusal(QString("Nhóm này có %1 sinh viên đã bị ghi vắng, không được xoá.").arg(absentees));
  grades::leaveGroup(group.trimmed(), members);
  deleteCodes(CodeOf::Group, {group.trimmed()});
  renewResultsIn(group, members);
  transaction.commit();
  whole.commit();
}

QList<GroupMember> loadMembers(const QString& group, Gender gender) {
  Condition where = BuildHoSoFilter(group) && Condition{"m.malopHP = ?", {group}};
  if (gender != Gender::All)
    where = where && Condition{"isnull(udeHoSoSV.GioiTinh, 0) = ?", {gender == Gender::Male}};
  QList<GroupMember> members;
  for (const sql::Row row : db().query(
           "select udeHoSoSV.mahs, masv, hoten, GioiTinh, ngaysinh, noisinh, DiaChi, CMND, luu, lydoluu, "
           "m.quatrinh, m.Ghichu, m.Huy from udeLopHocPhanCT m "
           "inner join udeHoSoSV on udeHoSoSV.mahs = m.mahs where " +
               where.sql + " order by left(udeHoSoSV.mahs, 10), udeHoSoSV.stt, udeHoSoSV.mahs",
           where.values)) {
    members.append({.code = row.text("mahs"),
                    .number = GetMaSVFromRs(row),
                    .name = row.text("hoten"),
                    .isMale = row.flag("GioiTinh"),
                    .birthDate = row.text("ngaysinh"),
                    .birthplace = row.text("noisinh"),
                    .address = row.text("DiaChi"),
                    .identityCard = row.text("CMND"),
                    .archived = row.flag("luu"),
                    .archiveReason = row.text("lydoluu"),
                    .progress = row.text("quatrinh"),
                    .note = row.text("Ghichu").trimmed(),
                    .cancelled = row.flag("Huy")});
  }
  addOtherGroups(group, members);
  return members;
}

int countMembers(const QString& group) {
  const Condition members = Condition{"malopHP = ?", {group}} && visibleCodes("mahs");
  return int(
      db().value("select count(*) from udeLopHocPhanCT where " + members.sql, members.values).integer());
}

void saveMembers(const QString& group, QList<Edited<GroupMember>>& edits,
                 const grades::StudiesAgain& decided) {
  QStringList students;
  for (const auto& [seen, now] : std::as_const(edits)) students += now.code;
  sql::Transaction transaction(db());
  const sql::Lock registerLock(db(), "study register");
  requireRight(kMembersCommand, Right::Edit);
  requireMembers(students);
  sql::Recordset stored = db().query("select * from udeLopHocPhanCT where malopHP = ?", {group});
  Remarks gone;
  for (const QString& student : std::as_const(students))
    if (stored.find("mahs", student) < 0) gone.insert(student, "không còn trong nhóm");
  if (!gone.isEmpty()) throw NotMeant(gone);
  Joining joining;
  QStringList coming, going;
  for (Edited<GroupMember>& edit : edits) {
    const QString name = GetHoSoSV(edit.now.code).name;
    const int member = stored.find("mahs", edit.now.code);
    const sql::Row row = stored.row(member);
    const GroupMember is{
        .progress = row.text("quatrinh"), .note = row.text("Ghichu").trimmed(), .cancelled = row.flag("Huy")};
    joining.lay(edit, is, name, Part{"Quá trình học tập", &GroupMember::progress},
                Part{"Ghi chú", &GroupMember::note}, Part{"Hủy", &GroupMember::cancelled});
    if (edit.now.progress != is.progress) stored.set(member, "quatrinh", edit.now.progress);
    if (edit.now.note != is.note) stored.set(member, "Ghichu", edit.now.note);
    if (edit.now.cancelled == is.cancelled) continue;
    stored.set(member, "Huy", edit.now.cancelled);
    (edit.now.cancelled ? going : coming) += edit.now.code;
  }
  joining.finish();
  stored.update();
  grades::leaveGroup(group, going);
  grades::joinGroup(group, coming, decided);
  renewResultsIn(group, coming + going);
  transaction.commit();
}

Enrolled Nhom_DangKy(const QString& group, const QStringList& students, const grades::StudiesAgain& decided) {
  requireRight(kEnrolClipboard, Right::Edit);
  return enrol(group, students, decided);
}

Enrolled Nhom_DangKy_Lop(const QString& group, const QString& classCode,
                         const grades::StudiesAgain& decided) {
  sql::Transaction transaction(db());
  requireRight(kEnrolClass, Right::Edit);
  QStringList students = sql::textsIn(
      db().query("select mahs from udeHoSoSV where mahs like ? and (luu = 0 or luu is null) and not exists "
                 "(select 1 from udeLopHocPhanCT m where m.mahs = udeHoSoSV.mahs and m.malopHP = ? and "
                 "m.Huy = 1) order by stt, mahs",
                 {classCode + '%', group}));
  storeWithout(besideTakers(group, students), students);
  const Enrolled enrolled = enrol(group, students, decided);
  transaction.commit();
  return enrolled;
}

QStringList Nhom_XoaDangKy(const QString& group, const QStringList& students, const QString& command,
                           int rights) {
  sql::Transaction transaction(db());
  const sql::Lock registerLock(db(), "study register"), lock(db(), "group " + group);
  requireRight(command, rights);
  requireMembers(students);
  const QSet<QString> payers = payersOf(group);
  QStringList refused, leaving;
  QList<sql::Params> removed;
  for (const QString& student : students) {
    (payers.contains(student) ? refused : leaving) += student;
    if (!payers.contains(student)) removed.append({group, student});
  }
  grades::leaveGroup(group, leaving);
  db().execMany("delete from udeLopHocPhanCT where malopHP = ? and mahs = ?", removed);
  renewResultsIn(group, leaving);
  transaction.commit();
  if (!leaving.isEmpty()) WriteAudit("MaLop: " + group + " -> " + leaving.join(", "));
  return refused;
}

QStringList moveMembers(const QString& from, const QString& to, QStringList students,
                        const grades::StudiesAgain& decided) {
  sql::Transaction transaction(db());
  const sql::Lock registerLock(db(), "study register");
  requireRight(kMembersCommand, Right::Edit);
  const QString oldName = GetTenLopHP(from), newName = GetTenLopHP(to);
  if (newName.isEmpty() || from.trimmed() == to.trimmed())
    throw Refusal("Chọn một nhóm khác để chuyển danh sách đến");
  for (const QString& group : {std::min(from, to), std::max(from, to)})
    sql::Lock lock(db(), "group " + group);
  refuseWithout("udeLopHocPhan", "malopHP", to);
  requireMembers(students);
  const QSet<QString> here = membersOf(from), there = membersOf(to);
  QStringList gone = students;
  gone.removeIf([&](const QString& student) { return here.contains(student); });
  if (!gone.isEmpty())
    throw Refusal("Không còn trong nhóm: " + gone.join(", ") + ". Hãy đọc lại danh sách rồi làm tiếp.");
  storeOnlyFor(Purpose::Study, students);
  const bool together = grades::runTogether(from, to);
  const QSet<QString> before = together ? QSet<QString>() : whoStudiedThereBefore(from);
  const auto isSameStudy = [&](const QString& student) {
    return (together || from.left(kUnitAndYear) == to.left(kUnitAndYear)) && !before.contains(student) &&
           !(decided && decided->value(student));
  };
  QMultiHash<QString, QString> paid;  // items by student
  for (const sql::Row row : db().query("select distinct mahs, Khoan from udeChiTietHP where Khoan in (?, ?)",
                                       {from, from + kRetakeFee}))
    if (const QString item = row.text(1).trimmed(); item == from.trimmed() || isSameStudy(row.text(0)))
      paid.insert(row.text(0), item);

  QStringList moved, staying, refused, withFees;
  QList<sql::Params> memberships, payments;
  for (const QString& student : std::as_const(students)) {
    if (there.contains(student)) {
      refused.append(student);
      continue;
    }
    moved.append(student);
    if (isSameStudy(student)) staying.append(student);
    memberships.append({to, from, student});
    if (paid.contains(student)) withFees.append(student);
    for (const QString& item : paid.values(student))
      payments.append({to + item.mid(from.size()), "; Chuyển từ: " + oldName, student, item});
  }
  if (from.left(kCourseUnitCode) != to.left(kCourseUnitCode)) grades::leaveGroup(from, moved);
  db().execMany("update udeLopHocPhanCT set malopHP = ?, Huy = 0 where malopHP = ? and mahs = ?",
                memberships);
  db().execMany(
      "update udeChiTietHP set Khoan = ?, Ghichu = left(isnull(Ghichu, '') + ?, 250) "
      "where mahs = ? and Khoan = ?",
      payments);
  QList<grades::MovedRoll> rolls;
  for (const QString& student : std::as_const(staying)) rolls.append({student, from, to});
  grades::moveRolls(rolls, grades::Along::Retake);
  grades::joinGroup(to, moved, decided, from.trimmed());
  for (const QString& group : {from, to}) renewResultsIn(group, moved);
  const QString text = "Nhóm cũ là: " + oldName + " - sang Nhóm: " + newName + " - Người chuyển: " + gHoTen;
  QList<HistoryLine> history;
  for (const QString& student : std::as_const(moved)) history.append({student, "Chuyển Nhóm", text});
  for (const QString& student : std::as_const(withFees)) history.append({student, "Chuyển lệ phí", text});
  AddQTHT(history);
  transaction.commit();
  return refused;
}

}  // namespace catalog
