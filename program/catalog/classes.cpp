#include "program/catalog/classes.h"

#include "program/catalog/classplan.h"
#include "program/catalog/uses.h"
#include "program/common/catalogue.h"
#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/common/recorddeletion.h"
#include "program/common/settings.h"

namespace catalog {

QList<Record> loadClasses(const QString& major) {
  QList<Record> classes;
  const sql::Recordset rows = db().query(
      QString("select * from udeLop where left(Malop, 5) = ?") +
          (options().locdulieuloc ? " and (lock = 0 or lock is null)" : "") + " order by tenLop, Malop",
      {major});
  for (const sql::Row row : rows) {
    Record record = recordOf(row, rows);
    record.code = row.text("Malop");
    if (row.text("phong").isEmpty()) record.set("phong", GetPhongHoc(row.integer("idPhong")).name);
    classes.append(record);
  }
  return classes;
}

QString newClassCode(const QString& major, const QString& year, const QString& letter, int level, int mode) {
  constexpr int kClassCode = 10;
  const QString code = major + year.right(2) + letter.trimmed().toUpper() +
                       (level ? QString::number(level) : "") + (mode ? QString::number(mode) : "");
  if (code.size() != kClassCode) throw Refusal("Chưa đủ thông tin để xác lập mã lớp");
  if (!db().query("select Malop from udeLop where Malop = ?", {code}).isEmpty())
    throw Refusal("Mã lớp này đã có: " + code);
  return code;
}

void saveClasses(const QString& major, const QList<Record>& classes) {
  sql::Transaction transaction(db());
  sql::Recordset stored = db().query("select * from udeLop where left(Malop, 5) = ?", {major});
  QStringList added;
  QList<sql::Params> cohorts;
  for (const Record& record : classes) {
    int row = stored.find("Malop", record.code);
    if (record.isNew && row >= 0) throw Refusal("Mã lớp này đã có: " + record.code);
    if (!record.isNew && row < 0) throw Refusal("Lớp này đã bị xóa ở máy khác: " + record.code);
    if (record.isNew) {
      row = stored.addRow();
      stored.set(row, "Malop", record.code);
      added.append(record.code);
    }
    if (record.fields.contains("khoa") && stored.row(row).text("khoa") != record["khoa"].text())
      cohorts.append({record["khoa"], record.code + '%'});
    writeFields(stored, row, record);
  }
  stored.update();
  db().execMany("update udeHoSoSV set khoa = ? where mahs like ?", cohorts);
  for (const QString& code : std::as_const(added)) ChepKhungVaoLop(major, code);
  transaction.commit();
}

QStringList usesOfClass(const QString& classCode) {
  static constexpr Use kUses[] = {
      {"sinh viên", "select count(*) from udeHoSoSV where left(mahs, 10) = ?"},
      {"kế hoạch học tập", "select count(*) from udeHocBong where Malop = ?"},
      {"kế hoạch giảng dạy", "select count(*) from udeTKB where Malop = ?"},
      {"bài giảng", "select count(*) from udeHocPhanCT where Malop = ?"},
  };
  return usesOf(classCode, kUses);
}

void deleteClass(const QString& classCode) {
  sql::Transaction transaction(db());
  QStringList students;
  for (const sql::Row row : db().query("select mahs from udeHoSoSV where mahs like ?", {classCode + '%'}))
    students.append(row.text(0));
  if (const QStringList staying = DeleteHoSoSV(students); !staying.isEmpty())
    throw Refusal("Không xóa được lớp này:\n" + staying.join('\n'));
  db().exec("delete from udeTKB_GV where makh in (select ID from udeTKB where Malop = ?)", {classCode});
  for (const char* table : {"udeLop", "udeTKB", "udeHocBong", "udeHocPhanCT"})
    db().exec(QString("delete from %1 where Malop = ?").arg(table), {classCode});
  transaction.commit();
}

void moveClassData(const QString& from, const QString& to) {
  sql::Transaction transaction(db());
  db().exec("update udeTKB set Malop = ? where Malop = ?", {to, from});
  // An exam names all its classes in one list.
  db().exec("update udeKhoaThi set Lop = replace(Lop, ?, ?) where Lop like ?", {from, to, '%' + from + '%'});
  db().exec("update udeMucHP set manganh = ? where manganh = ?", {to, from});
  transaction.commit();
}

}  // namespace catalog
