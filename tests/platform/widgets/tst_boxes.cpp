#include <QCalendarWidget>
#include <QPlainTextEdit>
#include <QtTest>

#include "system/clock.h"
#include "widgets/composedtext.h"
#include "widgets/datebox.h"
#include "widgets/decimalbox.h"
#include "widgets/halt.h"
#include "widgets/passwordbox.h"
#include "widgets/ribbon.h"
#include "widgets/sidesplitter.h"
#include "widgets/tabstrip.h"
#include "widgets/windowarea.h"

/// The smaller controls.
class TestBoxes : public QObject {
  Q_OBJECT
 private slots:
  void typedDates_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QDate>("date");
    const int year = sys::today().year();
    const auto row = [](const char* typed, QDate date) { QTest::newRow(typed) << QString(typed) << date; };
    row("5/3/2026", {2026, 3, 5});
    row("05.03.26", {2026, 3, 5});
    row("050385", {1985, 3, 5});
    row("29022024", {2024, 2, 29});
    row(" 5-3 ", {year, 3, 5});
    row("2026-03-05", {2026, 3, 5});
    for (const char* wrong : {"", "31/4/2026", "29/2/2025", "5/3/202", "1985", "hôm nay"}) row(wrong, {});
  }
  void typedDates() {
    QFETCH(QString, typed);
    QTEST(ui::DateBox::read(typed), "date");
  }

  void dateBoxTellsOnceAndKeepsWhatIsWrong() {
    ui::DateBox box;
    box.setDate({2026, 3, 31});
    QSignalSpy changed(&box, &ui::DateBox::dateChanged);
    QTest::keyClick(&box, Qt::Key_Up);
    QCOMPARE(box.text(), QString("01/04/2026"));
    QTest::keyClick(&box, Qt::Key_Return);
    QCOMPARE(changed.size(), 1);
    box.selectAll();
    QTest::keyClicks(&box, "31/4\r");
    QCOMPARE(box.text(), QString("31/4"));
    QVERIFY(!box.isSound() && !box.date().isValid());
    box.clear();
    QTest::keyClick(&box, Qt::Key_Return);
    QVERIFY(box.isSound());
    QCOMPARE(changed.last().value(0).toDate(), QDate());

    box.show();
    QTest::keyClick(&box, Qt::Key_F4);
    auto* calendar = QApplication::activePopupWidget()->findChild<QCalendarWidget*>();
    emit calendar->activated({2026, 9, 2});
    QCOMPARE(box.text(), QString("02/09/2026"));
    QVERIFY(!QApplication::activePopupWidget());
  }

  /// The calendar, another program and another window of this one, which the ribbon opens.
  void aWrongDateIsToldOfWhenItsBoxIsLeft() {
    ui::WindowArea area;
    auto* window = new QWidget;
    auto* other = new QLineEdit;
    auto* box = new ui::DateBox(window);
    auto* next = new QLineEdit(window);
    QSignalSpy changed(box, &ui::DateBox::dateChanged);
    area.add(other);
    area.add(window);
    ui::Ribbon ribbon(&area);
    ribbon.setTabs({{"Thi", {{"Thi", {{.key = "thi"}}}}}});
    area.show();
    QVERIFY(QTest::qWaitForWindowActive(&area));
    box->setFocus();
    QTest::keyClicks(box, "31/9");
    QTest::keyClick(box, Qt::Key_F4);
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    QTest::mouseClick(ribbon.findChild<QTabBar*>(), Qt::LeftButton);
    QVERIFY(ribbon.hasFocus());
    area.activate(other);
    QVERIFY(other->hasFocus());
    area.activate(window);
    QVERIFY(box->hasFocus());
    QCOMPARE(changed.size(), 0);
    next->setFocus();
    QCOMPARE(changed.size(), 1);
    box->setFocus();
    QTest::keyClicks(box, "/25");
    QTest::mouseClick(ribbon.findChild<QTabBar*>(), Qt::LeftButton);
    next->setFocus();
    QCOMPARE(changed.size(), 2);
    next->hide();  // so that Tab would leave the window
    QTest::keyClicks(box, "a\t");
    QCOMPARE(changed.size(), 3);

    QDialog form(window);  // beside which the others can be used
    ui::DateBox day(&form);
    QSignalSpy told(&day, &ui::DateBox::dateChanged);
    form.show();
    form.activateWindow();
    day.setFocus();
    QTRY_VERIFY(day.hasFocus());
    QTest::keyClicks(&day, "31/9");
    area.activateWindow();
    QTRY_VERIFY(box->hasFocus());
    QCOMPARE(told.size(), 0);
  }

  /// What the list then asks would close the calendar unfinished, and a question is about the rows that it
  /// names.
  void aDateIsNotToldOfWhileTheCalendarOrAQuestionOpens() {
    QWidget window;
    ui::DateBox box(&window);
    QLineEdit next(&window);
    QSignalSpy changed(&box, &ui::DateBox::dateChanged);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    box.setFocus();
    QTest::keyClicks(&box, "30/9");
    QTest::keyClick(&box, Qt::Key_F4);
    QCOMPARE(changed.size(), 0);
    QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Escape);
    QTRY_COMPARE(changed.size(), 1);
    QDialog question(&window);
    for (const int told : {1, 2}) {
      box.selectAll();
      QTest::keyClicks(&box, QString("%1/9").arg(told));
      question.open();
      QTRY_VERIFY(question.isActiveWindow());
      QCOMPARE(changed.size(), told);
      if (told == 2) next.setFocus();  // as a tool does that goes on in the list
      question.close();
      window.activateWindow();
      QTRY_COMPARE(changed.size(), told + 1);
    }
  }

  void pointAndCommaAreTheSame() {
    for (const QLocale::Language language : {QLocale::Vietnamese, QLocale::English})
      for (const char* typed : {"7,5", "7.5"}) {
        QLocale::setDefault(QLocale(language));
        ui::DecimalBox box;
        box.setSuffix(" mm");
        box.selectAll();
        QTest::keyClicks(&box, typed);
        QCOMPARE(box.text(), "7.5 mm");
        QCOMPARE(box.value(), 7.5);
      }
    QLocale::setDefault(QLocale::system());
  }

  void lettersAreComposed() {
    QLineEdit line;
    QPlainTextEdit lines;
    for (QWidget* box : {static_cast<QWidget*>(&line), static_cast<QWidget*>(&lines)})
      ui::composeLetters(box);
    line.setText("nh");
    line.setCursorPosition(1);
    line.insert(QString::fromUtf8("a\u0300"));
    QCOMPARE(line.text(), "nàh");
    QCOMPARE(line.cursorPosition(), 2);
    lines.setPlainText(QString::fromUtf8("Đa\u0323t\nBi\u0300nh"));
    QCOMPARE(lines.toPlainText(), "Đạt\nBình");
  }

  void passwordShowsOnlyWhileAsked() {
    ui::PasswordBox box;
    QCOMPARE(box.echoMode(), QLineEdit::Password);
    box.actions().first()->trigger();
    QCOMPARE(box.echoMode(), QLineEdit::Normal);
    QFocusEvent left(QEvent::FocusOut);
    QCoreApplication::sendEvent(&box, &left);
    QCOMPARE(box.echoMode(), QLineEdit::Password);
  }

  void tabsByKey() {
    ui::TabStrip tabs;
    QSignalSpy chosen(&tabs, &ui::TabStrip::chosen);
    tabs.addTab("org", "Tổ chức");
    tabs.addTab("ts", "Tuyển sinh & khác");
    QCOMPARE(tabs.currentKey(), QString("org"));
    QVERIFY(tabs.select("ts") && !tabs.select("none"));
    QCOMPARE(chosen.size(), 1);
    QCOMPARE(chosen[0][0].toString(), QString("ts"));
  }

  void sidePanelKeepsItsWidth() {
    auto *panel = new QLineEdit, *main = new QLineEdit;
    ui::SideSplitter splitter(panel, main);
    splitter.setPanelWidth(220);
    splitter.resize(900, 300);
    splitter.show();
    QCOMPARE(panel->width(), 220);
    splitter.resize(1200, 300);
    QCOMPARE(panel->width(), 220);
    QTest::mouseDClick(splitter.handle(1), Qt::LeftButton);
    QVERIFY(!splitter.isPanelShown() && splitter.sizes()[0] == 0);
    main->setFocus();
    QTest::keyClick(main, Qt::Key_Tab);
    QCOMPARE(splitter.focusWidget(), main);  // a hidden panel takes no keys
    splitter.setPanelShown(true);
    QTest::keyClick(main, Qt::Key_Tab);
    QCOMPARE(splitter.focusWidget(), panel);
    QCOMPARE(panel->width(), 220);
  }

  void longWordsAreShownWhole() {
    QWidget view;
    view.resize(1100, 460);
    ui::Halt halt(&view, [] { return QRect(0, 0, 60, 22); });
    const QString word =
        "Không rõ cột nào là mã, cột nào là điểm, nên chưa dán ô nào. Danh sách có \"Số báo danh\" thì đặt "
        "cột mang đúng tên ấy trước cột điểm, copy chỉ hai cột này, kèm tên cột, rồi dán vào cột điểm; có mã "
        "khác thì hiện danh sách theo mã ấy";
    for (int size = 12; size < 20; ++size) {
      QFont font = view.font();
      font.setPixelSize(size);
      view.setFont(font);
      for (qsizetype length = 100; length <= word.size(); ++length) {
        halt.tell(word.left(length));
        QVERIFY2(halt.height() >= halt.heightForWidth(halt.width()), qPrintable(halt.text()));
      }
    }
  }
};

QTEST_MAIN(TestBoxes)
#include "tst_boxes.moc"
