#include "rules/exams/examplan.h"

#include <map>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/splitclasses.h"
#include "rules/common/visibility.h"
#include "rules/exams/classexam.h"
#include "rules/exams/guards.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace exams {
namespace {

QString firstSitting() { return FillTieuThucByPrefix("KD", 1); }

/// A study group is a pair by itself.
QString pairKey(const QString& classCode, const QString& unit) {
  if (isGroup(classCode) || isGroup(unit)) return lookupKey(isGroup(unit) ? unit : classCode);
  return lookupKey(classCode) + ' ' + lookupKey(unit);
}

/// The stored exams by class and course unit; a common exam stands under each of its classes.
class ClassExams {
 public:
  ClassExams()
      : rows_(db().query("select ID, Lop, mahp, ma, ten, Nhom, stt, ngaythi, ThoiGianThi, Ghichu, tcThi "
                         "from udeKhoaThi where mahp is not null order by ID")) {
    const QString column = firstSitting();
    for (const sql::Row row : rows_) {
      const bool isOfRetake = isRetake(row.text("ma")), isFirst = row.text("ma") == column;
      for (const QString& classCode : row.text("Lop").split(',')) {
        const QString key = pairKey(classCode.trimmed(), row.text("mahp"));
        if (isOfRetake)
          retaken_ += key;
        else if (isFirst && !first_.contains(key))
          first_.insert(key, row.index());
      }
    }
  }

  std::optional<sql::Row> firstSittingOf(const PlannedExam& pair) const {
    const auto found = first_.constFind(pairKey(pair.classCode, pair.unit));
    return found == first_.cend() ? std::nullopt : std::optional(rows_.row(*found));
  }
  bool isRetaken(const PlannedExam& pair) const {
    return retaken_.contains(pairKey(pair.classCode, pair.unit));
  }

 private:
  const sql::Recordset rows_;
  QHash<QString, int> first_;
  QSet<QString> retaken_;
};

sql::Recordset taughtPairs(const PlanChoice& choice) {
  const Condition where =
      withoutHalves(underCode("w.Malop", choice.classesUnder) &&
                    Condition{"w.mahp <> '' and w.mahp like ?", {choice.unitsUnder + '%'}});
  Condition having;
  if (choice.group.isEmpty() && choice.from.isValid()) having = {"max(l.NgayHoc) >= ?", {choice.from}};
  if (choice.group.isEmpty() && choice.to.isValid())
    having = having && Condition{"max(l.NgayHoc) < ?", {choice.to.addDays(1)}};
  return db().query(
      "select w.Malop, w.mahp, u.TenHP, u.heso, u.sogio, u.LyThuyet, u.thuchanh, u.TietKiemtra, "
      "max(w.idcode) as idcode, max(w.MaGV) as MaGV, min(l.NgayHoc) as NgayBD, max(l.NgayHoc) as NgayKT, "
      "sum(l.Tiet2 - l.Tiet1 + 1) as sl from udeTKBCT l join udeTKB w on w.ID = l.TkbID "
      "left join udeHocPhan u on u.mahp = w.mahp where " +
          where.sql +
          " group by w.Malop, w.mahp, u.TenHP, u.heso, u.sogio, u.LyThuyet, u.thuchanh, u.TietKiemtra "
          "having " +
          having.sql + " order by w.Malop, w.mahp",
      where.values + having.values);
}

/// What the plan keeps of an exam.
void take(PlannedExam& pair, const sql::Row& exam) {
  pair.hasExam = true;
  pair.group = exam.text("Nhom");
  pair.order = exam.integer("stt");
  pair.date = exam.date("ngaythi");
  pair.duration = exam.text("ThoiGianThi");
  pair.note = exam.text("Ghichu");
}

auto planOf(auto& pair) { return std::tie(pair.group, pair.date, pair.duration, pair.note); }

QString titleOf(const PlannedExam& pair) { return GetLopHPInfo(pair.classCode) + ", " + pair.unitName; }

void lay(Joining& joining, Edited<PlannedExam>& pair, const sql::Row& exam) {
  PlannedExam stored = pair.seen;
  take(stored, exam);
  pair.seen.hasExam = pair.now.hasExam = true;
  const int place = pair.now.order;
  const bool isMoved = place != pair.seen.order;
  joining.lay(pair, stored, titleOf(pair.now), Part{"Nhóm", &PlannedExam::group},
              Part{"Ngày thi", &PlannedExam::date}, Part{"Thời gian thi", &PlannedExam::duration},
              Part{"Ghi chú", &PlannedExam::note});
  pair.now.order = isMoved ? place : stored.order;  // whoever sorts last has his order
}

/// What the row of one class changes, over what others say of the exam that they sit together.
void combine(PlannedExam& exam, const Edited<PlannedExam>& pair) {
  const auto lay = [&](auto PlannedExam::*field, const char* caption) {
    if (pair.now.*field == pair.seen.*field) return;
    if (exam.*field != pair.seen.*field && exam.*field != pair.now.*field)
      throw Refusal(
          QString("%1 thi chung với lớp khác: chỉ nhập được một %2.").arg(titleOf(pair.now), caption));
    exam.*field = pair.now.*field;
  };
  lay(&PlannedExam::group, "nhóm");
  lay(&PlannedExam::date, "ngày thi");
  lay(&PlannedExam::duration, "thời gian thi");
  lay(&PlannedExam::note, "ghi chú");
}

/// The class exam was deleted: the unit stands in the plan as one without any.
void lose(Joining& joining, Edited<PlannedExam>& pair) {
  joining.loseRow("Khóa thi của " + titleOf(pair.seen));
  for (PlannedExam* one : {&pair.seen, &pair.now}) {
    one->hasExam = false;
    one->order = 0;
    planOf(*one) = std::tuple(QString(), QDate(), QString(), QString());
  }
}

}  // namespace

