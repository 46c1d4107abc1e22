#include "windows/online/sitewindow.h"

#include <QCloseEvent>
#include <QSplitter>
#include <QStackedWidget>
#include <QVBoxLayout>

#include "rules/common/database.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "widgets/tabstrip.h"
#include "windows/online/connectionpanel.h"

SitePage::SitePage(const QString& command) : ChildWindow(SiteWindow::captionOf(command), GetRight(command)) {}

grid::Grid* SitePage::addList(const QString& layoutName, std::span<const grid::Column> columns,
                              const QString& title) {
  grid::Grid* list = addGrid(layoutName, columns);
  disconnect(list, &grid::Grid::changed, this, nullptr);
  list->setEditable(true);
  list->setTitle(title);
  return list;
}

void SitePage::whenRowChosen(grid::Grid* grid, std::function<void(int)> chosen) {
  // Rows are told apart by what they stand for, as a list that was read anew has others under their numbers.
  connect(grid, &grid::Grid::currentChanged, this, [=, this](int row) {
    if (row == 0) return;
    const std::pair now(grid->rowKey(row), grid->rowId(row));
    if (chosenRows_.contains(grid) && chosenRows_[grid] == now) return;
    chosenRows_[grid] = now;
    safely([&] { chosen(row); });
  });
}

void SitePage::empty(grid::Grid* grid) {
  grid->clear();
  chosenRows_.remove(grid);
}

void SitePage::leaveRow(grid::Grid* grid) {
  grid->setCurrentCell(0, 0);
  chosenRows_.remove(grid);
}

QWidget* SitePage::split(Qt::Orientation orientation, std::initializer_list<std::pair<QWidget*, int>> parts) {
  auto* splitter = new QSplitter(orientation);
  splitter->setChildrenCollapsible(false);
  QList<int> sizes;
  for (const auto& [part, weight] : parts) {
    splitter->addWidget(part);
    sizes += weight * 1000;
  }
  splitter->setSizes(sizes);
  return splitter;
}

QString SiteWindow::captionOf(const QString& command) {
  return command == online::kTestsCommand     ? "Quản trị Thi trắc nghiệm"
         : command == online::kSurveysCommand ? "Quản trị Khảo sát"
                                              : "Quản trị Velmoran_Website";
}

SiteWindow::SiteWindow(const QString& command, online::Site site)
    : ChildWindow(captionOf(command), GetRight(command)),
      site_(site),
      tabs_(new ui::TabStrip),
      pages_(new QStackedWidget) {
  toolBar().hide();
  layout()->addWidget(tabs_);
  setContent(pages_);
}

void SiteWindow::addTab(const QString& key, const QString& caption, const QString& icon, SitePage* page) {
  tabs_->addTab(key, caption, icon);
  pages_->addWidget(page);
}

QWidget* SiteWindow::makeConnectionPanel(const QString& tab, const QString& heading) {
  connectionTab_ = tab;
  return new ConnectionPanel(site_, heading,
                             [this](const sql::Login& login) { safely([&] { connectWith(login); }); });
}

void SiteWindow::open() {
  connect(tabs_, &ui::TabStrip::chosen, this, &SiteWindow::switchTo);
  const bool lost = online::isPasswordLost(site_);
  if (!lost && answers() && safely([this] { start(false); })) {
    safely([this] { page().enter(); });
    return;
  }
  showTab(connectionTab_);
  ShowErrorMsg((site_ == online::Site::Tests ? "Không kết nối được CSDL thi trắc nghiệm."
                                             : "Không kết nối được CSDL đăng ký.") +
               (lost ? '\n' + lostSecretText("Mật khẩu kết nối") : QString()));
}

bool SiteWindow::answers() const {
  if (online::readLogin(site_).server.isEmpty()) return false;
  return site_ == online::Site::Tests ? OpenTracNghiemConn() : OpenDangKyConn();
}

void SiteWindow::start(bool byButton) {
  connected_ = false;
  prepare(byButton);
  for (SitePage* page : pages()) page->start();
  connected_ = true;
}

void SiteWindow::connectWith(const sql::Login& login) {
  if (!mayLeavePages()) return;
  online::connectTo(site_, login);
  start(true);
  ShowInfoMsg("Kết nối dữ liệu thành công");
}

void SiteWindow::showTab(const QString& key) { tabs_->select(key); }

SitePage& SiteWindow::page() const { return *static_cast<SitePage*>(pages_->currentWidget()); }

QList<SitePage*> SiteWindow::pages() const {
  return pages_->findChildren<SitePage*>(Qt::FindDirectChildrenOnly);
}

void SiteWindow::switchTo(const QString& key) {
  if (!connected_ && key != connectionTab_) {
    showTab(connectionTab_);
    return ShowErrorMsg("Chưa kết nối được CSDL Đăng ký.");
  }
  pages_->setCurrentIndex(tabs_->currentIndex());
  if (connected_)
    safely([&] {
      page().enter();
      tabChosen(key);
    });
}

bool SiteWindow::mayLeavePages() { return std::ranges::all_of(pages(), &SitePage::mayLeave); }

void SiteWindow::closeEvent(QCloseEvent* event) {
  bool mayClose = false;
  safely([&] { mayClose = mayLeavePages(); });
  mayClose ? ChildWindow::closeEvent(event) : event->ignore();
}
