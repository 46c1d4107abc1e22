#pragma once
#include <QSet>
#include <QStringList>

// Somebody who has left the school, if only for a time, keeps his record in the archive. What is kept of him
// is closed: lists show it, and take nothing more. Schools that let graduates get marks give their reason the
// weight 10.

/// Why a record is archived that somebody leaves behind when he changes his major.
inline constexpr char kOtherMajor[] = "LDCN";
/// Whether this is the record that somebody left behind when he changed his major. What lists people of
/// several majors has its owner under his new code, with the same rows.
inline bool isLeftBehind(bool archived, const QString& reason) {
  return archived && reason.trimmed() == kOtherMajor;
}

/// Whether people archived for this reason, category "LD", have graduated: by its name, or by the weight that
/// leaves their records open.
bool isGraduation(const QString& reason);
QStringList graduationReasons();

/// Whether nothing more is typed for him, which only the reason's weight decides.
bool isClosedRecord(bool archived, const QString& reason);
QSet<QString> closedRecords(const QStringList& students);
/// The students for whom the user may not write: all, or nobody's if he passes locks.
QSet<QString> lockedRecords(const QStringList& students);

inline const QString kRecordClosed = "Hồ sơ đã lưu, không thể sửa.";
void requireOpenRecords(const QStringList& students);
