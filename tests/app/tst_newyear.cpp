#include "grid/grid.h"
#include "system/clock.h"
#include "tests/support/everywindow.h"
#include "tests/support/grabs.h"

using namespace sweeping;

/// The school year goes on over New Year, and windows list what they did before. One window alone:
/// tst_newyear listsTheSame:nh_tao
class NewYear : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void initTestCase() { changeSchool({"update udeTieuthuc set Defa = 1 where ma = 'CD02'"}); }
  void listsTheSame_data() { addCommands(); }
  void listsTheSame();

 private:
  QString rowsOn(QDate day);
};

QString NewYear::rowsOn(QDate day) {
  sys::setToday(day);
  const QPointer<QWidget> window = open();
  eachTool(window, [](ui::CommandBar& bar, const ui::Tool& tool) {
    if (tool.icon == "refresh") emit bar.triggered(tool);
  });
  grab(*main_, QTest::currentDataTag() + day.toString("-yyyy-MM-dd"));
  QString rows;
  for (const grid::Grid* list : window ? window->findChildren<grid::Grid*>() : QList<grid::Grid*>())
    rows += QString::number(list->rowCount()) + ' ';
  closeAll();
  return rows;
}

void NewYear::listsTheSame() {
  static const QStringList kOfNextIntake{"ts_tk", "udePhanLop"};
  QFETCH(QString, key);
  begin(key);
  const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
  const QString before = rowsOn({2025, 12, 30}), after = rowsOn({2026, 1, 2});
  if (before != after && !kOfNextIntake.contains(key)) user_->fault("rows: " + before + "-> " + after);
  end();
}

QTEST_MAIN(NewYear)
#include "tst_newyear.moc"
