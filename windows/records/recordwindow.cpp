#include "windows/records/recordwindow.h"

#include <QListWidget>

#include "grid/listing.h"
#include "rules/attendance/disciplinerecords.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/replacing.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/personalrecord.h"
#include "rules/records/photos.h"
#include "rules/records/studyresults.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/tablerows.h"
#include "windows/records/recordpages.h"
#include "windows/shared/fields/fieldeditors.h"
#include "windows/shared/fields/recordsheet.h"

namespace {

constexpr char kSheet[] = "hoso";
constexpr int kPhotoLines = 10, kNarrowestColumn = 50, kColumnMargin = 10;

const ShownPage* shownPage(const QString& key) {
  const auto page = std::ranges::find_if(shownPages(), [&](const ShownPage& one) { return key == one.key; });
  return page == shownPages().end() ? nullptr : &*page;
}

}  // namespace

// Rights differ between students and staff, so all tools stand there and `enableTools` decides.
// clang-format off
const ToolOf<udeHoso> udeHoso::kTools[] = {
    {"save",    "Lưu hồ sơ",                      "save",    Right::None, &udeHoso::savePage},
    {"reload",  "Hủy bỏ các thay đổi",            "refresh", Right::None, &udeHoso::reload},
    {"add",     "Thêm dòng",                      "add",     Right::None, &udeHoso::addRow, true},
    {"del",     "Xóa dòng",                       "delete",  Right::None, &udeHoso::deleteRow},
    {"up",      "Chuyển dòng dữ liệu lên trên",   "up",      Right::None, &udeHoso::moveUp},
    {"down",    "Chuyển dòng dữ liệu xuống dưới", "down",    Right::None, &udeHoso::moveDown},
    {"chonanh", "Chọn ảnh",                       "picture", Right::None, &udeHoso::ChonAnh, true},
    {"xoaanh",  "Xóa ảnh",                        "clear",   Right::None, &udeHoso::removePhoto},
};
// clang-format on

udeHoso::udeHoso(const TreeChoice& person)
    : ChildWindow("Hồ sơ cá nhân", Right::None),
      name_(new QLabel),
      photo_(new QLabel),
      pages_(new QListWidget),
      sheetGrid_(addGrid(kSheet, RecordSheet::columns())),
      pageGrid_(addGrid({}, {})),
      sheet_(new RecordSheet(*sheetGrid_)),
      editors_(new FieldEditors(*pageGrid_, {})) {
  setTools(kTools);
  auto* content = new QWidget;
  auto* parts = new QHBoxLayout(content);
  parts->setContentsMargins({});
  parts->addWidget(sidePanel());
  parts->addWidget(sheetGrid_, 1);
  parts->addWidget(pageGrid_, 1);
  setContent(content);
  connect(pages_, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
    const QString key = item ? item->data(Qt::UserRole).toString() : page_;
    // Later, since the list is put back when the page can't be left.
    if (key != page_) QTimer::singleShot(0, this, [this, key] { openPage(key); });
  });
  udeHoso::choose(person);
}

QWidget* udeHoso::sidePanel() {
  const int height = fontMetrics().height() * kPhotoLines;
  photo_->setFixedSize(height * 3 / 4, height);
  photo_->setAlignment(Qt::AlignCenter);
  photo_->setFrameShape(QFrame::StyledPanel);
  QFont bold = name_->font();
  bold.setBold(true);
  name_->setFont(bold);
  name_->setAlignment(Qt::AlignCenter);
  name_->setWordWrap(true);
  auto* panel = new QWidget;
  panel->setFixedWidth(fontMetrics().horizontalAdvance("Học phí, Các khoản thu") +
                       fontMetrics().height() * 4);
  auto* parts = new QVBoxLayout(panel);
  parts->setContentsMargins(6, 6, 0, 6);
  parts->addWidget(photo_, 0, Qt::AlignHCenter);
  parts->addWidget(name_);
  parts->addWidget(pages_, 1);
  return panel;
}

