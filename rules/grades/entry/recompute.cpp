#include "rules/grades/entry/recompute.h"

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "sql/columntexts.h"
#include "widgets/progress.h"

namespace grades {

QList<FormulaFailure> TinhLaiDiemLop(const QStringList& students, const QStringList& units, bool withSetAside,
                                     int* changedMarks,
                                     const std::function<bool(const QString&, const QString&)>& isWanted,
                                     bool fromWeb) {
  sql::Transaction transaction(db());
  lockMarks(students);
  const SheetData data(units, {}, students);
  QList<FormulaFailure> failures;
  QStringList audit;
  for (const QString& unit : units) {
    QStringList wanted = students;
    if (isWanted) wanted.removeIf([&](const QString& student) { return !isWanted(student, unit); });
    UnitSheet sheet(data, unit, {}, wanted);
    if (sheet.fault() == UnitSheet::Fault::BadFormula) failures.append({unit, {}, sheet.faultText()});
    if (sheet.columns().isEmpty()) continue;
    const bool computes = fromWeb || !isElementary(sheet.formulaCode());
    const MarkColumn* final = sheet.columnOfWeight(Lan::Final);
    QHash<QString, QString> failed;
    Remarks kept;
    for (const QString& student : std::as_const(wanted)) {
      ui::stillWorking();
      if (computes && withSetAside) sheet.recomputeFirstStudy(student, &failed);
      if (computes && fromWeb) audit += sheet.takeBackAverages(student);
      if (computes && sheet.line(student).isRecomputed()) {
        audit += sheet.takeBackZeros(student);
        sheet.recompute(student, &failed, fromWeb);
        if (fromWeb && final && final->isComputed() && sheet.typed(student).contains(final->key))
          kept.insert(student, "khác điểm tính theo công thức");
      } else {
        sheet.storeResult(student);
      }
    }
    for (const auto& [component, reason] : failed.asKeyValueRange())
      failures.append({unit, component, reason});
    for (const QString& line : linesOf(kept)) failures.append({unit, final->key, line});
  }
  const int changed = data.save();
  WriteAudit(audit);
  transaction.commit();
  if (changedMarks) *changedMarks = changed;
  return failures;
}

void renewResults(const std::map<QString, QStringList>& studentsByUnit) {
  QStringList students, units;
  for (const auto& [unit, ofUnit] : studentsByUnit) {
    units += unit;
    students += ofUnit;
  }
  students.removeDuplicates();
  students.removeIf([](const QString& student) { return markTable(student).isEmpty(); });
  if (students.isEmpty()) return;
  lockMarks(students);
  const SheetData data(units, {}, students);
  QStringList audit;
  for (const auto& [unit, ofUnit] : studentsByUnit) {
    UnitSheet sheet(data, unit, {}, ofUnit);
    if (sheet.columns().isEmpty()) continue;
    for (const QString& student : ofUnit) {
      audit += sheet.takeBackZeros(student);
      sheet.storeResult(student);
    }
  }
  data.save();
  WriteAudit(audit);
}

void judgeAnew(const QString& major, const Condition& whose) {
  struct FinalMark {
    qint64 id;
    QString student, result;
  };
  const QString table = markTable(major);
  if (table.isEmpty()) return;
  lockMarks({major});
  const sql::Recordset finals =
      db().query("select ID, mahs, mahp, ketqua from " + table +
                     " m where lan = 100 and len(mahs) = 12 and len(mahp) = 7 and " + whose.sql,
                 whose.values);
  QStringList students = sql::codesIn(finals, "mahs"), units = sql::codesIn(finals, "mahp");
  for (QStringList* codes : {&students, &units}) codes->removeDuplicates();
  std::map<QString, QList<FinalMark>> marksOf;
  for (const sql::Row row : finals)
    marksOf[row.text(2).trimmed()] += {row[0].integer(), row.text(1).trimmed(), row.text(3)};

  const SheetData data(units, {}, students);
  QList<sql::Params> changed;
  for (const auto& [unit, marks] : marksOf) {
    QStringList ofUnit;
    for (const FinalMark& mark : marks) ofUnit += mark.student;
    const UnitSheet sheet(data, unit, {}, ofUnit);
    ui::stillWorking();
    const bool isJudged = !sheet.columns().isEmpty();
    for (const auto& [id, student, result] : marks) {
      // Without a formula there is no exam that somebody has still to sit.
      const QString otherwise = result == kNotExaminedYet ? QString() : result;
      if (const QString now = isJudged ? sheet.line(student).result() : otherwise; now != result)
        changed += {now, id};
    }
  }
  db().execMany("update " + table + " set ketqua = ? where ID = ?", changed);
}

}  // namespace grades
