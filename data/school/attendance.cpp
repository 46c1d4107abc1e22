#include "data/school/sample.h"

namespace school {

void addAttendance(Sample&) {}

}  // namespace school
