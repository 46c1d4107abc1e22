#include "windows/shell/main/mainwindow.h"

#include <malloc.h>

#include <QCloseEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QMessageBox>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScreen>
#include <QShortcut>
#include <QStatusBar>
#include <QThread>
#include <QToolTip>
#include <QVBoxLayout>

#include "rules/administration/connectionfile.h"
#include "rules/administration/notices.h"
#include "rules/administration/webcounts.h"
#include "rules/common/backup/backup.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/online/portal/requests.h"
#include "sql/waiting.h"
#include "widgets/progress.h"
#include "windows/base/childwindow.h"
#include "windows/base/guarded.h"
#include "windows/base/treetabs.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/dataupkeep.h"
#include "windows/shell/appearance.h"
#include "windows/shell/main/placeanddate.h"
#include "windows/shell/menu.h"
#include "windows/shell/start/login.h"
#include "windows/shell/tools/noticewindow.h"

namespace {

udeMain* current = nullptr;

/// To a pixel: the settings file measures windows in twentieths of a point.
constexpr int kTwips = 15;
constexpr int kRegistrationsWidth = 430;

/// A job of the clock: what goes wrong is logged, as nobody asked for it just now, and a server that doesn't
/// answer isn't waited for.
template <class Job>
void quietly(const char* name, Job job) {
  const QScopedValueRollback unasked(sql::isUnasked, true);
  try {
    job();
  } catch (const std::exception& failure) {
    qWarning("%s: %s", name, failure.what());
  }
}

/// Those above the main window: designers, the print centre, the help.
QList<QWidget*> floatingWindows(const QWidget& main) {
  QList<QWidget*> windows = main.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
  windows.removeIf([](const QWidget* one) { return one->windowType() != Qt::Dialog || one->isModal(); });
  return windows;
}

/// Whether closing a window may end with a question about changes, be it in one of its pages or in a form
/// that was opened from it.
bool mayAsk(const QWidget& window) {
  const auto* child = qobject_cast<const ChildWindow*>(&window);
  if (!child) return window.isWindow() && window.isVisible();
  return child->hasChanges() || std::ranges::any_of(window.findChildren<QWidget*>(),
                                                    [](const QWidget* part) { return mayAsk(*part); });
}

}  // namespace

udeMain* udeMain::instance() { return current; }

udeMain::udeMain()
    : banner_(new Banner),
      ribbon_(new ui::Ribbon),
      band_(new ui::CommandBar),
      left_(new LeftPanel),
      right_(new RightPanel),
      online_(new OnlinePanel),
      area_(new ui::WindowArea),
      onlineSplitter_(new ui::SideSplitter(online_, area_, ui::SideSplitter::Side::Right)),
      rightSplitter_(new ui::SideSplitter(right_, onlineSplitter_, ui::SideSplitter::Side::Right)),
      leftSplitter_(new ui::SideSplitter(left_, rightSplitter_)),
      dispatcher_(*area_, [this] {
        leftSplitter_->setPanelShown(true);
        left_->setFocus();
      }) {
  current = this;
  setWindowTitle(gTieuDe);
  // With large letters a screen can be smaller than that, and desktops maximize only what fits on it.
  QSize least(667, 533);
  for (const QScreen* one : QGuiApplication::screens()) least = least.boundedTo(one->availableSize() * 0.75);
  setMinimumSize(least);

  auto* centre = new QWidget;
  auto* layout = new QVBoxLayout(centre);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(ribbon_);
  auto* line = new QHBoxLayout;
  line->addWidget(band_);
  line->addSpacing(24);
  line->addWidget(banner_, 1);
  layout->addLayout(line);
  layout->addWidget(leftSplitter_, 1);
  setCentralWidget(centre);
  // The registrations' panel has a button to close it; without it the window keeps no bar at its side.
  online_->hide();
  onlineSplitter_->setPanelWidth(kRegistrationsWidth);

  auto* progress = new QWidget;
  progress->setMinimumWidth(320);
  statusBar()->addPermanentWidget(progress);
  ui::Progress::setHost(progress);
  statusBar()->addWidget(new QLabel(administration::connectionLine(gSqlLogin)));

  showCommands();
  setHooks();
  connectParts();
  restoreLayout();
}

