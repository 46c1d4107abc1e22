#pragma once
#include <QDate>

#include "rules/common/joining.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/storedresults.h"
#include "rules/transcripts/figures.h"

// What is written from a transcript. Each function is one transaction, and throws a `Refusal` without the
// right to edit in `command`, the key of the window that asks.

namespace transcripts {

/// Stores the students' results of the period by `grades::FillXepLoaiColumns`. Those of the whole course need
/// the graduation marks. Those for whom the period isn't over are taken out of the list, and given back.
grades::Waiting saveResults(QList<grades::TranscriptResult>& results, const Review& review,
                            const grades::StoredResults& seen, const QString& command);

struct Decision {
  Period period = Period::all();  ///< its last school year is that of the archive
  QString reason;                 ///< category "LD"
  QDate day;
  QString note;
  QString history;  ///< the line in the study history
};
/// Moves students to the archive, and tells how many: whoever is there already stays as he is, and who fails
/// is no graduate. Leaves out and names those for whom the period of the decision isn't over. The results of
/// a school year are saved, as far as they aren't yet.
int archiveByDecision(const QStringList& students, const Decision& decision, const QString& command);

/// The school's choices about how results are reviewed; the fields carry the names of their settings.
struct ReviewOptions {
  bool dvhthoclai = false;
  bool xetduthi5 = false;
  bool cTBHS3 = false;
  bool isThaythehoctiep = false;
  QString Thaythehoctiep;
};
ReviewOptions loadReviewOptions();
void saveReviewOptions(const ReviewOptions& options, const QString& command);

}  // namespace transcripts
