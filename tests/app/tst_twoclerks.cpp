#include "grid/grid.h"
#include "tests/support/everywindow.h"

using namespace sweeping;

namespace {

/// A cell in which something can be typed that is found there again after saving.
struct Field {
  QString list;
  int row = 0;
  QString column;
  grid::Cell kind = grid::Cell::Text;

  bool operator==(const Field&) const = default;
};

/// Half of one formula and half of another would grade everybody wrongly: the later clerk reads it anew. Of
/// print options the last count.
const QStringList kOthers{"sys_diem", "rep_rpt"};

/// A digit is a text, a number and a mark.
QString typed(const Field& field, int digit) {
  return field.kind == grid::Cell::Date ? QString("0%1/03/2026").arg(digit) : QString::number(digit);
}

}  // namespace

/// Every window in which something can be typed is opened by two clerks at once, who work on the same row.
/// One window alone: tst_twoclerks bothTypeInTheSameRow:sys_phong
class TwoClerks : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { prepareWindows(folder_); }
  void bothTypeInTheSameRow_data();
  void bothTypeInTheSameRow();
  void cleanup() { user_.reset(); }  // before the next one takes his place
  void cleanupTestCase();

 private:
  using Window = std::unique_ptr<QWidget>;
  Window open();
  grid::Grid* listOf(QWidget& window, const Field& field) const;
  bool type(QWidget& window, const Field& field, const QString& text) const;
  void save(QWidget& window) const;
  QString stored(const Field& field);
  QList<Field> fields();

  QTemporaryDir folder_;
  std::unique_ptr<WillingUser> user_;
  const Command* command_ = nullptr;
  int opened_ = 0, tried_ = 0;
};

void TwoClerks::bothTypeInTheSameRow_data() {
  QTest::addColumn<QString>("key");
  for (const Command& command : CommandRegistry::instance().all())
    if (command.window && !kLeftOut.contains(command.key) && !kOthers.contains(command.key))
      QTest::newRow(qPrintable(command.key)) << command.key;
}

TwoClerks::Window TwoClerks::open() {
  Window window(command_->window(choiceFor(*command_)));
  if (!window) return window;
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  window->show();
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window.get()))
    if (box) fillIfEmpty(*box);
  return window;
}

grid::Grid* TwoClerks::listOf(QWidget& window, const Field& field) const {
  return window.findChild<grid::Grid*>(field.list);
}

bool TwoClerks::type(QWidget& window, const Field& field, const QString& text) const {
  grid::Grid* list = listOf(window, field);
  if (!list || list->rowCount() < field.row || list->column(field.column) == 0) return false;
  list->setCurrentCell(field.row, field.column);
  return list->editCell(field.row, field.column, text);
}

void TwoClerks::save(QWidget& window) const {
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(&window))
    for (const ui::Tool& tool : bar ? flat(bar->tools()) : QList<ui::Tool>())
      if (tool.icon == "save" && bar->isVisible() && isEnabled(*bar, tool.key))
        return emit bar->triggered(tool);
}

QString TwoClerks::stored(const Field& field) {
  const Window window = open();
  const grid::Grid* list = window ? listOf(*window, field) : nullptr;
  return list ? list->text(field.row, field.column).trimmed() : QString();
}

/// Two of the first row that has any.
QList<Field> TwoClerks::fields() {
  constexpr int kRows = 6, kEnough = 2, kMostTried = 12;
  QList<Field> found;
  int tried = 0;
  const Window window = open();
  if (!window) return {};
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window.get()))
    for (int row = 1; list && row <= std::min(list->rowCount(), kRows); ++row) {
      for (int column = list->columnCount(); column > 0 && found.size() < kEnough; --column) {
        const grid::Column about = list->columnAt(column);
        const Field field{list->objectName(), row, about.key, about.kind};
        if (about.kind == grid::Cell::Check || about.kind == grid::Cell::List || !about.formula.isEmpty())
          continue;
        const QString before = list->text(row, column);
        if (!type(*window, field, typed(field, 3))) continue;
        if (++tried > kMostTried) return found;
        save(*window);
        const QString now = list ? list->text(row, column).trimmed() : QString();
        if (!now.isEmpty() && now != before && stored(field) == now) found += field;
      }
      if (!found.isEmpty()) return found;
    }
  return found;
}

void TwoClerks::bothTypeInTheSameRow() {
  QFETCH(QString, key);
  const auto begin = [this] {
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
    logInAs("ADMIN");
  };
  begin();
  ++opened_;
  command_ = CommandRegistry::instance().find(key);
  currentChoice = [this] { return choiceFor(*command_); };
  gClipSV = {choiceFor(*command_).code.left(10) + "01"};
  user_ = std::make_unique<WillingUser>(folder_.path());
  user_->useDialog = [](QDialog&) {};
  const QList<Field> fields = this->fields();
  if (fields.isEmpty()) return;
  ++tried_;
  begin();
  QStringList told;
  user_->onError = [&](const QString& text) { told += text; };

  const Window first = open(), second = open();
  const Field &one = fields.first(), &other = fields.last();
  QVERIFY(type(*first, one, typed(one, 4)));
  save(*first);
  if (other != one) {  // the first day of a period stands before its last
    QVERIFY(type(*second, other, typed(other, 2)));
    save(*second);
    QCOMPARE(told.join('\n'), "");
    QCOMPARE(stored(other), listOf(*second, other)->text(other.row, other.column).trimmed());
  }
  const QString mine = listOf(*first, one)->text(one.row, one.column).trimmed();
  QCOMPARE(stored(one), mine);

  const Window third = open();
  QVERIFY(type(*first, one, typed(one, 6)));
  save(*first);
  const QString newer = stored(one);
  QVERIFY(type(*third, one, typed(one, 7)));
  save(*third);
  QCOMPARE(told.size(), 1);
  QVERIFY2(told.first().contains(newer), qPrintable(told.first()));
  QCOMPARE(stored(one), newer);
  save(*third);
  QCOMPARE(told.size(), 1);
  QCOMPARE(stored(one), newer);
}

/// A window in which the sample school has no rows isn't tried.
void TwoClerks::cleanupTestCase() {
  QVERIFY2(tried_ > 30 || tried_ == opened_,
           qPrintable(QString("tried %1 of %2 windows").arg(tried_).arg(opened_)));
}

QTEST_MAIN(TwoClerks)
#include "tst_twoclerks.moc"
