#pragma once
#include "grid/grid.h"
#include "program/grades/rankstatistics.h"
#include "program/grades/results.h"
#include "program/grades/transcriptrow.h"

// Between the results that the rules compute and the lists that show them.

namespace grades {

/// Writes the cells into a list, from `firstColumn` on.
void showTranscript(grid::Grid& list, int row, int firstColumn, const TranscriptRow& transcript);

/// Appends the columns in which transcripts under this regulation show a student's summary.
void ThemCotTongHop22(grid::Grid& transcript);

/// Stores the results that a transcript list shows; its students begin at row 3.
void FillXepLoaiColumns(const grid::Grid& transcript, ResultKind kind, int number);

/// The statistics block from the visible rows of a list. An empty column key leaves its section out; with
/// `studyingOnly` rows whose last column holds the number 9999 are listed but not counted.
QString ThongKeXepLoai(const grid::Grid& list, int firstRow, const QString& academicColumn,
                       const QString& conductColumn, const QString& graduationColumn, bool studyingOnly);

}  // namespace grades
