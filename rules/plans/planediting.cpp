#include "rules/plans/planediting.h"

#include <set>

#include "rules/catalog/classplan.h"
#include "rules/catalog/shareowners.h"
#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/grades/entry/marklocks.h"
#include "rules/plans/planbuilding.h"
#include "rules/plans/planviews.h"
#include "rules/plans/shares.h"
#include "rules/plans/teacherweeks.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace plans {
namespace {

QString subjectOf(const PlanRow& row) {
  return "Lớp: " + GetLopHPInfo(row.classCode) + "; Học phần: " + GetHocPhanInfo(row.unit).name;
}

sql::Params idsOf(const QList<PlanRow>& rows) {
  sql::Params ids;
  for (const PlanRow& row : rows) ids += row.id;
  return ids;
}

/// The rows as they are now, for an action that needs these rights, inside its transaction. One without a
/// plan may be in any.
QHash<qint64, PlanRow> claim(const QList<PlanRow>& listed, int rights) {
  requireRight(kPlanRights, rights);
  const sql::Lock lock(db(), "plans");
  QHash<qint64, PlanRow> rows;
  for (const sql::InList& some : sql::inLists(idsOf(listed)))
    for (const PlanRow& row : planRows({"w.ID in " + some.sql, some.values})) rows.insert(row.id, row);
  for (const PlanRow& one : listed) {
    const PlanRow now = rows.contains(one.id) ? rows[one.id] : planRow(one.id);
    requireScope(now.classCode);
    if (!one.plan.isEmpty()) requireInPlan(now, one.plan);
  }
  return rows;
}

/// In a school that locks marks teacher by teacher, columns that were closed to the new main teacher because
/// the one before entered them.
void openColumnsOf(const QHash<qint64, QString>& before, const QList<PlanRow>& rows) {
  if (!grades::locksByTeacher()) return;
  QStringList classes;
  for (const PlanRow& row : rows) classes += row.classCode;
  const grades::ClosedColumns closed(classes);
  const QHash<qint64, QList<MarkColumn>> columns = markColumnsOf(rows);
  QList<grades::MarkLock> opened;
  for (const PlanRow& row : rows)
    for (const MarkColumn& column : columns[row.id]) {
      const auto isClosedTo = [&](const QString& teacher) {
        return closed.IsDiemLocked(row.classCode, row.unit, column.key(), teacher, grades::Study::First);
      };
      if (isClosedTo(row.teacher) && !isClosedTo(before[row.id]))
        opened.append({row.classCode, row.unit, column.key(), row.teacher});
    }
  if (!opened.isEmpty()) grades::GetMaDiemLopHP({}, opened, gNhanVien);
}

/// What the main teachers `before` had goes to those whom `rows` name now, beside the shares of others. With
/// a unit to himself, the new one gets all of it, as `LuuGiaoVien` gives it.
void replaceTeachers(const QHash<qint64, QString>& before, const QHash<qint64, PlanRow>& rows) {
  const QList<qint64> ids = before.keys();
  QHash<qint64, QList<Share>> shares;
  for (const sql::InList& some : sql::inLists(sql::Params(ids.begin(), ids.end())))
    shares.insert(sharesOf({"w.ID in " + some.sql, some.values}));
  QList<sql::Params> gone;
  QList<qint64> shared;
  QList<PlanRow> sharedRows;
  for (const auto& [id, teacher] : before.asKeyValueRange()) {
    const bool hasOthers =
        std::ranges::any_of(shares[id], [&](const Share& share) { return share.teacher != teacher; });
    if (!hasOthers || rows[id].teacher.isEmpty()) {
      gone.append({id, teacher});
    } else {
      shared += id;
      sharedRows += rows[id];
    }
  }
  db().execMany("delete from udeTKB_GV where makh = ? and MaGV = ?", gone);
  catalog::handOverShares(shared, [&](const catalog::ShareOwner& owner) {
    const bool leaves = owner.teacher == before[owner.planRow];
    return catalog::ShareOwner{owner.planRow, leaves ? rows[owner.planRow].teacher : owner.teacher};
  });
  openColumnsOf(before, sharedRows);
}

/// `rows` have their new main teachers.
void LuuGiaoVien(const QList<PlanRow>& rows) {
  if (rows.isEmpty()) return;
  const QHash<qint64, QList<MarkColumn>> columns = markColumnsOf(rows);
  QString common = rows.first().classCode;
  for (const PlanRow& row : rows)
    while (!row.classCode.startsWith(common)) common.chop(1);
  const QHash<QString, int> students = classSizes(common);
  QList<sql::Params> shares;
  for (const PlanRow& row : rows) {
    const CourseUnit unit = GetHocPhanInfo(row.unit);
    shares.append({row.teacher, unit.theoryHours, unit.practiceHours, unit.theoryHours + unit.practiceHours,
                   students.value(row.classCode), columnList(columns[row.id]), row.id, row.teacher});
  }
  db().execMany(
      "insert into udeTKB_GV (makh, MaGV, LT, TH, sogio, soSV, Cotdiem, Them) select w.ID, ?, ?, ?, ?, ?, ?, "
      "1 "
      "from udeTKB w where w.ID = ? and not exists (select 1 from udeTKB_GV s where s.makh = w.ID and s.MaGV "
      "= ?)",
      shares);
}

/// The IDs of the weekly rows that belong to some plan rows. Those of a school that counts weeks by the
/// calendar year name no term; a plan row may have the days of a whole course, or none but its plan's.
QString weeklyRowsOf(const sql::InList& rows) {
  const QString plan =
      "exists (select 1 from udeKehoach k where k.idcode = w.idcode and isnull(k.MaHocPhan, '') = '' and ";
  return "(select t.ID from udeTKB t inner join udeTKB w on w.Malop = t.Malop and w.mahp = t.mahp "
         "where t.Tuan is not null and (left(t.idcode, 5) = left(w.idcode, 5) "
         "or substring(t.idcode, 5, 1) = '0' and (t.NgayBD between w.NgayBD and w.NgayKt and not " +
         plan +
         "(t.NgayKt < k.NgayBD or t.NgayBD > k.NgayKt)) or (w.NgayBD is null or w.NgayKt is null) and " +
         plan + "t.NgayKt >= k.NgayBD and t.NgayBD <= k.NgayKt))) and w.ID in " + rows.sql + ')';
}

/// Lessons that teachers have planned for some plan rows.
QString plannedFor(const sql::InList& rows) {
  return " from udeKeHoach_TKB where exists (select 1 from udeTKB w where w.idcode = udeKeHoach_TKB.idcode "
         "and w.Malop = udeKeHoach_TKB.Malop and w.mahp = udeKeHoach_TKB.mahp and w.ID in " +
         rows.sql + ')';
}

int countLessons(const QList<PlanRow>& rows, const QString& condition) {
  int count = 0;
  for (const sql::InList& some : sql::inLists(idsOf(rows)))
    count += int(db().value("select count(*) from udeTKBCT where TkbID in " + weeklyRowsOf(some) + condition,
                            some.values)
                     .integer());
  return count;
}

void requireUnchanged(const QList<FieldChange>& changes, const QHash<qint64, PlanRow>& rows) {
  const QList<qint64> ids = rows.keys();
  QHash<std::pair<QString, qint64>, QString> stored;
  QStringList fields;
  for (const FieldChange& change : changes)
    if (change.seen && !fields.contains(change.field)) fields += change.field;
  for (const QString& field : std::as_const(fields))
    for (const sql::InList& some : sql::inLists(sql::Params(ids.begin(), ids.end())))
      for (const sql::Row row :
           db().query("select ID, " + db().column("udeTKB", field) + " from udeTKB where ID in " + some.sql,
                      some.values))
        stored.insert({field, row[0].integer()}, row.text(1).trimmed());
  Joining joining;
  for (const FieldChange& change : changes) {
    if (!change.seen) continue;
    const auto text = [](const sql::Value& value) {
      const QString text = value.text().trimmed();
      return text == "0" ? QString() : text;  // a tick that was never set
    };
    joining.refuse<QString>(
        text(*change.seen), text(change.value), text(stored.value({change.field, change.row})),
        subjectOf(rows[change.row]),
        [&](const QString& value) { return change.field.toLower() == "magv" ? GetHoTenGV(value) : value; });
  }
  joining.finish();
}

struct Days {
  QDate begins, ends;
};
/// What lies in a plan's term of a class's course, which may take years.
Days daysIn(const QString& plan, Days course) {
  const QList<PlanHead> heads = planHeads();
  const auto head = std::ranges::find(heads, plan, &PlanHead::code);
  if (head == heads.end() || !head->begins.isValid() || !head->ends.isValid()) return {};
  const Days term{head->begins, head->ends};
  if (!course.begins.isValid() || course.begins < term.begins) course.begins = term.begins;
  if (!course.ends.isValid() || course.ends > term.ends) course.ends = term.ends;
  return isBackward(course.begins, course.ends) ? term : course;
}

/// A row that would end before it begins gets none of its changes. Gives the reasons.
QStringList leaveOutBackward(QList<FieldChange>& changes, QHash<qint64, PlanRow>& rows) {
  QMap<qint64, PlanRow> dated;
  for (const FieldChange& change : std::as_const(changes)) {
    const QString field = change.field.toLower();
    if (field != "ngaybd" && field != "ngaykt") continue;
    if (!dated.contains(change.row)) dated.insert(change.row, rows[change.row]);
    (field == "ngaybd" ? dated[change.row].begins : dated[change.row].ends) = change.value.date();
  }
  QStringList refused;
  for (const PlanRow& row : std::as_const(dated)) {
    if (!isBackward(row.begins, row.ends)) continue;
    refused += subjectOf(row) + kBackward;
    rows.remove(row.id);
  }
  changes.removeIf([&](const FieldChange& change) { return !rows.contains(change.row); });
  return refused;
}

}  // namespace

