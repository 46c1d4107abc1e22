#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "grid/listing.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/session.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"
#include "widgets/style.h"
#include "windows/lists/menu/gridactions.h"

// Every window's lists are filtered, typed in and given to each tool: what the filter hides stays as it is.
// One window alone: tst_hiddenrows everyList:ql_sv

using namespace sweeping;

namespace {

/// Tools that are for the whole list, and more, whatever is shown: they say so in their question, arrange the
/// list, or store what was worked out for it.
const QStringList kForAll{"ql_td/baigiang",  "ql_sv/mksv",     "ql_canbo/sort",
                          "ql_kh/chuyen",    "kh_hocphan/new", "kh_hocphan/buildlopsv",
                          "ql_thi/xoaphach", "ql_thi/xoakhoa", "ql_bdiem/luu",
                          "xt_xt/taosogb",   "ts_tinh/toiuu"};

/// A row that the filter hid, by what tells it apart when the window has read its list anew.
struct HiddenRow {
  QString key;
  QString contents;
};

bool isOpen(const grid::Grid& list, int row) {
  for (int column = 1; column <= list.columnCount(); ++column)
    if (!list.isCellLocked(row, column)) return true;
  return false;
}

/// What can be changed in a row, and what stands behind it.
QString contents(const grid::Grid& list, int row) {
  QString text;
  for (int column = 1; column <= list.columnCount(); ++column)
    if (!list.isCellLocked(row, column) && list.columnAt(column).kind != grid::Cell::RowNumber)
      text += list.columnAt(column).key + '=' + list.text(row, column) + '|' + list.code(row, column) + ' ';
  return text;
}

/// Leaves only some rows of the list, away from the one that is current.
QHash<int, HiddenRow> hideRows(grid::Grid& list) {
  QList<int> rows = grid::shownRows(list);
  rows.removeIf([&](int row) { return isHeadingRow(list, row); });
  if (rows.size() < 3) return {};
  const int kept = rows[rows.size() / 2];
  for (const int column : shownColumns(list)) {
    if (list.columnAt(column).kind == grid::Cell::RowNumber ||
        list.shownText(kept, column) == list.shownText(rows.first(), column))
      continue;
    lists::filterRows(list, column, {list.shownText(kept, column)});
    QSet<QString> shown;
    for (const int row : shownRows(list)) shown += list.rowKey(row);
    QHash<int, HiddenRow> hidden;
    for (int row = 1; row <= list.rowCount(); ++row)
      // A total follows the others, and some lists have several rows for the same thing.
      if (list.isRowHidden(row) && isOpen(list, row) &&
          (list.rowKey(row).isEmpty() || !shown.contains(list.rowKey(row))))
        hidden[row] = {list.rowKey(row), contents(list, row)};
    return hidden;
  }
  return {};
}

}  // namespace

class HiddenRows : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void everyList_data();
  void everyList();

 private:
  QWidget* open(const QString& key);
  void closeAll();
  void use(const QString& key, const ui::Tool& tool, const QString& baseline);
  void typeInto(grid::Grid& list);

  QTemporaryDir folder_, surroundings_;
  std::unique_ptr<WillingUser> user_;
  std::unique_ptr<udeMain> main_;
};

void HiddenRows::initTestCase() {
  QStandardPaths::setTestModeEnabled(true);
  sys::setAppFolder(folder_.path());
  ui::applyStyle();
  addAllCommands();
  const auto school = smallSchool();
  school::addSurroundings(*school, surroundings_.path());
  school->copyTo(surroundings_.filePath("school.db"));
}

void HiddenRows::everyList_data() {
  QTest::addColumn<QString>("key");
  useSmallSchool();
  for (const Command& command : CommandRegistry::instance().all())
    if (!kLeftOut.contains(command.key)) QTest::addRow("%s", qPrintable(command.key)) << command.key;
}

void HiddenRows::typeInto(grid::Grid& list) {
  const auto compare = [&](const QHash<int, HiddenRow>& hidden, const QString& after) {
    for (const auto& [row, was] : hidden.asKeyValueRange())
      if (contents(list, row) != was.contents)
        return user_->fault(after + ": " + was.contents + " -> " + contents(list, row));
  };
  for (const int column : shownColumns(list)) {
    lists::showAll(list);
    QList<int> open = shownRows(list);
    open.removeIf([&](int row) { return list.isCellLocked(row, column) || isHeadingRow(list, row); });
    if (open.isEmpty()) continue;
    list.setCurrentCell(open.first(), column);
    const QHash<int, HiddenRow> hidden = hideRows(list);
    if (hidden.isEmpty()) return;
    if (list.currentRow() && !list.isRowVisible(list.currentRow())) user_->fault("a hidden row is current");
    for (const char* text : {"1", "2"})
      if (list.editCell(list.currentRow(), list.currentColumn(), text)) break;
    compare(hidden, "typing in " + list.columnAt(column).key);
    for (int row = 1; row <= list.rowCount(); ++row)
      if (list.isRowVisible(row) && isHeadingRow(list, row) && !list.isCellLocked(row, column)) {
        for (const char* text : {"1", "0"}) list.editCell(row, column, text);
        compare(hidden, "typing in the heading's " + list.columnAt(column).key);
        break;
      }
  }
}

