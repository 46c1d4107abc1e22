#include "rules/exams/placement.h"

#include <QSet>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/visibility.h"
#include "rules/exams/entrants.h"
#include "rules/exams/guards.h"
#include "sql/lock.h"

namespace exams {
namespace {

constexpr char kRoomGone[] = "Phòng %1 vừa bị xóa hoặc đổi tên ở máy khác.";

Condition rowsOf(const Sitting& sitting) {
  if (sitting.subjects.isEmpty()) return {"maKT = ?", {sitting.round}};
  return Condition{"maKT = ?", {sitting.round}} && oneOf("mahp", sitting.subjects);
}

/// Whoever sits in a room that is called otherwise by now isn't found. Nobody renames one until the running
/// transaction ends.
void requireRooms(const QList<SeatedRoom>& rooms) {
  const sql::Lock lock(db(), "rooms");
  QSet<QString> stored;
  for (const sql::Row row : db().query("select maPhong from udePhongHoc")) stored += lookupKey(row.text(0));
  for (const SeatedRoom& room : rooms)
    if (!stored.contains(lookupKey(room.name))) throw Refusal(QString(kRoomGone).arg(room.name));
}

void deleteVisible(const Condition& rows) {
  const Condition where = rows && visibleCodes("udeKhoaThiCT.mahs");
  db().exec("delete from udeKhoaThiCT where " + where.sql, where.values);
}

/// The stored rows of a sitting, and the seats that are being given. To be made inside an `ExamChange`.
class Seating {
 public:
  Seating(const Sitting& sitting, const QList<Numbered>& students, Earlier earlier = Earlier::Keep)
      : sitting_(sitting) {
    if (sitting.subjects.isEmpty()) throw Refusal("Phải chọn môn học");
    QStringList codes;
    for (const auto& [student, number, renumbered] : students) {
      if (number.trimmed().isEmpty()) throw Refusal("Chưa có Số báo danh nên không thể xếp phòng");
      codes += student;
    }
    requireInScope(codes);
    holdStudents(codes);
    const Condition where = rowsOf(sitting);
    if (earlier == Earlier::Delete) deleteVisible(where);
    for (const sql::Row row :
         db().query("select ID, mahs, mahp, SBD, phong from udeKhoaThiCT where " + where.sql + " order by ID",
                    where.values))
      stored_[row.text(1).trimmed()] +=
          Row{row[0].integer(), lookupKey(row.text(2)), row.text(3), row.text(4).trimmed()};
    for (const QString& subject : sitting.subjects) {
      const Admission admission(sitting.round, subject, codes);
      for (const QString& student : std::as_const(codes)) {
        if (admission.admits(student)) continue;
        barred_ += student + lookupKey(subject);
        if (!admission.isExempt(student)) remarks_[student] = admission.leftOut()[student];
      }
      marks_.insert(lookupKey(subject), marksSoFar(admission.kind(), subject, codes));
      noteFailed(subject, codes);
    }
  }

  const Remarks& remarks() const { return remarks_; }
  /// Who sits at least one of the subjects.
  QList<Numbered> coming(QList<Numbered> students) const {
    students.removeIf([this](const Numbered& one) {
      return std::ranges::all_of(sitting_.subjects, [&](const QString& subject) {
        return barred_.contains(one.student + lookupKey(subject));
      });
    });
    return students;
  }

  bool isPlaced(const QString& student) const { return stored_.contains(student); }
  /// In each subject that he sits.
  bool hasSeats(const Numbered& one) const {
    const QList<Row> rows = stored_.value(one.student);
    return std::ranges::all_of(sitting_.subjects, [&](const QString& subject) {
      return barred_.contains(one.student + lookupKey(subject)) ||
             std::ranges::find(rows, lookupKey(subject), &Row::subject) != rows.end();
    });
  }

