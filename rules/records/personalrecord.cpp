#include "rules/records/personalrecord.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/records/access.h"
#include "rules/records/staff.h"

namespace records {
namespace {

bool isStudent(const QString& code) { return code.size() >= kClassCode; }

/// The table's name comes from data: only a page of this kind of record will do.
QString pageTable(const QString& table, const QString& code) {
  for (const Page& page : pagesOf(tableOf(code)))
    if (page.table.compare(table, Qt::CaseInsensitive) == 0) return db().table(page.table);
  throw Refusal("Hồ sơ không có trang " + table);
}

/// A course unit's or study group's code with a last digit, 1 for a retake, stands for the fee of that.
QString feeItemName(const QString& item, const QString& student) {
  if (item.size() <= 1) return "Học phí";
  if (item.size() == kCourseUnitCode + 1 || item.size() == kPaddedGroup + 1) {
    const QString unit = GetHocPhanInfo(item.left(kCourseUnitCode)).name;
    if (!item.endsWith('1')) return "Học lại: " + unit;
    return "Thi lại: " + unit +
           (item.size() > kPaddedGroup ? " - Nhóm: " + GetTenLopHP(item.left(kPaddedGroup)) : "");
  }
  if (item.startsWith("TN") && item.size() <= 5)
    return "Thi lại: " + GetTenDiem(student.left(kMajorCode), item.chopped(1));
  return isGroup(item) ? GetTenLopHP(item) : GetTieuThuc(item);
}

}  // namespace

QString tableOf(const QString& code) { return isStudent(code) ? kStudentTable : kStaffTable; }

void requireSight(const QString& code) { isStudent(code) ? requireScope(code) : requireStaff({code}); }

sql::Recordset loadRecord(const QString& code) {
  requireSight(code);
  return db().query(selectRecords(tableOf(code)) + " where mahs = ?", {code});
}

void saveRecord(const sql::Row& seen, const QHash<QString, sql::Value>& values, const QString& command,
                const Replacing& decided) {
  const QString code = seen.text("mahs").trimmed(), table = tableOf(code);
  const sql::Recordset stored =
      db().query(selectRecords(table) + " where ID = ? and mahs = ?", {seen["ID"], code});
  if (stored.isEmpty()) throw Refusal("Không tìm thấy hồ sơ này");
  sql::Recordset now = stored;
  Joining joining;
  for (const RecordField& field : recordFields(table)) {
    const auto value = values.constFind(field.name);
    if (value == values.cend()) continue;
    sql::Value read = seen[field.name], typed = *value;
    joining.lay<sql::Value>(read, typed, stored.first()[field.name], field.caption,
                            [&](const sql::Value& one) { return fieldText(field.name, field.kind, one); });
    now.set(0, field.name, typed);
  }
  joining.finish();
  const Edits edits{table, stored, now, {0}, EditedIn::Record, decided};
  isStudent(code) ? saveStudents(code.left(kClassCode), edits, Order::Leave, command)
                  : saveStaff(code, edits, Order::Leave);
}

QList<Page> pagesOf(const QString& recordTable) {
  QList<Page> pages;
  for (const sql::Row row :
       db().query("select tabname, TenGoi from udeSysTabs where Loai = ? order by stt, tabname",
                  {isField(recordTable, {kStudentTable}) ? 0 : 1}))
    if (db().tableExists(row.text(0).trimmed())) pages.append({row.text(0).trimmed(), row.text(1)});
  return pages;
}

sql::Recordset loadPage(const QString& table, const QString& code) {
  requireSight(code);
  // The lines that the program adds to a history have no place yet: they come last.
  return db().query("select * from " + pageTable(table, code) +
                        " where mahs = ? order by case when stt is null then 1 else 0 end, stt, ID",
                    {code});
}

void savePage(const QString& code, const Edits& edits, const QList<qint64>& deleted) {
  sql::Transaction transaction(db());
  requireRecord(code);
  pageTable(edits.table, code);
  checkFields(edits);
  for (const int record : edits.lines)
    if (record >= 0 && edits.now.isAdded(record)) edits.now.set(record, "mahs", code);
  numberLines(edits.now, edits.lines);
  isStudent(code) ? holdStudents({code}) : refuseWithout(tableOf(code), "mahs", code);
  edits.now.update();
  QList<sql::Params> rows;
  for (const qint64 id : deleted) rows.append({id, code});
  db().execMany("delete from " + pageTable(edits.table, code) + " where ID = ? and mahs = ?", rows);
  transaction.commit();
}

QList<MissedLesson> missedLessons(const QString& student) {
  QList<MissedLesson> lessons;
  for (const sql::Row row : db().query(
           "select u.mahp, u.TenHP, a.Loai, a.SoTietVang, a.ngay, a.Ghichu, max(l.TieuDe) as TieuDe, "
           "max(isnull(l.SotietLT, 0) + isnull(l.SotietTH, 0) + isnull(l.SotietKT, 0)) as Sotiet "
           "from udeDiemdanh a join udeHocPhan u on u.mahp = left(a.mahp, 7) left join udeHocPhanCT l "
           "on l.mahp = u.mahp and l.Malop = left(a.mahs, 10) and l.stt = a.HPChiTiet where a.mahs = ? "
           "group by a.ID, u.mahp, u.TenHP, a.Loai, a.SoTietVang, a.ngay, a.Ghichu, a.HPChiTiet "
           "order by u.TenHP collate Vietnamese_CI_AS, u.mahp, a.HPChiTiet, a.ngay",
           {student}))
    lessons.append({row.text("mahp"), row.text("TenHP"), row.text("TieuDe"), row.number("Sotiet"),
                    row.text("Loai"), row.integer("SoTietVang"), row.date("ngay"), row.text("Ghichu")});
  return lessons;
}

QList<Receipt> receiptsOf(const QString& student) {
  QList<Receipt> receipts;
  qint64 last = 0;
  for (const sql::Row row : db().query(
           "select r.ID, r.soCT, r.ngayct, r.HocKy, r.NhanVien, r.Ghichu, l.Khoan, l.sotien, l.miengiam "
           "from udeHocPhi r join udeChiTietHP l on l.IDPhieu = r.ID where r.Thu = 1 and r.mahs = ? "
           "order by r.ngayct desc, r.soCT, r.ID, l.ID",
           {student})) {
    if (std::exchange(last, row["ID"].integer()) != row["ID"].integer()) {
      const QString name = GetHoTenGV(row.text("NhanVien"));
      receipts.append({row.text("soCT"), row.date("ngayct"), row.integer("HocKy"),
                       name.isEmpty() ? row.text("NhanVien") : name, row.text("Ghichu")});
    }
    receipts.last().lines.append(
        {feeItemName(row.text("Khoan"), student), row.number("sotien"), row.number("miengiam")});
  }
  return receipts;
}

}  // namespace records
