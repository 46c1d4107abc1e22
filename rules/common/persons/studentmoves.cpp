#include "rules/common/persons/studentmoves.h"

#include <QMap>
#include <QSet>
#include <map>

#include "rules/common/audit.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/editedlist.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/common/texts/texts.h"
#include "sql/lock.h"
#include "system/clock.h"

namespace {

using Moves = QList<CodeChange>;

bool sameMajor(const CodeChange& move) { return move.from.left(kMajorCode) == move.to.left(kMajorCode); }

/// Of the applicants only those have marks who were students before.
QSet<QString> formerStudentsAmong(QStringList codes) {
  codes.removeIf([](const QString& code) { return !isApplicant(code); });
  QSet<QString> found;
  for (const auto& [major, applicants] : byMajor(codes))
    if (const QString table = markTable(major); !table.isEmpty())
      for (const sql::Row row :
           StudentRows(applicants, "select distinct mahs from " + table + " where mahs %1"))
        found += row.text(0).trimmed();
  return found;
}

/// What becomes of people's records and marks when they move. The new code may be the class's alone.
struct Movers {
  explicit Movers(const QStringList& students)
      : formerStudents(formerStudentsAmong(students)), graduates(graduatesAmong(students)) {}

  /// Into a new record, and the old one stays: a graduate's also when he goes on at another level of his
  /// major or with a later intake, or applies again.
  bool beginAnew(const CodeChange& move) const {
    if (isApplicant(move.from)) return false;
    const bool graduate = graduates.contains(move.from);
    if (isApplicant(move.to)) return graduate;
    return !sameMajor(move) ||
           (graduate && (levelOf(move.from) != levelOf(move.to) || isLaterIntake(move.to, move.from)));
  }
  /// For those who begin anew.
  Beginning beginningOf(const CodeChange& move) const {
    if (isApplicant(move.to)) return Beginning::AsApplicant;
    return graduates.contains(move.from) ? Beginning::AfterGraduation : Beginning::InOtherMajor;
  }
  bool bringMarks(const CodeChange& move) const {
    return isApplicant(move.from) ? formerStudents.contains(move.from)
                                  : !isApplicant(move.to) || !beginAnew(move);
  }

