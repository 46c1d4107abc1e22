#include "data/school/sample.h"

namespace school {

void addExams(Sample&) {}

}  // namespace school
