#include <QClipboard>
#include <QLineEdit>

#include "grid/listing.h"
#include "report/preview.h"
#include "rules/common/codes.h"
#include "rules/common/mainwindow.h"
#include "sql/columntexts.h"
#include "tests/support/choosing.h"
#include "tests/support/everywindow.h"
#include "tests/support/pages.h"
#include "tests/support/reopenedclass.h"
#include "widgets/tabstrip.h"
#include "windows/base/childwindow.h"

using namespace sweeping;

// Marks, conduct, scores and the like are corrected while a window stands open. It then shows, prints and
// stores the same as one that is opened afterwards.
// One line alone: tst_standing 'isLikeAFreshOne:ql_tot loc: in'

class Standing : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    prepareWindows(folder_);
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
    ended_ = reopenedClass("31");
    QFile::remove(folder_.filePath("school.db"));
    db().copyTo(folder_.filePath("school.db"));
  }
  void isLikeAFreshOne_data();
  void isLikeAFreshOne();
  void listsWhatItWasOpenedFor_data();
  void listsWhatItWasOpenedFor();
  void givesNobodyHisNeighbours_data();
  void givesNobodyHisNeighbours();

 private:
  /// When the marks are corrected, seen from a window.
  enum class Corrected { Never, Before, WhileInFront, WhileAway };
  static void correct();
  static void compare(const QStringList& standing, const QStringList& fresh);
  static void use(QWidget& window, const QString& steps);
  static QStringList shownIn(const QWidget& window);
  static QStringList stored();

  QTemporaryDir folder_;
  QString ended_;  ///< a class that has ended
};

void Standing::isLikeAFreshOne_data() {
  // A step is a tool, a tab, a button, a box=with what is chosen in it, a box:with what is typed there, or
  // "back" from another window, in which something was stored.
  QTest::addColumn<QString>("command");
  QTest::addColumn<QString>("before");
  QTest::addColumn<QString>("tool");
  const auto row = [](const char* command, const char* before, const char* tool) {
    QTest::addRow("%s %s: %s", command, before, tool) << command << before << tool;
  };
  row("ql_tot", "loc", "in");
  row("ql_tot", "loc luu", "bmButton4");
  row("ql_bdiem", "cboHK=KHOA load", "in");
  row("ql_bdiem", "cboHK=nam load", "luu");
  row("ql_bdiem", "cboHK=KHOA load chuyen CboXet=Đạt cboLydo=LD02", "bmButton1");
  row("ql_bdiem", "cboHK=KHOA load thilai", "in");
  row("ql_bdiem", "cboHK=nam load thilai loc7", "in");
  row("ql_bdiemHL", "load", "in");
  row("ql_nam", "load", "in");
  row("ql_chitiet", "open", "in");
  row("ql_chitietmax", "open", "in");
  row("ql_dk", "load", "inbd");
  row("ql_dk", "cboDkien=1", "kxthilai");
  row("ql_tl", "doclai", "in");
  row("ql_nd", "refresh", "in");
  row("ql_rl", "refresh", "in");
  row("rl_ct", "doc", "in");
  row("rl_tonghop", "refresh", "in");
  row("ql_thrl", "refresh", "in");
  row("xt_xt", "cboDK=>= txtDiem:15", "ttuyen save");
  row("bc_vang", "", "in");
  row("rep_uutien", "", "in");
  row("rep_kg", "", "in");
  row("rep_kg", "cboLoai=Khá", "in");
  row("rep_KhaGioi", "", "in");
  row("rep_KhaGioi", "loadhp", "in");
  row("ql_llop", "", "in");
}