QStringList LuuOKeHoach(QList<FieldChange> changes, bool keepOldShares) {
  QList<PlanRow> listed;
  for (const FieldChange& change : changes) listed.append({.id = change.row, .plan = change.plan});
  sql::Transaction transaction(db());
  QHash<qint64, PlanRow> rows = claim(listed, Right::Edit);
  requireUnchanged(changes, rows);
  const QStringList refused = leaveOutBackward(changes, rows);

  QMap<QString, QList<sql::Params>> byField;
  QHash<qint64, QString> replaced;
  QList<PlanRow> newlyTaught;
  QList<Successor> successors;
  for (const auto& [id, field, value, seen, plan] : changes) {
    PlanRow& row = rows[id];
    const QString name = field.toLower();
    byField[name].append({value, id});
    if (name != "magv") continue;
    if (!row.teacher.isEmpty() && row.teacher != value.text() && !keepOldShares)
      replaced.insert(id, row.teacher);
    const QString before = std::exchange(row.teacher, value.text());
    successors << Successor{row, before} << Successor{row, {}};
    if (!row.teacher.isEmpty()) newlyTaught += row;
  }
  QStringList trail;
  for (const PlanRow& row : std::as_const(rows)) trail += "Lưu kế hoạch: " + subjectOf(row);
  for (const auto [field, values] : byField.asKeyValueRange())
    db().execMany("update udeTKB set " + db().column("udeTKB", field) + " = ? where ID = ?", values);
  if (!replaced.isEmpty()) replaceTeachers(replaced, rows);
  LuuGiaoVien(newlyTaught);
  handOverLessons(successors);
  transaction.commit();
  WriteAudit(trail);
  return refused;
}

