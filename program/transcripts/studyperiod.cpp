#include "program/transcripts/studyperiod.h"

#include "program/common/lookups/terms.h"
#include "program/common/texts/classtexts.h"

namespace transcripts {

using grades::Period;

Period StudyPeriod::terms() const {
  return isCourse() ? Period::all() : isYear() ? Period::year(number) : Period::term(number);
}

Period StudyPeriod::termsSoFar() const {
  return isCourse() ? Period::all() : isYear() ? Period::upToYear(number) : Period::upTo(number);
}

QString StudyPeriod::title(const QString& classCode) const {
  if (isCourse()) return {};
  if (isTerm()) return GetHocKyFromMaLop(number, classCode);
  const int year = GetNamHocTuHocKy(2 * number - 1, classCode).year.toInt();
  return QString("Năm học %1 - %2").arg(year).arg(year + 1);
}

}  // namespace transcripts
