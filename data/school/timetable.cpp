#include "data/school/sample.h"

namespace school {

void addTimetable(Sample&) {}

}  // namespace school
