#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "windows/grades/formulaeditor.h"

class TestFormulaEditor : public QObject {
  Q_OBJECT

  QStringList stored(const QString& formula) {
    QStringList rows;
    for (const sql::Row row :
         db().query("select stt, MaDiem, CongThuc from udeCongThuc where mact = ? order by stt", {formula}))
      rows += row.text(0) + ' ' + row.text(1) + ' ' + row.text(2);
    return rows;
  }

 private slots:
  void init() { useSmallSchool(); }

  void showsAndSaves() {
    Answers answers;
    udeHocPhanDiem window;
    window.formulas().selectKey("KC01");
    emit window.formulas().chosen(window.formulas().current());
    grid::Grid& rows = window.rows();
    QCOMPARE(rows.text(3, "ten"), "TB lần 1");
    QVERIFY(rows.isChecked(3, "dtb1"));
    window.resize(1000, 400);
    grab(window, "formula");

    emit window.components().chosen({.text = "Thi lần 3", .key = "KD03"});
    emit window.components().chosen({.text = "Thi lần 3", .key = "KD03"});
    QCOMPARE(rows.rowCount(), 7);
    rows.setCurrentCell(1, "ct");
    window.DoToolBar("down");
    window.extraColumns().setValue(2);
    window.DoToolBar("save");
    QCOMPARE(stored("KC01").first(2), (QStringList{"1 KD01 ", "2 KD98 "}));
    QCOMPARE(stored("KC01").last(), "7 KD03 ");
    QVERIFY(!window.hasChanges());
    QVERIFY(answers.shown.isEmpty());
  }

  void refusesBadFormulas_data() {
    QTest::addColumn<QString>("formula");
    QTest::newRow("not an expression") << "[KD98]*0,4";
    QTest::newRow("component of another formula") << "[KD98]+[KD91]";
    QTest::newRow("its own result") << "[KD10]*0.5";  // which is computed from this row
  }
  void refusesBadFormulas() {
    QFETCH(QString, formula);
    db().exec("update udeCongThuc set CongThuc = '[KD99]' where mact = 'KC01' and MaDiem = 'KD10'");
    const QStringList before = stored("KC01");
    Answers answers;
    udeHocPhanDiem window;
    window.formulas().selectKey("KC01");
    emit window.formulas().chosen(window.formulas().current());
    answers.expectError("Công thức dòng 3 chưa hợp lệ");  // at once
    window.rows().editCell(3, "ct", formula);
    answers.expectError("Công thức dòng 3 chưa hợp lệ");  // and when saving
    window.DoToolBar("save");
    QCOMPARE(stored("KC01"), before);
  }

  void asksAboutMarksAbove10_data() {
    QTest::addColumn<QString>("formula");
    QTest::addColumn<QString>("first");
    QTest::addColumn<QString>("final");
    QTest::addColumn<bool>("asks");
    // clang-format off
    QTest::newRow("weights of 10")  << "KC01" << "[KD98]*4+[KD01]*6"          << "[KD99]/10"             << true;
    QTest::newRow("only the final") << "KC01" << "[KD98]*0.4+[KD01]*0.6"      << "[KD98]*0.5+[KD01]"     << true;
    QTest::newRow("thirds")         << "KC02" << "[KD98]/3+[KD01]/3+[KD02]/3" << "[KD99]*0.7+[KD01]*0.3" << false;
    QTest::newRow("half of it all") << "KC01" << "[KD98]*0.2+[KD01]*0.3"      << "[KD99]*2"              << false;
    QTest::newRow("elementary")     << "KC03" << "[KD98]+[KD01]*3"            << "[KD98]+[KD01]*3"       << false;
    // clang-format on
  }
  void asksAboutMarksAbove10() {
    QFETCH(QString, formula);
    QFETCH(QString, first);
    QFETCH(QString, final);
    QFETCH(bool, asks);
    db().exec("update udeCongThuc set fMat = '' where mact = ?", {formula});
    Answers answers;
    udeHocPhanDiem window;
    window.formulas().selectKey(formula);
    emit window.formulas().chosen(window.formulas().current());
    window.rows().editCell(3, "ct", first);
    window.rows().editCell(6, "ct", final);
    emit window.components().chosen({.text = "Tổng", .key = "KD91"});
    window.rows().editCell(7, "ct", "[KD98]+[KD01]*2");  // of a sum nobody is asked
    const QStringList before = stored(formula);
    if (asks) answers.give(false);
    window.DoToolBar("save");
    QCOMPARE(window.hasChanges(), asks);
    if (!asks) return;
    QCOMPARE(stored(formula), before);
    answers.give(true);
    window.DoToolBar("save");
    QVERIFY(!window.hasChanges() && stored(formula) != before);
  }

  void staysWithAFormulaThatCannotBeSaved() {
    SetConfig("ThemCotKC01", "3");
    Answers answers;
    udeHocPhanDiem window;
    const auto choose = [&](const char* formula) {
      window.formulas().selectKey(formula);
      emit window.formulas().chosen(window.formulas().current());
    };
    choose("KC01");
    QCOMPARE(window.extraColumns().value(), 3);
    window.rows().editCell(3, "dd", "0.00");
    db().exec("update udeCongThuc set fMat = '0' where mact = 'KC01'");
    answers.give(true);
    answers.expectError("vừa được người khác sửa");
    choose("KC03");
    QCOMPARE(window.formulas().currentKey(), "KC01");
    QVERIFY(window.hasChanges());
  }

  void offersWhatWasNamedMeanwhile() {
    udeHocPhanDiem window;
    window.formulas().selectKey("KC02");
    db().exec("insert into udeTieuthuc (ma, ten) values ('KC09', 'Thi 70%')");
    QFocusEvent comes(QEvent::FocusIn);
    QApplication::sendEvent(&window.formulas(), &comes);
    QCOMPARE(window.formulas().currentKey(), "KC02");
    QVERIFY(window.formulas().selectKey("KC09"));
  }

  void deletesAndWarns() {
    db().exec("delete from udeCongThuc where mact = 'KC03' and MaDiem in ('KD02', 'KD97', 'KD99')");
    Answers answers;
    udeHocPhanDiem window;
    window.formulas().selectKey("KC03");
    emit window.formulas().chosen(window.formulas().current());
    window.rows().setCurrentCell(2, "ct");
    answers.give(true);
    window.DoToolBar("del");
    QCOMPARE(stored("KC03").size(), 2);
    window.rows().editCell(2, "ct", "[KD98]");
    for (const char* missing : {"Thi1", "ĐTB1"}) answers.expectError(missing);
    window.DoToolBar("save");
    QCOMPARE(stored("KC03").last(), "2 KD10 [KD98]");
  }
};

QTEST_MAIN(TestFormulaEditor)
#include "tst_formulaeditor.moc"