  QSet<QString> formerStudents, graduates;
};

/// Parameters of "... set mahs = ? where mahs = ?".
QList<sql::Params> renames(const Moves& moves) {
  QList<sql::Params> rows;
  for (const auto& [from, to] : moves) rows += {to, from};
  return rows;
}

/// What stands in the school's database under students' codes.
QList<CodePlace> placesOfStudents() {
  QList<CodePlace> places = placesOf(CodeOf::Student);
  places.removeIf([](const CodePlace& place) { return place.site != CodePlace::Site::School; });
  return places;
}

void copyRows(const QString& table, const Moves& moves, const QString& which) {
  if (which.isEmpty()) return;
  if (table == kMarkTables) return GetDiemRowId(moves, which);
  QStringList columns;
  QString order;  // in which lists and the register read them
  for (const sql::ColumnInfo& column : db().columns(table))
    if (column.identity)
      order = " order by " + db().column(table, column.name);
    else if (column.name.compare("mahs", Qt::CaseInsensitive) != 0)
      columns += db().column(table, column.name);
  const QString names = columns.join(", ");
  db().execMany("insert into " + table + " (mahs, " + names + ") select ?, " + names + " from " + table +
                    " where mahs = ? and " + which + order,
                renames(moves));
}

/// Whoever studies a unit again with his own class does so with the new one.
void studyAgainWithNewClass(const Moves& moves) {
  std::map<std::pair<QString, QString>, QStringList> classes;
  for (const auto& [from, to] : moves) classes[{from.left(kClassCode), to.left(kClassCode)}] += to;
  for (const auto& [change, codes] : classes)
    for (const sql::InList& some : sql::inLists(codes))
      db().exec("update udeHocLai set Malop = ? where Malop = ? and mahs in " + some.sql,
                sql::Params{change.second, change.first} + some.values);
}

/// The old record is archived unless it is already; the new one studies, or applies.
void copyRecords(const Moves& moves, const Movers& movers) {
  QMap<Beginning, Moves> beginning;
  for (const CodeChange& move : moves) beginning[movers.beginningOf(move)] += move;
  QList<CodePlace> followers;
  for (const CodePlace& place : placesOfStudents()) {
    if (place.move == CodePlace::Move::Follows || place.move == CodePlace::Move::Ends) followers += place;
    for (const auto& [how, some] : beginning.asKeyValueRange())
      copyRows(place.table, some, takenAlong(place, how));
  }
  const Moves others = beginning.value(Beginning::InOtherMajor);
  changeCodes(followers, others);
  QList<sql::Params> backToOldMajor;  // which has a graduation exam of its own
  for (const auto& [from, to] : others) backToOldMajor += {from, to};
  db().execMany(
      "update udeKhoaThiCT set mahs = ? where mahs = ? and maKT in (select ID from udeKhoaThi where "
      "TotNghiep = 1)",
      backToOldMajor);
  // Graduates may not be in the archive yet.
  const QString graduated = graduationReasons().value(0, kOtherMajor);
  QList<sql::Params> left, begun, further, applying;
  for (const auto& [from, to] : moves) {
    const bool hasGraduated = movers.graduates.contains(from);
    left += {hasGraduated ? graduated : kOtherMajor, sys::today(), from};
    begun += sql::Params{to};
    if (hasGraduated) further += sql::Params{to};
    if (isApplicant(to)) applying += sql::Params{gMaHs, to};
  }
  db().execMany(
      "update udeHoSoSV set masv = isnull(masv, '') + '_C', Account = masv + '_C', luu = 1, "
      "lydoluu = case when luu = 1 then lydoluu else ? end, "
      "ngayluu = case when luu = 1 then ngayluu else ? end where mahs = ?",
      left);
  db().execMany("update udeHoSoSV set luu = 0, lydoluu = '', ngayluu = null, namLB = '0' where mahs = ?",
                begun);
  // What the record itself has of the study.
  db().execMany(
      "update udeHoSoSV set MaChucvu = null, TienVay = null, GhichuVay = null, LoaiThucTap = null, "
      "ctyThucTap2 = null, ctyThucTap3 = null, ghichuTN = null, GhiChuluu = null where mahs = ?",
      further);
  db().execMany(
      "update udeHoSoSV set sohs = 0, SoGiayBao = 0, TrungTuyen = 0, NhapHoc = 0, NGUOITAO = ?, "
      "Ngaytao = getdate() where mahs = ?",
      applying);
  restInArchive(moves);
}

/// Marks, but for those that are copied with a record, and the classes' added test columns.
void moveMarks(const Moves& moves, const Movers& movers) {
  Moves renamed, copied;
  QMap<QString, QList<sql::Params>> withdrawn;  // nothing else stays under their old codes
  QMap<QString, CodeChange> oldClasses;
  for (const CodeChange& move : moves) {
    if (!movers.bringMarks(move)) continue;
    oldClasses[move.from.left(kClassCode)] = move;
    if (movers.beginAnew(move)) continue;
    (sameMajor(move) ? renamed : copied) += move;
    if (!sameMajor(move)) withdrawn[markTable(move.from)] += sql::Params{move.from};
  }
  if (!renamed.isEmpty())
    db().execMany("update " + markTable(renamed.constFirst().to) + " set mahs = ? where mahs = ?",
                  renames(renamed));
  GetDiemRowId(copied);
  for (const auto& [marks, students] : withdrawn.asKeyValueRange())
    if (!marks.isEmpty()) db().execMany("delete from " + marks + " where mahs = ?", students);
  for (const auto& [from, to] : oldClasses)
    if (!markTable(from).isEmpty()) GetMaHeSo(to, from);
}

HistoryLine historyOf(const CodeChange& move, const QString& happened, const QString& ownNote) {
  const QString oldClass = GetLopHPInfo(move.from.left(kClassCode));
  const bool enrolled = isApplicant(move.from) || isApplicant(move.to);
  const QString note = !ownNote.isEmpty() ? ownNote
                       : enrolled         ? "Nhóm cũ: %1 - Mã HS cũ: %2 -  Người chuyển: %3"
                                          : "Lớp cũ là: %1 - Mã HS cũ: %2 - Người chuyển: %3";
  return {.student = move.to,
          .happened = !happened.isEmpty() ? happened
                      : enrolled          ? "Xếp lớp"
                                          : "Chuyển lớp",
          .note = note.arg(oldClass, move.from, GetHoTenGV(gMaHs))};
}

void addHistory(const QList<HistoryLine>& lines, const QString& when) {
  QList<sql::Params> rows;
  for (const HistoryLine& line : lines)
    rows += {line.student, when, GetLopHPInfo(line.student.left(kClassCode)), line.happened, line.note};
  db().execMany("insert into udeQTHT (mahs, ThoiGian, NoiHocTap, noidunghoc, Ghichu) values (?, ?, ?, ?, ?)",
                rows);
}

/// A file number is given once in an intake year.
bool changesFileNumbers(const QString& from, const QString& to) {
  return (isApplicant(from) || isApplicant(to)) && cohortOf(from) != cohortOf(to);
}

/// Whoever comes from another year gives up a number that somebody has here. Tells whose these were.
QStringList giveUpFileNumbers(const Moves& moves) {
  QStringList comers, told;
  for (const auto& [from, to] : moves)
    if (changesFileNumbers(from, to)) comers += to;
  QList<sql::Params> taken;
  for (const sql::Row row : StudentRows(
           comers,
           "select mahs, Hoten, sohs from udeHoSoSV where sohs > 0 and exists (select 1 from udeHoSoSV other "
           "where other.sohs = udeHoSoSV.sohs and other.ID <> udeHoSoSV.ID and "
           "substring(other.mahs, 6, 2) = substring(udeHoSoSV.mahs, 6, 2)) and mahs %1")) {
    taken += {row[0]};
    told += QString("Số hồ sơ %1 của %2 (%3): đã có người khác, phải cấp số mới")
                .arg(row.text(2), row.text(1), row.text(0).trimmed());
  }
  if (!taken.isEmpty()) db().execMany("update udeHoSoSV set sohs = 0 where mahs = ?", taken);
  return told;
}

QHash<QString, QString> newCodesOf(const Moves& moves) {
  QHash<QString, QString> codes;
  for (const auto& [from, to] : moves) codes.insert(from, to);
  return codes;
}

struct MovedTogether {
  Moves moves;  ///< fewer than students, from the first on, when the class runs out of codes
  QStringList lostNumbers;
};

MovedTogether moveTogether(const QStringList& students, const QString& classCode, int passedOver,
                           const QString& happened, const QString& note, const BeforeMove& begin) {
  sql::Transaction transaction(db());
  if (begin)  // which may take them after the marks
    for (const char* first : {"study register", "plans"}) sql::Lock(db(), first);
  if (std::ranges::any_of(students, [&](const QString& one) { return changesFileNumbers(one, classCode); }))
    sql::Lock(db(), "file numbers");
  lockMarks(students + QStringList{classCode});  // before any record moves, as those who write for them do
  holdStudents(students);
  if (const Remarks gone = codesOfFormerMajors(students); !gone.isEmpty())
    throw Refusal(linesOf(gone).join('\n'));  // since the others were chosen
  lockStudentCodes(classCode);
  refuseWithout("udeLop", "Malop", classCode);
  const AfterMove follow = begin ? begin(students) : AfterMove();
  const Movers movers(students);
  Moves moves, renamed, copied;
  QList<HistoryLine> history;
  for (const QString& code : FreeCodes(CodeOf::Student, classCode).forMovers(students, passedOver)) {
    const CodeChange move{students[moves.size()], code};
    moves += move;
    (movers.beginAnew(move) ? copied : renamed) += move;
    history += historyOf(move, happened, note);
  }
  if (moves.isEmpty()) return {};
  const Condition classmates = inClass("mahs", classCode);
  qint64 last =
      db().value("select max(stt) from udeHoSoSV where " + classmates.sql, classmates.values).integer();
  if (!renamed.isEmpty()) changeCodes(placesOfStudents(), renamed);
  if (!copied.isEmpty()) copyRecords(copied, movers);
  studyAgainWithNewClass(moves);
  db().exec("update udeHoSoSV set manganh = ?, khoa = ? where " + classmates.sql,
            sql::Params{classCode.left(kMajorCode), GetKhoaLop(classCode)} + classmates.values);
  // Behind the others, whose places on the class's papers stay.
  QList<sql::Params> places;
  for (const CodeChange& move : std::as_const(moves)) places += sql::Params{++last, move.to};
  db().execMany("update udeHoSoSV set stt = ? where mahs = ?", places);
  moveMarks(moves, movers);
  AddQTHT(history);
  const QStringList lostNumbers = giveUpFileNumbers(renamed);
  if (follow) follow(newCodesOf(moves));
  transaction.commit();
  return {moves, lostNumbers};
}

/// What leads a person, and not a study, to other databases.
QList<CodePlace> loginsBeside() {
  QList<CodePlace> places = placesOf(CodeOf::Student);
  places.removeIf([](const CodePlace& place) {
    return place.site == CodePlace::Site::School || place.move != CodePlace::Move::Person;
  });
  return places;
}

void writeAudit(const QString& what, const Moves& moves) {
  QStringList texts;
  for (const auto& [from, to] : moves) texts += what + from + " -> " + to;
  WriteAudit(texts);
}

}  // namespace

