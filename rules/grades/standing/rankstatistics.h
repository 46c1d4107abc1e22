#pragma once
#include "rules/grades/book/markbook.h"

// The statistics block under printed lists of results: how many students have which classification, conduct
// rank and graduation outcome.

namespace grades {

/// One listed student, by the names shown in the list. Who has no name yet in a column isn't counted in it.
struct RankedStudent {
  QString academic;
  QString conduct;
  QString graduation;
  bool excluded = false;  ///< listed, but not counted
};

/// Which columns of the block are written, and the names they count: at most ten each, the best first.
struct RankSections {
  std::optional<QStringList> academic;
  std::optional<QStringList> conduct;
  std::optional<QStringList> graduation;
};
/// The block as one text: the names side by side, with their numbers and shares.
QString ThongKeXepLoai(const QList<RankedStudent>& students, const RankSections& sections);

}  // namespace grades
