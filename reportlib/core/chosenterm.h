#pragma once
#include <QString>

/// The school year and term that the user has chosen for lists without a course unit, "20251"; the running
/// year where only a term is chosen. `GetHocKyLop` tells which of its terms that is for a class.
QString chosenYearAndTerm();
