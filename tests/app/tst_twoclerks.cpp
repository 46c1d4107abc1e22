#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

#include "grid/grid.h"
#include "rules/common/onlinetestlogin.h"
#include "rules/common/portallogin.h"
#include "tests/support/everywindow.h"

using namespace sweeping;

namespace {

/// How something is put in. Two clerks can tick the same box only alike.
enum class Way : quint8 { Typing, Choosing, Ticking, Form };
constexpr std::pair<const char*, Way> kWays[] = {
    {"typing", Way::Typing}, {"choosing", Way::Choosing}, {"ticking", Way::Ticking}, {"form", Way::Form}};

Way wayOf(grid::Cell kind) {
  if (kind == grid::Cell::Check) return Way::Ticking;
  return kind == grid::Cell::List ? Way::Choosing : Way::Typing;
}

/// A place where something can be put in that is found there again after saving: a cell, or a control that
/// shows more of the chosen row.
struct Field {
  int part = 0;  ///< the number of the list or control in its window
  int row = 0;
  int column = 0;

  bool operator==(const Field&) const = default;
};

/// Several that are one field: of the ticks one takes the others' place, and a blank has one size.
const QStringList kOneField{"ql_kh/ticking", "ql_uutien/ticking", "tn_in/form"};

/// Half of one formula and half of another would grade everybody wrongly: the later clerk reads it anew. Of
/// print options the last count. People who are moved elsewhere are no field.
const QStringList kOthers{"sys_diem", "rep_rpt", "clip_chuyen"};

/// Where a missing row is a normal one: plans and internships exist once something is entered. Nobody can
/// delete a single column of a list template, nor a field.
const QStringList kEnteredAnew{"ql_kh", "ql_tt", "ql_mauin", "sys_format"};

/// Which list they open depends on what is chosen.
const QStringList kChosenLists{"ql_sv", "xt_hs"};

QString typed(bool isDate, int digit) {
  return isDate ? QString("0%1/03/2026").arg(digit) : QString::number(digit);
}

bool choose(ui::ComboList* list, int digit) {
  ui::ComboItems items = list ? list->items() : ui::ComboItems();
  items.removeIf([](const ui::ComboItem& item) { return item.heading; });
  if (items.size() < 3) return false;
  const ui::ComboItem item = items[digit % items.size()];
  if (list->selectKey(item.key)) emit list->chosen(item);
  return true;
}

/// A digit is a text, a number and a mark; a list has as many items.
bool putInto(QWidget& control, int digit) {
  if (!control.isVisible() || !control.isEnabled()) return false;
  if (auto* button = qobject_cast<QAbstractButton*>(&control)) {
    if (!button->isCheckable()) return false;
    button->click();
  } else if (auto* list = qobject_cast<ui::ComboList*>(&control)) {
    return choose(list, digit);
  } else if (control.inherits("QAbstractSpinBox")) {
    control.setProperty("value", control.property("minimum").toInt() + digit);
  } else if (auto* text = qobject_cast<QPlainTextEdit*>(&control)) {
    if (text->isReadOnly()) return false;
    text->selectAll();
    text->insertPlainText(QString::number(digit));
  } else if (auto* line = qobject_cast<QLineEdit*>(&control)) {
    if (line->isReadOnly()) return false;
    line->selectAll();
    line->insert(typed(line->inherits("ui::DateBox"), digit));
  }
  QFocusEvent left(QEvent::FocusOut, Qt::TabFocusReason);
  QCoreApplication::sendEvent(&control, &left);
  return true;
}

QString shownIn(const QWidget& control) {
  if (const auto* button = qobject_cast<const QAbstractButton*>(&control))
    return button->isChecked() ? "1" : "0";
  return control.property(control.metaObject()->userProperty().name()).toString().trimmed();
}

/// The lists and controls of a window, without what these are made of.
QList<QWidget*> partsIn(const QWidget& window) {
  static constexpr const char* kKinds[] = {"grid::Grid",     "QAbstractButton",  "QLineEdit",
                                           "QPlainTextEdit", "QAbstractSpinBox", "ui::ComboList"};
  QList<QWidget*> parts;
  for (QWidget* part : window.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
    if (std::ranges::any_of(kKinds, [&](const char* kind) { return part->inherits(kind); }))
      parts += part;
    else
      parts += partsIn(*part);
  return parts;
}

/// Who did what, and how he likes his windows.
const QStringList kHabits{"udeconfig", "udegiamsat"};

/// Changes with every write of a clerk's data, not with that of his layouts and options.
qint64 writes() {
  qint64 last = 0;
  for (sql::Connection* site : {&db(), &dbDangKy(), &dbTracNghiem()})
    for (const QString& table : site->tables())
      if (!kHabits.contains(table.toLower())) last = std::max(last, site->lastWrite(table));
  return last;
}

QHash<qint64, QString> rowsOf(sql::Connection& school, const QString& table) {
  const sql::Recordset rows = school.query("select * from " + school.table(table));
  QHash<qint64, QString> texts;
  if (rows.column("ID") < 0) return texts;
  for (const sql::Row row : rows)
    for (int column = 0; column < rows.columnCount(); ++column)
      texts[row["ID"].integer()] += row.text(column) + '|';
  return texts;
}

/// Rows of the school that were changed since, by table.
QMap<QString, sql::Params> changedSince(qint64 write, sql::Connection& before) {
  QMap<QString, sql::Params> changed;
  for (const QString& table : db().tables()) {
    if (db().lastWrite(table) <= write || kHabits.contains(table.toLower())) continue;
    const QHash<qint64, QString> was = rowsOf(before, table), is = rowsOf(db(), table);
    for (const auto& [id, text] : is.asKeyValueRange())
      if (was.contains(id) && was[id] != text) changed[table] += id;
  }
  return changed;
}

}  // namespace

/// Every window in which something can be put in is opened by two clerks at once, who work on the same row.
/// One window alone: tst_twoclerks bothChangeTheSameRow:sys_phong/typing
class TwoClerks : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { prepareWindows(folder_); }
  void bothChangeTheSameRow_data();
  void bothChangeTheSameRow();
  void aDeletedRowStaysDeleted_data() { bothChangeTheSameRow_data(); }
  void aDeletedRowStaysDeleted();
  void cleanup() { user_.reset(); }  // before the next one takes his place
  void cleanupTestCase();

