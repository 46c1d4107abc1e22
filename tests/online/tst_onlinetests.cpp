#include <crypt.h>

#include <QLineEdit>
#include <QPushButton>

#include "rules/common/messages.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/texts/dates.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/retakes.h"
#include "rules/online/marktransfer.h"
#include "rules/online/moodle/accounts.h"
#include "rules/online/moodle/courses.h"
#include "rules/online/moodle/installation.h"
#include "rules/online/moodle/quizzes.h"
#include "tests/online/sites.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/online/quizzes/testwindow.h"

class OnlineTests : public QObject {
  Q_OBJECT
  Sites sites_;
  QString class_, major_;  ///< that have accounts and courses in the sample

  static sql::Connection& site() { return dbTracNghiem(); }
  static int count(const QString& from) { return rowsIn(site(), from); }
  static int allRows() {
    int rows = 0;
    for (const QString& table : site().tables()) rows += count(table);
    return rows;
  }
  static void store(const moodle::Quiz& read, const moodle::Quiz& now) {
    Edited<moodle::Quiz> quiz{read, now};
    moodle::SaveQuizSettings(quiz);
  }
  static void setRelease(const char* release) { site().exec("update mdl_config set value = ?", {release}); }
  /// Turns the sample's site into one of release 4, as far as its tables differ.
  static void becomeRelease4() {
    setRelease("4.4");
    for (const char* statement : {
             "drop table mdl_block_instances",
             "create table mdl_block_instances (id bigint identity(1,1) not null primary key, blockname "
             "nvarchar(40) not null, parentcontextid bigint not null, showinsubcontexts int not null, "
             "pagetypepattern nvarchar(64) not null, defaultregion nvarchar(16) not null, defaultweight "
             "bigint not null, timecreated bigint not null, timemodified bigint not null)",
             "create table mdl_question_references (id bigint identity(1,1) not null primary key, component "
             "nvarchar(100), questionarea nvarchar(50), itemid bigint, questionbankentryid bigint, version "
             "bigint)",
             "create table mdl_question_versions (id bigint identity(1,1) not null primary key, "
             "questionbankentryid bigint, version bigint, questionid bigint, status nvarchar(10))",
             "insert into mdl_question_references (component, questionarea, itemid, questionbankentryid) "
             "select 'mod_quiz', 'slot', id, questionid + 100 from mdl_quiz_slots",
             "insert into mdl_question_versions (questionbankentryid, version, questionid, status) select id "
             "+ 100, 1, id, 'ready' from mdl_question",
             "alter table mdl_quiz_slots drop column questionid",
         })
      site().exec(statement);
  }
  moodle::Course course() const { return moodle::coursesOf(major_)->first(); }
  moodle::Quiz heldQuiz() const { return moodle::quizzesOf(course().id).first(); }
  moodle::Unit freeUnit() const {
    const QList<moodle::Unit> units = moodle::unitsOfMajor(major_);
    return *std::ranges::find(units, 0, &moodle::Unit::course);
  }

 private slots:
  void init() {
    sites_.renew();
    db().exec("update udeHoSoSV set luu = 0");
    class_ = site().value("select max(Malop) from mdl_user").text();
    major_ = class_.left(5);
    currentChoice = [this] { return TreeChoice{"lo", class_, "Lớp thử"}; };
  }

  void studentsBecomeAccountsAndAreEnrolled() {
    site().exec("delete from mdl_user where Malop = ? and stt > 1", {class_});
    site().exec("update mdl_user set password = 'own'");
    db().exec("update udeHoSoSV set Hoten = 'Ka' where mahs = ?", {class_ + "02"});
    const int students = int(listStudents(class_).size());
    Answers answers;
    frmAdmin_TracNghiem window;
    showUp(window);
    window.page().DoToolBar("students");
    gridOf(window, "frmAdmin_TracNghiem10").editCell(1, "chon", "1");
    for (int twice = 0; twice < 2; ++twice) {
      answers.give(true);
      window.page().DoToolBar("push");
    }
    grab(window, "tests-accounts");
    QCOMPARE(count("mdl_user where Malop is not null"), students);
    QCOMPARE(site().value("select password from mdl_user where stt = 1").text(), "own");
    const sql::Recordset second = site().query("select * from mdl_user where mahs = ?", {class_ + "02"});
    QCOMPARE(second.first().text("lastname") + '|' + second.first().text("firstname"), "|Ka");
    const QByteArray hash = second.first().text("password").toLatin1();
    QVERIFY(hash.startsWith("$2y$10$"));
    QCOMPARE(QByteArray(crypt("462", hash.constData())), hash);

    const QString unit = freeUnit().code;
    window.showTab("courses");
    window.page().DoToolBar("units");
    grid::Grid& units = gridOf(window, "frmAdmin_TracNghiem20");
    units.setCurrentCell(units.findRow(unit), "chon");
    answers.expectError("chưa đăng ký thi");
    window.page().DoToolBar("enrolall");
    units.editCell(units.currentRow(), "chon", "1");
    window.page().DoToolBar("register");
    window.page().DoToolBar("enrolall");
    const int rows = allRows();
    window.page().DoToolBar("register");
    window.page().DoToolBar("enrolall");
    QCOMPARE(allRows(), rows);
    window.page().DoToolBar("accounts");
    grab(window, "tests-courses");
    const qint64 made = units.rowId(units.currentRow());
    QCOMPARE(moodle::accountsIn(made).size(), students);

    const int enrolments = count("mdl_user_enrolments");
    gridOf(window, "frmAdmin_TracNghiem21").editCell(3, "chon", "1");
    answers.give(true);
    window.page().DoToolBar("unenrol");
    QCOMPARE(moodle::accountsIn(made).size(), students - 1);
    QCOMPARE(count("mdl_user_enrolments"), enrolments - 1);
  }