double PlannedExam::hoursLeft() const { return GetHocPhanInfo(unit).hoursToTeach() - scheduled; }

QList<PlannedExam> loadExamPlan(const PlanChoice& choice) {
  // Practice is listed apart, and the exam itself isn't listed by that.
  const QString ofParts =
      "(select p.ID from udeKhoaThi p join udeTieuthuc c on c.ma = p.ma where trongso < 1)";
  QHash<QString, int> candidates;
  for (const sql::Row row :
       db().query("select left(mahs, 10), mahp, count(*) from udeKhoaThiCT where mahs like ? and "
                  "isnull(maKT, 0) not in " +
                      ofParts + " group by left(mahs, 10), mahp",
                  {choice.classesUnder + '%'}))
    candidates.insert(pairKey(row.text(0), row.text(1)), row.integer(2));
  for (const sql::Row row : db().query(
           "select e.mahp, (select count(*) from udeKhoaThiCT c where c.maKT = e.ID) from udeKhoaThi e "
           "where len(e.mahp) > ? and e.mahp like ? and e.ID not in " +
               ofParts,
           {kCourseUnitCode, choice.classesUnder + '%'}))
    candidates[pairKey({}, row.text(0))] += row.integer(1);
  const ClassExams stored;

  QList<PlannedExam> plan;
  for (const sql::Row row : taughtPairs(choice)) {
    PlannedExam pair{.classCode = row.text("Malop").trimmed(),
                     .unit = row.text("mahp").trimmed(),
                     .unitName = row.text("TenHP"),
                     .credits = row.number("heso"),
                     .hours = row.number("sogio"),
                     .theory = row.number("LyThuyet"),
                     .practice = row.number("thuchanh"),
                     .tests = row.number("TietKiemtra"),
                     .plan = row.text("idcode").left(kYearAndTerm) + "11",
                     .teacher = row.text("MaGV").trimmed(),
                     .firstLesson = row.date("NgayBD"),
                     .lastLesson = row.date("NgayKT"),
                     .scheduled = row.number("sl")};
    pair.candidates = candidates.value(pairKey(pair.classCode, pair.unit));
    if (const std::optional<sql::Row> exam = stored.firstSittingOf(pair))
      take(pair, *exam);
    else if (stored.isRetaken(pair))
      continue;
    if (maySee(pair.classCode) &&
        (choice.group.isEmpty() || lookupKey(pair.group) == lookupKey(choice.group)))
      plan += pair;
  }
  if (!choice.group.isEmpty()) std::ranges::stable_sort(plan, {}, &PlannedExam::order);
  return plan;
}

