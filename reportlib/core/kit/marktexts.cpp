#include "reportlib/core/kit/marktexts.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "system/numberformat.h"

using namespace grades;

namespace kit {
namespace {

/// Also of a part of an exam, whose weight lies before that of its sitting or after it: 0.1, 1.2.
bool isSittingOrResult(double weight) {
  return (weight > 0 && weight < Lan::Third + 1) || weight >= Lan::AfterRetake;
}

/// The student's row of a test or a formula's component.
const MarkRow* componentRow(const UnitMarks& rows, const QString& component) {
  const MarkRow* found = nullptr;
  for (const MarkRow& row : rows) {
    if (isSittingOrResult(row.lan) || row.component.trimmed().compare(component, Qt::CaseInsensitive) != 0)
      continue;
    if (!found || row.lan < found->lan) found = &row;
  }
  return found;
}

}  // namespace

QString markText(std::optional<double> mark, const QString& format) { return shownMark(mark, format); }

QString finalMarkText(const StudentMarks& student, const QString& unit, const QString& format) {
  if (GetLoaiMienThi(student, unit) == Process::Exempt) return kExempt;
  return markText(GetDiemMon(student, unit, MarkKind::Final).value, format);
}

QString shortFinalMarkText(const StudentMarks& student, const QString& unit) {
  return finalMarkText(student, unit).replace("10.0", "10");
}

QString componentMarkText(const StudentMarks& student, const QString& unit, int weight) {
  if (const QString component = GetMaDiemTrongSo(unit, weight); !component.isEmpty())
    for (const MarkRow& row : student.marks(unit))
      if (row.component.trimmed().compare(component, Qt::CaseInsensitive) == 0) return markText(row.value);
  return {};
}

QString DiemBangChu(double mark) {
  static const QStringList numbers{"Không", "Một", "Hai", "Ba",   "Bốn", "Năm",
                                   "Sáu",   "Bảy", "Tám", "Chín", "Mười"};
  if (mark < 0 || mark > 10) return {};
  const int rounded = qRound(sys::roundHalfUp(mark, 1) * 10), whole = rounded / 10, tenths = rounded % 10;
  if (tenths == 0) return numbers[whole];
  return numbers[whole] + (tenths == 5 && whole > 0 ? " rưỡi" : " phẩy " + numbers[tenths].toLower());
}

QStringList GetCacLanThi(const StudentMarks& student, const QString& unit) {
  const Mark first = GetDiemMon(student, unit, MarkKind::FirstSitting);
  const Mark second = GetDiemMon(student, unit, MarkKind::SecondSitting);
  return {first.fromFinal ? QString() : first.text(), second.number() > 0 ? second.text() : QString()};
}

QString graduationMarkText(const StudentMarks& student, const GraduationComponent& component,
                           const QString& format) {
  return isExemptFrom(student, component) ? kExempt
                                          : markText(GetDiemThiTN(student, component.code).value, format);
}

QStringList GetCacLanThiTN(const StudentMarks& student, const QString& component) {
  QStringList sittings;
  for (const MarkRow& row : student.marks("TN")) {
    if (!row.value || row.lan == Lan::Final || row.component.size() < 3 ||
        row.component.mid(2, 5).trimmed() != component)
      continue;
    // "TN1" is the first sitting of subject 1, "T21" the second.
    const int sitting = row.component[1].toUpper() == u'N' ? 1 : row.component[1].digitValue();
    if (sitting < 1) continue;
    if (sittings.size() < sitting) sittings.resize(sitting);
    sittings[sitting - 1] = markText(row.value);
  }
  return sittings;
}

ClassTests::ClassTests(const QStringList& students) : tests_(AddedTests::ofStudents(students)) {}

QStringList ClassTests::keysOf(const StudentMarks& student, const QString& unit) const {
  QStringList keys;
  for (const AddedTest& test : tests_.ofClass(student.code.left(kClassCode), unit)) keys << test.key();
  return keys;
}

QList<std::optional<double>> ClassTests::marks(const StudentMarks& student, const QString& unit) const {
  const UnitMarks& rows = student.marks(unit);
  QStringList components = keysOf(student, unit);
  if (const FormulaSet* formula = student.major().formulasOf(unit))
    for (const FormulaRow& part : formula->rows)
      if (!isSittingOrResult(part.weight) && !components.contains(part.component))
        components << part.component;
  QList<std::optional<double>> marks;
  for (const QString& component : components) {
    const MarkRow* row = componentRow(rows, component);
    marks << (row ? row->value : std::nullopt);
  }
  return marks;
}

QString ClassTests::GetDiemThanhPhan(const StudentMarks& student, const QString& unit,
                                     const QString& separator, const QString& format) const {
  const qsizetype tests = keysOf(student, unit).size();
  const QList<std::optional<double>> all = marks(student, unit);
  QStringList given;
  for (qsizetype i = 0; i < all.size(); ++i)
    if (all[i]) given << markText(all[i], i < tests || all[i] == 10 ? QString() : format);
  if (!given.isEmpty()) return given.join(separator);
  return markText(GetDiemMon(student, unit, MarkKind::Assessment).value, format);
}

}  // namespace kit
