#include "program/grades/absences.h"

#include <stdexcept>

#include "program/common/database.h"
#include "program/grades/studyregister.h"

namespace grades {
namespace {

/// The register's column for a kind of absence.
QString totalColumn(const QString& kind) {
  static const QHash<QString, QString> columns{
      {"PLT", "vangLT"}, {"KLT", "vangLTK"}, {"PTH", "vangTH"}, {"KTH", "vangTHK"}};
  const QString column = columns.value(kind.toUpper());
  if (column.isEmpty()) throw std::runtime_error(("Loại vắng không hợp lệ: " + kind).toStdString());
  return column;
}

}  // namespace

QHash<QString, int> CapNhatTietVang(const QStringList& students, const QString& unit, const QString& kind) {
  const QString column = totalColumn(kind);
  QHash<QString, int> totals;
  if (students.isEmpty()) return totals;
  const QString ofStudents = " and mahs in (" + sql::placeholders(students.size()) + ')';
  const sql::Params codes(students.begin(), students.end());

  sql::Transaction transaction(db());
  for (const sql::Row row : db().query(
           "select mahs, sum(SoTietVang) from udeDiemdanh where mahp = ? and Loai = ? and SoTietVang > 0" +
               ofStudents + " group by mahs",
           sql::Params{unit, kind} + codes))
    totals.insert(row.text(0).trimmed(), row.integer(1));

  sql::Recordset entries = db().query("select * from udeMienThi where mahp = ?" + ofStudents + " order by ID",
                                      sql::Params{unit} + codes);
  for (const QString& student : students) {
    const int row = registerRow(entries, student, unit);
    entries.set(row, column, totals.value(student));
  }
  entries.update();
  transaction.commit();
  return totals;
}

QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode) {
  QMap<QDate, int> entries;
  for (const sql::Row row :
       db().query("select ngay, count(*) from udeDiemdanh where mahp = ? and mahs between ? and ? "
                  "and SoTietVang > 0 group by ngay",
                  {unit, classCode.left(10), classCode.left(10) + "zz"}))
    entries[row.date(0)] += row.integer(1);
  return entries;
}

}  // namespace grades
