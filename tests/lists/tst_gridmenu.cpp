#include <QClipboard>
#include <QListWidget>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/rights.h"
#include "system/machine.h"
#include "tests/lists/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/base/childwindow.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/lists/menu/gridcolumns.h"
#include "windows/lists/menu/gridfilter.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/commands.h"

using namespace lists;

namespace {

class ListWindow : public ChildWindow {
 public:
  ListWindow() : ChildWindow("Danh sách", Right::All) {
    addTool({.key = "load", .caption = "Đọc danh sách"}, Right::None, [this] { ++loaded; });
    const grid::Column columns[] = {{"mahs", "Mã SV", 90}};
    list = addGrid("students", columns);
    list->addRow();
  }
  grid::Grid* list;
  int loaded = 0;
};

}  // namespace

class Students : public ListWindow {
  Q_OBJECT
};

class TestGridMenu : public QObject {
  Q_OBJECT

  std::unique_ptr<grid::Grid> list;
  QTemporaryDir folder;

  /// As a right click on the column and a choice from the menu.
  void choose(const char* key, const char* column, int rights = Right::All) {
    CheckGridMenu(*list, list->column(column), rights, "Window");
    QApplication::activePopupWidget()->close();
    DoGridMenu(key);
  }

 private slots:
  void initTestCase() {
    useSmallSchool();
    sys::setAppFolder(folder.path() + '/');
    shared::addCommands(CommandRegistry::instance());
  }
  void init() {
    list = std::make_unique<grid::Grid>();
    list->setObjectName("Grid");
    fillMarkList(*list);
  }

  void windowsOfferTheirToolsWithTheMenu() {
    ListWindow window;
    emit window.list->menuRequested(1, 1, {});
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    QStringList captions;
    for (const QAction* action : menu->actions()) captions << action->text();
    QVERIFY(captions.contains("Đọc danh sách") && captions.contains("Lọc theo cột"));
    menu->actions().first()->trigger();
    menu->close();
    QCOMPARE(window.loaded, 1);
    DoGridMenu("g_hide");
    QCOMPARE(window.list->visualColumn("mahs"), 0);
  }

  void keyPrintsTheListUnderItsWindowsName() {
    std::unique_ptr<QWidget> preview;
    ShowChildForm = [&](QWidget* window) { preview.reset(window); };
    ListWindow window;
    window.list->setFocus();
    QTest::keyClick(window.list, Qt::Key_P, Qt::ControlModifier);
    QVERIFY(preview);
    QVERIFY(static_cast<udeRptPrev&>(*preview).document().pageText(0).contains("DANH SÁCH"));
    QCOMPARE(db().value("select top 1 NoiDung from udeGiamSat order by ID desc").text(), "Danh sách -> In");
  }

  void windowsShowTheCaptionsChosenForThem() {
    KeepColCaption(*ListWindow().list, "Students", "mahs", "Số thẻ");
    Students window;
    window.show();
    QCOMPARE(window.list->columnAt("mahs").caption, "Số thẻ");
  }

  void filtersUnderTheirHeadings() {
    Answers answers;
    answers.giveDialog([](QDialog& dialog) {
      dialog.findChild<QLineEdit*>("search")->setText("thi cuc");
      return true;
    });
    choose("g_loccot", "hoten");
    QCOMPARE(shownTexts(*list, "hoten"), QStringList({"Lớp B", "Lê Thị Cúc"}));
    QCOMPARE(shownTexts(*list, "~tt"), QStringList({"1", "2"}));
    choose("g_show", "hoten");
    QCOMPARE(shownTexts(*list, "hoten").size(), 5);
    QCOMPARE(shownTexts(*list, "~tt").last(), "5");

    // A list that numbers its rows under each heading keeps these numbers.
    const QStringList numbers{"", "1", "2", "", "1"};
    for (int row = 1; row <= list->rowCount(); ++row) list->setText(row, "~tt", numbers[row - 1]);
    choose("g_show", "hoten");
    QCOMPARE(shownTexts(*list, "~tt"), numbers);
  }

  void ticksAreFilteredByTheirWords_data() {
    QTest::addColumn<QString>("words");
    QTest::addColumn<QStringList>("offered");
    QTest::newRow("their own") << "Nữ/Nam" << QStringList({"Nam", "Nữ"});
    QTest::newRow("none") << "" << QStringList({"Có", "Không"});
  }
  void ticksAreFilteredByTheirWords() {
    QFETCH(QString, words);
    QFETCH(QStringList, offered);
    list->changeColumn("nu", [&](grid::Column& column) { column.words = words; });
    list->setText(3, "nu", {});  // as many lists show who has no tick
    list->setRowVisible(5, false);
    list->addRow();
    list->setChecked(6, "nu", false);
    Answers answers;
    QStringList values;
    answers.giveDialog([&](QDialog& dialog) {
      const auto* box = dialog.findChild<QListWidget*>();
      for (int i = 0; i < box->count(); ++i) values += box->item(i)->data(Qt::UserRole).toString();
      dialog.findChild<QLineEdit*>("search")->setText(words.isEmpty() ? "khong" : "nam");
      return true;
    });
    choose("g_loccot", "nu");
    QCOMPARE(values, offered);
    QCOMPARE(shownTexts(*list, "mahs"), QStringList({"", "002", ""}));
  }

