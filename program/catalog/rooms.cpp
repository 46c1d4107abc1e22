#include "program/catalog/rooms.h"

#include "program/catalog/uses.h"
#include "program/common/categories.h"
#include "program/common/database.h"
#include "program/common/messages.h"

namespace catalog {

sql::Recordset loadRooms() { return db().query("select * from udePhongHoc order by stt, ID"); }

void saveRooms(sql::Recordset& rooms, const Lines& lines) {
  refuseDoubles(rooms, lines, "maPhong", "Số phòng bị trùng: %1");
  for (const int room : lines) {
    if (room < 0) continue;
    if (rooms.row(room).text("ViTri").isEmpty()) rooms.set(room, "ViTri", GetDefaultTieuThuc("VT"));
    if (rooms.row(room).text("loaiPhong").isEmpty()) rooms.set(room, "loaiPhong", GetDefaultTieuThuc("LP"));
  }
  numberLines(rooms, lines);
  rooms.update();
}

QStringList usesOfRoom(const QString& code) {
  constexpr Use kUses[] = {
      {"lịch học", "select count(*) from udeTKBCT where Sophong = ?"},
      {"thi", "select count(*) from udeKhoaThiCT where phong = ?"},
      {"lớp", "select count(*) from udeLop where phong = ?"},
  };
  return usesOf(code, kUses);
}

void deleteRoom(qint64 id) { db().exec("delete from udePhongHoc where ID = ?", {id}); }

QStringList nextRoomCodes(const QString& code, int count, int digits) {
  const QString tail = code.right(digits);
  bool isNumber = false;
  const int number = tail.toInt(&isNumber);
  if (!isNumber) throw Refusal("Số phòng không kết thúc bằng số: " + code);
  QStringList codes;
  for (int i = 1; i <= count; ++i)
    codes += code.chopped(tail.size()) + QString::number(number + i).rightJustified(tail.size(), '0');
  return codes;
}

}  // namespace catalog
