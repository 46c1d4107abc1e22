#include "program/shell/udemain.h"

#include <QCloseEvent>
#include <QPainter>
#include <QSplitter>
#include <QStatusBar>
#include <QTabWidget>
#include <QVBoxLayout>

#include "program/common/audit.h"
#include "program/common/messages.h"
#include "program/common/session.h"
#include "program/common/settings.h"
#include "program/shell/menu.h"
#include "widgets/progress.h"

using shell::OrganisationTree;

udeMain::udeMain()
    : ribbon_(new ui::Ribbon),
      band_(new ui::CommandBar),
      splitter_(new QSplitter),
      area_(new ui::WindowArea),
      dispatcher_(*area_) {
  setWindowTitle("Velmoran " + gVersion + " - " + gDonVi);

  auto* centre = new QWidget;
  auto* layout = new QVBoxLayout(centre);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(ribbon_);
  layout->addWidget(band_);
  layout->addWidget(splitter_, 1);
  splitter_->addWidget(buildLeftPanel());
  splitter_->addWidget(area_);
  splitter_->setStretchFactor(1, 1);
  setCentralWidget(centre);

  auto* progress = new QWidget;
  progress->setMinimumWidth(320);
  statusBar()->addPermanentWidget(progress);
  ui::Progress::setHost(progress);
  statusBar()->showMessage(gHoTen + " - " + gTenDonVi);

  ribbon_->setTabs(shell::ribbonTabs());
  band_->setTools(shell::commandBand());
  area_->setBackground([this](QPainter& painter, const QRect& area) { paintBackground(painter, area); });

  ShowChildForm = [this](QWidget* window) { area_->add(window); };
  runCommand = [this](const QString& key, const TreeChoice& choice) { dispatcher_.run(key, choice); };
  updateTrees = [this] { UpdateTree(); };
  chooseInTree = [this](const QString& key) { trees_[0]->selectPath(models_[0]->pathTo(key)); };
  currentChoice = [this] { return this->choice(); };
  const auto run = [this](const ui::Tool& tool) { dispatcher_.run(tool.key, choice()); };
  connect(ribbon_, &ui::Ribbon::triggered, this, run);
  connect(band_, &ui::CommandBar::triggered, this, run);
  connect(ribbon_, &ui::Ribbon::escaped, this, [this] {
    if (QWidget* window = area_->current()) window->setFocus();
  });

  UpdateTree();
  restoreLayout();
}

QWidget* udeMain::buildLeftPanel() {
  treeTabs_ = new QTabWidget;
  treeTabs_->setDocumentMode(true);
  trees_ = {buildTree(OrganisationTree::What::Classes), buildTree(OrganisationTree::What::ApplicantGroups)};
  treeTabs_->addTab(trees_[0], "Tổ chức");
  treeTabs_->addTab(trees_[1], "Tuyển sinh");
  return treeTabs_;
}

ui::Tree* udeMain::buildTree(OrganisationTree::What what) {
  auto* tree = new ui::Tree;
  const int index = int(what);
  tree->setChildren([this, index](const ui::Node& parent) { return models_[index]->children(parent); });
  connect(tree, &ui::Tree::menuRequested, this, [this, index](const QString& key, QPoint pos) {
    ui::CommandBar::popup(shell::treePopup(shell::TreeKind(index), key.left(2)), pos,
                          [this](const ui::Tool& tool) { dispatcher_.run(tool.key, choice()); });
  });
  return tree;
}

void udeMain::UpdateTree() {
  constexpr const char* kLastNode[] = {"khoidongnodetree", "khoidongnodetreeTS"};
  for (int i = 0; i < 2; ++i) {
    models_[i] = std::make_unique<OrganisationTree>(OrganisationTree::What(i));
    const ui::Node root = models_[i]->root();
    const auto chosen = trees_[i]->currentNode();
    const QString key = chosen ? chosen->key : iniFile().read("option", kLastNode[i], root.key);
    trees_[i]->clearNodes();
    trees_[i]->addNode(root);
    if (!trees_[i]->selectPath(models_[i]->pathTo(key))) trees_[i]->selectPath({root.key});
  }
}

TreeChoice udeMain::choice() const {
  const auto node = trees_[treeTabs_->currentIndex()]->currentNode();
  if (!node) return {};
  return {.kind = node->key.left(2), .code = node->key.mid(2), .name = node->caption};
}

void udeMain::paintBackground(QPainter& painter, const QRect& area) const {
  const auto line = [&](int top, const QString& text, int pointSize, bool bold, QColor colour) {
    QFont font("Arial", pointSize);
    font.setBold(bold);
    painter.setFont(font);
    painter.setPen(colour);
    painter.drawText(QRect(area.left(), top, area.width(), 40), Qt::AlignHCenter | Qt::AlignTop, text);
  };
  painter.fillRect(area, palette().base());
  const QColor strong(0, 64, 128), soft(120, 128, 136);
  line(area.top() + 28, gDonViCapTren.toUpper(), 16, true, soft);
  line(area.top() + 58, gDonVi.toUpper(), 16, true, strong);
  if (!gDiaChi.isEmpty())
    line(area.top() + 92, "Địa chỉ: " + gDiaChi + " - Tel: " + gDienThoai, 10, false, soft);
  line(area.bottom() - 89, gTenPhanMem, 16, true, strong);
  line(area.bottom() - 58, "Velmoran " + gVersion, 16, true, soft);
}

void udeMain::restoreLayout() {
  const auto number = [](const char* key, int preset) {
    return iniFile().read("Position", key, QString::number(preset)).toInt();
  };
  resize(std::max(number("width", 1280), 800), std::max(number("height", 800), 560));
  if (const int left = number("left", -1); left >= 0) move(left, number("top", 0));
  if (number("state", 0) == 2) setWindowState(Qt::WindowMaximized);
  treeTabs_->setVisible(number("leftpan", 0) == 0);
  const int panel = std::max(number("pleft", 285), 120);
  splitter_->setSizes({panel, width() - panel});
  treeTabs_->setCurrentIndex(number("Tuyensinh", 0));
}

void udeMain::saveLayout() {
  const auto write = [](const char* key, int value) {
    iniFile().write("Position", key, QString::number(value));
  };
  if (!isMaximized()) {
    write("left", x());
    write("top", y());
    write("width", width());
    write("height", height());
  }
  write("state", isMaximized() ? 2 : 0);
  write("leftpan", treeTabs_->isHidden() ? -1 : 0);
  write("pleft", splitter_->sizes().first());
  write("Tuyensinh", treeTabs_->currentIndex());
  constexpr const char* kLastNode[] = {"khoidongnodetree", "khoidongnodetreeTS"};
  for (int i = 0; i < 2; ++i)
    if (const auto node = trees_[i]->currentNode()) iniFile().write("option", kLastNode[i], node->key);
}

void udeMain::closeEvent(QCloseEvent* event) {
  if (!area_->closeAll()) return event->ignore();
  gClipSV.clear();
  gClipGV.clear();
  try {
    WriteAudit("Kết thúc chương trình");
    SetConfig("BatDau" + gNhanVien, "0", GetServerNowText());
    saveLayout();
  } catch (const std::exception& failure) {
    ShowError(failure, "udeMain)-QueryUnload");
  }
  event->accept();
}
