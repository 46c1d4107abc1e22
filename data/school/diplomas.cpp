#include "data/school/sample.h"

namespace school {

void addDiplomas(Sample&) {}

}  // namespace school
