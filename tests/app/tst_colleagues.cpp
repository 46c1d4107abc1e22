#include <QCheckBox>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QTest>

#include "app/subsystems.h"
#include "bench/filedriver.h"
#include "data/school/school.h"
#include "rules/administration/onlineregistrations.h"
#include "rules/administration/staffrights.h"
#include "rules/catalog/classes.h"
#include "rules/catalog/classplan.h"
#include "rules/catalog/curriculum.h"
#include "rules/catalog/majors.h"
#include "rules/common/database.h"
#include "rules/common/lookups/fielddictionary.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/session.h"
#include "rules/exams/classexam.h"
#include "rules/exams/examplan.h"
#include "rules/grades/formulas/formularecords.h"
#include "rules/plans/planrows.h"
#include "rules/plans/shares.h"
#include "rules/records/students.h"
#include "sql/columntexts.h"
#include "sql/waiting.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "windows/catalog/classstudyplan.h"
#include "windows/catalog/groupmembers.h"
#include "windows/catalog/roomlist.h"
#include "windows/exams/register/eligibilitylist.h"
#include "windows/records/studentlist.h"
#include "windows/shared/exams/listbuilder.h"
#include "windows/shell/accounts/accountlist.h"

namespace {

const QString kClass = "1010123A21", kTeacher = "1010003";

QString noteOf(const QString& room) {
  return db().value("select GhiChu from udePhongHoc where maPhong = ?", {room}).text();
}

/// While `save` has a change to some of its rows, a colleague empties the table. Nothing comes back, also
/// when the user saves again.
void losesRows(const char* table, const std::function<void()>& save) {
  db().exec(QString("delete from %1").arg(table));
  QString refusal;
  try {
    save();
  } catch (const Overtaken& overtaken) {
    refusal = overtaken.what();
  }
  QVERIFY2(refusal.contains("vừa bị xóa ở máy khác"), table);
  save();
  QCOMPARE(db().value(QString("select count(*) from %1").arg(table)).integer(), 0);
}

/// A colleague moves a student within the major, and his class gets a new one.
void moveAway(const QString& student) {
  ChangeMaHsAll({student}, db().value("select max(Malop) from udeLop where Malop like ? and Malop <> ?",
                                      {student.left(5) + '%', student.left(10)})
                               .text());
  db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, N'Học viên mới')", {NextMaHs(student.left(10))});
}

/// Runs `action` while a colleague stores something: what waits for his lock finds it done.
void whileWaitingFor(const QString& lock, const std::function<void()>& colleague,
                     const std::function<void()>& action) {
  static QString awaited;
  static std::function<void()> meanwhile;
  awaited = lock;
  meanwhile = colleague;
  const QScopedValueRollback<decltype(sql::tellOfLock)> told(sql::tellOfLock,
                                                             [](const sql::Connection&, const QString& name) {
                                                               if (name == awaited && meanwhile)
                                                                 std::exchange(meanwhile, nullptr)();
                                                             });
  action();
  QVERIFY2(!meanwhile, qPrintable(lock));
}

}  // namespace

