#include "data/school/sample.h"

namespace school {

void addFees(Sample&) {}

}  // namespace school
