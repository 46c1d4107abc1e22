#pragma once
#include "rules/grades/results/results.h"

// The results that were saved from a transcript (`udeKetQua`), as the office reviewed them. They don't follow
// later changes of marks; `resultOf` computes from the marks as they are.

namespace grades {

/// "HK", "NH" or "TK": what `udeKetQua.Loai` holds.
const char* kindCode(ResultKind kind);

/// Texts are empty where the transcript had no such column.
struct StoredResult {
  ResultKind kind = ResultKind::Course;
  int number = 0;                 ///< of the term or school year; 0 for the course
  std::optional<double> average;  ///< `DiemTB`; of the course the graduation mark
  QString classification;         ///< `xeploai`: the name
  int classificationCode = 0;     ///< `xepLoaiso`, a `Rank`
  QString firstClassification;    ///< `xeploai1`: of the first attempts, an item of category HA
  QString status;                 ///< `ketqua`: "Học tiếp", "Đạt" ...
  QString title;                  ///< `khenthuong`
  QString reviewedReward;         ///< `khenthuongxet`
  QString reviewedDiscipline;     ///< `kyLuatxet`
  QString note;
  /// Which of "ketqua", "khenthuong", "khenthuongxet", "kyLuatxet" and "Ghichu" the office has decided
  /// otherwise than marks and record. Unknown of results that older versions saved.
  std::optional<QStringList> decided = {};
};

/// All stored results of some students, read once.
class StoredResults {
 public:
  explicit StoredResults(const QStringList& students);

  /// Nothing when none was saved. The course needs no number.
  const StoredResult* find(const QString& student, ResultKind kind, int number = 0) const;
  /// The same, with an empty result in place of none.
  StoredResult value(const QString& student, ResultKind kind, int number = 0) const;

 private:
  QHash<QString, QList<StoredResult>> results_;
};

}  // namespace grades
