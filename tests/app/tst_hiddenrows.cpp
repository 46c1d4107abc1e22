#include <QPushButton>

#include "grid/listing.h"
#include "tests/support/everywindow.h"
#include "windows/base/keptvalues.h"
#include "windows/lists/menu/gridactions.h"

// Every window's lists are filtered, typed in and given to each tool, whose panel is filled in and confirmed:
// what the filter hides stays as it is.
// One window alone: tst_hiddenrows everyList:ql_sv

using namespace sweeping;

namespace {

/// Tools that are for the whole list, and more, whatever is shown: they say so in their question, arrange the
/// list, or store what was worked out for it.
const QStringList kForAll{"ql_td/baigiang", "ql_sv/mksv",     "ql_canbo/sort",   "ql_kh/chuyen",
                          "kh_hocphan/new", "ql_ndiem/xoa",   "ql_thi/xoaphach", "ql_thi/xoakhoa",
                          "ql_thi/TuDong",  "ql_thi/TuDong1", "ql_bdiem/luu",    "xt_xt/taosogb",
                          "ts_tinh/toiuu"};

/// So that tools for everybody find somebody to do it for.
const QStringList kUntidy{
    "update udeHosoGV set account = '' where account like 'GV%' and right(mahs, 1) in ('2', '4', '6')",
    "update udeHocPhan set SoGio = SoGio + 1",
    "insert into udeConfig (VarName, VarValue) values ('ChonPhach', '1')",
};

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

/// The first column in which something can be typed, or the second.
int openColumn(const grid::Grid& list) {
  for (const int column : shownColumns(list))
    if (!list.isCellLocked(1, column)) return column;
  return 2;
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
    lists::filterRows(list, column, {filterValue(list, kept, column)});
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

class HiddenRows : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void initTestCase() { changeSchool(kUntidy); }
  void everyList_data() { addCommands(); }
  void everyList();

 private:
  void use(const QString& tool);
  void typeInto(grid::Grid& list);
  QStringList given_;  ///< who was handed to another window
};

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

void HiddenRows::use(const QString& key) {
  const QPointer<QWidget> window = open();
  QSet<QString> hidden;
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
    if (list->isVisible() && list->rowCount() > 0) {
      list->setCurrentCell(1, openColumn(*list));
      for (const HiddenRow& row : hideRows(*list)) hidden += row.key;
    }
  // Whoever is in the clipboard may be meant by it.
  for (const QString& code : gClipSV + gClipGV + QStringList(QString())) hidden.remove(code);
  if (!hidden.isEmpty()) {
    given_.clear();
    QList<QPointer<QWidget>> known = newParts<QWidget>(window);
    if (key.isEmpty())
      known.removeIf([](const QWidget* part) { return qobject_cast<const QPushButton*>(part); });
    eachTool(window, [&](ui::CommandBar& bar, const ui::Tool& tool) {
      if (tool.key == key) emit bar.triggered(tool);
    });
    confirm(window, known);
    for (const QString& code : given_ + gClipSV + gClipGV)
      if (hidden.contains(code)) {
        user_->fault(key + " takes " + code);
        break;
      }
  }
  closeAll();
  if (!hidden.isEmpty()) restore(key, hidden);
}

void HiddenRows::everyList() {
  QFETCH(QString, key);
  begin(key);
  user_->useDialog = [this](QDialog& dialog) { confirm(&dialog); };
  runCommand = [this, run = runCommand](const QString& command, const TreeChoice& choice) {
    given_ += choice.students + choice.staff;
    run(command, choice);
  };
  QStringList tools{QString()};  // stands for the buttons beside them
  eachTool(open(), [&](ui::CommandBar&, const ui::Tool& tool) {
    if (!kForAll.contains(key + '/' + tool.key)) tools += tool.key;
  });
  closeAll();
  for (const QString& tool : std::as_const(tools)) use(tool);
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(open()))
    if (list && list->isVisible()) typeInto(*list);
  end();
}

QTEST_MAIN(HiddenRows)
#include "tst_hiddenrows.moc"
