#include "rules/online/moodle/quizzes.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/texts/dates.h"
#include "rules/marksheet/restudies.h"
#include "rules/online/moodle/accounts.h"
#include "rules/online/moodle/installation.h"
#include "rules/online/moodle/rows.h"
#include "rules/upgrade/shape.h"
#include "sql/columntexts.h"
#include "sql/lock.h"
#include "system/numberformat.h"

namespace moodle {
namespace {

constexpr qint64 kDay = 86400;

// clang-format off
const Fields kOlderQuiz = {
    {"penaltyscheme", 1}, {"attempts", 1}, {"grademethod", 1}, {"decimalpoints", 2}, {"review", 8322},
    {"questionsperpage", 10}, {"shufflequestions", 1}, {"shuffleanswers", 1}, {"questions", ""},
    {"sumgrades", 10}, {"grade", 10}, {"popup", 1},
};
// clang-format on

/// The day in Vietnam; none for the small numbers that stand for "not set".
QDate dayOf(qint64 seconds) {
  if (seconds < 100 * kDay) return {};
  const QDate first(1970, 1, 1);
  return first.addDays((seconds - DateToSeconds(QDateTime(first, QTime(0, 0)))) / kDay);
}

QString withBreaks(QString text, const QString& lineBreak) {
  static const QRegularExpression tag("<br ?/?>|</ ?br>");
  return text.replace(tag, lineBreak);
}

qint64 timeLimit(double minutes, const Installation& site) {
  if (minutes < 0) throw Refusal("Thời gian làm bài không được âm.");
  return qint64(sys::roundHalfEven(site.isModern ? minutes * 60 : minutes, 0));
}

/// The user may do that to the quiz, and it is still there.
void requireQuiz(const Quiz& quiz, int rights) {
  requireCourse(quiz.course, rights);
  if (findRow("mdl_quiz", {{"id", quiz.id}, {"course", quiz.course}}) == 0)
    throw Refusal("Kỳ thi này không còn trên Moodle.");
}

void requireOlder(const Installation& site) {
  if (site.isModern) throw Refusal("Với phiên bản Moodle này, kỳ thi được tạo và xóa trên Moodle.");
}

/// Lists a section's own modules for the course's page.
void BuildSectionSequence(qint64 section) {
  const QStringList modules = sql::textsIn(dbTracNghiem().query(
      "select id from mdl_course_modules where section = ? order by module desc, id", {section}));
  updateRow("mdl_course_sections", section, {{"sequence", modules.join(',')}});
}

/// Tells the course's page that the quiz was changed.
void noteActivity(const Quiz& quiz, const Installation& site) {
  constexpr int kUpdated = 1;
  // Later releases let the block be removed, with its table.
  if (dbTracNghiem().tableExists("mdl_block_recent_activity"))
    insertRow("mdl_block_recent_activity", {{"courseid", quiz.course},
                                            {"cmid", quiz.module},
                                            {"timecreated", now()},
                                            {"userid", site.administrator},
                                            {"action", kUpdated},
                                            {"modname", ""}});
  dbTracNghiem().exec("update mdl_user_lastaccess set timeaccess = ? where userid = ? and courseid = ?",
                      {now(), site.administrator, quiz.course});
}

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<Quiz>& quiz) {
  const QList<Quiz> quizzes = quizzesOf(quiz.seen.course);
  const auto stored = std::ranges::find(quizzes, quiz.seen.id, &Quiz::id);
  if (stored == quizzes.end()) return;
  const auto unsaid = [](const QString&) { return QString(); };
  Joining joining;
  joining.lay(quiz, *stored, "Kỳ thi", Part{"Tên kỳ thi", &Quiz::name}, Part{"Thông tin thêm", &Quiz::intro},
              Part{"Thời gian làm bài", &Quiz::minutes}, Part{"Mật khẩu đề thi", &Quiz::password, unsaid},
              Part{"Ngày thi", &Quiz::day}, Part{"Mở", &Quiz::open});
  joining.finish();
}

/// By student, as the last addresses of their accounts.
QHash<QString, Score> scoresOf(qint64 quiz, QHash<QString, QString>& addresses) {
  sql::Connection& site = dbTracNghiem();
  const sql::Recordset scale = site.query("select grade, sumgrades from mdl_quiz where id = ?", {quiz});
  if (scale.isEmpty()) throw Refusal("Kỳ thi này không còn trên Moodle.");
  const double best = scale.first().number(0), points = scale.first().number(1);
  if (best <= 0) throw Refusal("Kỳ thi này chưa có thang điểm trên Moodle.");

  QHash<QString, Score> scores;
  for (const sql::Row row :
       site.query("select u.MaHS, g.grade, a.sumgrades, u.lastip from mdl_quiz_grades g "
                  "inner join mdl_user u on u.id = g.userid "
                  "left join mdl_quiz_attempts a on a.quiz = g.quiz and a.userid = g.userid where g.quiz = ? "
                  "and u.deleted = 0 order by u.id, a.id",
                  {quiz})) {
    const QString student = row.text(0).trimmed();
    addresses.insert(student, row.text(3));
    if (!scores.contains(student))
      scores.insert(student, {.grade = row.number(1), .outOfTen = row.number(1) / best * 10});
    if (row.isNull(2)) continue;
    // Whichever attempt the quiz counts, it is the one that comes to the grade.
    Score& score = scores[student];
    const double earned = score.grade / best * points;
    if (!score.correct || std::abs(row.number(2) - earned) < std::abs(*score.correct - earned))
      score.correct = row.number(2);
  }
  if (const int questions = CountQuizQuestions(quiz); questions > 0)
    for (Score& score : scores)
      if (score.correct) score.converted = ConvertScore60(*score.correct, questions);
  return scores;
}

}  // namespace

