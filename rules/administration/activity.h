#pragma once
#include <QDate>
#include <QList>
#include <QStringList>

namespace administration {

inline constexpr char kTrailCommand[] = "sys_gs";

/// One row of the audit trail.
struct Activity {
  qint64 id = 0;
  QString time;  ///< "dd/MM/yyyy HH:mm:ss"
  QString text;
  QString user;
  QString machine;
  QString address;
  bool byTimetable = false;  ///< written by the timetable program
};

struct ActivityFilter {
  QDate from, to;                            ///< both included
  QString text;                              ///< part of what was done; empty: everything
  QString user;                              ///< empty: everybody
  bool bySchool = true, byTimetable = true;  ///< the programs that wrote them
};

/// The newest first.
QList<Activity> loadActivities(const ActivityFilter& filter);
/// The accounts of today's staff that left a row.
QStringList activeUsers();

void deleteActivities(const QList<qint64>& ids);
/// Tells how many there were.
qint64 deleteActivities(const ActivityFilter& filter);

}  // namespace administration