bool haveDividedShares(const QList<PlanRow>& rows) {
  QHash<qint64, QList<Share>> shares;
  for (const sql::InList& some : sql::inLists(idsOf(rows)))
    shares.insert(sharesOf({"w.ID in " + some.sql, some.values}));
  return std::ranges::any_of(rows, [&](const PlanRow& row) {
    const QList<Share>& ofRow = shares[row.id];
    const auto own = std::ranges::find(ofRow, row.teacher, &Share::teacher);
    if (own == ofRow.end()) return false;
    const CourseUnit unit = GetHocPhanInfo(row.unit);
    const double hours = own->hours() + own->setting + own->invigilating + own->marking + own->other;
    const bool areHoursKnown = hours > 0 || ofRow.size() > 1;  // older versions didn't always enter them
    return (areHoursKnown && hours != unit.theoryHours + unit.practiceHours) ||
           std::ranges::any_of(ofRow, [&](const Share& share) { return share.columns != own->columns; });
  });
}

bool isPlanned(const QString& classCode, const QString& unit) {
  return !db().value("select top 1 ID from udeTKB where Malop = ? and mahp = ?", {classCode, unit}).isNull();
}

PlanRow ThemLopVaoHocPhan(const QString& plan, const QString& unit, const QString& classCode) {
  sql::Transaction transaction(db());
  requireRight(kPlanRights, Right::Edit);
  requireScope(classCode);
  const sql::Recordset classes = db().query(
      "select c.NgayBD, c.NgayKt, c.Mota, isnull(r.ID, c.idPhong) as room from udeLop c "
      "left join udePhongHoc r on r.maPhong = c.phong where c.Malop = ?",
      {classCode});
  if (classes.isEmpty()) throw Refusal("Chọn lớp để đưa vào kế hoạch");
  const sql::Row one = classes.first();
  const Days days = daysIn(plan, {one.date("NgayBD"), one.date("NgayKt")});
  const qint64 id = db().insert(
      "insert into udeTKB (idcode, mahp, Malop, NgayBD, NgayKt, Ghichu, Phonghoc) values (?, ?, ?, ?, ?, ?, "
      "?)",
      {plan, unit, classCode, days.begins, days.ends, one.text("Mota").left(255), one.text("room")});
  transaction.commit();
  return planRow(id);
}

