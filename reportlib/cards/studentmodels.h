#pragma once
#include "reportlib/cards/design.h"

namespace cards {

inline constexpr int kStudentModels = 13;

struct ModelChoice {
  int model = 1;
  bool hasLogo = false;    ///< model 7 gives the logo's room to the school's lines otherwise
  bool withBadge = false;  ///< models 10 and 11 print the code white on a colour
};
/// The front of a model from 1 to `kStudentModels`. Its tags are filled in studentcards.cpp.
Design studentDesign(const ModelChoice& choice);
/// The back of models 10 and 11.
Design studentBack();

}  // namespace cards
