#pragma once
#include "rules/common/persons/listedstudents.h"
#include "rules/transcripts/figures.h"

// Who and what stands on a sheet of a class: its students, its course units, and each student's line of
// marks.

namespace transcripts {

/// Whom a sheet lists. Beside its own class only students of the same major, level and study mode can stand
/// on it: others are graded by other rules.
struct Listing {
  QString classCode;
  QString student;          ///< this one alone, whatever the main window's filters say
  bool wholeMajor = false;  ///< every running class
};
/// Always within the user's scope.
QList<ListedStudent> studentsOnSheet(const Listing& listing);
/// Those whom lists of the graduation exam lack, which may have a few of a class only. Where nobody of it is
/// admitted, the school decides otherwise who sits the exam, and nobody is missing.
QSet<QString> notAdmitted(const QStringList& students);
/// Names, by student.
QHash<QString, QString> ethnicGroupsOf(const QStringList& students);

inline constexpr char kNoMarkTable[] = "Bảng điểm cho ngành học này chưa có";
/// The last term in which at least half of the class have final marks; the first until then, and 0 without a
/// mark table. None is still to come: who came from an older class, or has graduated here before, may have
/// marks of later terms.
int latestMarkedTerm(const QString& classCode);

struct SheetUnit {
  grades::Course course;  ///< a substitute is conditional or general education as the planned unit is
  bool elective = false;
  QString group;  ///< the planned unit, where others may stand for it; those follow it

  bool isSubstitute() const { return !group.isEmpty() && group != course.code; }
};
/// The course units that a class takes in a period, in the order of its plan.
QList<SheetUnit> unitsOnSheet(const QString& classCode, Period period, bool withSubstitutes = false);

/// The columns of marks of a transcript: one for each unit, on the re-study sheet two.
class MarkColumns {
 public:
  MarkColumns() = default;
  MarkColumns(const QString& classCode, const Review& review);

  const QList<SheetUnit>& units() const { return units_; }
  int step() const {
    return review_.sheet == Sheet::Restudy ? 2 : 1;
  }  ///< from one unit's column to the next
  int count() const { return int(columns_.size()); }
  double credits(qsizetype unit) const { return columns_[unit * step()].credits; }
  double totalCredits() const;

  /// `lan` is the mark to show; the older regulations know the final one and the first average. Of a unit and
  /// its substitutes the best is left.
  grades::TranscriptRow lineOf(const grades::StudentMarks& student, int lan = grades::Lan::Final) const;

 private:
  void GiuTuChonCaoNhat(grades::TranscriptRow& line, const grades::StudentMarks& student) const;

  Review review_;
  QList<SheetUnit> units_;
  QList<grades::TranscriptColumn> columns_;
};

}  // namespace transcripts
