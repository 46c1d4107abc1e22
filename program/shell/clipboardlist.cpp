#include "program/shell/clipboardlist.h"

#include "program/common/catalogue.h"
#include "program/common/database.h"
#include "program/common/names.h"
#include "program/common/recordfilters.h"
#include "program/common/session.h"

namespace shell {
namespace {

ClipRecord recordOf(const sql::Row& row) {
  const QString code = row.text("mahs").trimmed();
  const bool isApplicant = code.startsWith('2');
  return {.code = code,
          .className = GetThongTinLop(code).name,
          .name = row.text("HoTen"),
          .birthDate = row.text("ngaySinh"),
          .number = isApplicant ? row.text("sohs").rightJustified(5, '0') : row.text("masv"),
          .archived = row.flag("luu")};
}

}  // namespace

ClipRecords readClipRecords(const QStringList& codes) {
  constexpr int kAtOnce = 1000;
  QHash<QString, ClipRecord> found;
  for (int from = 0; from < codes.size(); from += kAtOnce) {
    const QStringList some = codes.mid(from, kAtOnce);
    for (const sql::Row row :
         db().query("select mahs, HoTen, ngaySinh, sohs, masv, luu from udeHoSoSV where mahs in (" +
                        sql::placeholders(some.size()) + ')',
                    sql::Params(some.begin(), some.end())))
      found.insert(row.text("mahs").trimmed().toUpper(), recordOf(row));
  }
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
  const bool isNumber = field == "sohs";
  const Condition where =
      BuildHoSoFilter() && Condition{db().column("udeHoSoSV", field) + (isNumber ? " = ?" : " like ?"),
                                     {isNumber ? text : '%' + text + '%'}};
  QStringList codes;
  for (const sql::Row row :
       db().query("select mahs from udeHoSoSV where " + where.sql + " order by tenviet, mahs", where.values))
    codes += row.text(0).trimmed();
  return codes;
}

void addToClipboard(const QStringList& codes) {
  gClipSV += codes;
  gClipSV.removeDuplicates();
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

}  // namespace shell
