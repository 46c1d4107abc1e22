#pragma once
#include <QSet>
#include <QStringList>

// Somebody who has left the school, if only for a time, keeps his record in the archive. What is kept of him
// is closed: lists show it, and take nothing more. Graduates may still get marks.

/// Why a record is archived that somebody leaves behind when he changes his major.
inline constexpr char kOtherMajor[] = "LDCN";

/// By the reason for archiving, category "LD".
bool isClosedRecord(bool archived, const QString& reason);
QSet<QString> closedRecords(const QStringList& students);
/// Those for whom the user may not write: all, or nobody's if he passes locks.
QSet<QString> lockedRecords(const QStringList& students);

inline const QString kRecordClosed = "Hồ sơ đã lưu, không thể sửa.";
void requireOpenRecords(const QStringList& students);
