#pragma once
#include "rules/common/persons/addedtests.h"
#include "rules/grades/standing/graduation.h"

// Marks as papers print them. A mark that was never given is an empty text, never a zero.

namespace kit {

inline const QString kExempt = QStringLiteral("Miễn");

/// `format` is "0", "0.0", "0.00", or empty for the shortest form ("7", "7.5").
QString markText(std::optional<double> mark, const QString& format = "0.0");

/// A course unit's final mark, or "Miễn".
QString finalMarkText(const grades::StudentMarks& student, const QString& unit,
                      const QString& format = "0.0");

/// The same where a column has room for three characters: "7.5", "10".
QString shortFinalMarkText(const grades::StudentMarks& student, const QString& unit);
/// Weights of the components that are the means of the regular tests, of the periodic ones, and of both.
inline constexpr int kMeans[] = {91, 92, grades::Lan::Assessment};
/// The component of a course unit's formula that has a weight.
QString componentMarkText(const grades::StudentMarks& student, const QString& unit, int weight);
/// A mark from 0 to 10, to one decimal, in words: "Bảy", "Bảy rưỡi", "Bảy phẩy ba".
QString DiemBangChu(double mark);

/// A course unit's exam: the marks of its first and second sitting, always two texts.
QStringList GetCacLanThi(const grades::StudentMarks& student, const QString& unit);

/// A graduation subject's best mark, or "Miễn".
QString graduationMarkText(const grades::StudentMarks& student, const grades::GraduationComponent& component,
                           const QString& format = "0.0");
/// A graduation subject's marks by sitting, from the first to the last that was sat.
QStringList GetCacLanThiTN(const grades::StudentMarks& student, const QString& component);

/// The tests that were added to the course units of some students, read with one statement for each major.
class ClassTests {
 public:
  ClassTests() = default;
  explicit ClassTests(const QStringList& students);

  /// What a unit's result is made of, exam sittings and results aside: one place for each of the class's
  /// tests, then for each component of the unit's formula, so that a place means the same for a whole class.
  QList<std::optional<double>> marks(const grades::StudentMarks& student, const QString& unit) const;
  /// The marks that were given, "7|6.5"; without any the mean of the continuous assessment. `format`
  /// is that of all but the class's tests.
  QString GetDiemThanhPhan(const grades::StudentMarks& student, const QString& unit,
                           const QString& separator = "|", const QString& format = {}) const;

 private:
  QStringList keysOf(const grades::StudentMarks& student, const QString& unit) const;

  AddedTests tests_;
};

}  // namespace kit
