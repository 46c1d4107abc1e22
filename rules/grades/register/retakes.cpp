#include "rules/grades/register/retakes.h"

#include <map>

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyregister.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace grades {
namespace {

/// As many students of a major as one statement can name, with the table that holds their marks.
struct MajorStudents {
  QString table;
  QStringList students;

  QString condition() const { return "mahs in (" + sql::placeholders(students.size()) + ')'; }
  sql::Params values(const sql::Params& before = {}) const {
    return before + sql::Params(students.begin(), students.end());
  }
};

std::vector<MajorStudents> inParts(const QStringList& students) {
  constexpr qsizetype kAtOnce = 1000;
  std::vector<MajorStudents> parts;
  for (const auto& [major, codes] : byMajor(students))
    for (qsizetype first = 0; first < codes.size(); first += kAtOnce)
      parts.push_back({requireMarkTable(major), codes.mid(first, kAtOnce)});
  return parts;
}

/// Set-aside rows carry the course unit behind their component.
QString asideKey(const QString& unit) { return ' ' + unit; }

/// Students by the number of their studies of the unit whose marks are aside.
std::map<int, QStringList> byStudiesAside(const MajorStudents& major, const QString& unit) {
  QHash<QString, int> studies;
  for (const sql::Row row :
       db().query("select mahs, max(right(rtrim(mahp), 1)) from " + major.table + " where " +
                      major.condition() + " and mahp like 'LAN_' and right(maheso, 8) = ? group by mahs",
                  major.values() + sql::Params{asideKey(unit)}))
    studies.insert(row.text(0).trimmed(), row.text(1).toInt());
  std::map<int, QStringList> students;
  for (const QString& student : major.students) students[studies.value(student)] += student;
  return students;
}

/// Of whoever has sat a deferred exam with the retakes it counts as his first from now on, so that its column
/// takes the next. Gives them by course unit.
QHash<QString, QStringList> countDeferredExams(const QList<Repeater>& retaking) {
  QHash<QString, QStringList> students, examined;
  QStringList everybody, audit;
  QList<sql::Params> seats;
  for (const Repeater& one : retaking) {
    if (isGraduationComponent(one.unit)) continue;
    students[one.unit.left(kCourseUnitCode)] += one.student;
    everybody += one.student;
  }
  lockMarks(everybody);
  const SheetData data(students.keys(), {}, everybody);
  for (const auto& [unit, ofUnit] : students.asKeyValueRange()) {
    UnitSheet sheet(data, unit, {}, ofUnit);
    for (const QString& student : ofUnit) {
      if (!sheet.countDeferredExam(student)) continue;
      examined[unit] += student;
      seats += {student, unit};
      audit += "Hoãn thi, đã thi cùng lần 2, nay tính là lần 1: " + student + " - HP: " + unit;
    }
  }
  data.save();
  // An exam knows who has sat it by more marks in its column than when he was seated. One has left it.
  db().execMany(
      "update udeKhoaThiCT set SoDiem = isnull(SoDiem, 0) - 1 where mahs = ? and mahp = ? and maKT in "
      "(select e.ID from udeKhoaThi e join udeTieuthuc c on c.ma = e.ma where trongso > 1 and trongso <= 2)",
      seats);
  WriteAudit(audit);
  return examined;
}

QString placeOfStudy(int study) { return "LAN" + QString::number(study); }

void setAside(const MajorStudents& major, const QString& unit, int study) {
  db().exec("update " + major.table + " set maheso = isnull(maheso, '') + ?, mahp = ? where mahp = ? and " +
                major.condition(),
            major.values({asideKey(unit), placeOfStudy(study), unit}));
}

QStringList namesOf(const QStringList& students) {
  QStringList names;
  for (const sql::Row row :
       StudentRows(students, "select HoTen, mahs from udeHosoSV where mahs %1 order by mahs"))
    names.append(row.text(0));
  return names;
}

}  // namespace

int DangKyThiLai(QList<Repeater> repeaters, Repetition repetition) {
  sql::Transaction transaction(db());
  QStringList students;
  for (const Repeater& one : std::as_const(repeaters)) students += one.student;
  students.removeDuplicates();
  const Remarks leftOut = notMeantFor(Purpose::Study, students);
  storeWithout(leftOut, students);
  repeaters.removeIf([&](const Repeater& one) { return leftOut.contains(one.student); });
  registerAnyway(repeaters, repetition);
  transaction.commit();
  return int(repeaters.size());
}

void registerAnyway(const QList<Repeater>& repeaters, Repetition repetition) {
  const sql::Lock lock(db(), "study register");
  QList<RegisterChange> changes;
  for (const auto& [student, unit, attempt, unfinished] : repeaters)
    changes.append({student, unit, [repetition, attempt, unfinished](RegisterEntry& entry) {
                      const bool restudy = repetition == Repetition::Restudy;
                      std::optional<Registration>& registered = restudy ? entry.restudy : entry.retake;
                      if (!registered) registered.emplace();
                      registered->attempt = std::max(attempt, 1);
                      if (restudy) entry.further = unfinished ? Further::Yes : Further::OnceFinished;
                    }});
  if (repetition == Repetition::Retake)
    for (const auto& [unit, students] : countDeferredExams(repeaters).asKeyValueRange())
      for (const QString& student : students)
        changes.append({student, unit, [](RegisterEntry& entry) { entry.state = Process::Normal; }});
  saveRegister(changes);
}

void DangKyThiLai(const QStringList& students, const QString& unit, Repetition repetition, int attempt) {
  QList<Repeater> repeaters;
  for (const QString& student : students) repeaters.append({student, unit, attempt});
  DangKyThiLai(repeaters, repetition);
}

void studyAnew(const QStringList& students, const QString& unit) {
  QList<Repeater> repeaters;
  for (const QString& student : students)
    repeaters.append({.student = student, .unit = unit, .unfinished = true});
  DangKyThiLai(repeaters, Repetition::Restudy);
}

QStringList haveFinalMark(const QStringList& students, const QString& unit) {
  QStringList finished;
  for (const MajorStudents& major : inParts(students))
    finished +=
        sql::codesIn(db().query("select distinct mahs from " + major.table + " where " + major.condition() +
                                    " and mahp = ? and lan = ? and diem is not null",
                                major.values() + sql::Params{unit, Lan::Final}));
  return finished;
}

QStringList haveMarksAside(const QStringList& students, const QString& unit) {
  QStringList aside;
  for (const MajorStudents& major : inParts(students))
    for (const auto& [studies, some] : byStudiesAside(major, unit))
      if (studies > 0) aside += some;
  return aside;
}

void ChuyenDiemLan1(const QStringList& students, const QString& unit) {
  sql::Transaction transaction(db());
  lockMarks(students);
  for (const MajorStudents& major : inParts(students))
    for (const auto& [studies, some] : byStudiesAside(major, unit))
      setAside({major.table, some}, unit, studies + 1);
  transaction.commit();
}

QString KhoiPhucDiemLan1(const QStringList& students, const QString& unit, QStringList* kept) {
  QStringList refused, ended = students;
  sql::Transaction transaction(db());
  lockMarks(students);
  for (const MajorStudents& major : inParts(students)) {
    const QStringList marked = sql::codesIn(db().query(
        "select distinct mahs from " + major.table + " where mahp = ? and diem <> 0 and " + major.condition(),
        major.values({unit})));
    const auto isMarked = [&](const QString& student) { return marked.contains(student); };
    if (kept) *kept += marked;
    ended.removeIf(isMarked);
    for (const auto& [studies, some] : byStudiesAside(major, unit)) {
      if (studies == 0) continue;
      MajorStudents back{major.table, some};
      std::ranges::copy_if(some, std::back_inserter(refused), isMarked);
      back.students.removeIf(isMarked);
      if (back.students.isEmpty()) continue;
      db().exec("delete from " + back.table + " where mahp = ? and " + back.condition(), back.values({unit}));
      db().exec("update " + back.table +
                    " set maheso = rtrim(left(maheso, len(maheso) - 8)), mahp = ? where mahp = ? and "
                    "right(maheso, 8) = ? and " +
                    back.condition(),
                back.values({unit, placeOfStudy(studies), asideKey(unit)}));
    }
  }
  endPlaces(unit, ended);
  transaction.commit();
  if (refused.isEmpty()) return {};
  return "Học viên: " + namesOf(refused).join(", ") + "\nKhông chuyển được điểm lần 1 sang điểm thực tế";
}

QString XoaDiemThiLai0(const QString& classCode, const QString& unit) {
  QString condition =
      " where diem = 0 and maheso in (select f.MaDiem from udeCongThuc f "
      "inner join udeTieuthuc c on c.ma = f.MaDiem where len(f.CongThuc) > 0 and c.trongso in (2, 3))";
  sql::Params values;
  if (!classCode.isEmpty()) {
    condition += " and mahs like ?";
    values << LiteralPattern(classCode) + '%';
  }
  if (unit.size() == 7) {
    condition += " and mahp = ?";
    values << unit;
  }
  const QString tables =
      "udediem" + (classCode.size() > kMajorCode ? classCode.left(kMajorCode) : QString("1"));
  qint64 deleted = 0;
  sql::Transaction transaction(db());
  for (const QString& table : db().tables())
    if (table.size() == 12 && table.startsWith(tables, Qt::CaseInsensitive))
      deleted += db().exec("delete from " + db().table(table) + condition, values);
  transaction.commit();
  return QString("Xóa: %1 dòng điểm thi lần 2, lần 3 = 0").arg(deleted);
}

}  // namespace grades
