#include "windows/lists/menu/gridmenu.h"

#include <QClipboard>
#include <QCursor>
#include <QGuiApplication>
#include <QPointer>
#include <QRegularExpression>

#include "grid/listing.h"
#include "reportlib/core/gridreport.h"
#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "windows/base/chosencolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/menu/columnstatistics.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/lists/menu/gridcolumns.h"
#include "windows/lists/menu/gridfilter.h"
#include "windows/lists/menu/gridfind.h"
#include "windows/lists/menu/gridsort.h"
#include "windows/printing/reportoptions.h"
#include "windows/printing/showreport.h"

using namespace lists;

namespace {

/// The grid of the last right click.
struct Chosen {
  QPointer<grid::Grid> grid;
  int column = 0;
  int rights = 0;
  QString window;
} chosen;

const QString kPromptTitle = "Lưới dữ liệu";

std::optional<int> askNumber(const QString& prompt, int preset, int least, int most) {
  const auto typed = ui::dialogs().input(kPromptTitle, prompt, QString::number(preset));
  if (!typed) return {};
  bool isNumber = false;
  const int number = typed->trimmed().toInt(&isNumber);
  if (isNumber && number >= least && number <= most) return number;
  ShowInfoMsg(QString("Phải nhập số từ %1 đến %2.").arg(least).arg(most));
  return {};
}

void filter(grid::Grid& grid) {
  GridFilter window(grid, chosen.column);
  if (ui::dialogs().run(window)) filterRows(grid, chosen.column, window.kept());
}

void find(grid::Grid& grid) {
  auto* window = grid.findChild<GridFind*>();
  if (!window) window = new GridFind(grid);
  window->show();
  window->activateWindow();
}

void sort(grid::Grid& grid) {
  GridSort window(grid, chosen.column);
  if (!ui::dialogs().run(window)) return;
  const bool counted = countsRows(grid);
  grid.sort(window.keys());
  countAnew(grid, counted);
}

/// Commands that write many cells ask first where nothing tells how far they shall go.
QString unlessSelected(const grid::Grid& grid, const QString& question) {
  chosenRow(grid);
  const grid::Grid::Range range = grid.selection();
  return range.top == range.bottom ? question : QString();
}

void copyToRowsBelow(grid::Grid& grid) {
  copyDown(grid, unlessSelected(grid, "Copy nội dung ô đang chọn xuống tất cả các dòng dưới?"));
}
void numberRowsBelow(grid::Grid& grid) {
  numberDown(grid, unlessSelected(grid, "Đánh số tăng dần từ ô đang chọn đến hết danh sách?"));
}

void copyToClipboard(grid::Grid& grid) {
  const grid::Grid::Range range = grid.selection();
  if (range.top != range.bottom || range.left != range.right) return grid.copySelection();
  QGuiApplication::clipboard()->setMimeData(copiedGrid(grid));
}

void hideColumn(grid::Grid& grid) { chooseColumn(grid, chosen.column, false); }

void hideRows(grid::Grid& grid) {
  const bool counted = countsRows(grid);
  const grid::Grid::Loading loading(grid);
  for (const int row : chosenRows(grid)) grid.setRowVisible(row, false);
  countAnew(grid, counted);
}

void showHidden(grid::Grid& grid) { showAll(grid); }

void chooseColumns(grid::Grid& grid) {
  GridColumns window(grid, chosen.window);
  if (ui::dialogs().run(window)) window.apply();
}

void askColumnWidth(grid::Grid& grid) {
  const auto width =
      askNumber("Độ rộng cột (0: vừa với nội dung)", grid.columnAt(chosen.column).width, 0, 2000);
  if (!width) return;
  const grid::Grid::Range range = grid.selection();
  const int first = grid.visualColumn(range.left), last = grid.visualColumn(range.right);
  const int clicked = grid.visualColumn(chosen.column);
  // A click outside the selection means the clicked column alone.
  const bool inSelection = !range.isEmpty() && clicked >= first && clicked <= last;
  for (const int column : shownColumns(grid)) {
    const int place = grid.visualColumn(column);
    if (inSelection ? place < first || place > last : column != chosen.column) continue;
    if (*width == 0)
      grid.fitColumn(column);
    else
      grid.changeColumn(column, [&](grid::Column& changed) { changed.width = *width; });
  }
}

void askRowHeight(grid::Grid& grid) {
  const auto height =
      askNumber("Độ cao dòng (0: vừa với nội dung)", grid.rowHeight(std::max(1, grid.currentRow())), 0, 1000);
  if (!height) return;
  const grid::Grid::Range range = grid.selection();
  const bool all = range.top == range.bottom;
  const grid::Grid::Loading loading(grid);
  for (int row = all ? 1 : range.top; row <= (all ? grid.rowCount() : range.bottom); ++row)
    *height == 0 ? grid.fitRow(row) : grid.setRowHeight(row, *height);
}

void askFontSize(grid::Grid& grid) {
  QFont font = grid.font();
  const auto size = askNumber("Cỡ chữ", font.pointSize() > 0 ? font.pointSize() : 10, 5, 40);
  if (!size) return;
  font.setPointSize(*size);
  grid.setFont(font);
}

void chooseColour(grid::Grid& grid) {
  chosenRow(grid);
  const grid::Grid::Range range = grid.selection();
  const auto colour = ui::dialogs().chooseColour(grid.cellBack(range.top, range.left));
  if (!colour) return;
  for (const int column : selectedColumns(grid))
    for (const int row : grid.selectedRows())
      grid.setCellColours(row, column, *colour, grid.cellFore(row, column));
}

void switchLines(grid::Grid& grid) { grid.setVerticalLines(!grid.hasVerticalLines()); }

void countColumn(grid::Grid& grid) {
  Sheet_TK window(grid, chosen.column, allows(chosen.rights, Right::Print));
  ui::dialogs().run(window);
}

void exportGrid(grid::Grid& grid) {
  QString name = windowCaption(grid);
  if (name.isEmpty()) name = grid.layoutName();
  name.replace(QRegularExpression("[\\\\/:*?\"<>|\\s]+"), " ");
  const QString path =
      ui::dialogs().saveFile("Chuyển sang Excel", gridFileFilter(), name.trimmed() + ".xlsx");
  if (path.isEmpty()) return;
  saveGridFile(grid, path);
  if (AskYesNo("Đã ghi xong. Mở tệp ra xem?") && !sys::openExternally(path))
    ShowInfoMsg("Máy này chưa có chương trình để mở tệp đó.");
}

void saveLayout(grid::Grid& grid) {
  if (grid.layoutName().isEmpty()) return ShowInfoMsg("Lưới này không có tên để lưu định dạng.");
  KeepGridLayout(grid);
  KeepColVisibility(grid, chosen.window);
  ShowInfoMsg("Đã lưu định dạng lưới.");
}

void reportOptions(grid::Grid& grid) {
  if (grid.layoutName().isEmpty()) return ShowInfoMsg("Lưới này không có tên để lưu mẫu báo cáo.");
  udeRptOption window(gridTemplateFile(grid), grid.layoutName(), usualLayout(grid));
  ui::dialogs().run(window);
}

/// With its title, without which a curriculum on paper doesn't say whose it is.
void print(grid::Grid& grid) {
  const bool isBare = grid.printInfo() == "NOHEADER";
  ShowReport(grid, {.rptHeaderCenter = isBare ? QString() : grid.title()});
}

struct MenuItem {
  const char* key;
  const char* caption;
  const char* icon;
  int rights;
  void (*run)(grid::Grid&);
  bool separatorBefore = false;
  bool writes = false;  ///< only where the user may edit the grid
};

// clang-format off
const MenuItem kMenu[] = {
    {"g_loccot",    "Lọc theo cột",             "filter",   Right::None,  filter},
    {"g_find",      "Tìm",                      "search",   Right::None,  find},
    {"g_sapxep",    "Sắp xếp",                  "sort",     Right::None,  sort},
    {"g_copy",      "Copy xuống các dòng dưới", "down",     Right::None,  copyToRowsBelow, true, true},
    {"g_tang",      "Đánh số tăng dần",         "list",     Right::None,  numberRowsBelow, false, true},
    {"g_clipboard", "Copy vào Clipboard",       "copy",     Right::Print, copyToClipboard},
    {"g_hide",      "Ẩn cột",                   "eye-off",  Right::None,  hideColumn, true},
    {"g_an",        "Ẩn dòng",                  "eye-off",  Right::None,  hideRows},
    {"g_show",      "Hiện lại",                 "eye",      Right::None,  showHidden},
    {"g_cot",       "Chọn cột",                 "check",    Right::None,  chooseColumns},
    {"g_rong",      "Độ rộng cột",              "",         Right::None,  askColumnWidth, true},
    {"g_dong",      "Độ cao dòng",              "",         Right::None,  askRowHeight},
    {"g_font",      "Cỡ chữ",                   "",         Right::None,  askFontSize},
    {"g_mau",       "Màu",                      "",         Right::None,  chooseColour},
    {"g_vert",      "Đường kẻ dọc",             "",         Right::None,  switchLines},
    {"g_tk",        "Thống kê",                 "chart",    Right::None,  countColumn, true},
    {"g_excel",     "Chuyển sang Excel",        "excel",    Right::Print, exportGrid},
    {"g_save",      "Lưu định dạng lưới",       "save",     Right::None,  saveLayout},
    {"g_option",    "Tuỳ chọn báo cáo",         "settings", Right::None,  reportOptions},
    {"g_print",     "In",                       "print",    Right::Print, print},
};
// clang-format on

bool mayRun(const MenuItem& item, const grid::Grid& grid, int rights) {
  return allows(rights, item.rights) && (!item.writes || grid.isEditable());
}

}  // namespace

