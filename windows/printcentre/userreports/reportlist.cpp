#include "windows/printcentre/userreports/reportlist.h"

#include <QFileInfo>

#include "rules/common/messages.h"
#include "windows/printcentre/userreports/reportview.h"
#include "windows/printcentre/userreports/reportwizard.h"

using namespace printcentre;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",  "TT",       30, grid::Cell::RowNumber},
    {"ten",  "Báo cáo", 380, grid::Cell::Text, grid::Locked},
    {"mota", "Mô tả",   480, grid::Cell::Text, grid::Locked},
};

}  // namespace

const ToolOf<udeListBaoCao> udeListBaoCao::kTools[] = {
    {"new",     "Lập báo cáo mới (sinh viên)",  "add",     Right::Edit,   &udeListBaoCao::newOfStudents},
    {"newgv",   "Lập báo cáo mới (giảng viên)", "user",    Right::Edit,   &udeListBaoCao::newOfStaff},
    {"edit",    "Hiệu chỉnh báo cáo",           "edit",    Right::Edit,   &udeListBaoCao::edit, true},
    {"open",    "Xem số liệu và in ấn",         "print",   Right::Print,  &udeListBaoCao::open, true},
    {"del",     "Xóa báo cáo",                  "delete",  Right::Delete, &udeListBaoCao::remove, true},
    {"refresh", "Đọc lại danh sách báo cáo",    "refresh", Right::None,   &udeListBaoCao::load, true},
};
// clang-format on

udeListBaoCao::udeListBaoCao() : ChildWindow("Danh mục báo cáo", GetRight(kUserReports)) {
  setTools(kTools);
  grid_ = addGrid("udecreport", kColumns);
  grid_->setEditable(false);
  connect(grid_, &grid::Grid::activated, this, [this] { DoToolBar("open"); });
  setContent(grid_);
  load();
}

QString udeListBaoCao::chosenFile() const {
  if (grid_->currentRow() == 0) throw Refusal("Chọn một báo cáo trước.");
  return grid_->rowKey(grid_->currentRow());
}

void udeListBaoCao::load() {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const QString& path : reportFiles()) {
    const int row = grid_->addRow(path);
    try {
      const UserReport report = LoadCustRep(path);
      grid_->setText(row, "ten", report.title);
      grid_->setText(row, "mota", report.description);
    } catch (const Refusal&) {
      grid_->setText(row, "ten", QFileInfo(path).fileName() + " (không đọc được)");
      grid_->setRowColours(row, {}, Qt::red);
    }
  }
  grid_->numberRows();
}

void udeListBaoCao::newOfStudents() { startWizard({}, {}); }
void udeListBaoCao::newOfStaff() { startWizard({.ofStudents = false}, {}); }
void udeListBaoCao::edit() { startWizard(LoadCustRep(chosenFile()), chosenFile()); }

void udeListBaoCao::startWizard(const UserReport& report, const QString& path) {
  if (wizard_ && !wizard_->close()) return;
  wizard_ = new ReportWizard(report, path, this);
  connect(wizard_, &ReportWizard::saved, this, [this](const QString& file) {
    load();
    if (const int row = grid_->findRow(file)) grid_->setCurrentCell(row, "ten");
  });
  wizard_->show();
}

void udeListBaoCao::open() {
  auto* view = new ReportView(chosenFile());
  if (view_) view_->close();
  ShowChildForm(view_ = view);
}

void udeListBaoCao::remove() {
  const QString path = chosenFile();
  if (!AskLoss("Chắc chắn xóa tệp báo cáo '" + path + "'")) return;
  deleteReport(path);
  load();
}