int countLessons(const QList<PlanRow>& rows) {
  int count = countLessons(rows, {});
  for (const sql::InList& some : sql::inLists(idsOf(rows)))
    count += int(db().value("select count(*)" + plannedFor(some), some.values).integer());
  return count;
}

void deletePlanRows(const QList<PlanRow>& rows, bool withTimetable) {
  sql::Transaction transaction(db());
  claim(rows, Right::Delete);
  if (const int paid = withTimetable ? countLessons(rows, " and DonGia is not null") : 0)
    throw Refusal(QString("Thời khóa biểu này có %1 buổi đã thanh toán, không được xoá.").arg(paid));
  for (const sql::InList& some : sql::inLists(idsOf(rows))) {
    if (withTimetable) {
      db().exec("delete" + plannedFor(some), some.values);
      db().exec("delete from udeTKBCT where TkbID in " + weeklyRowsOf(some), some.values);
      db().exec("delete from udeTKB where ID in " + weeklyRowsOf(some), some.values);
    }
    db().exec("delete from udeTKB_GV where makh in " + some.sql, some.values);
    db().exec("delete from udeTKB where ID in " + some.sql, some.values);
  }
  transaction.commit();
}

void PasteGiaoVien(qint64 from, const PlanRow& target) {
  const qint64 to = target.id;
  if (from == to) return;
  sql::Transaction transaction(db());
  const QHash<qint64, PlanRow> rows = claim({{.id = from}, target}, Right::Edit);
  Joining joining;
  joining.refuse<QString>(target.teacher, rows[from].teacher, rows[to].teacher, subjectOf(target),
                          GetHoTenGV);
  joining.finish();
  QStringList before{{}, rows[to].teacher};
  for (const Share& share : sharesOf({"w.ID = ?", {to}}).value(to)) before += share.teacher;
  db().exec("delete from udeTKB_GV where makh = ?", {to});
  db().exec(
      "insert into udeTKB_GV (makh, soSV, MaGV, LT, TH, sogio, Cotdiem, Them, Ghichu) "
      "select ?, ?, MaGV, LT, TH, sogio, Cotdiem, Them, Ghichu from udeTKB_GV where makh = ? order by ID",
      {to, CountSVLop(rows[to].classCode), from});
  const auto formulaOf = [&](qint64 row) { return GetHocPhanInfo(rows[row].unit).formula.trimmed(); };
  if (formulaOf(to).compare(formulaOf(from), Qt::CaseInsensitive) != 0)
    db().exec("update udeTKB_GV set Cotdiem = ? where makh = ? and Cotdiem is not null",
              {columnList(markColumnsOf({rows[to]})[to]), to});
  db().exec("update udeTKB set MaGV = ? where ID = ?", {rows[from].teacher, to});
  const PlanRow now = planRow(to);
  QList<Successor> successors;
  for (const QString& teacher : std::as_const(before)) successors.append({now, teacher});
  handOverLessons(successors);
  transaction.commit();
}

void savePlanNote(const QString& plans, const QString& node, Edited<QString>& note) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "plans");
  requireRight(kPlanRights, Right::Edit);
  if (!node.isEmpty()) requireScope(node);
  Joining joining;
  joining.layNote(note.seen, note.now, planNote(plans, node), "Ghi chú");
  joining.finish();
  if (!db().exec("update udeKeHoach_Ghichu set Ghichu = ? where idcode = ? and MaTree = ?",
                 {note.now, plans, node}))
    db().exec("insert into udeKeHoach_Ghichu (Ghichu, idcode, MaTree) values (?, ?, ?)",
              {note.now, plans, node});
  transaction.commit();
}

