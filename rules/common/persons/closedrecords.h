#pragma once
#include <QSet>
#include <QStringList>

// Somebody who has left the school, if only for a time, keeps his record in the archive. What is kept of him
// is closed: lists show it, and take nothing more. Graduates may still get marks.

/// By the reason for archiving, category "LD".
bool isClosedRecord(bool archived, const QString& reason);
QSet<QString> closedRecords(const QStringList& students);

inline const QString kRecordClosed = "Hồ sơ đã lưu, không thể sửa.";
/// Refuses to write for them, unless the user passes locks.
void requireOpenRecords(const QStringList& students);
