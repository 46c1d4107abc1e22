#include "program/catalog/rooms.h"

#include <QSet>
#include <stdexcept>

#include "program/common/categories.h"
#include "program/common/database.h"

namespace catalog {
namespace {

std::optional<bool> optionalFlag(const sql::Row& row, const char* column) {
  if (row.isNull(column)) return {};
  return row.flag(column);
}

sql::Value valueOf(std::optional<bool> flag) { return flag ? sql::Value(*flag) : sql::Value(); }

void refuseDoubles(const QList<Room>& rooms) {
  QSet<QString> seen;
  for (const Room& room : rooms) {
    const QString code = room.code.trimmed().toUpper();
    if (!code.isEmpty() && seen.contains(code))
      throw std::runtime_error(("Số phòng bị trùng: " + room.code).toStdString());
    seen.insert(code);
  }
}

}  // namespace

QList<Room> loadRooms() {
  QList<Room> rooms;
  for (const sql::Row row : db().query("select * from udePhongHoc order by stt, ID"))
    rooms.append({.id = row["ID"].integer(),
                  .site = row.text("ViTri"),
                  .type = row.text("loaiPhong"),
                  .floor = row.integer("Tang"),
                  .code = row.text("maPhong"),
                  .seats = row.integer("sochohoc"),
                  .examSeats = row.integer("sochothi"),
                  .scheduled = optionalFlag(row, "XepLich"),
                  .repaired = optionalFlag(row, "sua"),
                  .note = row.text("Ghichu")});
  return rooms;
}

void saveRooms(QList<Room>& rooms) {
  refuseDoubles(rooms);
  sql::Recordset stored = db().query("select * from udePhongHoc");
  QHash<qint64, int> rowOf;
  for (const sql::Row row : stored) rowOf.insert(row["ID"].integer(), row.index());

  QHash<int, Room*> added;
  for (int i = 0; i < rooms.size(); ++i) {
    Room& room = rooms[i];
    if (room.code.trimmed().isEmpty()) continue;
    const auto known = rowOf.constFind(room.id);
    const int row = known == rowOf.constEnd() ? stored.addRow() : *known;
    if (known == rowOf.constEnd()) added.insert(row, &room);
    stored.set(row, "ViTri", room.site.isEmpty() ? GetDefaultTieuThuc("VT") : room.site);
    stored.set(row, "loaiPhong", room.type.isEmpty() ? GetDefaultTieuThuc("LP") : room.type);
    stored.set(row, "Tang", room.floor);
    stored.set(row, "maPhong", room.code.trimmed());
    stored.set(row, "sochohoc", room.seats);
    stored.set(row, "sochothi", room.examSeats);
    stored.set(row, "XepLich", valueOf(room.scheduled));
    stored.set(row, "sua", valueOf(room.repaired));
    stored.set(row, "Ghichu", room.note);
    stored.set(row, "stt", i + 1);
  }
  stored.update();
  for (auto room = added.cbegin(); room != added.cend(); ++room)
    (*room)->id = stored.row(room.key())["ID"].integer();
}

void deleteRoom(qint64 id) { db().exec("delete from udePhongHoc where ID = ?", {id}); }

QStringList nextRoomCodes(const QString& code, int count, int digits) {
  const QString tail = code.right(digits);
  bool isNumber = false;
  const int number = tail.toInt(&isNumber);
  if (!isNumber) throw std::runtime_error(("Số phòng không kết thúc bằng số: " + code).toStdString());
  QStringList codes;
  for (int i = 1; i <= count; ++i)
    codes += code.chopped(tail.size()) + QString::number(number + i).rightJustified(tail.size(), '0');
  return codes;
}

}  // namespace catalog