  void accountsFollowTheirStudents() {
    const QString other =
        db().value("select max(Malop) from udeLop where Malop like ? and Malop <> ?", {major_ + '%', class_})
            .text();
    const QString moved = ChangeMaHsAll({class_ + "01"}, other).newCodes.value(class_ + "01");
    QCOMPARE(site().value("select Malop from mdl_user where mahs = ?", {moved}).text(), other);
  }

  void anAccountStaysWithWhomItBelongsTo() {
    const QString student = class_ + "01", name = student.toLower();
    const auto holderOf = [&](const QString& username) {
      return site().value("select MaHS from mdl_user where username = ?", {username}).text();
    };
    const auto roleOfTeacher =
        "insert into mdl_role_assignments (roleid, contextid, userid) select 3, 1, id "
        "from mdl_user where username = ?";
    // Who has the student's account name, and whether it becomes his.
    const struct {
      const char* tie;
      bool isTeacher, becomesHis;
    } cases[] = {
        {"update mdl_user set MaHS = null where username = ?", false, true},
        {"update mdl_user set MaHS = null where username = ?", true, false},
        {"update mdl_user set MaHS = 'another' where username = ?", false, false},
        {"update mdl_user set MaHS = null, deleted = 1 where username = ?", false, false},
    };
    for (const auto& [tie, isTeacher, becomesHis] : cases) {
      sites_.renew();
      site().exec("delete from mdl_role_assignments");
      site().exec(tie, {name});
      if (isTeacher) site().exec(roleOfTeacher, {name});
      const QString before = holderOf(name);
      const QList<moodle::Account> renamed = moodle::PushStudentAccounts({student, class_ + "02"});
      QCOMPARE(renamed.size(), becomesHis ? 0 : 1);
      QCOMPARE(holderOf(name), becomesHis ? student : before);
      if (!becomesHis) QCOMPARE(holderOf(renamed.first().username), student);
      // From now on he is known by his code, whatever the account is called.
      QVERIFY(moodle::PushStudentAccounts({student}).isEmpty());
      QCOMPARE(count("mdl_user where MaHS = '" + student + "'"), 1);
    }

    db().exec("update udeHoSoSV set masv = 'ADMIN' where mahs = ?", {student});
    SetConfig("ma58", "1");
    LoadOptions();
    const auto later = qScopeGuard([] {
      SetConfig("ma58", "0");
      LoadOptions();
    });
    site().exec("delete from mdl_user where MaHS = ?", {student});
    QCOMPARE(moodle::PushStudentAccounts({student}).first().username, "admin.2");
    QCOMPARE(holderOf("admin"), "");
  }

  void whoHasLeftGetsNoAccount() {
    const QStringList students{class_ + "01", class_ + "02"};
    site().exec("delete from mdl_user where MaHS in (?, ?)", {students[0], students[1]});
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02', Hoten = 'Ka' where mahs = ?", {students[0]});
    Answers answers;
    moodle::PushStudentAccounts(students);
    QCOMPARE(count("mdl_user where MaHS = '" + students[0] + "'"), 0);
    QCOMPARE(count("mdl_user where MaHS = '" + students[1] + "'"), 1);
    QVERIFY(answers.shown.value(0).endsWith(": Ka"));
  }

