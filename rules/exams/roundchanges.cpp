#include "rules/exams/roundchanges.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/exams/guards.h"
#include "sql/lock.h"

namespace exams {
namespace {

constexpr int kLongestList = 1000;  // of `Lop` and `manganh`

void describe(sql::Recordset& row, const Exam& round) {
  const QString classes = round.classes.join(','), majors = round.majors.join(',');
  if (std::max(classes.size(), majors.size()) > kLongestList)
    throw Refusal("Khóa thi có quá nhiều lớp, cần chia thành nhiều khóa thi.");
  row.set(0, "ten", round.name.trimmed());
  row.set(0, "Ghichu", round.note);
  if (round.date.isValid()) row.set(0, "ngaythi", round.date);
  row.set(0, "manganh", majors);
  row.set(0, "Lop", classes);
  row.set(0, "thiTuyen", round.kind == Kind::Entrance);
  row.set(0, "TotNghiep",
          round.kind == Kind::RoomsOnly ? sql::Value() : sql::Value(round.kind == Kind::Graduation));
}

Condition seatsOfClassesLeaving(const Exam& before, const Exam& now) {
  QStringList leaving = now.held ? QStringList() : before.classes;
  leaving.removeIf([&](const QString& one) { return now.classes.contains(one); });
  return Condition{"maKT = ?", {now.id}} && inClasses("mahs", leaving);
}

/// What stays as it is once a round has been held.
auto aboutOf(const Exam& round) {
  return std::tie(round.name, round.kind, round.majors, round.classes, round.date, round.note);
}

void laySchedule(Joining& joining, Edited<Exam>& edit, const Exam& stored) {
  joining.lay(edit, stored, stored.name, Part{"Ngày thi", &Exam::date}, Part{"Giờ thi", &Exam::time},
              Part{"Thời gian thi", &Exam::duration}, Part{"Đã tổ chức thi", &Exam::held},
              Part{"Đã hoàn thành", &Exam::completed}, Part{"Công bố", &Exam::published});
}

void join(Edited<Exam>& round, const Exam& stored) {
  Joining joining;
  laySchedule(joining, round, stored);
  joining.lay(round, stored, stored.name, Part{"Tên khóa thi", &Exam::name}, Part{"Ghi chú", &Exam::note},
              Part{"Loại khóa thi", &Exam::kind});
  for (QStringList Exam::*codes : {&Exam::majors, &Exam::classes}) {
    round.now.*codes = joinedSet(round.seen.*codes, round.now.*codes, stored.*codes);
    round.seen.*codes = stored.*codes;
  }
  joining.finish();
}

}  // namespace

qint64 saveRound(Edited<Exam>& edit) {
  Exam& round = edit.now;
  sql::Transaction transaction(db());
  requireRight(kRoomsCommand, Right::Edit);
  if (round.name.trimmed().isEmpty()) throw Refusal("Chưa đặt tên cho khóa thi");
  const Exam stored = round.id == 0 ? Exam() : lockExam(round.id);
  if (!round.date.isValid()) round.date = edit.seen.date;  // an empty box leaves it
  if (round.id != 0) join(edit, stored);
  requireInScope(stored.classes + stored.majors + round.classes + round.majors);
  if (round.held && aboutOf(round) != aboutOf(stored)) requireNotHeld(stored);
  sql::Recordset row = db().query("select * from udeKhoaThi where ID = ?", {round.id});
  if (row.isEmpty()) row.addRow();
  if (!stored.held || !round.held) describe(row, round);
  row.set(0, "GioThi", round.time);
  row.set(0, "ThoiGianThi", round.duration);
  row.set(0, "tcThi", round.held);
  row.set(0, "hoanthanh", round.held && round.completed);
  row.set(0, "view", round.published);
  row.update();
  const Condition seats = seatsOfClassesLeaving(stored, round);
  db().exec("delete from udeKhoaThiCT where " + seats.sql, seats.values);
  transaction.commit();
  return row.first()["ID"].integer();
}

int seatedInClassesLeaving(const Edited<Exam>& round) {
  const Condition seats = seatsOfClassesLeaving(round.seen, round.now);
  return int(
      db().value("select count(distinct mahs) from udeKhoaThiCT where " + seats.sql, seats.values).integer());
}

void deleteExam(qint64 id, const QString& command, int bits) {
  ExamChange change(id, command, bits);
  const Exam exam = *findExam(id);
  QStringList concerned = exam.isRound() ? exam.classes + exam.majors : exam.classes.mid(0, 1);
  if (isGroup(exam.unit)) concerned.clear();  // its major is only where it is listed
  for (const sql::Row row : db().query("select distinct mahs from udeKhoaThiCT where maKT = ?", {id}))
    concerned += row.text(0);
  requireInScope(concerned);
  db().exec("delete from udeKhoaThiCT where maKT = ?", {id});
  db().exec("delete from udeKhoaThi where ID = ?", {id});
  change.commit();
}

void holdCompletedOnce() {
  constexpr char kMarker[] = "11.06.13";
  if (GetConfig(kMarker, "0") != "0") return;
  sql::Transaction transaction(db());
  db().exec("update udeKhoaThi set tcThi = 1 where hoanthanh = 1");
  SetConfig(kMarker, "1");
  transaction.commit();
}

QList<Exam> classExams(const QString& code, QDate from, QDate to, bool onlyComing) {
  Condition where{"Lop <> '' and ma <> '' and mahp <> '' and ',' + Lop like ?", {"%," + code + '%'}};
  if (from.isValid()) where = where && Condition{"ngaythi >= ?", {from}};
  if (to.isValid()) where = where && Condition{"ngaythi < ?", {to.addDays(1)}};
  if (onlyComing) where = where && Condition{"isnull(tcThi, 0) = 0"};
  return examsWhere(where, "Lop, ngaythi, GioThi, ID");
}

void reschedule(QList<Edited<Exam>>& exams) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "class exams");
  requireRight(kListsCommand, Right::Edit);
  sql::Params ids;
  for (const Edited<Exam>& edit : exams) ids += edit.seen.id;
  QHash<qint64, Exam> stored;
  for (const sql::InList& some : sql::inLists(ids))
    for (const Exam& exam : examsWhere({"ID in " + some.sql, some.values})) stored.insert(exam.id, exam);
  Joining joining;
  QList<sql::Params> rows;
  for (Edited<Exam>& edit : exams) {
    requireInScope(edit.seen.classes);
    const auto exam = stored.constFind(edit.seen.id);
    if (exam == stored.cend()) throw Refusal("Khóa thi này vừa bị xóa ở máy khác: " + edit.seen.name);
    laySchedule(joining, edit, *exam);
    const auto changed = [&]<class Field>(Field Exam::*field) {
      return edit.now.*field == edit.seen.*field ? sql::Value() : sql::Value(edit.now.*field);
    };
    rows += sql::Params{changed(&Exam::date), changed(&Exam::time),      changed(&Exam::duration),
                        changed(&Exam::held), changed(&Exam::published), changed(&Exam::completed),
                        edit.seen.id};
  }
  joining.finish();
  db().execMany(
      "update udeKhoaThi set ngaythi = coalesce(?, ngaythi), GioThi = coalesce(?, GioThi), "
      "ThoiGianThi = coalesce(?, ThoiGianThi), tcThi = coalesce(?, tcThi), [view] = coalesce(?, [view]), "
      "hoanthanh = coalesce(?, hoanthanh) where ID = ?",
      rows);
  transaction.commit();
}

}  // namespace exams