QList<Quiz> quizzesOf(qint64 course) {
  const Installation site;
  QList<Quiz> quizzes;
  for (const sql::Row row : dbTracNghiem().query(
           "select q.id, m.id as place, m.visible, q.name, q.intro, q.timelimit, q.timeopen, q.password from "
           "mdl_course_modules m inner join mdl_quiz q on q.id = m.instance and q.course = m.course "
           "where q.course = ? and m.module = ? order by q.name collate Vietnamese_CI_AS, q.id",
           {course, site.quizModule}))
    quizzes.append({.id = row["id"].integer(),
                    .course = course,
                    .module = row["place"].integer(),
                    .name = row.text("name"),
                    .intro = withBreaks(row.text("intro").remove("<p>").remove("</p>"), "; ").simplified(),
                    .password = row.text("password"),
                    .minutes = row.number("timelimit") / (site.isModern ? 60 : 1),
                    .day = dayOf(row["timeopen"].integer()),
                    .open = row.flag("visible")});
  return quizzes;
}

int CountQuizQuestions(qint64 quiz) {
  sql::Connection& site = dbTracNghiem();
  if (Installation().isModern && site.tableExists("mdl_quiz_slots"))
    return int(site.value("select count(*) from mdl_quiz_slots where quizid = ?", {quiz}).integer());
  const QStringList listed =
      site.value("select questions from mdl_quiz where id = ?", {quiz}).text().split(',', Qt::SkipEmptyParts);
  return int(listed.size() - listed.count("0"));  // these end a page
}

void SaveQuizSettings(Edited<Quiz>& quiz) {
  const Installation site;
  sql::Transaction transaction(dbTracNghiem());
  const sql::Lock lock(dbTracNghiem(), "courses");
  const auto& [read, edited] = quiz;
  requireQuiz(read, Right::Edit);
  join(quiz);
  if (edited.name.trimmed().isEmpty()) throw Refusal("Nhập liệu chưa đầy đủ.");
  Fields changed;
  if (edited.name != read.name) changed.append({"name", edited.name});
  if (edited.intro != read.intro) changed.append({"intro", edited.intro});
  if (edited.password != read.password) changed.append({"password", edited.password});
  if (edited.minutes != read.minutes) changed.append({"timelimit", timeLimit(edited.minutes, site)});
  if (edited.day.isValid() && edited.day != read.day) {
    const sql::Recordset stored = dbTracNghiem().query("select * from mdl_quiz where id = ?", {read.id});
    const sql::Row quiz = stored.first();
    const qint64 opens = quiz["timeopen"].integer();
    const qint64 closes = quiz.has("timeclose") ? quiz["timeclose"].integer() : 0;
    const QDate day = dayOf(opens);
    const qint64 later = day.daysTo(edited.day) * kDay;
    changed.append({"timeopen", day.isValid() ? opens + later : DateToSeconds(edited.day)});
    if (closes > 0) changed.append({"timeclose", closes + later});
  }
  if (changed.isEmpty() && edited.open == read.open) return;
  updateRow("mdl_quiz", read.id, changed);
  if (edited.open != read.open) updateRow("mdl_course_modules", read.module, {{"visible", edited.open}});
  if (site.isModern) noteActivity(read, site);
  transaction.commit();
}

