#pragma once
#include <QString>

/// Rights on a command, as bits of `udeRights.quyen`. ADMIN holds all; no row means none.
namespace Right {
enum Bits : int { None = 0, Edit = 2, Delete = 4, Print = 8, All = 15 };
}

/// Which marks somebody may enter, on any sheet. They stand among the rights on commands, where a row allows;
/// but a row of `kComponents` or `kExams` forbids.
namespace EntryRight {
inline constexpr char kOwnClasses[] = "nhapdiem";     ///< of the classes that he teaches
inline constexpr char kGraduation[] = "nhapdiemTN";   ///< of the graduation exam, after it was locked
inline constexpr char kLocked[] = "nhapdiemDaKhoa";   ///< in locked columns
inline constexpr char kComponents[] = "nhapdiemVPK";  ///< of tests
inline constexpr char kExams[] = "nhapdiemPDT";       ///< of exams
inline constexpr char kFaculty[] = "nhapdiemKHOA";    ///< of the faculties in his scope, locked or not
}  // namespace EntryRight

/// Rights of the current user on a command key.
int GetRight(const QString& menuKey);
/// The same for the timetable's own rights.
int GetRightTKB(const QString& menuKey);
/// Whether he may write where marks are locked, and for whoever has left.
bool passesLocks();
/// Whether a teacher enters the marks of a course unit in a class: holds the right "nhapdiem" and teaches it
/// there.
bool CanEnterGrades(const QString& staffCode, const QString& courseUnit, const QString& classCode);
inline bool allows(int rights, int needed) { return (rights & needed) == needed; }
