#include "rules/marksheet/supplementary.h"

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "sql/columntexts.h"

using namespace grades;

namespace marksheet {

QStringList supplementaryUnits() {
  return sql::codesIn(db().query("select mahp from udeHocPhan where btvh = 1 order by stt, mahp"));
}

bool storeSupplementaryMarks(
    const QMap<QString, QList<MarkEdit>>& edits, const Replacing& replacing,
    const std::function<std::optional<double>(const QString& unit, const MarkEdit& edit)>& seen) {
  sql::Transaction transaction(db());
  requireRight(kSupplementaryCommand, Right::Edit);
  QStringList students;
  for (const QList<MarkEdit>& ofUnit : edits)
    for (const MarkEdit& edit : ofUnit) students += edit.student;
  students.removeDuplicates();
  for (const QString& student : std::as_const(students)) requireScope(student);

  holdStudents(students);
  const QStringList units = supplementaryUnits();
  const grades::SheetData data(edits.keys(), {}, students);
  bool computed = true;
  QMap<QString, QString> given;
  Joining joining;
  for (const auto& [unit, ofUnit] : edits.asKeyValueRange()) {
    UnitSheet sheet(data, unit, {}, students);
    for (const MarkEdit& edit : ofUnit) {
      if (replacing.kept.contains(edit.student)) continue;
      const MarkColumn* column = sheet.column(edit.column);
      if (!units.contains(unit) || !column) throw Refusal("Bảng điểm không có cột: " + edit.column);
      if (edit.mark && !(*edit.mark >= 0 && *edit.mark <= 10)) throw Refusal("Điểm phải từ 0 đến 10.");
      if (seen) {
        std::optional<double> before = seen(unit, edit), now = edit.mark;
        joining.layTyped<std::optional<double>>(before, now, sheet.stored(edit.student, column->key),
                                                GetHoSoSV(edit.student).name + " - " + column->caption,
                                                [&](const auto& mark) { return column->text(mark); });
      }
      if (const QString mark = givenMark(sheet, edit);
          !mark.isEmpty() && !replacing.allowed.contains(edit.student)) {
        given.insert(edit.student, mark);
        continue;
      }
      sheet.enter(edit.student, *column, edit.mark);
      computed &= !sheet.line(edit.student).formulaFailed;
    }
  }
  joining.finish();
  if (!given.isEmpty()) throw WouldReplace(kGivenMarkGoes, given);
  data.save();
  transaction.commit();
  return computed;
}

}  // namespace marksheet