void Standing::isLikeAFreshOne() {
  QFETCH(QString, command);
  QFETCH(QString, before);
  QFETCH(QString, tool);
  const auto outcome = [&](Corrected when) {
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
    logInAs("ADMIN");
    const Command& known = *CommandRegistry::instance().find(command);
    const TreeChoice choice = command == "ql_tot" ? TreeChoice{"lo", ended_} : choiceFor(known);
    currentChoice = [&] { return choice; };
    WillingUser user(folder_.path());
    user.useDialog = [](QDialog&) {};
    QStringList outcome;
    const QScopedValueRollback show(ShowChildForm, std::function<void(QWidget*)>([&](QWidget* shown) {
                                      if (auto* paper = qobject_cast<report::Preview*>(shown))
                                        outcome += pages::texts(paper->document());
                                      delete shown;
                                    }));
    if (when == Corrected::Before) correct();
    const std::unique_ptr<QWidget> window(known.window(choice));
    window->setAttribute(Qt::WA_DeleteOnClose, false);
    window->show();
    use(*window, before);
    const QScopedValueRollback ticked(gListChoice.recordKinds, {"LT"});  // above the tree, since it was read
    if (when == Corrected::WhileInFront) correct();
    if (when == Corrected::WhileAway) {
      window->hide();
      correct();
      window->show();
    }
    const QStringList seen = when == Corrected::WhileInFront ? QStringList() : shownIn(*window);
    use(*window, tool);
    return std::pair(seen, outcome + stored() + user.faults);
  };

  const auto [seen, left] = outcome(Corrected::Before);
  QVERIFY(outcome(Corrected::Never).second != left);
  compare(outcome(Corrected::WhileInFront).second, left);
  const auto [seenAgain, leftLater] = outcome(Corrected::WhileAway);
  compare(seenAgain, seen);
  compare(leftLater, left);
}

/// Another cohort is clicked in the tree, then a tool or a box in the window. Some tools ask the tree.
void Standing::listsWhatItWasOpenedFor_data() {
  QTest::addColumn<QString>("command");
  QTest::addColumn<QString>("steps");
  QTest::addColumn<bool>("asksTree");
  const auto row = [](const char* command, const char* steps, bool asksTree = false) {
    QTest::addRow("%s: %s", command, steps) << command << steps << asksTree;
  };
  row("ql_sv", "refresh");
  row("xt_hs", "refreshall");
  row("ql_ndiem", "cboHocPhan=1010021");
  row("ql_tl", "refresh1 cboHocPhan=1010021");
  row("ql_tl", "back");
  row("ql_tt", "cCoCty thongke");
  row("ql_tt", "load", true);
  row("ql_uutien", "cboHK=2");
  row("ql_uutien", "refresh", true);
  row("rep_uutien", "bmCheck1 bmCheck1");
  row("rep_uutien", "load", true);
  row("bc_dd", "hv");
  row("bc_dd", "bmButton2", true);
  row("rl_ct", "cboKy=2");
  row("rl_ct", "doc", true);
}

void Standing::listsWhatItWasOpenedFor() {
  QFETCH(QString, command);
  QFETCH(QString, steps);
  QFETCH(bool, asksTree);
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  for (const int repetition : {3, 4})
    db().exec(
        "insert into udeMienThi (mahs, mahp, Loai) select mahs, '1010021', ? from udeHoSoSV where mahs "
        "like '10102%'",
        {repetition});
  WillingUser user(folder_.path());
  const auto shown = [&](const TreeChoice& opened, const TreeChoice& clicked) {
    const QScopedValueRollback before(gListChoice);
    const auto click = [](const TreeChoice& node) {
      gListChoice.classes = node.classes;
      currentChoice = [=] { return node; };
    };
    std::unique_ptr<QWidget> window;
    const QScopedValueRollback show(
        ShowChildForm, std::function<void(QWidget*)>([&](QWidget* shown) { window.reset(shown); }));
    click(opened);
    const Command& known = *CommandRegistry::instance().find(command);
    known.action ? known.action(opened) : ShowChildForm(known.window(opened));
    window->setAttribute(Qt::WA_DeleteOnClose, false);
    window->show();
    click(clicked);
    use(*window, steps);
    return shownIn(*window);
  };

  const TreeChoice major{"ng", command == "xt_hs" ? "20102" : "10102", "Ngành"};
  const auto cohort = [&](const char* year) {
    return TreeChoice{
        "no", major.code, "Khóa",
        sql::codesIn(db().query("select Malop from udeLop where Malop like ?", {major.code + year + '%'}))};
  };
  const TreeChoice first = cohort(command == "xt_hs" ? "25" : "23"),
                   second = cohort(command == "xt_hs" ? "26" : "24");
  QVERIFY(shown(first, first) != shown(second, second));
  const TreeChoice& listed = asksTree ? second : first;
  compare(shown(first, second), shown(listed, listed));
  if (!asksTree) compare(shown(major, first), shown(major, major));

  TreeChoice grown = first;  // another class has come to the cohort
  grown.classes += second.classes;
  compare(shown(first, grown), shown(grown, grown));
}

