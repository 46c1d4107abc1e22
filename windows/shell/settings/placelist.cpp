#include "windows/shell/settings/placelist.h"

#include <QCloseEvent>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "widgets/tabstrip.h"
#include "widgets/tree.h"
#include "windows/base/guarded.h"

using lookups::PlaceKind;

namespace {

const QString kRoot = "root";
constexpr char kTransfer[] = "Chuyển";

ui::Node nodeOf(const lookups::Place& place) {
  return {.key = place.code,
          .caption = place.code + " - " + place.name,
          .icon = "unit",
          .tag = place.name,
          .hasChildren = place.hasParts};
}

}  // namespace

tmBrowseDP::tmBrowseDP()
    : tabs_(new ui::TabStrip), tree_(new ui::Tree), code_(new QLineEdit), name_(new QLineEdit) {
  setWindowTitle("Hệ thống địa phương hành chính");
  resize(620, 620);
  const std::pair<PlaceKind, const char*> kinds[] = {{PlaceKind::Locality, "Địa phương"},
                                                     {PlaceKind::School, "Trường PTTH"},
                                                     {PlaceKind::MilitaryUnit, "Đơn vị Quân đội"}};
  for (const auto& [kind, caption] : kinds) tabs_->addTab(QString::number(int(kind)), caption);
  tree_->setHeaderHidden(true);
  tree_->setChildren([this](const ui::Node& parent) {
    QList<ui::Node> nodes;
    for (const lookups::Place& place :
         lookups::placesBelow(kind_, parent.key == kRoot ? QString() : parent.key))
      nodes.append(nodeOf(place));
    return nodes;
  });
  code_->setToolTip("Nhập Mã và nhấn Enter để tìm");
  code_->setMaxLength(7);
  name_->setMaxLength(250);
  auto* codeLabel = new QLabel("&Mã:");
  auto* nameLabel = new QLabel("Tê&n:");
  codeLabel->setBuddy(code_);
  nameLabel->setBuddy(name_);

  auto* layout = new QGridLayout(this);
  layout->addWidget(tabs_, 0, 0, 1, 4);
  layout->addWidget(tree_, 1, 0, 1, 4);
  layout->addWidget(codeLabel, 2, 0);
  layout->addWidget(code_, 2, 1);
  layout->addWidget(nameLabel, 2, 2);
  layout->addWidget(name_, 2, 3);
  layout->setColumnStretch(3, 1);
  code_->setFixedWidth(code_->fontMetrics().horizontalAdvance("0000000") + 30);
  auto* buttons = new QHBoxLayout;
  layout->addLayout(buttons, 3, 0, 1, 4);
  const int rights = GetRight(lookups::kPlacesCommand);
  const auto add = [&](const char* caption, int needed, Action action) {
    auto* button = new QPushButton(caption);
    button->setEnabled(allows(rights, needed));
    const QString plain = QString(caption).remove('&');
    connect(button, &QPushButton::clicked, this, [this, plain, action] {
      WriteAudit(windowTitle() + " -> " + plain);
      run(action);
    });
    buttons->addWidget(button);
    buttons_.insert(plain, button);
  };
  add("&Thêm", Right::Edit, &tmBrowseDP::AddDP);
  add("&Lưu", Right::Edit, &tmBrowseDP::UpdateDP);
  add("&Xóa", Right::Delete, &tmBrowseDP::deleteSelected);
  add("Đọ&c", Right::None, &tmBrowseDP::refresh);
  add(kTransfer, Right::Edit | Right::Delete, &tmBrowseDP::transferSchools);
  auto* close = new QPushButton("X&ong");
  buttons->addWidget(close);
  connect(close, &QPushButton::clicked, this, &QWidget::close);

  connect(tree_, &ui::Tree::nodeSelected, this, &tmBrowseDP::showNode);
  connect(code_, &QLineEdit::returnPressed, this, [this] { run(&tmBrowseDP::findCode); });
  connect(tabs_, &ui::TabStrip::chosen, this,
          [this](const QString& key) { guarded({}, [&] { chooseKind(PlaceKind(key.toInt())); }); });
  reload();
}

void tmBrowseDP::type(const QString& code, const QString& name) {
  code_->setText(code);
  name_->setText(name);
}

void tmBrowseDP::press(const QString& caption) { buttons_.value(caption)->click(); }

void tmBrowseDP::run(Action action) {
  guarded({}, [&] { (this->*action)(); });
}

void tmBrowseDP::show(const QString& code, const QString& name) {
  type(shownCode_ = code, shownName_ = name);
}

