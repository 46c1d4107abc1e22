#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/joining.h"
#include "rules/common/rights.h"
#include "rules/grades/register/studyplaces.h"

// Study groups: students of any classes who take one course unit together, to study it again or for an
// internship. A group's code is the unit's, two digits of the year and a serial number. The database pads it
// with blanks, which no comparison minds; here codes have none.

namespace catalog {

struct GroupChoice {
  QString kind;         ///< category "N1"; empty for all
  int year = 0;         ///< of the codes; this year's come with the autumn's until summer. 0 for all
  bool byUnit = false;  ///< ordered by the names of the units, else as they were made
  bool openOnly = false;
  QString code;  ///< one group
};
/// The groups with the name of their unit in the field "TenHP".
sql::Recordset loadGroups(const GroupChoice& choice);

/// With an empty serial the next free one (newcodes.h). Throws when the group exists, or is among the codes
/// of a list's unsaved rows.
QString newGroupCode(const QString& unit, int year, const QString& serial = {},
                     const QStringList& unsaved = {});
/// A group is the user's to change when his faculty teaches its unit, or when he sees all its members.
void saveGroups(const sql::Recordset& seen, sql::Recordset& groups, const Lines& lines);
/// Deletes the group with its members, its training plan and its timetable, all or nothing. Throws when it
/// isn't the user's, or a member has missed lessons or somebody has paid for it.
void deleteGroup(const QString& group);

struct GroupMember {
  QString code, number, name;
  bool isMale = false;
  QString birthDate, birthplace, address, identityCard;
  bool archived = false;
  QString archiveReason;   ///< category "LD"
  QString otherGroups;     ///< of the same unit, with what was paid for them
  QString cancelledGroup;  ///< the last of them that the student left
  QString progress, note;
  bool cancelled = false;
  double paid = 0;
};
enum class Gender : quint8 { Female, Male, All };
/// The members whom the main window's filters and the user's scope let pass, by class and the order in it;
/// three statements for any number of members.
QList<GroupMember> loadMembers(const QString& group, Gender gender = Gender::All);
int countMembers(const QString& group);  ///< all of them within the user's scope
/// Progress note, remark and cancellation; all or nothing. Refuses who was taken out of the group meanwhile.
void saveMembers(const QString& group, QList<Edited<GroupMember>>& edits,
                 const grades::StudiesAgain& decided = {});

inline constexpr char kEnrolClipboard[] = "nh_add", kEnrolClass[] = "nh_lop", kMembersCommand[] = "nn_ht";

struct Enrolled {
  int members = 0;           ///< new ones
  QStringList alsoInOthers;  ///< those in another group of the unit and plan, by name and with that group
  QStringList outsidePlans;  ///< those whose marks there no transcript shows, by name and with their class
};
/// Adds students to a group; those who are in it stay, and who had cancelled comes back. Who doesn't study at
/// the school any more is left out and named.
///
/// Whoever has finished the unit keeps his marks when he comes to a group, be it here, above or below. Only
/// the user decides that he studies it again (studyplaces.h).
Enrolled Nhom_DangKy(const QString& group, const QStringList& students,
                     const grades::StudiesAgain& decided = {});
/// The students of a class who haven't left the school, nor cancelled in the group. Who doesn't take the unit
/// beside others there is left out and named.
Enrolled Nhom_DangKy_Lop(const QString& group, const QString& classCode,
                         const grades::StudiesAgain& decided = {});
/// Takes students out of a group, with the right to edit in the `command` or what else it asks. Those who
/// have paid for it stay and are given back. What the others missed counts again when they return.
QStringList Nhom_XoaDangKy(const QString& group, const QStringList& students,
                           const QString& command = kMembersCommand, int rights = Right::Edit);
/// Moves students to another group with all that they paid, all or nothing, and notes it in their study
/// history. Within a unit and year, or term, their absences and retakes go along, unless they study it again.
/// Those who are in it already stay where they are and are given back.
QStringList moveMembers(const QString& from, const QString& to, QStringList students,
                        const grades::StudiesAgain& decided = {});

}  // namespace catalog
