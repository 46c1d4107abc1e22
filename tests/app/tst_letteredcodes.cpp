#include <QLabel>
#include <QLineEdit>

#include "report/preview.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/codeplaces.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/printcentre/catalogue.h"
#include "tests/support/choosing.h"
#include "tests/support/everywindow.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "windows/printcentre/printcentre.h"
#include "windows/printcentre/printswitch.h"

using namespace sweeping;

namespace {

/// Help, passwords that are made up anew, files beside the school, and an item that prints nothing.
const QStringList kOthers{"help_help", "sys_user", "rep_user", "linkNhapdiem"};

/// How the codes of units begin in both schools, which have them in the same order.
constexpr std::pair<const char*, const char*> kBegins[] = {
    {"10100", "101MĐ"}, {"10200", "102MĐ"}, {"10300", "103MĐ"}, {"10309", "103MH"}};

QString lettered(QString text) {
  for (const auto& [number, letters] : kBegins) text.replace(number, letters);
  return text;
}

void letterCodes() {
  QList<sql::Params> begins;
  for (const auto& [number, letters] : kBegins) begins += sql::Params{number, letters};
  const auto change = [&](const QString& table, const QString& column, const QString& which) {
    db().execMany(QString("update %1 set %2 = replace(%2, ?, ?) where %3").arg(table, column, which), begins);
  };
  for (const CodePlace& place : placesOf(CodeOf::CourseUnit) + placesOf(CodeOf::Group))
    if (place.site == CodePlace::Site::School)
      for (const QString& table : place.table == kMarkTables ? markTables() : QStringList(place.table))
        change(table, place.column, "1 = 1");
  for (const QString& table : markTables()) change(table, "maheso", "mahp = 'LAN1'");  // of a first study
}

/// What it shows, with its colours.
QStringList shownIn(const QWidget& window) {
  QStringList lines;
  for (const grid::Grid* list : window.findChildren<grid::Grid*>())
    for (int row = 1; row <= list->rowCount(); ++row) {
      QString line;
      for (int column = 1; column <= list->columnCount(); ++column)
        if (!list->columnAt(column).hidden)
          line += list->shownText(row, column) + ' ' + list->cellBack(row, column).name() + '|';
      if (list->isRowVisible(row)) lines += line;
    }
  for (const QLabel* label : window.findChildren<QLabel*>()) lines += label->text();
  for (const QLineEdit* box : window.findChildren<QLineEdit*>()) lines += box->text();
  for (const ui::ComboList* box : window.findChildren<ui::ComboList*>())
    for (const ui::ComboItem& item : box->items()) lines += item.text;
  return lines;
}

}  // namespace

/// A school whose course units have letters in their codes shows and prints what its twin with numbers does.
class LetteredCodes : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase();
  void everyWindow_data();
  void everyWindow();
  void everyPaper_data();
  void everyPaper();

 private:
  using Use = std::function<void(const TreeChoice& choice, QStringList& seen)>;
  void compare(TreeChoice choice, const Use& use);

  QTemporaryDir folder_;
};

void LetteredCodes::initTestCase() {
  prepareWindows(folder_);
  QFile::copy(folder_.filePath("portal.db"), folder_.filePath("surveys.db"));
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  // Some papers are for graduates only.
  db().exec(
      "insert into udeVanBang (mahs, xeploai, DiemTN) select mahs, N'Khá', 7 from udeHoSoSV where mahs in "
      "('1020124A3301', '1020124A3302')");
  QFile::remove(folder_.filePath("school.db"));
  db().copyTo(folder_.filePath("school.db"));
  letterCodes();
  db().copyTo(folder_.filePath("letters.db"));
}

