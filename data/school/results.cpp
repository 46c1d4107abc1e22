#include "data/school/sample.h"

namespace school {

void addResults(Sample&) {}

}  // namespace school
