#include <QTreeView>
#include <QtTest>
#include <ctime>

#include "widgets/combolist.h"

using ui::ComboItem;
using ui::ComboList;

namespace {

const ui::ComboItems kMajors = {{"Quản trị kinh doanh", "QTKD", 1},
                                {"Công nghệ thông tin", "CNTT", 2},
                                {"Điện tử công nghiệp", "DTCN", 3},
                                {"Công nghệ ô tô", "OTO ", 4}};

/// Communes of 40 districts: long enough to be narrowed when something is typed.
ui::ComboItems places() {
  ui::ComboItems items;
  for (int district = 1; district <= 40; ++district) {
    items.append(
        {.text = QString("Huyện %1").arg(district), .key = QString::number(district), .heading = true});
    for (const char* name : {"Xã Hòa Bình", "Xã Đông Hải", "Thị trấn Cái Bè"})
      items.append(
          {.text = name, .key = QString("%1-%2").arg(district).arg(items.size()), .more = {"khu vực"}});
  }
  return items;
}

}  // namespace

class TestComboList : public QObject {
  Q_OBJECT
 private slots:
  void selectsByKeyNumberAndText() {
    ComboList combo;
    combo.setItems(kMajors);
    QCOMPARE(combo.currentIndex(), -1);
    QCOMPARE(combo.currentKey(), QString());
    QVERIFY(combo.selectKey("oto"));  // as the database compares: no letter case, no padding
    QCOMPARE(combo.currentNumber(), 4);
    QVERIFY(combo.selectNumber(2));
    QCOMPARE(combo.currentKey(), QString("CNTT"));
    QVERIFY(combo.selectText("dien tu", false));
    QCOMPARE(combo.currentKey(), QString("DTCN"));
    QVERIFY(!combo.selectText("Điện"));
    QCOMPARE(combo.currentIndex(), -1);

    combo.selectNumber(1);
    combo.addItem({"Kế toán", "KT", 5});
    QCOMPARE(combo.currentNumber(), 1);
    combo.setItems({{.text = "Nhóm", .key = "N", .heading = true}});
    QVERIFY(!combo.selectKey("N"));
  }

  void typingChoosesWithEnterOnly() {
    ComboList combo;
    combo.setItems(kMajors + ui::ComboItems{{"Tin học 7", "TH7", 7}});
    combo.show();
    QStringList chosen;
    connect(&combo, &ComboList::chosen, this, [&](const ComboItem& item) { chosen.append(item.key); });
    const auto type = [&](const char* keys) {
      QTest::keyClick(&combo, *keys);
      auto* line = QApplication::activePopupWidget()->findChild<QLineEdit*>();
      QTest::keyClicks(line, keys + 1);
      QTest::keyClick(line, Qt::Key_Return);
    };
    type("cong nghe o");
    QCOMPARE(chosen, QStringList("OTO "));
    type("7");  // a mark that was meant for the list below
    QVERIFY(QApplication::activePopupWidget());
    QCOMPARE(QApplication::activePopupWidget()->findChild<QLabel*>("halt")->text(), "Chọn bằng phím ↓");
    QTest::keyClick(QApplication::activePopupWidget()->findChild<QLineEdit*>(), Qt::Key_Escape);
    QCOMPARE(chosen, QStringList("OTO "));
  }

  void namesakesAreToldApart() {
    ComboList combo;
    combo.setItems({{.text = "Lê Hoa", .key = "1", .more = {"Khoa Cơ khí"}},
                    {.text = "Lê Hoa", .key = "2", .more = {"Khoa Điện"}}});
    combo.show();
    const auto type = [&](const char* keys, std::initializer_list<Qt::Key> then) {
      QTest::keyClick(&combo, *keys);
      auto* line = QApplication::activePopupWidget()->findChild<QLineEdit*>();
      QTest::keyClicks(line, keys + 1);
      for (const Qt::Key key : then) QTest::keyClick(line, key);
      return combo.currentKey();
    };
    QCOMPARE(type("le hoa co", {Qt::Key_Return}), "1");
    QCOMPARE(type("le hoa dien", {Qt::Key_Return}), "2");
    QCOMPARE(type("le hoa", {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Escape}), "2");
    QCOMPARE(type("le hoa", {Qt::Key_Return, Qt::Key_Down, Qt::Key_Up, Qt::Key_Return}), "1");
  }