  void filteredDatesStandByTheCalendar() {
    const QStringList days{"01/12/2004", "13/01/2005", "02/03/2005"};
    list->changeColumn("ngay", [](grid::Column& column) { column.kind = grid::Cell::Text; });
    for (const auto& [row, day] : {std::pair(5, 0), {2, 1}, {3, 2}}) list->setText(row, "ngay", days[day]);
    Answers answers;
    QStringList offered;
    answers.giveDialog([&](QDialog& dialog) {
      const auto* values = dialog.findChild<QListWidget*>();
      for (int i = 0; i < values->count(); ++i) offered += values->item(i)->data(Qt::UserRole).toString();
      return false;
    });
    choose("g_loccot", "ngay");
    QCOMPARE(offered, days);
  }

  void fillsOnlyRowsOfTheList() {
    Answers answers;
    QSignalSpy saved(list.get(), &grid::Grid::changesFinished);
    list->setRowLocked(4);  // "Lớp B"
    list->setCurrentCell(2, "xeploai");
    answers.give(true);
    choose("g_copy", "xeploai");
    QCOMPARE(shownTexts(*list, "xeploai"), QStringList({"", "Khá", "Khá", "", "Khá"}));
    QCOMPARE(list->code(5, "xeploai"), "K");
    QCOMPARE(saved.size(), 1);

    list->setText(2, "mahs", "SV099");
    list->setCurrentCell(2, "mahs");
    answers.give(true);
    choose("g_tang", "mahs");
    QCOMPARE(shownTexts(*list, "mahs"), QStringList({"", "SV099", "SV100", "", "SV101"}));
    list->setText(2, "mahs", "0099/2026");
    answers.give(true);
    choose("g_tang", "mahs");
    QCOMPARE(shownTexts(*list, "mahs"), QStringList({"", "0099/2026", "0100/2026", "", "0101/2026"}));

    list->setEditable(false);
    choose("g_tang", "mahs");
    QCOMPARE(list->text(3, "mahs"), "0100/2026");
  }

  void keepsLayoutAndCaptions_data() {
    QTest::addColumn<QString>("name");
    QTest::newRow("in a file") << "marks";
    QTest::newRow("for the whole school") << "InbangdiemThanhPhan";
  }
  void keepsLayoutAndCaptions() {
    QFETCH(QString, name);
    list->setLayoutName(name);
    Answers answers;
    choose("g_hide", "tien");
    answers.giveDialog([](QDialog& dialog) {
      grid::Grid& columns = static_cast<GridColumns&>(dialog).columns();
      columns.setText(columns.findRow("mahs"), "caption", "Số thẻ");
      columns.swapRows(columns.findRow("mahs"), columns.findRow("hoten"));
      return true;
    });
    choose("g_cot", "mahs");
    choose("g_vert", "mahs");
    choose("g_save", "mahs");

    grid::Grid next;
    next.setObjectName("Grid");
    fillMarkList(next);
    next.setLayoutName(name);
    LoadGridLayout(next);
    ApplyColCaptions(next, "Window");
    QCOMPARE(next.columnAt("mahs").caption, "Số thẻ");
    QCOMPARE(next.visualColumn("mahs"), 3);
    QCOMPARE(next.visualColumn("tien"), 0);
    QCOMPARE(next.hasVerticalLines(), name != "marks");
  }

  void keepsTheChosenColumnsOfAWindow() {
    Answers answers;
    answers.giveDialog([](QDialog& dialog) {
      grid::Grid& columns = static_cast<GridColumns&>(dialog).columns();
      columns.setNumber(columns.findRow("mahs"), "width", 140);
      columns.setChecked(columns.findRow("tien"), "shown", false);
      columns.swapRows(columns.findRow("diem"), columns.findRow("hoten"));
      return true;
    });
    choose("g_cot", "mahs");
    grid::Grid next;
    next.setObjectName("Grid");
    fillMarkList(next);
    ApplyColVisibility(next, "Window");
    QCOMPARE(next.columnAt("mahs").width, 140);
    QVERIFY(next.columnAt("tien").hidden && !next.columnAt("mahs").hidden);
    QCOMPARE(next.visualColumn("diem"), 3);
    QCOMPARE(next.visualColumn("hoten"), 5);
  }

  void aViewsHiddenColumnsAreNotKeptForTheWindow() {
    Answers answers;
    const auto hiddenNextTime = [] {
      grid::Grid next;
      next.setObjectName("Grid");
      fillMarkList(next);
      ApplyColVisibility(next, "Window");
      QStringList hidden;
      for (const char* key : {"mahs", "hoten", "tien"})
        if (next.columnAt(key).hidden) hidden += key;
      return hidden;
    };
    list->setColumnVisible("hoten", false);  // as the window does it
    choose("g_hide", "tien");
    choose("g_save", "mahs");
    QCOMPARE(hiddenNextTime(), QStringList{"tien"});

    list->setLayoutName("InbangdiemThanhPhan");
    choose("g_hide", "mahs");
    choose("g_save", "diem");
    QCOMPARE(hiddenNextTime(), QStringList{"tien"});
  }

