#include "rules/online/marktransfer.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/requireright.h"
#include "rules/exams/admission.h"
#include "rules/grades/entry/markstore.h"
#include "rules/online/moodle/courses.h"
#include "rules/online/sites.h"
#include "system/numberformat.h"

namespace online {
namespace {

constexpr int kComponentRoom = 10;
const QString kGraduation = "TN";

QString auditText(const QString& unit, const grades::MarkEdit& edit, std::optional<double> before) {
  const QString mark = sys::formatNumber(*edit.mark, {});
  return QString("%1 điểm từ moodle:  -> HP: %2-  MaCT: %3; - MaHS: %4; Điểm: %5")
      .arg(before ? "Update" : "New", unit, edit.column, edit.student,
           before ? sys::formatNumber(*before, {}) + " -> " + mark : mark);
}

/// Who of the students has passed without the retake that a column is for. A quiz that is opened again for
/// one still has their results.
QSet<QString> passedBefore(const QString& unit, const QString& column, const QStringList& students) {
  QSet<QString> passed;
  if (unit == kGraduation) {
    if (column.startsWith(kGraduation)) return {};
    const grades::GraduationSheet sheet(students);
    for (const grades::GraduationLine& line : sheet.lines())
      for (const auto& [attempt, mark] : line.marks.asKeyValueRange())
        if (attempt.mid(2) == column.mid(2) && mark >= grades::kPass && !line.marks.contains(column))
          passed += line.student;
    return passed;
  }
  if (!exams::isRetake(column)) return {};
  const grades::UnitSheet sheet(unit, {}, students);
  for (const grades::MarkLine& line : sheet.lines()) {
    const auto isOfRetake = [&](const QString& one) {
      return exams::sittingOf(one) == exams::sittingOf(column);
    };
    if (line.verdict.outcome == grades::Outcome::Passed &&
        std::ranges::none_of(line.marks.keys(), isOfRetake))
      passed += line.student;
  }
  return passed;
}

}  // namespace

ui::ComboItems LoadMarkColumns(const QString& courseCode) {
  ui::ComboItems items;
  if (moodle::GraduationCourse::of(courseCode)) {
    for (int attempt = 1; attempt <= grades::kGraduationAttempts; ++attempt)
      items.append({QString("Thi lần %1").arg(attempt),
                    grades::attemptKey(attempt, {}) + QString("%1").arg(attempt, kComponentRoom + 2)});
    return items;
  }
  for (const sql::Row row : db().query(
           "select t.Ten, f.MaDiem, t.trongso from udeCongThuc f inner join udeHocPhan u on f.MaCT = "
           "u.MaCongThuc "
           "left join udeTieuthuc t on t.Ma = f.MaDiem where u.mahp = ? and isnull(f.CongThuc, '') = '' "
           "order by f.stt, f.ID",
           {courseCode}))
    items.append({row.text(0), row.text(1) + QString(kComponentRoom, ' ') + row.text(2)});
  return items;
}

QString componentOf(const QString& key) { return key.left(kComponentRoom).trimmed(); }

QStringList TransferQuizMarks(const QString& courseCode, const QString& columnKey,
                              const QList<QuizMark>& marks, const Replacing& replacing) {
  sql::Transaction transaction(db());
  requireRight(kTestsCommand, Right::Edit);
  const auto graduation = moodle::GraduationCourse::of(courseCode);
  const QString unit = graduation ? kGraduation : courseCode;
  const QString column = componentOf(columnKey) + (graduation ? graduation->subject : QString());
  QStringList refused, students;
  for (const QuizMark& one : marks) students += one.student;
  lockMarks(students);
  const QSet<QString> passed = passedBefore(unit, column, students);
  QList<grades::MarkEdit> edits;
  for (const auto& [student, mark] : marks) {
    if (mark > 10 && replacing.confirmed)
      throw Refusal("Cột đang chọn có điểm lớn hơn 10 (" + sys::formatNumber(mark, {}) +
                    "). Hãy chọn \"Điểm thang 10\".");
    // Each major numbers its graduation subjects by itself.
    if (graduation && !student.startsWith(graduation->major))
      refused += "Học viên không thuộc ngành của môn thi tốt nghiệp này.";
    else if (passed.contains(student))
      refused += "Đã đạt, không phải thi lại.";
    else
      edits.append({student, column, mark});
  }
  edits = without(replacing.kept, edits);
  const grades::StoreOptions options{
      .audit = [&](const grades::MarkEdit& edit,
                   std::optional<double> before) { return auditText(unit, edit, before); },
      .refused = &refused,
      .others = replacing};
  if (graduation)
    grades::storeGraduationMarks({kTestsCommand}, edits, options);
  else
    grades::storeMarks({kTestsCommand, unit}, edits, options);
  transaction.commit();
  return refused;
}

}  // namespace online