/// Opens the window as the tree would, with something chosen in each of its boxes.
QWidget* HiddenRows::open(const QString& key) {
  const TreeChoice choice = choiceFor(*CommandRegistry::instance().find(key));
  gClipSV = {choice.code.left(10) + "01", choice.code.left(10) + "02"};
  if (choice.kind == "nh") gClipSV.clear();
  noteClipped(gClipSV);
  runCommand(key, choice);
  const QPointer<QWidget> window = openWindows(*main_).value(0);
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window))
    if (box) fillIfEmpty(*box);
  return window;
}

/// What was changed is saved on the way.
void HiddenRows::closeAll() {
  for (QWidget* window : openWindows(*main_))
    if (!window->close()) window->deleteLater();
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void HiddenRows::use(const QString& key, const ui::Tool& tool, const QString& baseline) {
  const QPointer<QWidget> window = open(key);
  QSet<QString> hidden;
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
    if (list->isVisible() && list->rowCount() > 0) {
      list->setCurrentCell(1, 2);
      for (const HiddenRow& row : hideRows(*list)) hidden += row.key;
    }
  hidden.remove({});
  if (hidden.isEmpty()) return closeAll();
  QHash<QString, qint64> writes;
  for (const QString& table : db().tables()) writes[table] = db().lastWrite(table);
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window))
    if (bar && bar->isVisible() && isEnabled(*bar, tool.key)) emit bar->triggered(tool);
  closeAll();
  std::unique_ptr<sql::Connection> before;
  const auto rowsOf = [&](sql::Connection& school, const QString& table) {
    QSet<QString> rows;  // that name one of them
    if (!school.tableExists(table)) return rows;
    const int columns = int(school.columns(table).size());
    for (const sql::Row row : school.query("select * from " + school.table(table))) {
      QStringList values;
      for (int column = 0; column < columns; ++column) values += row.text(column).trimmed();
      if (hidden.intersects(QSet(values.begin(), values.end()))) rows += values.join('|');
    }
    return rows;
  };
  for (const QString& table : db().tables()) {
    if (db().lastWrite(table) == writes.value(table) || table.toLower() == "udegiamsat") continue;
    if (!before) before = sql::Connection::memoryCopyOf(baseline);
    const QSet<QString> was = rowsOf(*before, table), is = rowsOf(db(), table);
    if (was == is) continue;
    const QString lost = (was - is).values().value(0), found = (is - was).values().value(0);
    user_->fault(tool.key + " changed " + table + ": " + lost.left(120) + " -> " + found.left(120));
  }
  if (!before) return;
  useConnection(sql::Connection::memoryCopyOf(baseline));
  logInAs("ADMIN");
}

void HiddenRows::everyList() {
  QFETCH(QString, key);
  useConnection(sql::Connection::memoryCopyOf(surroundings_.filePath("school.db")));
  logInAs("ADMIN");
  user_ = std::make_unique<WillingUser>(folder_.path());
  user_->useDialog = [](QDialog&) {};
  user_->doing = key;
  main_ = std::make_unique<udeMain>();
  main_->resize(1366, 700);
  main_->show();
  QVERIFY(main_->begin());

  QList<ui::Tool> tools;
  const QPointer<QWidget> window = open(key);
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window))
    for (const ui::Tool& tool : flat(bar ? bar->tools() : QList<ui::Tool>())) {
      if (!kForAll.contains(key + '/' + tool.key)) tools += tool;
      if (tool.icon == "save" && bar->isVisible() && isEnabled(*bar, tool.key)) emit bar->triggered(tool);
    }
  closeAll();
  const QString baseline = folder_.filePath("before.db");
  QFile::remove(baseline);
  db().copyTo(baseline);  // opening and saving may have tidied up
  for (const ui::Tool& tool : std::as_const(tools)) use(key, tool, baseline);
  open(key);
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(openWindows(*main_).value(0)))
    if (list && list->isVisible()) typeInto(*list);
  closeAll();
  main_.reset();
  const QStringList faults = user_->faults;
  user_.reset();
  QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.mid(0, 12).join('\n').left(3000)));
}

QTEST_MAIN(HiddenRows)
#include "tst_hiddenrows.moc"