void udeHoso::choose(const TreeChoice& person) {
  if (!person.code.isEmpty()) records::requireSight(person.code);
  if (!mayLeaveRows()) return;
  maHoso_ = person.code;
  const bool isStaff = maHoso_.isEmpty() ? person.kind == "gv" : maHoso_.size() < kClassCode;
  table_ = isStaff ? records::kStaffTable : records::kStudentTable;
  setRights(GetRight(isStaff ? records::kStaffList : records::kStudentList));
  page_ = kSheet;
  LoadMenuHoso();
  SetupPage();
}

void udeHoso::LoadMenuHoso() {
  const QSignalBlocker quiet(pages_);
  pages_->clear();
  const auto add = [this](const QString& key, const QString& caption, const char* icon) {
    (new QListWidgetItem(ui::icon(icon), caption, pages_))->setData(Qt::UserRole, key);
  };
  add(kSheet, "Sơ yếu lý lịch", "user");
  for (const records::Page& page : records::pagesOf(table_)) add(page.table, page.caption, "list");
  if (table_ == records::kStudentTable)
    for (const ShownPage& page : shownPages()) add(page.key, page.caption, page.icon);
}

bool udeHoso::isOnSheet() const { return page_ == kSheet; }

bool udeHoso::isOnListPage() const { return !isOnSheet() && !shownPage(page_); }

void udeHoso::openPage(const QString& key) {
  safely([&] {
    if (mayLeaveRows()) {
      page_ = key;
      SetupPage();
    }
  });
  const QSignalBlocker quiet(pages_);
  pages_->setCurrentIndex(pages_->model()
                              ->match(pages_->model()->index(0, 0), Qt::UserRole, page_, 1, Qt::MatchExactly)
                              .value(0));
}

void udeHoso::SetupPage() {
  QString title;
  for (int row = 0; row < pages_->count(); ++row)
    if (pages_->item(row)->data(Qt::UserRole) == page_) {
      title = pages_->item(row)->text();
      pages_->setCurrentRow(row);
    }
  // A grid that is hidden gives its keys to whatever comes next, such as the tree.
  grid::Grid* const other = isOnSheet() ? pageGrid_ : sheetGrid_;
  grid().show();
  if (window()->focusWidget() == other) grid().setFocus();
  other->hide();
  pageGrid_->clear();
  setFocusProxy(&grid());
  chosenPhoto_ = {};
  arranged_ = false;
  setChanged(false);
  enableTools();
  LoadHoso();
  if (const ShownPage* page = shownPage(page_)) {
    pageGrid_->setLayoutName(page->layoutName);
    setColumns(*pageGrid_, page->columns());
    const grid::Grid::Loading loading(*pageGrid_);
    if (!record_.isEmpty()) page->fill(*pageGrid_, maHoso_);
  } else if (!isOnSheet()) {
    LoadTabHoso();
  }
  if (isField(page_, {"udeGiaDinh"}) && !record_.isEmpty())
    title += ": " + GetTieuThuc(record_.first().text("quanhechuho")) + " chủ hộ";
  grid().setTitle(title.toUpper());
}

void udeHoso::enableTools() {
  const bool edits =
      may(Right::Edit) && !maHoso_.isEmpty() && (table_ == records::kStaffTable || mayChange(maHoso_));
  const bool lists = edits && isOnListPage(), cancels = edits && page_ == kResultsPage && may(Right::Delete);
  grid().setEditable(edits && (isOnSheet() || lists || cancels));
  grid().setCopyAllowed(may(Right::Print));
  toolBar().setEnabled("save", grid().isEditable());
  toolBar().setEnabled("del", lists || cancels);
  for (const char* tool : {"add", "up", "down"}) toolBar().setEnabled(tool, lists);
  for (const char* tool : {"chonanh", "xoaanh"}) toolBar().setEnabled(tool, edits);
}

void udeHoso::LoadHoso() {
  record_ = maHoso_.isEmpty() ? sql::Recordset() : records::loadRecord(maHoso_);
  name_->setText(maHoso_.isEmpty()   ? "Hồ sơ mới"
                 : record_.isEmpty() ? maHoso_
                                     : record_.first().text("Hoten"));
  if (isOnSheet()) sheet_->show(table_, record_);
  showPhotoOfRecord();
}

