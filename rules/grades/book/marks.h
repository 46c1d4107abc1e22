#pragma once
#include "rules/grades/book/markbook.h"

// Single marks of a student. A missing mark counts as 0 wherever a number is asked for, and 5 is a pass.

namespace grades {

inline constexpr double kPass = 5;

/// Which mark of a course unit is meant.
enum class MarkKind : quint8 {
  Final = 0,
  FirstAverage = 1,  ///< average after the first sitting
  BestSitting = 2,
  Assessment = 3,  ///< mean of the tests
  FirstSitting = 4,
  SecondSitting = 5,
  AfterRetake = 6,  ///< average after the second sitting
  ThirdSitting = 7,
  BestRetake = 8,  ///< the better of the second and third sitting
};

/// Whether what is stored with a final mark leaves it a pass.
inline bool isPass(const QString& result) {
  return result.isEmpty() || result.startsWith("Đạt") || result == kExemptResult;
}

struct Mark {
  std::optional<double> value;  ///< rounded to one decimal; `LayDiemMon22` gives marks as stored
  QString result;               ///< the row's result text
  bool fromFinal = false;       ///< the final mark stands for this one

  double number() const { return value.value_or(0); }
  /// Of a final mark: whether the unit is passed. Both must say so: whoever was barred for his absences has
  /// failed with an 8, too.
  bool passes() const { return number() >= kPass && isPass(result); }
  QString text() const;  ///< "7.0", empty without a mark
};

/// A mark in a format such as "0.0", empty without one. Where marks are shown as whole numbers, a failed one
/// keeps its decimal: 4.5 is no 5.
QString shownMark(std::optional<double> mark, const QString& pattern);

/// One mark of a course unit. `aside` reads the set-aside first attempt of a re-studied unit. A final mark
/// entered alone also serves as first sitting and first average, as that of a unit without an exam does; and
/// as the latter where the unit's formula has none, or who sat the exam once has no mean of the tests. A
/// computed 0 of a sitting is no sitting.
Mark GetDiemMon(const StudentMarks& student, const QString& unit, MarkKind kind, bool aside = false);
Mark GetDiemMon(const UnitMarks& rows, MarkKind kind, bool aside = false);

/// A mark as stored, by component and sitting (or term, for conduct).
std::optional<double> GetDiemCot(const StudentMarks& student, const QString& component, int lan,
                                 const QString& unit);

/// Its name says the opposite: true when the final mark stands alone, without any component above 0.
bool CoDiemThanhPhan(const UnitMarks& rows);

/// All marks of a course unit at once, as stored. Regulation 22 computes from these, and mark sheets show
/// them; all else takes the rounded marks of `GetDiemMon`.
class SittingMarks {
 public:
  /// The mark of a `Lan`; 0 when there is none.
  double operator[](int lan) const { return mark(lan).value_or(0); }
  const std::optional<double>& mark(int lan) const { return marks_[size_t(place(lan))]; }
  /// Whether the mean of the tests misses its pass mark, or is missing though he needs it.
  bool failsTests(double passMark) const { return needsTests && (*this)[Lan::Assessment] < passMark; }
  void set(int lan, std::optional<double> mark) { marks_[size_t(place(lan))] = mark; }
  double bestSitting() const;
  /// As `Mark::passes`.
  bool passes() const { return (*this)[Lan::Final] >= kPass && isPass(result); }
  /// Of several studies the one that is worth most counts: a pass before any mark.
  auto worth() const { return std::pair(passes(), mark(Lan::Final)); }

  /// Of the final mark. Where a school leaves the pass marks of regulation 22 aside, so it does what they
  /// bring.
  QString result;
  /// The final mark was entered alone, or with the first average of who had to sit again; it was copied into
  /// the other places.
  bool finalOnly = false;
  bool needsTests = true;  ///< the unit has tests, and he hasn't passed it without

 private:
  static int place(int lan);
  std::array<std::optional<double>, 7> marks_;
};
SittingMarks LayDiemMon22(const StudentMarks& student, const QString& unit, bool aside = false);

/// A ban that the old program stored beside the marks.
bool hasBan(const UnitMarks& rows);
/// Why his tests bar a student from a unit's exam, in the study that he is in; empty when they don't. A mark
/// that he has brought along needs no tests, and a teacher may pass somebody in spite of them.
QString GetCamThiText(const StudentMarks& student, const QString& unit);

/// A shown mark as a number: the larger one of "4/7"; 10 for an empty text, which so never counts as failed.
double GetDiemLonNhat(const QString& text);

/// State in the study-process register; a retake reads as the normal course.
Process GetLoaiMienThi(const StudentMarks& student, const QString& unit, QString* note = nullptr);
/// Whether it counts as repeated, whatever else is registered.
bool isRestudied(const StudentMarks& student, const QString& unit);
/// Studies the unit again, without a final mark yet. What there is of the new study is set aside meanwhile.
bool studiesAgain(const StudentMarks& student, const QString& unit);
/// A register row without a kind. With "TN" and a component's code: exempt from that graduation component.
bool IsMienThi(const StudentMarks& student, const QString& code);
/// Exempt from a course unit, or from a graduation component given by its code with or without "TN".
bool CoMienThi(const StudentMarks& student, const QString& code);
/// Whether a unit counts in averages and debts: exempt and deferred ones don't.
inline bool counts(Process state) { return state != Process::Exempt && state != Process::Deferred; }

/// The student has a mark of the unit's exam, or one that stands for it; also of a first study that is set
/// aside. Where the unit has no exam, a final mark.
bool hasSat(const StudentMarks& student, const QString& unit);
bool hasSat(const StudentMarks& student, const QString& unit, bool aside);
/// The unit is open, and the student has sat neither its exam nor that of another which may take its place.
/// He has failed nothing yet.
bool awaitsExam(const StudentMarks& student, const QString& unit);

}  // namespace grades