  void accountsTakeTheNumbersOfTheirStudents() {
    SetConfig("ma58", "1");
    LoadOptions();
    const auto later = qScopeGuard([] {
      SetConfig("ma58", "0");
      LoadOptions();
    });
    const QStringList students{class_ + "01", class_ + "02", class_ + "03"};
    const auto number = [&](const QStringList& numbers) {
      for (int i = 0; i < 3; ++i)
        db().exec("update udeHoSoSV set masv = ? where mahs = ?", {numbers[i], students[i]});
    };
    const auto accounts = [&] {
      QStringList names;
      for (const QString& student : students)
        names += site().value("select username from mdl_user where MaHS = ?", {student}).text();
      return names.join(' ');
    };
    number({"n1", "n2", "n3"});
    moodle::PushStudentAccounts(students);
    QCOMPARE(accounts(), "n1 n2 n3");
    number({"n2", "n1", "n4"});
    moodle::PushStudentAccounts(students);
    QCOMPARE(accounts(), "n2 n1 n4");
    number({"n4", "n5", "n6"});
    moodle::PushStudentAccounts(students.first(2));  // the third one has n4 still
    QCOMPARE(accounts(), "n2 n5 n4");
  }

  void aNewConnectionTiesOnlyAccountsOfNobody() {
    const QString student = class_ + "01", other = class_ + "02";
    const qint64 account = site().value("select id from mdl_user where MaHS = ?", {student}).integer();
    const auto holder = [&] {
      return site().value("select MaHS from mdl_user where id = ?", {account}).text();
    };
    db().exec("update udeHoSoSV set masv = ? where mahs = ?",
              {site().value("select username from mdl_user where id = ?", {account}), other});
    moodle::UpdateMoodleSchema();
    QCOMPARE(holder(), student);
    site().exec("update mdl_user set MaHS = '101012399999' where id = ?", {account});
    moodle::UpdateMoodleSchema();
    QCOMPARE(holder(), other);
  }

  void onlyShownAccountsAreDeleted() {
    const int before = count("mdl_user");
    Answers answers;
    frmAdmin_TracNghiem window;
    window.page().DoToolBar("accounts");
    grid::Grid& accounts = gridOf(window, "frmAdmin_TracNghiem11");
    accounts.editCell(1, "chon", "1");
    accounts.parent()->findChild<QLineEdit*>()->setText(class_ + "03");
    answers.give(true);
    window.page().DoToolBar("delete");
    QCOMPARE(count("mdl_user"), before - 1);
  }

  void whoDeletesACohortLeavesTheOthersOfItsMajor() {
    const QString other =
        db().value(
                "select max(Malop) from udeLop where Malop like ? and substring(Malop, 6, 2) "
                "<> ?",
                {major_ + '%', class_.mid(5, 2)})
            .text();
    moodle::PushStudentAccounts(codesOf(listStudents(other)));
    const int others = count("mdl_user where Malop = '" + other + '\'');
    QVERIFY(others > 0);
    currentChoice = [this] { return TreeChoice{"no", major_, "Khoá thử", {class_}}; };
    Answers answers;
    frmAdmin_TracNghiem window;
    window.page().DoToolBar("accounts");
    currentChoice = [this] { return TreeChoice{"ng", major_, "Ngành thử"}; };
    grid::Grid& accounts = gridOf(window, "frmAdmin_TracNghiem11");
    accounts.editCell(1, "chon", "1");
    answers.give(true);
    window.page().DoToolBar("delete");
    QCOMPARE(count("mdl_user where Malop = '" + class_ + '\''), 0);
    QCOMPARE(count("mdl_user where Malop = '" + other + '\''), others);
    QCOMPARE(accounts.rowCount(), 0);
  }

  void enrollingTakesAsManyStatementsForAnyNumber() {
    const QStringList students = codesOf(listStudents("1"));
    moodle::PushStudentAccounts(students.first(220));
    QList<qint64> accounts;
    for (const moodle::Account& account : moodle::accountsUnder("1")) accounts += account.id;
    site().exec("delete from mdl_role_assignments");
    site().exec("delete from mdl_user_enrolments");
    const qint64 id = course().id;
    // A role in a category of the same number is no enrolment.
    const qint64 other =
        site().insert("insert into mdl_context (contextlevel, instanceid) values (80, ?)", {id});
    site().exec("insert into mdl_role_assignments (contextid, userid) values (?, ?)",
                {other, accounts.first()});
    const auto statements = [&](const QList<qint64>& some) {
      const qint64 before = site().statementCount();
      moodle::enrol(id, some);
      return site().statementCount() - before;
    };
    QCOMPARE(statements(accounts.first(20)), statements(accounts.mid(20, 200)));
    QCOMPARE(moodle::accountsIn(id).size(), 220);
  }

