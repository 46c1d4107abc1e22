#include "rules/online/moodle/accounts.h"

#include <crypt.h>

#include <QCryptographicHash>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/online/moodle/installation.h"
#include "rules/online/moodle/rows.h"
#include "rules/online/sites.h"
#include "sql/lock.h"

namespace moodle {
namespace {

/// Moodle wants one; nothing is ever delivered there.
constexpr char kNoAddress[] = "sinhvien@example.invalid";

QString bcrypt(const QByteArray& password) {
  constexpr int kCost = 10;
  char salt[CRYPT_GENSALT_OUTPUT_SIZE];
  const auto room = std::make_unique<crypt_data>();
  const char* hash = crypt_gensalt_rn("$2y$", kCost, nullptr, 0, salt, sizeof salt)
                         ? crypt_rn(password.constData(), salt, room.get(), sizeof(crypt_data))
                         : nullptr;
  if (!hash) throw std::runtime_error("Không mã hóa được mật khẩu.");
  return QString::fromLatin1(hash);
}

/// In the form that the installation reads.
QString storedFirstPassword() {
  const QByteArray password = firstPassword().toUtf8();
  if (isSecretLost("matkhauwebSV")) throw Refusal(lostSecretText("Mật khẩu web ban đầu của sinh viên"));
  if (password.isEmpty())
    throw Refusal("Chưa có mật khẩu ban đầu của sinh viên: ADMIN khai báo trong \"Tuỳ chọn hệ thống\".");
  if (Installation().isModern) return bcrypt(password);
  return QString::fromLatin1(QCryptographicHash::hash(password, QCryptographicHash::Md5).toHex());
}

QList<Account> readAccounts(const Condition& where) {
  QList<Account> accounts;
  for (const sql::Row row : dbTracNghiem().query(
           "select id, MaHS, username, lastname, firstname, lastip from mdl_user where deleted = 0 and " +
               where.sql + " order by left(MaHS, 10), stt, id",
           where.values))
    if (const QString student = row.text(1).trimmed(); maySee(student))
      accounts.append(
          {row[0].integer(), student, row.text(2), (row.text(3) + ' ' + row.text(4)).trimmed(), row.text(5)});
  return accounts;
}

/// The accounts that are still there, in portions for `in (...)`. Refuses one outside the user's scope.
QList<sql::InList> ownAccounts(const QList<qint64>& accounts) {
  sql::Params found;
  for (const sql::InList& some : sql::inLists(sql::Params(accounts.begin(), accounts.end())))
    for (const sql::Row row : dbTracNghiem().query(
             "select id, MaHS from mdl_user where len(MaHS) > 0 and id in " + some.sql, some.values)) {
      requireScope(row.text(1).trimmed());
      found += row[0];
    }
  return sql::inLists(found);
}

QSet<qint64> usersOf(const QString& select, qint64 parent) {
  QSet<qint64> users;
  for (const sql::Row row : dbTracNghiem().query(select, {parent})) users += row[0].integer();
  return users;
}

qint64 manualEnrolment(qint64 course) {
  return findRow("mdl_enrol", {{"enrol", "manual"}, {"courseid", course}});
}

/// A student on his way to the site.
struct Pushed {
  QString code, name;
  sql::Value order;

