#pragma once
#include <QString>

// A class counts its terms from its cohort year: 1 and 2 in the first school year, 3 and 4 in the second.
// Plans, marks and results use these numbers; the windows choose a school year and term such as "20152".

/// Term number of a class (or a student's class) in a school-year-and-term code; 0 when it did not study
/// then. The third term of a school year and those behind it, such as a summer's, count as its second.
int GetHocKyLop(const QString& yearAndTerm, const QString& code);

struct SchoolTerm {
  QString year;  ///< first calendar year, "2015"
  int term = 0;  ///< 1 or 2
};
/// The other way round: school year and term of a class's term number.
SchoolTerm GetNamHocTuHocKy(int term, const QString& code);
