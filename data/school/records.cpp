#include "data/school/sample.h"

namespace school {

void addRecords(Sample&) {}

}  // namespace school
