#include "windows/shell/tools/audittrail.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/audit.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/progress.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",     "TT",                 40,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"ngay",    "Thời gian",          140, Cell::Text, grid::Locked},
    {"noidung", "Công việc",          550, Cell::Text, grid::Locked},
    {"cv",      "Người sử dụng",      110, Cell::Text, grid::Locked},
    {"maytinh", "Máy tính/Ứng dụng",  160, Cell::Text, grid::Locked},
    {"IP",      "IP",                 110, Cell::Text, grid::Locked},
};
// clang-format on

const QColor kMarked(128, 255, 128);
/// Behind the computer's name of the rows that the timetable program wrote.
const QString kTimetable = "TKB";

}  // namespace

// clang-format off
const ToolOf<udeGiamSat> udeGiamSat::kTools[] = {
    {"refresh", "Đọc dữ liệu",           "refresh",  Right::None,   &udeGiamSat::LoadGiamSat},
    {"del",     "Xoá dữ liệu",           "delete",   Right::Delete, &udeGiamSat::deleteRows, true},
    {"del1",    "Xem dữ liệu theo ngày", "calendar", Right::Delete, &udeGiamSat::openDays,   true},
};
// clang-format on

udeGiamSat::udeGiamSat()
    : ChildWindow("Giám sát tiến trình làm việc", GetRight(administration::kTrailCommand)) {
  setTools(kTools);
  auto* content = new QWidget;
  auto* layout = new QVBoxLayout(content);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(buildFilters());
  layout->addWidget(days_ = buildDays());
  layout->addWidget(grid_ = addGrid("GiamSat", kColumns), 1);
  days_->hide();
  grid_->setEditable(false);
  content->setFocusProxy(grid_);
  setContent(content);

  ui::ComboItems users = {{.text = "Tất cả"}};
  if (rights() != Right::None) users += textItems(administration::activeUsers());
  user_->setItems(users);
  user_->selectKey({});
  LoadGiamSat();
}

QWidget* udeGiamSat::buildFilters() {
  user_ = new ui::ComboList;
  day_ = new ui::DateBox;
  day_->setDate(sys::today());
  text_ = new QLineEdit;
  text_->setPlaceholderText("Tìm công việc, rồi Enter");
  marked_ = new QLineEdit;
  marked_->setPlaceholderText("Tô màu dòng có chữ, rồi Enter");
  school_ = new QCheckBox("Quản lý trường học");
  timetable_ = new QCheckBox("Thời khóa biểu");
  for (QCheckBox* box : {school_, timetable_}) {
    box->setChecked(true);
    connect(box, &QCheckBox::clicked, this, &udeGiamSat::showPrograms);
  }
  const auto load = [this] { run(&udeGiamSat::LoadGiamSat); };
  connect(user_, &ui::ComboList::chosen, this, load);
  connect(day_, &ui::DateBox::dateChanged, this, load);
  connect(text_, &QLineEdit::returnPressed, this, load);
  connect(marked_, &QLineEdit::returnPressed, this, &udeGiamSat::highlight);

  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins(6, 4, 6, 4);
  layout->addWidget(new QLabel("Ngày"));
  layout->addWidget(day_);
  layout->addWidget(user_);
  layout->addWidget(text_, 1);
  layout->addWidget(marked_, 1);
  layout->addWidget(school_);
  layout->addWidget(timetable_);
  day_->setFixedWidth(day_->fontMetrics().horizontalAdvance("00/00/0000") + 50);
  return row;
}

QWidget* udeGiamSat::buildDays() {
  from_ = new ui::DateBox;
  to_ = new ui::DateBox;
  auto* show = new QPushButton("Xem");
  auto* erase = new QPushButton("Xóa các ngày này");
  auto* close = new QPushButton("Đóng");
  connect(show, &QPushButton::clicked, this, [this] { run(&udeGiamSat::LoadGiamSat); });
  connect(erase, &QPushButton::clicked, this, [this] { run(&udeGiamSat::deleteDays); });
  connect(close, &QPushButton::clicked, this, [this] {
    days_->hide();
    day_->setEnabled(true);
    run(&udeGiamSat::LoadGiamSat);
  });

  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins(6, 0, 6, 4);
  layout->addWidget(new QLabel("Từ ngày"));
  layout->addWidget(from_);
  layout->addWidget(new QLabel("đến ngày"));
  layout->addWidget(to_);
  for (QPushButton* button : {show, erase, close}) layout->addWidget(button);
  layout->addStretch(1);
  for (ui::DateBox* box : {from_, to_})
    box->setFixedWidth(box->fontMetrics().horizontalAdvance("00/00/0000") + 50);
  return row;
}

