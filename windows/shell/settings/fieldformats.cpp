#include "windows/shell/settings/fieldformats.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>
#include <QToolButton>

#include "grid/listing.h"
#include "rules/administration/staffrights.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "widgets/icons.h"
#include "windows/base/freshlist.h"
#include "windows/base/guarded.h"
#include "windows/base/storedrows.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using lookups::Field;
using lookups::Records;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TenField",   "Tên dữ liệu",                150, Cell::Text, grid::Locked, grid::Names(grid::RowName::Code)},
    {"TenGoi",     "Tên thông tin",              240, Cell::Text, grid::MaxLength(250), grid::Names(grid::RowName::Title)},
    {"BoSung",     "Ghi chú",                    120, Cell::Text, grid::MaxLength(250)},
    {"ViewList",   "Hiện Danh sách hồ sơ",       90,  Cell::Check},
    {"Tuyensinh",  "Hiện Danh sách Tuyển sinh",  120, Cell::Check},
    {"hocphi",     "Hiện Danh sách Học phí",     120, Cell::Check},
    {"kiemtra",    "Kiểm tra dữ liệu trống",     120, Cell::Check},
    {"kieudulieu", "Kiểu dữ liệu ",              270, Cell::Text, grid::Locked},
    {"Nhom",       "Nhóm ",                      60,  Cell::Number, grid::Format("0"), grid::Back(224, 233, 233)},
    {"STT",        "Sắp xếp",                    70,  Cell::Number, grid::Format("0"), grid::Back(224, 233, 233)},
};
// clang-format on

const QColor kRightsColour(225, 245, 225);

}  // namespace

// clang-format off
const ToolOf<udeFormat> udeFormat::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",          "refresh", Right::None, &udeFormat::refresh},
    {"save",    "Lưu định dạng",            "save",    Right::Edit, &udeFormat::saveAll, true},
    {"up",      "Chuyển vị trí lên trên",   "up",      Right::Edit, &udeFormat::up,      true},
    {"down",    "Chuyển vị trí xuống dưới", "down",    Right::Edit, &udeFormat::down},
};
// clang-format on

udeFormat::udeFormat() : ChildWindow("Định dạng hiển thị", GetRight(lookups::kFormatCommand)) {
  setTools(kTools);
  auto* content = new QWidget;
  auto* layout = new QVBoxLayout(content);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(buildHead());
  layout->addWidget(grid_ = addGrid("syformat", kColumns), 1);
  grid_->setFrozen(0, 2);
  content->setFocusProxy(grid_);
  setContent(content);
  connect(grid_, &grid::Grid::changed, this, &udeFormat::copyDown);
  offerFresh(*staff_, administration::staffWithScopes);
  load();
}

QWidget* udeFormat::buildHead() {
  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins(6, 4, 6, 4);
  const auto choice = [&](QButtonGroup* group, const char* caption, bool chosen) {
    auto* button = new QRadioButton(caption);
    button->setChecked(chosen);
    group->addButton(button);
    layout->addWidget(button);
    return button;
  };
  auto* kinds = new QButtonGroup(row);
  students_ = choice(kinds, "Hồ sơ sinh viên", true);
  people_ = choice(kinds, "Hồ sơ giảng viên", false);
  layout->addSpacing(24);
  auto* views = new QButtonGroup(row);
  display_ = choice(views, "Hiển thị", true);
  editing_ = choice(views, "Quyền cập nhật", false);
  for (QButtonGroup* group : {kinds, views})
    connect(group, &QButtonGroup::buttonClicked, this, [this] {
      run([this] { view(people_->isChecked() ? Records::Staff : Records::Students, editing_->isChecked()); });
    });

  staffRow_ = new QWidget;
  auto* staffLayout = new QHBoxLayout(staffRow_);
  staffLayout->setContentsMargins(12, 0, 0, 0);
  staff_ = new ui::ComboList;
  staff_->setMinimumWidth(240);
  auto* several = new QToolButton;
  several->setIcon(ui::icon("list"));
  several->setToolTip("Chọn một hoặc nhiều cán bộ");
  staffLayout->addWidget(new QLabel("Cán bộ"));
  staffLayout->addWidget(staff_);
  staffLayout->addWidget(several);
  staffRow_->hide();
  layout->addWidget(staffRow_);
  layout->addStretch(1);
  const auto chooseStaff = [this] { run([this] { refresh(); }); };
  connect(staff_, &ui::ComboList::chosen, this, chooseStaff);
  connect(staff_, &ui::ComboList::ticksChanged, this, chooseStaff);
  connect(several, &QToolButton::clicked, this, [this] {
    run([this] {
      if (!mayLeaveRows()) return;
      const QStringList chosen = GetListAccChon();
      severalStaff_ = !severalStaff_;
      staff_->setTickMode(severalStaff_);
      if (severalStaff_)
        staff_->setTickedKeys(chosen);
      else
        staff_->selectKey(chosen.value(0));
      staff_->setFocus();
      load();  // of several only the first stays
    });
  });
  return row;
}