 private:
  using Window = std::unique_ptr<QWidget>;
  void begin() const;
  QList<Field> fieldsOf(const QString& key, Way way);
  Window open(int row = 1);
  bool put(QWidget& window, const Field& field, int digit) const;
  /// What stands beside cells in which something was refused.
  static QStringList wordsIn(const QWidget& window) {
    QStringList words;
    for (const QLabel* word : window.findChildren<QLabel*>("halt"))
      if (word->isVisible()) words += word->text();
    return words;
  }
  void putAgain(QWidget& window, const Field& field, int digit) const;
  QString shown(const QWidget& window, const Field& field) const;
  void save(QWidget& window) const;
  QString stored(const Field& field);
  QList<Field> fields(Way way);

  QTemporaryDir folder_;
  std::unique_ptr<WillingUser> user_;
  QHash<QByteArray, QList<Field>> fields_;  ///< as found before
  const Command* command_ = nullptr;
  int opened_ = 0, tried_ = 0;
};

void TwoClerks::bothChangeTheSameRow_data() {
  QTest::addColumn<QString>("key");
  QTest::addColumn<int>("way");
  for (const Command& command : CommandRegistry::instance().all())
    if ((command.window || kChosenLists.contains(command.key)) && !kLeftOut.contains(command.key) &&
        !kOthers.contains(command.key))
      for (const auto& [name, way] : kWays)
        QTest::addRow("%s/%s", qPrintable(command.key), name) << command.key << int(way);
}

/// With a row chosen, whose details the controls show.
TwoClerks::Window TwoClerks::open(int row) {
  Window window;
  const QScopedValueRollback shown(ShowChildForm, std::function([&](QWidget* one) { window.reset(one); }));
  if (command_->window)
    window.reset(command_->window(choiceFor(*command_)));
  else
    command_->action(choiceFor(*command_));
  if (!window) return window;
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  window->show();
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window.get()))
    if (box) fillIfEmpty(*box);
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window.get()))
    if (list) list->setCurrentCell(row, 1);
  return window;
}

