#include "grid/listing.h"
#include "tests/support/everywindow.h"
#include "windows/lists/menu/gridmenu.h"

// In every window's lists what stands in a column's first row is copied down, and its headings are given
// something, by somebody who presses Return at every question: nobody loses what he has.
// One window alone: tst_copieddown everyList:ql_gd

using namespace sweeping;

namespace {

class Return : public WillingUser {
 public:
  using WillingUser::WillingUser;
  bool loss(const QString&, const QString&) override { return false; }
  std::optional<bool> lossOrCancel(const QString&, const QString&) override { return false; }
};

/// What somebody has in each row; sums, and what is there by default or from a formula, follow the others.
QStringList ownIn(const grid::Grid& list, int column) {
  const grid::Column& about = list.columnAt(column);
  QStringList texts;
  for (int row = 1; row <= list.rowCount(); ++row) {
    const QString text = list.text(row, column).trimmed();
    const bool isOwn = about.formula.isEmpty() && text != "0" && text != about.usual &&
                       !isHeadingRow(list, row) && !list.isCellLocked(row, column);
    texts += isOwn ? text : QString();
  }
  return texts;
}

/// Gives a cell something else than it has.
bool change(grid::Grid& list, int row, int column) {
  for (const char* text : {"05/12/2025", "06/12/2025", "7", "6"})
    if (!list.hasValue(row, column, text) && list.editCell(row, column, text)) return true;
  return false;
}

}  // namespace

class CopiedDown : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyList_data() { addCommands(); }
  void everyList();

 private:
  void fill(grid::Grid& list, int column);
};

void CopiedDown::fill(grid::Grid& list, int column) {
  const auto compare = [&](const QStringList& before, const char* after) {
    const QStringList now = ownIn(list, column);
    for (qsizetype i = 0; i < before.size() && before.size() == now.size(); ++i)
      if (!before[i].isEmpty() && now[i] != before[i])
        return user_->fault(QString("%1 %2, row %3: %4 -> %5")
                                .arg(after, list.columnAt(column).key)
                                .arg(i + 1)
                                .arg(before[i], now[i]));
  };
  QList<int> open = shownRows(list);
  open.removeIf([&](int row) { return list.isCellLocked(row, column); });
  const auto first = std::ranges::find_if(open, [&](int row) { return !list.isRowLocked(row); });
  if (first == open.end()) return;
  change(list, *first, column);
  QStringList before = ownIn(list, column);
  list.setCurrentCell(*first, column);
  RunGridMenu({.grid = list, .column = column, .rights = Right::All, .window = "Test"}, "g_copy");
  compare(before, "copying down");
  before = ownIn(list, column);
  if (list.isRowLocked(open.first()) && change(list, open.first(), column)) compare(before, "the heading's");
}

void CopiedDown::everyList() {
  QFETCH(QString, key);
  begin(key);
  user_.reset();
  user_ = std::make_unique<Return>(folder_.path());
  user_->useDialog = [](QDialog&) {};
  user_->doing = key;
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(open()))
    for (const int column :
         list && list->isVisible() && list->isEditable() ? shownColumns(*list) : QList<int>())
      if (list && list->columnAt(column).kind != grid::Cell::Check) fill(*list, column);
  end();
}

QTEST_MAIN(CopiedDown)
#include "tst_copieddown.moc"