QStringList udeFormat::GetListAccChon() const {
  if (severalStaff_) return staff_->tickedKeys();
  const QString one = staff_->currentKey();
  return one.isEmpty() ? QStringList() : QStringList(one);
}

void udeFormat::view(Records records, bool rightsView) {
  if (mayLeaveRows()) {
    records_ = records;
    rightsView_ = rightsView;
    load();
  }
  (records_ == Records::Students ? students_ : people_)->setChecked(true);
  (rightsView_ ? editing_ : display_)->setChecked(true);
}

void udeFormat::run(const std::function<void()>& action) { guarded("udeFormat", action); }

void udeFormat::refresh() {
  if (mayLeaveRows()) load();
}

void udeFormat::load() {
  shownStaff_ = GetListAccChon();
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  showColumns();
  const auto heading = [&](int level, const QString& name, const QString& caption) {
    const int row = grid_->addRow();
    grid_->setRowLevel(row, level);
    grid_->setText(row, "TenField", name);
    grid_->setText(row, "TenGoi", caption);
    standForOthers(*grid_, row);
    for (const char* key : {"TenGoi", "BoSung"}) grid_->setCellLocked(row, key, true);
  };
  const QList<lookups::FieldPage> pages = lookups::loadFields(records_);
  for (const lookups::FieldPage& page : pages) {
    heading(grid::Heading, page.table, page.caption);
    const bool grouped = &page == &pages.first();
    std::optional<int> group;
    for (const Field& field : page.fields) {
      if (grouped && group != field.group) heading(grid::Group1, QString("Nhóm: %1").arg(field.group), {});
      group = field.group;
      addField(field, grouped ? grid::Group2 : grid::Group1);
    }
  }
  for (const char* key : {"ViewList", "Tuyensinh", "hocphi", "kiemtra"}) TickHeadings(*grid_, key);
  setChanged(false);
}

void udeFormat::addField(const Field& field, int level) {
  read_.insert(field.id, field);
  const int row = grid_->addRow(field.name, field.id);
  grid_->setRowLevel(row, level);
  grid_->setText(row, "TenField", field.name);
  grid_->setText(row, "kieudulieu", lookups::GetKieuDuLieuText(field.kind));
  showChoices(row, field);
}

void udeFormat::showChoices(int row, const Field& field) {
  grid_->setText(row, "TenGoi", field.caption);
  grid_->setText(row, "BoSung", field.note);
  grid_->setText(row, "Nhom", QString::number(field.group));
  grid_->setText(row, "STT", QString::number(field.order));
  if (rightsView_) {
    const auto allMayEdit = [&](const QString& suffix) {
      return !shownStaff_.isEmpty() &&
             std::all_of(shownStaff_.begin(), shownStaff_.end(),
                         [&](const QString& person) { return field.editors.contains(person + suffix); });
    };
    grid_->setChecked(row, "ViewList", allMayEdit({}));
    grid_->setChecked(row, "Tuyensinh", allMayEdit("TS"));
    noteRights(row);
    return;
  }
  // Without these two no list could say whose row it is.
  const bool always = field.name.compare("sohs", Qt::CaseInsensitive) == 0 ||
                      field.name.compare("mahs", Qt::CaseInsensitive) == 0;
  grid_->setChecked(row, "ViewList", field.inLists || always);
  grid_->setChecked(row, "Tuyensinh", field.inAdmissions || always);
  grid_->setChecked(row, "hocphi", field.inFees);
  grid_->setChecked(row, "kiemtra", field.mandatory);
}

/// Codes keep the ticks as stored: of several people some may hold a right that isn't ticked, and keep it.
void udeFormat::noteRights(int row) {
  for (const char* column : {"ViewList", "Tuyensinh"}) grid_->setCode(row, column, grid_->text(row, column));
}

