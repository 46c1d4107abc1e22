#include <QClipboard>
#include <QDialog>
#include <QPushButton>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "grid/grid.h"
#include "rules/common/codeplaces.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/mainwindow.h"
#include "rules/common/onlinetestlogin.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/portallogin.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "rules/records/staff.h"
#include "sql/columntexts.h"
#include "system/machine.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "tests/support/sweeping.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/printing/reportpreview.h"
#include "windows/shell/access.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/menu.h"

// Every command of the registry is given by five kinds of user, and every tool and button of its window is
// used. One of them alone: tst_sweep everyCommand:GIAOVU1/ql_sv

using namespace sweeping;

namespace {

constexpr char kReader[] = "HIEUTRUONG";
constexpr const char* kAccounts[] = {"ADMIN", kReader, "GIAOVU1", "KHOA2025", "GV10103"};

/// No account but ADMIN's holds the right on the first, and no staff belong to a cohort.
const QStringList kRefused{"HIEUTRUONG/clip_btvh", "GIAOVU1/clip_btvh", "KHOA2025/clip_btvh",
                           "KHOA2025/ql_canbo"};

/// The rows of a table as texts, each with the code that says whose it is.
QHash<QString, QString> rowsOf(sql::Connection& school, const QString& table) {
  static constexpr const char* kOwners[] = {"mahs", "malop", "malopHP", "manganh", "madv", "mahp"};
  QHash<QString, QString> owners;
  if (!school.tableExists(table)) return owners;
  const int columns = int(school.columns(table).size());
  for (const sql::Row row : school.query("select * from " + school.table(table))) {
    QString text;
    for (int column = 0; column < columns; ++column) text += row.text(column) + '|';
    const auto owner = std::ranges::find_if(kOwners, [&](const char* column) { return row.has(column); });
    owners[text] = (owner == std::end(kOwners) ? row.text(0) : row.text(*owner)).trimmed();
  }
  return owners;
}

/// Whose rows in the catalogues, or among the staff, are not the user's to change.
bool isBeyondScope(const QString& table, const QString& code) {
  static const QStringList kCatalogues{"udenganh", "udenganh_hocphan", "udenganhdiem", "udehocphan"};
  if (table == "udedonvi" || table == "udehosogv" || table == "uderights") return !maySeeStaff(code);
  return kCatalogues.contains(table) && !mayKeep(code.left(kUnitCode));
}

/// Changes with every write to the test site or the portal.
QList<qint64> writesOutside() {
  readOnlineTestLogin();
  readPortalLogin();
  QList<qint64> writes;
  for (sql::Connection* site : {&dbTracNghiem(), &dbDangKy()})
    for (const QString& table : site->tables()) writes += site->lastWrite(table);
  return writes;
}

using Leavers = QMap<CodeOf, QStringList>;
const QString kNewcomer = "Lạmặt";
/// What is done for a whole class or the whole school is done for newcomers, too.
const QStringList kForAll{"ql_loplist > del", "ql_loplistxt > del", "ts_tinh > toiuu"};

/// A colleague moves half of the people whom a window shows within their major, or to another unit, and
/// deletes the others. New ones come.
Leavers letPeopleLeave(const TreeChoice& choice) {
  const QStringList students = sql::codesIn(
      choice.kind == "nh"
          ? db().query("select mahs from udeLopHocPhanCT where malopHP = ?", {choice.code})
          : db().query("select mahs from udeHoSoSV where mahs like ?", {choice.code.left(kClassCode) + '%'}));
  const QStringList staff = sql::codesIn(db().query(
      "select mahs from udeHosoGV where mahs like '101%' and mahs <> ? and account <> 'ADMIN'", {gMaHs}));
  for (const char* fees : {"udeChiTietHP", "udeHocPhi"}) db().exec(QString("delete from ") + fees);
  const QString classCode = students.value(0).left(kClassCode);
  const QString other = db().value("select max(Malop) from udeLop where Malop like ? and Malop <> ?",
                                   {classCode.left(kMajorCode) + '%', classCode})
                            .text();
  const qsizetype moving = students.size() / 2;
  ChangeMaHsAll(students.first(moving), other);
  if (!DeleteHoSoSV(students.sliced(moving)).isEmpty()) throw std::runtime_error("somebody stayed");
  records::ChuyenBoPhanGV(staff.first(staff.size() / 2), "102");
  DeleteHoSoGV(staff.sliced(staff.size() / 2));
  for (const QString& code : nextStudentCodes(classCode, int(students.size())))
    db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, ?)", {code, kNewcomer});
  for (const QString& code : FreeCodes(CodeOf::Staff, "101").next(staff.size()))
    db().exec("insert into udeHosoGV (mahs, Hoten) values (?, ?)", {code, kNewcomer});
  return {{CodeOf::Student, students}, {CodeOf::Staff, staff}};
}