void udeHoso::showPhotoOfRecord() {
  QImage photo = chosenPhoto_;
  if (photo.isNull() && !record_.isEmpty()) photo = records::photoOf(maHoso_);
  if (photo.isNull() && !record_.isEmpty())
    photo.load(sys::appFolder() + (record_.first().flag("GioiTinh") ? "man.gif" : "woman.gif"));
  if (photo.isNull()) return photo_->setText("Ảnh 4 x 6");
  photo_->setPixmap(QPixmap::fromImage(
      photo.scaled(photo_->contentsRect().size(), Qt::KeepAspectRatio, Qt::SmoothTransformation)));
}

void udeHoso::LoadTabHoso() {
  QList<RecordField> fields = recordFields(page_, {"ViewList = 1"});
  fields.removeIf([](const RecordField& field) { return isField(field.name, {"ID", "mahs", "stt"}); });
  const grid::Column number{"~tt", "TT", 32, grid::Cell::RowNumber, grid::Centred, grid::Back(224, 224, 224)};
  pageGrid_->setLayoutName(page_);
  setColumns(*pageGrid_, QList{number} + editableColumns(fields));
  editors_->offerLists(maHoso_);
  if (record_.isEmpty()) return;
  rows_ = records::loadPage(page_, maHoso_);
  const grid::Grid::Loading loading(*pageGrid_);
  for (const sql::Row row : rows_) showRecord(*pageGrid_, pageGrid_->addRow(), row);
  if (pageGrid_->isEditable()) pageGrid_->addRow();
  pageGrid_->numberRows();
  for (int column = 2; column <= pageGrid_->columnCount() && !rows_.isEmpty(); ++column) {
    const int usual = pageGrid_->columnAt(column).width;
    pageGrid_->fitColumn(column);
    pageGrid_->changeColumn(column, [usual](grid::Column& fitted) {
      fitted.width = std::max({fitted.width + kColumnMargin, kNarrowestColumn, usual / 2});
    });
  }
}

bool udeHoso::save() {
  if (isOnSheet() && !SaveHoso()) return false;
  if (!chosenPhoto_.isNull()) {  // before new rows, which a second try would store once more
    records::storePhoto(maHoso_, chosenPhoto_);
    chosenPhoto_ = {};
  }
  if (isOnListPage() && !SaveTabHoso()) return false;
  if (page_ == kResultsPage) HuyKetQua();
  SetupPage();
  if (table_ == records::kStudentTable)
    emit recordNews().studentChanged(maHoso_);
  else
    emit recordNews().staffChanged(maHoso_);
  return true;
}

/// False when averages are to stay that would change with it.
bool udeHoso::SaveHoso() {
  if (record_.isEmpty()) throw Refusal("Không tìm thấy hồ sơ này");
  try {
    const Replacing decided = askBeforeReplacing([this](const Replacing& now) {
      if (now.kept.isEmpty()) records::saveRecord(record_.first(), sheet_->changedValues(), {}, now);
    });
    return decided.kept.isEmpty();
  } catch (const Overtaken&) {
    sheet_->readAgain(record_, maHoso_);
    throw;
  }
}

/// False when rows that were emptied are to stay after all.
bool udeHoso::SaveTabHoso() {
  if (record_.isEmpty()) throw Refusal("Không tìm thấy hồ sơ này");
  if (const qsizetype count = emptiedRecords().size();
      count > 0 && !AskLoss(QString("Xóa %1 dòng đã bị xóa trắng?").arg(count)))
    return false;
  storeJoined([this] { storeTab(); },
              [this] { return joinRecords(*pageGrid_, rows_, records::loadPage(page_, maHoso_)); });
  return true;
}