void udeFormat::showColumns() {
  const bool students = records_ == Records::Students;
  staffRow_->setVisible(rightsView_);
  const auto caption = [&](const char* key, const char* display, const char* editing) {
    grid_->changeColumn(key, [&](grid::Column& column) {
      column.caption = rightsView_ ? editing : display;
      column.back = rightsView_ ? kRightsColour : QColor();
    });
  };
  caption("ViewList", "Hiện Danh sách Hồ sơ", "Được cập nhật Hồ sơ");
  caption("Tuyensinh", "Hiện Danh sách Tuyển sinh", "Được cập nhật Tuyển sinh");
  grid_->setColumnVisible("Tuyensinh", students);
  for (const char* key : {"hocphi", "kiemtra"}) grid_->setColumnVisible(key, students && !rightsView_);
  for (const char* key : {"kieudulieu", "Nhom", "STT"}) grid_->setColumnVisible(key, !rightsView_);
  // Each view edits what it saves, and rights need somebody who gets them.
  const bool nobody = rightsView_ && shownStaff_.isEmpty();
  const auto lock = [&](std::initializer_list<const char*> keys, bool locked) {
    for (const char* key : keys)
      grid_->changeColumn(key, [&](grid::Column& column) { column.locked = locked; });
  };
  lock({"TenGoi", "BoSung"}, rightsView_);
  lock({"ViewList", "Tuyensinh"}, nobody);
  grid_->setTitle(nobody ? "Chọn cán bộ để xem và cấp quyền cập nhật" : "");
}

void udeFormat::copyDown(int row, int column) {
  if (column < grid_->column("ViewList")) return;
  fillUnder(*grid_, row, column);
  if (grid_->columnAt(column).kind == Cell::Check) TickHeadings(*grid_, column);
}

/// The fields change places, and with them their numbers, by which all lists are ordered.
void udeFormat::moveField(Move direction) {
  const int from = grid_->currentRow();
  MoveGridRow(*grid_, direction, true);
  const int to = grid_->currentRow();
  if (from == to) return;
  const QString order = grid_->text(from, "STT");
  grid_->setText(from, "STT", grid_->text(to, "STT"));
  grid_->setText(to, "STT", order);
  for (int row : {from, to}) grid_->setRowChanged(row, true);
  // Fields may share a number; then those below make room, or the next reading would undo the move.
  for (int row = std::max(from, to); grid_->rowLevel(row) == grid_->rowLevel(to) &&
                                     grid_->number(row, "STT") <= grid_->number(row - 1, "STT");
       ++row) {
    grid_->setText(row, "STT", QString::number(int(grid_->number(row - 1, "STT")) + 1));
    grid_->setRowChanged(row, true);
  }
  setChanged(true);
}

void udeFormat::saveRights(const QList<int>& rows) {
  QList<lookups::FieldRight> rights;
  for (const int row : rows) {
    const auto chosen = [&](const char* column) {
      const bool isChanged = grid_->text(row, column) != grid_->code(row, column);
      return isChanged ? std::optional(grid_->isChecked(row, column)) : std::nullopt;
    };
    rights.append({grid_->rowId(row), chosen("ViewList"), chosen("Tuyensinh")});
  }
  lookups::saveFieldRights(rights, shownStaff_);
  for (const int row : rows) {
    grid_->setRowChanged(row, false);
    noteRights(row);
  }
}

bool udeFormat::save() {
  if (rightsView_ && shownStaff_.isEmpty()) {
    ShowErrorMsg("Chọn cán bộ trước khi lưu quyền cập nhật");
    return false;
  }
  QList<int> rows = changedRows(*grid_);
  rows.removeIf([this](int row) { return grid_->rowId(row) == 0; });
  if (rightsView_)
    saveRights(rows);
  else
    storeRows(
        *grid_, rows,
        [this](int row) {
          return Edited<Field>{read_.value(grid_->rowId(row)),
                               {.id = grid_->rowId(row),
                                .caption = grid_->text(row, "TenGoi"),
                                .note = grid_->text(row, "BoSung"),
                                .group = int(grid_->number(row, "Nhom")),
                                .order = int(grid_->number(row, "STT")),
                                .inLists = grid_->isChecked(row, "ViewList"),
                                .inAdmissions = grid_->isChecked(row, "Tuyensinh"),
                                .inFees = grid_->isChecked(row, "hocphi"),
                                .mandatory = grid_->isChecked(row, "kiemtra")}};
        },
        [this](QList<Edited<Field>>& fields) { lookups::saveFields(fields, records_); },
        [this](int row, const Edited<Field>& field) {
          read_.insert(field.now.id, field.seen);
          showChoices(row, field.now);
        });
  LoadOptions();  // the student number's caption is one of these fields
  setChanged(false);
  return true;
}
