#pragma once
#include <QStringList>
#include <vector>

#include "sql/connection.h"

/// The rows of any number of students, read in one statement. "%1" in `select` stands for the test of their
/// codes, `values` are those before it, and the result has the column `mahs`:
///
///     for (const sql::Row row : StudentRows(students, "select * from udeKyLuat where HocKy = ? and mahs %1",
///     {term}))
class StudentRows {
 public:
  StudentRows(const QStringList& students, const QString& select, const sql::Params& values = {});
  StudentRows(const StudentRows&) = delete;

  auto begin() const { return rows_.begin(); }
  auto end() const { return rows_.end(); }

 private:
  sql::Recordset read_;
  std::vector<sql::Row> rows_;
};

/// The test alone, such as "in (?, ?)", for a reader who passes over other students' rows himself. Where
/// there are more students than a statement can name, it lets their whole cohorts pass. Never write with it.
sql::InList aroundStudents(const QStringList& students);
