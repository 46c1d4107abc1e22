#include "windows/shell/accounts/rightseditor.h"

#include <QCheckBox>
#include <QCloseEvent>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

#include "grid/grid.h"
#include "rules/common/accountscope.h"
#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/printcentre/catalogue.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/menucall.h"
#include "windows/lists/headingrows.h"
#include "windows/shell/access.h"
#include "windows/shell/menu.h"

namespace {

struct MarkOption {
  const char* key;
  const char* caption;
  bool withMarkEntry;  ///< says more about the right to update marks
};

// clang-format off
constexpr MarkOption kMarkOptions[] = {
    {EntryRight::kOwnClasses, "Cho phép nhập điểm các lớp giảng dạy",        false},
    {EntryRight::kGraduation, "Cho cập nhật điểm tốt nghiệp khi đã khóa",    false},
    {EntryRight::kLocked,     "Cập nhật điểm học tập khi đã khoá",           false},
    {EntryRight::kComponents, "Nhập điểm thành phần",                        true},
    {EntryRight::kExams,      "Nhập điểm thi",                               true},
    {EntryRight::kFaculty,    "Nhập điểm theo khoa",                         true},
};

const grid::Column kColumns[] = {
    {"menu",  "Chức năng", 430, grid::Cell::Text,  grid::Locked, grid::Names(grid::RowName::Title)},
    {"value", "Quyền",     60,  grid::Cell::Check},
};

constexpr struct {
  int bit;
  const char* suffix;
  const char* caption;
} kRights[] = {
    {Right::Edit,   "|n", "Cập nhật thông tin"},
    {Right::Delete, "|d", "Xóa thông tin"},
    {Right::Print,  "|p", "In thông tin"},
};
// clang-format on

constexpr char kMarkEntry[] = "ql_ndiem|n";
/// The keys of the rows that grant papers begin so.
constexpr QLatin1String kPaper("QI:");
constexpr int kCommand = grid::Group1, kRight = grid::Group2;

}  // namespace

sysRights::sysRights(QWidget* owner)
    : QWidget(owner, Qt::Window), who_(new QLabel), scope_(new ui::ComboList), grid_(new grid::Grid) {
  setWindowTitle("Phân quyền truy cập");
  resize(640, 660);

  auto* several = new QToolButton;
  several->setIcon(ui::icon("list"));
  several->setToolTip("Chọn một hoặc nhiều phạm vi");
  connect(several, &QToolButton::clicked, this,
          [this] { run("Chọn một hoặc nhiều phạm vi", &sysRights::switchScopeMode); });

  auto* head = new QGridLayout;
  head->addWidget(new QLabel("Tài khoản:"), 0, 0);
  head->addWidget(who_, 0, 1, 1, 2);
  head->addWidget(new QLabel("Phạm vi:"), 1, 0);
  head->addWidget(scope_, 1, 1);
  head->addWidget(several, 1, 2);
  head->setColumnStretch(1, 1);

  grid_->setColumns(kColumns);
  grid_->setEditable(true);
  connect(grid_, &grid::Grid::changed, this, &sysRights::copyTickDown);
  connect(grid_, &grid::Grid::currentChanged, this, &sysRights::enableMarkOptions);
  connect(grid_, &grid::Grid::menuRequested, this, [this](int, int column, QPoint at) {
    openGridMenu({.grid = *grid_, .column = column, .rights = Right::All, .at = at});
  });
  const auto chooseScope = [this] { run("Phạm vi " + scope_->currentText(), &sysRights::chooseScope); };
  connect(scope_, &ui::ComboList::chosen, this, chooseScope);
  connect(scope_, &ui::ComboList::ticksChanged, this, chooseScope);

  auto* layout = new QVBoxLayout(this);
  layout->addLayout(head);
  layout->addWidget(grid_, 1);
  layout->addWidget(buildOptions());
  layout->addWidget(buildButtons());
}

QWidget* sysRights::buildOptions() {
  auto* box = new QGroupBox("Nhập điểm");
  auto* layout = new QGridLayout(box);
  for (size_t i = 0; i < options_.size(); ++i) {
    options_[i] = new QCheckBox(kMarkOptions[i].caption);
    layout->addWidget(options_[i], int(i % 3), int(i / 3));
  }
  return box;
}

