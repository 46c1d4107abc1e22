#include "windows/shell/main/leftpanel.h"

#include <QHBoxLayout>
#include <QStackedWidget>
#include <QToolButton>

#include "grid/grid.h"
#include "rules/administration/studygroups.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"
#include "system/clock.h"
#include "widgets/icons.h"
#include "widgets/style.h"
#include "widgets/tabstrip.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/menucall.h"
#include "windows/shared/dataupkeep.h"
#include "windows/shell/dispatcher.h"
#include "windows/shell/menu.h"

using lookups::OrganisationTree;
using What = OrganisationTree::What;

namespace {

constexpr const char* kTabs[] = {"tree", "admissions", "groups"};
constexpr const char* kLastNode[] = {"khoidongnodetree", "khoidongnodetreeTS"};

// clang-format off
const grid::Column kGroupColumns[] = {
    {"stt",     "TT",      54,  grid::Cell::Text, grid::Centred},
    {"tenlop",  "Tên",     170, grid::Cell::Text},
    {"ghichu",  "Ghi chú", 110, grid::Cell::Text},
    {"Magv",    "Quản lý", 120, grid::Cell::Text},
};
// clang-format on

ui::ComboItems groupYears() {
  ui::ComboItems years{{.text = "Tất cả"}};
  for (int year = sys::today().year() + 1, i = 0; i < 8; ++i, --year)
    years.append({.text = QString::number(year), .key = QString::number(year)});
  return years;
}

QWidget* bar(std::initializer_list<QWidget*> parts) {
  auto* bar = new QWidget;
  auto* layout = new QHBoxLayout(bar);
  layout->setContentsMargins(4, 4, 4, 4);
  layout->setSpacing(4);
  for (QWidget* part : parts) layout->addWidget(part, part->sizePolicy().horizontalStretch());
  return bar;
}

ui::ComboList* list(const QString& name, const QString& tip, int stretch) {
  auto* list = new ui::ComboList;
  list->setObjectName(name);
  list->setToolTip(tip);
  list->setPlaceholderText(tip);
  list->setMinimumWidth(40);
  QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  policy.setHorizontalStretch(stretch);
  list->setSizePolicy(policy);
  return list;
}

QToolButton* refreshButton(const QString& tip) {
  auto* button = new QToolButton;
  button->setIcon(ui::icon("refresh"));
  button->setToolTip(tip);
  button->setAutoRaise(true);
  return button;
}

}  // namespace

LeftPanel::LeftPanel() : tabs_(new ui::TabStrip), filters_(new QStackedWidget), pages_(new QStackedWidget) {
  tabs_->addTab(kTabs[0], "Tổ chức", "unit");
  tabs_->addTab(kTabs[1], "Tuyển sinh", "users");
  tabs_->addTab(kTabs[2], "Nhóm", "class");

  filters_->addWidget(buildRecordFilters());
  filters_->addWidget(buildGroupFilters());
  filters_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  trees_ = {buildTree(What::Classes), buildTree(What::ApplicantGroups)};
  GridNhom_ = buildGroups();
  for (QWidget* page :
       {static_cast<QWidget*>(trees_[0]), static_cast<QWidget*>(trees_[1]), static_cast<QWidget*>(GridNhom_)})
    pages_->addWidget(page);
  setFocusProxy(trees_[0]);

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(tabs_);
  layout->addWidget(filters_);
  layout->addWidget(pages_, 1);
  connect(tabs_, &ui::TabStrip::chosen, this, &LeftPanel::showTab);
}

QWidget* LeftPanel::buildRecordFilters() {
  cboKetqua_ = list("cboKetqua", "Loại hồ sơ", 3);
  cboKetqua_->setHeader({"Loại", "Mã"});
  cboKhoa_ = list("cboKhoa", "Khoá", 2);
  for (ui::ComboList* filter : {cboKetqua_, cboKhoa_}) {
    filter->setTickMode(true);
    connect(filter, &ui::ComboList::ticksChanged, this, &LeftPanel::takeFilters);
  }
  QToolButton* again = refreshButton("Đọc lại cây");
  connect(again, &QToolButton::clicked, this, &LeftPanel::refresh);
  return bar({cboKetqua_, cboKhoa_, again});
}

QWidget* LeftPanel::buildGroupFilters() {
  CboNhom_ = list("CboNhom", "Loại nhóm", 3);
  cboKhoaNhom_ = list("cboKhoaNhom", "Năm", 2);
  for (const ui::ComboList* filter : {CboNhom_, cboKhoaNhom_})
    connect(filter, &ui::ComboList::chosen, this, &LeftPanel::LoadTreeNhom);
  QToolButton* again = refreshButton("Đọc lại danh sách nhóm");
  connect(again, &QToolButton::clicked, this, &LeftPanel::LoadTreeNhom);
  return bar({CboNhom_, cboKhoaNhom_, again});
}