  void tellsOfADamagedLayout() {
    QFile file(gridLayoutFile(*list));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write("{\"kind\":\"grid layout\",\"columns\":[{}]}");
    file.close();
    Answers answers;
    LoadGridLayout(*list);
    QVERIFY(answers.shown.value(0).contains("marks.bml"));
    QCOMPARE(list->visualColumn("tien"), 6);
  }

  void printsTheGridUnderItsTitle() {
    Answers answers;
    std::unique_ptr<QWidget> preview;
    ShowChildForm = [&](QWidget* window) { preview.reset(window); };
    list->setTitle("Điểm thi lớp A");
    choose("g_print", "mahs");
    QVERIFY(preview);
    QVERIFY(static_cast<udeRptPrev&>(*preview).document().pageText(0).contains("Điểm thi lớp A"));
  }

  void spreadsheetsTakeTheCopiedListAsItIs() {
    list->setText(2, "hoten", "Ánh <b> & \"Bé\", 2,5");
    choose("g_clipboard", "mahs");
    const QMimeData* copied = QGuiApplication::clipboard()->mimeData();
    QCOMPARE(copied->text().count('\n'), 6);
    const QString table = copied->html();
    QCOMPARE(table.count("<tr>"), 6);
    for (const char* cell :
         {"<td sdnum=\"1033;0;@\">001</td>", "<td sdval=\"1500000\" sdnum=\"1033;\">",
          "<td sdval=\"1\" sdnum=\"1033;\">1</td><td sdnum=\"1033;0;@\">Khá</td>",  // a tick
          ">Ánh &lt;b&gt; &amp; &quot;Bé&quot;, 2,5</td>"})
      QVERIFY2(table.contains(cell), qPrintable(table));

    // Of a column of texts those are numbers that are no codes.
    struct {
      const char *text, *other, *kind;
      grid::Trait names = grid::Names(grid::RowName::None);
    } texts[] = {
        {"7.5", "vắng", "sdval=\"7.5\" sdnum=\"1033;\""},
        {"7,5", "0.5", "sdval=\"7.5\" sdnum=\"1033;\""},
        {"1.10", "1.9", "sdval=\"1.1\" sdnum=\"1033;0;0.00\""},
        {"8", "04/12/2025", "sdval=\"8\" sdnum=\"1033;\""},
        {"8", "01/2025", "sdnum=\"1033;0;@\""},
        {"8", "0901", "sdnum=\"1033;0;@\""},
        {"8", "+84 901", "sdnum=\"1033;0;@\""},
        {"8", "2301010001", "sdnum=\"1033;0;@\""},
        {"500.000", "7", "sdnum=\"1033;0;@\""},
        {"101", "102", "sdnum=\"1033;0;@\"", grid::Names(grid::RowName::Code)},
    };
    for (const auto& [text, other, kind, names] : texts) {
      const int column = list->addColumn({"x", "X", 50, grid::Cell::Text, names});
      list->setText(1, column, text);
      list->setText(2, column, other);
      choose("g_clipboard", "mahs");
      const QString html = QGuiApplication::clipboard()->mimeData()->html();
      QVERIFY2(html.contains(QString("<td %1>%2</td></tr>").arg(kind, text)), qPrintable(html));
    }
  }

  void copyingAndPrintingNeedTheirRight() {
    QStringList refused;
    for (const ui::Tool& tool : gridMenuTools({.grid = *list, .column = 2, .rights = Right::Edit}))
      if (!tool.enabled) refused << tool.key;
    QCOMPARE(refused, QStringList({"g_clipboard", "g_excel", "g_print"}));
    Answers answers;
    choose("g_excel", "mahs", Right::Edit);
    QCOMPARE(answers.shown.size(), 1);  // told of the missing right, not asked for a file

    // The statistics would print the whole list, too.
    for (const int rights : {int(Right::Edit), Right::Edit | Right::Print}) {
      int printing = 0;
      answers.giveDialog([&](QDialog& dialog) {
        for (const QPushButton* button : dialog.findChildren<QPushButton*>())
          printing += button->text().startsWith("In ");
        return true;
      });
      choose("g_tk", "mahs", rights);
      QCOMPARE(printing, allows(rights, Right::Print) ? 1 : 0);
    }
  }

  void findsPastHiddenRowsAndAroundTheEnd() {
    list->setRowVisible(2, false);
    list->setCurrentCell(5, "hoten");
    const CellPlace place = findText(*list, "tran van");
    QCOMPARE(place.row, 3);
    QCOMPARE(findText(*list, "Ánh").row, 0);
    QCOMPARE(findText(*list, "tran", true).row, 0);
  }
};

QTEST_MAIN(TestGridMenu)
#include "tst_gridmenu.moc"
