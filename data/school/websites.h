#pragma once
#include "data/school/sample.h"

// The sample's part of the two web sites that the school runs; see `addSurroundings`.

namespace school {

void addPortal(Sample& sample, sql::Connection& portal);     ///< surveys with answers, and students' requests
void addOnlineTests(Sample& sample, sql::Connection& site);  ///< accounts, courses, and quizzes with results

}  // namespace school