  void aCourseIsMadeWholeOrNotAtAll() {
    becomeRelease4();
    const QString unit = freeUnit().code;
    site().exec("alter table mdl_block_instances drop column defaultweight");
    const int rows = allRows();
    QVERIFY_THROWS_EXCEPTION(sql::Error, moodle::registerUnits(major_, {unit}));
    QCOMPARE(allRows(), rows);

    site().exec("alter table mdl_block_instances add defaultweight bigint");
    const qint64 half = site().insert("insert into mdl_course (mahp, fullname) values (?, 'old')", {unit});
    QCOMPARE(moodle::otherNames(major_, {unit}).size(), 1);
    moodle::registerUnits(major_, {unit});
    const QString of = QString::number(half);
    QCOMPARE(site().value("select fullname + manganh from mdl_course where id = " + of).text(),
             "old" + major_);
    QCOMPARE(count("mdl_course_sections where availability is null and course = " + of), 11);
    QCOMPARE(count("mdl_enrol where courseid = " + of), 3);
    QCOMPARE(count("mdl_context b inner join mdl_context c on b.path = c.path + '/' + cast(b.id as varchar) "
                   "where b.contextlevel = 80 and b.depth = 4 and c.contextlevel = 50 and c.instanceid = " +
                   of),
             4);
  }

  void olderSitesMakeAndDeleteQuizzes() {
    setRelease("1.9.5");
    const QString major =
        db().value("select max(manganh) from udeNganh_HocPhan where manganh like '1%'").text();
    moodle::registerUnits(major, {moodle::unitsOfMajor(major).first().code});
    const qint64 course = moodle::coursesOf(major)->first().id;
    site().exec("insert into mdl_course_modules (course, module, instance, section) values (?, 5, 1, 0)",
                {course});
    const moodle::Quiz wanted{.course = course, .name = "Thi 'thử'", .minutes = 45};
    QCOMPARE(moodle::CreateQuizOld(wanted), moodle::CreateQuizOld(wanted));
    const moodle::Quiz quiz = moodle::quizzesOf(course).first();
    QCOMPARE(site().value("select timelimit from mdl_quiz where id = ?", {quiz.id}).integer(), 45);
    const auto sequence = [&] {
      return site()
          .value("select sequence from mdl_course_sections where section = 0 and course = ?", {course})
          .text();
    };
    QCOMPARE(sequence(), QString::number(quiz.module));
    site().exec("update mdl_quiz set questions = '12,0,13,0'");
    QCOMPARE(moodle::CountQuizQuestions(quiz.id), 2);
    moodle::DeleteQuiz(quiz);
    QCOMPARE(sequence(), "");
    QCOMPARE(count("mdl_context where contextlevel = 70"), 0);
    moodle::ResetMoodlePassword("admin");
    QCOMPARE(site().value("select password from mdl_user where username = 'admin'").text(),
             QCryptographicHash::hash("462", QCryptographicHash::Md5).toHex());
  }

  void aQuizIsTypedIntoAnOlderSite() {
    setRelease("1.9.5");
    Answers answers;
    frmAdmin_TracNghiem window;
    window.showTab("quizzes");
    const auto type = [&](const char* box, const char* text) {
      window.findChild<QLineEdit*>(box)->setText(text);
    };
    type("name", "Thi thử");
    type("minutes", "30");
    window.page().DoToolBar("add");
    type("quizPassword", "mở");
    window.page().DoToolBar("save");
    QCOMPARE(count("mdl_quiz where timelimit = 30 and password = N'mở'"), 1);
    answers.give(true);
    window.page().DoToolBar("delete");
    QCOMPARE(count("mdl_quiz where timelimit = 30"), 0);
  }

  void savingAQuizKeepsWhatWasNotChanged() {
    const QDateTime evening(QDate(2025, 12, 1), QTime(20, 15));
    site().exec("update mdl_quiz set timeopen = ?", {DateToSeconds(evening)});
    const moodle::Quiz quiz = heldQuiz();
    QCOMPARE(quiz.day, evening.date());
    moodle::Quiz edited = quiz;
    edited.day = quiz.day.addDays(2);
    edited.minutes = 1.5;
    store(quiz, edited);
    const sql::Recordset stored = site().query("select * from mdl_quiz where id = ?", {quiz.id});
    QCOMPARE(stored.first()["timeopen"].integer(), DateToSeconds(evening.addDays(2)));
    QCOMPARE(stored.first().integer("timelimit"), 90);
    QVERIFY(stored.first().text("intro").startsWith("<p>"));

    // Where it has a closing time, that moves along.
    site().exec("alter table mdl_quiz add timeclose bigint");
    const auto moveWith = [&](qint64 closing) {
      site().exec("update mdl_quiz set timeclose = ?", {closing});
      const moodle::Quiz before = heldQuiz();
      edited = before;
      edited.day = before.day.addDays(7);
      store(before, edited);
      return site().value("select timeclose from mdl_quiz where id = ?", {quiz.id}).integer();
    };
    QCOMPARE(moveWith(DateToSeconds(evening.addDays(3))), DateToSeconds(evening.addDays(10)));
    QCOMPARE(moveWith(0), 0);
  }

