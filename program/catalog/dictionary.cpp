#include "program/catalog/dictionary.h"

#include <QSet>

#include "program/common/categories.h"
#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/common/texts.h"

namespace catalog {
namespace {

constexpr int kGroupCode = 2, kShortest = 3, kLongest = 6;

void giveCodes(sql::Recordset& items, const Lines& lines, const QString& group) {
  QSet<QString> used;
  int digits = 0;
  for (const int item : lines) {
    if (item < 0) continue;
    const QString code = items.row(item).text("ma").trimmed().toUpper();
    if (digits == 0) digits = std::max(1, int(code.size()) - kGroupCode);
    used += code;
  }
  int number = 0;
  for (const int item : lines) {
    if (item < 0 || !items.row(item).text("ma").trimmed().isEmpty()) continue;
    if (items.row(item).text("ten").trimmed().isEmpty()) continue;
    QString code;
    do code = group + QString::number(++number).rightJustified(digits, '0');
    while (used.contains(code));
    items.set(item, "ma", code);
  }
}

void check(const sql::Row& item, const QString& group, int line) {
  const QString code = item.text("ma").trimmed();
  const bool isNew = item["ID"].integer() == 0;
  if (item.text("ten").trimmed().isEmpty()) throw Refusal("Thiếu nội dung thông tin");
  if (code.size() < kShortest) throw Refusal("Mã thông tin phải từ 3 đến 5 ký tự. Không luu được.");
  if (!code.startsWith(group, Qt::CaseInsensitive))
    throw Refusal("Sai mã nhóm thông tin' " + code + "' .mã nhóm phải bắt đầu bằng '" + group + "'");
  if (isNew && group != "H9" && code.size() > kLongest)
    throw Refusal(QString("Mã dòng %1 > 6 ký tự.").arg(line));
}

}  // namespace

QList<CategoryGroup> categoryGroups() {
  QList<CategoryGroup> groups;
  for (const sql::Row group : db().query("select ma, ten from udeTieuthuc where len(ma) = 2"))
    groups.append({group.text("ma").trimmed(), group.text("ten")});
  std::ranges::sort(groups, {}, [](const CategoryGroup& group) { return VnSortKey(group.name); });
  return groups;
}

sql::Recordset loadCategoryItems(const QString& group) {
  return db().query("select * from udeTieuthuc where left(ma, 2) = ? and len(ma) > 2 order by stt, ma",
                    {group});
}

void saveCategoryItems(sql::Recordset& items, const Lines& lines, const QString& group) {
  const QString prefix = group.toUpper();
  giveCodes(items, lines, prefix);
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i] < 0) continue;
    check(items.row(lines[i]), prefix, i + 1);
    if (items.row(lines[i])["ID"].integer() == 0)
      items.set(lines[i], "ma", items.row(lines[i]).text("ma").trimmed().toUpper());
  }
  refuseDoubles(items, lines, "ma", "Mã thông tin '%1' bị trùng");
  numberLines(items, lines);
  items.update();
}

int usesOfCategory(const QString& code) {
  qint64 uses = 0;
  for (const sql::Row field : db().query("select distinct tab, TenField from udeSysFields where Kieu = ?",
                                         {code.left(kGroupCode)})) {
    const QString table = field.text(0).trimmed(), name = field.text(1).trimmed();
    // The dictionary also describes fields that this school's database never had.
    if (!db().tableExists(table)) continue;
    for (const sql::ColumnInfo& column : db().columns(table))
      if (column.name.compare(name, Qt::CaseInsensitive) == 0)
        uses += db().value("select count(*) from " + db().table(table) + " where " +
                               db().column(table, name) + " = ?",
                           {code})
                    .integer();
  }
  return int(uses);
}

void replaceCategoryCode(const QString& code, const QString& newCode) {
  const QString group = code.left(kGroupCode), changed = newCode.trimmed().toUpper();
  if (changed.size() < kShortest || (group != "H9" && changed.size() > kLongest))
    throw Refusal("Mã thông tin phải từ 3 đến 5 ký tự. Không luu được.");
  if (!changed.startsWith(group, Qt::CaseInsensitive))
    throw Refusal("Sai mã nhóm thông tin' " + changed + "' .mã nhóm phải bắt đầu bằng '" + group + "'");
  if (db().value("select count(*) from udeTieuthuc where ma = ?", {changed}).integer())
    throw Refusal("Mã thông tin '" + changed + "' bị trùng");
  sql::Transaction transaction(db());
  db().exec("update udeTieuthuc set ma = ? where ma = ?", {changed, code});
  UpdateSysFieldValue(group, code, changed);
  transaction.commit();
}

void deleteCategoryItem(const QString& code) {
  if (const int uses = usesOfCategory(code))
    throw Refusal(QString("Không xóa được vì còn %1 hồ sơ đang dùng mã %2.").arg(uses).arg(code));
  db().exec("delete from udeTieuthuc where ma = ?", {code});
}

}  // namespace catalog
