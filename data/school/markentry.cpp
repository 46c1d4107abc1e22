#include "data/school/sample.h"

namespace school {

void addMarkEntry(Sample&) {}

}  // namespace school
