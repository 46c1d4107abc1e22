#pragma once
#include <QSet>

#include "rules/grades/entry/marktable.h"

// The marks of the graduation exam, as the windows that enter them show them.

namespace grades {

class UnitSheet;

inline constexpr int kGraduationAttempts = 4;
/// The column of a subject at an attempt from 1 on: "TN", "T2", "T3" or "T4" and the subject's code.
QString attemptKey(int attempt, const QString& subject);
/// The unit under which a subject with a formula has the marks of an attempt.
QString ownSheet(int attempt, const QString& subject);
/// The column that takes that sheet's final mark.
QString attemptOf(const QString& ownSheet);

struct GraduationSubject {
  QString code, name, shortName;
  double weight = 0;
  bool computed = false;  ///< takes the final mark of a sheet of its own, "L" + attempt + code
  bool topic = false;     ///< its mark alone is the mean
  QString formulaSet;     ///< of its own sheet
};

struct GraduationLine {
  QString student;
  Marks marks;           ///< by `attemptKey`
  QSet<QString> exempt;  ///< subjects
  /// Subjects that he needn't pass: also those that his class doesn't have, or for which a topic stands, and
  /// a topic that he hasn't taken.
  QSet<QString> needless;
  bool retaken = false;
  std::optional<double> mean;
  QString note;
};

class GraduationSheet {
 public:
  /// The students may be of several majors.
  explicit GraduationSheet(const QStringList& students);

  /// The subjects of the major that a code begins with, in the order of their codes.
  static QList<GraduationSubject> subjectsOf(const QString& code);
  const QList<GraduationLine>& lines() const { return lines_; }
  const GraduationLine& line(const QString& student) const { return lines_[index_.value(student)]; }
  /// There is something to compute anew; a mean that was brought along stands alone.
  bool hasMarks(const QString& student) const;
  /// The subject of a column of the student's major; nothing when it has none such.
  const GraduationSubject* subject(const QString& student, const QString& key) const;

  // For markstore.h, which has tested that the user may.
  void enter(const QString& student, const QString& key, std::optional<double> mark);
  void setNote(const QString& student, const QString& note);
  /// Takes over the marks of computed subjects and writes the mean.
  void recompute(const QString& student);
  void save() const { rows_->save(); }

 private:
  void diemTongKetTotNghiep(GraduationLine& line) const;

  std::map<QString, QList<GraduationSubject>> subjects_;  ///< by major
  QHash<QString, QSet<QString>> examined_;                ///< by class; see graduates.h
  std::optional<MarkRows> rows_;
  QList<GraduationLine> lines_;
  QHash<QString, qsizetype> index_;
};

// Inside the transaction of a change that the exam's marks follow from:

/// Stores the mean anew for those students who have marks of the exam.
void renewGraduationMeans(QStringList students);
/// The final mark of a graduation subject's own sheet is that subject's mark.
void passOnToGraduation(const QString& unit, const UnitSheet& from, const QStringList& students);

}  // namespace grades
