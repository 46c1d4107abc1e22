#pragma once
#include <QAbstractButton>
#include <QLineEdit>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "system/machine.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"
#include "widgets/style.h"

/// All that windows ask for, and "school.db" in the folder for a copy to each test.
inline void prepareWindows(const QTemporaryDir& folder) {
  QStandardPaths::setTestModeEnabled(true);
  sys::setAppFolder(folder.path());
  ui::applyStyle();
  addAllCommands();
  const std::unique_ptr<sql::Connection> school = smallSchool();
  school::addSurroundings(*school, folder.path());
  school->copyTo(folder.filePath("school.db"));
}

/// For tests that open the window of every command, each on a school of its own, and change something there.
class EveryWindow {
 protected:
  EveryWindow() { prepareWindows(folder_); }

  static void addCommands() {
    QTest::addColumn<QString>("key");
    useSmallSchool();
    for (const Command& command : CommandRegistry::instance().all())
      if (!sweeping::kLeftOut.contains(command.key) && sweeping::isInThisPart())
        QTest::addRow("%s", qPrintable(command.key)) << command.key;
  }

  /// For every test that begins later.
  void changeSchool(const QStringList& statements) {
    sql::Connection school({.server = sql::kEmbeddedServer, .database = folder_.filePath("school.db")});
    for (const QString& statement : statements) school.exec(statement);
  }

  /// Begins on a fresh school, as it is once the window was opened and saved: either may tidy up.
  void begin(const QString& key) {
    key_ = key;
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
    logInAs("ADMIN");
    user_ = std::make_unique<sweeping::WillingUser>(folder_.path());
    user_->useDialog = [](QDialog&) {};
    user_->doing = key;
    main_ = std::make_unique<udeMain>();
    main_->resize(1366, 700);
    main_->show();
    if (!main_->begin()) user_->fault("can't begin");
    eachTool(open(), [](ui::CommandBar& bar, const ui::Tool& tool) {
      if (tool.icon == "save") emit bar.triggered(tool);
    });
    closeAll();
    QFile::remove(folder_.filePath("before.db"));
    db().copyTo(folder_.filePath("before.db"));
    before_ = sql::Connection::memoryCopyOf(folder_.filePath("before.db"));
    noteWrites();
  }

  /// Opens the window as the tree would, with something chosen in each of its boxes.
  QWidget* open() { return open(sweeping::choiceFor(*CommandRegistry::instance().find(key_))); }
  QWidget* open(const TreeChoice& choice) {
    gClipSV = {choice.code.left(10) + "01", choice.code.left(10) + "02"};
    if (choice.kind == "nh") gClipSV.clear();
    runCommand(key_, choice);
    const QPointer<QWidget> window = sweeping::openWindows(*main_).value(0);
    for (const QPointer<ui::ComboList>& box : sweeping::partsOf<ui::ComboList>(window))
      if (box) sweeping::fillIfEmpty(*box);
    return window;
  }

  /// What was changed is saved on the way.
  void closeAll() {
    for (QWidget* window : sweeping::openWindows(*main_))
      if (!window->close()) window->deleteLater();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

  static void eachTool(QWidget* window, const std::function<void(ui::CommandBar&, const ui::Tool&)>& use) {
    for (const QPointer<ui::CommandBar>& bar : sweeping::partsOf<ui::CommandBar>(window))
      for (const ui::Tool& tool : sweeping::flat(bar ? bar->tools() : QList<ui::Tool>()))
        if (bar && bar->isVisible() && sweeping::isEnabled(*bar, tool.key)) use(*bar, tool);
  }

  /// Those that can be used and aren't among the known ones.
  template <class Part>
  static QList<QPointer<Part>> newParts(const QWidget* panel, const QList<QPointer<QWidget>>& known = {}) {
    QList<QPointer<Part>> parts = sweeping::partsOf<Part>(panel);
    parts.removeIf([&](const QPointer<Part>& part) {
      return !part->isVisible() || !part->isEnabled() || known.contains(part.data());
    });
    return parts;
  }

  /// Fills in and presses what isn't known yet, once with each option.
  static void confirm(const QPointer<QWidget>& panel, const QList<QPointer<QWidget>>& known = {}) {
    for (const QPointer<ui::ComboList>& box : newParts<ui::ComboList>(panel, known))
      sweeping::fillIfEmpty(*box);
    for (const QPointer<QLineEdit>& box : newParts<QLineEdit>(panel, known))
      if (box->text().isEmpty() && !box->isReadOnly()) box->setText("9");
    QList<QPointer<QAbstractButton>> options{{}}, buttons;
    for (const QPointer<QAbstractButton>& button : newParts<QAbstractButton>(panel, known))
      if (button->autoExclusive() && button->isCheckable())
        options += button;
      else if (!button->isCheckable() && button->text() != "Đóng")
        buttons += button;
    for (const QPointer<QAbstractButton>& option : std::as_const(options)) {
      if (option) option->click();
      for (const QPointer<QAbstractButton>& button : std::as_const(buttons))
        if (panel && panel->isVisible() && button && button->isVisible()) button->click();
    }
  }

  /// Names what the school has lost or got since the beginning, and gives it back as it was; of some codes,
  /// or anything. False when it was the same.
  bool restore(const QString& after, const QSet<QString>& codes = {}, bool isFault = true) {
    if (!isWritten()) return false;
    bool differs = false;
    for (const QString& table : db().tables()) {
      if (db().lastWrite(table) == writes_.value(table) || kRecords.contains(table.toLower())) continue;
      const QSet<QString> was = rowsOf(*before_, table, codes), is = rowsOf(db(), table, codes);
      if (was == is) continue;
      differs = true;
      const QString lost = (was - is).values().value(0), found = (is - was).values().value(0);
      if (isFault)
        user_->fault(after + " changed " + table + ": " + lost.left(160) + " -> " + found.left(160));
    }
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("before.db")));
    logInAs("ADMIN");
    noteWrites();
    return differs;
  }

  bool isWritten() const {
    return std::ranges::any_of(db().tables(), [this](const QString& table) {
      return db().lastWrite(table) != writes_.value(table) && !kRecords.contains(table.toLower());
    });
  }

  void end() {
    closeAll();
    main_.reset();
    const QStringList faults = user_->faults;
    user_.reset();
    QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.mid(0, 6).join('\n').left(3000)));
  }

  /// Who did what, and how he likes his windows.
  inline static const QStringList kRecords{"udegiamsat", "udeconfig"};

  void noteWrites() {
    writes_.clear();
    for (const QString& table : db().tables()) writes_[table] = db().lastWrite(table);
  }

  static QSet<QString> rowsOf(sql::Connection& school, const QString& table, const QSet<QString>& codes) {
    QSet<QString> rows;
    if (!school.tableExists(table)) return rows;
    const int columns = int(school.columns(table).size());
    for (const sql::Row row : school.query("select * from " + school.table(table))) {
      QStringList values;
      for (int column = school.columns(table).first().name.toUpper() == "ID"; column < columns; ++column)
        values += row.text(column).trimmed();
      if (codes.isEmpty() || codes.intersects(QSet(values.begin(), values.end()))) rows += values.join('|');
    }
    return rows;
  }

  std::unique_ptr<sweeping::WillingUser> user_;
  std::unique_ptr<udeMain> main_;
  const QTemporaryDir folder_;  ///< with "before.db", the school as it was when the test began

 private:
  QString key_;
  std::unique_ptr<sql::Connection> before_;
  QHash<QString, qint64> writes_;
};
