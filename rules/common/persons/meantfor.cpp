#include "rules/common/persons/meantfor.h"

#include <QMap>

#include "rules/common/cachedtable.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"

namespace {

const QString kArchived = "hồ sơ đã lưu trữ";

/// The groups in which applicants were ticked as admitted, who may be in classes by now. Who moved on to
/// another group was chosen there.
QSet<QString> groupsThatChose(const QStringList& applicants) {
  QStringList groups;
  for (const QString& code : applicants) groups += code.left(kClassCode);
  groups.removeDuplicates();
  const Condition here = inClasses("mahs", groups), left = inClasses("Ma", groups);
  QSet<QString> chose;
  const auto read = [&](const QString& select, const sql::Params& values) {
    for (const sql::Row row : db().query(select, values)) chose += lookupKey(row.text(0));
  };
  read("select distinct left(mahs, 10) from udeHoSoSV where TrungTuyen = 1 and " + here.sql, here.values);
  if (db().tableExists("udeMaCu"))
    read(
        "select distinct left(r.Ma, 10) from udeMaCu r join udeHoSoSV o on o.ID = r.IDHoSo "
        "where o.TrungTuyen = 1 and o.mahs like '1%' and r.ID in (select max(ID) from udeMaCu "
        "where Ma like '2%' group by IDHoSo) and " +
            left.sql,
        left.values);
  return chose;
}

/// By `lookupKey`.
using Reasons = QHash<QString, QString>;

void turnDown(Reasons& why, const QStringList& unticked) {
  if (unticked.isEmpty()) return;
  const QSet<QString> chose = groupsThatChose(unticked);
  for (const QString& applicant : unticked)
    if (const QString key = lookupKey(applicant); chose.contains(key.left(kClassCode)))
      why.insert(key, "chưa trúng tuyển");
}

/// Of two lines for one the first counts.
QHash<QString, QString> ranksInRegister(const QStringList& students) {
  QHash<QString, QString> ranks;
  for (const sql::Row row :
       StudentRows(students, "select mahs, xeploai from udeVanBang where mahs %1 order by ID desc"))
    ranks.insert(lookupKey(row.text(0)), row.text(1).trimmed());
  return ranks;
}

/// Whoever is recognised has graduated, whatever the archive calls it.
void askDiplomaRegister(Reasons& why, const QStringList& students) {
  for (const auto& [student, rank] : ranksInRegister(students).asKeyValueRange()) {
    if (isRecognised(rank) && !rank.isEmpty()) why.remove(student);
    if (!isRecognised(rank) && !why.contains(student)) why.insert(student, "không được công nhận tốt nghiệp");
  }
}

/// Of codes that archived records keep since their owners changed their majors, those that these have now.
QHash<QString, QString> laterCodes(const QStringList& students) {
  QHash<QString, QString> codes;
  if (students.isEmpty() || !db().tableExists("udeMaCu")) return codes;
  // The code may have been a classmate's before, who gave it up when he moved within the major. Whoever goes
  // to another major gets a new record there, and applicants take theirs along. A graduate may get one within
  // his major; the old one's number is marked.
  QStringList left;  // by those who have changed it again
  for (const sql::Row row :
       StudentRows(students,
                   "select s.mahs, o.mahs as now, o.luu from udeHoSoSV s join udeMaCu r on r.Ma = s.mahs "
                   "join udeHoSoSV o on o.ID = r.IDHoSo where s.luu = 1 and o.ID > s.ID "
                   "and (left(o.mahs, 5) <> left(s.mahs, 5) or right(s.masv, 2) = '_C') "
                   "and s.mahs not like '2%' and s.mahs %1 order by r.ID")) {
    codes.insert(row.text(0).trimmed(), row.text(1).trimmed());
    if (row.flag(2)) left += row.text(1).trimmed();
  }
  const QHash<QString, QString> later = laterCodes(left);
  for (QString& now : codes) now = later.value(now, now);
  return codes;
}

QString archivedText(const QString& reason) {
  const QString name = GetTieuThuc(reason);
  return name.isEmpty() ? kArchived : kArchived + " (" + name + ')';
}

/// By `lookupKey`. Whoever has moved meanwhile is still found by the code that the user's list has.
QHash<QString, QString> recordedNames(QStringList students) {
  QHash<QString, QString> names;
  const auto read = [&](const QString& select) {
    for (const sql::Row row : StudentRows(students, select))
      names.insert(lookupKey(row.text(0)), row.text(1).trimmed());
    students.removeIf([&](const QString& student) { return names.contains(lookupKey(student)); });
  };
  read("select mahs, Hoten from udeHoSoSV where mahs %1");
  if (!students.isEmpty() && db().tableExists("udeMaCu"))
    read(
        "select r.Ma as mahs, s.Hoten from udeMaCu r join udeHoSoSV s on s.ID = r.IDHoSo where r.Ma %1 "
        "order by r.ID");
  return names;
}

/// Graduates also go on within their major, or apply again.
QString movedOnText(const QString& code, const QString& now) {
  const bool goesOn = isApplicant(now) || now.left(kMajorCode) == code.left(kMajorCode);
  return (goesOn ? "đã học tiếp, nay có mã " : "đã chuyển ngành, nay có mã ") + now;
}

}  // namespace