/// One has left the class since, and another one has come. A column that was copied from today's list is
/// stopped; and while something typed waits, saving still compares it with what its user has read.
void Standing::givesNobodyHisNeighbours_data() {
  QTest::addColumn<QString>("column");
  QTest::newRow("ql_dd") << "N17/11/2025";
  QTest::newRow("nh_dd") << "N17/11/2025";
  QTest::newRow("ql_cam") << "gc";
  QTest::newRow("ql_uutien") << "DO03";
  QTest::newRow("ql_song") << "DiaChi";
  QTest::newRow("ql_tt") << "GhichuTT";
  QTest::newRow("nn_ht") << "quatrinh";
}

void Standing::givesNobodyHisNeighbours() {
  QFETCH(QString, column);
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  WillingUser user(folder_.path());
  const Command& known = *CommandRegistry::instance().find(QTest::currentDataTag());
  const TreeChoice choice = choiceFor(known);
  if (choice.kind == "nh")
    db().exec("insert into udeLopHocPhanCT (malopHP, mahs) select ?, mahs from udeHoSoSV where mahs like ?",
              {choice.code, ended_ + "_[1-9]"});
  const auto open = [&] {
    std::unique_ptr<QWidget> window(known.window(choice));
    window->setAttribute(Qt::WA_DeleteOnClose, false);
    window->show();
    if (auto* units = window->findChild<ui::ComboList*>("cboHocPhan")) fillIfEmpty(*units);
    if (column.startsWith('N')) {  // of a roll, where the day is chosen first
      auto& days = *window->findChild<grid::Grid*>("Grid");
      days.setCurrentCell(1, column);
      QTest::keyClick(&days, Qt::Key_Return);
    }
    return window;
  };
  const std::unique_ptr<QWidget> window = open();
  auto& list = *window->findChild<grid::Grid*>("Grid");
  const auto students = [&] {
    QStringList keys = grid::shownKeys(list);
    keys.removeIf([](const QString& key) { return key.size() != kStudentCode; });
    keys.removeDuplicates();
    return keys;
  };
  const auto firstOpen = [&] {
    int row = list.findRow(students().first());
    while (list.isCellLocked(row, column)) ++row;
    return row;
  };
  const auto comeBack = [&](const QString& newcomer) {
    window->hide();
    const QString leaving = students()[1], code = leaving.left(kClassCode) + newcomer;
    db().exec("update udeLopHocPhanCT set mahs = ? where mahs = ?", {code, leaving});
    db().exec("update udeHoSoSV set mahs = ?, stt = 99 where mahs = ?", {code, leaving});
    window->show();
  };

  list.editCell(firstOpen(), column, "1");
  QTest::keyClick(&list, Qt::Key_Z, Qt::ControlModifier);
  comeBack("9Y");
  const QStringList shown = shownIn(*window);
  compare(shown, shownIn(*open()));
  list.setCurrentCell(firstOpen(), column);
  QStringList lines;
  while (lines.size() < students().size()) lines += QString::number(lines.size() % 2);
  QGuiApplication::clipboard()->setText(lines.join('\n') + '\n');
  list.paste();
  compare(shownIn(*window), shown);

  list.editCell(firstOpen(), column, "1");
  const bool waits = static_cast<ChildWindow&>(*window).hasChanges();
  const QStringList typed = shownIn(*window);
  comeBack("9Z");
  if (waits) {
    compare(shownIn(*window), typed);
    use(*window, "save");
  }
  compare(shownIn(*window), shownIn(*open()));

  // Where reading fails, nothing is typed that would be lost, or over what a colleague has entered.
  const int row = firstOpen();
  window->hide();
  const std::unique_ptr<QWidget> colleague = open();
  colleague->findChild<grid::Grid*>("Grid")->editCell(row, column, "0");
  if (waits) use(*colleague, "save");
  const QStringList entered = shownIn(*open());
  const QString table = column.startsWith('N') ? "udeMienThi" : "udeHoSoSV";
  db().exec("exec sp_rename '" + table + ".mahs', 'ma', 'COLUMN'");
  window->show();
  db().exec("exec sp_rename '" + table + ".ma', 'mahs', 'COLUMN'");
  list.editCell(row, column, "2");
  if (waits) use(*window, "save");
  compare(shownIn(*open()), entered);
  compare(shownIn(*window), entered);
}