QStringList newcomersOf(sql::Connection& school) {
  QStringList records =
      (rowsOf(school, "udeHoSoSV").keys() + rowsOf(school, "udeHosoGV").keys()).filter(kNewcomer);
  records.sort();
  return records;
}

/// How many rows stand under their old codes, by column.
QMap<QString, int> rowsOf(const Leavers& leavers) {
  QMap<QString, int> rows;
  for (const auto& [owner, codes] : leavers.asKeyValueRange())
    for (const CodePlace& place : placesOf(owner)) {
      if (place.site != CodePlace::Site::School || place.form != CodePlace::Form::Whole) continue;
      QStringList texts;
      for (const QString& code : codes) texts += place.text.arg(code);
      for (const QString& table : place.table == kMarkTables ? markTables() : QStringList(place.table))
        for (const sql::InList& some : sql::inLists(texts))
          rows[table + '.' + place.text.arg(place.column)] +=
              int(db().value("select count(*) from " + table + " where " + place.column + " in " + some.sql,
                             some.values)
                      .integer());
    }
  return rows;
}

}  // namespace

class Sweep : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void everyCommand_data();
  void everyCommand();
  void whilePeopleLeave_data();
  void whilePeopleLeave();
  void neighboursHaveDifferentPictures();

 private:
  TreeChoice begin(const QString& account, const QString& key);
  void use(QWidget& window);
  void useGridMenu(const GridMenuCall& call);
  void useOtherTabs(QWidget& window);
  void lookAt(QWidget& window);
  void lookForNewcomers(const QStringList& texts, bool printed);
  void closeOthers(const QWidget* kept);
  void compareTables(const QHash<QString, qint64>& writes);

  QTemporaryDir folder_, surroundings_;
  std::unique_ptr<sql::Connection> school_;
  std::unique_ptr<WillingUser> user_;
  std::unique_ptr<udeMain> main_;
  bool grabbed_ = false;
  QSet<QString> strangers_;          ///< codes and numbers of the students outside the user's scope
  std::function<void()> meanwhile_;  ///< what a colleague does once a window shows its people
  QStringList newcomers_;            ///< their records, until a list shows them
};

void Sweep::initTestCase() {
  QStandardPaths::setTestModeEnabled(true);
  sys::setAppFolder(folder_.path());
  ui::applyStyle();
  addAllCommands();
  school_ = smallSchool();
  school::addSurroundings(*school_, surroundings_.path());
  school_->copyTo(surroundings_.filePath("school.db"));
}

void Sweep::everyCommand_data() {
  QTest::addColumn<QString>("account");
  QTest::addColumn<QString>("key");
  useSmallSchool();
  for (const char* account : kAccounts) {
    logInAs(account);
    for (const Command& command : CommandRegistry::instance().all())
      if (shell::mayGive(command) && !kLeftOut.contains(command.key) && isInThisPart())
        QTest::addRow("%s/%s", account, qPrintable(command.key)) << account << command.key;
  }
}

/// Gives the node for which the command is to be given.
TreeChoice Sweep::begin(const QString& account, const QString& key) {
  useConnection(sql::Connection::memoryCopyOf(surroundings_.filePath("school.db")));
  logInAs(account);
  user_ = std::make_unique<WillingUser>(folder_.path());
  user_->useDialog = [this](QDialog& dialog) { use(dialog); };
  main_ = std::make_unique<udeMain>();
  main_->setWindowState(Qt::WindowNoState);
  main_->resize(1366, 700);
  main_->show();
  if (!main_->begin()) throw std::runtime_error("nobody is logged in");
  openGridMenu = [this](const GridMenuCall& call) { useGridMenu(call); };
  const TreeChoice choice = choiceFor(*CommandRegistry::instance().find(key));
  gClipSV = {choice.code.left(10) + "01", choice.code.left(10) + "02"};
  if (choice.kind == "nh") gClipSV.clear();
  QApplication::clipboard()->clear();  // what the command before copied would be pasted
  strangers_.clear();
  user_->doing = key;
  return choice;
}

