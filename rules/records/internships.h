#pragma once
#include <QDate>

#include "rules/common/editedlist.h"
#include "rules/common/joining.h"

// A student has one internship for each attempt, at a partner company that the school or the student found.

namespace records {

inline constexpr char kInternshipList[] = "ql_tt";

struct Internship {
  QString student;
  int attempt = 0;  ///< 0 while there is none
  QString company;  ///< a partner's code; empty while the student is not placed
  QString group;
  QDate begins, ends;
  QString content;
  bool locked = false;  ///< the student may no longer register on the web
  QString note;
};
/// Of the students whose codes begin so, whoever may see them: to be matched with `listStudents`.
QList<Internship> internshipsUnder(const QString& code);
/// The names of all groups in use.
QStringList internshipGroups();

/// All or nothing. A second or third attempt begins with its company. Whoever has left the school gets none.
void saveInternships(int attempt, QList<Edited<Internship>>& edits);

/// By name.
sql::Recordset loadPartners();
/// A partner without a code gets one; internships follow a code that changes.
void savePartners(const sql::Recordset& seen, sql::Recordset& partners, const Lines& lines);
/// Refuses one that internships name.
void deletePartner(qint64 id);

/// Students of a class, or of all classes under a line, each counted once over all attempts.
struct InternshipCount {
  enum class Level : quint8 { Unit, Major, Cohort, Class, Total } level;
  QString name;
  int students = 0, placedBySchool = 0, selfArranged = 0, without = 0;
};
/// The outline of the training units under a code down to their running classes, as far as the main window's
/// filters and the user's scope go, and a total. A class stands for its whole major.
QList<InternshipCount> CountInternships(const QString& code);

}  // namespace records
