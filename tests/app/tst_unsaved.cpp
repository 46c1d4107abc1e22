#include <QPlainTextEdit>
#include <QSpinBox>

#include "grid/grid.h"
#include "rules/administration/notices.h"
#include "tests/support/choosing.h"
#include "tests/support/everywindow.h"
#include "widgets/datebox.h"
#include "widgets/tabstrip.h"
#include "windows/attendance/absencerules.h"
#include "windows/base/childwindow.h"
#include "windows/base/memo.h"
#include "windows/printcentre/storedlistwindow.h"
#include "windows/printing/reportoptions.h"
#include "windows/records/studentdialogs.h"
#include "windows/shared/exams/printoptionsdialog.h"
#include "windows/shell/settings/optionsdialog.h"
#include "windows/shell/tools/mailwindow.h"
#include "windows/shell/tools/noticewindow.h"

using namespace sweeping;

namespace {

/// Isn't done with what he types: cancels the question about it.
class BusyUser : public WillingUser {
 public:
  explicit BusyUser(const QString& folder) : WillingUser(folder) {
    useDialog = [](QDialog&) {};
  }
  std::optional<bool> decision(const QString&, const QString&) override {
    ++asked;
    return {};
  }
  int asked = 0;
};

QString shownIn(const QWidget& box) {
  if (auto* list = qobject_cast<const ui::ComboList*>(&box)) return list->currentText();
  if (auto* date = qobject_cast<const ui::DateBox*>(&box)) return date->text();
  return QVariant(static_cast<const QAbstractButton&>(box).isChecked()).toString();
}

/// Boxes that search, filter or number; that keep their text as soon as they are left, or when the window
/// closes; and those of a login.
const QStringList kNotStored{"txtMa",         "txtMaSV",  "txtTim",    "txtDiem",    "txtGiaTri",
                             "txtDai",        "txtSBD",   "txtSau",    "nh_tao/",    "ql_loplist/",
                             "ql_loplistxt/", "ql_song/", "rep_tim/",  "sys_gs/",    "txtCongThuc",
                             "Sotietvangmax", "sys_tn/",  "txtTieuDe", "txtTGhiChu", "CotLuoiDiemTC",
                             "RowLuoiDiemTC", "server",   "database",  "user",       "password"};

/// Dates are left out: above a list they choose what it shows.
bool takesText(const QWidget& box) {
  if (!box.isVisible() || !box.isEnabled()) return false;
  const auto* line = qobject_cast<const QLineEdit*>(&box);
  if (!line) return qobject_cast<const QSpinBox*>(&box) || qobject_cast<const QPlainTextEdit*>(&box);
  return !line->isReadOnly() && !qobject_cast<const ui::DateBox*>(line) &&
         !qobject_cast<QAbstractSpinBox*>(line->parent()) && !qobject_cast<QComboBox*>(line->parent());
}

/// Types a letter at the end, or takes it back.
void step(QWidget& box, bool forth) {
  if (auto* number = qobject_cast<QSpinBox*>(&box)) return forth ? number->stepUp() : number->stepDown();
  if (auto* text = qobject_cast<QPlainTextEdit*>(&box)) text->moveCursor(QTextCursor::End);
  if (auto* line = qobject_cast<QLineEdit*>(&box)) line->end(false);
  QTest::keyClick(&box, forth ? Qt::Key_1 : Qt::Key_Backspace);
}

void goToOtherRows(const QWidget& window) {
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(&window))
    if (list && list->isVisible() && list->rowCount() > 0)
      list->setCurrentCell(list->currentRow() == 1 && list->rowCount() > 1 ? 2 : 1, 2);
}

}  // namespace