Remarks notMeantFor(Purpose purpose, const QStringList& people) {
  if (purpose == Purpose::Person) return notMeantFor(Purpose::Results, codesOfFormerMajors(people).keys());
  if (purpose == Purpose::Enrolment) {
    Remarks gone = notMeantFor(Purpose::Study, people);  // the archive tells more
    const QHash<QString, QString> ranks = ranksInRegister(people);
    for (const QString& one : people)
      if (const QString rank = ranks.value(lookupKey(one));
          !rank.isEmpty() && isRecognised(rank) && !gone.contains(one))
        gone.insert(one, "đã tốt nghiệp");
    return gone;
  }
  const bool atSchool =
      purpose == Purpose::Study || purpose == Purpose::Class || purpose == Purpose::Application;
  Reasons why;
  QStringList archived, unticked;
  for (const sql::Row row :
       StudentRows(people, "select mahs, luu, lydoluu, TrungTuyen from udeHoSoSV where mahs %1")) {
    const QString code = row.text(0).trimmed(), reason = row.text(2).trimmed();
    if (row.flag(1) && (atSchool || !isGraduation(reason))) {
      archived += code;
      why.insert(lookupKey(code), archivedText(reason));
    } else if (isApplicant(code) && purpose == Purpose::Study) {
      why.insert(lookupKey(code), "chưa vào lớp");
    } else if (!isApplicant(code) && purpose == Purpose::Application) {
      why.insert(lookupKey(code), "đang học");
    } else if (isApplicant(code) && !row.flag(3)) {
      unticked += code;
    }
  }
  for (const auto& [student, since] : codesOfFormerMajors(archived).asKeyValueRange())
    why.insert(lookupKey(student), since);
  if (!atSchool) askDiplomaRegister(why, purpose == Purpose::Diploma ? people : archived);
  if (purpose == Purpose::Class || purpose == Purpose::Admission) turnDown(why, unticked);

  Remarks leftOut;
  for (const QString& one : people)
    if (const auto reason = why.constFind(lookupKey(one)); reason != why.cend()) leftOut.insert(one, *reason);
  return leftOut;
}

Remarks leaveOut(QStringList& people, Purpose purpose) {
  const Remarks leftOut = notMeantFor(purpose, people);
  people.removeIf([&](const QString& one) { return leftOut.contains(one); });
  return leftOut;
}

void storeWithout(const Remarks& leftOut, QStringList& people) {
  if (leftOut.isEmpty()) return;
  people.removeIf([&](const QString& one) { return leftOut.contains(one); });
  if (people.isEmpty()) throw Refusal(leftOutText(leftOut));
  nameWhenStored(leftOut);
}

void nameWhenStored(const Remarks& leftOut, const NameOf& nameOf) {
  if (!leftOut.isEmpty()) db().afterCommit([told = leftOutText(leftOut, nameOf)] { ShowInfoMsg(told); });
}

QSet<QString> passedOver(const Remarks& leftOut, const QStringList& edited, const NameOf& nameOf) {
  if (std::ranges::all_of(edited, [&](const QString& one) { return leftOut.contains(one); })) return {};
  nameWhenStored(leftOut, nameOf);
  return {leftOut.keyBegin(), leftOut.keyEnd()};
}

Remarks whoHasLeft(const QStringList& students, const NameOf& nameOf) {
  const QStringList closed = lockedRecords(students).values();
  Remarks left = nameOf ? Remarks() : notMeantFor(Purpose::Study, closed);
  for (const QString& student : nameOf ? closed : QStringList()) left.insert(student, kArchived);
  for (const QString& student : codesOfNobody(students)) left.insert(student, kCodeGivenUp);
  return left;
}

