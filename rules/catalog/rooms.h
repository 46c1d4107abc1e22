#pragma once
#include "rules/common/editedlist.h"

namespace catalog {

/// Rooms come with the rights of their list or with those of the timetable.
int rightsOnRooms();

/// Teaching and exam rooms in the list's order.
sql::Recordset loadRooms();

/// Stores the list. A room without a site or type gets the usual ones. Two rooms with one code are refused,
/// since lessons find a room by it; they follow when it changes.
void saveRooms(const sql::Recordset& seen, sql::Recordset& rooms, const Lines& lines);

/// Lessons, exams and classes that name the room.
QStringList usesOfRoom(const QString& code);

void deleteRoom(qint64 id);

/// The codes of further rooms like this one: its last `digits` characters counted on, with their zeros
/// ("A-009" gives "A-010"). Throws when they are no number.
QStringList nextRoomCodes(const QString& code, int count, int digits);

}  // namespace catalog