ui::Tree* LeftPanel::buildTree(What what) {
  auto* tree = new ui::Tree;
  const int index = int(what);
  tree->setFrameShape(QFrame::NoFrame);
  tree->setChildren([this, index](const ui::Node& parent) { return models_[index]->children(parent); });
  connect(tree, &ui::Tree::nodeSelected, this, [this, index] {
    lastTree_ = index;
    announceChoice();
  });
  connect(tree, &ui::Tree::menuRequested, this, [this, index](const QString& key, QPoint pos) {
    ui::CommandBar::popup(shell::treePopup(shell::TreeKind(index), key.left(2)), pos,
                          [this](const ui::Tool& tool) { runCommand(tool.key, choice()); });
  });
  return tree;
}

grid::Grid* LeftPanel::buildGroups() {
  auto* grid = new grid::Grid;
  grid->setFrameShape(QFrame::NoFrame);
  grid->setObjectName("GridNhom");
  grid->setLayoutName("nhomlophp");
  grid->setColumns(kGroupColumns);
  showNamesWhole(*grid);
  LoadGridLayout(*grid);
  grid->setEditable(false);
  connect(grid, &grid::Grid::menuRequested, this,
          [this](int row, int column, QPoint at) { showGroupMenu(row, column, at); });
  connect(grid, &grid::Grid::activated, this, [this](int row) {
    if (const TreeChoice group = groupIn(row); !group.code.isEmpty())
      runCommand(maySee("2") ? "nn_ht" : "nh_dd", group);
  });
  return grid;
}

void LeftPanel::UpdateTree() {
  models_ = {};
  rereadTrees();
}

void LeftPanel::rereadTrees() {
  // Who sees no applicants is a teacher, for whom the own classes and study groups are enough.
  const bool isTeacher = !maySee("2");
  tabs_->setTabShown(kTabs[1], !isTeacher);
  tabs_->setTabShown(kTabs[2], !isTeacher || !administration::openStudyGroups().isEmpty());
  fillFilters();
  for (const What what : {What::Classes, What::ApplicantGroups}) {
    auto& model = models_[int(what)];
    if (model)
      model->reread();
    else if (what == What::Classes || !isTeacher)
      model = std::make_unique<OrganisationTree>(what);
  }
  showTrees({What::Classes, What::ApplicantGroups});
}

void LeftPanel::recount(const QStringList& codes) {
  QList<What> changed;
  for (const What what : {What::Classes, What::ApplicantGroups})
    if (const auto& model = models_[int(what)]; model && model->recount(codes)) changed += what;
  if (!changed.isEmpty()) showTrees(changed);
}

void LeftPanel::showTrees(const QList<What>& which) {
  const int lastTree = lastTree_;
  for (const What what : which)
    if (models_[int(what)]) fillTree(what);
  lastTree_ = lastTree;
  announceChoice();
}

void LeftPanel::fillTree(What what) {
  ui::Tree& tree = *trees_[int(what)];
  const auto& model = models_[int(what)];
  const ui::Node root = model->root();
  const auto chosen = tree.currentNode();
  const QString key = chosen ? chosen->key : iniFile().read("option", kLastNode[int(what)], root.key);
  const QStringList open = tree.openKeys();
  tree.clearNodes();
  tree.addNode(root);
  tree.open(root.key);
  for (const QString& node : open) tree.open(model->keyNow(node));
  if (!tree.selectPath(model->pathTo(model->keyNow(key)))) tree.select(root.key);
}

/// The cohort that was chosen last also narrows the lists of its major.
void LeftPanel::announceChoice() {
  gListChoice.classes = choice().classes;
  const auto node = trees_[lastTree_]->currentNode();
  // 0 is an office, 2 a faculty that only teaches.
  emit nodeChosen(!node || node->tag.isNull() || node->tag.toInt() == 1);
}

void LeftPanel::FindTreeNode(const QString& code) {
  if (code.isEmpty()) throw Refusal("Phải chọn sinh viên cần dò lớp");
  const What what = isApplicant(code) ? What::ApplicantGroups : What::Classes;
  const auto& model = models_[int(what)];
  const QString key = code.size() >= kClassCode   ? "lo" + code.left(kClassCode)
                      : code.size() == kStaffCode ? "ko" + code.left(kUnitCode)
                                                  : QString();
  if (!model ||
      !trees_[int(what)]->selectPath(key.isEmpty() ? QStringList(model->root().key) : model->pathTo(key)))
    throw Refusal("Không tìm thấy trên cây tổ chức.\nKiểm tra thêm các lớp đã kết thúc.");
  showAdmissions(what == What::ApplicantGroups);
}

