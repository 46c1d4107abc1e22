#include "data/school/sample.h"
#include "rules/grades/entry/recompute.h"

namespace school {
namespace {

// Marks are whole numbers of tenths while they are computed, so that halves round as on paper.
using Tenths = int;
constexpr Tenths kPass = 50;

/// (numerator / denominator) rounded half up.
Tenths rounded(int numerator, int denominator) { return (2 * numerator + denominator) / (2 * denominator); }

/// A mark as teachers give it, in steps of a half.
Tenths given(Sample& sample, double about) {
  return std::clamp(int(std::lround(sample.around(about, 1.1) * 2)) * 5, 0, 100);
}

struct Tests {
  Tenths single, twofold;  ///< coefficient 1 and 2
  Tenths mean() const { return rounded(single + 2 * twofold, 3); }
};

/// What the formula of the course unit makes of the tests and one exam.
Tenths result(const CourseUnit& unit, const Tests& tests, Tenths exam) {
  switch (unit.formula) {
    case 1:
      return rounded(4 * tests.mean() + 6 * exam, 10);
    case 2:
      return rounded(5 * tests.mean() + 5 * exam, 10);
    default:
      return rounded(tests.single + 2 * tests.twofold + 3 * exam, 6);
  }
}

class MarkTable {
 public:
  MarkTable(Sample& sample, const Major& major)
      : sample_(sample), rows_(sample.db, "udediem" + major.code, "mahs, mahp, maheso, diem, lan, viewWeb") {}

  void add(const QString& student, const QString& unit, const char* component, sql::Value mark,
           sql::Value lan) {
    rows_.add({student, unit, component, std::move(mark), std::move(lan), true});
  }
  void add(const QString& student, const QString& unit, const char* component, Tenths mark, int lan) {
    add(student, unit, component, sql::Value(mark / 10.0), sql::Value(lan));
  }

  /// The two test columns that a teacher has added for the class.
  void addTestColumns(const Class& one, const CourseUnit& unit) {
    add(one.code, unit.code, "HS1KDZZ0", sql::Value(), sql::Value(5));
    add(one.code, unit.code, "HS2KD~~0", sql::Value(), sql::Value(6));
  }

  void addUnit(const Class& one, const Student& student, const CourseUnit& unit, bool termDone) {
    const Tests tests{given(sample_, student.talent + 0.4), given(sample_, student.talent + 0.2)};
    add(student.code, unit.code, "KDZZ0", tests.single, 4);
    add(student.code, unit.code, "KD~~0", tests.twofold, 4);
    add(student.code, unit.code, "KD98", tests.mean(), 98);
    if (!termDone) return;

    Tenths exam = given(sample_, student.talent);
    const Tenths first = result(unit, tests, exam);
    add(student.code, unit.code, "KD01", exam, 1);
    add(student.code, unit.code, "KD99", first, 99);
    if (first < kPass && unit.formula != 3) {
      const Tenths retake = given(sample_, student.talent + 1);
      add(student.code, unit.code, "KD02", retake, 2);
      add(student.code, unit.code, "KD97", result(unit, tests, retake), 97);
      exam = std::max(exam, retake);
    }
    const Tenths final = result(unit, tests, exam);
    add(student.code, unit.code, "KD10", final, 100);
    if (final < kPass && !one.hasEnded()) sample_.failures.push_back({unit.code, student.code});
  }

  /// The three graduation subjects and their mean, weighted 0, 1 and 2.
  void addGraduation(const Student& student) {
    Tenths marks[3];
    for (int i = 0; i < 3; ++i) {
      marks[i] = std::max(given(sample_, student.talent + 0.5), kPass);
      add(student.code, "TN", ("TN" + std::to_string(i + 1)).c_str(), sql::Value(marks[i] / 10.0),
          sql::Value());
    }
    add(student.code, "TN", "", rounded(marks[1] + 2 * marks[2], 3), 100);
  }

  void finish() { rows_.finish(); }

 private:
  Sample& sample_;
  Bulk rows_;
};

}  // namespace

void addMarks(Sample& sample) {
  for (const Major& major : sample.majors) {
    MarkTable marks(sample, major);
    for (const Class& one : sample.classes) {
      if (one.major != &major) continue;
      const int begun = one.termsBegun();  // asks the clock, which is slow
      const int terms = std::min<int>(begun, major.terms.size());
      for (int term = 1; term <= terms; ++term)
        for (const CourseUnit& unit : major.terms[term - 1]) {
          marks.addTestColumns(one, unit);
          for (int i = 0; i < one.studentCount; ++i)
            marks.addUnit(one, sample.students[one.firstStudent + i], unit, term < begun);
        }
      if (one.hasEnded())
        for (int i = 0; i < one.studentCount; ++i) marks.addGraduation(sample.students[one.firstStudent + i]);
    }
    marks.finish();
  }
}

void addUnitResults(Sample& sample) {
  for (const Major& major : sample.majors) grades::judgeAnew(major.code);
}

}  // namespace school