QWidget* sysRights::buildButtons() {
  const std::pair<const char*, void (sysRights::*)()> buttons[] = {{"&Lưu", &sysRights::save},
                                                                   {"Chọn tất", &sysRights::tickAll},
                                                                   {"Xóa tất", &sysRights::clearAll},
                                                                   {"Xem tất", &sysRights::showAll},
                                                                   {"Xem quyền", &sysRights::showGranted}};
  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins(0, 0, 0, 0);
  const auto add = [&](const char* caption) {
    auto* button = new QPushButton(caption);
    layout->addWidget(button);
    return button;
  };
  for (const auto& [caption, action] : buttons)
    connect(add(caption), &QPushButton::clicked, this,
            [this, caption, action] { run(QString(caption).remove('&'), action); });
  connect(add("X&ong"), &QPushButton::clicked, this, &QWidget::close);
  return row;
}

void sysRights::run(const QString& caption, const std::function<void(sysRights&)>& action) {
  WriteAudit(windowTitle() + " -> " + who_->text() + " -> " + caption);
  guarded("sysRights", [&] { action(*this); });
}

QCheckBox& sysRights::markOption(const QString& key) {
  const auto* option = std::find_if(std::begin(kMarkOptions), std::end(kMarkOptions),
                                    [&](const MarkOption& o) { return key == QLatin1String(o.key); });
  return *options_.at(option - std::begin(kMarkOptions));
}

bool sysRights::CheckUser(const QString& staff, const QString& account, const QString& name) {
  if (!mayLeave()) return false;
  staff_ = staff;
  who_->setText(account + " - " + name);
  grid_->setPrintInfo(JoinLayoutValues({}, {}, windowTitle() + ": " + who_->text()));
  const administration::StaffRights rights = administration::loadRights(staff);
  const AccountScope scope(rights.scope);
  scope_->setItems(administration::scopeChoices(scope));
  showScope(scope);
  LoadRights(rights);
  markOption(EntryRight::kGraduation).setVisible(true);
  if (scope.isOwnTeaching()) limitToTeaching();
  stored_ = entered();
  return true;
}

bool sysRights::mayLeave() {
  return AskSaveChanges(isVisible() && entered() != stored_, [this] {
    save();
    return entered() == stored_;
  });
}

void sysRights::closeEvent(QCloseEvent* event) {
  event->ignore();
  run("Đóng cửa sổ", [event](sysRights& window) { event->setAccepted(window.mayLeave()); });
}

void sysRights::showScope(const AccountScope& scope) {
  severalScopes_ = scope.codes().size() > 1;
  scope_->setTickMode(severalScopes_);
  scope_->setTickedKeys(scope.codes());
  if (!severalScopes_) scope_->selectKey(scope.codes().value(0));
}

void sysRights::LoadRights(const administration::StaffRights& rights) {
  read_ = rights;
  cleared_ = false;
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    const auto add = [&](int level, const QString& key, const QString& caption, bool ticked) {
      const int row = grid_->addRow(key);
      grid_->setRowLevel(row, level);
      grid_->setText(row, "menu", caption);
      grid_->setChecked(row, "value", ticked);
      if (level != kRight) standForOthers(*grid_, row);
    };
    for (const shell::RightsGroup& group : shell::rightsGroups()) {
      add(grid::Heading, {}, group.caption, false);
      for (const shell::RightsEntry& entry : group.entries) {
        add(kCommand, entry.key, entry.caption, false);
        for (const auto& right : kRights)
          if (entry.rights & right.bit)
            add(kRight, entry.key + right.suffix, right.caption, rights.bits.value(entry.key) & right.bit);
      }
    }
    add(grid::Heading, kPaper, "In biểu Mẫu báo cáo", false);
    for (const printcentre::ItemGroup& group : printcentre::BuildPrintMenu()) {
      add(kCommand, kPaper, group.caption ? group.caption : "Sổ lưu và thông báo", false);
      for (const printcentre::Item& item : group.items)
        add(kRight, kPaper + QString(item.key), item.caption, rights.printItems.contains(item.key));
    }
  }
  unlisted_ = rights.bits;
  unlisted_.removeIf([this](const auto& right) { return grid_->findRow(right.key()) > 0; });
  TickHeadings(*grid_, "value");
  for (size_t i = 0; i < options_.size(); ++i)
    options_[i]->setChecked(rights.enteredMarks.contains(kMarkOptions[i].key));
  enableMarkOptions(0);
}

void sysRights::copyTickDown(int row) {
  fillUnder(*grid_, row, "value");
  TickHeadings(*grid_, "value");
}

