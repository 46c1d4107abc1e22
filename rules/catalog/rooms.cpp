#include "rules/catalog/rooms.h"

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "sql/lock.h"

namespace catalog {
namespace {

// clang-format off
/// Where rooms stand by their codes.
constexpr struct {
  const char* where;
  const char* table;
  const char* column;
} kNamedIn[] = {
    {"lịch học",       "udeTKBCT",     "Sophong"},
    {"lịch đăng ký",   "udeTKBDK",     "Sophong"},
    {"thời khóa biểu", "TKB_TKB",      "phong"},
    {"thi",            "udeKhoaThiCT", "phong"},
    {"lớp",            "udeLop",       "phong"},
};
// clang-format on

constexpr char kDouble[] = "Số phòng bị trùng: %1";

/// The codes that the user changed, with the new ones. Lessons follow a colleague's by his own save.
QHash<QString, QString> changedCodes(const sql::Recordset& seen, const sql::Recordset& rooms,
                                     const Lines& lines) {
  QHash<QString, QString> changed;
  for (const int room : lines) {
    if (room < 0) continue;
    const QString before = textAsRead(seen, room, "maPhong"), now = rooms.row(room).text("maPhong").trimmed();
    if (now != before && !before.isEmpty()) changed.insert(before, now);
  }
  return changed;
}

/// One statement for a table, as two rooms may have changed places.
void carryCodes(const QHash<QString, QString>& changed) {
  if (changed.isEmpty()) return;
  QString cases;
  sql::Params values;
  for (auto code = changed.cbegin(); code != changed.cend(); ++code) {
    cases += " when ? then ?";
    values << code.key() << *code;
  }
  for (const QString& before : changed.keys()) values << before;
  for (const auto& [where, table, column] : kNamedIn)
    db().exec(QString("update %1 set %2 = case %2%3 end where %2 in (%4)")
                  .arg(table, column, cases, sql::placeholders(changed.size())),
              values);
}

}  // namespace

int rightsOnRooms() { return GetRight("sys_phong") | GetRightTKB("phong"); }

sql::Recordset loadRooms() { return db().query("select * from udePhongHoc order by stt, ID"); }

void saveRooms(const sql::Recordset& seen, sql::Recordset& rooms, const Lines& lines) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "rooms");
  requireAmong(rightsOnRooms(), Right::Edit);
  refuseDoubles(rooms, lines, "maPhong", kDouble);
  for (const int room : lines) {
    if (room < 0) continue;
    if (rooms.row(room).text("ViTri").isEmpty()) rooms.set(room, "ViTri", GetDefaultTieuThuc("VT"));
    if (rooms.row(room).text("loaiPhong").isEmpty()) rooms.set(room, "loaiPhong", GetDefaultTieuThuc("LP"));
  }
  numberLines(rooms, lines);
  carryCodes(changedCodes(seen, rooms, lines));
  rooms.update();
  // Also with what a colleague has added or renamed since the list was read.
  if (const sql::Value twice = db().value("select top 1 maPhong from udePhongHoc where len(maPhong) > 0 "
                                          "group by maPhong having count(*) > 1");
      !twice.isNull())
    throw Refusal(QString(kDouble).arg(twice.text()));
  transaction.commit();
}

QStringList usesOfRoom(const QString& code) {
  QStringList uses;
  for (const auto& [where, table, column] : kNamedIn)
    if (const qint64 count =
            db().value(QString("select count(*) from %1 where %2 = ?").arg(table, column), {code}).integer())
      uses += QString("%1 (%2)").arg(where).arg(count);
  return uses;
}

void deleteRoom(qint64 id) {
  requireAmong(rightsOnRooms(), Right::Delete);
  db().exec("delete from udePhongHoc where ID = ?", {id});
}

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
