#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

#include "rules/common/lookups/people.h"
#include "rules/common/session.h"
#include "rules/online/portal/requests.h"
#include "rules/online/portal/rounds.h"
#include "sql/columntexts.h"
#include "tests/online/sites.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "windows/online/requests/portalwindow.h"
#include "windows/online/surveys/roundlist.h"
#include "windows/online/surveys/surveywindow.h"

class Portal : public QObject {
  Q_OBJECT
  Sites sites_;

  static sql::Connection& portal() { return dbDangKy(); }
  static int count(const QString& from) { return rowsIn(portal(), from); }

 private slots:
  void init() { sites_.renew(); }

  void aRoundIsPutTogether() {
    Answers answers;
    frmAdmin_KhaoSat window;
    showUp(window);
    const auto type = [&](const char* box, const QString& text) {
      window.findChild<QLineEdit*>(box)->setText(text);
    };
    type("txtHoi", "Bạn đến trường bằng gì?");
    type("txtTraLoi1", "Xe buýt");
    type("txtTraLoi7", "Khác");
    window.page().DoToolBar("save");
    window.page().DoToolBar("save");
    window.page().DoToolBar("copy");
    window.page().DoToolBar("save");
    grab(window, "survey-bank");
    const QList<surveys::Question> made = surveys::LoadNganHangCauHoi("KS01").last(2);
    QCOMPARE(made[1].text, "*: " + made[0].text);
    for (const surveys::Question& question : made) {
      QCOMPARE(question.answers.size(), 2);
      QVERIFY(question.answers[1].isOther);
    }

    window.showTab("rounds");
    window.page().DoToolBar("rounds");
    auto* rounds = window.findChild<frmAdmin_Khaosat_Dot*>();
    rounds->DoToolBar("add");
    rounds->grid().editCell(3, "Dotkhaosat", "Đi lại");
    rounds->grid().editCell(3, "listCauHoi", "2,,999");
    rounds->grid().editCell(1, "ngayBD", "");
    grab(*rounds, "survey-roundlist");
    answers.give(true);
    QVERIFY(rounds->close());
    QCOMPARE(count("KS_DotKhaoSat where NgayBD is not null"), 2);

    chooseIn(window, "CboDot", "Đi lại");
    grid::Grid& bank = gridOf(window, "GridKhaosatGridNganHang2");
    bank.setCurrentCell(bank.findRow(QString::number(made[0].number)), 1);
    window.page().DoToolBar("add");
    window.page().DoToolBar("add");
    QCOMPARE(answers.shown.last(), "Đã có câu hỏi này trong đợt khảo sát");
    window.page().DoToolBar("run");
    grab(window, "survey-rounds");
    gridOf(window, "GridKhaosatGrid2").setCurrentCell(1, 1);
    window.page().DoToolBar("remove");
    QCOMPARE(
        portal().value("select listCauHoi from KS_DotKhaoSat where ID = ?", {surveys::currentRound()}).text(),
        QString("999,%1").arg(made[0].number));
  }

  /// It is corrected after its first save, while an old one is marked in the list.
  void aNewQuestionReplacesNoOldOne_data() {
    QTest::addColumn<QString>("tool");
    for (const char* tool : {"new", "copy"}) QTest::newRow(tool) << tool;
  }
  void aNewQuestionReplacesNoOldOne() {
    QFETCH(QString, tool);
    Answers answers;
    frmAdmin_KhaoSat window;
    showUp(window);
    const auto texts = [] {
      QStringList all;
      for (const surveys::Question& one : surveys::LoadNganHangCauHoi("KS01")) all += one.text;
      return all;
    };
    const QStringList before = texts();
    grid::Grid& list = gridOf(window, "GridKhaosatGrid1");
    auto* text = window.findChild<QLineEdit*>("txtHoi");
    list.setCurrentCell(1, 1);
    window.page().DoToolBar("new");
    list.setCurrentCell(1, 1);
    QCOMPARE(text->text(), before[0]);
    window.page().DoToolBar(tool);
    text->setText("Bạn ở đau?");
    answers.give(QVariant());
    list.setCurrentCell(1, 1);  // and goes on with the new one
    window.page().DoToolBar("save");
    text->setText("Bạn ở đâu?");
    window.page().DoToolBar("save");
    QCOMPARE(texts(), before + QStringList("Bạn ở đâu?"));
  }

