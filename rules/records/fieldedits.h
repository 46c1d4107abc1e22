#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/replacing.h"

// What holds for the fields of the dictionary wherever they are stored: in a list of students, applicants or
// staff, on a person's sheet, or on one of its pages.

namespace records {

/// It decides whose rights on the fields hold, and what fills those left empty.
enum class EditedIn : quint8 { Record, List, Admissions };

/// Records of one table, as they were read and as the user wants them now.
struct Edits {
  QString table;
  const sql::Recordset& seen;
  sql::Recordset& now;  ///< the same rows, and new ones behind them
  Lines lines;
  EditedIn where = EditedIn::Record;
  Replacing decided = {};  ///< about whom the rules have named

  /// Of a new record: whether the field holds anything.
  bool changed(int record, const QString& field) const;
  /// New records, and those in which anything changed.
  QList<int> changedRecords() const;
};

/// "select ... from table" with all columns but the photo, `ID` first; such records can be edited and stored.
QString selectRecords(const QString& table);

/// Why the field doesn't take this text: a birth date that is none, a year, or a number that lacks digits.
/// Empty when it does.
QString faultOfText(const QString& field, const QString& text);
/// A typed text in the form in which records keep names, birth dates, telephones and identity cards.
QString tidied(const QString& field, const QString& text);

/// Refuses, naming every line and column, changes that can't be stored: texts that are too long, birth dates
/// that are none, fractions in whole numbers. In the records of people also fields that the user may not
/// edit, and a missing name.
void checkFields(const Edits& edits);

/// Gives new records the codes that were `chosen` for them, or the next free ones. Refuses with `noneLeft`.
void giveCodes(const Edits& edits, const QList<int>& added, const FreeCodes& free,
               const std::function<QString(int record)>& chosen, const char* noneLeft);

/// Gives the changed records of people what follows from the rest: stamps and the name's sort key; for
/// students also major, cohort, web account, the day the file was handed in, and the places of the
/// addresses. Lists store an empty state as 1; those of the admissions also give default items where nothing
/// was chosen, which is Null. An empty text waits for somebody to choose.
void completeRecords(const Edits& edits);

/// The mandatory ones of these fields that the record leaves empty. That never keeps it from being stored.
QList<RecordField> missingFields(const sql::Row& record, const QList<RecordField>& fields);

}  // namespace records
