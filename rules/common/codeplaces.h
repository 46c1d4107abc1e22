#pragma once
#include "sql/connection.h"

// Where the codes of people, classes and all that the school gives codes to stand. A code is given out again,
// and whoever gets it must find nothing of its last owner; whoever gets another one must miss nothing.
// Deletions, moves and their questions (codechanges.h) all read this one table. A new column with a code
// belongs there: a test compares the table with the schema.

enum class CodeOf : quint8 { Student, Staff, Class, Major, Group, CourseUnit, Unit };

struct CodePlace {
  enum class Site : quint8 { School, Admissions, Portal, OnlineTests };
  enum class Form : quint8 {
    Whole,   ///< the code alone
    Listed,  ///< codes with commas between them
    Within,  ///< somewhere in a text
    Begins,  ///< the code and more behind it, where codes only go
  };
  enum class Deletion : quint8 {
    Row,       ///< the row goes, with those that hang on it
    Code,      ///< only the code is taken out
    Withheld,  ///< all stays, and nobody else gets the code
    Refused,   ///< what still stands here can't be deleted
    WithRow,   ///< the row hangs on another one, and goes with that
    Detached,  ///< outside the school's database the row stays, under a code that nobody can have
  };
  enum class Move : quint8 {
    None,      ///< owners of this kind keep their codes, or the row stays with the old one
    Follows,   ///< goes wherever its owner goes; a graduate's stays with the study that he has finished
    HandedOn,  ///< goes along, and a successor can take it over
    Right,     ///< so too, but only the administrator hands it on
    Person,    ///< who a student is: goes along, and a copy stays with a study that he leaves behind
    Study,     ///< what he did there and got for it: so too until he graduates (see `takenAlong`)
    Ends,      ///< the code is taken out
  };

  QString table;  ///< `kMarkTables` for those of all majors
  QString column;
  Deletion deletion = Deletion::Refused;
  Move move = Move::Follows;
  QString caption;  ///< for questions and refusals; what has none isn't worth telling
  Form form = Form::Whole;
  QString text = "%1";  ///< what stands around the code
  QString only = {};    ///< which rows of the table
  Site site = Site::School;
};
inline constexpr char kMarkTables[] = "udediem";

/// Whether a database has the place: older ones lack some.
bool isPlaceOf(sql::Connection& connection, const CodePlace& place);

/// The owner's record first. Those that this school's database lacks are left out.
QList<CodePlace> placesOf(CodeOf owner);

/// How a student begins anew, who leaves his old record behind in the archive.
enum class Beginning : quint8 { InOtherMajor, AfterGraduation, AsApplicant };
/// Of which rows of a place he takes copies along, as a condition; empty for none.
QString takenAlong(const CodePlace& place, Beginning beginning);

/// Columns that hold codes of a kind, by the field dictionary.
QList<CodePlace> fieldsOfKind(const QString& kind);
/// Columns with the items of a group of the category dictionary; the fields that the field dictionary
/// describes are among them.
QList<CodePlace> placesOfCategories(const QString& group);