  /// How many sit in each room, by `lookupKey`, when these students have left theirs.
  QHash<QString, int> takenWithout(const QList<Numbered>& leaving) const {
    QHash<QString, QList<Row>> staying = stored_;
    for (const Numbered& one : leaving) staying.remove(one.student);
    QHash<QString, int> taken;
    for (const QList<Row>& rows : std::as_const(staying)) {
      QSet<QString> rooms;
      for (const Row& row : rows) rooms += lookupKey(row.room);
      for (const QString& room : rooms) ++taken[room];
    }
    return taken;
  }

  /// The rooms that some of them would leave for this one.
  QMap<QString, QString> leftFor(const SeatedRoom& room, const QList<Numbered>& students) const {
    QMap<QString, QString> rooms;
    for (const Numbered& one : students)
      for (const Row& row : stored_.value(one.student))
        if (!row.room.isEmpty() && lookupKey(row.room) != lookupKey(room.name))
          rooms.insert(one.student, row.room);
    return rooms;
  }

  void seat(const Numbered& one, const SeatedRoom& room) {
    const QList<Row> earlier = stored_.take(one.student);
    const bool keeps = !one.renumbered && !earlier.isEmpty() && !earlier.first().number.isEmpty();
    const QString number = keeps ? earlier.first().number : one.number;
    for (const QString& subject : sitting_.subjects) {
      bool moved = false;
      for (const Row& row : earlier) {
        if (row.subject != lookupKey(subject)) continue;
        if (std::exchange(moved, true)) {
          doubles_ += sql::Params{row.id};
          continue;
        }
        const bool sitsAgain =
            failed_.contains(one.student + row.subject) && lookupKey(row.room) != lookupKey(room.name);
        moves_ += sql::Params{number, room.name, room.order,
                              sitsAgain ? sql::Value(marks_[row.subject].value(one.student)) : sql::Value(),
                              row.id};
      }
      if (!moved && !barred_.contains(one.student + lookupKey(subject)))
        additions_ += sql::Params{number,
                                  room.name,
                                  room.order,
                                  sitting_.round,
                                  one.student,
                                  subject,
                                  marks_[lookupKey(subject)].value(one.student)};
    }
    if (numbers_.contains(lookupKey(number))) refuseNumber(number);
    numbers_ += lookupKey(number);
  }

  /// Who stays in his seat may have got another number.
  void renumber(const Numbered& one) {
    if (!one.renumbered) return;
    for (const Row& row : stored_.take(one.student)) renumbered_ += sql::Params{one.number, row.id};
    if (numbers_.contains(lookupKey(one.number))) refuseNumber(one.number);
    numbers_ += lookupKey(one.number);
  }

  void store() const {
    for (const QList<Row>& rows : stored_)
      for (const Row& row : rows)
        if (numbers_.contains(lookupKey(row.number))) refuseNumber(row.number);
    db().execMany("delete from udeKhoaThiCT where ID = ?", doubles_);
    db().execMany(
        "update udeKhoaThiCT set SBD = ?, phong = ?, sttPhong = ?, SoDiem = coalesce(?, SoDiem) where ID = ?",
        moves_);
    db().execMany("update udeKhoaThiCT set SBD = ? where ID = ?", renumbered_);
    db().execMany(
        "insert into udeKhoaThiCT (SBD, phong, sttPhong, maKT, mahs, mahp, SoDiem) "
        "values (?, ?, ?, ?, ?, ?, ?)",
        additions_);
  }

 private:
  struct Row {
    qint64 id;
    QString subject, number, room;
  };

  void noteFailed(const QString& subject, const QStringList& students) {
    QHash<QString, Seat> marked = seatsIn(sitting_.round, subject, students);
    marked.removeIf([](const auto& seat) { return !seat->isMarked; });
    for (const auto& [student, best] : bestMarks(subject, marked.keys()).asKeyValueRange())
      if (best.value && !best.passes()) failed_ += student + lookupKey(subject);
  }

  [[noreturn]] static void refuseNumber(const QString& number) {
    throw Refusal("Số báo danh " + number + " bị trùng trong khóa thi, cần phát sinh lại số báo danh.");
  }

