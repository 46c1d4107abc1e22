#pragma once
#include "reportlib/transcripts/transcript.h"

// The models of the student transcript; members.cpp says who gets which.

namespace results {

// In two halves: basemodels.cpp.
extern const Model rptKetQua, rptKetQua22, rptKetQua_Mau2, rptKetQua_Mau3, rptKetQua_Mau4;
// First study and re-study beside each other: restudymodels.cpp.
extern const Model rptKetQua22_Mau2, rptKetQua_Mau8, rptKetQua22_Mau9;
// Trade courses: trademodels.cpp.
extern const Model rptKetQuaSCNghe, rptKetQuaNghe;
// Year by year: twoyearmodel.cpp.
extern const Model rptKetQua_Mau6;

}  // namespace results
