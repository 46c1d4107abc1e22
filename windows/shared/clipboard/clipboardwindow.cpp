#include "windows/shared/clipboard/clipboardwindow.h"

#include <QHBoxLayout>
#include <QRadioButton>

#include "grid/listing.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/records/cliprecords.h"
#include "widgets/progress.h"
#include "windows/base/commands.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

using clipboard::Records;
using records::ClipRecord;

namespace {

constexpr char kPrintCentre[] = "rep_rpt", kRecord[] = "udeHoso";
constexpr int kFixedColumns = 3;  // before those of the record's fields

}  // namespace

// clang-format off
const ToolOf<udeClipboard> udeClipboard::kTools[] = {
    {"in",      "In Mẫu biểu",              "print",   Right::None, &udeClipboard::print},
    {"edit",    "Xem - Hiệu chỉnh hồ sơ",   "edit",    Right::None, &udeClipboard::openRecord},
    {"del",     "Loại bỏ hồ sơ",            "delete",  Right::None, &udeClipboard::drop, true},
    {"delall",  "Loại bỏ tất cả hồ sơ",     "clear",   Right::None, &udeClipboard::dropAll},
    {"refresh", "Đọc lại dữ liệu",          "refresh", Right::None, &udeClipboard::load, true},
};
// clang-format on

udeClipboard::udeClipboard()
    : ChildWindow("Clipboard", Right::None),
      students_(new QRadioButton("Sinh viên")),
      staff_(new QRadioButton("Giảng viên")) {
  setTools(kTools);
  auto* kinds = new QWidget;
  auto* line = new QHBoxLayout(kinds);
  line->addWidget(students_);
  line->addWidget(staff_);
  line->addStretch();
  students_->setChecked(true);
  connect(students_, &QRadioButton::clicked, this, [this] { show(Records::Students); });
  connect(staff_, &QRadioButton::clicked, this, [this] { show(Records::Staff); });
  layout()->addWidget(kinds);
  grid_ = addGrid({}, {});
  grid_->setEditable(false);
  grid_->showWhole({"Hoten", "diaChi"});
  connect(grid_, &grid::Grid::activated, this, [this] { DoToolBar("edit"); });
  setContent(grid_);
  load();
}

QStringList& udeClipboard::codes() const { return kind_ == Records::Students ? gClipSV : gClipGV; }

void udeClipboard::show(Records kind) {
  kind_ = kind;
  (kind == Records::Students ? students_ : staff_)->setChecked(true);
  guarded("udeClipboard-load", [&] { load(); });
}

void udeClipboard::load() {
  // The list is the user's own; whether it may be copied and printed is a right of the lists it was gathered
  // from.
  setRights(GetRight(kind_ == Records::Students ? "ql_sv" : "ql_canbo") & Right::Print);
  grid_->setCopyAllowed(may(Right::Print));
  const QList<grid::Column> columns = clipboard::recordColumns(kind_);
  const QString table = clipboard::recordTable(kind_);
  QStringList fields;
  for (const grid::Column& column : columns.mid(kFixedColumns)) fields += column.key;
  const QList<ClipRecord> records = records::clipRecords(table, codes(), fields);
  grid_->setLayoutName(table);
  grid_->setWindowTitle(kind_ == Records::Students ? "Danh sách sinh viên" : "Danh sách giảng viên");
  setColumns(*grid_, columns);

  ui::Progress progress(records.size(), "Danh sách");
  const grid::Grid::Loading loading(*grid_);
  for (const ClipRecord& record : records) {
    const int row = grid_->addRow(record.code);
    grid_->setText(row, "mahs", record.code);
    grid_->setText(row, "lop", record.className);
    for (int i = 0; i < record.values.size(); ++i) {
      const grid::Column& column = columns[i + kFixedColumns];
      showField(*grid_, row, i + kFixedColumns + 1, column.key, column.tag, record.values[i]);
    }
    progress.step();
  }
  grid_->numberRows();
}

void udeClipboard::print() {
  TreeChoice listed;
  QStringList& persons = kind_ == Records::Students ? listed.students : listed.staff;
  persons = shownKeys(*grid_);
  if (persons.isEmpty()) throw Refusal("Clipboard chưa có hồ sơ nào.");
  runCommand(kPrintCentre, listed);
}

void udeClipboard::openRecord() {
  runCommand(kRecord,
             {.kind = kind_ == Records::Students ? "sv" : "gv", .code = grid_->rowKey(chosenRow(*grid_))});
}

void udeClipboard::drop() {
  const QList<int> rows = chosenRows(*grid_);
  QSet<QString> dropped;
  {
    const grid::Grid::Loading loading(*grid_);
    for (auto row = rows.crbegin(); row != rows.crend(); ++row) {
      dropped.insert(grid_->rowKey(*row));
      grid_->removeRow(*row);
    }
    grid_->numberRows();
  }
  codes().removeIf([&](const QString& code) { return dropped.contains(code); });
  LoadClip();
}

void udeClipboard::dropAll() {
  QSet<QString> dropped;
  for (int row = 1; row <= grid_->rowCount(); ++row) dropped.insert(grid_->rowKey(row));
  codes().removeIf([&](const QString& code) { return dropped.contains(code); });
  grid_->clear();
  LoadClip();
}