void udeGiamSat::run(void (udeGiamSat::*action)()) {
  guarded("udeGiamSat", [&] { (this->*action)(); });
}

/// As the boxes say, but for the two programs, whose rows are read and then hidden.
administration::ActivityFilter udeGiamSat::chosen() const {
  const bool severalDays = !days_->isHidden();
  return {.from = severalDays ? from_->date() : day_->date(),
          .to = severalDays ? to_->date() : day_->date(),
          .text = text_->text().trimmed(),
          .user = user_->currentKey()};
}

void udeGiamSat::LoadGiamSat() {
  if (rights() == Right::None) return ShowInfoMsg("Bạn không có quyền xem.");
  const QList<administration::Activity> activities = administration::loadActivities(chosen());
  ui::Progress progress(activities.size());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const administration::Activity& activity : activities) {
    const int row = grid_->addRow(QString::number(activity.id), activity.id);
    grid_->setText(row, "ngay", activity.time);
    grid_->setText(row, "noidung", activity.text);
    grid_->setText(row, "cv", activity.user);
    grid_->setCell(row, "maytinh", activity.machine, activity.byTimetable ? kTimetable : QString());
    grid_->setText(row, "IP", activity.address);
    progress.step();
  }
  offerUsers(activities);
  showPrograms();
}

/// Who has left the school is in the list as soon as one of the rows is shown.
void udeGiamSat::offerUsers(const QList<administration::Activity>& activities) {
  QSet<QString> offered;
  for (const ui::ComboItem& item : user_->items()) offered += item.key.toUpper();
  for (const administration::Activity& activity : activities)
    if (!activity.user.isEmpty() && !offered.contains(activity.user)) {
      user_->addItem({.text = activity.user, .key = activity.user});
      offered += activity.user;
    }
}

void udeGiamSat::showPrograms() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    grid_->setRowVisible(row,
                         (grid_->code(row, "maytinh") == kTimetable ? timetable_ : school_)->isChecked());
  grid_->numberRows();
}

void udeGiamSat::highlight() {
  const QString typed = marked_->text().trimmed();
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const bool found = !typed.isEmpty() && grid_->text(row, "noidung").contains(typed, Qt::CaseInsensitive);
    grid_->setRowColours(row, found ? kMarked : QColor());
  }
}

void udeGiamSat::deleteRows() {
  QList<int> rows = chosenRows(*grid_);
  QList<qint64> ids;
  for (int row : rows) ids += grid_->rowId(row);
  administration::deleteActivities(ids);
  const grid::Grid::Loading loading(*grid_);
  while (!rows.isEmpty())
    grid_->removeRow(rows.takeLast());  // from below, so that the others keep their place
  grid_->numberRows();
}

void udeGiamSat::openDays() {
  from_->setDate(day_->date());
  to_->setDate(day_->date());
  day_->setEnabled(false);
  days_->show();
  from_->setFocus();
}

void udeGiamSat::deleteDays() {
  if (!from_->date().isValid() || !to_->date().isValid()) return ShowErrorMsg("Ngày không đúng");
  administration::ActivityFilter erased = chosen();
  erased.bySchool = school_->isChecked();
  erased.byTimetable = timetable_->isChecked();
  QString which = "từ ngày " + from_->text() + " đến ngày " + to_->text();
  if (!erased.user.isEmpty()) which += ", của " + user_->current().text;
  if (!erased.text.isEmpty()) which += ", có chữ \"" + erased.text + '"';
  for (const QCheckBox* program : {school_, timetable_})
    if (!program->isChecked()) which += ", trừ " + program->text();
  if (!AskLoss("Chắc chắn xóa dữ liệu giám sát " + which)) return;
  const qint64 deleted = administration::deleteActivities(erased);
  WriteAudit(windowTitle() + QString(" -> Xóa %1 dòng ").arg(deleted) + which);
  LoadGiamSat();
}