void Sweep::everyCommand() {
  QFETCH(QString, account);
  QFETCH(QString, key);
  const TreeChoice choice = begin(account, key);
  for (const sql::Row student : db().query("select mahs, masv from udeHoSoSV where mahs like '1%'"))
    if (!maySee(student.text(0))) strangers_ << student.text(0) << student.text(1);
  db().copyTo(folder_.filePath("before.db"));
  QHash<QString, qint64> writes;
  for (const QString& table : db().tables()) writes[table] = db().lastWrite(table);
  const QList<qint64> outside = writesOutside();

  grabbed_ = false;
  runCommand(key, choice);
  if (const QPointer<QWidget> window = openWindows(*main_).value(0)) {
    use(*window);
    if (window && window->inherits("SiteWindow")) {
      FindTreeNode(choice.code);
      useOtherTabs(*window);
    }
  } else if (!user_->sawDialog && !CommandRegistry::instance().find(key)->action &&
             !kRefused.contains(QTest::currentDataTag())) {
    user_->fault("opened no window");
  }
  closeOthers(nullptr);
  main_.reset();
  if (!gIsAdmin) compareTables(writes);
  if (account == kReader && writesOutside() != outside) user_->fault("an outside database was written");
  QFile::remove(folder_.filePath("before.db"));
  const QStringList faults = user_->faults;
  user_.reset();
  QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.mid(0, 6).join('\n')));
}

void Sweep::whilePeopleLeave_data() {
  QTest::addColumn<QString>("key");
  useSmallSchool();
  for (const Command& command : CommandRegistry::instance().all())
    if (!command.action && !kLeftOut.contains(command.key) && isInThisPart())
      QTest::newRow(qPrintable(command.key)) << command.key;
}

/// What is still done in the window reaches nobody, and leaves nothing for who gets their codes one day.
void Sweep::whilePeopleLeave() {
  QFETCH(QString, key);
  const TreeChoice choice = begin("ADMIN", key);
  Leavers leavers;
  QMap<QString, int> before;
  meanwhile_ = [&] {
    leavers = letPeopleLeave(choice);
    before = rowsOf(leavers);
    newcomers_ = newcomersOf(db());
  };
  runCommand(key, choice);
  if (const QPointer<QWidget> window = openWindows(*main_).value(0)) use(*window);
  meanwhile_ = {};
  newcomers_.clear();
  closeOthers(nullptr);
  main_.reset();
  for (const auto& [place, rows] : rowsOf(leavers).asKeyValueRange())
    if (rows > before.value(place)) user_->fault("wrote for somebody who had left: " + place);
  const QStringList faults = user_->faults;
  user_.reset();
  QVERIFY2(faults.isEmpty(), qPrintable('\n' + faults.mid(0, 6).join('\n')));
}

void Sweep::closeOthers(const QWidget* kept) {
  for (QWidget* window : openWindows(*main_))
    if (window != kept) {
      lookAt(*window);
      if (!window->close()) window->deleteLater();  // what was typed here can't be saved
    }
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

/// Fills the empty boxes, types into each list, then runs every tool and presses every button.
void Sweep::use(QWidget& widget) {
  const QPointer<QWidget> window = &widget;
  const QScopedValueRollback doing(user_->doing);
  const QString begun = user_->doing;
  const auto step = [&](const QString& name, const auto& action) {
    if (!window || window->isHidden()) return;
    user_->doing = begun + " > " + name;
    try {
      for (grid::Grid* list : window->findChildren<grid::Grid*>())
        if (const int row = std::min(list->rowCount(), 3);
            row > 0 && list->columnCount() > 0 && list->currentRow() <= 1)
          list->setCurrentCell(row, 1);
      action();
    } catch (const std::exception& failure) {
      user_->fault(failure.what());
    }
    if (window) lookAt(*window);
    if (begun.count('>') == 0 && openWindows(*main_).contains(window)) closeOthers(window);
  };

  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window))
    step("choosing", [&] {
      if (box) fillIfEmpty(*box);
    });
  if (!std::exchange(grabbed_, true) && window)
    grab(window->isWindow() ? *window : *main_, QString(QTest::currentDataTag()).replace('/', '-'));
  if (meanwhile_ && window) std::exchange(meanwhile_, {})();
  step("typing", [&] {
    for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
      for (int column = list ? list->columnCount() : 0, typed = 0; list && column > 0 && typed < 3; --column)
        if (list->currentRow() > 0) typed += list->editCell(list->currentRow(), column, "1");
  });
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window)) {
    QList<ui::Tool> tools = bar ? flat(bar->tools()) : QList<ui::Tool>();
    // What closes the window comes last, or the tools behind it would never run.
    std::ranges::stable_partition(tools, [](const ui::Tool& tool) { return tool.icon != "close"; });
    for (const ui::Tool& tool : tools)
      step(tool.key, [&] {
        if (bar && bar->isVisible() && isEnabled(*bar, tool.key)) emit bar->triggered(tool);
      });
  }
  if (begun.count('>') == 0)
    for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
      step("menu", [&] {
        if (list && list->isVisible() && list->columnCount() > 0)
          emit list->menuRequested(list->currentRow(), std::max(1, list->currentColumn()), {});
      });
  for (const QPointer<QPushButton>& button : partsOf<QPushButton>(window))
    if (button && button->isVisible() && !button->menu()) step(button->text(), [&] { button->click(); });
}

