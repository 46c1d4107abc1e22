#include <QClipboard>

#include "grid/listing.h"
#include "tests/support/everywindow.h"
#include "widgets/tabstrip.h"
#include "windows/lists/files/clipimport.h"

// Two lines of each list that a window or one of its tools shows come back from a spreadsheet the other way
// round: no row is left with a part of its own values and a part of the other's.
//
// One window alone: tst_otherorder everyList:sys_diem

using namespace sweeping;

namespace {

QStringList textsIn(const grid::Grid& list, int row) {
  QStringList texts;
  for (const int column : shownColumns(list)) texts += list.text(row, column).simplified();
  return texts;
}

/// Gives the cell something else than stands in the other row.
void tellApart(const QPointer<grid::Grid>& list, int column, int row, int other) {
  for (const char* text : {"1", "0", "7", "6", "05/12/2025", "06/12/2025"})
    if (!list || column > list->columnCount() ||
        (!list->hasValue(other, column, text) && list->editCell(row, column, text)))
      return;
}

}  // namespace

class OtherOrder : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyList_data() { addCommands(); }
  void everyList();

 private:
  void tryLists(const QWidget* window);
  void swap(const QPointer<grid::Grid>& list, int above, int below);
  void compare(const grid::Grid& list, int row, const QStringList& own, const QStringList& other);
  QSet<QString> tried_;
};

void OtherOrder::compare(const grid::Grid& list, int row, const QStringList& own, const QStringList& other) {
  const QStringList now = textsIn(list, row);
  const QList<int> columns = shownColumns(list);
  bool came = false, stayed = false;
  for (qsizetype i = 0; i < std::min(now.size(), own.size()); ++i) {
    // A blank takes nothing away, and the rows keep their running numbers.
    if (own[i] == other[i] || other[i].isEmpty() || lists::isRunningNumber(list.columnAt(columns[i])))
      continue;
    came |= now[i] == other[i];
    stayed |= now[i] == own[i];
  }
  if (came && stayed) user_->fault(list.layoutName() + ": " + own.join('|') + " -> " + now.join('|'));
}

void OtherOrder::swap(const QPointer<grid::Grid>& list, int above, int below) {
  for (const int column : shownColumns(*list))
    if (list && column <= list->columnCount() && list->columnAt(column).names == grid::RowName::None &&
        list->text(above, column) == list->text(below, column))
      tellApart(list, column, below, above);
  if (!list || list->rowCount() < below) return;
  const QStringList first = textsIn(*list, above), second = textsIn(*list, below);
  QGuiApplication::clipboard()->setText(second.join('\t') + '\n' + first.join('\t') + '\n');
  for (int time = 0; time < 2 && list; ++time) {  // where others have come he is told once
    list->setCurrentCell(above, shownColumns(*list).first());
    list->paste();
  }
  if (!list || list->rowCount() < below) return;
  compare(*list, above, first, second);
  compare(*list, below, second, first);
}

/// The first two rows and the last two: only some may take something.
void OtherOrder::tryLists(const QWidget* window) {
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window)) {
    if (!list || !list->isEditable()) continue;
    QList<int> rows = shownRows(*list);
    rows.removeIf(
        [&](int row) { return isHeadingRow(*list, row) || list->isRowAside(row) || list->isRowLocked(row); });
    QString name = list->layoutName();
    for (const int column : shownColumns(*list)) name += ' ' + list->columnAt(column).key;
    if (rows.size() < 2 || tried_.contains(name)) continue;
    tried_ += name;
    swap(list, rows[0], rows[1]);
    if (list && rows.last() <= list->rowCount()) swap(list, rows[rows.size() - 2], rows.last());
  }
}

void OtherOrder::everyList() {
  QFETCH(QString, key);
  begin(key);
  tried_.clear();
  user_->useDialog = [this](QDialog& dialog) { tryLists(&dialog); };
  const QPointer<QWidget> window = open();
  const auto tryAll = [&] {
    tryLists(main_.get());
    for (QWidget* other : openWindows(*main_)) {
      if (other->isWindow()) tryLists(other);
      if (other != window && !other->close()) other->deleteLater();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  };
  const QPointer<ui::TabStrip> tabs = window ? window->findChild<ui::TabStrip*>() : nullptr;
  for (int tab = 0; tab < (tabs ? tabs->count() : 1); ++tab) {
    if (tabs) tabs->setCurrentIndex(tab);
    tryAll();
    eachTool(window, [&](ui::CommandBar& bar, const ui::Tool& tool) {
      if (tool.icon == "close") return;
      user_->doing = key + " > " + tool.key;
      emit bar.triggered(tool);
      tryAll();
    });
  }
  end();
}

QTEST_MAIN(OtherOrder)
#include "tst_otherorder.moc"