  void whatAColleagueSetInAQuizStays() {
    Answers answers;
    frmAdmin_TracNghiem window;
    window.showTab("quizzes");
    const moodle::Quiz quiz = heldQuiz();
    const auto box = [&](const char* name) { return window.findChild<QLineEdit*>(name); };
    grid::Grid& list = gridOf(window, "frmAdmin_TracNghiem31");
    for (int row = 1; row <= list.rowCount(); ++row)
      if (list.rowId(row) == quiz.id) list.setCurrentCell(row, 2);
    box("intro")->setText("phòng A101");
    box("quizPassword")->setText("của tôi");
    site().exec("update mdl_quiz set password = N'của họ', timelimit = 1200 where id = ?", {quiz.id});
    answers.expectError("Mật khẩu đề thi");
    window.page().DoToolBar("save");
    QVERIFY(!answers.shown.last().contains("của"));
    QCOMPARE(box("intro")->text() + ", " + box("minutes")->text(), "phòng A101, 20");
    QVERIFY(window.page().hasChanges());
    window.page().DoToolBar("save");
    const moodle::Quiz stored = heldQuiz();
    QCOMPARE(stored.intro + ", " + stored.password, "phòng A101, của họ");
    QCOMPARE(stored.minutes, 20);
  }

  void questionsAreFoundInTheQuestionBank() {
    const moodle::Quiz quiz = heldQuiz();
    const QList<moodle::Question> before = moodle::questionsOf(quiz);
    becomeRelease4();
    // The first has a newer version and a draft, the second slot keeps to its old one, the third draws.
    const auto addVersion = [](int question, int version, int shown, const char* status) {
      site().exec(
          "insert into mdl_question_versions (questionbankentryid, version, questionid, status) values (?, "
          "?, "
          "?, ?)",
          {question + 100, version, shown, status});
    };
    addVersion(1, 2, 11, "ready");
    addVersion(1, 3, 12, "draft");
    addVersion(2, 2, 12, "ready");
    const qint64 first =
        site().value("select min(id) from mdl_quiz_slots where quizid = ?", {quiz.id}).integer();
    site().exec("update mdl_question_references set version = 1 where itemid = ?", {first + 1});
    site().exec("delete from mdl_question_references where itemid = ?", {first + 2});
    const QList<moodle::Question> now = moodle::questionsOf(quiz);
    QCOMPARE(now.size(), before.size());
    QCOMPARE(now[0].text, before[10].text);
    QCOMPARE(now[0].answers.size(), 4);
    QCOMPARE(now[1].text, before[1].text);
    QVERIFY(now[2].isRandom && !before[2].isRandom);
    QCOMPARE(now[3].text, before[3].text);
  }