qint64 CreateQuizOld(const Quiz& quiz) {
  const Installation site;
  sql::Transaction transaction(dbTracNghiem());
  const sql::Lock lock(dbTracNghiem(), "courses");
  requireOlder(site);
  requireCourse(quiz.course, Right::Edit);
  const Fields key = {
      {"course", quiz.course}, {"name", quiz.name}, {"timelimit", timeLimit(quiz.minutes, site)}};
  if (const qint64 same = findRow("mdl_quiz", key)) return same;
  const QString coursePath = findContext(kCourseLevel, quiz.course).path;
  const qint64 section = findRow("mdl_course_sections", {{"course", quiz.course}, {"section", 0}});
  if (coursePath.isEmpty() || section == 0) refuseHalfMadeCourse();

  const Fields own = {{"timeopen", quiz.day.isValid() ? DateToSeconds(quiz.day) : 0},
                      {"intro", quiz.intro},
                      {"password", quiz.password}};
  const qint64 id = insertRow("mdl_quiz", key + own + kOlderQuiz);
  const qint64 module = insertRow("mdl_course_modules", {{"course", quiz.course},
                                                         {"module", site.quizModule},
                                                         {"instance", id},
                                                         {"section", section},
                                                         {"visible", quiz.open}});
  BuildSectionSequence(section);
  ensureContext(kModuleLevel, module, coursePath);
  transaction.commit();
  return id;
}

void DeleteQuiz(const Quiz& quiz) {
  sql::Connection& site = dbTracNghiem();
  sql::Transaction transaction(site);
  const sql::Lock lock(site, "courses");
  requireOlder(Installation());
  requireQuiz(quiz, Right::Delete);
  const qint64 section =
      site.value("select section from mdl_course_modules where id = ?", {quiz.module}).integer();
  site.exec("delete from mdl_quiz where id = ?", {quiz.id});
  site.exec("delete from mdl_course_modules where id = ?", {quiz.module});
  site.exec("delete from mdl_context where contextlevel = ? and instanceid = ?",
            {int(kModuleLevel), quiz.module});
  BuildSectionSequence(section);
  transaction.commit();
}

QList<Question> questionsOf(const Quiz& quiz) {
  requireQuiz(quiz, Right::Edit);
  sql::Connection& site = dbTracNghiem();
  // From release 4 on a slot names an entry of the question bank, whose latest version holds unless it names
  // one; a slot that names none draws its question.
  const QString questionOfSlot =
      upgrade::hasColumn(site, "mdl_quiz_slots", "questionid")
          ? "left join mdl_question q on q.id = s.questionid "
          : "left join mdl_question_references r on r.component = 'mod_quiz' and r.questionarea = 'slot' and "
            "r.itemid = s.id left join mdl_question_versions v on v.questionbankentryid = "
            "r.questionbankentryid and v.version = isnull(r.version, (select max(n.version) from "
            "mdl_question_versions n where n.questionbankentryid = r.questionbankentryid and n.status <> "
            "'draft')) left join mdl_question q on q.id = v.questionid ";
  QList<Question> questions;
  qint64 slot = 0;
  for (const sql::Row row : site.query(
           "select s.id, q.name, q.qtype, q.questiontext, a.answer, a.fraction from mdl_quiz_slots s " +
               questionOfSlot +
               "left join mdl_question_answers a on a.question = q.id where s.quizid = ? order by s.id, a.id",
           {quiz.id})) {
    if (std::exchange(slot, row[0].integer()) != row[0].integer())
      questions.append({row.text(1), row.isNull(2) || row.text(2) == "random",
                        withBreaks(row.text(3).replace("<p>", "   ").replace("</p>", "\n"), "\n")});
    if (!row.isNull(4)) questions.last().answers.append({row.text(4), row.number(5)});
  }
  return questions;
}

QList<Result> resultsOf(qint64 quiz, const QString& node) {
  QHash<QString, QString> addresses;
  const QHash<QString, Score> scores = scoresOf(quiz, addresses);
  const QString unit =
      dbTracNghiem()
          .value("select c.MaHP from mdl_quiz q inner join mdl_course c on c.id = q.course where q.id = ?",
                 {quiz})
          .text()
          .trimmed();
  QList<ListedStudent> students = listStudents(node);
  QList<ListedStudent> guests = marksheet::LoadDanhSachHocLai(node, unit);
  guests.removeIf(
      [listed = codesOf(students)](const ListedStudent& one) { return listed.contains(one.code); });
  students += guests;
  for (const Account& account : accountsUnder(node)) addresses.insert(account.student, account.lastAddress);
  QList<Result> results;
  for (const ListedStudent& student : std::as_const(students)) {
    results.append({student, addresses.value(student.code)});
    if (const auto score = scores.constFind(student.code); score != scores.cend())
      results.last().score = *score;
  }
  return results;
}

double ConvertScore60(double correct, int questions) {
  const double pass = questions * 0.6;
  return correct <= pass ? 5 * correct / pass : 5 + 5 * (correct - pass) / (questions - pass);
}

}  // namespace moodle