  void whatWasAnsweredIsNotDeleted() {
    const int round = surveys::currentRound();
    surveys::Question asked = surveys::LoadCauHoiDot(round).first();
    asked.text = "khác";
    asked.answers.last().text.clear();
    const auto save = [&, read = surveys::LoadCauHoiDot(round).first()] {
      Edited<surveys::Question> question{read, asked};
      surveys::SaveCauHoi(question, {.allowed = {"Câu hỏi"}});
    };
    QVERIFY_THROWS_EXCEPTION(Refusal, save());
    QVERIFY_THROWS_EXCEPTION(Refusal, surveys::DeleteCauHoi(asked.number));
    QVERIFY_THROWS_EXCEPTION(Refusal, surveys::deleteRound(round));
    QVERIFY(surveys::LoadCauHoiDot(round).first().text != asked.text);

    portal().exec("delete from KS_KhaoSat");
    save();
    QCOMPARE(surveys::LoadCauHoiDot(round).first().answers.size(), asked.answers.size() - 1);
    surveys::DeleteCauHoi(asked.number);
    QVERIFY_THROWS_EXCEPTION(Refusal, save());  // and doesn't ask it anew
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, save());
    QVERIFY_THROWS_EXCEPTION(Refusal, surveys::deleteRound(round));
    QVERIFY_THROWS_EXCEPTION(Refusal, surveys::setCurrentRound(0));
  }

  void whatWasAnsweredIsRewordedOnlyAfterAQuestion() {
    Answers answers;
    frmAdmin_KhaoSat window;
    showUp(window);
    const int round = surveys::currentRound();
    const surveys::Question asked = surveys::LoadCauHoiDot(round).first();
    const auto words = [&] {
      const surveys::Question now = surveys::LoadCauHoiDot(round).first();
      return now.text + '|' + now.answers.first().text;
    };
    grid::Grid& list = gridOf(window, "GridKhaosatGrid1");
    list.setCurrentCell(list.findRow(QString::number(asked.number)), 1);
    for (const char* box : {"txtHoi", "txtTraLoi1"}) {
      const QString before = words();
      window.findChild<QLineEdit*>(box)->setText("Lời mới");
      answers.give(false);
      window.page().DoToolBar("save");
      QCOMPARE(words(), before);
      answers.give(true);
      window.page().DoToolBar("save");
      QVERIFY(words() != before);
    }
    QCOMPARE(words(), "Lời mới|Lời mới");
    window.page().DoToolBar("save");
    QCOMPARE(answers.shown.size(), 4);
  }

  void answersComeOutInPerCent() {
    Answers answers;
    frmAdmin_KhaoSat window;
    showUp(window);
    window.showTab("statistics");
    grab(window, "survey-statistics");
    const grid::Grid& all = gridOf(window, "GridKhaosatGrid3");
    double shares = 0;
    for (int row = 2; all.rowLevel(row) != grid::Heading; ++row) shares += all.number(row, "Ptram");
    QCOMPARE(shares, 100.0);

    const surveys::Section section = surveys::LoadLopHPDot().first();
    portal().exec("delete from KS_KhaoSat where malopHP = ?", {section.code});
    for (const auto& [question, answer, text] :
         {std::tuple(1, 1, "1"), {1, 1, "1"}, {1, 1, "0"}, {1, 2, "0"}, {4, 0, "Hay"}})
      portal().exec(
          "insert into KS_KhaoSat (ID_DotKhaoSat, maCauHoi, MaTraLoi, Traloi, MaGV, malopHP) values (?, ?, "
          "?, ?, ?, ?)",
          {section.round, question, answer, text, section.teacher, section.code});
    window.showTab("sections");
    window.page().DoToolBar("load");
    grid::Grid& sections = gridOf(window, "TreeListLopHP");
    emit sections.activated(2, 2);
    grab(window, "survey-sections");
    const grid::Grid& own = gridOf(window, "GridKhaosatGrid4");
    QStringList lines;
    for (int row = 2; row <= 4; ++row)
      lines +=
          own.shownText(row, "Ts") + '|' + own.shownText(row, "chon") + '|' + own.shownText(row, "Ptram");
    QCOMPARE(lines, (QStringList{"3|2|66.67", "1||", "||"}));
    QCOMPARE(own.text(own.rowCount(), "noidungTL"), "Hay");

    answers.give(true);  // in place of the earlier round
    sections.chooseItem(1, "chon", {"Việc làm sau tốt nghiệp", "2"});
    window.page().DoToolBar("save");
    QCOMPARE(surveys::LoadLopHPDot().first().round, 2);
    QCOMPARE(surveys::LoadLopHPDot().last().round, section.round);
    sections.setCurrentCell(2, "chon");
    answers.give(true);
    window.page().DoToolBar("copy");
    window.page().DoToolBar("save");
    QCOMPARE(count("LopHocPhan where isnull(DotKhaoSat, 0) <> 2"), 0);
  }

  void whatAColleagueGaveASectionStays() {
    Answers answers;
    frmAdmin_KhaoSat window;
    window.showTab("sections");
    grid::Grid& sections = gridOf(window, "TreeListLopHP");
    const QString first = sections.rowKey(2), last = sections.rowKey(sections.rowCount());
    const auto stored = [](const QString& section) {
      return portal()
          .value("select concat(rtrim(MaGV), '|', DotKhaoSat) from LopHocPhan where malopHP = ?", {section})
          .text();
    };
    portal().exec("update LopHocPhan set MaGV = '1010003', DotKhaoSat = 1");
    window.page().DoToolBar("load");
    portal().exec("update LopHocPhan set MaGV = '1020001'");
    sections.chooseItem(2, "chon", {"Việc làm sau tốt nghiệp", "2"});
    window.page().DoToolBar("save");
    QCOMPARE(stored(first), "1020001|2");
    QCOMPARE(sections.code(2, "gvcn"), "1020001");

    portal().exec("update LopHocPhan set DotKhaoSat = 1");
    sections.chooseItem(2, "chon", {});
    sections.chooseItem(sections.rowCount(), "chon", {"Việc làm sau tốt nghiệp", "2"});
    answers.expectError("Đợt khảo sát");
    window.page().DoToolBar("save");
    QVERIFY(window.page().hasChanges());
    QCOMPARE(stored(last), "1020001|1");
    window.page().DoToolBar("save");
    QCOMPARE(stored(first) + ' ' + stored(last), "1020001|1 1020001|2");

    // Two may have given a round to all sections: that takes no statements for each.
    QList<Edited<surveys::Section>> edits;
    for (const surveys::Section& section : surveys::LoadLopHPDot()) {
      edits += {section, section};
      edits.last().now.round = 3 - section.round;
    }
    portal().exec("update LopHocPhan set DotKhaoSat = null");
    const auto before = portal().statementCount();
    QVERIFY_THROWS_EXCEPTION(Overtaken, surveys::SaveLopHPDot(edits));
    QVERIFY(portal().statementCount() - before < edits.size());
  }

  void anEmptyPortalGetsItsTables() {
    sql::Connection::createFile(sites_.path("empty.db"));
    db().exec("delete from udeTieuthuc where ma like 'KS%'");
    online::connectTo(online::Site::Portal, {sql::kEmbeddedServer, sites_.path("empty.db")});
    logInAs("HIEUTRUONG");
    surveys::UpdateKhaoSatSchema();
    QVERIFY(portal().tables().isEmpty());
    logInAs("ADMIN");
    for (int twice = 0; twice < 2; ++twice) surveys::UpdateKhaoSatSchema();
    QCOMPARE(portal().tables().size(), 5);
    QCOMPARE(rowsIn(db(), "udeTieuthuc where ma like 'KS%'"), 3);

    SetConfig("qelServerSql_DatabaseDK", sites_.path("away.db"));
    Answers answers;
    answers.expectError("Không kết nối được CSDL đăng ký.");
    frmAdmin_KhaoSat window;
  }

  void aRequestIsAnswered() {
    Answers answers;
    frmadmin_web window;
    showUp(window);
    grab(window, "portal-options");
    window.findChild<QSpinBox*>()->setValue(12);
    SetConfig("idcodeweb", "2025211");  // a colleague, meanwhile
    window.page().DoToolBar("save");
    QCOMPARE(GetConfig("idcodeweb"), "2025211");
    for (const int minutes : {0, 12}) {  // no minutes count as never
      window.findChild<QSpinBox*>()->setValue(minutes);
      window.page().DoToolBar("save");
      QCOMPARE(requests::loadOptions().requests.on, minutes > 0);
    }
    logInAs("HIEUTRUONG");
    const requests::PortalOptions shown = requests::loadOptions();
    requests::PortalOptions others = shown;
    QVERIFY(others.requests.on && others.requests.minutes == 12);
    others.requests.on = false;
    logInAs("ADMIN");
    requests::saveOptions(others, shown);
    QVERIFY(!requests::loadOptions().requests.on);
    logInAs("HIEUTRUONG");
    QVERIFY(requests::loadOptions().requests.on);
    logInAs("ADMIN");
    window.showTab("requests");
    grid::Grid& list = gridOf(window, "gridYeucau");
    QCOMPARE(list.rowCount(), count("udeYeucau"));
    list.setCurrentCell(1, 2);
    const qint64 id = list.rowId(1);
    const grid::Grid& history = gridOf(window, "XulyYeucau");
    const int steps = history.rowCount();
    list.chooseItem(1, "Tinhtrang", {"Đã thông báo", "N704"});

    portal().exec("update udeYeucau set NoiDungXULY = 'newer', ngayxuly = getdate() where ID = ?", {id});
    answers.give(false);
    window.page().DoToolBar("save");
    QCOMPARE(count("udeYeucau where tinhtrang = 'N704'"), 0);
    answers.give(true);
    window.page().DoToolBar("save");
    QCOMPARE(list.code(1, "Tinhtrang") + list.text(1, "Noidungxuly"), "N704newer");
    QCOMPARE(history.rowCount(), steps + 1);
    QCOMPARE(history.cellBack(steps + 1, "Tinhtrang"), QColor(192, 255, 192));
    grab(window, "portal-requests");

    list.editCell(1, "GhiChuxuly", "xong");
    window.page().DoToolBar("save");  // one's own last save is no newer one
    QCOMPARE(history.rowCount(), steps + 2);

    auto* statuses = window.findChild<ui::ComboList*>("cboTinhTrang");
    statuses->setTickedKeys({"N701", "N704"});
    emit statuses->ticksChanged();
    const int listed = count("udeYeucau where tinhtrang = 'N701'") + 1;
    QCOMPARE(list.rowCount(), listed);

    // What is saved stays in the list until it is read or filtered: the next reply is for the same student.
    const int row = list.findRow(list.rowKey(list.rowCount()));
    list.setCurrentCell(row, "Noidungxuly");
    const qint64 current = list.rowId(row);
    list.chooseItem(row, "Tinhtrang", {"Đang xử lý", "N702"});
    window.page().DoToolBar("save");
    QCOMPARE(list.rowCount(), listed);
    QCOMPARE(list.rowId(list.currentRow()), current);
    window.page().DoToolBar("load");
    QCOMPARE(list.rowCount(), listed - 1);
  }

  /// By the student and what he wants, whose code nobody knows.
  void aRequestIsCalledByItsKind() {
    Answers answers;
    frmadmin_web window;
    window.showTab("requests");
    grid::Grid& list = gridOf(window, "gridYeucau");
    list.editCell(1, "Noidungxuly", "own");
    QGuiApplication::clipboard()->setText("\nother\n");
    list.setCurrentCell(1, "Noidungxuly");
    list.paste();
    const QString word = list.viewport()->findChild<QLabel*>("halt")->text();
    QVERIFY2(word.contains(list.text(1, "hoTen") + ' ' + list.text(1, "ngaysinh")), qPrintable(word));
  }

  /// Of several requests a colleague has answered the first.
  void whatAColleagueAnswersStopsNoOther_data() {
    QTest::addColumn<QVariant>("answer");
    QTest::addColumn<QString>("stored");
    QTest::newRow("yes") << QVariant(true) << "own, own";
    QTest::newRow("no") << QVariant(false) << "his, own";
    QTest::newRow("cancelled") << QVariant() << "his, ";
  }
  void whatAColleagueAnswersStopsNoOther() {
    QFETCH(const QVariant, answer);
    QFETCH(const QString, stored);
    portal().exec("update udeYeucau set NoiDungXULY = ''");
    Answers answers;
    frmadmin_web window;
    window.showTab("requests");
    grid::Grid& list = gridOf(window, "gridYeucau");
    const qint64 first = list.rowId(1), second = list.rowId(2);
    for (const int row : {1, 2}) list.editCell(row, "Noidungxuly", "own");
    portal().exec("update udeYeucau set NoiDungXULY = 'his', ngayxuly = getdate() where ID = ?", {first});
    answers.give(answer);
    window.page().DoToolBar("save");
    const auto reply = [](qint64 id) {
      return portal().value("select NoiDungXULY from udeYeucau where ID = ?", {id}).text();
    };
    QCOMPARE(reply(first) + ", " + reply(second), stored);
  }

  void tickedKindsAreStoredOrAskedAbout() {
    const QString handler = GetMaHsByAccount("GIAOVU1");
    const auto stored = [&] {
      return sql::textsIn(
          db().query("select MaCV from udeXulyOnline where maPhong = ? order by MaCV", {handler}));
    };
    db().exec("delete from udeXulyOnline");
    Answers answers;
    frmadmin_web window;
    window.showTab("requests");
    grid::Grid &handlers = gridOf(window, "YeucauPhongBan"), &kinds = gridOf(window, "YeucauMauBieu");
    const int row = handlers.findRow(handler);
    handlers.setCurrentCell(row, 2);
    db().exec("insert into udeXulyOnline (maPhong, MaCV) values (?, 'N503')", {handler});
    window.page().DoToolBar("save");
    QCOMPARE(stored(), QStringList{"N503"});
    kinds.editCell(kinds.findRow("N501"), "a3", "1");
    answers.give({});
    handlers.setCurrentCell(row == 1 ? 2 : 1, 2);
    QCOMPARE(handlers.currentRow(), row);
    answers.give(true);
    QVERIFY(window.close());
    QCOMPARE(stored(), (QStringList{"N501", "N503"}));
  }

  void handlersSeeAndFollowTheirKinds() {
    const QString handler = GetMaHsByAccount("GIAOVU1");
    Answers answers;
    {
      frmadmin_web window;
      window.showTab("requests");
      grid::Grid &handlers = gridOf(window, "YeucauPhongBan"), &kinds = gridOf(window, "YeucauMauBieu");
      handlers.setCurrentCell(handlers.findRow(handler), 2);
      kinds.editCell(kinds.findRow("N501"), "a3", "0");
      for (const char* column : {"a3", "a4"}) kinds.editCell(kinds.findRow("N502"), column, "1");
      for (int twice = 0; twice < 2; ++twice) window.page().DoToolBar("save");
    }
    QCOMPARE(rowsIn(db(), "udeXulyOnline where maPhong = '" + handler + "'"), 1);

    logInAs("GIAOVU1");
    QCOMPARE(GetConfig("yeucau_listcanhbao" + handler, {}, Scope::User), handler + "N502");
    const int own = count("udeYeucau where MaCV = 'N502' and mahs like '101%'");
    QVERIFY(own > 0);
    QCOMPARE(requests::LoadYeuCau({}, {}).visible.size(), own);
    const qint64 foreign = portal().value("select min(ID) from udeYeucau where MaCV = 'N501'").integer();
    QVERIFY_THROWS_EXCEPTION(Refusal, requests::SaveXuLy({{.request = foreign, .note = "x"}}, true));
  }
};

QTEST_MAIN(Portal)
#include "tst_portal.moc"