MoveResult ChangeMaHsAll(const QStringList& students, const QString& classCode, const QString& happened,
                         const QString& note, const BeforeMove& begin) {
  MoveResult result;
  const auto fail = [&](const QString& student, const QString& why) {
    result.failed += GetHoSoSV(student).name + " (" + student + "): " + why;
  };
  const Movers movers(students);
  const Remarks movedOn = codesOfFormerMajors(students);
  QStringList coming;
  for (const QString& student : students) {
    if (student.left(kClassCode).compare(classCode, Qt::CaseInsensitive) == 0) continue;
    if (GetHoSoSV(student).code.isEmpty())
      fail(student, "không còn hồ sơ này");
    else if (movedOn.contains(student))
      fail(student, movedOn[student]);
    else if (movers.bringMarks({student, classCode}) && markTable(classCode).isEmpty())
      fail(student, "Chưa có bảng điểm Udediem" + classCode.left(kMajorCode) +
                        "\nPhải sử dụng chức năng tạo cấu trúc bảng điểm để Copy bảng điểm");
    else
      coming += student;
  }
  if (coming.isEmpty()) return result;

  Moves done;
  int passedOver = 0;  // a move may fail for rows that were left under its new code
  const auto move = [&](const QStringList& some) {
    const auto [moves, lostNumbers] =
        moveTogether(some, classCode.left(kClassCode), passedOver, happened, note, begin);
    done += moves;
    result.failed += lostNumbers;
    for (const QString& student : some.mid(moves.size())) fail(student, "lớp không còn mã hồ sơ trống");
  };
  try {
    move(coming);
  } catch (const sql::Error& error) {
    if (error.kind() == sql::Error::Kind::ConnectionLost) throw;
    for (const QString& student : std::as_const(coming)) try {
        move({student});
      } catch (const sql::Error& alone) {
        fail(student, alone.message());
        ++passedOver;
      }
  }
  result.moved = int(done.size());
  result.newCodes = newCodesOf(done);
  Moves ofStudents;
  for (const CodeChange& change : done)
    if (!isApplicant(change.from)) ofStudents += change;
  writeAudit("Chuyển lớp: ", ofStudents);
  Moves further, others;
  for (const CodeChange& change : done)
    (movers.beginAnew(change) && movers.graduates.contains(change.from) ? further : others) += change;
  result.failed += changeCodesBeside(placesOf(CodeOf::Student), others);
  result.failed += changeCodesBeside(loginsBeside(), further);
  return result;
}

