#pragma once
#include <QString>

/// The file of a sample school with so many students: made once for a build and again when the code that
/// makes schools changes. Others read it too, so nothing may be stored in it. Sets the day to the school's.
QString schoolFile(int students);
