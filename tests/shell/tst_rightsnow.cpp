#include <QTemporaryDir>
#include <QTest>

#include "app/subsystems.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/records/students.h"
#include "sql/action.h"
#include "sql/columntexts.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/schoolfile.h"
#include "tests/support/smallschool.h"
#include "widgets/ribbon.h"
#include "windows/records/studentlist.h"
#include "windows/shell/main/mainwindow.h"

namespace {

const QString kClass = "1010123A21";

/// Writes a note in the list of a class.
void editStudent() {
  const sql::Recordset seen =
      db().query(records::selectRecords("udeHoSoSV") + " where mahs like ?", {kClass + '%'});
  sql::Recordset now = seen;
  now.set(0, "GhiChu", now.row(0).text("GhiChu") + "!");
  records::saveStudents(kClass, {"udeHoSoSV", seen, now, {0}}, records::Order::Leave);
}

}  // namespace

/// What ADMIN changes at one workstation acts at once at the others, where the list stands open and
/// everything was read minutes ago.
class RightsNow : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    const sql::Login login{sql::kEmbeddedServer, folder_->filePath("school.db")};
    QVERIFY(QFile::copy(schoolFile(400), login.database));
    useConnection(std::make_unique<sql::Connection>(login));
    administrators_ = std::make_unique<sql::Connection>(login);
  }
  void cleanup() {
    administrators_.reset();
    useConnection(smallSchool());  // lets go of the file
  }

  void whoeverWritesIsJudgedByWhatStands_data() {
    QTest::addColumn<QString>("account");
    QTest::addColumn<QString>("change");
    const auto add = [](const char* name, const char* account, const char* change) {
      QTest::newRow(name) << account << change;
    };
    add("records of the class locked", "GIAOVU1",
        "update udeLop set KhoaHoso = 1 where Malop = '1010123A21'");
    add("right on the field taken", "GIAOVU1",
        "update udeSysFields set listacc = '' where TenField = 'GhiChu'");
    add("right on the list taken", "GIAOVU1", "delete from udeRights where menukey = 'ql_sv'");
    add("another scope", "GIAOVU1", "update udeHosoGV set accountRight = '102' where account = 'GIAOVU1'");
    add("no account any more", "GIAOVU1", "update udeHosoGV set account = '' where account = 'GIAOVU1'");
    add("record deleted", "GIAOVU1", "delete from udeHosoGV where account = 'GIAOVU1'");
    add("no longer the administrator", "ADMIN", "update udeHosoGV set account = 'X' where account = 'ADMIN'");
  }
  void whoeverWritesIsJudgedByWhatStands() {
    QFETCH(const QString, account);
    QFETCH(const QString, change);
    logInAs(account);
    editStudent();
    QVERIFY(administrators_->exec(change) > 0);
    QVERIFY_THROWS_EXCEPTION(Refusal, editStudent());
  }

  /// Before he writes he is judged by what was read; reading the list anew brings what he was just given.
  void aNewRightCountsOnceTheListIsReadAnew() {
    const auto give = [this](const QString& staff) {
      administrators_->exec("update udeSysFields set listacc = ? where TenField = 'GhiChu'", {staff});
    };
    give("");
    logInAs("GIAOVU1");
    Answers answers;
    udeListHosoSV list({"lo", kClass, "Lớp"});
    answers.expectError("Bạn chưa được cấp quyền");
    QVERIFY(!list.grid().editCell(1, "GhiChu", "x"));
    give(gMaHs);
    list.DoToolBar("refresh");
    QVERIFY(list.grid().editCell(1, "GhiChu", "x"));
    list.DoToolBar("save");
  }

  /// Of a whole class each statement is sent once.
  void judgingAClassCostsNoMore() {
    logInAs("GIAOVU1");
    const QStringList students =
        sql::codesIn(db().query("select mahs from udeHoSoSV where mahs like '101%'"));
    const auto cost = [&](const QStringList& judged) {
      const sql::Action action;
      const sql::Transaction transaction(db());
      const qint64 before = db().statementCount();
      for (const QString& student : judged)
        if (!mayChange(student) || !IsFieldVisible("GhiChu", "udeHoSoSV", student)) return qint64(-1);
      return db().statementCount() - before;
    };
    QVERIFY(students.size() > 50);
    QCOMPARE(cost(students), cost(students.first(1)));
  }

  /// The record's number stays, whatever else is changed in it.
  void userIsKnownByHisRecord() {
    logInAs("GIAOVU1");
    administrators_->exec(
        "update udeHosoGV set account = 'MOI', mahs = '1029999', Hoten = N'Lê Thị Mới' where account = "
        "'GIAOVU1'");
    administrators_->exec("insert into udeRights (mahs, menukey, quyen) values ('1029999', 'ql_phong', 4)");
    QCOMPARE(GetRight("ql_phong"), Right::Delete);
    QCOMPARE(gNhanVien + gMaHs + gHoTen, "MOI1029999Lê Thị Mới");
  }

  /// Trees don't move under anybody's hands; who was just given a class, or a faculty, asks for it.
  void whoReadsTheTreeAnewHasWhatHeWasGiven() {
    addAllCommands();
    logInAs("GV10103");
    udeMain window;
    window.begin();
    const QStringList classes =
        sql::codesIn(db().query("select Malop from udeLop where Malop like '102%' and ketthuc = 0"));
    const QString &given = classes.first(), &ofFaculty = classes.last();
    const auto isInTree = [&](const QString& code) {
      try {
        window.left().FindTreeNode(code);
        return true;
      } catch (const Refusal&) {
        return false;
      }
    };
    const auto commands = [&] { return window.findChild<ui::Ribbon*>()->tabs().size(); };
    QVERIFY(!isInTree(given) && !isInTree(ofFaculty));
    administrators_->exec("update udeLop set MaGV = ? where Malop = ?", {gMaHs, given});
    press(window.left(), "Đọc lại cây");
    QVERIFY(isInTree(given));

    const qsizetype asTeacher = commands();
    administrators_->exec("update udeHosoGV set accountRight = '102' where mahs = ?", {gMaHs});
    press(window.left(), "Đọc lại cây");
    QVERIFY(isInTree(ofFaculty) && commands() > asTeacher);
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  std::unique_ptr<sql::Connection> administrators_;
};

QTEST_MAIN(RightsNow)
#include "tst_rightsnow.moc"
