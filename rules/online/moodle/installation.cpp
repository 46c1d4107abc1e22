#include "rules/online/moodle/installation.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/online/moodle/rows.h"
#include "rules/online/sites.h"
#include "rules/upgrade/shape.h"

namespace moodle {
namespace {

constexpr int kOlderQuizModule = 12;
constexpr int kLongestCourseCode = 11;

constexpr struct {
  const char* table;
  int portions;
} kLogs[] = {{"mdl_question_attempt_step_data", 100},
             {"mdl_logstore_standard_log", 20},
             {"mdl_tool_customlang", 20},
             {"mdl_question_attempts", 20},
             {"mdl_grade_items_history", 20},
             {"mdl_grade_grades_history", 20}};

qint64 idOr(qint64 usual, const char* table, const Field& named) {
  const qint64 id = dbTracNghiem().tableExists(table) ? findRow(table, {named}) : 0;
  return id > 0 ? id : usual;
}

void addLinkColumns(sql::Connection& site) {
  online::addMissingColumns(site, online::Site::Tests, "mdl_user", {"MaHS", "Malop", "stt"});
  online::addMissingColumns(site, online::Site::Tests, "mdl_course_categories", {"MaNganh"});
  online::addMissingColumns(site, online::Site::Tests, "mdl_course", {"MaHP", "MaNganh", "IDcode"});
  if (courseCodeRoom() < kLongestCourseCode)
    site.exec(QString("alter table mdl_course alter column MaHP nvarchar(%1) null").arg(kLongestCourseCode));
}

void tieAccounts(sql::Connection& site) {
  // Somebody who changed majors has an archived record with the same number: the living one comes last.
  const sql::Recordset students = db().query(
      "select masv, mahs, stt from udeHoSoSV where masv <> '' and mahs not like '2%' order by luu desc, "
      "mahs");
  QHash<QString, int> byNumber;
  for (const sql::Row student : students)
    byNumber.insert(student.text(0).trimmed().toLower(), student.index());
  QHash<QString, sql::Value> places;  // of everybody who has a record
  for (const sql::Row student : db().query("select mahs, stt from udeHoSoSV"))
    places.insert(student.text(0).trimmed().toLower(), student[1]);
  QList<sql::Params> changed;
  for (const sql::Row account :
       site.query("select id, username, MaHS, stt from mdl_user where len(Malop) > 0")) {
    // Numbers pass on to others; an account stays with the student that it names.
    const QString holder = account.text(2).trimmed();
    if (const auto place = places.constFind(holder.toLower()); place != places.cend()) {
      if (*place != account[3]) changed += {holder, holder.left(kClassCode), *place, account[0]};
      continue;
    }
    const int found = byNumber.value(account.text(1).trimmed().toLower(), -1);
    if (found < 0) continue;
    const sql::Row student = students.row(found);
    changed += {student[1], student.text(1).left(kClassCode), student[2], account[0]};
  }
  site.execMany("update mdl_user set MaHS = ?, Malop = ?, stt = ? where id = ?", changed);
}

/// Courses were once made with an empty text there, which hides their sections from students: only Null means
/// that a section has no condition.
void openSections(sql::Connection& site) {
  if (upgrade::hasColumn(site, "mdl_course_sections", "availability"))
    site.exec(
        "update mdl_course_sections set availability = null where availability like '' and course in "
        "(select id from mdl_course where MaHP is not null)");
}

}  // namespace

Installation::Installation()
    : release(dbTracNghiem().value("select [value] from mdl_config where name = 'release'").text()),
      isModern(sql::Value(release).integer() >= 2) {
  studentRole = idOr(studentRole, "mdl_role", {"shortname", "student"});
  administrator = idOr(administrator, "mdl_user", {"username", "admin"});
  quizModule = idOr(isModern ? quizModule : kOlderQuizModule, "mdl_modules", {"name", "quiz"});
}

void UpdateMoodleSchema() {
  sql::Connection& site = dbTracNghiem();
  sql::Transaction transaction(site);
  online::requireAdministrator();
  addLinkColumns(site);
  tieAccounts(site);
  openSections(site);
  transaction.commit();

  upgrade::ensureColumns(db(), "udeHosoGV", {"Pass"});
  db().exec("update udeHosoGV set Pass = ? where Pass = '' or Pass is null",
            {GetSecretConfig("matkhauwebmacdinh")});
}

void cleanUp(const std::function<void()>& step) {
  online::requireAdministrator();
  sql::Connection& site = dbTracNghiem();
  for (const auto& [table, portions] : kLogs) {
    if (!site.tableExists(table)) continue;  // not every release has them all
    const QString portion = QString("delete from %1 where id in (select top 10000 id from %1)").arg(table);
    for (int done = 0; done < portions && site.exec(portion) > 0; ++done) step();
  }
  if (!site.isEmbedded()) site.exec("DBCC SHRINKDATABASE (0)");
}

}  // namespace moodle
