#include "windows/printcentre/printcentre.h"

#include <QBoxLayout>
#include <QCloseEvent>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

#include "rules/catalog/unitlist.h"
#include "rules/common/audit.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/session.h"
#include "rules/common/settingsonscreen.h"
#include "rules/grades/entry/markentry.h"
#include "rules/printcentre/itemoptions.h"
#include "sql/action.h"
#include "widgets/icons.h"
#include "windows/lists/headingrows.h"
#include "windows/printcentre/optionpanel.h"
#include "windows/printcentre/printswitch.h"
#include "windows/printcentre/storedtexteditor.h"
#include "windows/printcentre/targetpanel.h"
#include "windows/shared/exams/printoptionsdialog.h"

using namespace printcentre;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"rpt",    "Tên mẫu", 365, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Title)},
    {"DoCao",  "Độ cao",   55, Cell::Number, grid::Format("0")},
    {"Ghichu", "Ghi chú",  70, Cell::Text,   grid::Locked},
    {"an",     "Ẩn",       32, Cell::Check},
};
// clang-format on

constexpr char kStoredTexts[] = "baocao", kAdmissionLetter[] = "giaybao";
constexpr char kDesignedListKind[] = "10";

/// Outlives the window, but not the login.
struct {
  QString account;
  Target target;
  QString item;
  qint64 list = 0, letter = 0;  ///< the school's own, which share an item each
} last;

Target targetOf(const TreeChoice& choice) {
  if (!choice.students.isEmpty()) return Target::ofStudents(choice.students);
  if (!choice.staff.isEmpty()) return Target::ofStaff(choice.staff);
  if (choice.kind == udeListReport::kClassToPrint) return Target::ofClass(choice.code);
  const bool asksForPaper = !choice.print.isEmpty() || !choice.courseUnit.isEmpty();
  if (choice.kind == "lo" && (asksForPaper || last.target.kind == Nobody))
    return Target::ofClass(choice.code);
  return last.target;
}

bool is(const Item* item, const char* key) { return item && QLatin1String(item->key) == key; }

}  // namespace

udeListReport::udeListReport(const TreeChoice& choice)
    : body_(new QWidget),
      who_(new TargetPanel),
      grid_(new grid::Grid),
      units_(new ui::ComboList),
      common_(new OptionPanel(2)),
      options_(new OptionPanel(1)),
      texts_(new StoredTextEditor(std::bind_front(&udeListReport::run, this))),
      frame_(new QGroupBox("Tùy chọn in báo cáo")),
      unfold_(new QPushButton(ui::icon("down"), "Mở rộng danh sách")) {
  grid_->setColumns(kColumns);
  grid_->setColumnVisible("an", gIsAdmin);
  grid_->setEditable(true);
  auto* parts = new QGridLayout(body_);
  parts->setContentsMargins({});
  auto* left = new QVBoxLayout;
  left->addWidget(who_);
  left->addWidget(grid_, 1);
  parts->addLayout(left, 0, 0);
  parts->addWidget(makeOptions(), 0, 1);
  parts->addLayout(makeButtons(), 1, 0, 1, 2);
  parts->setColumnStretch(0, 11);
  parts->setColumnStretch(1, 10);
  auto* whole = new QVBoxLayout(this);
  whole->addWidget(body_);
  whole->addWidget(unfold_);
  unfold_->hide();
  resize(1060, 660);

  connect(grid_, &grid::Grid::currentChanged, this, [this] { safely([this] { showItem(); }); });
  connect(grid_, &grid::Grid::changed, this, &udeListReport::takeEdit);
  connect(grid_, &grid::Grid::activated, this, [this](int row) {
    if (!grid_->rowKey(row).isEmpty()) run("Xem trang in", [this] { print(); });
  });
  connect(units_, &ui::ComboList::chosen, this, [this] { safely([this] { takeUnit(); }); });
  connect(unfold_, &QPushButton::clicked, this, [this] { fold(false); });

  if (last.account != gNhanVien) last = {gNhanVien};
  choose(choice);
}

QWidget* udeListReport::makeOptions() {
  units_->setObjectName(kUnitBox);
  units_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  auto* unit = new QHBoxLayout;
  unit->addWidget(new QLabel("Học phần:"));
  unit->addWidget(units_, 1);

  auto* boxes = new QWidget;
  auto* column = new QVBoxLayout(boxes);
  column->setContentsMargins(0, 0, 4, 0);
  column->addWidget(texts_);
  column->addWidget(options_);
  column->addStretch();
  auto* scrolled = new QScrollArea;
  scrolled->setFrameShape(QFrame::NoFrame);
  scrolled->setWidgetResizable(true);
  scrolled->setWidget(boxes);
  (new QVBoxLayout(frame_))->addWidget(scrolled);

  auto* side = new QWidget;
  auto* all = new QVBoxLayout(side);
  all->setContentsMargins({});
  all->addLayout(unit);
  all->addWidget(common_);
  all->addWidget(frame_, 1);
  return side;
}

