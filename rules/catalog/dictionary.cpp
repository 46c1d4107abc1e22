#include "rules/catalog/dictionary.h"

#include <QSet>

#include "rules/common/codechanges.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "sql/lock.h"

namespace catalog {
namespace {

constexpr int kListCode = 2, kShortest = 3, kLongest = 6;
constexpr char kDouble[] = "Mã thông tin '%1' bị trùng";

/// New items without a code get the smallest numbers that neither the list nor another workstation has.
void giveCodes(sql::Recordset& items, const Lines& lines, const QString& group, QSet<QString> used) {
  int digits = 0;
  for (const int item : lines) {
    if (item < 0) continue;
    const QString code = items.row(item).text("ma").trimmed().toUpper();
    if (digits <= 0) digits = int(code.size()) - kListCode;  // a new line on top has no code yet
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

/// The codes of classes hold the weights of their level ("CD") and study mode ("HT").
class ClassDigits {
 public:
  explicit ClassDigits(const QString& group)
      : group_(group),
        place_(group == "CD"   ? 9
               : group == "HT" ? 10
                               : 0) {
    if (place_ > 0) before_ = read();
  }

  /// After a change of the group.
  void refuseLost() const {
    if (place_ == 0) return;
    for (const QString& digit : before_ - read())
      if (const qint64 classes =
              db().value("select count(*) from udeLop where substring(Malop, ?, 1) = ?", {place_, digit})
                  .integer())
        throw Refusal(QString("Không bỏ được trọng số %1: mã của %2 lớp có số này.").arg(digit).arg(classes));
  }

 private:
  QSet<QString> read() const {
    QSet<QString> digits;
    for (const sql::Row item :
         db().query("select trongso from udeTieuthuc where left(ma, 2) = ? and len(ma) > 2", {group_}))
      digits += QString::number(item.integer(0));
    return digits;
  }

  const QString group_;
  const int place_;  ///< of the digit in a class's code
  QSet<QString> before_;
};

void lockGroup(const QString& group) { const sql::Lock lock(db(), "categories " + group); }

void checkCode(const QString& code, const QString& group) {
  if (code.size() < kShortest) throw Refusal("Mã thông tin phải từ 3 đến 5 ký tự. Không lưu được.");
  if (!code.startsWith(group, Qt::CaseInsensitive))
    throw Refusal("Sai mã nhóm thông tin' " + code + "' .mã nhóm phải bắt đầu bằng '" + group + "'");
}

}  // namespace

bool isTooLong(const QString& code, const QString& group) { return group != "H9" && code.size() > kLongest; }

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
  sql::Transaction transaction(db());
  requireRight(kDictionaryCommand, Right::Edit);
  const QString prefix = group.toUpper();
  lockGroup(prefix);
  QHash<QString, qint64> stored;
  for (const sql::Row item : db().query("select ma, ID from udeTieuthuc where left(ma, 2) = ?", {group}))
    stored.insert(item.text(0).trimmed().toUpper(), item[1].integer());
  giveCodes(items, lines, prefix, QSet(stored.keyBegin(), stored.keyEnd()));

  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i] < 0) continue;
    const sql::Row item = items.row(lines[i]);
    if (item.text("ten").trimmed().isEmpty())
      throw Refusal(QString("Thiếu nội dung thông tin\nDòng %1").arg(i + 1));
    const QString code = item.text("ma").trimmed().toUpper();
    checkCode(code, prefix);
    if (item["ID"].integer() != 0) continue;
    if (isTooLong(code, prefix)) throw Refusal(QString("Mã dòng %1 > 6 ký tự.").arg(i + 1));
    if (stored.contains(code)) throw Refusal(QString(kDouble).arg(code));
    items.set(lines[i], "ma", code);
  }
  refuseDoubles(items, lines, "ma", kDouble);
  numberLines(items, lines);
  const ClassDigits digits(prefix);
  items.update();
  digits.refuseLost();
  transaction.commit();
}

QStringList usesOfCategory(const QString& code) {
  return usesOf(placesOfCategories(code.left(kListCode)), code);
}

void replaceCategoryCode(const QString& code, const QString& newCode) {
  sql::Transaction transaction(db());
  requireRight(kDictionaryCommand, Right::Edit);
  const QString group = code.left(kListCode), changed = newCode.trimmed().toUpper();
  checkCode(changed, group);
  if (isTooLong(changed, group)) throw Refusal("Mã thông tin phải từ 3 đến 5 ký tự. Không lưu được.");
  lockGroup(group);
  if (db().value("select count(*) from udeTieuthuc where ma = ?", {changed}).integer())
    throw Refusal(QString(kDouble).arg(changed));
  QList<CodePlace> marks = placesOfCategories(group);
  marks.removeIf([](const CodePlace& place) { return place.table != kMarkTables; });
  if (const QStringList uses = usesOf(marks, code); !uses.isEmpty())
    throw Refusal(QString("Không đổi được mã %1 vì đã nhập theo mã này: %2").arg(code, uses.join(", ")));
  db().exec("update udeTieuthuc set ma = ? where ma = ?", {changed, code});
  UpdateSysFieldValue(group, code, changed);
  transaction.commit();
}

void deleteCategoryItem(const QString& code) {
  sql::Transaction transaction(db());
  requireRight(kDictionaryCommand, Right::Delete);
  lockGroup(code.left(kListCode));
  if (const QStringList uses = usesOfCategory(code); !uses.isEmpty())
    throw Refusal(QString("Không xóa được mã %1 vì đang dùng trong: %2").arg(code, uses.join(", ")));
  const ClassDigits digits(code.left(kListCode));
  db().exec("delete from udeTieuthuc where ma = ?", {code});
  digits.refuseLost();
  transaction.commit();
}

}  // namespace catalog
