#include "windows/shell/main/rightpanel.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSplitter>
#include <QTabWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "grid/grid.h"
#include "rules/administration/clipboardlist.h"
#include "rules/administration/summaries.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/records/access.h"
#include "widgets/combolist.h"
#include "widgets/icons.h"
#include "widgets/limitlength.h"
#include "widgets/style.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/menucall.h"
#include "windows/shell/menu.h"

namespace {

using grid::Cell;

// clang-format off
const grid::Column kClipColumns[] = {
    {"a",  "TT",           30,  Cell::RowNumber, grid::Centred},
    {"a1", "Lớp",          90,  Cell::Text},
    {"a2", "Tên",          140, Cell::Text},
    {"a5", "Ngày sinh",    80,  Cell::Text},
    {"a3", "Mã SV/Số HS",  90,  Cell::Text},
    {"a4", "Mã HS",        100, Cell::Text},
};
const grid::Column kRecordColumns[] = {
    {"a1", "Nhóm",     76,  Cell::Text},
    {"a2", "Nội dung", 92,  Cell::Text},
    {"a3", "Số lượng", 76,  Cell::Text, grid::Right},
};
const grid::Column kUserColumns[] = {
    {"a1", "Tài khoản", 70, Cell::Text},
    {"a2", "Tên",       98, Cell::Text},
    {"a3", "Số lượng",  76, Cell::Text, grid::Right},
};
// clang-format on

const ui::Tool kDrop{.key = "del", .caption = "Loại bỏ hồ sơ", .icon = "delete"};
const ui::Tool kDropAll{.key = "delall", .caption = "Loại bỏ tất cả hồ sơ", .icon = "clear"};

grid::Grid* list(std::span<const grid::Column> columns) {
  auto* list = new grid::Grid;
  list->setFrameShape(QFrame::NoFrame);
  list->setColumns(columns);
  list->setEditable(false);
  return list;
}

void fill(grid::Grid& list, const QList<administration::SummaryRow>& rows) {
  using Kind = administration::SummaryRow::Kind;
  const grid::Grid::Loading loading(list);
  list.clear();
  QFont bold = list.font();
  bold.setBold(true);
  for (const administration::SummaryRow& row : rows) {
    const int number = list.addRow();
    list.setText(number, "a1", row.first);
    list.setText(number, "a2", row.second);
    list.setText(number, "a3", row.third);
    if (row.kind != Kind::Data) list.setRowFont(number, bold);
    if (row.kind == Kind::Heading) list.setRowColours(number, ui::blend(ui::accentColour(), Qt::white, 0.15));
    list.fitRow(number);
  }
}

}  // namespace

RightPanel::RightPanel() {
  auto* parts = new QSplitter(Qt::Vertical);
  parts->addWidget(buildClipboard());
  parts->addWidget(buildPages());
  parts->setStretchFactor(0, 3);
  parts->setStretchFactor(1, 2);
  parts->setChildrenCollapsible(false);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(buildSearch());
  layout->addWidget(parts, 1);
}

QWidget* RightPanel::buildSearch() {
  cboFind_ = new ui::ComboList;
  cboFind_->setItems(administration::searchFields());
  if (!cboFind_->selectKey(iniFile().read("options", "CotTimNhanh", "HoTen"))) cboFind_->selectKey("HoTen");

  txtTim_ = new QLineEdit;
  txtTim_->setPlaceholderText("Tìm nhanh, Enter");
  txtTim_->setClearButtonEnabled(true);
  auto* find = new QToolButton;
  find->setIcon(ui::icon("search"));
  find->setAutoRaise(true);
  find->setToolTip("Tìm và đưa vào Clipboard");
  replace_ = new QCheckBox("Xoá Clipboard trước khi tìm");
  replace_->setChecked(iniFile().read("options", "XoaBoNhoTam", "0") != "0");

  auto* search = new QWidget;
  auto* layout = new QGridLayout(search);
  layout->setContentsMargins(6, 6, 6, 4);
  layout->setSpacing(4);
  layout->addWidget(cboFind_, 0, 0);
  layout->addWidget(txtTim_, 0, 1);
  layout->addWidget(find, 0, 2);
  layout->addWidget(replace_, 1, 0, 1, 3);
  layout->setColumnStretch(1, 1);
  connect(txtTim_, &QLineEdit::returnPressed, this, &RightPanel::search);
  connect(find, &QToolButton::clicked, this, &RightPanel::search);
  return search;
}