QHash<QString, QString> recordsLeftBehind(const QStringList& students) {
  QHash<QString, QString> codes;
  if (!db().tableExists("udeMaCu")) return codes;
  for (const sql::Row row : StudentRows(
           students,
           "select o.mahs, s.mahs as old from udeHoSoSV o join udeMaCu r on r.IDHoSo = o.ID join "
           "udeHoSoSV s on s.mahs = r.Ma and s.ID < o.ID and right(s.masv, 2) = '_C' where not exists "
           "(select 1 from udeHoSoSV h where h.masv = replace(s.masv, '_C', '') and h.masv <> '' and "
           "h.ID <> o.ID) and o.mahs %1"))
    codes.insert(row.text("old").trimmed(), row.text("mahs").trimmed());
  return codes;
}

QHash<QString, QString> handedOver(QHash<QString, QString> leftBehind) {
  for (const QString& graduate : graduatesAmong(leftBehind.keys())) leftBehind.remove(graduate);
  return leftBehind;
}

void takeBack(const QHash<QString, QString>& leftBehind) {
  QList<sql::Params> rows, exams;
  for (const sql::Row row :
       StudentRows(leftBehind.keys(), "select mahs, masv from udeHoSoSV where mahs %1")) {
    const QString number = row.text(1).chopped(2);
    rows += {number, StripAccents(number), row[0]};
  }
  db().execMany("update udeHoSoSV set masv = ?, Account = ? where mahs = ?", rows);
  Moves logins, followers;
  for (const auto& [old, now] : leftBehind.asKeyValueRange()) logins += {now, old};
  if (!logins.isEmpty()) changeCodes(loginsBeside(), logins);
  for (const auto& [old, now] : handedOver(leftBehind).asKeyValueRange()) {
    followers += {now, old};
    exams += sql::Params{now};
  }
  if (followers.isEmpty()) return;
  db().execMany(
      "delete from udeKhoaThiCT where mahs = ? and maKT in (select ID from udeKhoaThi where TotNghiep = 1)",
      exams);  // the other major's
  QList<CodePlace> places = placesOf(CodeOf::Student);
  places.removeIf([](const CodePlace& place) { return place.move != CodePlace::Move::Follows; });
  changeCodes(places, followers);
  studyAgainWithNewClass(followers);
}

void AddQTHT(const QList<HistoryLine>& lines) { addHistory(lines, GetServerNowText()); }

void AddQTHT2(const QStringList& students, const QString& happened, QDate day) {
  const QString signature = "Acc: " + GetHoTenGV(gMaHs) + "- (Ngày: " + GetServerNowText() + ")";
  QList<HistoryLine> lines;
  for (const QString& student : students) lines.append({student, happened, signature});
  addHistory(lines, day.toString("dd/MM/yyyy"));
}