void LetteredCodes::compare(TreeChoice choice, const Use& use) {
  QStringList seen[2];
  for (const bool hasLetters : {false, true}) {
    closeConnections();
    QFile::remove(folder_.filePath("portal.db"));  // has what the other twin's user stored there
    QFile::copy(folder_.filePath("surveys.db"), folder_.filePath("portal.db"));
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath(hasLetters ? "letters.db" : "school.db")));
    logInAs("ADMIN");
    gClipSV = {choice.code.left(10) + "01", choice.code.left(10) + "02"};
    if (hasLetters) {
      choice.courseUnit = lettered(choice.courseUnit);
      if (choice.kind == "nh") choice.code = lettered(choice.code);
    }
    currentChoice = [&] { return choice; };
    QStringList& lines = seen[hasLetters];
    WillingUser user(folder_.path());
    user.onError = [&](const QString& text) { lines += text; };
    user.useDialog = [&](QDialog& dialog) { lines += shownIn(dialog); };
    const QScopedValueRollback show(ShowChildForm, std::function<void(QWidget*)>([&](QWidget* shown) {
                                      if (auto* paper = qobject_cast<report::Preview*>(shown))
                                        lines += pages::texts(paper->document());
                                      else
                                        lines += shownIn(*shown);
                                      delete shown;
                                    }));
    use(choice, lines);
    lines += user.faults;
  }
  QVERIFY(!seen[0].isEmpty());
  static const QRegularExpression moment("[0-9]{2}:[0-9]{2}:[0-9]{2}");  // of printing
  for (qsizetype i = 0; i < std::min(seen[0].size(), seen[1].size()); ++i)
    QCOMPARE(lettered(seen[1][i]).remove(moment), lettered(seen[0][i]).remove(moment));
  QCOMPARE(seen[1].size(), seen[0].size());
}

void LetteredCodes::everyWindow_data() {
  QTest::addColumn<QString>("key");
  QTest::addColumn<TreeChoice>("choice");
  useSmallSchool();
  for (const Command& command : CommandRegistry::instance().all()) {
    if ((kLeftOut + kOthers).contains(command.key) || !command.window) continue;
    const TreeChoice choice = choiceFor(command);
    QStringList codes{choice.code};
    if (choice.kind == "lo" && choice.code.startsWith('1'))
      codes += {"1010324Z31", "1020124A33", "1010324Z38"};
    for (const QString& code : codes) {
      if (!isInThisPart()) continue;
      TreeChoice one = choice;
      one.code = code;
      QTest::addRow("%s %s", qPrintable(command.key), qPrintable(code)) << command.key << one;
    }
  }
}

/// With all that its tools show.
void LetteredCodes::everyWindow() {
  QFETCH(const QString, key);
  QFETCH(const TreeChoice, choice);
  compare(choice, [&](const TreeChoice& node, QStringList& seen) {
    const std::unique_ptr<QWidget> window(CommandRegistry::instance().find(key)->window(node));
    window->setAttribute(Qt::WA_DeleteOnClose, false);
    window->show();
    for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window.get()))
      if (box) fillIfEmpty(*box);
    seen += shownIn(*window);
    for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window.get()))
      for (const ui::Tool& tool : flat(bar ? bar->tools() : QList<ui::Tool>()))
        if (bar && bar->isVisible() && isEnabled(*bar, tool.key)) {
          for (grid::Grid* list : window->findChildren<grid::Grid*>())
            if (list->rowCount() > 0 && list->currentRow() < 1) list->setCurrentCell(1, 1);
          emit bar->triggered(tool);
          seen += "after " + tool.key;
          seen += shownIn(*window);
        }
  });
}

void LetteredCodes::everyPaper_data() {
  QTest::addColumn<QString>("key");
  QTest::addColumn<QString>("classCode");
  for (const printcentre::ItemGroup& group : printcentre::BuildPrintMenu())
    for (const printcentre::Item& item : group.items)
      for (const char* code : {"1010123A21", "1010324Z31", "1020124A33", "1010324Z38"})
        if (!kOthers.contains(item.key) && isInThisPart())
          QTest::addRow("%s %s", item.key, code) << item.key << code;
}

void LetteredCodes::everyPaper() {
  QFETCH(const QString, key);
  QFETCH(const QString, classCode);
  compare({.kind = udeListReport::kClassToPrint, .code = classCode}, [&](TreeChoice choice, QStringList&) {
    if (!(printcentre::findItem(key)->kinds & printcentre::OneClass))
      choice = {.students = {classCode + "01", classCode + "02"}};
    udeListReport window(choice);
    window.catalogue().setCurrentCell(window.catalogue().findRow(key), "rpt");
    chooseIn(window, printcentre::kUnitBox, LoadHocPhanLop(classCode).first().key);
    press(window, "Xem trang &in");
  });
}

QTEST_MAIN(LetteredCodes)
#include "tst_letteredcodes.moc"
