#include "rules/upgrade/markcleanup.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/upgrade/marktables.h"
#include "sql/lock.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

/// Of a test that teachers have added.
#define ADDED_TEST "left(right(maheso, 5), 4) in ('KDZZ', 'KD~~')"

struct Rubbish {
  const char* what;
  const char* condition;  ///< "%1" is the mark table
};

// In this order: what one line removes no longer counts for the next. A table has some hundred thousand rows
// and hardly any rubbish, so each condition begins with what is quick to tell and rules out most of them.
constexpr Rubbish kRubbish[] = {
    // Alone it is what the transcripts tell.
    {"Điểm tổng kết không có loại điểm",
     "(maheso = '' or maheso is null) and lan = 100 and len(mahp) = 7 and (diem is null or exists (select 1 "
     "from %1 o where o.mahs = %1.mahs and o.mahp = %1.mahp and o.lan = 100 and o.maheso <> '' and "
     "o.diem is not null))"},
    {"Điểm không có mã học sinh", "mahs = '' or mahs is null"},
    {"Cột điểm thêm của lớp chưa có lần", "lan is null and len(mahs) = 10 and " ADDED_TEST},
    // One with a mark counts in the mean and is shown, also where nobody defines its column any more.
    {"Ô trống của cột điểm thêm", "diem is null and len(maheso) = 5 and len(mahs) = 12 and " ADDED_TEST},
    // Units and the school may have got other formulas since the marks were given. Transcripts find sittings,
    // averages and final marks by `lan`, whatever their kind.
    {"Điểm của loại điểm không còn trong công thức và danh mục",
     "left(maheso, 2) = 'KD' and len(mahp) = 7 and len(mahs) = 12 and not (" ADDED_TEST
     ") and isnull(lan, 0) not in (1, 2, 3, 97, 98, 99, 100) and maheso not in (select MaDiem from "
     "udeCongThuc where MaDiem is not null) and maheso not in (select ma from udeTieuthuc where ma is not "
     "null)"},
    {"Dấu cấm thi kiểu cũ", "maheso = 'CAMTHI'"},
    {"Điểm của học sinh không còn hồ sơ",
     "mahs in (select o.mahs from %1 o group by o.mahs having len(o.mahs) = 12 and not exists (select 1 from "
     "udeHoSoSV s where s.mahs = o.mahs))"},
    {"Điểm trùng, giữ dòng cũ nhất",
     "mahs in (select mahs from %1 group by mahs, mahp, maheso, lan having count(*) > 1) and "
     "diem is not null and exists (select 1 from %1 o where o.mahs = %1.mahs and o.mahp = %1.mahp "
     "and o.maheso = %1.maheso and (o.lan = %1.lan or (o.lan is null and %1.lan is null)) "
     "and o.diem is not null and o.ID < %1.ID)"},
    {"Cột điểm thêm của lớp bị trùng, giữ dòng mới nhất",
     "len(maheso) > 5 and " ADDED_TEST
     " and mahp not like 'LAN_' and exists (select 1 from %1 o where o.mahs = %1.mahs and "
     "o.mahp = %1.mahp and right(o.maheso, 5) = right(%1.maheso, 5) and len(o.maheso) > 5 and o.ID > %1.ID)"},
};

#undef ADDED_TEST

/// Rows of the first and second sitting say so in `lan`, too. One of two such rows would be taken for a
/// double.
qint64 correctSittings(sql::Connection& connection, const QString& table) {
  qint64 corrected = 0;
  for (const Category& component : ::categories("KD"))
    if (component.weight == 1 || component.weight == 2)
      corrected += connection.exec(
          QString("update %1 set lan = ? where maheso = ? and (lan <> ? or lan is null) and "
                  "not exists (select 1 from %1 o where o.mahs = %1.mahs and o.mahp = %1.mahp "
                  "and o.maheso = %1.maheso and o.ID <> %1.ID)")
              .arg(table),
          {int(component.weight), component.code, int(component.weight)});
  return corrected;
}

}  // namespace

qint64 CleanupAccount::removedRows() const {
  qint64 rows = 0;
  for (const Line& line : removed) rows += line.rows;
  return rows;
}

QString CleanupAccount::text() const {
  QStringList lines;
  for (const Line& line : removed)
    if (line.rows > 0) lines += QString("%1: %2 dòng").arg(line.what).arg(line.rows);
  if (corrected > 0) lines += QString("Sửa lại lần thi: %1 dòng").arg(corrected);
  for (const QString& table : untouched) lines += "Không xử lý được " + table;
  return lines.join('\n');
}

CleanupAccount cleanMarkTables(sql::Connection& connection, Cleanup run) {
  CleanupAccount account;
  for (const Rubbish& rubbish : kRubbish) account.removed.append({rubbish.what});
  const QStringList tables = markTables(connection);
  ui::Progress progress(tables.size(), run == Cleanup::Trial ? "Tìm dữ liệu rác" : "Xóa dữ liệu rác");
  for (const QString& name : tables) {
    CleanupAccount ofTable = account;
    try {
      const QString table = connection.table(name);
      sql::Transaction transaction(connection);
      const sql::Lock lock(connection, "marks " + name.right(kMajorCode));  // as whoever writes marks
      ofTable.corrected += correctSittings(connection, table);
      for (size_t i = 0; i < std::size(kRubbish); ++i)
        ofTable.removed[i].rows += connection.exec("delete from " + table + " where " +
                                                   QString(kRubbish[i].condition).replace("%1", table));
      if (run == Cleanup::Real) transaction.commit();
      account = ofTable;
    } catch (const sql::Error& failure) {
      account.untouched += name + ": " + failure.message();
    }
    progress.step(name);
  }
  const QString emptyForms = " from udeKyLuat where len(MaHinhThuc) = 0";
  account.removed.append({"Kỷ luật không có hình thức",
                          run == Cleanup::Real ? connection.exec("delete" + emptyForms)
                                               : connection.value("select count(*)" + emptyForms).integer()});
  return account;
}

}  // namespace upgrade