  void namesComeBeforeWhatStandsBesideThem() {
    ComboList combo;
    combo.setItems({{.text = "Trần Bình", .key = "1", .more = {"Khoa Cơ khí"}},
                    {.text = "Nguyễn Đăng Khoa", .key = "2", .more = {"Phòng Đào tạo"}},
                    {.text = "Lê Hòa", .key = "3", .more = {"Khoa Điện"}}});
    for (const auto& [typed, key] : {std::pair("khoa", "2"), {"khoa đ", "3"}, {"binh", "1"}}) {
      QVERIFY(combo.selectText(typed, false));
      QCOMPARE(combo.currentKey(), key);
    }
  }

  void longListShowsWhatFits() {
    ComboList combo;
    combo.setItems(places());
    combo.show();
    QTest::keyClick(&combo, 'c');
    QWidget* popup = QApplication::activePopupWidget();
    QVERIFY(popup);
    auto* line = popup->findChild<QLineEdit*>();
    auto* view = popup->findChild<QTreeView*>();
    QTest::keyClicks(line, "ai be");
    QCOMPARE(view->model()->rowCount(), 80);  // one commune of each district, under its heading
    const int tall = popup->height();
    line->setText("huyen 33 đông");
    QCOMPARE(view->model()->rowCount(), 2);
    QVERIFY(popup->height() < tall / 2);
    QTest::keyClick(line, Qt::Key_Return);
    QVERIFY(!QApplication::activePopupWidget());
    QCOMPARE(combo.currentKey(), QString("33-130"));

    combo.showPopup();
    QTest::keyClick(QApplication::activePopupWidget()->findChild<QLineEdit*>(), Qt::Key_Escape);
    QCOMPARE(combo.currentKey(), QString("33-130"));
  }

  void ticksGoToTheGroup() {
    ComboList combo;
    combo.setItems({{.text = "Tất cả", .key = "All", .level = -1},
                    {.text = "Năm 2024", .heading = true},
                    {.text = "Khóa 24A", .key = "24A"},
                    {.text = "Khóa 24B", .key = "24B"},
                    {.text = "Năm 2025", .heading = true},
                    {.text = "Khóa 25", .key = "25"}});
    combo.setTickMode(true);
    combo.setTickedKeys({"24b"});
    QCOMPARE(combo.tickedKeys(), QStringList{"24B"});

    QSignalSpy changes(&combo, &ComboList::ticksChanged);
    combo.show();
    combo.showPopup();
    auto* view = QApplication::activePopupWidget()->findChild<QTreeView*>();
    const auto click = [&](int row) {
      QTest::mouseClick(view->viewport(), Qt::LeftButton, {},
                        view->visualRect(view->model()->index(row, 0)).center());
    };
    click(1);
    QCOMPARE(combo.tickedKeys(), QStringList({"24A", "24B"}));
    click(5);
    QCOMPARE(combo.tickedKeys(), QStringList({"All", "24A", "24B", "25"}));
    click(2);
    QCOMPARE(combo.tickedKeys(), QStringList({"24B", "25"}));
    QCOMPARE(changes.count(), 3);
    combo.hidePopup();
  }

  void thousandsOpenAtOnce() {
    ui::ComboItems items;
    for (int i = 0; i < 20000; ++i) items.append({QString("Phường Tân Định %1").arg(i), QString::number(i)});
    ComboList combo;
    combo.setItems(items);
    combo.show();
    const std::clock_t begun = std::clock();  // its own time, whatever else the machine does
    combo.showPopup();
    QTest::keyClicks(QApplication::activePopupWidget()->findChild<QLineEdit*>(), "19999");
    QTest::keyClick(QApplication::activePopupWidget()->findChild<QLineEdit*>(), Qt::Key_Return);
    QCOMPARE(combo.currentKey(), QString("19999"));
    QVERIFY(std::clock() - begun < 3 * CLOCKS_PER_SEC);
  }
};

QTEST_MAIN(TestComboList)
#include "tst_combolist.moc"
