#include "rules/plans/planunits.h"

#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/plans/planbuilding.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace plans {
namespace {

/// Inside the action's transaction.
void claim(int rights) {
  requireRight(kUnitListRights, rights);
  const sql::Lock lock(db(), "plans");
}

/// Hands out the codes that no group of any plan has, by the rule of `FreeCodes` (newcodes.h) but for many
/// units at once, and beyond 99.
class GroupCodes {
 public:
  explicit GroupCodes(const QString& plan) : year_(plan.mid(2, 2)) {
    for (const sql::Row row :
         db().query("select malopHP from udeLopHocPhan where substring(malopHP, 8, 2) = ?", {year_}))
      taken_ += row.text(0).trimmed();
    const QString ofAnyUnit = QString(kCourseUnitCode, '_') + year_;
    int since = 0;
    for (const RestingCode& resting : restingCodes(CodeOf::Group, ofAnyUnit))
      restingSince_[resting.code] = ++since;
    for (const QString& code : codesWhere(CodeOf::Group, CodePlace::Deletion::Withheld, ofAnyUnit))
      taken_ += code.left(ofAnyUnit.size() + 2);
  }
  QString next(const QString& unit) {
    QString next;
    for (int serial = 1; serial <= 99 || next.isEmpty(); ++serial)
      if (const QString code = unit + year_ + QString::number(serial).rightJustified(2, '0');
          !taken_.contains(code) && (next.isEmpty() || restingSince_.value(code) < restingSince_.value(next)))
        next = code;
    return *taken_.insert(next);
  }

 private:
  QString year_;
  QSet<QString> taken_;
  QHash<QString, int> restingSince_;  ///< counted from 1
};

constexpr char kNewGroup[] = "insert into udeLopHocPhan (malopHP, idcode, tenLop, Mota) values (?, ?, ?, ?)";

/// Tells it from the unit's other groups.
QString groupName(const QString& group) {
  constexpr int kLongest = 50;
  const QString serial = " - nhóm " + QString::number(group.mid(kCourseUnitCode + 2).toInt());
  return GetHocPhanInfo(group.left(kCourseUnitCode)).name.left(kLongest - serial.size()) + serial;
}

}  // namespace

bool planExists(const QString& plan) {
  return !db().value("select top 1 ID from udeKehoach where idcode = ?", {plan}).isNull();
}

QHash<QString, int> countRegistrations(const QString& plan) {
  QHash<QString, int> counts;
  for (const sql::Row row :
       db().query("select mahp, count(*) from udeKeHoachDKy where idcode = ? group by mahp", {plan}))
    counts.insert(row.text(0).trimmed(), row.integer(1));
  return counts;
}

QList<OfferedUnit> offeredUnits(const QString& plan) {
  const QHash<QString, int> registered = countRegistrations(plan);
  QList<OfferedUnit> units;
  for (const sql::Row row : db().query(
           "select k.khoahoc, k.MaHocPhan, k.SLDukien, k.ChuThich from udeKehoach k inner join udeHocPhan u "
           "on u.mahp = k.MaHocPhan where k.idcode = ? and isnull(k.BoSung, 0) = 0 order by k.khoahoc, "
           "k.MaHocPhan",
           {plan})) {
    const QString unit = row.text(1).trimmed();
    units.append({row.integer(0), unit, row.integer(2), registered.value(unit), row.text(3)});
  }
  return units;
}

void offerCurricula(const QString& plan) {
  sql::Transaction transaction(db());
  claim(Right::Edit);
  db().exec("delete from udeKehoach where idcode = ? and len(MaHocPhan) > 0", {plan});
  if (!planExists(plan)) db().exec("insert into udeKehoach (idcode) values (?)", {plan});
  const PlanHead head{plan};
  const int last = mostTerms();
  const int first = head.term().toInt();  // a summer's is 3
  for (int term = first, cohort = head.year() - (first - 1) / 2; term <= last; term += 2, --cohort)
    db().exec(
        "insert into udeKehoach (idcode, khoahoc, MaHocPhan, BoSung) select distinct ?, ?, k.mahp, 0 from "
        "(select b.mahp from udeHocBong b inner join udeLop c on c.Malop = b.Malop where b.lanhb = ? and "
        "substring(b.Malop, 6, 2) = ? and isnull(c.ketthuc, 0) = 0 union select mahp from udeNganh_HocPhan "
        "where HocKy = ?) k inner join udeHocPhan u on u.mahp = k.mahp",
        {plan, cohort, term, QString::number(cohort).right(2), term});
  transaction.commit();
}

