#pragma once
#include <QString>

/// School year and term ("20251") of the training plan that began last; empty before the first one.
QString runningTerm();
