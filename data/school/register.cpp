#include "data/school/sample.h"

namespace school {

void addRegister(Sample&) {}

}  // namespace school