QList<qint64> udeHoso::emptiedRecords() const {
  QList<qint64> records;
  for (int row = 1; row <= pageGrid_->rowCount(); ++row)
    if (const int record = int(pageGrid_->rowId(row));
        record > 0 && pageGrid_->isRowChanged(row) && isEmptyRow(*pageGrid_, row))
      records += rows_.row(record - 1)["ID"].integer();
  return records;
}

void udeHoso::storeTab() {
  sql::Recordset edited = rows_;
  Lines lines;
  for (int row = 1; row <= pageGrid_->rowCount(); ++row)
    lines += isEmptyRow(*pageGrid_, row) ? -1 : takeRecord(*pageGrid_, row, edited);
  QList<int> stored = lines;
  stored.removeIf([&](int record) { return record < 0 || edited.isAdded(record); });
  lines.inOrder = arranged_ || std::ranges::is_sorted(stored);
  storePage(edited, lines, emptiedRecords());
}

void udeHoso::storePage(sql::Recordset edited, const Lines& lines, const QList<qint64>& deleted) {
  if (table_ == records::kStudentTable && attendance::isRecordList(page_))
    attendance::saveRecordLists(records::kStudentList,
                                {{page_, maHoso_, std::move(edited), rows_, lines, deleted}});
  else
    records::savePage(maHoso_, {page_, rows_, edited, lines}, deleted);
}

void udeHoso::HuyKetQua() {
  const QList<int> rows = grid::tickedRows(*pageGrid_, kCancelColumn);
  if (!rows.isEmpty() &&
      AskLoss("Chắc chắn hủy kết quả học tập của những môn học đang chọn?\n  -  Xóa điểm.\n"
              "  -   Xóa điểm danh.\n  -  Xóa quá trình học tập.\n  -  Xóa nhóm đăng ký." +
              RowNames(*pageGrid_, rows, "TenHP")))
    records::HuyKetQua(maHoso_, grid::rowKeys(*pageGrid_, rows));
}

void udeHoso::reload() {
  if (mayLeaveRows()) SetupPage();
}

void udeHoso::addRow() {
  if (pageGrid_->rowCount() == 0 || !isEmptyRow(*pageGrid_, pageGrid_->rowCount())) pageGrid_->addRow();
  pageGrid_->numberRows();
  pageGrid_->setCurrentCell(pageGrid_->rowCount(), 2);
  pageGrid_->setFocus();
}

/// Among the results it ticks the selected course units, which saving then cancels.
void udeHoso::deleteRow() {
  if (page_ == kResultsPage) {
    pageGrid_->setColumnVisible(kCancelColumn, true);
    for (const int row : pageGrid_->selectedRows()) pageGrid_->editCell(row, kCancelColumn, "1");
    return;
  }
  const int row = chosenRow(*pageGrid_);
  if (!AskLoss("Chắc chắn xóa dòng này?" + RowNames(*pageGrid_, {row}, 2))) return;
  if (const qint64 record = pageGrid_->rowId(row))
    storePage(rows_, {}, {rows_.row(int(record) - 1)["ID"].integer()});
  pageGrid_->removeRow(row);
  pageGrid_->numberRows();
}

void udeHoso::moveRow(Move direction) {
  MoveGridRow(*pageGrid_, direction);
  arranged_ = true;
  pageGrid_->numberRows();
  setChanged(true);
}

void udeHoso::ChonAnh() {
  const QString file =
      ui::dialogs().openFile("Chọn ảnh", "Ảnh (*.bmp *.gif *.jpg *.jpeg *.png);;Mọi tệp (*)", {});
  if (file.isEmpty()) return;
  chosenPhoto_ = records::readPhoto(file);
  showPhotoOfRecord();
  toolBar().setEnabled("save", true);
  setChanged(true);
}

void udeHoso::removePhoto() {
  if (!AskLoss("Chắc chắn xóa ảnh hồ sơ này?")) return;
  chosenPhoto_ = {};
  records::removePhoto(maHoso_);
  showPhotoOfRecord();
  if (const QString file = GetHinhPath(maHoso_); !file.isEmpty())
    ShowInfoMsg("Ảnh này là một tệp trong thư mục ảnh, chương trình không xóa tệp: " + file);
}
