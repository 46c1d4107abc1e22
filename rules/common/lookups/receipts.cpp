#include "rules/common/lookups/receipts.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"

QString Receipt::Line::name() const {
  if (item.isEmpty()) return QString("Học phí HK%1").arg(term);
  if (const Category* known = findCategory(item)) return known->name;
  // The fee of a retake or a re-study is booked under its course unit and one more digit.
  const QString unit = GetHocPhanInfo(item.left(kCourseUnitCode)).name;
  return unit.isEmpty() ? item : unit;
}

double Receipt::total() const {
  double sum = 0;
  for (const Line& line : lines) sum += line.amount;
  return sum;
}

QString Receipt::reason() const {
  QStringList names;
  for (const Line& line : lines) names << line.name();
  return names.join(", ");
}

std::optional<Receipt> findReceipt(qint64 id) {
  const sql::Recordset rows = db().query(
      "select mahs, soCT, ngayct, Ghichu, dot, Khoan, HocKy, sotien from udeChiTietHP where IDPhieu = ? "
      "order by Khoan, ID",
      {id});
  if (rows.isEmpty()) return {};
  const sql::Row first = rows.first();
  Receipt receipt{.student = first.text("mahs").trimmed(),
                  .number = first.text("soCT").trimmed(),
                  .date = first.date("ngayct"),
                  .note = first.text("Ghichu"),
                  .instalment = first.integer("dot")};
  for (const sql::Row row : rows) {
    const QString item = row.text("Khoan").trimmed();
    receipt.lines.append({item == "0" ? QString() : item, row.integer("HocKy"), row.number("sotien")});
  }
  return receipt;
}