QWidget* RightPanel::buildClipboard() {
  count_ = new QLabel;
  count_->setContentsMargins(6, 2, 6, 2);
  grid_ = list(withCaption(kClipColumns, "a3", options().tenGoiMaSV + "/Số HS"));
  grid_->setObjectName("Grid");
  grid_->showWhole({"a2"});
  const auto recordIn = [this](int row) {
    return TreeChoice{.kind = "hs", .code = grid_->rowKey(row), .name = grid_->text(row, "a2")};
  };
  connect(grid_, &grid::Grid::activated, this, [=](int row) { runCommand("clip_dotim", recordIn(row)); });
  connect(grid_, &grid::Grid::menuRequested, this, [=, this](int row, int column, QPoint at) {
    const TreeChoice record = recordIn(row);
    openGridMenu({.grid = *grid_,
                  .column = column,
                  .rights = GetRight(records::kStudentList) & Right::Print,
                  .window = "udeMain",
                  .at = at,
                  .tools = QList{kDrop, kDropAll} + shell::clipboardPopup(),
                  .runTool = [this, record](const QString& key) {
                    if (key == kDrop.key) return drop(grid_->selectedRows());
                    if (key == kDropAll.key) return gClipSV.clear(), LoadClip();
                    runCommand(key, record);
                  }});
  });
  connect(grid_, &grid::Grid::deletePressed, this, [this] { drop(grid_->selectedRows()); });
  auto* clipboard = new QWidget;
  auto* layout = new QVBoxLayout(clipboard);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(count_);
  layout->addWidget(grid_, 1);
  return clipboard;
}

QTabWidget* RightPanel::buildPages() {
  TreeTT_ = new QPlainTextEdit;
  TreeTT_->setPlaceholderText("Việc cần nhớ của bạn, hiện lại ở mọi máy");
  TreeTT_->setFrameShape(QFrame::NoFrame);
  TreeTT_->installEventFilter(this);
  ui::limitLength(*TreeTT_, kLongestSetting);
  TreeTK_ = list(kRecordColumns);
  TreeUser_ = list(kUserColumns);
  auto* pages = new QTabWidget;
  pages->setDocumentMode(true);
  pages->addTab(TreeTT_, "Nhắc việc");
  pages->addTab(TreeTK_, "Thống kê");
  pages->addTab(TreeUser_, "Người dùng");
  connect(pages, &QTabWidget::currentChanged, this, &RightPanel::fillPage);
  return pages;
}

/// The summaries are as fresh as the last look at them.
void RightPanel::fillPage(int page) try {
  saveNotes();
  if (page == 1) fill(*TreeTK_, administration::recordSummary());
  if (page == 2) fill(*TreeUser_, administration::userSummary());
} catch (const std::exception& failure) {
  ShowError(failure, "RightPanel");
}

void RightPanel::readOwn() {
  savedNotes_ = GetConfig("nhacviec" + gMaHs);
  TreeTT_->setPlainText(savedNotes_);
  ApplyColCaptions(*grid_, "udeMain");
}

void RightPanel::saveNotes() {
  const QString notes = TreeTT_->toPlainText();
  if (notes == savedNotes_) return;
  SetConfig("nhacviec" + gMaHs, notes);
  savedNotes_ = notes;
}

/// Notes are kept when their box is left.
bool RightPanel::eventFilter(QObject* watched, QEvent* event) {
  if (watched == TreeTT_ && event->type() == QEvent::FocusOut) try {
      saveNotes();
    } catch (const std::exception& failure) {
      ShowError(failure, "nhacviec");
    }
  return QWidget::eventFilter(watched, event);
}

void RightPanel::LoadClip() try {
  // Whether the list may be copied and exported is a right of the one that it was gathered from.
  grid_->setCopyAllowed(allows(GetRight(records::kStudentList), Right::Print));
  const administration::ClipRecords clip = administration::readClipRecords(gClipSV);
  grid::Grid::keepChosen([&] {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const administration::ClipRecord& record : clip.records) {
      const int row = grid_->addRow(record.code);
      grid_->setText(row, "a1", record.className);
      grid_->setText(row, "a2", record.name);
      grid_->setText(row, "a5", record.birthDate);
      grid_->setText(row, "a3", record.number);
      grid_->setText(row, "a4", record.code);
      if (record.archived) grid_->setRowColours(row, administration::kArchivedColour);
    }
    grid_->numberRows();
  });
  count_->setText(clip.records.isEmpty() ? "Clipboard chưa có hồ sơ nào"
                                         : QString("Clipboard: %1 hồ sơ").arg(clip.records.size()));
  if (clip.missing.isEmpty()) return;
  for (const QString& code : clip.missing) gClipSV.removeOne(code);
  ShowErrorMsg("Không có mã sinh viên: " + clip.missing.join(", "));
} catch (const std::exception& failure) {
  ShowError(failure, "LoadClip");
}

void RightPanel::drop(const QList<int>& rows) {
  QSet<QString> dropped;
  for (const int row : rows) dropped.insert(grid_->rowKey(row));
  gClipSV.removeIf([&](const QString& code) { return dropped.contains(code); });
  for (const int row : rows | std::views::reverse) grid_->removeRow(row);
  LoadClip();
}

void RightPanel::search() try {
  const QString text = txtTim_->text().trimmed();
  if (text.isEmpty() || cboFind_->currentKey().isEmpty()) return ShowErrorMsg("Chưa đủ điều kiện tìm kiếm.");
  const QStringList found = administration::findRecords(cboFind_->currentKey(), text);
  if (found.isEmpty()) return ShowInfoMsg(administration::nothingFound());
  if (replace_->isChecked()) gClipSV.clear();
  AddClipList(found);
} catch (const std::exception& failure) {
  ShowError(failure, "btntim");
}