QSet<QString> passedOverAsClosed(const QStringList& edited, const Remarks& gone) {
  Remarks leftOut = gone;
  leftOut.insert(whoHasLeft(edited));
  const QSet<QString> passed = passedOver(leftOut, edited);
  if (leftOut.isEmpty() || !passed.isEmpty()) return passed;
  const QStringList nobody = leftOut.keys(kCodeGivenUp);
  throw Refusal(!nobody.isEmpty() ? codeGivenUp(nobody.join(", "))
                : gone.isEmpty()  ? kRecordClosed
                                  : leftOutText(leftOut));
}

NotMeant::NotMeant(const Remarks& leftOut) : Refusal(leftOutText(leftOut)), people(leftOut) {}

void requireMeant(Purpose purpose, const QStringList& people) {
  if (const Remarks leftOut = notMeantFor(purpose, people); !leftOut.isEmpty()) throw NotMeant(leftOut);
}

QSet<QString> askAbout(const Remarks& notMeant, const QString& question, QStringList& people) {
  if (notMeant.isEmpty()) return {};
  QStringList others = people;
  others.removeIf([&](const QString& one) { return notMeant.contains(one); });
  const QString asked = "Trong danh sách có:\n" + linesOf(notMeant).join('\n') + "\n\n" + question;
  const std::optional<bool> reached =
      others.isEmpty()
          ? AskLoss(asked)
          : AskLossOrCancel(asked + QString("\nNếu không, chỉ chuyển %1 người khác.").arg(others.size()));
  if (reached.value_or(false)) return {notMeant.keyBegin(), notMeant.keyEnd()};
  people = reached ? others : QStringList();
  return {};
}

QString leftOutText(const Remarks& leftOut, const NameOf& nameOf) {
  QStringList lines = linesOf(leftOut, nameOf);
  for (QString& line : lines) line.prepend("Bỏ qua vì ");
  return lines.join('\n');
}

QStringList linesOf(const Remarks& remarks, const NameOf& nameOf) {
  constexpr int kNamed = 10;
  if (remarks.isEmpty()) return {};
  const QHash<QString, QString> recorded = nameOf ? QHash<QString, QString>() : recordedNames(remarks.keys());
  QMap<QString, QStringList> students;
  for (const auto& [student, remark] : remarks.asKeyValueRange()) students[remark] += student;
  QStringList lines;
  for (auto&& [remark, concerned] : students.asKeyValueRange()) {
    concerned.sort();
    QStringList names;
    for (const QString& student : concerned.mid(0, kNamed))
      names += nameOf ? nameOf(student) : recorded.value(lookupKey(student), student);
    if (concerned.size() > kNamed) names += QString("và %1 sinh viên khác").arg(concerned.size() - kNamed);
    lines += remark + ": " + names.join(", ");
  }
  return lines;
}

Remarks archivedAmong(const QStringList& people) {
  Remarks archived;
  for (const sql::Row row :
       StudentRows(people, "select mahs, lydoluu from udeHoSoSV where luu = 1 and mahs %1"))
    archived.insert(row.text(0).trimmed(), archivedText(row.text(1).trimmed()));
  archived.insert(codesOfFormerMajors(archived.keys()));
  return archived;
}

bool isRecognised(const QString& xeploai) { return !xeploai.startsWith("Không", Qt::CaseInsensitive); }

QSet<QString> graduatesAmong(const QStringList& students) {
  QSet<QString> found;
  for (const sql::Row row :
       StudentRows(students, "select mahs, lydoluu from udeHoSoSV where luu = 1 and mahs %1"))
    if (isGraduation(row.text(1))) found += lookupKey(row.text(0));
  for (const auto& [student, rank] : ranksInRegister(students).asKeyValueRange())
    if (!isRecognised(rank))
      found -= student;
    else if (!rank.isEmpty())
      found += student;
  QSet<QString> graduates;
  for (const QString& student : students)
    if (found.contains(lookupKey(student))) graduates += student;
  return graduates;
}

Remarks codesOfFormerMajors(const QStringList& students) {
  Remarks codes;
  for (const auto& [code, now] : laterCodes(students).asKeyValueRange())
    codes.insert(code, movedOnText(code, now));
  return codes;
}
