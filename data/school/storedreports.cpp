#include "data/school/sample.h"

namespace school {

void addStoredReports(Sample&) {}

}  // namespace school
