#include "grid/listing.h"
#include "tests/support/everywindow.h"

// In each column of every window's lists something is changed and taken back with Ctrl+Z: then the list shows
// what it showed, and saving leaves the school as it was. What a window stores at once stays as it is stored,
// and the user is told so. One window alone: tst_takenback everyColumn:ql_sv

using namespace sweeping;

namespace {

/// Where it takes nothing back: these lists hold ticks and figures to work with, which no button stores, or
/// store beside the school's tables; ql_view keeps its ticks beside the grid. The mark sheet has a test of
/// its own.
const QStringList kNotOffered{"ql_td", "ql_view", "ql_thi",  "ql_nd",   "ql_tl",     "clip_btvh",
                              "tn_tk", "ql_in",   "rep_rpt", "clip_in", "udePhanLop"};
/// It stores at once, and stores the old marks again.
const QString kStoresAgain = "ql_ndiem";

QStringList contents(const grid::Grid& list, bool storesAgain = false) {
  QStringList rows;
  for (int row = 1; row <= list.rowCount(); ++row) {
    QString text = list.isRowChanged(row) && !storesAgain ? "* " : "";
    for (int column = 1; column <= list.columnCount(); ++column)
      text += list.text(row, column) + '|' + list.code(row, column) + '|';
    rows += text;
  }
  return rows;
}

/// Types into a cell something that it may take and doesn't hold; column 0 stands for a block that is
/// emptied.
bool change(grid::Grid& list, int row, int column) {
  if (column == 0) {
    list.select(
        {row, std::min(2, list.columnCount()), std::min(row + 1, list.rowCount()), list.columnCount()});
    const QStringList before = contents(list);
    const QPointer<grid::Grid> alive = &list;
    QTest::keyClick(&list, Qt::Key_Delete);
    return !alive || contents(list) != before;
  }
  QStringList texts{"1", "0", "2", "01/12/2025", "A"};
  for (int other = 1; other <= list.rowCount(); ++other) texts += list.text(other, column);
  texts.removeDuplicates();
  const QString before = list.text(row, column);
  for (const QString& text : texts.mid(0, 12))
    if (text != before && list.editCell(row, column, text)) return true;
  return false;
}

}  // namespace

class TakenBack : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyColumn_data() { addCommands(); }
  void everyColumn();

 private:
  /// False when the window stored the action, and so has to be opened anew.
  bool takeBack(grid::Grid& list, int column, bool inHeading);
};

bool TakenBack::takeBack(grid::Grid& list, int column, bool inHeading) {
  int row = 1;
  const auto isOpen = [&] {
    return list.isRowVisible(row) && isHeadingRow(list, row) == inHeading &&
           (column == 0 || !list.isCellLocked(row, column));
  };
  while (row <= list.rowCount() && !isOpen()) ++row;
  if (row > list.rowCount()) return true;
  const QString what = (column ? list.columnAt(column).key : "Delete") + (inHeading ? " of a heading" : "");
  const bool storesAgain = user_->doing == kStoresAgain;
  const QStringList before = contents(list, storesAgain);
  const QPointer<grid::Grid> alive = &list;
  if (!change(list, row, column)) return true;
  const bool isStored = isWritten(), isOffered = !isStored && !kNotOffered.contains(user_->doing);
  const QStringList after = alive ? contents(list) : QStringList();
  user_->wasTold = false;
  if (alive) QTest::keyClick(alive, Qt::Key_Z, Qt::ControlModifier);
  if (alive && isStored && !storesAgain && !user_->wasTold)
    user_->fault(what + " is stored at once, and Ctrl+Z says nothing");
  const QStringList now = alive ? contents(list, storesAgain) : QStringList();
  const QStringList& wanted = isOffered || storesAgain ? before : after;
  for (qsizetype i = 0; i < std::max(now.size(), wanted.size()); ++i)
    if (now.value(i) != wanted.value(i)) {
      user_->fault(what + ": " + wanted.value(i) + " -> " + now.value(i));
      break;
    }
  return isOffered;
}

void TakenBack::everyColumn() {
  QFETCH(QString, key);
  begin(key);
  const auto lists = [this] {
    QList<QPointer<grid::Grid>> lists = partsOf<grid::Grid>(open());
    lists.removeIf([](auto& list) { return !list->isVisible() || !list->isEditable(); });
    return lists;
  };
  QList<QPointer<grid::Grid>> open = lists();
  for (qsizetype i = 0; i < open.size(); ++i)
    for (int column = 0; open.value(i) && column <= open[i]->columnCount(); ++column)
      for (const bool inHeading : {false, true}) {
        if (!open.value(i) || column > open[i]->columnCount()) continue;
        const bool isNote = open[i]->columnAt(column).key == "Ghichu";  // its row stays, and says nothing
        if (takeBack(*open[i], column, inHeading)) continue;
        closeAll();
        restore("taking back", {}, key == kStoresAgain && !isNote);
        open = lists();
      }
  closeAll();
  // A caption's height is measured anew each time, and kept.
  restore("taking back and saving", {}, key != "ql_mauin");
  end();
}

QTEST_MAIN(TakenBack)
#include "tst_takenback.moc"