/// In every window something is typed, and then each of its boxes is changed. Where that asks about the
/// changes and the user cancels, the window stays as it was; so it does when it is closed.
/// One window alone: tst_unsaved staysWhenCancelled:sys_phong
class Unsaved : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { prepareWindows(folder_); }
  void staysWhenCancelled_data();
  void staysWhenCancelled();
  void typedTextsCount_data() { staysWhenCancelled_data(); }
  void typedTextsCount();
  void escapeAsks_data();
  void escapeAsks();
  void cleanupTestCase() {
    QVERIFY2(asked_ > 20, qPrintable(QString::number(asked_)));
    QVERIFY2(texts_ > 10, qPrintable(QString::number(texts_)));
  }

 private:
  std::unique_ptr<QWidget> open() const;

  QTemporaryDir folder_;
  int asked_ = 0, texts_ = 0;
};

void Unsaved::staysWhenCancelled_data() {
  QTest::addColumn<QString>("key");
  for (const Command& command : CommandRegistry::instance().all())
    if (command.window && !kLeftOut.contains(command.key))
      QTest::newRow(qPrintable(command.key)) << command.key;
}

/// The command's window, on a fresh school.
std::unique_ptr<QWidget> Unsaved::open() const {
  const Command& command = *CommandRegistry::instance().find(QTest::currentDataTag());
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  const TreeChoice choice = choiceFor(command);
  currentChoice = [choice] { return choice; };
  gClipSV = {choice.code.left(10) + "01"};
  std::unique_ptr<QWidget> window(command.window(choice));
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  window->show();
  return window;
}

void Unsaved::staysWhenCancelled() {
  BusyUser user(folder_.path());
  const std::unique_ptr<QWidget> made = open();
  auto* window = qobject_cast<ChildWindow*>(made.get());
  if (!window) return;
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window))
    if (box) fillIfEmpty(*box);

  QPointer<grid::Grid> typedInto;
  int typedRow = 0, typedColumn = 0;
  const auto type = [&] {
    for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
      for (int row = 1; list && list->isVisible() && row <= std::min(list->rowCount(), 6); ++row)
        for (int column = 1; list && column <= list->columnCount(); ++column) {
          if (list->columnAt(column).kind == grid::Cell::List) continue;
          const bool ticked = list->columnAt(column).kind == grid::Cell::Check;
          const QString text = !ticked ? "3" : list->isChecked(row, column) ? "0" : "1";
          if (list->text(row, column) == text || !list->editCell(row, column, text)) continue;
          typedInto = list, typedRow = row, typedColumn = column;
          if (window->hasChanges()) return true;
        }
    return false;
  };
  if (!type()) return;
  const QString typed = typedInto->text(typedRow, typedColumn);
  const auto isThere = [&] {
    return window->hasChanges() && typedInto && typedInto->text(typedRow, typedColumn) == typed;
  };

  for (const QPointer<QWidget>& box : partsOf<QWidget>(window)) {
    if (!box || !box->isVisible() || !box->isEnabled()) continue;
    if (!qobject_cast<ui::ComboList*>(box) && !qobject_cast<ui::DateBox*>(box) &&
        !qobject_cast<QAbstractButton*>(box))
      continue;
    const QString before = shownIn(*box), name = box->objectName() + ' ' + before;
    const int asked = user.asked;
    if (!chooseOther(*box)) continue;
    QVERIFY2(isThere(), qPrintable("lost with " + name));
    if (user.asked == asked) continue;
    QVERIFY2(box && shownIn(*box) == before,
             qPrintable(box->metaObject()->className() + name + " -> " + (box ? shownIn(*box) : "")));
    QCOMPARE(user.asked, asked + 1);
  }
  for (const QPointer<ui::CommandBar>& bar : partsOf<ui::CommandBar>(window))
    for (const ui::Tool& tool : flat(bar->tools()))
      if (tool.icon == "refresh" && isEnabled(*bar, tool.key)) {
        emit bar->triggered(tool);
        QVERIFY2(isThere(), qPrintable("lost with " + tool.caption));
      }
  asked_ += user.asked;
  const int asked = user.asked;
  QVERIFY(!window->close());
  QCOMPARE(user.asked, asked + 1);
  QVERIFY(isThere());
}

