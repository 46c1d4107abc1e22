#include "rules/administration/clipboardlist.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/common/texts/names.h"
#include "rules/common/texts/texts.h"
#include "sql/columntexts.h"

namespace administration {
namespace {

/// As it stands on the file, such as "00042".
QString fileNumber(int number) { return number ? QString::number(number).rightJustified(5, '0') : QString(); }

ClipRecord recordOf(const sql::Row& row) {
  const QString code = row.text("mahs").trimmed();
  return {.code = code,
          .className = GetThongTinLop(code).name,
          .name = row.text("HoTen"),
          .birthDate = row.text("ngaySinh"),
          .number = isApplicant(code) ? fileNumber(row.integer("sohs")) : row.text("masv"),
          .archived = row.flag("luu")};
}

/// A file number is known whole, of every other field a part.
Condition holds(const QString& field, const QString& text) {
  const QString column = db().column("udeHoSoSV", field);
  if (field != "sohs") return {column + " like ?", {HoldsPattern(text)}};
  bool isNumber = false;
  const int number = text.toInt(&isNumber);
  return isNumber ? Condition{column + " = ?", {number}} : anyOf({});
}

}  // namespace

ClipRecords readClipRecords(const QStringList& codes) {
  QHash<QString, ClipRecord> found;
  for (const sql::Row row :
       StudentRows(codes, "select mahs, HoTen, ngaySinh, sohs, masv, luu from udeHoSoSV where mahs %1"))
    found.insert(row.text("mahs").trimmed().toUpper(), recordOf(row));
  ClipRecords result;
  for (const QString& code : codes)
    if (const auto record = found.constFind(code.trimmed().toUpper()); record != found.cend())
      result.records += *record;
    else
      result.missing += code;
  return result;
}

ui::ComboItems searchFields() {
  return {{.text = "Số hồ sơ", .key = "sohs"},
          {.text = "Mã hồ sơ", .key = "MaHS"},
          {.text = "Mã sinh viên", .key = "MaSV"},
          {.text = "Họ và tên", .key = "HoTen"}};
}

QStringList findRecords(const QString& field, const QString& text) {
  const Condition where = BuildHoSoFilter() && holds(field, text);
  return sql::codesIn(db().query(
      "select mahs from udeHoSoSV where " + where.sql + " order by tenviet collate Latin1_General_BIN, mahs",
      where.values));
}

QString nothingFound() {
  const bool filtered = !gListChoice.recordKinds.isEmpty() || !gListChoice.cohorts.isEmpty();
  return QString("Không tìm thấy hồ sơ phù hợp.") +
         (filtered ? "\nChỉ tìm trong loại hồ sơ và khoá đang chọn ở cây bên trái." : "");
}

void sortClipboard() {
  QList<ClipRecord> records = readClipRecords(gClipSV).records;
  QHash<QString, QString> keys;
  for (const ClipRecord& record : records) keys.insert(record.code, NameSortKey(FormatHoTen(record.name)));
  std::ranges::stable_sort(gClipSV, [&](const QString& one, const QString& other) {
    const QString a = keys.value(one), b = keys.value(other);
    return a.isEmpty() || b.isEmpty() ? !a.isEmpty() && b.isEmpty() : a < b;
  });
}

}  // namespace administration