  /// firstname, lastname, MaHS, Malop, stt
  sql::Params fields() const {
    return {name.section(' ', -1), name.left(std::max<qsizetype>(0, name.lastIndexOf(' '))), code,
            code.left(kClassCode), order};
  }
};

/// By student.
QHash<QString, qint64> accountsOf(const QList<Pushed>& students) {
  QStringList codes;
  for (const Pushed& student : students) codes += student.code;
  QHash<QString, qint64> found;
  for (const sql::InList& some : sql::inLists(codes))
    for (const sql::Row row :
         dbTracNghiem().query("select MaHS, min(id) from mdl_user where deleted = 0 and MaHS in " + some.sql +
                                  " group by MaHS",
                              some.values))
      found.insert(row.text(0).trimmed(), row[1].integer());
  return found;
}

/// Who has an account name, a deleted account too.
struct Named {
  qint64 id = 0;
  bool isNobodys = false;  ///< no student's, and none of the site's own people's
};
QHash<QString, Named> accountsNamed(const QStringList& names, qint64 studentRole,
                                    const QStringList& administrators) {
  QHash<QString, Named> found;
  for (const sql::InList& some : sql::inLists(names))
    for (const sql::Row row : dbTracNghiem().query(
             "select id, username, case when deleted = 0 and isnull(MaHS, '') = '' and username not in "
             "('admin', 'guest') and not exists (select id from mdl_role_assignments where userid = "
             "mdl_user.id and roleid <> ?) then 1 else 0 end from mdl_user where username in " +
                 some.sql,
             sql::Params{studentRole} + some.values))
      found.insert(row.text(1).trimmed().toLower(),
                   {row[0].integer(), row.flag(2) && !administrators.contains(row.text(0))});
  return found;
}

/// Accounts go by their students' numbers, which change and pass on to others: a name that one of these gives
/// up is free for the next. `names` by account; where somebody else has the new one, the old one stays.
void renameAccounts(QHash<qint64, QString> names) {
  sql::Connection& site = dbTracNghiem();
  sql::Params ids;
  for (const qint64 id : names.keys()) ids += id;
  for (const sql::InList& some : sql::inLists(ids))
    for (const sql::Row row :
         site.query("select id, username from mdl_user where id in " + some.sql, some.values))
      if (row.text(1).trimmed().toLower() == names.value(row[0].integer())) names.remove(row[0].integer());
  QHash<QString, qint64> holders;
  for (const sql::InList& some : sql::inLists(names.values()))
    for (const sql::Row row :
         site.query("select id, username from mdl_user where username in " + some.sql, some.values))
      holders.insert(row.text(1).trimmed().toLower(), row[0].integer());
  // Whoever keeps his name is in the way of the next.
  for (QHash<qint64, QString> leaving; leaving.size() != names.size();) {
    leaving = names;
    names.removeIf([&](const auto& one) {
      const qint64 holder = holders.value(one.value());
      return holder > 0 && !leaving.contains(holder);
    });
  }
  QList<sql::Params> given, taken;
  for (const auto& [id, name] : names.asKeyValueRange()) {
    given += {"~" + QString::number(id), id};
    taken += {name, id};
  }
  for (const QList<sql::Params>& rows : {given, taken})  // no two have one name at any time
    site.execMany("update mdl_user set username = ? where id = ?", rows);
}

}  // namespace

QList<Account> accountsUnder(const QString& code, const QStringList& classes) {
  if (!isGroup(code))
    return readAccounts(Condition{"len(MaHS) > 0 and MaHS like ?", {code + '%'}} &&
                        (classes.isEmpty() ? Condition() : inClasses("MaHS", classes)));
  const QStringList members = codesOf(listStudents(code));
  QList<Account> accounts = accountsUnder({});
  accounts.removeIf([&](const Account& account) { return !members.contains(account.student); });
  return accounts;
}

QString firstPassword() { return proposedWebPassword(); }

QList<Account> PushStudentAccounts(QStringList students) {
  sql::Connection& site = dbTracNghiem();
  sql::Transaction transaction(site);
  const sql::Lock lock(site, "accounts");
  requireRight(online::kTestsCommand, Right::Edit);
  const Remarks leftOut = leaveOut(students, Purpose::Results);
  if (students.isEmpty() && !leftOut.isEmpty()) throw Refusal(leftOutText(leftOut));
  QMap<QString, Pushed> waiting;  // by account name
  for (const sql::Row student :
       StudentRows(students, "select mahs, masv, Hoten, stt from udeHoSoSV where mahs %1")) {
    const QString code = student.text("mahs").trimmed();
    requireScope(code);
    const QString name = student.text("Hoten").simplified().replace('\'', '*');
    const QString username = StripAccents(GetMaSVFromRs(student)).trimmed().toLower();
    if (username.isEmpty()) throw Refusal("Chưa có mã sinh viên để làm tài khoản: " + name);
    if (waiting.contains(username)) throw Refusal("Hai hồ sơ có cùng mã sinh viên: " + username);
    waiting.insert(username, {code, name, student["stt"]});
  }
  if (waiting.isEmpty()) return {};
  const QString password = storedFirstPassword();

  QHash<qint64, QString> names;
  QList<sql::Params> known, added;
  const QHash<QString, qint64> own = accountsOf(waiting.values());
  for (auto student = waiting.begin(); student != waiting.end();) {
    const qint64 id = own.value(student->code);
    if (id > 0) {
      known += student->fields() << id;
      names.insert(id, student.key());
    }
    student = id > 0 ? waiting.erase(student) : std::next(student);
  }
  renameAccounts(names);
  const qint64 studentRole = Installation().studentRole;
  const QStringList administrators =
      site.value("select [value] from mdl_config where name = 'siteadmins'").text().split(',');
  QList<Account> renamed;
  for (int attempt = 1; !waiting.isEmpty(); ++attempt) {
    const auto nameNow = [&](const QString& name) {
      return attempt == 1 ? name : QString("%1.%2").arg(name).arg(attempt);
    };
    QStringList names;
    for (const QString& name : waiting.keys()) names += nameNow(name);
    const QHash<QString, Named> taken = accountsNamed(names, studentRole, administrators);
    for (const QString& name : waiting.keys()) {
      const QString username = nameNow(name);
      const Named holder = taken.value(username);
      const bool isFree = holder.id == 0 && (attempt == 1 || !waiting.contains(username));
      if (!isFree && (attempt > 1 || !holder.isNobodys)) continue;
      const Pushed student = waiting.take(name);
      if (isFree)
        added += student.fields() << username << password << kNoAddress;
      else
        known += student.fields() << holder.id;
      if (attempt > 1) renamed.append({.student = student.code, .username = username, .name = student.name});
    }
  }
  site.execMany("update mdl_user set firstname = ?, lastname = ?, MaHS = ?, Malop = ?, stt = ? where id = ?",
                known);
  site.execMany(
      "insert into mdl_user (firstname, lastname, MaHS, Malop, stt, username, password, email, confirmed, "
      "mnethostid, city, country, lang) values (?, ?, ?, ?, ?, ?, ?, ?, 1, 1, 'TP', 'VN', 'vi_utf8')",
      added);
  transaction.commit();
  if (!leftOut.isEmpty()) ShowInfoMsg(leftOutText(leftOut));
  return renamed;
}

void DeleteMoodleAccounts(const QList<qint64>& accounts) {
  sql::Transaction transaction(dbTracNghiem());
  requireRight(online::kTestsCommand, Right::Delete);
  for (const sql::InList& some : ownAccounts(accounts))
    dbTracNghiem().exec("delete from mdl_user where id in " + some.sql, some.values);
  transaction.commit();
}

void resetPasswords(const QList<qint64>& accounts) {
  sql::Transaction transaction(dbTracNghiem());
  requireRight(online::kTestsCommand, Right::Edit);
  const sql::Params password{storedFirstPassword()};
  for (const sql::InList& some : ownAccounts(accounts))
    dbTracNghiem().exec("update mdl_user set password = ? where id in " + some.sql, password + some.values);
  transaction.commit();
}

void ResetMoodlePassword(const QString& username) {
  online::requireAdministrator();
  if (dbTracNghiem().exec("update mdl_user set password = ? where username = ?",
                          {storedFirstPassword(), username}) == 0)
    throw Refusal("Không có Account này trên Moodle: " + username);
}

QList<Account> accountsIn(qint64 course) {
  return readAccounts(
      {"Malop is not null and id in (select userid from mdl_role_assignments where contextid = ?)",
       {findContext(kCourseLevel, course).id}});
}

void enrol(qint64 course, const QList<qint64>& accounts) {
  const Installation installation;
  sql::Connection& site = dbTracNghiem();
  sql::Transaction transaction(site);
  const sql::Lock lock(site, "courses");
  requireCourse(course, Right::Edit);
  const qint64 context = findContext(kCourseLevel, course).id;
  const qint64 method = installation.isModern ? manualEnrolment(course) : 0;
  if (context == 0 || (installation.isModern && method == 0)) refuseHalfMadeCourse();

  const QSet<qint64> withRole =
      usersOf("select userid from mdl_role_assignments where contextid = ?", context);
  const QSet<qint64> enrolled =
      method > 0 ? usersOf("select userid from mdl_user_enrolments where enrolid = ?", method)
                 : QSet<qint64>();
  const qint64 time = now();
  QList<sql::Params> roles, enrolments;
  for (const sql::InList& some : ownAccounts(accounts))
    for (const sql::Value& user : some.values) {
      if (withRole.contains(user.integer())) continue;
      roles += {installation.studentRole, context, user, time, installation.administrator};
      if (method > 0 && !enrolled.contains(user.integer()))
        enrolments += {method, user, time, installation.administrator, time, time};
    }
  site.execMany(
      "insert into mdl_role_assignments (roleid, contextid, userid, timemodified, modifierid) "
      "values (?, ?, ?, ?, ?)",
      roles);
  if (!enrolments.isEmpty())
    site.execMany(
        "insert into mdl_user_enrolments (enrolid, userid, timestart, timeend, modifierid, timecreated, "
        "timemodified) values (?, ?, ?, 0, ?, ?, ?)",
        enrolments);
  transaction.commit();
}

void unenrol(qint64 course, const QList<qint64>& accounts) {
  sql::Transaction transaction(dbTracNghiem());
  requireCourse(course, Right::Delete);
  const QList<sql::InList> users = ownAccounts(accounts);
  const auto takeFirst = [&](const char* table, const char* column, qint64 parent) {
    for (const sql::InList& some : users)
      dbTracNghiem().exec(QString("delete from %1 where id in (select min(id) from %1 where %2 = ? and "
                                  "userid in %3 group by userid)")
                              .arg(table, column, some.sql),
                          sql::Params{parent} + some.values);
  };
  takeFirst("mdl_role_assignments", "contextid", findContext(kCourseLevel, course).id);
  if (Installation().isModern) takeFirst("mdl_user_enrolments", "enrolid", manualEnrolment(course));
  transaction.commit();
}

}  // namespace moodle
