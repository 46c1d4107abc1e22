#include "rules/grades/entry/markdeletion.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/entry/entrygate.h"

namespace grades {
namespace {

struct Deletion {
  QStringList students;
  QMap<QString, MarkColumn> columns;  ///< by key
};

Deletion read(const QString& unit, const QString& code) {
  Deletion deletion;
  if (code.size() == kStudentCode) deletion.students += code;
  const auto addColumn = [&](const QString& component, double weight) {
    const QString key = columnKey(component);
    if (!deletion.columns.contains(key)) deletion.columns.insert(key, {key, component, weight});
  };
  // Rows without a record belong to nobody: those of the classes' added columns, or left by old versions.
  const Condition theirs =
      marksOfUnit(unit) && Condition{"mahs like ? and mahs in (select mahs from udeHoSoSV)", {code + '%'}};
  for (const sql::Row mark :
       db().query("select mahs, maheso, lan, mahp from " + markTable(code) + " where " + theirs.sql,
                  theirs.values)) {
    QString component = mark.text(1);
    if (isSetAside(mark.text(3))) takeUnit(component);
    deletion.students += mark.text(0).trimmed();
    addColumn(component, mark.number(2));
  }
  deletion.students.removeDuplicates();
  // A lock closes the unit for whoever studies it there, with or without a mark in that column.
  for (const sql::Row lock :
       db().query("select distinct MaDiem from udeDiemLock where lock = 1 and mahp = ?", {unit}))
    addColumn(lock.text(0), kTestLan);
  return deletion;
}

/// The students by the sheets on which they got their marks. The gate finds classes and running study groups
/// by itself; an ended group's marks stay closed as it left them.
QMap<QString, QStringList> sheetsOf(const QString& unit, const QString& code, const QStringList& students) {
  QMap<QString, QStringList> sheets{{QString(), students}};
  const QSet<QString> deleted(students.begin(), students.end());
  for (const sql::Row member : db().query(
           "select m.malopHP, m.mahs from udeLopHocPhanCT m join udeLopHocPhan g on g.malopHP = m.malopHP "
           "where g.ketthuc = 1 and isnull(m.Huy, 0) = 0 and m.malopHP like ? and m.mahs like ?",
           {unit + '%', code + '%'}))
    if (const QString student = member.text(1).trimmed(); deleted.contains(student))
      sheets[member.text(0).trimmed()] += student;
  return sheets;
}

}  // namespace

void requireDeletableMarks(const QString& unit, const QString& code) {
  if (markTable(code).isEmpty()) return;
  lockMarks({code});
  const bool graduation = isGraduationComponent(unit);
  const Deletion deletion = read(unit, code);
  const StudyRegister entries(deletion.students, unit);
  const QMap<QString, QStringList> sheets = sheetsOf(unit, code, deletion.students);
  for (const auto& [owner, students] : sheets.asKeyValueRange()) {
    const EntryGate gate({kMarkSheetCommand, graduation ? "TN" : unit, owner}, students);
    const auto refusal = [&](const QString& student) {
      if (graduation) return gate.graduationRefusal(student);
      const MarkLine first{.student = student};
      MarkLine now = first;
      now.studiesAgain = entries.entry(student, unit).restudy.has_value();
      QString reason = gate.refusal(now);
      for (const MarkColumn& column : deletion.columns)
        for (const MarkLine& studied : {first, now})  // the marks of both times go
          if (reason.isEmpty()) reason = gate.lockRefusal(studied, column);
      return reason;
    };
    for (const QString& student : students)
      if (const QString reason = refusal(student); !reason.isEmpty())
        throw Refusal("Không xóa được điểm của " + GetHoSoSV(student).name + " (" + student + "): " + reason);
  }
}

}  // namespace grades
