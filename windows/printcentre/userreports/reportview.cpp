#include "windows/printcentre/userreports/reportview.h"

#include <QCheckBox>
#include <QFileInfo>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "windows/lists/headingrows.h"
#include "windows/printing/showreport.h"

using namespace printcentre;
using grid::Cell;

namespace {

constexpr char kCode[] = "hoso_masogoc", kName[] = "hoso_hoten";

QString keyOf(const ReportColumn& column) { return column.table + '_' + column.field; }

}  // namespace

// clang-format off
const ToolOf<ReportView> ReportView::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",                "refresh", Right::None,  &ReportView::load},
    {"view",    "Xem trang in",                   "print",   Right::Print, &ReportView::print, true},
    {"save",    "Lưu kích thước các cột báo cáo", "save",    Right::Edit,  &ReportView::saveWidths, true},
};
// clang-format on

ReportView::ReportView(const QString& ReportFile)
    : ChildWindow("Dữ liệu báo cáo", GetRight(kUserReports)),
      path_(ReportFile),
      byTree_(new QCheckBox("Lọc dữ liệu theo hệ thống tổ chức đào tạo")) {
  setTools(kTools);
  addChoices({{{}, byTree_}});
  grid_ = addGrid({}, {});
  // Each report keeps its own columns, under names that have room for 250 characters.
  grid_->setObjectName(QFileInfo(path_).completeBaseName().left(100));
  grid_->setEditable(false);
  setContent(grid_);
  connect(byTree_, &QCheckBox::clicked, this, [this] { DoToolBar("refresh"); });
  load();
}

/// What the codes begin with.
QString ReportView::node() const {
  if (!byTree_->isChecked()) return {};
  const TreeChoice chosen = currentChoice();
  if (chosen.kind == "ro") return chosen.code.left(1);
  if (chosen.kind == "ko") return chosen.code.left(kUnitCode);
  if (chosen.kind == "lo" && report_.ofStudents) return chosen.code;
  throw Refusal("Phải xác định trường, khoa (hoặc lớp đối với sinh viên) cụ thể trên cây tổ chức");
}

void ReportView::load() {
  report_ = LoadCustRep(path_);
  const QList<ReportRow> rows = RunReport(report_, node());

  const grid::Grid::Loading loading(*grid_);
  layOut();
  QString group;
  int persons = 0;
  for (const ReportRow& one : rows) {
    if (report_.grouped && std::exchange(group, one.group) != one.group) addGroup(group);
    const int row = grid_->addRow(one.code);
    // Further rows stand beside the person's first: below it, they would make a group's heading of it.
    grid_->setRowLevel(row, report_.grouped * grid::Group1);
    if (!one.further) grid_->setText(row, "~tt", QString::number(++persons));
    grid_->setText(row, kCode, one.code);
    grid_->setText(row, kName, one.name);
    for (int i = 0; i < one.cells.size(); ++i) {
      const ReportColumn& column = report_.columns[i];
      grid_->setText(row, keyOf(column), one.cells[i]);
      if (column.font) grid_->setCellFont(row, keyOf(column), *column.font);
    }
  }
  for (int column = 1; column <= grid_->columnCount(); ++column) {
    if (column <= report_.widths.size())
      grid_->changeColumn(column, [&](grid::Column& one) { one.width = report_.widths[column - 1]; });
    else if (grid_->columnAt(column).key != "~gc")
      grid_->fitColumn(column);
  }
}

void ReportView::layOut() {
  constexpr grid::Trait kAlignments[] = {grid::Left, grid::Right, grid::Centred};  // as `Alignment`
  const QList<FieldGroup> fields = reportFields(report_.ofStudents);
  QList<grid::Column> columns;
  if (report_.numbered) columns.append({"~tt", "TT", 30, Cell::Text, grid::Centred});
  columns.append({kCode, "Mã HS", 110});
  columns.append({kName, "Họ và Tên", 170});
  for (const ReportColumn& column : report_.columns) {
    if (!column.shown) continue;
    if (fieldKind(fieldOf(column, fields).kind) == FieldKind::Tick)
      columns.append({keyOf(column), column.caption, 90, Cell::Check});
    else
      columns.append({keyOf(column), column.caption, 90, Cell::Text, kAlignments[int(column.alignment)]});
  }
  if (report_.withNotes) columns.append({"~gc", "Ghi chú", 100});
  setColumns(*grid_, columns);
  grid_->setWindowTitle(report_.title);
}

void ReportView::addGroup(const QString& code) {
  const int row = addHeadingRow(*grid_, grid::Heading);
  grid_->setText(row, "~tt", "***");
  grid_->setText(row, kCode, code);
  grid_->setText(row, kName, report_.ofStudents ? GetThongTinLop(code).name : GetTenDV(code));
}

void ReportView::print() {
  const auto asLines = [](QString text) { return text.replace('\n', '|'); };
  ShowReport(*grid_,
             {.usualTitle = report_.title.toUpper(),
              .rptFieldHead = asLines(report_.header),
              .rptFieldFoot = asLines(report_.footer)},
             templateOf(path_));
}

/// Into the file as it is now, which the wizard may have changed meanwhile.
void ReportView::saveWidths() {
  UserReport stored = LoadCustRep(path_);
  if (stored.columns != report_.columns || stored.numbered != report_.numbered)
    throw Refusal("Báo cáo vừa được hiệu chỉnh. Hãy đọc lại dữ liệu trước.");
  stored.widths.clear();
  for (int column = 1; column <= grid_->columnCount(); ++column)
    stored.widths += grid_->columnAt(column).width;
  SaveCustRep(path_, stored);
}