udeMain::~udeMain() { current = nullptr; }

/// Those that the user's scope lets him give.
void udeMain::showCommands() {
  ribbon_->setTabs(shell::ribbonTabs());
  band_->setTools(shell::commandBand());
}

void udeMain::setHooks() {
  ShowChildForm = [this](QWidget* window) {
    area_->add(window);
    // Later, as the window that asked for it may close or shrink by itself.
    if (qobject_cast<udeRptPrev*>(window))
      QTimer::singleShot(0, window, [this, window] { uncover(*window); });
  };
  runCommand = [this](const QString& key, const TreeChoice& choice) { dispatcher_.run(key, choice); };
  currentChoice = [this] { return choice(); };
  showInTree = [this](const TreeChoice& node) { left_->choose(node); };
  updateTrees = [this] { left_->rereadTrees(); };
  recountInTrees = [this](const QStringList& codes) { left_->recount(codes); };
  connect(&recordNews(), &RecordNews::studentsChanged, this, [this](const QStringList& codes) {
    quietly("students of the tree", [&] { left_->recount(codes); });
  });
  updateStudyGroups = [this] { left_->LoadTreeNhom(); };
  LoadClip = [this] {
    right_->LoadClip();
    rightSplitter_->setPanelShown(true);
  };
  ::FindTreeNode = [this](const QString& code) {
    left_->FindTreeNode(code);
    leftSplitter_->setPanelShown(true);
  };
  showTree = [this](bool admissions) { left_->showAdmissions(admissions); };
  showPhoto = [this](const QPixmap& photo, const QString& code) { banner_->showPhoto(photo, code); };
  restartCounters = [this] { startCounters(); };
  sql::tellOfStatement = [] {
    if (current && QThread::currentThread() == current->thread()) ui::stillWorking();
  };
  sql::tellOfWaiting = [] {
    if (!current || QThread::currentThread() != current->thread()) return;
    // Drawn at once; it goes by itself when the program moves again.
    current->statusBar()->showMessage("Đang chờ chương trình khác ghi xong dữ liệu...", 2000);
    current->statusBar()->repaint();
  };
}

/// A floating window that lies over the middle of the page is away for as long as the preview is in front.
void udeMain::uncover(QWidget& preview) {
  for (QWidget* floating : floatingWindows(*this))
    if (preview.isVisible() && floating->isVisible() &&
        floating->frameGeometry().contains(preview.mapToGlobal(preview.rect().center()))) {
      floating->hide();
      connect(area_, &ui::WindowArea::currentChanged, floating, &QWidget::show, Qt::SingleShotConnection);
      activateWindow();
    }
}