QStringList examGroups() {
  return sql::textsIn(db().query(
      "select Nhom, max(ID) from udeKhoaThi where Nhom <> '' group by Nhom order by max(ID) desc"));
}

void saveExamPlan(QList<Edited<PlannedExam>>& edited, const QList<PlannedExam>& moved) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "class exams");
  requireRight(kPlanCommand, Right::Edit);
  const ClassExams exams;
  Joining joining;
  for (Edited<PlannedExam>& pair : edited) {
    requireInScope({pair.now.classCode});
    if (pair.now.unitName.isEmpty())
      throw Refusal("Học phần không còn trong danh mục, không lập kế hoạch thi được: " + pair.now.unit);
    if (const std::optional<sql::Row> exam = exams.firstSittingOf(pair.now))
      lay(joining, pair, *exam);
    else if (pair.seen.hasExam)
      lose(joining, pair);
  }
  joining.finish();
  QHash<QString, QString> common;  // exams that only the classes' study plans tell of yet
  for (const sql::Row row : db().query("select Malop, mahp, Thichung from udeHocBong where Thichung <> ''"))
    common.insert(pairKey(row.text(0), row.text(1)), row.text(1) + ' ' + row.text(2));
  const auto examOf = [&](const PlannedExam& pair) {
    const QString key = pairKey(pair.classCode, pair.unit);
    const std::optional<sql::Row> exam = exams.firstSittingOf(pair);
    return exam ? exam->text("ID") : common.value(key, key);
  };
  std::map<QString, PlannedExam> together;
  for (const Edited<PlannedExam>& pair : std::as_const(edited))
    combine(together.try_emplace(examOf(pair.now), pair.seen).first->second, pair);

  const QString column = firstSitting();
  QList<sql::Params> additions, updates, orders;
  const auto add = [&](const PlannedExam& pair) {
    const ClassExamKey key = classExamKey(pair.classCode, pair.unit, column);
    additions += sql::Params{pair.group,     pair.order,    pair.date, pair.duration, pair.note,
                             key.examName(), key.classCode, key.unit,  column};
  };
  for (auto& [stored, now] : edited) {
    planOf(now) = planOf(together.at(examOf(now)));
    const std::optional<sql::Row> exam = exams.firstSittingOf(now);
    if (!exam) {
      if (planOf(now) == planOf(stored)) continue;
      add(now);
      now.hasExam = true;
      continue;
    }
    if (exam->flag("tcThi") &&
        std::tie(stored.date, stored.duration, stored.note) != std::tie(now.date, now.duration, now.note))
      throw Refusal("Khóa thi đã tổ chức thi, không thể sửa được: " + exam->text("ten"));
    updates += sql::Params{now.group, now.order, now.date, now.duration, now.note, (*exam)["ID"]};
  }
  for (const PlannedExam& pair : moved) {
    if (pair.unitName.isEmpty()) continue;
    requireInScope({pair.classCode});
    if (const std::optional<sql::Row> exam = exams.firstSittingOf(pair))
      orders += sql::Params{pair.order, (*exam)["ID"]};
    else if (!pair.hasExam)
      add(pair);
  }
  db().execMany(
      "insert into udeKhoaThi (Nhom, stt, ngaythi, ThoiGianThi, Ghichu, ten, Lop, mahp, ma, GioThi) "
      "values (?, ?, ?, ?, ?, ?, ?, ?, ?, '')",
      additions);
  db().execMany("update udeKhoaThi set stt = ? where ID = ?", orders);
  db().execMany(
      "update udeKhoaThi set Nhom = ?, stt = ?, ngaythi = ?, ThoiGianThi = ?, Ghichu = ? where ID = ?",
      updates);
  transaction.commit();
}

}  // namespace exams