void saveOfferedUnits(const QString& plan, QList<Edited<OfferedUnit>>& units) {
  sql::Transaction transaction(db());
  claim(Right::Edit);
  if (!planExists(plan)) throw Refusal("Kế hoạch đào tạo này chưa lập");
  sql::Recordset stored = db().query("select * from udeKehoach where idcode = ?", {plan});
  QHash<std::pair<int, QString>, int> recordOf;
  for (const sql::Row row : stored)
    recordOf.insert({row.integer("khoahoc"), row.text("MaHocPhan").trimmed()}, row.index());
  Joining joining;
  QList<int> records;
  for (Edited<OfferedUnit>& edit : units) {
    records += recordOf.value({edit.now.cohort, edit.now.unit}, -1);
    const QString name = QString("Khóa %1, %2").arg(edit.now.cohort).arg(GetHocPhanInfo(edit.now.unit).name);
    if (records.last() < 0) {
      if (!edit.seen.unit.isEmpty()) throw Refusal(name + " vừa bị loại khỏi kế hoạch ở máy khác.");
      continue;
    }
    const sql::Row row = stored.row(records.last());
    joining.lay(edit, OfferedUnit{.expected = row.integer("SLDukien"), .remark = row.text("ChuThich")}, name,
                Part{"Số lượng dự kiến", &OfferedUnit::expected}, Part{"Ghi chú", &OfferedUnit::remark});
  }
  joining.finish();
  for (qsizetype i = 0; i < units.size(); ++i) {
    const OfferedUnit& unit = units[i].now;
    int record = records[i];
    if (record < 0) {
      record = stored.addRow();
      stored.set(record, "idcode", plan);
      stored.set(record, "khoahoc", unit.cohort);
      stored.set(record, "MaHocPhan", unit.unit);
    }
    stored.set(record, "BoSung", false);
    stored.set(record, "SLDukien", unit.expected);
    stored.set(record, "ChuThich", unit.remark);
  }
  stored.update();
  db().exec(
      "update udeKehoach set SLDangky = (select count(*) from udeKeHoachDKy d where d.idcode = "
      "udeKehoach.idcode "
      "and d.mahp = udeKehoach.MaHocPhan) where idcode = ? and len(MaHocPhan) > 0",
      {plan});
  transaction.commit();
}

void withdrawUnit(const QString& plan, int cohort, const QString& unit) {
  sql::Transaction transaction(db());
  claim(Right::Delete);
  const sql::Params offer{plan, unit};
  db().exec("delete from udeKehoach where idcode = ? and MaHocPhan = ? and isnull(khoahoc, 0) = ?",
            offer + sql::Params{cohort});
  if (db().value("select top 1 ID from udeKehoach where idcode = ? and MaHocPhan = ?", offer).isNull()) {
    deleteCodes(
        CodeOf::Group,
        sql::codesIn(db().query(
            "select malopHP from udeLopHocPhan where idcode = ? and left(malopHP, 7) = ? "
            "and not exists (select 1 from udeLopHocPhanCT m where m.malopHP = udeLopHocPhan.malopHP) "
            "and not exists (select 1 from udeTKB w where w.Malop = udeLopHocPhan.malopHP)",
            offer)));
    db().exec(
        "update udeKeHoachDKy set malopHP = '' where idcode = ? and mahp = ? and len(malopHP) > 0 "
        "and malopHP not in (select g.malopHP from udeLopHocPhan g)",
        offer);
  }
  transaction.commit();
}

void addGroups(const QString& plan, const QHash<QString, int>& counts) {
  constexpr int kMost = 999;
  sql::Transaction transaction(db());
  claim(Right::Edit);
  GroupCodes codes(plan);
  QList<sql::Params> groups;
  for (const auto [unit, count] : counts.asKeyValueRange()) {
    if (count > kMost) throw Refusal(QString("Mỗi học phần chỉ thêm được tối đa %1 lớp.").arg(kMost));
    for (int i = 0; i < count; ++i) {
      const QString group = codes.next(unit);
      groups.append({group, plan, groupName(group), ""});
    }
  }
  db().execMany(kNewGroup, groups);
  transaction.commit();
}

Grouped groupByClass(const QString& plan, const QStringList& units) {
  sql::Transaction transaction(db());
  claim(Right::Edit);
  GroupCodes codes(plan);
  QHash<QString, QString> groupOf;  // by unit + class
  for (const sql::Row row : db().query("select malopHP, Mota from udeLopHocPhan where idcode = ?", {plan}))
    groupOf.insert(row.text(0).left(kCourseUnitCode) + row.text(1).left(kClassCode), row.text(0).trimmed());

  const Condition where = Condition{"d.idcode = ?", {plan}} && visibleCodes("c.Malop");
  QList<sql::Params> groups, moves;
  for (const sql::Row row : db().query("select distinct d.mahp, c.Malop, c.tenLop from udeKeHoachDKy d "
                                       "inner join udeLop c on c.Malop = left(d.mahs, 10) where " +
                                           where.sql + " order by d.mahp, c.Malop",
                                       where.values)) {
    const QString unit = row.text(0).trimmed(), classCode = row.text(1);
    if (!units.contains(unit)) continue;
    QString& group = groupOf[unit + classCode];
    if (group.isEmpty()) {
      group = codes.next(unit);
      groups.append({group, plan, groupName(group), classCode + " - " + row.text(2)});
    }
    moves.append({group, plan, unit, LiteralPattern(classCode) + '%'});
  }
  db().execMany(kNewGroup, groups);
  db().execMany(
      "update udeKeHoachDKy set malopHP = '' where malopHP = ? and idcode = ? and mahp = ? and mahs not like "
      "?",
      moves);
  const qint64 students = db().execMany(
      "update udeKeHoachDKy set malopHP = ? where idcode = ? and mahp = ? and mahs like ?", moves);
  transaction.commit();
  return {int(students), int(moves.size())};
}

}  // namespace plans
