#pragma once
#include <QHash>
#include <QSet>
#include <memory>
#include <optional>

#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/marks.h"
#include "sql/recordset.h"

// What reports print of students.

/// The whole records of some students, read at once, however many they are. Every paper about students gets
/// them here, and so keeps to the user's scope: the students whom `maySee` allows, and the candidates of the
/// exams that the user marks.
class StudentRecords {
 public:
  explicit StudentRecords(const QStringList& codes);
  StudentRecords(const StudentRecords&) = delete;

  /// Nothing for a code without a record, and for a student outside the scope.
  std::optional<sql::Row> find(const QString& code) const;
  /// Remarks that name the codes which `find` has nothing for; empty when there are none.
  QStringList missing(const QStringList& codes) const;

 private:
  std::optional<StudentRows> read_;
  QHash<QString, sql::Row> rows_;
  QSet<QString> outside_;
};

/// A field of the student's record as it is stored, a date as "31/12/2025"; nothing for a name that the field
/// dictionary doesn't give to student records, and for the password.
std::optional<QString> studentField(const sql::Row& student, const QString& field);

/// Fills the tags of a template text, "Lớp <<LOP>>". NGANH, LOP, KHOAHOC, CAP, HE and KHOA (the faculty) tell
/// of the student's class; any other tag names a field of the student's record. A tag that names neither
/// stays as it is, and so does MATKHAU.
QString ReplaceStudentTags(const QString& text, const sql::Row& student);

/// True when the student is exempt from this unit and may choose whether to take it.
bool IsMienThiTuChon(const grades::StudentMarks& student, const QString& unit);
