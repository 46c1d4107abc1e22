#include <QPushButton>

#include "grid/listing.h"
#include "tests/support/choosing.h"
#include "tests/support/everywindow.h"

using namespace sweeping;

// Every window begins with what runs today and with everybody, whatever was chosen there the last time.
// One window alone: tst_openedagain beginsAnew:ql_thi

namespace {

/// Boxes whose choice is kept; in one window, or wherever they are.
const QStringList kMayStay{
    // How something is printed, and which columns are shown.
    "mauThe", "cboThe", "ql_tbao/cboLoai", "clip_tb/cboLoai", "ql_chitiet/cbo1", "ql_chitiet/Cbo2",
    // The print centre's term and year, until the next term.
    "Inhocky", "Innam",
    // The plan on which somebody works for weeks, and the kinds of records, which stand in sight.
    "ql_gd/cboNam", "ql_gd/cboKH", "udeMain/cboKetqua",
    // The school's setting for the web.
    "sys_web/cboKH",
    // Every choice adds a line to the log.
    "sys_gs/"};

/// So that every tick has somebody or something to hide.
const QStringList kUntidy{
    "update udeTKB set DaHoc = 1 where right(mahp, 1) in ('1', '3', '5', '7', '9')",
    "update udeTKBCT set DonGia = 1",
    "update udeHocPhan set SoGio = 1 where right(mahp, 1) in ('2', '4', '6')",
    "update udeLopHocPhanCT set Huy = 1 where right(mahs, 1) = '2'",
    "insert into udeMienThi (mahs, mahp, Loai) select distinct Malop + '01', mahp, 0 from udeTKB "
    "where Tuan is null and len(Malop) = 10"};

QStringList shownIn(const QWidget* window) {
  QStringList shown;
  for (const QPointer<ui::ComboList>& box : partsOf<ui::ComboList>(window))
    shown += box->objectName() + ": " + box->currentText() + box->tickedKeys().join(',');
  for (const QPointer<grid::Grid>& list : partsOf<grid::Grid>(window))
    shown += QString::number(grid::shownRows(*list).size()) + " rows";
  return shown;
}

/// Something else, as the user does; false where nothing can be, or it may stay.
bool choose(const QString& key, const QPointer<QWidget>& box) {
  const QString name = box->objectName();
  if (box->isHidden() || !box->isEnabled() || kMayStay.contains(name) || kMayStay.contains(key + '/' + name))
    return false;
  if (!chooseOther(*box)) return false;
  if (auto* list = qobject_cast<ui::ComboList*>(box)) {
    list->setTickedKeys({list->currentKey()});
    emit list->ticksChanged();
  }
  return true;
}

}  // namespace

class OpenedAgain : public QObject, EveryWindow {
  Q_OBJECT
 private slots:
  void initTestCase() { changeSchool(kUntidy); }
  void beginsAnew_data() { addCommands(); }
  void beginsAnew();
  void mainWindowBeginsAnew();

 private:
  void tryBoxes(const QString& key, const std::function<QWidget*()>& openAgain);
  void putBack();
};

/// In each of the boxes by itself.
void OpenedAgain::tryBoxes(const QString& key, const std::function<QWidget*()>& openAgain) {
  QPointer<QWidget> window = openAgain();
  QStringList before = shownIn(window);
  for (qsizetype i = 0; i < partsOf<QWidget>(window).size(); ++i) {
    const QPointer<QWidget> box = partsOf<QWidget>(window)[i];
    const QString name = box->objectName();
    if (!choose(key, box)) continue;
    for (const QPointer<QPushButton>& button : partsOf<QPushButton>(window))
      if (button && button->isDefault()) button->click();
    window = openAgain();
    const QStringList now = shownIn(window);
    for (qsizetype part = 0; part < std::max(before.size(), now.size()); ++part)
      if (before.value(part) != now.value(part))
        user_->fault(name + " chosen, " + before.value(part) + " -> " + now.value(part));
    before = now;
  }
}

/// The school as it was, but with all that is kept of the user's choices.
void OpenedAgain::putBack() {
  if (!isWritten()) return;
  QList<sql::Params> settings;
  for (const sql::Row row : db().query("select VarName, VarValue, VarCapTion from udeConfig"))
    settings += {row.text(0), row.text(1), row.text(2)};
  restore({}, {}, false);
  db().exec("delete from udeConfig");
  for (const sql::Params& setting : settings)
    db().exec("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)", setting);
}

void OpenedAgain::beginsAnew() {
  QFETCH(QString, key);
  begin(key);
  TreeChoice choice = choiceFor(*CommandRegistry::instance().find(key));
  choice.courseUnit.clear();
  tryBoxes(key, [&] {
    closeAll();
    putBack();
    return open(choice);
  });
  end();
}

void OpenedAgain::mainWindowBeginsAnew() {
  begin("ql_sv");
  user_->doing = "udeMain";
  tryBoxes("udeMain", [this] {
    main_.reset();
    putBack();
    main_ = std::make_unique<udeMain>();
    main_->show();
    main_->begin();
    main_->toggleRegistrations();
    return main_.get();
  });
  end();
}

QTEST_MAIN(OpenedAgain)
#include "tst_openedagain.moc"
