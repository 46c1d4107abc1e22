#pragma once
#include <QList>
#include <QString>

namespace catalog {

/// A teaching or exam room.
struct Room {
  qint64 id = 0;  ///< 0 until it is stored
  QString site;   ///< category "VT"
  QString type;   ///< category "LP"
  int floor = 0;
  QString code;  ///< what lessons and exams store
  int seats = 0;
  int examSeats = 0;
  std::optional<bool> scheduled;  ///< used by timetabling
  std::optional<bool> repaired;   ///< closed for repair
  QString note;
};

/// All rooms in the list's order.
QList<Room> loadRooms();

/// Stores the list in its order, in one transaction; new rooms get their id. Rooms without a code are
/// skipped, those that are no longer in the list stay. Two rooms with one code are refused, since lessons
/// find a room by it.
void saveRooms(QList<Room>& rooms);

void deleteRoom(qint64 id);

/// The codes of further rooms like this one: its last `digits` characters counted on, with their zeros
/// ("A-009" gives "A-010"). Throws when they are no number.
QStringList nextRoomCodes(const QString& code, int count, int digits);

}  // namespace catalog