/// A text in a box counts as a change, too, unless it only searches, filters or numbers. Neither another row
/// nor reading anew nor closing loses it without a question.
void Unsaved::typedTextsCount() {
  QFETCH(QString, key);
  BusyUser user(folder_.path());
  const std::unique_ptr<QWidget> window = open();
  if (auto* tools = qobject_cast<ChildWindow*>(window.get())) tools->DoToolBar("gchu");

  const QList<QPointer<ui::TabStrip>> strips = partsOf<ui::TabStrip>(window.get());
  for (int tab = 0; tab < (strips.isEmpty() ? 1 : strips[0]->count()); ++tab) {
    if (!strips.isEmpty()) strips[0]->setCurrentIndex(tab);
    goToOtherRows(*window);
    for (const QPointer<QWidget>& box : partsOf<QWidget>(window.get())) {
      if (!box || !takesText(*box) || box->window() != window.get()) continue;
      QWidget* owner = box->parentWidget();
      while (owner && !qobject_cast<ChildWindow*>(owner)) owner = owner->parentWidget();
      auto* page = static_cast<ChildWindow*>(owner);
      if (!page || page->hasChanges()) continue;
      const QString name = key + '/' + box->objectName();
      step(*box, true);
      const bool isStored = !kNotStored.contains(box->objectName().isEmpty() ? name : box->objectName());
      QVERIFY2(page->hasChanges() == isStored, qPrintable(name));
      if (!isStored) continue;
      ++texts_;
      goToOtherRows(*page);
      QVERIFY2(page->hasChanges(), qPrintable("lost in another row: " + name));
      for (const ui::Tool& tool : page->tools())
        if (tool.icon == "refresh") page->DoToolBar(tool.key);
      QVERIFY2(page->hasChanges(), qPrintable("lost by reading anew: " + name));
      const int asked = user.asked;
      QVERIFY(!window->close());
      QCOMPARE(user.asked, asked + 1);
      if (box) step(*box, false);
    }
  }
}

using Form = std::function<QWidget*()>;

void Unsaved::escapeAsks_data() {
  QTest::addColumn<Form>("form");
  QTest::newRow("options") << Form([] { return new udeOption; });
  QTest::newRow("absence rules") << Form([] { return new QuydinhTietVang({"lo", "1010124A21"}); });
  QTest::newRow("papers of exams") << Form([] { return new udeInThiTN; });
  QTest::newRow("report options") << Form([] { return new udeRptOption("x.brt", "x"); });
  QTest::newRow("memo") << Form([] { return new udeMemo("Đã gọi điện"); });
  QTest::newRow("mail") << Form([] { return new GuiEmail({"1010124A2101"}); });
  QTest::newRow("notice") << Form([] {
    administration::sendNotice("Họp lúc 8 giờ\r\nPhòng A101", {});
    return new frmthongbao;
  });
  QTest::newRow("stored lists") << Form([] {
    statistics::storeStudents("Đội bóng", {"1010124A2101"});
    return new udeBaoCao1(statistics::ListKind::Students);
  });
  QTest::newRow("reductions") << Form([] { return new udeCNMien("1010124A2101"); });
}

/// Who only looked isn't asked; what was typed stays when he cancels.
void Unsaved::escapeAsks() {
  QFETCH(Form, form);
  useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
  logInAs("ADMIN");
  BusyUser user(folder_.path());
  const std::unique_ptr<QWidget> window(form());
  window->show();
  QTest::keyClick(window.get(), Qt::Key_Escape);
  QVERIFY(window->isHidden());
  QCOMPARE(user.asked, 0);

  window->show();
  if (auto* list = window->findChild<grid::Grid*>(); list && list->isEditable())
    QVERIFY(list->editCell(1, list->columnCount(), "x"));
  else if (auto* text = window->findChild<QPlainTextEdit*>())
    text->insertPlainText("x");
  else if (auto* number = window->findChild<QSpinBox*>())
    number->stepUp();
  QTest::keyClick(window.get(), Qt::Key_Escape);
  QCOMPARE(user.asked, 1);
  QVERIFY(window->isVisible());
}

QTEST_MAIN(Unsaved)
#include "tst_unsaved.moc"
