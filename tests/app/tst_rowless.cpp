#include "grid/grid.h"
#include "rules/common/session.h"
#include "tests/support/everywindow.h"

// Each tool of every window is given while no row is current: one that works on a row then asks for it.
// One window alone: tst_rowless everyTool:ql_sv

using namespace sweeping;

namespace {

void goToRow(QWidget* window, int row) {
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
    if (list->isVisible()) list->setCurrentCell(std::min(row, list->rowCount()), 2);
}

/// The window with its lists at their beginning and no row marked as the current one.
QImage looks(QWidget* window) {
  for (const int row : {1, 0}) goToRow(window, row);
  return window ? window->grab().toImage() : QImage();
}

}  // namespace

class Rowless : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void everyTool_data() { addCommands(); }
  void everyTool();

 private:
  bool doesSomething(const QString& tool, int row);
};

/// Whether the user notices anything when he gives the tool with this row current, or with none.
bool Rowless::doesSomething(const QString& key, int row) {
  const QPointer<QWidget> window = open();
  gClipSV.clear();
  QCoreApplication::processEvents();
  bool noticed = false, given = false;
  eachTool(window, [&](ui::CommandBar& bar, const ui::Tool& tool) {
    if (tool.key != key || std::exchange(given, true)) return;
    user_->wasTold = user_->sawDialog = false;
    const qsizetype windows = openWindows(*main_).size();
    const QImage before = looks(window);
    goToRow(window, row);
    emit bar.triggered(tool);
    noticed = user_->wasTold || user_->sawDialog || !gClipSV.isEmpty() || isWritten() ||
              openWindows(*main_).size() != windows || looks(window) != before;
  });
  closeAll();
  restore(key, {}, false);
  return noticed;
}

void Rowless::everyTool() {
  QFETCH(QString, key);
  begin(key);
  QStringList tools;
  eachTool(open(), [&](ui::CommandBar&, const ui::Tool& tool) {
    // These read or store the whole list, and leave no row current.
    if (tool.icon != "refresh" && tool.icon != "save") tools += tool.key;
  });
  closeAll();
  QStringList silent;
  for (const QString& tool : std::as_const(tools))
    if (!doesSomething(tool, 0) && doesSomething(tool, 1)) silent += tool;
  user_->faults = silent;
  end();
}

QTEST_MAIN(Rowless)
#include "tst_rowless.moc"