bool TwoClerks::put(QWidget& window, const Field& field, int digit) const {
  QWidget* part = partsIn(window).value(field.part);
  if (!part) return false;
  if (field.column == 0) return putInto(*part, digit);
  auto* list = qobject_cast<grid::Grid*>(part);
  if (!list || list->rowCount() < field.row || list->columnCount() < field.column) return false;
  list->setCurrentCell(field.row, field.column);
  const grid::Cell kind = list->columnAt(field.column).kind;
  if (kind == grid::Cell::Check)
    return list->editCell(field.row, field.column, list->isChecked(field.row, field.column) ? "0" : "1");
  if (kind != grid::Cell::List)
    return list->editCell(field.row, field.column, typed(kind == grid::Cell::Date, digit));
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // the one that was open before
  QTest::keyClick(list, Qt::Key_F4);
  return choose(list->viewport()->findChild<ui::ComboList*>(), digit);
}

/// Types what the cell shows, or chooses its item once more.
void TwoClerks::putAgain(QWidget& window, const Field& field, int digit) const {
  auto* list = qobject_cast<grid::Grid*>(partsIn(window).value(field.part));
  if (list->columnAt(field.column).kind == grid::Cell::List) return void(put(window, field, digit));
  list->setCurrentCell(field.row, field.column);
  QTest::keyClicks(list, shown(window, field));
  QTest::keyClick(list, Qt::Key_Return);
}

QString TwoClerks::shown(const QWidget& window, const Field& field) const {
  const QWidget* part = partsIn(window).value(field.part);
  if (!part) return {};
  if (field.column == 0) return shownIn(*part);
  const auto* list = qobject_cast<const grid::Grid*>(part);
  return list ? list->text(field.row, field.column).trimmed() : QString();
}

void TwoClerks::save(QWidget& window) const {
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(&window))
    for (const ui::Tool& tool : bar ? flat(bar->tools()) : QList<ui::Tool>())
      if (tool.icon == "save" && bar->isVisible() && isEnabled(*bar, tool.key))
        return emit bar->triggered(tool);
  for (QPushButton* button : window.findChildren<QPushButton*>())
    if (button->isVisible() && button->text().remove('&').startsWith("Lưu")) return button->click();
}

QString TwoClerks::stored(const Field& field) {
  const Window window = open(field.row);
  return window ? shown(*window, field) : QString();
}

/// Two of the first row that has any.
QList<Field> TwoClerks::fields(Way way) {
  constexpr int kRows = 6, kMostTried = 12;
  const int enough = kOneField.contains(QTest::currentDataTag()) ? 1 : 2;
  QList<QList<Field>> rows;
  Window window = open();
  if (!window) return {};
  const QList<QWidget*> parts = partsIn(*window);
  for (int row = 1; row <= kRows; ++row) {
    QList<Field> controls;
    for (int part = 0; part < parts.size(); ++part) {
      const auto* list = qobject_cast<const grid::Grid*>(parts[part]);
      if (!list && way == Way::Form) controls += {part, row};
      if (!list || way == Way::Form || row > list->rowCount()) continue;
      QList<Field> cells;
      for (int column = list->columnCount(); column > 0; --column)
        if (wayOf(list->columnAt(column).kind) == way && list->columnAt(column).formula.isEmpty())
          cells += {part, row, column};
      rows += cells;
    }
    rows += controls;
  }
  QList<Field> found;
  int tried = 0, chosen = 1;
  bool isRefused = false;
  user_->onError = [&](const QString&) { isRefused = true; };
  for (const QList<Field>& row : std::as_const(rows)) {
    for (const Field& field : row) {
      if (isRefused || chosen != field.row) window = open(field.row);  // or the next is refused with it
      isRefused = false;
      chosen = field.row;
      const QString before = shown(*window, field);
      const qint64 wrote = writes(), habits = db().lastWrite("udeConfig");
      if (!put(*window, field, 3) || db().lastWrite("udeConfig") != habits) continue;
      if (++tried > kMostTried) return found;
      save(*window);
      const QString now = shown(*window, field);
      if (!now.isEmpty() && now != before && writes() != wrote && stored(field) == now) found += field;
      if (found.size() == enough) return found;
    }
    if (!found.isEmpty()) return found;
  }
  return found;
}

void TwoClerks::begin() const {
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  readOnlineTestLogin();
  readPortalLogin();
}

QList<Field> TwoClerks::fieldsOf(const QString& key, Way way) {
  begin();
  command_ = CommandRegistry::instance().find(key);
  currentChoice = [this] { return choiceFor(*command_); };
  gClipSV = {choiceFor(*command_).code.left(10) + "01"};
  user_ = std::make_unique<WillingUser>(folder_.path());
  user_->useDialog = [](QDialog&) {};
  const QByteArray tag = QTest::currentDataTag();
  if (!fields_.contains(tag)) fields_[tag] = fields(way);
  return fields_[tag];
}

