#include "rules/administration/staffrights.h"

#include "rules/administration/accounts.h"
#include "rules/common/database.h"
#include "rules/common/editedlist.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/printcentre/catalogue.h"
#include "sql/lock.h"

namespace administration {
namespace {

struct MarkRight {
  const char* key;
  bool storedWhenForbidden;
};
constexpr MarkRight kMarkRights[] = {{EntryRight::kOwnClasses, false}, {EntryRight::kGraduation, false},
                                     {EntryRight::kLocked, false},     {EntryRight::kComponents, true},
                                     {EntryRight::kExams, true},       {EntryRight::kFaculty, false}};

}  // namespace

StaffRights loadRights(const QString& staff) {
  StaffRights rights;
  rights.scope = db().value("select accountRight from udeHosoGV where mahs = ?", {staff}).text().trimmed();
  for (const sql::Row row : db().query("select menukey, quyen from udeRights where mahs = ?", {staff}))
    rights.bits.insert(row.text(0).trimmed(), row.integer(1));
  for (const MarkRight& right : kMarkRights)
    if ((rights.bits.take(right.key) == 1) != right.storedWhenForbidden)
      rights.enteredMarks.insert(right.key);
  rights.printItems = printcentre::grantedItems(staff);
  return rights;
}

void saveRights(const QString& staff, const StaffRights& rights, const StaffRights& seen) {
  QList<sql::Params> rows;
  for (auto right = rights.bits.cbegin(); right != rights.bits.cend(); ++right)
    if (right.value() > 0) rows.append(sql::Params{staff, right.key(), right.value()});
  for (const MarkRight& right : kMarkRights)
    rows.append(
        {staff, right.key, int(rights.enteredMarks.contains(right.key) != right.storedWhenForbidden)});

  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "accounts");
  requireAdministrator();
  refuseWithout("udeHosoGV", "mahs", staff);
  if (loadRights(staff) != seen)
    throw Refusal("Quyền của người này vừa được sửa ở máy khác. Hãy mở lại rồi sửa tiếp.");
  db().exec("update udeHosoGV set accountRight = ? where mahs = ?", {rights.scope, staff});
  db().exec("delete from udeRights where mahs = ?", {staff});
  db().execMany("insert into udeRights (mahs, menukey, quyen) values (?, ?, ?)", rows);
  printcentre::grantItems(staff, rights.printItems);
  transaction.commit();
}

void copyRights(const QString& from, const QString& to) {
  if (from == to) return;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "accounts");
  requireAdministrator();
  for (const QString& staff : {from, to}) refuseWithout("udeHosoGV", "mahs", staff);
  db().exec("delete from udeRights where mahs = ?", {to});
  db().exec(
      "insert into udeRights (mahs, menukey, quyen) select ?, menukey, quyen from udeRights where mahs = ?",
      {to, from});
  db().exec(
      "update udeHosoGV set accountRight = (select accountRight from udeHosoGV where mahs = ?) "
      "where mahs = ?",
      {from, to});
  printcentre::grantItems(to, printcentre::grantedItems(from));
  transaction.commit();
}

ui::ComboItems staffWithScopes() {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select mahs, Hoten from udeHosoGV where mahs <> '0000000' and len(account) > 0 and "
                  "len(accountRight) > 0 order by tenviet collate Latin1_General_BIN, mahs")) {
    const QString code = row.text(0);
    items.append({.text = row.text(1), .key = code, .more = {GetTenDonViMa(code), code}});
  }
  return items;
}

ui::ComboItems scopeChoices(const AccountScope& held) {
  ui::ComboItems items = {{.text = "Không phân quyền", .key = AccountScope::kNone},
                          {.text = "Toàn trường", .key = AccountScope::kWholeSchool},
                          {.text = "Giảng viên", .key = AccountScope::kOwnTeaching}};
  for (const sql::Row row : db().query("select substring(mahs, 6, 2) as khoa from udeHoSoSV group by "
                                       "substring(mahs, 6, 2) order by khoa"))
    if (const QString year = row.text(0).trimmed(); year.size() == 2)
      items.append({.text = "Khóa: 20" + year, .key = "20" + year});
  for (const sql::Row row : db().query(
           "select madv, tendv from udeDonvi where IsDaotao > 0 and left(madv, 1) = '1' and len(madv) = 3 "
           "order by stt, madv"))
    items.append({.text = row.text(1), .key = row.text(0)});
  // A unit may train nobody any more, and a cohort have left.
  for (const QString& code : held.codes())
    if (std::ranges::none_of(items, [&](const ui::ComboItem& item) { return item.key.trimmed() == code; }))
      items.append({.text = scopeName(code), .key = code});
  return items;
}

}  // namespace administration
