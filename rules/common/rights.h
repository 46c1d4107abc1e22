#pragma once
#include <QString>

/// Rights on a command, as bits of `udeRights.quyen`. ADMIN holds all; no row means none.
namespace Right {
enum Bits : int { None = 0, Edit = 2, Delete = 4, Print = 8, All = 15 };
}

/// Rights on entering marks, which belong to no window of their own.
namespace EntryRight {
inline constexpr char kOwnClasses[] = "nhapdiem";
inline constexpr char kGraduation[] = "nhapdiemTN";
inline constexpr char kLocked[] = "nhapdiemDaKhoa";
inline constexpr char kComponents[] = "nhapdiemVPK";  ///< stored where it is forbidden
inline constexpr char kExams[] = "nhapdiemPDT";       ///< stored where it is forbidden
inline constexpr char kFaculty[] = "nhapdiemKHOA";
}  // namespace EntryRight

/// Rights of the current user on a command key.
int GetRight(const QString& menuKey);
/// The same for the timetable's own rights.
int GetRightTKB(const QString& menuKey);
/// Whether a teacher enters the marks of a course unit in a class: holds the right "nhapdiem" and teaches it
/// there.
bool CanEnterGrades(const QString& staffCode, const QString& courseUnit, const QString& classCode);
inline bool allows(int rights, int needed) { return (rights & needed) == needed; }