void TwoClerks::bothChangeTheSameRow() {
  QFETCH(QString, key);
  QFETCH(int, way);
  ++opened_;
  const QList<Field> fields = fieldsOf(key, Way(way));
  if (fields.isEmpty()) return;
  ++tried_;
  begin();
  QStringList told;
  user_->onError = [&](const QString& text) { told += text; };

  const Field &one = fields.first(), &other = fields.last();
  Window first = open(one.row);
  const Window second = open(other.row);
  QVERIFY(put(*first, one, 4));
  save(*first);
  if (other != one) {  // the first day of a period stands before its last
    QVERIFY(put(*second, other, 2));
    save(*second);
    QCOMPARE(told.join('\n'), "");
    QCOMPARE(stored(other), shown(*second, other));
  }
  QCOMPARE(stored(one), shown(*first, one));
  if (Way(way) == Way::Ticking) return;

  const Window third = open(one.row);
  if (qobject_cast<QDialog*>(first.get())) first = open(one.row);  // it had closed
  QVERIFY(put(*first, one, 5));
  save(*first);
  const QString newer = stored(one);
  QVERIFY(put(*third, one, 6));
  told += wordsIn(*third);
  save(*third);
  QCOMPARE(told.size(), 1);
  QVERIFY2(told.first().contains(newer), qPrintable(told.first()));
  QCOMPARE(stored(one), newer);
  save(*third);
  QCOMPARE(told.size(), 1);
  QCOMPARE(stored(one), newer);
  const auto* list = qobject_cast<grid::Grid*>(partsIn(*third).value(one.part));
  if (!list || list->columnAt(one.column).hidden || !list->isRowVisible(one.row)) return;

  // Who types what he has read there is told, too.
  told.clear();
  const Window fourth = open(one.row);
  first = open(one.row);
  QVERIFY(put(*first, one, 4));
  save(*first);
  const QString newest = stored(one);
  putAgain(*fourth, one, 5);
  told += wordsIn(*fourth);
  save(*fourth);
  QCOMPARE(told.size(), 1);
  QVERIFY2(told.first().contains(newest), qPrintable(told.first()));
  QCOMPARE(shown(*fourth, one), newest);
  QCOMPARE(stored(one), newest);
}

/// One changes a field of a row that the other has deleted since it was read.
void TwoClerks::aDeletedRowStaysDeleted() {
  QFETCH(QString, key);
  QFETCH(int, way);
  const QList<Field> fields = fieldsOf(key, Way(way));
  if (fields.isEmpty() || kEnteredAnew.contains(key)) return;
  const Field& field = fields.first();
  QStringList told;
  user_->onError = [&](const QString& text) { told += text; };

  begin();  // which rows hold the field?
  const std::unique_ptr<sql::Connection> before =
      sql::Connection::memoryCopyOf(folder_.filePath("school.db"));
  Window window = open(field.row);
  const qint64 last = writes();
  QVERIFY(put(*window, field, 4));
  save(*window);
  const QMap<QString, sql::Params> rows = changedSince(last, *before);
  window.reset();
  if (rows.isEmpty()) return;

  begin();
  told.clear();
  window = open(field.row);
  const auto count = [](const QString& table) {
    return db().value("select count(*) from " + db().table(table)).integer();
  };
  QMap<QString, qint64> left;
  for (const auto& [table, ids] : rows.asKeyValueRange()) {
    for (const sql::InList& some : sql::inLists(ids))
      db().exec("delete from " + db().table(table) + " where ID in " + some.sql, some.values);
    left[table] = count(table);
  }
  const QString read = shown(*window, field);
  put(*window, field, 5);
  told += wordsIn(*window);
  if (shown(*window, field) == read && told.isEmpty()) return;  // the same item of a short list
  save(*window);
  save(*window);
  QVERIFY(!told.isEmpty());
  for (const auto& [table, rest] : left.asKeyValueRange()) QCOMPARE(count(table), rest);
}

/// A window in which the sample school has no rows isn't tried.
void TwoClerks::cleanupTestCase() {
  QVERIFY2(tried_ > 75 || tried_ == opened_,
           qPrintable(QString("tried %1 of %2 windows").arg(tried_).arg(opened_)));
}

QTEST_MAIN(TwoClerks)
#include "tst_twoclerks.moc"