catalog::StayingUnits takeClassPlans(const QString& plan, const Node& node) {
  sql::Transaction transaction(db());
  claim({}, Right::Edit);
  const Condition where = ofNode(node);
  const QStringList classes =
      sql::textsIn(db().query("select w.Malop from udeLop w where " + where.sql, where.values));
  const catalog::StayingUnits staying = catalog::ChuyenLopVaoKeHoach(plan, node.code, 0, classes);
  transaction.commit();
  return staying;
}

void ChuyenKeHoachVaoLop(const QString& plan, const Node& node, const std::optional<Replacing>& decided) {
  sql::Transaction transaction(db());
  claim({}, Right::Edit);
  const bool onlyAdds = planTerm(plan).toInt() > 2;
  QMap<QString, QStringList> wanted;                      // by class
  std::set<std::tuple<QString, QString, int>> elsewhere;  // classes, units and terms of the other plans
  const Condition where = ofNode(node);
  for (const sql::Row row : db().query("select distinct w.idcode, w.Malop, w.mahp from udeTKB w where w.Tuan "
                                       "is null and len(w.Malop) = 10 and " +
                                           where.sql + " order by w.idcode, w.Malop, w.mahp",
                                       where.values)) {
    const QString classCode = row.text("Malop"), unit = row.text("mahp").trimmed();
    const int term = GetHocKyLop(row.text("idcode"), classCode);
    if (row.text("idcode") != plan)
      elsewhere.emplace(classCode, unit, term);
    else if (term > 0)
      wanted[classCode] += unit;
  }

  sql::Recordset own =
      db().query("select * from udeHocBong where Malop like ? order by stt, ID", {node.code + '%'});
  QHash<QString, QList<int>> recordsOf;
  for (const sql::Row row : own) recordsOf[row.text("Malop")] += row.index();
  QList<sql::Params> dropped;
  QMap<QString, QString> lost;  // by class
  std::optional<catalog::TaughtUnits> taught;
  const auto isTaught = [&](const QString& classCode, const QString& unit, int term) {
    if (!taught) taught.emplace(wanted.keys());
    return taught->contains(classCode, unit, term);
  };
  for (const auto [classCode, units] : wanted.asKeyValueRange()) {
    const int term = GetHocKyLop(plan, classCode);
    QHash<QString, int> recordOf;  // by unit, that of this term before any other
    int position = 0;
    QStringList postponed;
    for (const int record : recordsOf.value(classCode)) {
      const sql::Row row = own.row(record);
      const QString unit = row.text("mahp").trimmed();
      const int planned = row.integer("lanhb");
      const bool inTerm = planned == term, isElsewhere = elsewhere.contains({classCode, unit, planned});
      if (inTerm && !onlyAdds && !isElsewhere && !units.contains(unit)) {
        postponed += GetHocPhanInfo(unit).name;
        if (!decided || decided->allowed.contains(classCode)) dropped.append({row["ID"]});
      }
      const bool isEarlier = planned > 0 && planned < term && units.contains(unit);
      const bool stays = isElsewhere || (isEarlier && (onlyAdds || isTaught(classCode, unit, planned)));
      if (inTerm || (!stays && !recordOf.contains(unit))) recordOf.insert(unit, record);
      position = std::max(position, row.integer("stt"));
    }
    if (!postponed.isEmpty()) lost.insert(classCode, postponed.join(", "));
    for (const QString& unit : units) {
      const int record = recordOf.contains(unit) ? recordOf[unit] : own.addRow();
      if (own.isAdded(record)) {
        own.set(record, "Malop", classCode);
        own.set(record, "mahp", unit);
        own.set(record, "stt", ++position);
      }
      if (own.row(record).integer("lanhb") != term) own.set(record, "lanhb", term);
    }
  }
  if (decided)
    requireDecided(
        *decided,
        "Những học phần sau không có trong kế hoạch học kỳ này, sẽ bị bỏ khỏi kế hoạch thực tế của lớp:",
        lost, GetLopHPInfo);
  own.update();
  db().execMany("delete from udeHocBong where ID = ?", dropped);
  catalog::endCommonExam();
  transaction.commit();
}

}  // namespace plans