  void resultsBecomeMarks() {
    const moodle::Quiz quiz = heldQuiz();
    const QString student = class_ + "01";
    const qint64 user = site().value("select id from mdl_user where mahs = ?", {student}).integer();
    site().exec("update mdl_quiz set grade = 12.5");
    site().exec("delete from mdl_quiz_grades where userid <> ?", {user});
    site().exec("update mdl_quiz_grades set grade = 10.625 where userid = ?", {user});
    site().exec("update mdl_quiz_attempts set sumgrades = 6 where userid = ?", {user});
    site().exec("insert into mdl_quiz_attempts (quiz, userid, sumgrades) values (?, ?, 17)", {quiz.id, user});
    const qint64 deleted = site().value("select min(id) from mdl_user").integer();
    QVERIFY(deleted < user);
    site().exec("update mdl_user set MaHS = ?, deleted = 1 where id = ?", {student, deleted});
    site().exec("insert into mdl_quiz_grades (quiz, userid, grade) values (?, ?, 2)", {quiz.id, deleted});

    Answers answers;
    frmAdmin_TracNghiem window;
    showUp(window);
    answers.expectError("Chưa xác định được học phần");
    window.showTab("results");
    window.page().DoToolBar("units");
    gridOf(window, "frmAdmin_TracNghiem30").setCurrentCell(1, 2);
    gridOf(window, "frmAdmin_TracNghiem31").setCurrentCell(1, 2);
    grab(window, "tests-quizzes");
    answers.give(sites_.path("quiz.xlsx"));
    window.page().DoToolBar("export");
    QVERIFY(lists::readTableFile(sites_.path("quiz.xlsx")).size() > 20 * 6);

    window.showTab("results");
    window.page().DoToolBar("load");
    grab(window, "tests-results");
    const grid::Grid& results = gridOf(window, "frmAdmin_TracNghiem4");
    QStringList shown;
    for (const char* column : {"d1", "d11", "d2", "d3"})
      shown += results.shownText(results.findRow(student), column);
    QCOMPARE(shown, (QStringList{"17", "10.6", "8.5", "8.1"}));

    const QString column = online::componentOf(online::LoadMarkColumns(course().code).first().key);
    const auto mark = [&] { return grades::UnitSheet(course().code, {}, {student}).stored(student, column); };
    const auto before = mark();
    chooseIn(window, "cboDiem", column);
    chooseIn(window, "cboCotChuyen", "d11");
    answers.give(true);
    answers.expectError("lớn hơn 10");
    window.page().DoToolBar("transfer");
    QCOMPARE(mark(), before);
    chooseIn(window, "cboCotChuyen", "d2");
    answers.give(true);
    window.page().DoToolBar("transfer");
    QCOMPARE(mark(), 8.5);
    const QString to = window.findChild<ui::ComboList*>("cboDiem")->currentText();
    QVERIFY(answers.shown.last().contains("\nChuyển: Điểm thang 10\nCột điểm: " + to + '\n'));
    site().exec("update mdl_quiz_grades set grade = 5 where userid = ?", {user});  // marked anew
    answers.give(true);
    window.page().DoToolBar("transfer");
    QCOMPARE(mark(), 4);
    QVERIFY2(answers.shown.last().startsWith("1 dòng"), qPrintable(answers.shown.last()));

    const Replacing decided{.allowed = {student}};
    logInAs("DAOTAO");
    QVERIFY(online::TransferQuizMarks(course().code, column, {{student, 7}}, decided).isEmpty());
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, MaGV, Loai, lock) values (?, ?, ?, '', 1, 1)",
              {class_, course().code, column});
    QCOMPARE(online::TransferQuizMarks(course().code, column, {{student, 3}}, decided).size(), 1);
    QCOMPARE(mark(), 7);
  }

  void whatIsTypedOfAQuizIsAskedAbout() {
    const moodle::Quiz quiz = heldQuiz();
    const qint64 other = site().insert("insert into mdl_quiz (course, name) values (?, 'zz')", {course().id});
    site().exec(
        "insert into mdl_course_modules (course, module, instance, visible) select course, module, ?, 1 from "
        "mdl_course_modules where id = ?",
        {other, quiz.module});
    Answers answers;
    frmAdmin_TracNghiem window;
    showUp(window);
    window.showTab("quizzes");
    window.page().DoToolBar("units");
    grid::Grid &courses = gridOf(window, "frmAdmin_TracNghiem30"),
               &quizzes = gridOf(window, "frmAdmin_TracNghiem31");
    courses.setCurrentCell(1, 2);
    quizzes.setCurrentCell(1, 2);
    auto* intro = window.findChild<QLineEdit*>("intro");
    QTest::keyClicks(intro, " 2");
    const QString typed = intro->text();
    for (const QVariant& saves : {QVariant(), QVariant(true)}) {
      answers.give(saves);
      quizzes.setCurrentCell(2, 2);
      QCOMPARE(quizzes.currentRow(), saves.isValid() ? 2 : 1);
      QCOMPARE(intro->text() == typed, !saves.isValid());
    }
    QCOMPARE(site().value("select intro from mdl_quiz where id = ?", {quiz.id}).text(), typed);
  }

  void graduationSubjectsFindTheirMarks() {
    db().exec("insert into udeNganhdiem (manganh, MaDiem, heso, tendiem, stt) values (?, '12', 1, 'Tin', 99)",
              {major_});
    moodle::registerUnits(major_, {moodle::unitsOfMajor(major_).last().code});
    const QString code = moodle::coursesOf(major_)->last().code, student = class_ + "01";
    QVERIFY(
        online::TransferQuizMarks(code, online::LoadMarkColumns(code)[1].key, {{student, 6.5}}).isEmpty());
    QCOMPARE(grades::markOf(grades::GraduationSheet({student}).line(student).marks, "T212"), 6.5);
  }

  /// Their quiz may be the one of the first sitting, opened again.
  void retakesAreMarkedForWhoHasFailed() {
    db().exec("insert into udeNganhdiem (manganh, MaDiem, heso, tendiem, stt) values (?, '12', 1, 'Tin', 99)",
              {major_});
    const QString unit = course().code, graduation = 'T' + major_ + "12";
    const QString passed = class_ + "01", failed = class_ + "02";
    db().exec("delete from udediem" + major_ + " where mahs in (?, ?)", {passed, failed});
    online::TransferQuizMarks(unit, "KD98", {{passed, 6}, {failed, 6}});
    for (const auto& [code, first, retake] :
         {std::tuple(unit, "KD01", "KD02"), std::tuple(graduation, "TN", "T2")}) {
      QVERIFY(online::TransferQuizMarks(code, first, {{passed, 8}, {failed, 3}}).isEmpty());
      // He hasn't come, so that the quiz still has his old result.
      QVERIFY_THROWS_EXCEPTION(WouldReplace, online::TransferQuizMarks(code, retake, {{failed, 3}}));
      for (const double mark : {6, 7}) {  // marked anew, when he has passed, too
        const QList<online::QuizMark> results{{passed, 8}, {failed, mark}};
        QCOMPARE(online::TransferQuizMarks(code, retake, results, {.allowed = {failed}}),
                 QStringList("Đã đạt, không phải thi lại."));
      }
    }
    const grades::UnitSheet sheet(unit, {}, {passed, failed});
    QCOMPARE(sheet.stored(passed, "KD02"), std::nullopt);
    QCOMPARE(sheet.stored(failed, "KD02"), 7);
    grades::DangKyThiLai({failed}, unit, grades::Repetition::Restudy);
    QVERIFY_THROWS_EXCEPTION(WouldReplace, online::TransferQuizMarks(unit, "KD01", {{failed, 7}}));
    online::TransferQuizMarks(unit, "KD01", {{failed, 2}});
    grades::DangKyThiLai({failed}, unit, grades::Repetition::Restudy);
    for (const double mark : {7, 2})
      QVERIFY_THROWS_EXCEPTION(WouldReplace, online::TransferQuizMarks(unit, "KD01", {{failed, mark}}));
    const grades::GraduationSheet exam({passed, failed});
    QVERIFY(!exam.line(passed).retaken);
    QCOMPARE(grades::markOf(exam.line(failed).marks, "T212"), 7);
  }

  /// Theory and practice have each an exam and a retake.
  void oldResultsOfAPartAreNoNewOnes() {
    const QString unit = course().code, student = class_ + "01";
    db().exec("delete from udediem" + major_ + " where mahs = ?", {student});
    for (const auto& [column, weight] :
         {std::pair("KD05", 0.1), std::pair("KD06", 0.2), std::pair("KD07", 1.1), std::pair("KD08", 1.2)}) {
      db().exec("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)", {column, column, weight});
      db().exec("insert into udeCongThuc (MaCT, MaDiem) select macongthuc, ? from udeHocPhan where mahp = ?",
                {column, unit});
    }
    QVERIFY(online::TransferQuizMarks(unit, "KD05", {{student, 3}}).isEmpty());
    QVERIFY(online::TransferQuizMarks(unit, "KD06", {{student, 4}}).isEmpty());
    QVERIFY_THROWS_EXCEPTION(WouldReplace, online::TransferQuizMarks(unit, "KD07", {{student, 3}}));
    QVERIFY(online::TransferQuizMarks(unit, "KD07", {{student, 4}}).isEmpty());
  }

  void whoStudiesAUnitAgainIsTestedWithItsClass() {
    const QString faculty = class_.left(3),
                  guest = db().value("select max(mahs) from udeHoSoSV where mahs like '10%'").text();
    QVERIFY(!guest.startsWith(faculty));
    db().exec("insert into udeHocLai (mahs, mahp, Malop) values (?, ?, ?)", {guest, course().code, class_});
    site().exec("update mdl_user set mahs = ? where id = (select max(userid) from mdl_quiz_grades)", {guest});
    for (const auto& [user, node] : {std::pair("ADMIN", major_), std::pair("GIAOVU1", class_)}) {
      logInAs(user);
      const QList<moodle::Result> results = moodle::resultsOf(heldQuiz().id, node);
      QCOMPARE(results.last().student.code, guest);
      QVERIFY(results.last().score && !results.last().lastAddress.isEmpty());
    }
    QVERIFY(online::TransferQuizMarks(course().code, "KD98", {{guest, 6.5}}).isEmpty());
  }

  /// From the next cohort on, a major has a new unit of the same name.
  void olderClassesAreTestedInTheirOwnUnit() {
    const moodle::Unit old = freeUnit();
    const QString student = class_ + "01", renewed = "1010998", ended = "1010999";
    for (const QString& code : {renewed, ended})
      db().exec(
          "insert into udeHocPhan (mahp, TenHP, heso, macongthuc) select ?, TenHP, heso, macongthuc from "
          "udeHocPhan where mahp = ?",
          {code, old.code});
    db().exec("update udeNganh_HocPhan set mahp = ? where manganh = ? and mahp = ?",
              {renewed, major_, old.code});
    db().exec("insert into udeLop (Malop, ketthuc) values (?, 1)", {major_ + "19A21"});
    db().exec("insert into udeHocBong (Malop, mahp, lanhb) values (?, ?, 1)", {major_ + "19A21", ended});
    db().exec("delete from udeHocBong where mahp = ? and Malop <> ?", {old.code, class_});
    db().exec("delete from udediem" + major_ + " where mahs = ?", {student});

    Answers answers;
    frmAdmin_TracNghiem window;
    showUp(window);
    window.showTab("courses");
    window.page().DoToolBar("units");
    grid::Grid& units = gridOf(window, "frmAdmin_TracNghiem20");
    QStringList offered;
    for (int row = 1; row <= units.rowCount(); ++row)
      if (units.text(row, "TenHP").startsWith(old.name) && !units.rowKey(row).startsWith('T'))
        offered += units.rowKey(row);
    QCOMPARE(offered, (QStringList{renewed, old.code}));
    units.editCell(units.findRow(old.code), "chon", "1");
    window.page().DoToolBar("register");
    grab(window, "tests-older");

    const QString column = online::LoadMarkColumns(old.code).first().key;
    QVERIFY(online::TransferQuizMarks(old.code, column, {{student, 6.5}}).isEmpty());
    const QString marked = "select max(mahp) from udediem" + major_ + " where mahs = ? and diem = 6.5";
    QCOMPARE(db().value(marked, {student}).text(), old.code);
    logInAs("KHOA2025");
    QVERIFY(!std::ranges::count(moodle::unitsOfMajor(major_), old.code, &moodle::Unit::code));
  }

  void rightsAndScopeHoldInTheRules() {
    const moodle::Quiz quiz = heldQuiz();
    const QList<qint64> account{moodle::accountsUnder(class_).first().id};
    const QString unit = freeUnit().code;
    for (const char* user : {"HIEUTRUONG", "GIAOVU2"}) {
      logInAs(user);
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::PushStudentAccounts({class_ + "01"}));
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::resetPasswords(account));
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::DeleteMoodleAccounts(account));
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::registerUnits(major_, {unit}));
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::enrol(quiz.course, account));
      QVERIFY_THROWS_EXCEPTION(Refusal, store(quiz, quiz));
      QVERIFY_THROWS_EXCEPTION(Refusal, moodle::ResetMoodlePassword("admin"));
    }
    QVERIFY(moodle::accountsUnder({}).isEmpty());
  }

  void aLoginIsTriedBeforeItIsStored() {
    site().exec("alter table mdl_course drop column mahp");
    site().exec("insert into mdl_logstore_standard_log default values");
    const QString right = gSqlLoginTN.database;
    SetSecretConfig("qelServerSql_PasswordTN", "old");
    SetConfig("qelServerSql_PasswordTN", GetConfig("qelServerSql_PasswordTN").chopped(4));
    Answers answers;
    answers.expectError("Hãy nhập lại mật khẩu");
    frmAdmin_TracNghiem window;
    showUp(window);
    grab(window, "tests-connection");
    answers.expectError("Chưa kết nối được");
    window.showTab("accounts");

    const auto connectTo = [&](const QString& database) {
      window.findChild<QLineEdit*>("database")->setText(database);
      window.findChild<QLineEdit*>("password")->setText("bí mật");
      window.findChild<QPushButton*>("connect")->click();
    };
    answers.expectError("Không đúng Data Thi trắc nghiệm");
    connectTo(gSqlLoginDK.database);
    QCOMPARE(GetConfig("qelServerSql_DatabaseTN"), right);
    connectTo(right);
    QCOMPARE(answers.shown.last(), "Kết nối dữ liệu thành công");
    QVERIFY(!GetConfig("qelServerSql_PasswordTN").contains("bí mật"));
    QCOMPARE(online::readLogin(online::Site::Tests).password, "bí mật");
    QCOMPARE(count("mdl_course where mahp is not null"), 0);

    answers.give(true);
    window.page().DoToolBar("cleanup");
    QCOMPARE(count("mdl_logstore_standard_log"), 0);
    answers.give(sites_.path(""));
    window.page().DoToolBar("backup");
    QVERIFY(answers.shown.last().startsWith("Đã sao lưu"));
  }
};

QTEST_MAIN(OnlineTests)
#include "tst_onlinetests.moc"
