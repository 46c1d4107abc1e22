#pragma once
#include "rules/grades/book/marks.h"

// Credit-weighted averages over the terms of a class's study plan.

namespace grades {

/// A stretch of the study plan. Number 0 always means the whole course.
class Period {
 public:
  static Period all() { return {Kind::All, 0}; }
  static Period term(int n) { return {Kind::Term, n}; }
  static Period year(int n) { return {Kind::Year, n}; }
  static Period before(int term) { return {Kind::Before, term}; }
  static Period upTo(int term) { return {Kind::UpTo, term}; }
  static Period upToYear(int n) { return upTo(2 * n); }

  bool holds(int term) const;
  bool isWholeCourse() const { return kind_ == Kind::All; }
  bool isYear() const { return kind_ == Kind::Year; }
  /// All terms up to one, as for the average that decides whether somebody stays.
  bool isCumulative() const { return kind_ == Kind::UpTo; }
  int number() const { return number_; }

 private:
  enum class Kind : quint8 { All, Term, Year, Before, UpTo };
  Period(Kind kind, int number) : kind_(number == 0 ? Kind::All : kind), number_(number) {}
  Kind kind_;
  int number_;
};

/// Whether a unit counts in a period: a deferred one in no term or year, but at the end of the course it is
/// owed like any other.
inline bool counts(Process state, Period period) {
  return counts(state) || (state == Process::Deferred && period.isWholeCourse());
}

/// Failed credits out of all, and what they consist of: "05/30(16.7%) :: 0101001-Toán(4); ".
struct FailureSummary {
  double failed = 0;
  double total = 0;
  QStringList entries;
  QStringList units;  ///< codes of the failed units

  QString text() const;
};

struct Average {
  double value = 0;  ///< 0 when no credits count
  double sum = 0;    ///< credits x mark
  double credits = 0;
  double failedCredits = 0;
  int units = 0;
  int failedUnits = 0;
  bool conditionalFailed = false;  ///< a conditional unit is not passed; these count nowhere else
  QStringList failed;              ///< "Toán(4)" for each failed unit
  FailureSummary summary;          ///< filled for `MarkKind::FirstAverage`

  QString failedList() const { return failed.join("; "); }
};

/// Which attempt of a re-studied unit counts.
enum class Restudied : bool { CurrentMarks, FirstAttempt };

/// The average of a period, not rounded. What the student has still to sit with his class counts as 0, but
/// not in a cumulative period: a class may have years that were never entered.
Average TinhDiemTBKeHoach(const StudentMarks& student, Period period, MarkKind kind = MarkKind::Final,
                          Restudied restudied = Restudied::CurrentMarks);

// The same, rounded once to the places that the student's averages are shown with: a rank is that of the
// average beside it.

/// Nothing in the program calls it: what is shown of a term, a year or the course is `averageOf`
/// (periodresult.h).
Average TinhDiemTBHocKy(const StudentMarks& student, int term, MarkKind kind = MarkKind::Final,
                        Restudied restudied = Restudied::CurrentMarks);
Average TinhDiemTBNamHoc(const StudentMarks& student, int year, MarkKind kind = MarkKind::Final,
                         Restudied restudied = Restudied::CurrentMarks);
/// `withGraduation` adds the graduation components; each failed one adds 1 to the failed credits, and the
/// value has the places of a graduation mark.
Average TinhDiemTBToanKhoa(const StudentMarks& student, Period period = Period::all(),
                           bool withGraduation = false, MarkKind kind = MarkKind::Final,
                           Restudied restudied = Restudied::CurrentMarks);
/// Not what the program shows as a term's average, which is `averageOf` (periodresult.h): nothing calls it.
/// To one decimal for every student, with the summary of the first attempts whatever `kind` is.
Average TinhDiemTBKy(const StudentMarks& student, Period period, MarkKind kind = MarkKind::Final);
/// The average from the first term on, not rounded.
inline Average TinhDiemTBTichLuy(const StudentMarks& student, Period upTo, MarkKind kind = MarkKind::Final) {
  return TinhDiemTBKeHoach(student, upTo, kind);
}

/// Whether more than `percent` of the course's credits failed at the first attempt. With the option
/// "dvhthoclai" re-studied units count as failed too.
struct FailedShare {
  bool exceeded = false;
  bool conditionalFailed = false;
  FailureSummary summary;
};
FailedShare KiemTraTyLeNo(const StudentMarks& student, double percent);

/// The same for a period: 10 % is measured in credits, any other share in course units. A period without
/// units always exceeds.
bool KiemTraTyLeNoKy(const StudentMarks& student, Period period, double percent,
                     MarkKind kind = MarkKind::FirstAverage);

/// Whether a conditional unit of the course has a failed final mark.
bool CoMonDieuKienNo(const StudentMarks& student);

/// How averages of a class are shown: "0.00" or "0.0".
QString GetDiemFormat(const Regulation& regulation);
QString GetDiemFormat(const QString& code);
/// An average as it is shown. One that is shown already stays as it is.
double shownAverage(const Regulation& regulation, double average);

}  // namespace grades
