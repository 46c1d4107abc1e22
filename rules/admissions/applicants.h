#pragma once
#include "rules/records/students.h"
#include "widgets/comboitem.h"

// Applicants are records of students whose codes lie under an applicant group.

namespace admissions {

/// Whose rights hold for registering applicants.
inline constexpr char kRegistrationCommand[] = "xt_hs";

/// The official code of the major that a code begins with.
QString GetMaNganhDT(const QString& code);
/// Refuses what is no applicant group, and a group that takes nobody from this user.
void requireGroup(const QString& group);

/// A list holds on to the numbers of its records, so that it keeps its rows whatever is edited in them.
using RecordIds = QList<qint64>;
/// Of the records that pass, as far as the main window's filters and the user's scope let them.
RecordIds idsOf(const Condition& which);
/// Of the records with these codes, as far as the user may see them.
RecordIds idsOfCodes(const QStringList& codes);
Condition withIds(const RecordIds& ids);
Condition under(const QString& code);

enum class ListOrder : bool { AsEntered, ByClassAndName };
/// Whole records that can be edited.
sql::Recordset loadApplicants(const Condition& which, ListOrder order = ListOrder::AsEntered);

struct Paid {
  double tuition = 0, fees = 0;
};
/// What was received from them, by code.
QHash<QString, Paid> paymentsOf(const Condition& which);

/// The records of a group, perhaps of one creator. With a `limit` only the latest entries: those whose
/// numbers lie less than that below the highest.
Condition registeredIn(const QString& group, const QString& creator, int limit);
enum class SearchIn : int { Code, FileNumber, Name };
/// The applicants of all groups in whose field the text occurs.
Condition applicantsWith(SearchIn field, const QString& text);
/// Who has entered records; the key is the staff code. Columns: account, unit.
ui::ComboItems creatorItems();
/// The school can leave each applicant to whoever entered the record (setting "tuyensinhluuhoso").
bool keepsOwnRecords();

/// Stores a nameless record under the group's next free code, which nobody else can get from then on.
records::StoredStudent reserveApplicant(const QString& group);
/// Deletes those of the user's reserved records that still have no name, with all that was entered for them.
void releaseReserved(const RecordIds& ids);

/// Throws a conflict when one of the changed records was deleted or got another code since it was read.
void requireUnmoved(const records::Edits& edits);
/// All or nothing; new records go into the group.
void saveApplicants(const QString& group, const records::Edits& edits, records::Order order);
/// Single fields of one applicant, as `records::saveRecord` stores them.
void saveApplicant(const sql::Row& seen, const QHash<QString, sql::Value>& values);

}  // namespace admissions