/// What every list can do. Layouts that are kept on the way would change the windows after this one.
void Sweep::useGridMenu(const GridMenuCall& call) {
  const QPointer<grid::Grid> list = &call.grid;
  for (const ui::Tool& tool : flat(lists::gridMenuTools(call))) {
    if (!list) return;
    const QScopedValueRollback doing(user_->doing, user_->doing + " > " + tool.key);
    if (tool.enabled) runGridMenu(call, tool.key);
  }
  QDir folder(folder_.path());
  for (const QString& layout : folder.entryList({"*.bml", "*.brt"})) folder.remove(layout);
}

/// Each has tools of its own, and some work on the row that is chosen in the tab before.
void Sweep::useOtherTabs(QWidget& window) {
  constexpr int kRowsTried = 20;
  auto* tabs = window.findChild<ui::TabStrip*>();
  for (int tab = 1; tab < tabs->count(); ++tab) {
    for (int row = 2; row <= kRowsTried && tabs->currentIndex() != tab; ++row) {
      for (grid::Grid* list : window.findChildren<grid::Grid*>())
        if (list->rowCount() > 0) list->setCurrentCell(std::min(row, list->rowCount()), 1);
      tabs->setCurrentIndex(tab);
    }
    if (tabs->currentIndex() != tab) user_->fault("can't reach " + tabs->tabText(tab));
    use(window);
  }
}

void Sweep::lookAt(QWidget& window) {
  if (strangers_.isEmpty() && newcomers_.isEmpty()) return;
  QStringList texts;
  for (const grid::Grid* list : window.findChildren<grid::Grid*>())
    for (int row = 1; row <= list->rowCount(); ++row) {
      texts += list->rowKey(row);
      for (int column = 1; column <= std::min(list->columnCount(), 8); ++column)
        texts += list->text(row, column);
    }
  if (const auto* preview = qobject_cast<udeRptPrev*>(&window))
    for (int page = 0; page < preview->document().pageCount(); ++page)
      texts += preview->document().pageText(page).simplified().split(' ');
  if (!newcomers_.isEmpty()) lookForNewcomers(texts, window.inherits("udeRptPrev"));
  for (const QString& text : std::as_const(texts))
    if (!text.isEmpty() && strangers_.contains(text))
      return user_->fault("shows " + text + ", who is outside the scope");
}

/// As long as no list shows them, nothing may be meant for them.
void Sweep::lookForNewcomers(const QStringList& texts, bool printed) {
  const bool shown = texts.join(' ').contains(kNewcomer, Qt::CaseInsensitive);
  if (shown && printed) user_->fault("prints somebody whom no list showed");
  if (newcomersOf(db()) != newcomers_ && !kForAll.contains(user_->doing))
    user_->fault("changed somebody whom no list showed");
  newcomers_ = shown ? QStringList() : newcomersOf(db());
}

void Sweep::compareTables(const QHash<QString, qint64>& writes) {
  const auto before = sql::Connection::memoryCopyOf(folder_.filePath("before.db"));
  user_->doing = "afterwards";
  for (const QString& table : db().tables()) {
    if (db().lastWrite(table) == writes.value(table) || table.toLower() == "udegiamsat") continue;
    const QHash<QString, QString> was = rowsOf(*before, table), is = rowsOf(db(), table);
    const auto isForbidden = [&](const QString& owner) {
      if (gNhanVien != kReader)
        return strangers_.contains(owner) || isBeyondScope(table.toLower(), owner) ||
               (owner.size() == 10 && owner[0] == '1' && strangers_.contains(owner + "01") && !maySee(owner));
      return table.toLower() != "udeconfig" || !(owner.contains(gMaHs) || owner.contains(gNhanVien));
    };
    for (const auto& [rows, others] : {std::pair(&was, &is), std::pair(&is, &was)})
      for (const auto [row, owner] : rows->asKeyValueRange())
        if (!others->contains(row) && isForbidden(owner)) {
          user_->fault(table + " changed: " + row.left(120));
          break;
        }
  }
}

void Sweep::neighboursHaveDifferentPictures() {
  useSmallSchool();
  QStringList same;
  for (const ui::RibbonTab& tab : shell::ribbonTabs())
    for (const ui::RibbonGroup& group : tab.groups)
      for (const ui::Tool& tool : group.tools)
        if (tool.icon.isEmpty() || std::ranges::count(group.tools, tool.icon, &ui::Tool::icon) > 1)
          same += tool.key + '=' + tool.icon;
  QVERIFY2(same.isEmpty(), qPrintable(same.join(' ')));
}

QTEST_MAIN(Sweep)
#include "tst_sweep.moc"
