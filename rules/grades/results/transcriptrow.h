#pragma once
#include <QColor>

#include "rules/grades/book/marks.h"

// One student's line of a whole-course transcript: a mark for each course unit, coloured by what it means,
// and the totals beside them.

namespace grades {

/// The colours behind marks, by what they tell.
inline constexpr QColor kProcess(0, 255, 0);  ///< exempt, deferred, re-studied
inline constexpr QColor kBelow5(240, 158, 159);
inline constexpr QColor kPassMarkMissed(255, 0, 0);  ///< regulation 22: exam or continuous assessment
inline constexpr QColor kNoPass(255, 0, 255);        ///< 5 or more, but the result says otherwise
inline constexpr QColor kLow(255, 128, 128);         ///< an average, a debt or a graduation mark below 5
inline constexpr QColor kSittingBelow5(255, 17, 128);

struct TranscriptColumn {
  QString unit;
  int order = 0;  ///< its number among the transcript's units; without one it belongs to the column before it
  double credits = 0;
  bool supplementary = false;  ///< counts only for students who take the general-education programme
};

struct TranscriptCell {
  bool written = false;  ///< false: the column keeps what it shows
  QString text;
  Process state = Process::Normal;
  QString firstSitting;
  QColor back, fore;
};

enum class TranscriptMarks : quint8 { Final, FirstAttempt };
struct TranscriptView {
  TranscriptMarks marks = TranscriptMarks::Final;
  /// Shows retakes ("4.5/6") and gives re-studied units their own column.
  bool retakeDetail = false;
  bool everyColumn = false;  ///< supplementary units count too
};

/// `GetDiemCaoNhat` makes it of the marks that count, not of the highest ones as its name says.
struct TranscriptRow {
  QList<TranscriptCell> cells;  ///< one for each column
  bool deferred = false;        ///< some unit is deferred
  bool twoMarks = false;        ///< some cell shows a retake
  double credits = 0;
  double sum = 0;  ///< credits x mark
  // Credits and units as "9 / 03", empty without any.
  QString failed;
  QString failedFirstAverage;
  QString failedFirstSitting;
  QString restudied;       ///< their count and their order numbers: "2(3,7)"
  int sittingsBelow5 = 0;  ///< vocational modes: units whose best exam sitting failed
};

/// `checkSittings` marks, in a trade, the units whose best exam sitting failed.
TranscriptRow GetDiemCaoNhat(const StudentMarks& student, const QList<TranscriptColumn>& columns,
                             const TranscriptView& view, bool checkSittings = true);

/// The row under regulation 22, with the marks of one sitting (`Lan`). It has no average, though the name
/// says so: only `cells` and `deferred` are filled.
TranscriptRow TinhDiemTB(const StudentMarks& student, const QList<TranscriptColumn>& columns, int lan,
                         const TranscriptView& view);

}  // namespace grades