QLayout* udeListReport::makeButtons() {
  auto* line = new QHBoxLayout;
  const auto add = [&](const char* caption, const char* icon, const char* tip, std::function<void()> action) {
    auto* button = new QPushButton(ui::icon(icon), caption);
    button->setToolTip(tip);
    connect(button, &QPushButton::clicked, this, [=, this] { run(QString(caption).remove('&'), action); });
    line->addWidget(button);
    return button;
  };
  add("Làm mới", "refresh", "", [this] { setTarget(target_); });
  add("Thu nhỏ", "eye-off", "Thu nhỏ danh sách", [this] { fold(true); });
  line->addStretch();
  layout_ = add("Tùy chọn", "settings", "", [this] { openLayout(); });
  add("&Lưu", "save", "Lưu định dạng", [this] { luuIn(); });
  add("Xem trang &in", "print", "Xem trang in mẫu biểu", [this] { print(); });
  add("Xong", "close", "Đóng cửa sổ", [this] { close(); });
  return line;
}

bool udeListReport::run(const QString& caption, const std::function<void()>& action) {
  if (const int row = grid_->currentRow(); row > 0)
    WriteAudit(QString("%1 -> %2 : %1 -> %3").arg(windowTitle(), grid_->text(row, "rpt"), caption));
  return safely(action);
}

bool udeListReport::safely(const std::function<void()>& action) {
  const sql::Action reading;
  try {
    action();
    return true;
  } catch (const MissingChoice& missing) {
    missing.isHint ? ShowInfoMsg(missing.what()) : ShowErrorMsg(missing.what());
    if (auto* box = findChild<QWidget*>(missing.box)) box->setFocus();
  } catch (const std::exception& failure) {
    ShowError(failure, "udeListReport");
  }
  return false;
}

void udeListReport::choose(const TreeChoice& choice) {
  const Target target = targetOf(choice);
  if (findItem(choice.print)) last.item = choice.print;
  setTarget(target);
  for (const ui::ComboItem& unit : units_->items())
    if (!choice.courseUnit.isEmpty() && unitInKey(unit.key) == choice.courseUnit.trimmed() &&
        units_->selectKey(unit.key))
      takeUnit();
  fold(false);
}

void udeListReport::setTarget(const Target& target) {
  luuIn();
  const QString unit = target.classCode() == target_.classCode() ? units_->currentKey() : QString();
  last.target = target_ = target;
  setWindowTitle(target_.title());
  who_->describe(target_);
  if (unit.isEmpty()) common_->showOptions(offered::always(), target_);  // a unit that stays keeps its term

  // The empty entry takes a chosen unit away again.
  const ui::ComboItems units =
      target_.classCode().isEmpty() ? ui::ComboItems() : LoadHocPhanLop(target_.classCode());
  units_->setItems(ui::ComboItems(1) + units);
  units_->setHeader(unitListCaptions(target_.classCode()));
  units_->selectKey(unit);

  const auto [item, list] = std::pair(last.item, last.list);
  FilterItems();
  selectItem(item, list);
}

void udeListReport::FilterItems() {
  const ItemStates states;
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const ItemGroup& group : BuildPrintMenu()) {
    bool headed = !group.caption;
    for (const Item& item : group.items) {
      if (!states.isOffered(item, target_)) continue;
      const ui::ComboItems entries =
          is(&item, kDesignedList) ? LoadCboMauIn(kDesignedListKind) : ui::ComboItems{{.text = item.caption}};
      for (const ui::ComboItem& entry : entries) {
        if (!std::exchange(headed, true))
          grid_->setText(addHeadingRow(*grid_, grid::Heading), "rpt", group.caption);
        const int row = grid_->addRow(item.key, entry.number);
        grid_->setRowLevel(row, group.caption ? grid::Group1 : grid::Heading);
        grid_->setText(row, "rpt", entry.text);
        grid_->setText(row, "Ghichu", item.length.meaning);
        if (QByteArrayView(item.length.meaning).contains('\n')) grid_->fitRow(row);
        grid_->setCellLocked(row, "DoCao", !item.length.meaning);
        if (item.length.meaning) grid_->setNumber(row, "DoCao", states.length(item, target_));
        grid_->setChecked(row, "an", states.isHidden(item));
      }
    }
  }
  if (grid_->rowCount() == 0 && !target_.classCode().isEmpty())
    grid_->setText(addHeadingRow(*grid_, grid::Heading), "rpt", "Bạn chưa được cấp quyền in mẫu biểu nào.");
}