bool tmBrowseDP::mayLeave() {
  const bool isTyped = name_->text().trimmed() != shownName_.trimmed();
  return AskSaveChanges(isTyped && buttons_.value("Lưu")->isEnabled(), [this] {
    code_->text().trimmed() == shownCode_ ? UpdateDP() : AddDP();
    return true;
  });
}

void tmBrowseDP::refresh() {
  if (mayLeave()) reload();
}

void tmBrowseDP::chooseKind(PlaceKind kind) {
  if (!mayLeave()) {
    const QSignalBlocker quiet(tabs_);
    tabs_->select(QString::number(int(kind_)));
    return;
  }
  kind_ = kind;
  reload();
}

void tmBrowseDP::closeEvent(QCloseEvent* event) {
  bool leaves = false;
  guarded({}, [&] { leaves = mayLeave(); });
  event->setAccepted(leaves);
}

void tmBrowseDP::reload() {
  show({}, {});
  tree_->clearNodes();
  tree_->addNode({.key = kRoot,
                  .caption = "Việt nam",
                  .icon = "tree",
                  .colour = QColor(Qt::blue),
                  .bold = true,
                  .hasChildren = true});
  tree_->selectPath({kRoot});
  tree_->expandToDepth(0);
  buttons_.value(kTransfer)->setVisible(kind_ == PlaceKind::School);
}

/// The tree's own key is gone where `mayLeave` has it read anew.
void tmBrowseDP::showNode(QString key) {
  bool leaves = false;
  guarded({}, [&] { leaves = mayLeave(); });
  if (!leaves) {
    const QSignalBlocker quiet(tree_);
    tree_->select(shownCode_.isEmpty() ? kRoot : shownCode_);
    return;
  }
  // A place that was added has brought its own node to the front.
  if (const auto current = tree_->currentNode(); current && current->key != key) {
    tree_->selectPath(QStringList(kRoot) + (key == kRoot ? QStringList() : lookups::wayTo(kind_, key)));
    return;
  }
  const std::optional<ui::Node> node = tree_->node(key);
  if (key == kRoot || !node) return show({}, {});
  show(key, node->tag.toString());
}

void tmBrowseDP::findCode() {
  const QStringList way = lookups::wayTo(kind_, code_->text().trimmed());
  if (!way.isEmpty() && tree_->selectPath(QStringList(kRoot) + way)) return;
  code_->clear();
  ShowErrorMsg("Không tìm thấy mã địa phương này");
}

void tmBrowseDP::AddDP() {
  const QString code = code_->text().trimmed(), name = name_->text().trimmed();
  lookups::addPlace(kind_, code, name);
  show(code, name);
  reload();
  tree_->selectPath(QStringList(kRoot) + lookups::wayTo(kind_, code));
  code_->setFocus();  // for the next one
  code_->selectAll();
}

void tmBrowseDP::UpdateDP() {
  const QString code = code_->text().trimmed(), name = name_->text().trimmed();
  // Whoever only corrects a code would give another place the name of the one that he sees.
  if (!lookups::askBeforeRenaming(code, name, name == shownName_.trimmed()))
    return show(shownCode_, lookups::nameOfPlace(shownCode_));
  lookups::renamePlace(code, name);
  show(code, name);
  if (std::optional<ui::Node> node = tree_->node(code)) {
    node->caption = code + " - " + name;
    node->tag = name;
    tree_->updateNode(*node);
  }
}

void tmBrowseDP::deleteSelected() {
  const std::optional<ui::Node> node = tree_->currentNode();
  if (!node || node->key == kRoot) return ShowErrorMsg("Cần xác định dữ liệu muốn xóa !");
  lookups::checkDeletable(node->key);
  if (!AskLoss("Chắc chắn xóa dữ liệu về địa phương hành chính này\n" + node->caption +
               lookups::namedIn({node->key})))
    return;
  lookups::deletePlace(node->key);
  show({}, {});
  tree_->removeNode(node->key);
  show({}, {});
}

void tmBrowseDP::transferSchools() {
  if (!AskYesNo("Cập nhật danh mục trường PTTH theo danh mục tiêu thức?")) return;
  const bool replace = AskLoss("Xóa các trường không có trong danh mục tiêu thức?" +
                               lookups::namedIn(lookups::schoolsOutsideCategories()));
  const int schools = lookups::takeSchoolsFromCategories(replace);
  reload();
  ShowInfoMsg(QString("Đã cập nhật %1 trường PTTH").arg(schools));
}
