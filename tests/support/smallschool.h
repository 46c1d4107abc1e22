#pragma once
#include <QDate>
#include <memory>

#include "sql/connection.h"

/// The day on which the small school is made and, whatever the calendar says, its tests run.
inline const QDate kSmallSchoolDay(2025, 11, 20);

/// The sample school with 400 students, ready for tests: made once for a build and again when the code that
/// makes schools changes. Each test works on a copy of its own in memory, which takes milliseconds.
std::unique_ptr<sql::Connection> smallSchool();

/// A fresh copy as the program's main connection (`db()`), with ADMIN logged in.
sql::Connection& useSmallSchool();

/// Makes an account of the school the current user: DAOTAO (whole school), GIAOVU1 (faculty 101), GV10103
/// (own teaching) ... see data/school/staff.cpp.
void logInAs(const QString& account);