void Standing::compare(const QStringList& standing, const QStringList& fresh) {
  for (qsizetype i = 0; i < std::min(fresh.size(), standing.size()); ++i) QCOMPARE(standing[i], fresh[i]);
  QCOMPARE(standing.size(), fresh.size());
}

void Standing::correct() {
  for (const QString& table : db().tables())
    if (table.startsWith("udediem1", Qt::CaseInsensitive)) {
      db().exec("update " + table +
                " set diem = 10 - diem where diem between 0 and 10 and mahp not like 'RL%'");
      db().exec("update " + table + " set diem = 100 - diem where mahp = 'RLHK' and maheso = 'TC'");
    }
  db().exec("update udeHoSoSV set Diem1 = 10 - Diem1, DiemTong = 30 - DiemTong where mahs like '2%'");
  db().exec("update udeMienThi set vangLTK = isnull(vangLTK, 0) + 1");
  db().exec("delete from udemiengiam");
  db().exec("insert into udemiengiam (mahs, HocKy, Doituong) select mahs, 1, 'DO05' from udeHoSoSV");
}

void Standing::use(QWidget& window, const QString& steps) {
  for (const QString& step : steps.split(' ', Qt::SkipEmptyParts)) {
    auto& tools = static_cast<ChildWindow&>(window);
    if (step == "back") {
      window.hide();
      db().exec("update udeHoSoSV set stt = stt");
      window.show();
    } else if (step.contains('='))
      chooseIn(window, qPrintable(step.section('=', 0, 0)), step.section('=', 1));
    else if (step.contains(':'))
      QTest::keyClicks(window.findChild<QLineEdit*>(step.section(':', 0, 0)), step.section(':', 1) + '\r');
    else if (auto* button = window.findChild<QAbstractButton*>(step))
      button->click();
    else if (std::ranges::count(tools.tools(), step, &ui::Tool::key))
      tools.DoToolBar(step);
    else if (auto* tabs = window.findChild<ui::TabStrip*>())
      QVERIFY2(tabs->select(step), qPrintable(step));
    else
      QFAIL(qPrintable("no " + step));
  }
}

/// But for the time of day, which a mark sheet tells at its end.
QStringList Standing::shownIn(const QWidget& window) {
  static const QRegularExpression time("\\d\\d:\\d\\d:\\d\\d");
  QStringList lines;
  for (const grid::Grid* list : window.findChildren<grid::Grid*>())
    for (int row = 1; row <= list->rowCount(); ++row) {
      QString line;
      for (int column = 1; column <= list->columnCount(); ++column)
        if (!list->columnAt(column).hidden) line += list->shownText(row, column) + '|';
      if (list->isRowVisible(row)) lines += line.remove(time);
    }
  return lines;
}

/// But for the marks, who did what, and how he likes his windows.
QStringList Standing::stored() {
  QStringList rows;
  for (const QString& table : db().tables()) {
    if (table.contains(
            QRegularExpression("^ude(giamsat|config|diem1.*)$", QRegularExpression::CaseInsensitiveOption)))
      continue;
    QStringList ofTable;
    const int columns = int(db().columns(table).size());
    for (const sql::Row row : db().query("select * from " + db().table(table))) {
      QStringList values;
      for (int column = 1; column < columns; ++column) values += row.text(column).trimmed();
      ofTable += table + ": " + values.join('|');
    }
    ofTable.sort();
    rows += ofTable;
  }
  return rows;
}

QTEST_MAIN(Standing)
#include "tst_standing.moc"
