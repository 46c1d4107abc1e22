#include <QShortcut>
#include <QTreeView>
#include <QtTest>
#include <ctime>

#include "widgets/combolist.h"
#include "widgets/halt.h"

using ui::ComboItem;
using ui::ComboList;

namespace {

const ui::ComboItems kMajors = {{"Quản trị kinh doanh", "QTKD", 1},
                                {"Công nghệ thông tin", "CNTT", 2},
                                {"Điện tử công nghiệp", "DTCN", 3},
                                {"Công nghệ ô tô", "OTO ", 4}};

/// Closed ones are deleted a little later.
template <class Part>
Part* inOpenList(const ComboList& combo) {
  for (Part* part : combo.findChildren<Part*>())
    if (part->window()->isVisible() && part->window() != combo.window()) return part;
  return nullptr;
}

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
    combo.setItems(kMajors + ui::ComboItems{{"Tin học 7", "TH7", 7}, {"2025 - 2026", "25", 25}});
    combo.show();
    QStringList chosen;
    connect(&combo, &ComboList::chosen, this, [&](const ComboItem& item) { chosen.append(item.key); });
    const auto type = [&](const char* keys) {
      QTest::keyClicks(&combo, keys);
      QTest::keyClick(&combo, Qt::Key_Return);
    };
    type("cong nghe o");
    QCOMPARE(chosen, QStringList("OTO "));
    for (const char* year : {"2025", "2025-2026"}) {
      type(year);
      QCOMPARE(chosen.takeLast(), "25");
    }
    // Several fit, and nobody can have seen the first; a mark was meant for the list below.
    for (const char* typed : {"cong", "7"}) {
      type(typed);
      QVERIFY(combo.isOpen());
      QCOMPARE(inOpenList<ui::Halt>(combo)->word(), "Chọn bằng phím ↓");
      QTest::keyClick(&combo, Qt::Key_Escape);
    }
    QCOMPARE(chosen, QStringList("OTO "));
  }

  void savingAndClickingElsewhereTakeWhatWasTyped() {
    QWidget window;
    ComboList combo(&window);
    combo.setItems(kMajors);
    QStringList saved;
    QShortcut save(QKeySequence::Save, &window);
    connect(&save, &QShortcut::activated, this, [&] { saved += combo.currentKey(); });
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    const auto type = [&](const char* keys) {
      combo.setFocus();
      QTest::keyClicks(&combo, keys);
    };
    const auto clickBeside = [&] {
      QTest::mousePress(&window, Qt::LeftButton, {}, combo.geometry().bottomRight() + QPoint(5, 5));
    };
    type("dien tu");
    QTest::keySequence(&combo, QKeySequence::Save);
    QCOMPARE(saved, QStringList("DTCN"));
    type("cong nghe o");
    clickBeside();
    QCOMPARE(combo.currentKey(), "OTO ");

    type("dien lanh");  // isn't in the list
    QTest::keySequence(&combo, QKeySequence::Save);
    clickBeside();
    QVERIFY(combo.isOpen());
    QCOMPARE(inOpenList<QLineEdit>(combo)->selectedText(), "dien lanh");
    QTest::keyClick(&combo, Qt::Key_Escape);
    QCOMPARE(saved, QStringList("DTCN"));
    QCOMPARE(combo.currentKey(), "OTO ");
  }

  void namesakesAreToldApart() {
    ComboList combo;
    combo.setItems({{.text = "Lê Hoa", .key = "1", .more = {"Khoa Cơ khí"}},
                    {.text = "Lê Hoa", .key = "2", .more = {"Khoa Điện"}}});
    combo.show();
    const auto type = [&](const char* keys, std::initializer_list<Qt::Key> then) {
      QTest::keyClicks(&combo, keys);
      for (const Qt::Key key : then) QTest::keyClick(&combo, key);
      return combo.currentKey();
    };
    QCOMPARE(type("le hoa co", {Qt::Key_Return}), "1");
    QCOMPARE(type("le hoa dien", {Qt::Key_Return}), "2");
    QCOMPARE(type("le hoa", {Qt::Key_Return, Qt::Key_Tab, Qt::Key_Escape}), "2");
    QCOMPARE(type("le hoa", {Qt::Key_Return, Qt::Key_Down, Qt::Key_Up, Qt::Key_Return}), "1");
    // An arrow no longer chooses once something was typed in vain.
    QCOMPARE(type("le hoa", {Qt::Key_Return, Qt::Key_A, Qt::Key_Down, Qt::Key_Return, Qt::Key_Escape}), "1");
    QVERIFY(!combo.isOpen());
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

  void aWholeNameComesBeforeLongerOnes() {
    ComboList combo;
    combo.setItems({{.text = "Hòa Bình Đông", .key = "1"}, {.text = "Hòa Bình", .key = "2"}});
    combo.show();
    for (const char* typed : {"Hòa Bình", "Hoà Bình"}) {  // both spellings are in use
      combo.selectKey("1");
      QVERIFY(combo.selectText(typed, false));
      QCOMPARE(combo.currentKey(), "2");
    }
  }

  void longListShowsWhatFits() {
    ComboList combo;
    combo.setItems(places());
    combo.show();
    QTest::keyClicks(&combo, "cai be");
    auto* line = inOpenList<QLineEdit>(combo);
    auto* view = inOpenList<QTreeView>(combo);
    QCOMPARE(view->model()->rowCount(), 80);  // one commune of each district, under its heading
    const int tall = view->window()->height();
    line->setText("huyen 33 đông");
    QCOMPARE(view->model()->rowCount(), 2);
    QVERIFY(view->window()->height() < tall / 2);
    QTest::keyClick(&combo, Qt::Key_Return);
    QVERIFY(!combo.isOpen());
    QCOMPARE(combo.currentKey(), QString("33-130"));

    combo.showPopup();
    QTest::keyClick(&combo, Qt::Key_Escape);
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
    auto* view = inOpenList<QTreeView>(combo);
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
    for (const char* typed : {"24a", "24b"}) {  // the second one is ticked already
      QTest::keyClicks(&combo, typed);
      QTest::keyClick(&combo, Qt::Key_Return);
    }
    QTest::keyClick(&combo, Qt::Key_Return);
    QVERIFY(!combo.isOpen());
    QCOMPARE(combo.tickedKeys(), QStringList({"All", "24A", "24B", "25"}));
  }

  void thousandsOpenAtOnce() {
    ui::ComboItems items;
    for (int i = 0; i < 20000; ++i) items.append({QString("Phường Tân Định %1").arg(i), QString::number(i)});
    ComboList combo;
    combo.setItems(items);
    combo.show();
    const std::clock_t begun = std::clock();  // its own time, whatever else the machine does
    combo.showPopup();
    QTest::keyClicks(&combo, "19999");
    QTest::keyClick(&combo, Qt::Key_Return);
    QCOMPARE(combo.currentKey(), QString("19999"));
    QVERIFY(std::clock() - begun < 3 * CLOCKS_PER_SEC);
  }
};

QTEST_MAIN(TestComboList)
#include "tst_combolist.moc"
