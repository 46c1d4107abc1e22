#include <QTabBar>
#include <QtTest>

#include "widgets/windowarea.h"

using ui::WindowArea;

namespace {

/// A window with unsaved changes may refuse to close.
struct Child : QWidget {
  explicit Child(const QString& title) { setWindowTitle(title); }
  bool refuses = false;
  void closeEvent(QCloseEvent* event) override { event->setAccepted(!refuses); }
};

void giveKeysTo(WindowArea& area) {
  area.resize(600, 400);
  area.show();
  area.activateWindow();
  QVERIFY(QTest::qWaitForWindowActive(&area));
}

}  // namespace

class TestWindowArea : public QObject {
  Q_OBJECT
 private slots:
  void windowsComeAndGo() {
    WindowArea area;
    area.resize(600, 400);
    area.show();
    QPointer<Child> rooms = new Child("Phòng học"), classes = new Child("Lớp");
    area.add(rooms);
    area.add(classes);
    area.add(rooms);  // comes to the front, not twice
    QCOMPARE(area.windows(), QList<QWidget*>({rooms, classes}));
    QCOMPARE(area.current(), rooms);
    auto* tabs = area.findChild<QTabBar*>();
    rooms->setWindowTitle("Phòng A&B");
    QCOMPARE(tabs->tabText(0), QString("Phòng A&&B"));

    QSignalSpy removed(&area, &WindowArea::windowRemoved);
    rooms->refuses = true;
    QVERIFY(!area.close(rooms));
    QVERIFY(!area.closeAll());
    QCOMPARE(area.windows().size(), 2);
    classes->close();  // by its own button
    QCOMPARE(area.windows(), QList<QWidget*>{rooms});
    QCOMPARE(removed.size(), 1);
    rooms->refuses = false;
    QVERIFY(area.closeAll());
    QVERIFY(!area.current() && !tabs->isVisible());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!rooms && !classes);

    auto* other = new Child("Xóa thẳng");
    area.add(other);
    delete other;
    QVERIFY(area.windows().isEmpty());
  }

  /// The next digit would overwrite a mark of the sheet that stands beside it.
  void aClosedPreviewLeadsBackToItsList() {
    WindowArea area;
    for (const char* title : {"Danh sách", "Bảng điểm", "Xem trước"}) area.add(new Child(title));
    area.activate(area.windows()[0]);
    area.activate(area.windows()[2]);
    area.close(area.current());
    QCOMPARE(area.current()->windowTitle(), QString("Danh sách"));
  }

  void manyTabsStayReadableAndScroll() {
    WindowArea area;
    area.resize(900, 300);
    area.show();
    for (int number = 1; number <= 12; ++number)
      area.add(new Child(QString("Danh sách sinh viên lớp Cơ điện tử K%1").arg(number)));
    auto* tabs = area.findChild<QTabBar*>();
    const int readable = tabs->fontMetrics().horizontalAdvance("Danh sách...điện tử K12");
    for (const int tab : {11, 0, 6}) {
      area.activate(area.windows()[tab]);
      const QRect place = tabs->tabRect(tab);
      QVERIFY2(place.width() > readable, qPrintable(QString::number(place.width())));
      QVERIFY(tabs->rect().contains(place));
    }
  }

  /// Also while the keyboard is in the window before it.
  void aNewWindowBeginsWhereItWants() {
    WindowArea area;
    giveKeysTo(area);
    for (const char* title : {"Lớp 1", "Lớp 2"}) {
      auto* window = new Child(title);
      auto* layout = new QVBoxLayout(window);
      auto *term = new QLineEdit, *unit = new QLineEdit;
      layout->addWidget(term);
      layout->addWidget(unit);
      window->setFocusProxy(unit);
      area.add(window);
      QVERIFY2(unit->hasFocus(), title);
    }
  }

  void keyboardStaysWhereItWas() {
    WindowArea area;
    giveKeysTo(area);
    QLineEdit* second = nullptr;
    for (const char* title : {"Một", "Hai"}) {
      auto* window = new Child(title);
      auto* layout = new QVBoxLayout(window);
      layout->addWidget(new QLineEdit);
      layout->addWidget(second = new QLineEdit);
      area.add(window);
    }
    second->setFocus();
    QTest::keyClick(second, Qt::Key_Tab, Qt::ControlModifier);
    QCOMPARE(area.current()->windowTitle(), QString("Một"));
    QVERIFY(!second->hasFocus());
    area.activate(area.windows().last());
    QVERIFY(second->hasFocus());
  }

  void keysCloseWindows() {
    WindowArea area;
    giveKeysTo(area);
    for (const Qt::Key key : {Qt::Key_F4, Qt::Key_W}) {
      auto* box = new QLineEdit;
      area.add(box);
      QTest::keyClick(box, key, Qt::ControlModifier);
      QVERIFY(area.windows().isEmpty());
    }
  }
};

QTEST_MAIN(TestWindowArea)
#include "tst_windowarea.moc"
