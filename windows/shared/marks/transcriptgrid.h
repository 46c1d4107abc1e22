#pragma once
#include "grid/grid.h"
#include "rules/grades/results/results.h"
#include "rules/grades/results/transcriptrow.h"
#include "rules/grades/standing/rankstatistics.h"

// Between the results that the rules compute and the lists that show them.

namespace grades {

/// Writes the cells into a list, from `firstColumn` on.
void showTranscript(grid::Grid& list, int row, int firstColumn, const TranscriptRow& transcript);

/// The results that a transcript list shows, for `FillXepLoaiColumns`: of every row with a student's key,
/// hidden ones too.
QList<TranscriptResult> shownResults(const grid::Grid& transcript, ResultKind kind);

/// Shows what the office has settled of them. What somebody has typed and that stays still counts as typed.
void showSettled(grid::Grid& transcript, const QList<TranscriptResult>& results);

/// The statistics block from the visible rows of a list. An empty column key leaves its section out; with
/// `studyingOnly` rows whose last column holds the number 9999 are listed but not counted.
QString ThongKeXepLoai(const grid::Grid& list, int firstRow, const QString& academicColumn,
                       const QString& conductColumn, const QString& graduationColumn, bool studyingOnly);

}  // namespace grades
