#include "rules/grades/register/retakes.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyregister.h"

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

std::vector<MajorStudents> byMajor(const QStringList& students) {
  constexpr qsizetype kAtOnce = 1000;
  std::map<QString, QStringList> majors;
  for (const QString& student : students) majors[student.left(kMajorCode)].append(student);
  std::vector<MajorStudents> result;
  for (const auto& [major, codes] : majors)
    for (qsizetype first = 0; first < codes.size(); first += kAtOnce)
      result.push_back({db().table("udediem" + major), codes.mid(first, kAtOnce)});
  return result;
}

/// Set-aside rows carry the course unit behind their component.
const QString kAsideOf = "mahp = 'LAN1' and right(maheso, 8) = ?";
QString asideKey(const QString& unit) { return ' ' + unit; }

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
  QList<RegisterChange> changes;
  for (const auto& [student, unit, attempt] : std::as_const(repeaters))
    changes.append({student, unit, [repetition, attempt](RegisterEntry& entry) {
                      if (repetition == Repetition::Restudy) entry.state = Process::Restudied;
                      if (repetition == Repetition::Retake && !entry.retake) entry.retake.emplace();
                      (repetition == Repetition::Restudy ? entry.restudy : *entry.retake).attempt =
                          std::max(attempt, 1);
                    }});
  saveRegister(changes);
  transaction.commit();
  return int(repeaters.size());
}

void DangKyThiLai(const QStringList& students, const QString& unit, Repetition repetition, int attempt) {
  QList<Repeater> repeaters;
  for (const QString& student : students) repeaters.append({student, unit, attempt});
  DangKyThiLai(repeaters, repetition);
}

void ChuyenDiemLan1(const QStringList& students, const QString& unit) {
  sql::Transaction transaction(db());
  lockMarks(students);
  for (const MajorStudents& major : byMajor(students))
    db().exec("update " + major.table +
                  " set maheso = isnull(maheso, '') + ?, mahp = 'LAN1' where mahp = ? and " +
                  major.condition() + " and not exists (select 1 from " + major.table +
                  " aside where aside.mahs = " + major.table + ".mahs and aside.mahp = 'LAN1' and " +
                  "right(aside.maheso, 8) = ?)",
              major.values({asideKey(unit), unit}) + sql::Params{asideKey(unit)});
  transaction.commit();
}

QString KhoiPhucDiemLan1(const QStringList& students, const QString& unit) {
  QStringList refused, ended = students;
  sql::Transaction transaction(db());
  lockMarks(students);
  for (MajorStudents& major : byMajor(students)) {
    QSet<QString> aside, marked;
    for (const sql::Row row : db().query("select mahs, mahp, diem from " + major.table + " where " +
                                             major.condition() + " and (mahp = ? or (" + kAsideOf + "))",
                                         major.values() + sql::Params{unit, asideKey(unit)})) {
      if (row.text(1) == kSetAside)
        aside.insert(row.text(0).trimmed());
      else if (row.number(2) != 0)
        marked.insert(row.text(0).trimmed());
    }
    ended.removeIf([&](const QString& student) { return marked.contains(student); });
    major.students.removeIf([&](const QString& student) { return !aside.contains(student); });
    for (const QString& student : std::as_const(major.students))
      if (marked.contains(student)) refused.append(student);
    major.students.removeIf([&](const QString& student) { return marked.contains(student); });
    if (major.students.isEmpty()) continue;
    db().exec("delete from " + major.table + " where mahp = ? and " + major.condition(),
              major.values({unit}));
    db().exec("update " + major.table +
                  " set maheso = rtrim(left(maheso, len(maheso) - 8)), mahp = ? where " + kAsideOf + " and " +
                  major.condition(),
              major.values({unit, asideKey(unit)}));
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