void LeftPanel::fillFilters() {
  const auto fill = [](ui::ComboList& filter, const ui::ComboItems& items, const QStringList& ticked) {
    const QSignalBlocker quiet(filter);
    filter.setItems(items);
    filter.setTickedKeys(ticked);
  };
  const bool first = cboKetqua_->items().isEmpty();
  fill(*cboKetqua_, recordKindItems(),
       first ? iniFile().read("Option", "LocKetQua").split(',', Qt::SkipEmptyParts)
             : cboKetqua_->tickedKeys());
  fill(*cboKhoa_, FillKhoaTree(), cboKhoa_->tickedKeys());
  takeFilters();
  if (!first) return;
  CboNhom_->setItems(withAll(categoryItems("N1"), "0"));
  CboNhom_->selectKey("0");
  cboKhoaNhom_->setItems(groupYears());
  cboKhoaNhom_->selectText("Tất cả");
}

void LeftPanel::takeFilters() {
  gListChoice.recordKinds = cboKetqua_->tickedKeys();
  gListChoice.cohorts = cboKhoa_->tickedItems();
  rememberHere("Option", "LocKetQua", gListChoice.recordKinds.join(','));
}

TreeChoice LeftPanel::choice() const {
  const auto node = trees_[lastTree_]->currentNode();
  if (!node) return {};
  TreeChoice choice{
      .kind = node->key.left(2), .code = node->key.mid(2), .name = models_[lastTree_]->name(node->key)};
  if (choice.kind == "no") {
    choice.classes = choice.code.split(',');
    choice.code.truncate(5);
  }
  return choice;
}

TreeChoice LeftPanel::choiceFor(const QString& key) const {
  const Command* command = CommandRegistry::instance().find(key);
  const bool ofGroup = pages_->currentWidget() == GridNhom_ && command && shell::takesGroup(*command);
  return ofGroup ? groupIn(GridNhom_->currentRow()) : choice();
}

void LeftPanel::choose(const TreeChoice& node) {
  const QString key = node.kind + (node.classes.isEmpty() ? node.code : node.classes.join(','));
  for (const int index : {lastTree_, 1 - lastTree_}) {
    const auto& model = models_[index];
    if (!model || !trees_[index]->selectPath(model->pathTo(model->keyNow(key)))) continue;
    if (pages_->currentIndex() < 2) showAdmissions(index == int(What::ApplicantGroups));
    return;
  }
}

void LeftPanel::showTab(const QString& key) {
  const int page = key == kTabs[0] ? 0 : key == kTabs[1] ? 1 : 2;
  pages_->setCurrentIndex(page);
  setFocusProxy(pages_->currentWidget());
  filters_->setCurrentIndex(page == 2);
  if (page < 2) {
    lastTree_ = page;
    announceChoice();
  } else if (GridNhom_->rowCount() == 0) {
    LoadTreeNhom();
  }
}

bool LeftPanel::isAdmissionsShown() const { return tabs_->currentKey() == kTabs[1]; }
void LeftPanel::showAdmissions(bool shown) { tabs_->select(kTabs[shown]); }

void LeftPanel::refresh() {
  if (!isAdmissionsShown()) UpdateCSDL();
  guarded("UpdateTree", [&] {
    LoadLookupCaches();
    followCurrentUser();
    emit scopeRead();
    UpdateTree();
  });
}

void LeftPanel::LoadTreeNhom() try {
  const grid::Grid::Loading loading(*GridNhom_);
  GridNhom_->clear();
  QString year;
  int number = 0;
  for (const administration::StudyGroup& group :
       administration::openStudyGroups(CboNhom_->currentKey(), cboKhoaNhom_->currentKey())) {
    if (group.year != year) {
      year = group.year;
      number = 0;
      const int heading = GridNhom_->addRow();
      GridNhom_->setRowLevel(heading, grid::Heading);
      GridNhom_->setText(heading, "tenlop", year);
      GridNhom_->setRowColours(heading, ui::blend(ui::accentColour(), Qt::white, 0.15));
    }
    const int row = GridNhom_->addRow(group.code);
    GridNhom_->setRowLevel(row, grid::Group1);
    GridNhom_->setText(row, "stt", QString::number(++number));
    GridNhom_->setText(row, "tenlop", group.name);
    GridNhom_->setText(row, "ghichu", group.note);
    GridNhom_->setText(row, "Magv", group.teacher);
  }
} catch (const std::exception& failure) {
  ShowError(failure, "LoadTreeNhom");
}

/// Nothing on the line of a year.
TreeChoice LeftPanel::groupIn(int row) const {
  const QString code = GridNhom_->rowKey(row);
  if (code.isEmpty()) return {};
  return {.kind = "nh", .code = code, .name = GridNhom_->text(row, "tenlop")};
}

void LeftPanel::showGroupMenu(int row, int column, QPoint at) {
  openGridMenu({.grid = *GridNhom_,
                .column = column,
                .rights = Right::All,
                .window = "udeMain",
                .at = at,
                .tools = shell::studyGroupPopup(),
                .runTool = [group = groupIn(row)](const QString& key) { runCommand(key, group); }});
}

void LeftPanel::saveChosenNodes() const {
  for (int i = 0; i < 2; ++i)
    if (const auto node = trees_[i]->currentNode()) iniFile().write("option", kLastNode[i], node->key);
}
