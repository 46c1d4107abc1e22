#include "windows/transcripts/overviewframe.h"

#include <QLineEdit>
#include <QSpinBox>

#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/papertexts.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/printing/questions.h"
#include "windows/printing/reportoptions.h"
#include "windows/printing/sheetexport.h"
#include "windows/printing/showreport.h"
#include "windows/transcripts/periodlist.h"

namespace transcripts {
namespace {

const QString kWidthKey = "CotLuoiDiemTC", kHeightKey = "RowLuoiDiemTC";
constexpr int kSmallest = 15, kLargest = 150;  ///< of both, in pixels
constexpr int kHandles = 8;                    ///< all that is left of the grid's header, to drag widths by

ReportTemplate usualOptions() {
  ReportTemplate options{.layRep_NhieuTrang = true, .layRep_TyLe = 85, .Giay_loai = "91"};
  for (SignatureBlock* block : {&options.Rep_TruongPhong, &options.Rep_TruongKhoa, &options.Rep_Giamdoc})
    block->shown = true;
  return options;
}

}  // namespace

OverviewFrame::OverviewFrame(const Kind& kind, const QString& classCode)
    : StudentListWindow(kind.caption, GetRight(kind.command)),
      kind_(kind),
      class_(classCode),
      regulation_(sheetRegulation(classCode)),
      cboHK_(makeList("cboHK", [this] { choosePeriod(); })),
      txtTieuDe_(new QLineEdit),
      width_(new QSpinBox),
      height_(new QSpinBox) {
  cboHK_->setItems(termsAndYears(classCode));
  txtTieuDe_->setObjectName("txtTieuDe");
  txtTieuDe_->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
  txtTieuDe_->setMaxLength(kLongestSetting);
  const auto setUp = [this](QSpinBox* box, const QString& key, int preset) {
    box->setObjectName(key);
    box->setRange(kSmallest, kLargest);
    box->setKeyboardTracking(false);
    box->setValue(kept(key + kind_.sizesKey, QString::number(preset)).toInt());
    connect(box, &QSpinBox::valueChanged, this, [this] { applySizes(); });
  };
  setUp(width_, kWidthKey, kind.width);
  setUp(height_, kHeightKey, kind.height);

  grid_->setColumns({});
  grid_->showWhole({"3"});  // the students' names
  grid_->setEditable(false);
  setContent(grid_);
  setFocusProxy(cboHK_);
  // Sorting, filtering and the list print of the grids' menu would tear the sheet apart.
  disconnect(grid_, &grid::Grid::menuRequested, this, nullptr);
  connect(grid_, &grid::Grid::menuRequested, this, [this](int, int, QPoint at) {
    ui::CommandBar::popup(tools(), at, [this](const ui::Tool& tool) { DoToolBar(tool.key); });
  });
  addTool({.key = "open", .caption = kind.reading, .icon = "refresh"}, Right::Print, [this] { read(); });
}

void OverviewFrame::finishTools() {
  // clang-format off
  static const ToolOf<OverviewFrame> kTools[] = {
      {"excel",   "Chuyển sang excel",    "excel",    Right::Print, &OverviewFrame::exportSheet, true},
      {"fix",     "Cố định tại cột này",  "lock",     Right::Print, &OverviewFrame::freeze,      true},
      {"an",      "Ẩn dòng đã chọn",      "eye-off",  Right::Print, &OverviewFrame::hideRows,    true},
      {"hien",    "Hiện tất cả các dòng", "eye",      Right::Print, &OverviewFrame::showRows},
      {"anc",     "Ẩn cột đã chọn",       "left",     Right::Print, &OverviewFrame::hideColumns, true},
      {"hienc",   "Hiện tất cả các cột",  "right",    Right::Print, &OverviewFrame::showColumns},
      {"add",     "Thêm dòng cuối cùng",  "add",      Right::Print, &OverviewFrame::addLastRow,  true},
      {"tuychon", "Tùy chọn in",          "settings", Right::Print, &OverviewFrame::editPrintOptions},
      {"in",      "In danh sách",         "print",    Right::Print, &OverviewFrame::printSheet},
  };
  // clang-format on
  setTools(kTools);
}

void OverviewFrame::showLatestTerm() {
  if (chooseLatestPeriod(*cboHK_, class_)) safely([this] { choosePeriod(); });
}

void OverviewFrame::choosePeriod() {
  grid_->setColumns({});
  periodChanged();
  may(Right::Print) ? read() : grid_->setTitle("Bạn không có quyền xem.");
}

void OverviewFrame::read() {
  followResults([this] {
    grid_->clear();
    Loaddiem();
    for (int row = 0; row < addedRows_; ++row) grid_->setRowHeight(grid_->addRow(), height_->value());
    if (frozen_) grid_->setFrozen(frozen_->first, frozen_->second);
  });
  addedRows_ = 0;
  frozen_.reset();
  Loaddiem();
}

std::optional<Period> OverviewFrame::chosenPeriod() const { return periodIn(*cboHK_); }

// --- What is kept ----------------------------------------------------------------------------------------

QString OverviewFrame::kept(const QString& key, const QString& preset) {
  return GetConfig(key, preset, Scope::User);
}

void OverviewFrame::keep(const QString& key, const QString& value, const QString& preset) const {
  if (kept(key, preset) == value) return;
  if (may(Right::Edit)) SetPaperText(key, value, preset);
  // Also for somebody who has a choice of his own from before he got that right.
  if (kept(key, preset) != value) SetConfig(key, value, {}, Scope::User);
}

void OverviewFrame::keepSizes() const {
  keep(kWidthKey + kind_.sizesKey, QString::number(width_->value()), QString::number(kind_.width));
  keep(kHeightKey + kind_.sizesKey, QString::number(height_->value()), QString::number(kind_.height));
}

void OverviewFrame::closeEvent(QCloseEvent* event) {
  safely([this] {
    keepSizes();
    keepTexts();
  });
  StudentListWindow::closeEvent(event);
}

QString OverviewFrame::printOptionsFile() const { return sys::appFolder() + kind_.printOptions; }

ReportTemplate OverviewFrame::printOptions() const {
  return LoadPrintSetup(printOptionsFile(), usualOptions());
}

void OverviewFrame::editPrintOptions() {
  udeRptOption_mst dialog(printOptionsFile(), usualOptions());
  ui::dialogs().run(dialog);
}

// --- Writing the sheet -----------------------------------------------------------------------------------

void OverviewFrame::beginSheet(const QList<int>& widths, int rows) {
  QList<grid::Column> columns;
  for (const int width : widths) {
    columns << grid::Column(QString::number(columns.size() + 1), {}, width, grid::Cell::Text, grid::Centred);
    const int number = int(columns.size());
    columns.last().hidden = number <= grid_->columnCount() && grid_->columnAt(number).hidden;
  }
  grid_->setColumns(columns);
  grid_->setHeaderHeight(kHandles);
  grid_->setRowCount(rows);
}

void OverviewFrame::PutTitleCell(const grid::Grid::Range& cells, const QString& text, const Look& look) {
  if (cells.bottom > cells.top || cells.right > cells.left)
    grid_->merge(cells.top, cells.left, cells.bottom - cells.top + 1, cells.right - cells.left + 1);
  grid_->setText(cells.top, cells.left, text);
  if (look.align != grid::Align::Centre) grid_->setCellAlign(cells.top, cells.left, look.align);
  if (look.back.isValid()) grid_->setCellColours(cells.top, cells.left, look.back);
  if (look.size == 0 && !look.bold && !look.italic && !look.underline) return;
  QFont font = grid_->font();
  if (look.size > 0) font.setPointSizeF(look.size);
  font.setBold(look.bold);
  font.setItalic(look.italic);
  font.setUnderline(look.underline);
  grid_->setCellFont(cells.top, cells.left, font);
}

void OverviewFrame::drawLines(const grid::Grid::Range& cells, Qt::Edges edges, grid::Border border) {
  for (int row = cells.top; row <= cells.bottom; ++row)
    for (int column = cells.left; column <= cells.right; ++column)
      grid_->setBorder(row, column, edges, border);
}

void OverviewFrame::drawTable(const grid::Grid::Range& cells) {
  drawLines(cells, Qt::LeftEdge | Qt::TopEdge | Qt::RightEdge | Qt::BottomEdge, grid::Border::Thin);
}

QStringList OverviewFrame::studentCaptions() {
  return {"TT", studentColumns()[1].caption, "Họ và Tên", "Ngày sinh", "Nơi sinh"};
}

void OverviewFrame::putStudent(int row, int number, const ListedStudent& student) {
  grid_->setRowKey(row, student.code);
  put(row, 1, QString::number(number), {});
  put(row, 2, student.number, {});
  put(row, 3, student.name, {.align = grid::Align::Left});
  put(row, 4, student.birthDate, {});
  put(row, 5, GetTenDiaPhuong(student.birthplace), {.align = grid::Align::Left});
}

// --- Tools -----------------------------------------------------------------------------------------------

void OverviewFrame::requireSheet() const {
  if (grid_->rowCount() == 0) throw Refusal("Chọn học kỳ và đọc bảng điểm trước.");
}

void OverviewFrame::exportSheet() {
  requireSheet();
  const QString path = askForWorkbook();
  if (!path.isEmpty()) ExportSheetToExcel(*grid_, shape(), printOptions(), path);
}

void OverviewFrame::printSheet() {
  requireSheet();
  SheetShape sheet = shape();
  if (sheet.titles.isEmpty() && sheet.firstHeading == 1)  // else nothing on the paper says whose it is
    sheet.titles << QString(kind_.caption).toUpper() + " - " + GetThongTinLop(class_).name + " - " +
                        cboHK_->current().text.trimmed();
  rptSheet paper(*grid_, sheet, printOptions());
  paper.title = windowTitle();
  ShowPrintout({paper.run()});
}

void OverviewFrame::freeze() {
  const SheetShape sheet = shape();
  frozen_.emplace(sheet.firstHeading == 1 ? sheet.lastHeading : 0, grid_->selection().left);
  grid_->setFrozen(frozen_->first, frozen_->second);
}

void OverviewFrame::hideRows() {
  const grid::Grid::Loading loading(*grid_);
  for (const int row : chosenRows(*grid_)) grid_->setRowVisible(row, false);
}

void OverviewFrame::showRows() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, true);
}

void OverviewFrame::hideColumns() {
  chosenRow(*grid_);
  const grid::Grid::Range selected = grid_->selection();
  const grid::Grid::Loading loading(*grid_);
  for (int column = selected.left; column <= selected.right; ++column) chooseColumn(*grid_, column, false);
}

void OverviewFrame::showColumns() {
  const grid::Grid::Loading loading(*grid_);
  for (int column = 1; column <= grid_->columnCount(); ++column) chooseColumn(*grid_, column, true);
}

void OverviewFrame::addLastRow() {
  requireSheet();
  grid_->setRowHeight(grid_->addRow(), height_->value());
  ++addedRows_;
}

}  // namespace transcripts