/// Two clerks have the same list open. What one saved isn't taken back by the other's save, and nobody types
/// for nothing without being told.
class Colleagues : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    addAllCommands();
    currentChoice = [] { return TreeChoice{"ko", "101", "Khoa"}; };
  }
  void init() { useSmallSchool(); }

  void changesOfAListAreJoined() {
    Answers answers;
    TKB_Phong first, second;
    const auto type = [](TKB_Phong& window, const QString& room, const char* column, const QString& text) {
      grid::Grid& grid = window.grid();
      for (int row = 1; row <= grid.rowCount(); ++row)
        if (grid.text(row, "phong") == room) return grid.editCell(row, column, text);
      return false;
    };
    const QString a = first.grid().text(1, "phong"), b = first.grid().text(2, "phong"),
                  c = first.grid().text(3, "phong"), d = first.grid().text(4, "phong");

    // One moves a room and writes notes; the other takes out a room, so that both number the rows anew.
    first.grid().setCurrentCell(4, 2);
    first.DoToolBar("up");
    QVERIFY(type(first, a, "GhiChu", "một"));
    QVERIFY(type(first, b, "GhiChu", "một"));
    first.DoToolBar("save");
    second.grid().setCurrentCell(3, 2);
    answers.give(true);
    second.DoToolBar("del");
    QVERIFY(type(second, d, "GhiChu", "hai"));
    second.DoToolBar("save");
    QVERIFY(!second.hasChanges());
    QCOMPARE(noteOf(a), "một");
    QCOMPARE(noteOf(d), "hai");
    QCOMPARE(second.grid().text(1, "GhiChu"), "một");

    // Both write into the same cell: the one who saves last is told, and keeps what else was typed.
    first.DoToolBar("load");
    QVERIFY(type(first, a, "GhiChu", "ba"));
    first.DoToolBar("save");
    QVERIFY(type(second, a, "GhiChu", "bốn"));
    QVERIFY(type(second, b, "GhiChu", "năm"));
    answers.expectError("Dòng 1: Ghi chú");
    second.DoToolBar("save");
    QVERIFY(second.hasChanges());
    QCOMPARE(noteOf(a), "ba");
    second.DoToolBar("save");
    QCOMPARE(noteOf(a), "ba");
    QCOMPARE(noteOf(b), "năm");
  }

  void unitsOfACurriculum() {
    const auto unitsOf = [](const catalog::Curriculum& curriculum, const QString& added) {
      QList<catalog::StudiedUnit> units{{added, 1, 1, {}}};
      for (const sql::Row row : curriculum.units)
        units.append({row.text("mahp"), row.integer("HocKy"), int(units.size()) + 1,
                      row.text("tuChon").split(',', Qt::SkipEmptyParts)});
      return units;
    };
    catalog::Curriculum first = catalog::loadCurriculum("10101"), second = first;
    QList<catalog::Component> none;
    catalog::saveCurriculum(first, unitsOf(first, "1020001"), none);
    catalog::saveCurriculum(second, unitsOf(second, "1020002"), none);
    const catalog::Curriculum stored = catalog::loadCurriculum("10101");
    QVERIFY(stored.units.find("mahp", "1020001") >= 0 && stored.units.find("mahp", "1020002") >= 0);

    // Deleting a unit doesn't make the window forget what it had read of the others.
    db().exec("update udeNganh_HocPhan set HocKy = 9 where manganh = '10101' and mahp = ?",
              {second.units.row(1)["mahp"]});
    const QList<catalog::StudiedUnit> before = unitsOf(second, "1020002").mid(1);
    catalog::deleteFromCurriculum(second, second.units.row(0).text("mahp"), catalog::Marks::Keep);
    catalog::saveCurriculum(second, before.mid(1), none);
    QCOMPARE(catalog::loadCurriculum("10101").units.find("HocKy", 9) >= 0, true);
  }

  void formulaOfMarks() {
    const QString formula = db().value("select min(mact) from udeCongThuc").text().trimmed();
    const grades::FormulaEntries seen = grades::LoadCongThuc(formula);
    grades::FormulaEntries first = seen, second = seen;
    first.rows.last().pattern = "0.00";
    grades::SaveCongThuc(formula, first, seen);
    QVERIFY_THROWS_EXCEPTION(Refusal, grades::SaveCongThuc(formula, second, seen));
    QCOMPARE(grades::LoadCongThuc(formula).rows.last().pattern, "0.00");
  }

  void captionsOfFields() {
    const auto first = lookups::loadFields(lookups::Records::Students).first().fields;
    lookups::Field caption = first[1], note = first[1];
    caption.caption = "Mới";
    note.note = "bổ sung";
    for (const lookups::Field& now : {caption, note}) {
      QList<Edited<lookups::Field>> edit{{first[1], now}};
      lookups::saveFields(edit, lookups::Records::Students);
    }
    const sql::Recordset stored =
        db().query("select TenGoi, BoSung from udeSysFields where ID = ?", {first[1].id});
    QCOMPARE(stored.first().text(0) + stored.first().text(1), "Mớibổ sung");
  }

  void planOfAClass() {
    const QList<catalog::PlanUnit> seen = catalog::loadClassPlan(kClass);
    QList<catalog::PlanUnit> first = seen, second = seen;
    first[0].terms = {2};
    second[1].terms = {3};
    catalog::saveClassPlan(kClass, first, false, seen);
    catalog::saveClassPlan(kClass, second, false, seen);
    QCOMPARE(catalog::loadClassPlan(kClass)[0].terms, QSet<int>{2});
    QCOMPARE(catalog::loadClassPlan(kClass)[1].terms, QSet<int>{3});
    second[0].terms = {4};
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveClassPlan(kClass, second, false, seen));

    udeHocBong window({"lo", kClass});
    const QString gone = seen[0].code;
    const int row = window.plan().findRow(gone);
    QVERIFY(window.plan().editCell(row, "L5", "1"));
    catalog::Curriculum curriculum = catalog::loadCurriculum(kClass.left(5));
    catalog::deleteFromCurriculum(curriculum, gone, catalog::Marks::Keep);
    Answers answers;
    answers.give(false);
    answers.expectError("vừa bị xóa ở máy khác");
    window.DoToolBar("save");
    QCOMPARE(window.plan().findRow(gone), 0);
    QCOMPARE(
        db().value("select count(*) from udeHocBong where Malop = ? and mahp = ?", {kClass, gone}).integer(),
        1);  // it has marks

    db().exec("delete from udeLop where Malop = ?", {kClass});
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveClassPlan(kClass, first, false, first));
  }

  void deletedRowsDontComeBack() {
    const exams::PlannedExam exam = exams::loadExamPlan({.classesUnder = kClass}).value(0);
    QList<Edited<exams::PlannedExam>> plan{{exam, exam}};
    plan[0].now.note = "một";
    exams::saveExamPlan(plan, {});
    plan[0].seen = plan[0].now;
    plan[0].now.note = "hai";
    losesRows("udeKhoaThi", [&] { exams::saveExamPlan(plan, {}); });
    plan[0].now.note = "ba";  // planned anew
    exams::saveExamPlan(plan, {});

    exams::ListChanges list{.written = {{.now = {.student = kClass + "01", .room = "A"}}}};
    const exams::ClassExamKey key{kClass, exam.unit, "KD01"};
    exams::saveClassExam(key, list, exams::ListDuty::All);
    list.written[0].seen = list.written[0].now;
    list.written[0].now.note = "một";
    losesRows("udeKhoaThiCT", [&] { exams::saveClassExam(key, list, exams::ListDuty::All); });

    const plans::Split shared = plans::loadSplit(
        db().value("select top 1 makh from udeTKB_GV where makh in (select ID from udeTKB)").integer());
    Edited<plans::Split> split{shared, shared};
    split.now.shares[0].theory += 1;
    losesRows("udeTKB_GV", [&] { plans::saveSplit(split); });
  }

  void membersOfAGroup() {
    const QString group = db().value("select top 1 malopHP from udeLopHocPhan order by ID").text().trimmed();
    catalog::Nhom_DangKy(group, {kClass + "01"});
    Nhom_QuaTrinh first({.kind = "nh", .code = group}), second({.kind = "nh", .code = group});
    const auto stored = [&](const char* column) {
      return db()
          .value(QString("select %1 from udeLopHocPhanCT where malopHP = ? and mahs = ?").arg(column),
                 {group, kClass + "01"})
          .text()
          .trimmed();
    };
    const int row = first.grid().findRow(kClass + "01");
    QVERIFY(first.grid().editCell(row, "quatrinh", "Chăm"));
    QVERIFY(second.grid().editCell(row, "Ghichu", "vắng"));
    QCOMPARE(stored("quatrinh"), "Chăm");
    QCOMPARE(stored("Ghichu"), "vắng");
    QCOMPARE(second.grid().text(row, "quatrinh"), "Chăm");
    Answers answers;
    QVERIFY(first.grid().editCell(row, "quatrinh", "Khá"));
    answers.expectError("Quá trình học tập: \"Khá\"");
    QVERIFY(second.grid().editCell(row, "quatrinh", "Lười"));
    QCOMPARE(stored("quatrinh"), "Khá");
    catalog::Nhom_XoaDangKy(group, {kClass + "01"});
    answers.expectError("không còn trong nhóm");
    first.grid().editCell(row, "quatrinh", "Giỏi");
  }

  void nobodyIsLeftWithoutHisClass() {
    const QString other = "1010124A21", mover = other + "01";
    const auto inClass = [](const QString& classCode) {
      return db().value("select count(*) from udeHoSoSV where mahs like ?", {classCode + '%'}).integer();
    };
    const auto moveIn = [&] {
      db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {kClass + "ZZ", mover});
    };
    db().exec("delete from udeChiTietHP");
    whileWaitingFor("marks 10101", moveIn, [] { catalog::deleteClass(kClass); });
    QCOMPARE(inClass(kClass), 0);

    useSmallSchool();
    db().exec("delete from udeChiTietHP");
    whileWaitingFor("marks 10101", moveIn, [] { catalog::deleteMajor("10101"); });
    QCOMPARE(inClass("10101"), 0);

    useSmallSchool();
    const auto deleted = [] { db().exec("delete from udeLop where Malop = ?", {kClass}); };
    whileWaitingFor("students " + kClass, deleted, [&] {
      QVERIFY_THROWS_EXCEPTION(Refusal, records::moveStudents({mover}, kClass, records::kStudentList));
    });
    QCOMPARE(db().value("select count(*) from udeHoSoSV where mahs = ?", {mover}).integer(), 1);
  }

  void whoDeletesAMovedStudentIsTold() {
    const QString code = kClass + "01";
    db().exec("delete from udeChiTietHP");
    const qint64 id = db().value("select ID from udeHoSoSV where mahs = ?", {code}).integer();
    moveAway(code);
    const QStringList refused = records::deleteStudents({{id, code}});
    QVERIFY2(refused.value(0).contains(code + " vừa được chuyển lớp"), qPrintable(refused.join('\n')));
    QCOMPARE(db().value("select count(*) from udeHoSoSV where ID = ?", {id}).integer(), 1);
  }

  void aPostponedExamKeepsItsNewDay() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = exams::loadExamPlan({.classesUnder = kClass}).value(0).unit;
    TaoKhoathi list({{kClass + "01", kClass + "02"}, kClass, unit, "KD01"});
    list.grid().editCell(1, "Phong", "A101");
    list.findChild<ui::DateBox*>()->setDate(kSmallSchoolDay);
    list.DoToolBar("save");
    const QDate newDay = kSmallSchoolDay.addDays(7);
    db().exec("update udeKhoaThi set ngaythi = ? where ID = (select max(ID) from udeKhoaThi)", {newDay});
    for (const char* note : {"một", "hai"}) {
      list.grid().editCell(1, "GhiChu", note);
      list.DoToolBar("save");
    }
    QCOMPARE(exams::findClassExam({kClass, unit, "KD01"})->date, newDay);
  }

  void whoIsListedAgainStaysThere() {
    Answers answers;
    db().exec("delete from udeMienThi");
    const QString unit = exams::loadExamPlan({.classesUnder = kClass}).value(0).unit;
    const QStringList students{kClass + "01", kClass + "02"};
    const auto candidates = [&] {
      return exams::candidatesOf(exams::findClassExam({kClass, unit, "KD01"})->id, unit).size();
    };
    TaoKhoathi list({students, kClass, unit, "KD01"});
    for (const int row : {1, 2}) list.grid().editCell(row, "Phong", "A101");
    list.DoToolBar("save");
    list.grid().setCurrentCell(2, 1);
    for (const char* tool : {"del", "save"}) list.DoToolBar(tool);
    QCOMPARE(candidates(), 1);
    exams::ListChanges again{.written = {{.now = {.student = students[1], .room = "A101"}}}};
    exams::saveClassExam({kClass, unit, "KD01"}, again, exams::ListDuty::All);
    list.DoToolBar("save");
    QCOMPARE(candidates(), 2);
  }

  void bothBeginTheNextExam() {
    const exams::ClassExamKey key{kClass, exams::loadExamPlan({.classesUnder = kClass}).value(0).unit,
                                  "KD01"};
    exams::ListChanges list{.written = {{.now = {.student = kClass + "01", .room = "A"}}}};
    const qint64 exam = exams::saveClassExam(key, list, exams::ListDuty::All);
    whileWaitingFor(
        QString("exam %1").arg(exam),
        [&] { db().exec("update udeKhoaThi set tcThi = 1 where ID = ?", {exam}); },
        [&] { exams::tickAsHeld(key, exam, exams::ListDuty::All); });
  }

  /// One moves a student whom the other's list shows, and adds another.
  void aRemarkReachesNobodyElse() {
    const QString group = db().value("select top 1 malopHP from udeLopHocPhan order by ID").text().trimmed();
    const QString code = kClass + "01", other = kClass + "02";
    catalog::Nhom_DangKy(group, {code, other});
    Answers answers;
    Nhom_QuaTrinh list({.kind = "nh", .code = group});
    list.show();
    const QString name = GetHoSoSV(code).name;
    moveAway(code);
    answers.expectError(code + " vừa được chuyển lớp");
    list.grid().editCell(list.grid().findRow(code), "quatrinh", "Giỏi");
    const auto good = [] {
      return sql::textsIn(db().query("select mahs from udeLopHocPhanCT where quatrinh = N'Giỏi'"));
    };
    QCOMPARE(good(), QStringList());

    // A pasted column reaches the others.
    list.grid().editCells(
        {{list.grid().findRow(code), "quatrinh", "Giỏi"}, {list.grid().findRow(other), "quatrinh", "Giỏi"}});
    QCOMPARE(good(), QStringList(other));
    QVERIFY2(answers.shown.last().contains("vừa được chuyển lớp hoặc bị xóa ở máy khác: " + name),
             qPrintable(answers.shown.last()));
  }

  /// The same happens to whom a clerk has put into the clipboard, while a question is still open, too.
  void theClipboardReachesNobodyElse() {
    const QString group = db().value("select top 1 malopHP from udeLopHocPhan order by ID").text().trimmed();
    const QString code = kClass + "01", other = kClass + "02";
    const auto members = [&] {
      return db().value("select count(*) from udeLopHocPhanCT where malopHP = ?", {group}).integer();
    };
    const qint64 before = members();
    gClipSV.clear();
    AddClipList({code, other});
    struct : Answers {
      std::function<void()> meanwhile;
      bool question(const QString& title, const QString& text) override {
        if (meanwhile) std::exchange(meanwhile, {})();
        return Answers::question(title, text);
      }
    } answers;
    answers.meanwhile = [&] { moveAway(code); };
    answers.give(true);
    QVERIFY_THROWS_EXCEPTION(
        Refusal, CommandRegistry::instance().find("nh_add")->action({.kind = "nh", .code = group}));
    QCOMPARE(members(), before);

    udeListHosoSV list({"lo", "1010124A21", "lớp"});
    answers.give(true);
    answers.give(true);
    answers.expectError("(" + code + "): không còn hồ sơ này");
    list.DoToolBar("clipmove");
    QVERIFY(gClipSV.isEmpty());
    QCOMPARE(db().value("select count(*) from udeHoSoSV where mahs in (?, ?)", {code, other}).integer(), 0);
  }

  /// Their windows read results anew when they find the row of a tool.
  void theRowOfAToolFollowsWhatItStores() {
    struct : Answers {
      static qint64 rows() {
        return db().value("select count(*) from udeGiamSat where NoiDung like N'%Xóa một phòng'").integer();
      }
      QList<qint64> told;
      bool question(const QString& title, const QString& text) override {
        told += rows();
        return Answers::question(title, text);
      }
    } answers;
    TKB_Phong rooms;
    rooms.grid().setCurrentCell(1, 2);
    answers.give(true);
    rooms.DoToolBar("del");
    QCOMPARE(answers.told, QList<qint64>{0});
    rooms.grid().setCurrentCell(0, 0);
    answers.expectError("Chọn một dòng");
    rooms.DoToolBar("del");
    QCOMPARE(answers.rows(), 2);
  }

  void whoComesBackToHisWindowWaitsForNoServer() {
    static bool isAway, waited;
    struct Line : bench::FileDriver {
      using FileDriver::FileDriver;
      sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
        if (isAway) lose();
        return FileDriver::run(command, result);
      }
      bool isAlive() override { return !isAway; }
      static void lose() {
        waited = waited || !sql::isUnasked;
        throw sql::Error(sql::Error::Kind::ConnectionLost, "away");
      }
    };
    const QTemporaryDir folder;
    const sql::Login login{sql::kEmbeddedServer, folder.filePath("school.db")};
    db().copyTo(login.database);
    isAway = waited = false;
    useConnection(std::make_unique<sql::Connection>(login, [](const sql::Login& to) {
      if (isAway) Line::lose();
      return std::make_unique<Line>(to);
    }));
    logInAs("ADMIN");
    Answers answers;
    ude_DKDT list({"lo", kClass});
    list.show();
    list.hide();
    isAway = true;
    list.show();
    QVERIFY(!waited);
    QVERIFY_THROWS_EXCEPTION(sql::Error, list.DoToolBar("in"));
    QVERIFY(waited);
    isAway = false;
  }

  void notesOfTwoCallsInOneMoment() {
    const QTemporaryDir folder;
    gSqlLogin = {sql::kEmbeddedServer, folder.filePath("school.db")};
    gDataTuyenSinh = "admissions.db";
    sql::Connection::createFile(folder.filePath(gDataTuyenSinh));
    school::createOutside(dbTuyenSinh(), "admissions");
    const qint64 id = dbTuyenSinh().insert("insert into rozedor_Registration (LastName) values (N'Hoa')");
    const auto save = [id](const char* note) {
      QList<administration::RegistrationEdit> edits{{id, "Lienhe1", "Hoa", "", note}};
      administration::saveRegistrations(edits);
    };
    const auto second = [&] { QVERIFY_THROWS_EXCEPTION(Overtaken, save("Gọi lại")); };  // tells of the first
    whileWaitingFor("registrations", std::bind(save, "Bận"), second);
    QCOMPARE(dbTuyenSinh().value("select Lienhe1 from rozedor_Registration").text(), "Bận\nGọi lại");
  }

  void accountsAndRights() {
    db().exec("update udeHosoGV set account = '', matkhau = '', Pass = '' where mahs = ?", {kTeacher});
    sysGV window("101");
    const int row = window.accounts().findRow(kTeacher);
    db().exec("update udeHosoGV set account = 'MOI', matkhau = 'x', Pass = 'y' where mahs = ?", {kTeacher});
    QVERIFY(window.accounts().editCell(row, "TKB", window.accounts().isChecked(row, "TKB") ? "0" : "1"));
    window.DoToolBar("save");
    const sql::Recordset person =
        db().query("select account, matkhau, Pass from udeHosoGV where mahs = ?", {kTeacher});
    QCOMPARE(person.first().text(0) + person.first().text(1) + person.first().text(2), "MOIxy");
    QCOMPARE(window.accounts().text(row, "account"), "MOI");
    db().exec("update udeHosoGV set account = 'NUA' where mahs = ?", {kTeacher});
    Answers answers;
    answers.expectError("Tài khoản: \"NUA\"");
    QVERIFY(window.accounts().editCell(row, "account", "KHAC"));
    window.DoToolBar("save");

    const administration::StaffRights seen = administration::loadRights(kTeacher);
    administration::StaffRights first = seen;
    first.bits["ql_khac"] = 2;
    administration::saveRights(kTeacher, first, seen);
    QVERIFY_THROWS_EXCEPTION(Refusal, administration::saveRights(kTeacher, seen, seen));
  }
};

QTEST_MAIN(Colleagues)
#include "tst_colleagues.moc"