void udeMain::connectParts() {
  const auto run = [this](const ui::Tool& tool) { dispatcher_.run(tool.key, left_->choiceFor(tool.key)); };
  connect(ribbon_, &ui::Ribbon::triggered, this, run);
  connect(band_, &ui::CommandBar::triggered, this, run);
  connect(ribbon_, &ui::Ribbon::escaped, this,
          [this] { ui::keyTaker(area_->current() ? *area_->current() : *left_)->setFocus(); });
  connect(left_, &LeftPanel::nodeChosen, this, [this](bool trains) { band_->setVisible("ql_sv", trains); });
  connect(left_, &LeftPanel::scopeRead, this, &udeMain::showCommands);
  connect(online_, &OnlinePanel::closed, online_, &QWidget::hide);
  connect(online_, &OnlinePanel::widened, this, [this](bool wide) {
    wide ? onlineSplitter_->setSizes({0, onlineSplitter_->width()})
         : onlineSplitter_->setPanelWidth(kRegistrationsWidth);
  });
  connect(area_, &ui::WindowArea::currentChanged, online_, &OnlinePanel::narrow);
  connect(area_, &ui::WindowArea::currentChanged, this, [this](QWidget* window) {
    if (!window) left_->setFocus();
  });
  connect(area_, &ui::WindowArea::tabMenuRequested, this, &udeMain::showTabMenu);
  connect(new QShortcut(QKeySequence::HelpContents, this, nullptr, nullptr, Qt::ApplicationShortcut),
          &QShortcut::activated, this, [] { runCommand("help_help", {}); });
  for (QWidget* beside : std::initializer_list<QWidget*>{ribbon_, band_, left_, right_})
    for (const auto key : {QKeySequence::Save, QKeySequence::Find})
      connect(new QShortcut(key, beside, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
              &QShortcut::activated, this, [this, key] { pressInFront(key); });
  area_->setMayAsk(mayAsk);
  area_->setBackground([this](QPainter& painter, const QRect& area) { paintBackground(painter, area); });

  notices_.setInterval(std::chrono::minutes(1));
  connect(&notices_, &QTimer::timeout, this, &udeMain::showNotice);
  connect(&notices_, &QTimer::timeout, this, shell::renewPlaceAndDate);
  connect(&notices_, &QTimer::timeout, this, [] { malloc_trim(0); });  // what a large paper took
  connect(&requests_, &QTimer::timeout, this,
          [this] { quietly("new web requests", [this] { banner_->showRequests(CountYeuCauMoi()); }); });
  connect(&marks_, &QTimer::timeout, this,
          [this] { quietly("marks entered online", [this] { banner_->showMarks(CountNhapDiemOnline()); }); });
}

/// What is pressed beside the windows, and meant for the one in front, which gets the keyboard back with it.
void udeMain::pressInFront(const QKeySequence& keys) {
  if (!area_->current()) return;
  QWidget* place = ui::keyTaker(*area_->current());
  place->setFocus();
  QKeyEvent press(QEvent::KeyPress, keys[0].key(), keys[0].keyboardModifiers());
  if (area_->isAncestorOf(QApplication::focusWidget())) QCoreApplication::sendEvent(place, &press);
}

bool udeMain::begin() {
  UpdateCSDL(UpgradeWarning);
  if (!openSession()) return false;
  try {
    showSchool();
    UpdateTree();
    left_->setFocus();
    right_->readOwn();
    right_->LoadClip();
    startCounters();
    if (!right_->notes().isEmpty())
      QToolTip::showText(left_->mapToGlobal(left_->rect().center()), "Nhắc việc\n" + right_->notes(), left_,
                         {}, 15'000);
    if (const QString advice = shell::noteVersion(); !advice.isEmpty()) ShowInfoMsg(advice);
    if (const QString advice = gIsAdmin ? administration::serverAdvice() : QString(); !advice.isEmpty())
      ShowInfoMsg(advice);
  } catch (const std::exception& failure) {
    ShowError(failure, "SetupMainWindow");
  }
  notices_.start();
  showNotice();
  return true;
}

/// Half a session would work without the school's settings all day, so a busy database is tried again.
bool udeMain::openSession() {
  for (;;) try {
      shell::openSession();
      return true;
    } catch (const std::exception& failure) {
      if (!AskYesNo("Chưa đọc được dữ liệu để bắt đầu làm việc.\n" + QString::fromUtf8(failure.what()) +
                    "\nThử lại ?"))
        return false;
    }
}

void udeMain::showSchool() {
  const shell::Appearance appearance = shell::readAppearance(gNhanVien);
  shell::applyAppearance(appearance);
  ribbon_->setColour(appearance.standard ? QColor() : shell::styleColour(appearance.menuStyle));
  background_ = QPixmap(appearance.standard ? QString() : appearance.background);
  banner_->showSchool();
  banner_->showHeader(QPixmap(appearance.standard ? QString() : appearance.header));
  area_->update();
}

void udeMain::startCounters() {
  const auto start = [](QTimer& timer, const requests::Alert& alert) {
    alert.on ? timer.start(std::chrono::minutes(alert.minutes)) : timer.stop();
  };
  const requests::PortalOptions options = requests::loadOptions();
  start(requests_, options.requests);
  start(marks_, options.marks);
}

void udeMain::showNotice() {
  if (gIsAdmin) return;  // who writes the notices needs not be told of them
  bool isNew = false;
  quietly("notice", [&] {
    isNew = !findChild<frmthongbao*>() && administration::CheckThongBao() &&
            administration::readNotice().sent != frmthongbao::gThongBaoDaXem;
  });
  if (isNew) guarded("notice", [] { runCommand("thongbao", {}); });
}

void udeMain::toggleTree() { leftSplitter_->setPanelShown(!leftSplitter_->isPanelShown()); }
void udeMain::toggleClipboard() {
  rightSplitter_->setPanelShown(!rightSplitter_->isPanelShown());
  if (rightSplitter_->isPanelShown()) right_->LoadClip();
}

void udeMain::toggleRegistrations() {
  online_->setVisible(online_->isHidden());
  if (!online_->isHidden()) online_->open();
}

void udeMain::closeCurrentWindow() {
  if (QWidget* window = area_->current()) area_->close(window);
}

void udeMain::showTabMenu(QWidget* window, QPoint globalPos) {
  ui::CommandBar::popup({{.key = "dong", .caption = "Đóng", .icon = "close"},
                         {.key = "others", .caption = "Đóng các cửa sổ khác"},
                         {.key = "all", .caption = "Đóng tất cả"}},
                        globalPos, [this, window](const ui::Tool& tool) {
                          if (tool.key == "dong") {
                            area_->activate(window);
                            return runCommand(tool.key, {});
                          }
                          for (QWidget* open : area_->windows())
                            if (tool.key == "all" || open != window)
                              if (!area_->close(open)) return;
                        });
}

void udeMain::paintBackground(QPainter& painter, const QRect& area) const {
  painter.fillRect(area, palette().base());
  if (!background_.isNull()) painter.drawTiledPixmap(area, background_);
  // On a picture only white letters with a dark edge can be read everywhere.
  const bool plain = background_.isNull();
  const QColor edge = plain ? Qt::white : Qt::black;
  const QColor strong = plain ? QColor(0, 64, 128) : QColor(Qt::white);
  const QColor soft = plain ? QColor(120, 128, 136) : QColor(Qt::white);
  const auto line = [&](int top, const QString& text, int pointSize, bool bold, const QColor& colour) {
    QFont font(painter.font());
    font.setPointSize(pointSize);
    font.setBold(bold);
    painter.save();
    painter.setFont(font);
    const int width = painter.fontMetrics().horizontalAdvance(text) + 2, room = area.width() - 20;
    painter.translate(area.center().x(), top);
    if (width > room) painter.scale(double(room) / width, double(room) / width);
    for (const auto& [offset, pen] : {std::pair(1, edge), std::pair(0, colour)}) {
      painter.setPen(pen);
      painter.drawText(QRect(offset - width / 2, offset, width, 40), Qt::AlignHCenter | Qt::AlignTop, text);
    }
    painter.restore();
  };
  line(area.top() + 28, JoinLines(gDonViCapTren).toUpper(), 15, true, soft);
  line(area.top() + 58, JoinLines(gDonVi).toUpper(), 16, true, strong);
  const QString phone = gDienThoai.isEmpty() ? QString() : " - Tel: " + gDienThoai;
  if (!gDiaChi.isEmpty()) line(area.top() + 92, "Địa chỉ: " + gDiaChi + phone, 10, false, soft);
  line(area.bottom() - 89, gTenPhanMem, 16, true, strong);
  line(area.bottom() - 58, "Velmoran " + gVersion, 15, true, soft);
}

void udeMain::restoreLayout() {
  const auto number = [](const char* key, const char* preset) {
    return iniFile().read("Position", key, preset).toInt();
  };
  const QString state = iniFile().read("Position", "state");
  const QRect place(number("left", "0") / kTwips, number("top", "0") / kTwips,
                    number("width", "19200") / kTwips, number("height", "12000") / kTwips);
  // The screen that it stood on may be gone.
  if (!state.isEmpty() && QGuiApplication::screenAt(place.center()))
    setGeometry(place);
  else
    resize(place.size().boundedTo(screen()->availableSize() -
                                  QSize(0, style()->pixelMetric(QStyle::PM_TitleBarHeight))));
  if (state.isEmpty() || state.toInt() == 2) setWindowState(Qt::WindowMaximized);
  leftSplitter_->setPanelWidth(std::max(number("pleft", "3750") / kTwips, 120));
  leftSplitter_->setPanelShown(number("leftpan", "0") == 0);
  rightSplitter_->setPanelWidth(std::max(number("pright", "4500") / kTwips, 120));
  rightSplitter_->setPanelShown(number("Rightpan", "1") == 0);
  left_->showAdmissions(number("Tuyensinh", "0") == 1);
}

void udeMain::saveLayout() const {
  const auto write = [](const char* key, int value) {
    iniFile().write("Position", key, QString::number(value));
  };
  const QRect place = isMaximized() ? normalGeometry() : geometry();
  write("left", place.x() * kTwips);
  write("top", place.y() * kTwips);
  write("width", place.width() * kTwips);
  write("height", place.height() * kTwips);
  write("state", isMaximized() ? 2 : 0);
  write("leftpan", leftSplitter_->isPanelShown() ? 0 : -1);
  write("Rightpan", rightSplitter_->isPanelShown() ? 0 : -1);
  write("pleft", leftSplitter_->panelWidth() * kTwips);
  write("pright", rightSplitter_->panelWidth() * kTwips);
  write("Tuyensinh", left_->isAdmissionsShown());
  left_->saveChosenNodes();
}

bool udeMain::mayLogOff() {
  QWidget* open = QApplication::activePopupWidget();
  if (!open) open = QApplication::activeModalWidget();
  if (!open) return close();
  // What has opened it goes on behind it, with windows that must still be there. A message that nobody has
  // read keeps no machine running.
  const auto asks = [](const QWidget* window) { return mayAsk(*window); };
  if (qobject_cast<QMessageBox*>(open) &&
      std::ranges::none_of(area_->windows() + floatingWindows(*this), asks))
    return true;
  open->raise();
  open->activateWindow();
  return false;
}

void udeMain::closeEvent(QCloseEvent* event) {
  // Those that may ask about changes go first: who cancels still has all the others.
  const auto goes = [](QWidget* window) {
    if (!mayAsk(*window)) return true;
    if (window->isWindow()) window->activateWindow();  // the others come to the front by themselves
    return window->close();
  };
  if (!std::ranges::all_of(area_->windows() + floatingWindows(*this), goes) || !area_->closeAll() ||
      !std::ranges::all_of(floatingWindows(*this), &QWidget::close))
    return event->ignore();
  try {
    right_->saveNotes();
  } catch (const std::exception& failure) {
    if (!AskLoss("Chưa lưu được phần nhắc việc.\n" + QString::fromUtf8(failure.what()) +
                 "\nVẫn thoát chương trình ?"))
      return event->ignore();
  }
  for (QTimer* timer : {&notices_, &requests_, &marks_}) timer->stop();
  guarded("BackupDatabase", [&] { backUpOnExit(); });
  quietly("layout", [this] { saveLayout(); });
  shell::closeSession();
  event->accept();
}