  const Sitting sitting_;
  QHash<QString, QList<Row>> stored_;  ///< of the students who haven't been given another seat
  QSet<QString> numbers_;
  QSet<QString> barred_;                       ///< student and subject that he doesn't sit here
  QSet<QString> failed_;                       ///< the same of who did: another room is for the next sitting
  QHash<QString, QHash<QString, int>> marks_;  ///< by subject and student, so far
  Remarks remarks_;
  QList<sql::Params> doubles_, moves_, renumbered_, additions_;
};

QList<QList<Numbered>> classRuns(const QList<Numbered>& students) {
  QList<QList<Numbered>> runs;
  for (const Numbered& one : students) {
    if (runs.isEmpty() || runs.last().last().student.left(kClassCode) != one.student.left(kClassCode))
      runs.emplace_back();
    runs.last() += one;
  }
  return runs;
}

/// Gives those who found no seat. These stay in their old ones, which are then not free for those before: so
/// fewer are tried until all of them fit.
QList<Numbered> seatInOrder(Seating& seating, const QList<Numbered>& students,
                            const QList<SeatedRoom>& rooms) {
  for (qsizetype tried = students.size();;) {
    const QHash<QString, int> taken = seating.takenWithout(students.first(tried));
    QList<const SeatedRoom*> seats;
    for (const SeatedRoom& room : rooms)
      seats.insert(seats.size(), std::max(room.seats - taken.value(lookupKey(room.name)), 0), &room);
    if (seats.size() >= tried) {
      for (qsizetype place = 0; place < tried; ++place) seating.seat(students[place], *seats[place]);
      return students.sliced(tried);
    }
    tried = seats.size();
  }
}

/// Gives the students of the classes that found no room.
QList<Numbered> seatByClass(Seating& seating, const QList<Numbered>& students, QList<SeatedRoom> rooms) {
  QList<Numbered> left;
  for (const QList<Numbered>& run : classRuns(students)) {
    const QHash<QString, int> taken = seating.takenWithout(run);
    const auto room = std::ranges::find_if(rooms, [&](const SeatedRoom& one) {
      return !taken.contains(lookupKey(one.name)) && (one.seats == 0 || run.size() <= one.seats);
    });
    if (room == rooms.end()) {
      left += run;
      continue;
    }
    for (const Numbered& one : run) seating.seat(one, *room);
    rooms.erase(room);
  }
  return left;
}

/// Takes out who keeps his seat, or the classes that do, and gives them.
QList<Numbered> takeSeated(const Seating& seating, QList<Numbered>& students, Fill fill) {
  const auto hasSeats = [&](const Numbered& one) { return seating.hasSeats(one); };
  QList<Numbered> seated, others;
  if (fill == Fill::BySeats)
    for (const Numbered& one : std::as_const(students)) (hasSeats(one) ? seated : others) += one;
  else
    for (const QList<Numbered>& run : classRuns(students))
      (std::ranges::all_of(run, hasSeats) ? seated : others) += run;
  students = others;
  return seated;
}

}  // namespace

QList<SeatedRoom> roomsFor(const Sitting& sitting) {
  const auto useOf = [](const Condition& where) {
    return db().query("select phong, min(sttPhong), count(distinct mahs) from udeKhoaThiCT where " +
                          where.sql + " group by phong",
                      where.values);
  };
  sql::Recordset used = useOf(rowsOf(sitting));
  const bool ownRows = !used.isEmpty();
  if (!ownRows) used = useOf(rowsOf({sitting.round}));
  QList<SeatedRoom> rooms;
  for (const sql::Row row :
       db().query("select maPhong, sochothi, Ghichu from udePhongHoc order by stt, ID")) {
    SeatedRoom room{.name = row.text(0).trimmed(), .seats = row.integer(1), .note = row.text(2)};
    if (const int use = used.find("phong", room.name); use >= 0) {
      room.order = used.row(use).integer(1);
      room.taken = ownRows ? used.row(use).integer(2) : 0;
    }
    rooms += room;
  }
  return rooms;
}

void SavePhong(Edited<SeatedRoom>& room) {
  sql::Transaction transaction(db());
  requireRight(kRoomsCommand, Right::Edit);
  const QString& name = room.now.name;
  sql::Recordset stored = db().query("select * from udePhongHoc where maPhong = ? order by ID", {name});
  if (stored.isEmpty()) throw Refusal(QString(kRoomGone).arg(name));
  Joining joining;
  joining.lay(room,
              SeatedRoom{.seats = stored.first().integer("sochothi"), .note = stored.first().text("Ghichu")},
              "Phòng " + name, Part{"Số ghế", &SeatedRoom::seats}, Part{"Ghi chú", &SeatedRoom::note});
  joining.finish();
  stored.set(0, "sochothi", room.now.seats);
  stored.set(0, "Ghichu", room.now.note);
  stored.update();
  transaction.commit();
}

Placed placedIn(const Sitting& sitting) {
  const Condition where = rowsOf(sitting) && visibleCodes("udeKhoaThiCT.mahs");
  Placed placed;
  for (const sql::Row row : db().query("select mahs, max(isnull(Phach, 0)) from udeKhoaThiCT where " +
                                           where.sql + " group by mahs order by mahs",
                                       where.values)) {
    placed.students += row.text(0).trimmed();
    placed.coded |= row.integer(1) > 0;
  }
  return placed;
}

int countClassRuns(const QList<Numbered>& students) { return int(classRuns(students).size()); }

int placeAll(const Sitting& sitting, const QList<Numbered>& students, const QList<SeatedRoom>& rooms,
             Fill fill, Earlier earlier, Remarks* remarks, const std::optional<Placed>& seen) {
  ExamChange change(sitting.round);
  requireRooms(rooms);
  if (earlier == Earlier::Delete && seen && placedIn(sitting) != *seen)
    throw Refusal("Chỗ thi hoặc số phách vừa được đổi ở máy khác. Hãy xếp phòng lại.");
  Seating seating(sitting, students, earlier);
  QList<Numbered> coming = seating.coming(students);
  const QList<Numbered> seated = takeSeated(seating, coming, fill);  // nobody after `Earlier::Delete`
  const QList<Numbered> left =
      fill == Fill::BySeats ? seatInOrder(seating, coming, rooms) : seatByClass(seating, coming, rooms);
  for (const Numbered& one : seated) seating.renumber(one);
  seating.store();
  if (remarks) *remarks = seating.remarks();
  change.commit();
  return int(
      std::ranges::count_if(left, [&](const Numbered& one) { return !seating.isPlaced(one.student); }));
}

void placeInRoom(const Sitting& sitting, const QList<Numbered>& students, const SeatedRoom& room,
                 Remarks* remarks, const std::optional<Replacing>& decided) {
  ExamChange change(sitting.round);
  requireRooms({room});
  Seating seating(sitting, students);
  QList<Numbered> coming = seating.coming(students);
  if (decided) {
    requireDecided(*decided, "Đã có phòng thi khác:", seating.leftFor(room, coming));
    coming = without(decided->kept, coming);
  }
  const int free = room.seats - seating.takenWithout(coming).value(lookupKey(room.name));
  if (room.seats > 0 && coming.size() > free)
    throw Refusal(QString("Phòng %1 chỉ còn %2 ghế.").arg(room.name).arg(std::max(free, 0)));
  for (const Numbered& one : coming) seating.seat(one, room);
  seating.store();
  if (remarks) *remarks = seating.remarks();
  change.commit();
}

void takeOutOfRoom(const Sitting& sitting, const QStringList& students, const QString& room) {
  ExamChange change(sitting.round);
  requireInScope(students);
  for (const sql::InList& some : sql::inLists(students))
    deleteVisible(rowsOf(sitting) &&
                  Condition{"phong = ? and mahs in " + some.sql, sql::Params{room} + some.values});
  change.commit();
}

void clearPlacement(qint64 round) {
  ExamChange change(round, kRoomsCommand, Right::Delete);
  deleteVisible(rowsOf({round}));
  change.commit();
}

}  // namespace exams
