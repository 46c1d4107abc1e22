#include "data/school/websites.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/dates.h"
#include "system/clock.h"

namespace school {
namespace {

constexpr int kQuestions = 20;
constexpr int kAdministrator = 2, kStudentRole = 5, kQuizModule = 16;

/// Gives their ids. None can log in before its password is reset.
QList<int> addAccounts(Sample& sample, sql::Connection& site, const QString& classCode) {
  Bulk accounts(site, "mdl_user", "username, firstname, LastName, lastip, mahs, Malop, stt");
  for (const char* own : {"guest", "admin"}) accounts.add({own, own, "", "", {}, {}, {}});
  QList<int> ids;
  for (const sql::Row student : sample.db.query(
           "select mahs, Hoten, stt from udeHoSoSV where left(mahs, 10) = ? order by stt", {classCode})) {
    ids += kAdministrator + 1 + student.index();
    accounts.add({student.text(0).toLower(), student.text(1).section(' ', -1),
                  student.text(1).section(' ', 0, -2), QString("192.168.10.%1").arg(20 + student.index()),
                  student[0], classCode, student[2]});
  }
  accounts.finish();
  return ids;
}

void addQuestions(sql::Connection& site) {
  Bulk questions(site, "mdl_question", "name, qtype, questiontext");
  Bulk answers(site, "mdl_question_answers", "question, answer, fraction");
  for (int number = 1; number <= kQuestions; ++number) {
    questions.add({QString("Câu %1").arg(number), "multichoice",
                   QString("<p>Số nhị phân %1 bằng số thập phân nào?</p>").arg(number + 4, 0, 2)});
    for (int choice = 0; choice < 4; ++choice)
      answers.add(
          {number, QString::number(number + 4 + choice - number % 4), choice == number % 4 ? 1.0 : 0.0});
  }
  questions.finish();
  answers.finish();
}

/// One that has been held is closed and has results.
void addQuiz(Sample& sample, sql::Connection& site, qint64 course, const QString& name, int daysAhead,
             const QList<int>& takers) {
  const qint64 quiz = site.insert(
      "insert into mdl_quiz (course, name, intro, timeopen, timelimit, password, sumgrades, grade) "
      "values (?, ?, ?, ?, 2700, '', ?, 10)",
      {course, name, "<p>Không dùng tài liệu<br>Phòng máy 1</p>",
       DateToSeconds(QDateTime(sys::today().addDays(daysAhead), QTime(13, 30))), kQuestions});
  site.exec(
      "insert into mdl_course_modules (course, module, instance, section, visible) "
      "select course, ?, ?, ID, ? from mdl_course_sections where course = ?",
      {kQuizModule, quiz, daysAhead > 0, course});
  site.exec("insert into mdl_quiz_slots (quizid, questionid) select ?, ID from mdl_question", {quiz});
  if (daysAhead > 0) return;
  Bulk attempts(site, "mdl_quiz_attempts", "quiz, userid, sumgrades");
  Bulk grades(site, "mdl_quiz_grades", "quiz, userid, grade");
  for (const int user : takers) {
    if (user % 7 == 0) continue;
    const int correct = std::clamp(int(sample.around(14, 3)), 0, kQuestions);
    attempts.add({quiz, user, correct});
    grades.add({quiz, user, correct * 10.0 / kQuestions});
  }
  attempts.finish();
  grades.finish();
}

}  // namespace

/// The first running class has its accounts, and two units of its running term have courses.
void addOnlineTests(Sample& sample, sql::Connection& site) {
  site.exec("insert into mdl_config (name, value) values ('release', '2.9.1')");
  const sql::Recordset taught = sample.db.query(
      "select distinct top 2 Malop, mahp from udeTKB where Tuan is null and hoanthanh = 0 and len(Malop) = "
      "10 "
      "order by Malop, mahp");
  if (taught.isEmpty()) return;
  const QString classCode = taught.first().text(0), major = classCode.left(kMajorCode);
  const QList<int> accounts = addAccounts(sample, site, classCode);
  addQuestions(site);

  const auto addContext = [&](int level, qint64 instance, const QString& parent) {
    const qint64 id =
        site.insert("insert into mdl_context (contextlevel, instanceid) values (?, ?)", {level, instance});
    const QString path = parent + '/' + QString::number(id);
    site.exec("update mdl_context set path = ?, depth = ? where ID = ?", {path, path.count('/'), id});
    return std::pair(id, path);
  };
  const QString title = major + '-' + GetTenNganh(major, true);
  const qint64 category = site.insert(
      "insert into mdl_course_categories (name, parent, visible, depth, path, manganh) values (?, 0, 1, 1, "
      "'/1', ?)",
      {title, major});
  const QString categoryPath = addContext(40, category, addContext(10, 0, {}).second).second;
  for (const sql::Row row : taught) {
    if (row.text(0) != classCode) continue;
    const auto unit = GetHocPhanInfo(row.text(1));
    const qint64 course = site.insert(
        "insert into mdl_course (category, fullname, shortname, summary, visible, mahp, manganh) "
        "values (?, ?, ?, ?, 1, ?, ?)",
        {category, unit.code + '-' + unit.name, unit.shortName, title, unit.code, major});
    const qint64 context = addContext(50, course, categoryPath).first;
    site.exec("insert into mdl_course_sections (course, section) values (?, 0)", {course});
    const qint64 method =
        site.insert("insert into mdl_enrol (enrol, status, courseid, roleid) values ('manual', 0, ?, ?)",
                    {course, kStudentRole});
    site.exec(
        "insert into mdl_role_assignments (roleid, contextid, userid) select ?, ?, ID from mdl_user where ID "
        "> ?",
        {kStudentRole, context, kAdministrator});
    site.exec("insert into mdl_user_enrolments (enrolid, userid) select ?, ID from mdl_user where ID > ?",
              {method, kAdministrator});
    addQuiz(sample, site, course, "Kiểm tra giữa kỳ", -7, accounts);
    addQuiz(sample, site, course, "Thi kết thúc học phần", 21, accounts);
  }
}

}  // namespace school