QList<ui::Tool> lists::gridMenuTools(const GridMenuCall& call) {
  QList<ui::Tool> tools;
  for (const MenuItem& item : kMenu) {
    if (item.separatorBefore) tools.append({.kind = ui::Tool::Kind::Separator});
    const bool isSwitch = item.run == switchLines;
    tools.append({.kind = isSwitch ? ui::Tool::Kind::Tick : ui::Tool::Kind::Button,
                  .key = item.key,
                  .caption = item.caption,
                  .icon = item.icon,
                  .enabled = mayRun(item, call.grid, call.rights),
                  .ticked = isSwitch && call.grid.hasVerticalLines()});
  }
  return tools;
}

namespace {
void remember(const GridMenuCall& call) {
  int column = call.column > 0 ? call.column : call.grid.currentColumn();
  if (column == 0) column = shownColumns(call.grid).value(0);  // an empty list can be printed, too
  chosen = {&call.grid, column, call.rights, call.window};
}
}  // namespace

void RunGridMenu(const GridMenuCall& call, const QString& key) {
  remember(call);
  DoGridMenu(key);
}

void CheckGridMenu(const GridMenuCall& call) {
  remember(call);
  QList<ui::Tool> tools = call.tools;
  constexpr int kMostBesideOwn = 14;  // with more, the menu is higher than a small screen
  if (tools.size() > kMostBesideOwn)
    tools = {{.kind = ui::Tool::Kind::Menu, .caption = "Chức năng", .tools = call.tools}};
  if (!tools.isEmpty()) tools.append({.kind = ui::Tool::Kind::Separator});
  tools += gridMenuTools(call);
  ui::CommandBar::popup(tools, call.at, [run = call.runTool](const ui::Tool& tool) {
    if (tool.key.startsWith("g_"))
      DoGridMenu(tool.key);
    else
      run(tool.key);
  });
}

void CheckGridMenu(grid::Grid& grid, int column, int rights, const QString& window) {
  CheckGridMenu({.grid = grid, .column = column, .rights = rights, .window = window, .at = QCursor::pos()});
}

void DoGridMenu(const QString& key) {
  const auto item = std::ranges::find(kMenu, key, &MenuItem::key);
  if (item == std::end(kMenu) || !chosen.grid || chosen.column == 0) return;
  if (!mayRun(*item, *chosen.grid, chosen.rights)) return ShowNoRightMsg();
  const QString window = windowCaption(*chosen.grid);
  WriteAudit((window.isEmpty() ? "Chương trình chính" : window) + " -> " + item->caption);
  guarded(key + "-DoGridMenu", [&] { item->run(*chosen.grid); });
}
