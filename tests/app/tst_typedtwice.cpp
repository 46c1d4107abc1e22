#include "tests/support/everywindow.h"
#include "windows/base/childwindow.h"

// In each column of every window's lists something is typed and saved, and then something else: nobody else
// is told to have been there, and a fraction is stored as it was typed, or refused.
//
// One window alone: tst_typedtwice everyColumn:sys_phong

using namespace sweeping;

namespace {

/// Points of conduct count whole.
const QStringList kRounded{"ql_rl"};

struct Place {
  qsizetype list;
  int row;
  QString column, before, typed;
};

}  // namespace

class TypedTwice : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyColumn_data() { addCommands(); }
  void everyColumn();

 private:
  /// False when the window is left with something that can't be saved.
  bool save(const QPointer<QWidget>& window);
};

bool TypedTwice::save(const QPointer<QWidget>& window) {
  eachTool(window, [](ui::CommandBar& bar, const ui::Tool& tool) {
    if (tool.icon == "save") emit bar.triggered(tool);
  });
  const auto* saved = qobject_cast<ChildWindow*>(window);
  return !saved || !saved->hasChanges();
}

void TypedTwice::everyColumn() {
  QFETCH(QString, key);
  begin(key);
  QString column;
  user_->onError = [&](const QString& text) {
    if (text.contains("gười khác vừa sửa")) user_->fault(column + ": " + text);
  };
  QList<Place> places;
  const QPointer<QWidget> window = open();
  QList<QPointer<grid::Grid>> lists = partsOf<grid::Grid>(window);
  for (qsizetype i = 0; i < lists.size(); ++i)
    for (int number = 1; lists[i] && number <= lists[i]->columnCount(); ++number) {
      grid::Grid& list = *lists[i];
      const bool isNumber = list.columnAt(number).kind == grid::Cell::Number;
      if (!isNumber && list.columnAt(number).kind != grid::Cell::Text) continue;
      int row = 1;
      while (row <= list.rowCount() && (list.isCellLocked(row, number) || !list.isRowVisible(row))) ++row;
      if (row > list.rowCount()) continue;
      column = list.columnAt(number).key;
      const QString before = list.text(row, number);
      for (const char* text : {"1 ", "2,5 "}) {
        if (!lists[i] || !list.editCell(row, number, text)) continue;
        const QString typed = lists[i] ? list.text(row, number) : QString();
        if (!save(window) && lists[i]) {
          list.editCell(row, number, before);
          save(window);
        } else if (isNumber) {
          places.append({i, row, column, before, typed});
        }
      }
    }
  closeAll();
  lists = partsOf<grid::Grid>(open());
  for (const Place& place : std::as_const(places)) {
    const QString now =
        lists.value(place.list) ? lists[place.list]->text(place.row, place.column) : QString();
    if (place.typed == "2.5" && now != "2.5" && now != place.before && !kRounded.contains(key))
      user_->fault(place.column + " makes " + now + " of 2.5");
  }
  end();
}

QTEST_MAIN(TypedTwice)
#include "tst_typedtwice.moc"