void sysRights::enableMarkOptions(int row) {
  const int markEntry = grid_->findRow(kMarkEntry);  // 0 where this right isn't given here
  const bool open = markEntry == 0 || markEntry == row;
  for (size_t i = 0; i < options_.size(); ++i) {
    if (!kMarkOptions[i].withMarkEntry) continue;
    options_[i]->setEnabled(open);
    options_[i]->setToolTip(
        open ? "" : "Chọn dòng \"Cập nhật thông tin\" của chức năng \"Cập nhật điểm\" để thay đổi");
  }
}

QString sysRights::chosenScope() const {
  return severalScopes_ ? AccountScope(scope_->tickedKeys()).codes().join(',') : scope_->currentKey();
}

void sysRights::chooseScope() {
  const QString scope = chosenScope();
  markOption(EntryRight::kGraduation).setVisible(scope != AccountScope::kOwnTeaching);
  if (scope == AccountScope::kOwnTeaching) {
    limitToTeaching();
  } else if (scope == AccountScope::kNone && !severalScopes_) {
    showAll();
    clearAll();
    const grid::Grid::Loading loading(*grid_);
    for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, false);
    cleared_ = true;
  } else if (cleared_) {
    LoadRights(administration::loadRights(staff_));  // what the former choice took away comes back
  } else {
    showAll();
  }
}

/// Who sees only the own classes can hold no right on other commands.
void sysRights::limitToTeaching() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const QString key = grid_->rowKey(row);
    const bool kept = key.startsWith(kPaper) || shell::isForTeachers(key.section('|', 0, 0));
    grid_->setRowVisible(row, kept);
    if (!kept) grid_->setChecked(row, "value", false);
  }
  unlisted_.removeIf([](const auto& right) { return !shell::isForTeachers(right.key()); });
  markOption(EntryRight::kGraduation).setChecked(false);
  markOption(EntryRight::kGraduation).setVisible(false);
  cleared_ = true;
}

void sysRights::clearAll() {
  tick(false);
  unlisted_.clear();
}

void sysRights::tick(bool on) {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->isRowHidden(row)) grid_->setChecked(row, "value", on);
}

void sysRights::showAll() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, true);
}

/// Only the rights that the person holds, with their commands and groups.
void sysRights::showGranted() {
  const grid::Grid::Loading loading(*grid_);
  QHash<int, bool> anyBelow;
  for (int row = grid_->rowCount(); row >= 1; --row) {
    const int level = grid_->rowLevel(row);
    const bool granted = level == kRight ? grid_->isChecked(row, "value") : anyBelow.take(level);
    grid_->setRowVisible(row, granted);
    if (granted && level == kRight) anyBelow[kCommand] = anyBelow[grid::Heading] = true;
  }
}

void sysRights::switchScopeMode() {
  const QString scope = chosenScope();
  severalScopes_ = !severalScopes_;
  scope_->setTickMode(severalScopes_);
  if (severalScopes_)
    scope_->setTickedKeys({scope});
  else
    scope_->selectKey(scope.section(',', 0, 0));
  scope_->setFocus();
}

administration::StaffRights sysRights::entered() const {
  administration::StaffRights rights{.scope = chosenScope(), .bits = unlisted_};
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowLevel(row) != kRight || !grid_->isChecked(row, "value")) continue;
    const QString key = grid_->rowKey(row);
    if (key.startsWith(kPaper)) rights.printItems.insert(key.mid(kPaper.size()));
    for (const auto& right : kRights)
      if (key.endsWith(QLatin1String(right.suffix))) rights.bits[key.chopped(2)] |= right.bit;
  }
  for (size_t i = 0; i < options_.size(); ++i)
    if (options_[i]->isChecked()) rights.enteredMarks.insert(kMarkOptions[i].key);
  return rights;
}

void sysRights::save() {
  const administration::StaffRights rights = entered();
  if (rights.scope.isEmpty()) return ShowErrorMsg("Phải xác định phạm vi tác nghiệp của tài khoản này");
  administration::saveRights(staff_, rights, read_);
  read_ = administration::loadRights(staff_);
  stored_ = rights;
  if (severalScopes_)
    scope_->setTickedKeys(AccountScope(rights.scope).codes());  // what the others include goes
  emit Phamvi(staff_, rights.scope, rights.enteredMarks.contains(EntryRight::kOwnClasses));
}