/// Or the first one.
void udeListReport::selectItem(const QString& key, qint64 list) {
  int row = key.isEmpty() ? 0 : grid_->findRow(key);
  for (int same = row; same > 0; same = grid_->findRow(key, same + 1))
    if (grid_->rowId(same) == list) row = same;
  for (int first = 1; row == 0 && first <= grid_->rowCount(); ++first)
    if (!grid_->rowKey(first).isEmpty()) row = first;
  item_ = nullptr;  // its lists are those of another target
  options_->showOptions({}, target_);
  if (row > 0) grid_->setCurrentCell(row, "rpt");
  showItem();
  grid_->setFocus();
}

void udeListReport::showItem() {
  const Item* item = findItem(grid_->rowKey(grid_->currentRow()));
  if (is(item, kDesignedList)) last.list = grid_->rowId(grid_->currentRow());
  if (item != item_) {
    safely([this] { luuIn(); });
    options_->showOptions(item && item->options ? item->options(item->key) : OptionList(), target_);
    item_ = item;
    if (item) last.item = item->key;
    if (is(item, kStoredTexts)) texts_->load(last.letter);
  }
  frame_->setTitle(item ? "Tùy chọn: " + grid_->text(grid_->currentRow(), "rpt") : "Tùy chọn in báo cáo");
  texts_->setVisible(is(item, kStoredTexts));
  layout_->setVisible(is(item, kAdmissionLetter) || is(item, "dsphach") || is(item, "dsphachdiem"));
}

void udeListReport::takeEdit(int row, int column) {
  grid_->forgetChanges();
  const Item& item = *findItem(grid_->rowKey(row));
  const bool isLength = column == grid_->column("DoCao");
  safely([&] {
    isLength ? SaveDoCao(item, qRound(grid_->number(row, column)))
             : hideItem(item, grid_->isChecked(row, column));
  });
  // As it is stored, and alike in all rows of the designed lists.
  safely([&] {
    const ItemStates states;
    if (isLength) grid_->setNumber(row, column, states.length(item, target_));
    for (int same = grid_->findRow(item.key); same > 0; same = grid_->findRow(item.key, same + 1))
      grid_->setChecked(same, "an", states.isHidden(item));
  });
}

/// Term and school year follow the course unit.
void udeListReport::takeUnit() {
  const int term = grades::GetHocKyHocPhan(unitInKey(units_->currentKey()), target_.classCode());
  if (term == 0) return;
  const SchoolTerm when = GetNamHocTuHocKy(term, target_.classCode());
  common_->choose(offered::kTerm, QString::number(when.term));
  common_->choose(offered::kSchoolYear, when.year.right(2));
}

void udeListReport::luuIn() {
  common_->values().luuIn();
  options_->values().luuIn();
}

void udeListReport::print() {
  if (grid_->currentRow() > 0) luuIn();
  if (!item_) throw Refusal("Cần chọn mẫu in");
  common_->saveForPrinting();
  options_->saveForPrinting();
  QHash<QString, QString> onScreen = common_->values().ofThisPrint();
  onScreen.insert(options_->values().ofThisPrint());
  const SettingsOnScreen shown(onScreen);
  const auto option = [this](const QString& name) {
    const QString own = options_->values().value(name);
    return own.isEmpty() ? common_->values().value(name) : own;
  };
  const std::optional<qint64> stored =
      is(item_, kStoredTexts) ? texts_->textToPrint() : grid_->rowId(grid_->currentRow());
  if (stored && printItem({*item_, target_, unitInKey(units_->currentKey()), *stored, option})) fold(true);
}

void udeListReport::openLayout() {
  if (is(item_, kAdmissionLetter))
    runCommand("ql_tbao", {.students = target_.students(), .print = kAdmissionLetter});
  else
    udeInThiTN::ask();
}

void udeListReport::fold(bool folded) {
  if (folded == !unfold_->isHidden()) return;
  const int before = height();
  if (folded) unfolded_ = size();
  body_->setVisible(!folded);
  unfold_->setVisible(folded);
  layout()->activate();
  resize(folded ? QSize(unfolded_.width() / 3, minimumSizeHint().height()) : unfolded_);
  move(x(),
       std::max(0, y() + before - height()));  // at its lower edge, since a preview has its buttons above
  folded ? unfold_->setFocus() : grid_->setFocus();
}

void udeListReport::closeEvent(QCloseEvent* event) {
  bool leaves = true;
  const bool saved = safely([&] {
    luuIn();
    leaves = texts_->mayLeave();
    if (texts_->chosen() > 0) last.letter = texts_->chosen();
  });
  event->setAccepted(saved ? leaves : AskLoss("Chưa lưu được các thay đổi. Vẫn đóng cửa sổ?"));
}
