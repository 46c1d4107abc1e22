#include "rules/records/students.h"

#include "rules/catalog/classsplit.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/photofiles.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/absences.h"
#include "rules/grades/results/periodresult.h"
#include "rules/records/access.h"
#include "rules/records/bilingual.h"
#include "rules/records/corrections.h"
#include "rules/records/filenumbers.h"
#include "rules/records/studentnumbers.h"
#include "sql/lock.h"
#include "system/numberformat.h"

namespace records {
namespace {

void refuseTakenNumbers(const Edits& edits, const QList<int>& changed) {
  QStringList numbers;
  for (const int record : changed)
    if (edits.changed(record, "masv")) numbers += edits.now.row(record).text("masv");
  numbers.removeAll(QString());
  if (numbers.isEmpty()) return;
  const sql::Lock lock(db(), "student numbers");
  QSet<QString> taken;
  const QHash<QString, QString> holders = holdersOfNumbers(numbers);
  for (const auto& [number, holder] : holders.asKeyValueRange())
    if (const int record = edits.now.find("mahs", holder); record < 0 || !edits.changed(record, "masv"))
      taken += number;
  for (const int record : changed) {
    const QString number = edits.now.row(record).text("masv");
    if (number.isEmpty() || !edits.changed(record, "masv")) continue;
    if (taken.contains(lookupKey(number)))
      throw Refusal(
          QString("Mã này đã tồn tại: %1 (dòng %2)").arg(number).arg(edits.lines.indexOf(record) + 1));
    taken += lookupKey(number);
  }
}

/// The record that somebody left behind when he changed his major keeps its place in the class, and why it is
/// archived; everything else about him is in the new one.
void refuseLeftRecords(const Edits& edits, const QList<int>& changed) {
  const QStringList fields = edits.now.columnNames();
  QStringList students;
  for (const int record : changed)
    if (const QString code = edits.now.row(record).text("mahs").trimmed();
        !edits.now.isAdded(record) && !isApplicant(code) &&
        std::ranges::any_of(fields, [&](const QString& field) {
          return edits.changed(record, field) &&
                 !isField(field, {"stt", "lydoluu", "ngayluu", "namLB", "GhiChuluu"});
        }))
      students += code;
  lockMarks(students);  // nobody changes his major meanwhile
  requireMeant(Purpose::Person, students);
}

/// Of those who have moved, by their old codes, who is judged by another regulation or study mode now.
QStringList underOtherRules(const QHash<QString, QString>& newCodes) {
  QStringList students;
  for (const auto& [from, to] : newCodes.asKeyValueRange())
    if (levelAndMode(from) != levelAndMode(to) || IsQuyDinhMoi(from) != IsQuyDinhMoi(to)) students += to;
  return students;
}

/// Who names no school came from the one that got the package of application files.
void takeSchoolsOfPackages(sql::Recordset& students, const QList<int>& changed) {
  for (const sql::Row package :
       db().query("select Nam, Tuso, Denso, truong from udeGoiHS where truong <> ''"))
    for (const int record : changed) {
      const sql::Row student = students.row(record);
      const double file = student.number("sohs");
      if (file > 0 && file >= package.number("Tuso") && file <= package.number("Denso") &&
          package.text("Nam").endsWith(cohortOf(student.text("mahs"))) && student.text("TNPTTH").isEmpty())
        students.set(record, "TNPTTH", package["truong"]);
    }
}

QList<HistoryLine> newArchiveReasons(const Edits& edits, const QList<int>& changed) {
  QList<HistoryLine> lines;
  for (const int record : changed)
    if (const sql::Row student = edits.now.row(record);
        edits.changed(record, "lydoluu") && !student.text("lydoluu").isEmpty())
      lines.append({student.text("mahs"), "Chuyển lưu: " + GetTieuThuc(student.text("lydoluu")),
                    "Người chuyển: " + GetHoTenGV(gMaHs)});
  return lines;
}

/// The averages that a class has in the terms that are over, by student and term.
using PastAverages = QMap<QString, QMap<int, double>>;
PastAverages pastAverages(const QString& classCode) {
  PastAverages averages;
  for (const grades::StudentMarks& student : grades::loadMarks(grades::studentsOf(classCode))) {
    int last = 0;
    for (const auto& [term, course] : student.rules->plan)
      if (std::exchange(last, term) != term)
        if (const auto average = grades::averageWhenOver(student, grades::Period::term(term)))
          averages[student.code].insert(term, *average);
  }
  return averages;
}

/// Whether somebody takes general education counts for all his terms, also for those before he began.
void requirePastAverages(const PastAverages& before, const QString& classCode, const Replacing& decided) {
  const PastAverages now = pastAverages(classCode);
  const QString format = grades::GetDiemFormat(classCode);
  QMap<QString, QString> others;
  for (const auto& [student, terms] : before.asKeyValueRange()) {
    QStringList changed;
    for (const auto& [term, average] : terms.asKeyValueRange()) {
      const QMap<int, double> his = now.value(student);
      const QString old = sys::formatNumber(average, format),
                    next = his.contains(term) ? sys::formatNumber(his[term], format) : "chưa có";
      if (old != next) changed += QString("%2 → %3 (học kỳ %1)").arg(term).arg(old, next);
    }
    // A question about his name is another one.
    if (!changed.isEmpty()) others.insert(student + "btvh", changed.join(", "));
  }
  requireDecided(
      decided,
      "Dấu \"Học bổ túc văn hóa\" tính cho cả khóa học. Ai bắt đầu học bổ túc giữa khóa thì trước khi lưu "
      "hãy đánh dấu Miễn thi(M) hoặc Hoãn thi(C) ở những học phần đã qua. Ai thôi học bổ túc thì để nguyên "
      "dấu này, và đánh dấu Miễn thi(M) ở những học phần còn lại.\n\n"
      "Nếu lưu bây giờ, điểm trung bình của học kỳ đã qua sẽ đổi:",
      others, [](const QString& one) { return GetHoSoSV(one.left(kStudentCode)).name; });
}

/// Numbers name the photos of applicants and, where the school shows them, those of students.
void takePhotosAlong(const Edits& edits, const QList<int>& changed) {
  QHash<QString, QString> renumbered;
  for (const int record : changed)
    if (const QString code = edits.now.row(record).text("mahs").trimmed();
        !edits.now.isAdded(record) && (isApplicant(code) || options().ma58) &&
        (edits.changed(record, "masv") || edits.changed(record, "sohs")))
      renumbered.insert(code, code);
  if (renumbered.isEmpty()) return;
  db().afterCommit([photos = PhotoFiles(renumbered.keys()), renumbered] {
    const QStringList stayed = photos.follow(renumbered);
    if (!stayed.isEmpty()) ShowInfoMsg(stayed.join('\n'));
  });
}

}  // namespace

sql::Recordset loadStudents(const Condition& which) {
  return db().query(
      selectRecords(kStudentTable) + " where " + which.sql + " order by left(mahs, 10), stt, mahs",
      which.values);
}

bool isCodeOfClass(const QString& code, const QString& classCode) {
  static const QRegularExpression serial("^[0-9A-Za-z]{2}$");
  return code.startsWith(classCode) && serial.match(code.mid(kClassCode)).hasMatch();
}

void saveStudents(const QString& classCode, const Edits& edits, Order order, const QString& command) {
  sql::Transaction transaction(db());
  const QString usual = edits.where == EditedIn::Admissions ? "xt_hs" : kStudentList;
  requireRight(command.isEmpty() ? usual : command, Right::Edit);
  requireClass(classCode);
  const QList<int> changed = edits.changedRecords();
  QList<int> added;
  for (const int record : changed)
    if (edits.now.isAdded(record))
      added += record;
    else
      requireStudents({edits.seen.row(record).text("mahs")});
  checkFields(edits);
  refuseFileNumbers(edits, changed, classCode);
  refuseLeftRecords(edits, changed);

  if (!added.isEmpty()) {
    lockStudentCodes(classCode);
    refuseWithout("udeLop", "Malop", classCode);
    const auto chosen = [&](int record) {
      const QString code = edits.now.row(record).text("mahs");
      return isCodeOfClass(code, classCode) ? code : QString();
    };
    giveCodes(edits, added, FreeCodes(CodeOf::Student, classCode), chosen, "Lớp không còn mã hồ sơ trống.");
  }
  refuseTakenNumbers(edits, changed);
  const QList<HistoryLine> history = newArchiveReasons(edits, changed);
  requireCorrections(edits);
  const bool isTicked = std::ranges::any_of(
      changed, [&](int record) { return !edits.now.isAdded(record) && edits.changed(record, "btvh"); });
  const PastAverages averages = isTicked ? pastAverages(classCode) : PastAverages();
  completeRecords(edits);
  if (edits.where == EditedIn::Admissions) takeSchoolsOfPackages(edits.now, changed);
  if (order == Order::Store) {
    numberLines(edits.now, edits.lines);
  } else if (!added.isEmpty()) {
    int last =
        int(db().value("select max(stt) from udeHoSoSV where mahs like ?", {classCode + '%'}).integer());
    for (const int record : added) edits.now.set(record, "stt", ++last);
  }
  takePhotosAlong(edits, changed);
  followInEnglish(edits);  // while it can tell the new ones
  edits.now.update();
  if (isTicked) requirePastAverages(averages, classCode, edits.decided);
  if (!history.isEmpty()) AddQTHT(history);
  transaction.commit();
}

QList<MovedOn> movedOn(const QStringList& names, const QStringList& groups) {
  QList<Condition> which{{"mahs like '1%'"}};
  if (db().tableExists("udeMaCu")) {
    const Condition left = Condition{"len(r.Ma) = 12 and r.Ma like '2%'"} &&
                           (groups.isEmpty() ? Condition() : oneOf("left(r.Ma, 10)", groups));
    which += Condition{
        "exists (select 1 from udeMaCu r where r.IDHoSo = udeHoSoSV.ID and left(r.Ma, 10) <> "
        "left(udeHoSoSV.mahs, 10) and " +
            left.sql + ')',
        left.values};
  }
  const Condition moved = anyOf(which);
  QList<MovedOn> found;
  for (const sql::InList& some : sql::inLists(names))
    for (const sql::Row row : db().query(
             "select mahs, Hoten, ngaySinh, masv from udeHoSoSV where isnull(luu, 0) = 0 and Hoten in " +
                 some.sql + " and " + moved.sql,
             some.values + moved.values))
      found += MovedOn{row.text(0).trimmed(), row.text(1), row.text(2), row.text(3)};
  return found;
}

QStringList deleteStudents(const QList<StoredStudent>& students) {
  QStringList codes;
  for (const StoredStudent& student : students) codes += student.code;
  sql::Transaction transaction(db());
  lockRecords(codes);  // nobody moves meanwhile
  requireDeletable(codes);
  // A code may have been given to somebody else since the list was read.
  QHash<QString, QSet<qint64>> stored;
  for (const sql::Row row : StudentRows(codes, "select mahs, ID from udeHoSoSV where mahs %1"))
    stored[lookupKey(row.text(0))] += row[1].integer();
  QStringList whole, gone;
  QList<sql::Params> doubles;
  for (const StoredStudent& student : students) {
    QSet<qint64>& ofCode = stored[lookupKey(student.code)];
    if (!ofCode.remove(student.id))
      gone += student.code;
    else if (ofCode.isEmpty())
      whole += student.code;
    else
      doubles += sql::Params{student.id};
  }
  db().execMany("delete from udeHoSoSV where ID = ?", doubles);
  QStringList refused = DeleteHoSoSV(whole);
  if (!gone.isEmpty()) refused.prepend(codeGivenUp(gone.join(", ")));
  transaction.commit();
  return refused;
}

Remarks notMeantForClass(const QStringList& students, const QString& classCode) {
  QStringList coming = students;
  coming.removeIf([&](const QString& student) { return student.startsWith(classCode); });
  return notMeantFor(isApplicant(classCode) ? Purpose::Application : Purpose::Class, coming);
}

MoveResult moveStudents(const QStringList& students, const QString& classCode, const QString& command,
                        const QString& happened, const QString& note, const QSet<QString>& anyway) {
  requireRight(command, Right::Edit);
  requireClass(classCode);
  // From a locked group an applicant goes on into his class, and into no other group.
  isApplicant(classCode) ? requireStudents(students) : requireApplicants(students);
  Remarks staying = notMeantForClass(students, classCode);
  staying.removeIf([&](const auto& one) { return anyway.contains(one.key()); });
  QStringList moving = students;
  moving.removeIf([&](const QString& student) { return staying.contains(student); });
  const PhotoFiles photos(moving);
  QString split;
  const auto leaveClass = [&](const QStringList& some) {
    return [&split, &classCode, from = catalog::splitClass(some, classCode),
            rolls = grades::ClassRolls(some, classCode)](const QHash<QString, QString>& newCodes) {
      rolls.follow(newCodes);
      for (const sql::InList& movers : sql::inLists(underOtherRules(newCodes)))
        grades::judgeAnew(classCode.left(kMajorCode), {"mahs in " + movers.sql, movers.values});
      if (!from.isEmpty()) split = from;
    };
  };
  MoveResult result = ChangeMaHsAll(moving, classCode, happened, note, leaveClass);
  if (!split.isEmpty())
    result.split =
        QString("Lớp %1 học tiếp theo kế hoạch của lớp %2").arg(GetLopHPInfo(classCode), GetLopHPInfo(split));
  result.failed += linesOf(staying) + photos.follow(result.newCodes);
  return result;
}

GroupMarks groupMarks(const QString& group) {
  GroupMarks marks;
  marks.monitor = db().value("select mahs from udeLopHocPhanCT where malopHP = ? and loptruong = 1", {group})
                      .text()
                      .trimmed();
  for (const sql::Row row :
       db().query("select Malop from udeHocBong where mahp = ?", {group.left(kCourseUnitCode)}))
    marks.planningClasses += row.text(0).trimmed();
  for (const sql::Row row :
       db().query("select NgayBD, NgayKt from udeLopHocPhan where malopHP = ?", {group})) {
    marks.begins = row.date(0);
    marks.ends = row.date(1);
  }
  return marks;
}

void chooseMonitor(const QString& group, const QString& student) {
  sql::Transaction transaction(db());
  requireRight(kStudentList, Right::Edit);
  requireScope(student);
  holdStudents({student});
  requireMeant(Purpose::Person, {student});
  db().exec(
      "update udeLopHocPhanCT set loptruong = case when mahs = ? then 1 else 0 end "
      "where malopHP = ? and (mahs = ? or loptruong = 1)",
      {student, group, student});
  transaction.commit();
}

QStringList leaveGroup(const QString& group, const QStringList& students, int rights) {
  return catalog::Nhom_XoaDangKy(group, students, kStudentList, rights);
}

}  // namespace records
