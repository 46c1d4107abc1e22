#include "rules/administration/accounts.h"

#include <QThread>
#include <QtConcurrentMap>

#include "rules/common/accountscope.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/names.h"
#include "sql/lock.h"
#include "system/secrets.h"
#include "widgets/progress.h"

namespace administration {
namespace {

/// The user's own setting that says that the password was made by the administrator.
const QString kMustChange = "doimatkhau";
/// Of those that people choose from now on.
constexpr int kShortestPassword = 8;

void refuseDoubles(const QList<Account>& changed) {
  QHash<QString, QString> ownerOf;
  for (const sql::Row row : db().query("select mahs, account from udeHosoGV where len(account) > 0"))
    ownerOf.insert(row.text(1).trimmed().toUpper(), row.text(0));
  for (const Account& person : changed)  // what these had is free again
    ownerOf.removeIf([&](const auto& entry) { return entry.value() == person.staff; });
  for (const Account& person : changed) {
    if (person.account.isEmpty()) continue;
    if (ownerOf.contains(person.account)) throw AccountTaken(person.staff, person.account);
    ownerOf.insert(person.account, person.staff);
  }
}

void askForNewOnes(const QList<NewPassword>& passwords) {
  QList<sql::Params> marks;
  for (const NewPassword& made : passwords) marks.append(sql::Params{made.staff + kMustChange});
  db().execMany("delete from udeConfig where VarName = ?", marks);
  db().execMany("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, '1', '')", marks);
}

void saveMarkEntry(const QList<Account>& changed) {
  QList<sql::Params> staff, rights;
  for (const Account& person : changed) {
    if (!person.entersMarks) continue;
    staff.append(sql::Params{person.staff});
    rights.append(sql::Params{person.staff, *person.entersMarks ? 1 : 0});
  }
  db().execMany("delete from udeRights where mahs = ? and menukey = 'nhapdiem'", staff);
  db().execMany("insert into udeRights (mahs, menukey, quyen) values (?, 'nhapdiem', ?)", rights);
}

sql::Recordset recordsOf(const QStringList& staff) {
  return db().query("select ID, mahs, Hoten, account, matkhau, Pass, TKB from udeHosoGV where mahs in (" +
                        sql::placeholders(staff.size()) + ")",
                    sql::Params(staff.begin(), staff.end()));
}

/// The hashes are slow on purpose, so all processors make them.
void storeHashes(sql::Recordset& records, const QList<NewPassword>& made) {
  ui::Progress progress(made.size(), "Tạo mật khẩu");
  const QFuture<QString> hashes = QtConcurrent::mapped(
      made, [](const NewPassword& person) { return sys::hashPassword(person.password); });
  for (int i = 0; i < made.size(); ++i) {
    // `resultAt` alone would have this thread make hashes until all are done, while the bar stands still.
    while (!hashes.isResultReadyAt(i) && !hashes.isFinished()) QThread::msleep(5);
    records.set(records.find("mahs", made[i].staff), "matkhau", hashes.resultAt(i));
    progress.step();
  }
}

NewPassword newPasswordOf(const sql::Row& person) {
  return {person.text("mahs"), person.text("Hoten"), person.text("account"), sys::randomPassword()};
}

}  // namespace

QList<Account> loadAccounts(const QString& unit) {
  QList<Account> accounts;
  for (const sql::Row row :
       db().query("select mahs, Hoten, MaChucvu, account, accountRight, TKB, "
                  "case when len(matkhau) > 0 then 1 else 0 end as hasPassword, "
                  "case when len(Pass) > 0 then 1 else 0 end as hasWebPassword, "
                  "case when exists (select 1 from udeRights where udeRights.mahs = udeHosoGV.mahs and "
                  "menukey = 'nhapdiem' and quyen = 1) then 1 else 0 end as entersMarks from udeHosoGV "
                  "where left(mahs, ?) = ? order by stt, mahs",
                  {unit.size(), unit}))
    accounts.append({.staff = row.text("mahs"),
                     .name = row.text("Hoten"),
                     .position = GetTieuThuc(row.text("MaChucvu")),
                     .account = row.text("account"),
                     .seenAccount = row.text("account"),
                     .scope = row.text("accountRight").trimmed(),
                     .hasPassword = row.flag("hasPassword"),
                     .hasWebPassword = row.flag("hasWebPassword"),
                     .timetable = row.flag("TKB"),
                     .entersMarks = row.flag("entersMarks")});
  return accounts;
}

QString scopeName(const QString& stored) {
  const AccountScope scope(stored);
  if (scope.isWholeSchool()) return "Toàn trường";
  if (scope.isOwnTeaching()) return "Giảng viên";
  QStringList names;
  for (const QString& code : scope.codes())
    if (code != AccountScope::kNone)
      names += scope.units().contains(code) ? GetTenDonViMa(code) : "Khoá: " + code;
  return names.join(", ");
}

QStringList knownAccounts() {
  QStringList accounts;
  for (const sql::Row row : db().query("select account from udeHosoGV where len(account) > 0"))
    accounts += row.text(0).trimmed().toUpper();
  return accounts;
}

QString accountFromName(const QString& name, const QStringList& taken) {
  const QString plain = NormalizeName(name).toUpper();
  QString account = plain;
  for (int number = 2; taken.contains(account); ++number) account = plain + QString::number(number);
  return account;
}

QList<NewPassword> saveAccounts(QList<Account>& accounts) {
  if (accounts.isEmpty()) return {};
  QStringList staff;
  for (Account& person : accounts) {
    person.account = person.account.trimmed().toUpper();
    person.seenAccount = person.seenAccount.trimmed().toUpper();
    staff += person.staff;
  }
  QList<NewPassword> made;
  sql::Recordset records = recordsOf(staff);
  Joining joining;
  for (Account& person : accounts) {
    const int row = records.find("mahs", person.staff);
    if (row < 0) throw Refusal("Cán bộ " + person.staff + " vừa bị xóa ở máy khác. Hãy đọc lại danh sách.");
    const QString stored = records.row(row).text("account").trimmed().toUpper();
    joining.lay(person.seenAccount, person.account, stored, records.row(row).text("Hoten") + " - Tài khoản");
    if (person.account != stored) records.set(row, "account", person.account);
    if (person.timetable) records.set(row, "TKB", *person.timetable);
    const bool known = !person.account.isEmpty();
    if (!known || !person.hasWebPassword) records.set(row, "Pass", "");
    if (!known)
      records.set(row, "matkhau", "");
    else if (!person.hasPassword || records.row(row).text("matkhau").isEmpty())
      made += newPasswordOf(records.row(row));
  }
  joining.finish();
  storeHashes(records, made);
  sql::Transaction transaction(db());  // after the hashes, whose slowness must not keep others waiting
  const sql::Lock lock(db(), "accounts");
  requireAdministrator();
  refuseDoubles(accounts);
  records.update();
  if (db().query("select 1 from udeHosoGV where account = 'ADMIN'").isEmpty())
    throw Refusal("Phải có người giữ tài khoản ADMIN, nếu không sẽ không ai cấp được tài khoản và quyền.");
  saveMarkEntry(accounts);
  askForNewOnes(made);
  transaction.commit();
  return made;
}

QList<NewPassword> replacePasswords(const QStringList& staff, PasswordFor where) {
  if (staff.isEmpty()) return {};
  const bool web = where == PasswordFor::WebPortal;
  QList<NewPassword> made;
  sql::Recordset records = recordsOf(staff);
  for (int row = 0; row < records.rowCount(); ++row) {
    if (records.row(row).text("account").isEmpty()) continue;
    made += newPasswordOf(records.row(row));
    if (web) records.set(row, "Pass", ScramblePass(made.last().password));
  }
  if (!web) storeHashes(records, made);
  sql::Transaction transaction(db());
  requireAdministrator();
  records.update();
  if (!web) askForNewOnes(made);
  transaction.commit();
  return made;
}

bool mustChangePassword() { return GetConfig(kMustChange, "0", Scope::User) == "1"; }

void changeOwnPassword(const QString& old, const QString& fresh) {
  sql::Recordset person = db().query("select ID, matkhau from udeHosoGV where account = ?", {gNhanVien});
  if (person.isEmpty()) throw Refusal("Không xác định được người sử dụng");
  if (!sys::checkPassword(old, person.first().text("matkhau"))) throw Refusal("Mật khẩu cũ không đúng");
  if (fresh.isEmpty()) throw Refusal("Phải có mật khẩu mới");
  if (fresh.size() < kShortestPassword)
    throw Refusal(QString("Mật khẩu mới phải có ít nhất %1 ký tự").arg(kShortestPassword));
  if (fresh == old) throw Refusal("Mật khẩu mới phải khác mật khẩu cũ");
  sql::Transaction transaction(db());
  person.set(0, "matkhau", sys::hashPassword(fresh));
  person.update();
  db().exec("delete from udeConfig where VarName = ?", {gMaHs + kMustChange});
  transaction.commit();
}

}  // namespace administration
