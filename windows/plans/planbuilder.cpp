#include "windows/plans/planbuilder.h"

#include <QCheckBox>
#include <QLineEdit>

#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "rules/plans/planbuilding.h"
#include "rules/plans/planchoices.h"
#include "system/clock.h"
#include "windows/plans/cells.h"

using grid::Cell;
using namespace plans;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",    "TT",               30,  Cell::RowNumber},
    {"kh",    "Kế hoạch đào tạo", 380, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"ngay",  "Ngày bắt đầu",     105, Cell::Date},
    {"ngay1", "Ngày kết thúc",    105, Cell::Date},
};
// clang-format on

constexpr int kYearsAround = 5, kTerms = 5;

}  // namespace

// clang-format off
const ToolOf<udeListKH_Build> udeListKH_Build::kTools[] = {
    {"new",   "Tạo KH", "add",    Right::Edit,   &udeListKH_Build::build,     false, "Đăng ký thêm kế hoạch mới"},
    {"save",  "Lưu",    "save",   Right::Edit,   &udeListKH_Build::saveHeads, false, "Xác lập điều kiện đăng ký học phần"},
    {"del",   "Xóa",    "delete", Right::Delete, &udeListKH_Build::remove,    false, "Xóa kế hoạch"},
    {"close", "Xong",   "close",  Right::None,   &udeListKH_Build::finish,    true,  "Đóng cửa sổ"},
};
// clang-format on

udeListKH_Build::udeListKH_Build()
    : ChildWindow("Danh mục kế hoạch đào tạo", GetRight(kPlanRights)),
      years_(new ui::ComboList),
      terms_(new ui::ComboList),
      fromCurricula_(new QCheckBox("Tự động tạo kế hoạch theo Khung chương trình")),
      note_(new QLineEdit),
      grid_(addGrid("udeListKH_Build", kColumns)) {
  setTools(kTools);
  years_->setObjectName("cboNam");
  years_->setItems(schoolYearItems(sys::today().year() - kYearsAround, sys::today().year() + kYearsAround));
  terms_->setObjectName("cboHK");
  terms_->setItems(countedItems(kTerms));
  auto* systems = new ui::ComboList;
  systems->setItems(systemItems());
  note_->setObjectName("note");
  note_->setMaxLength(250);
  note_->setMinimumWidth(note_->fontMetrics().averageCharWidth() * 36);
  note_->setReadOnly(!may(Right::Edit));
  addChoices({{"Năm học:", years_}, {"Học kỳ:", terms_}, {"Hệ ĐT:", systems}});
  addChoices({{"Ghi chú", note_}, {"", fromCurricula_}});
  setContent(grid_);
  resize(grid_->fontMetrics().averageCharWidth() * 110, grid_->fontMetrics().height() * 28);
  countEntry(*note_);
  connect(grid_, &grid::Grid::currentChanged, this, &udeListKH_Build::showNote);
  LoadKeHoachDaotao(planAt(sys::today()).code);
}

void udeListKH_Build::LoadKeHoachDaotao(const QString& current) {
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    heads_.clear();
    for (const PlanHead& head : planHeads()) {
      heads_.insert(head.code, head);
      const int row = grid_->addRow(head.code);
      if (head.code.size() != kPlanCode) continue;
      grid_->setText(row, "kh",
                     "Học kỳ " + head.term() + " - năm học " + head.schoolYear() +
                         (head.note.isEmpty() ? "" : " (" + head.note + ')'));
      grid_->setText(row, "ngay", dateText(head.begins));
      grid_->setText(row, "ngay1", dateText(head.ends));
    }
    grid_->numberRows();
  }
  notes_.clear();
  shown_.clear();
  if (const int row = grid_->findRow(current)) grid_->setCurrentCell(row, "ngay");
  showNote(grid_->currentRow());
  setChanged(false);
}

/// What is typed there belongs to its row, and waits with the row's dates to be saved.
void udeListKH_Build::showNote(int row) {
  if (grid_->rowKey(row) == shown_) return;
  keepNote();
  shown_ = grid_->rowKey(row);
  note_->setText(notes_.value(shown_, heads_.value(shown_).note));
  entryShown();
}

void udeListKH_Build::keepNote() {
  if (!isEntryChanged()) return;
  notes_[shown_] = note_->text();
  setChanged(true);
}

void udeListKH_Build::build() {
  const QString plan = GetIdCodeKeHoach(years_->currentNumber(), terms_->currentNumber());
  const QString note = isEntryChanged() ? note_->text() : QString();  // else it is the open plan's own
  if (!AskYesNo("Chắc chắn lập kế hoạch đào tạo mới theo các điều kiện đã xác lập?")) return;
  note_->setText(notes_.value(shown_, heads_.value(shown_).note));  // what was typed is the new plan's
  if (!mayLeaveRows()) return;
  Lapkehoach(plan, note, fromCurricula_->isChecked());
  LoadKeHoachDaotao(plan);
  grid_->setFocus();  // the dates come next
  ShowInfoMsg("Kế hoạch theo các điều kiện đã chọn đã lập xong");
}

bool udeListKH_Build::save() {
  keepNote();
  QList<Edited<PlanHead>> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    Edited<PlanHead> edit{heads_[grid_->rowKey(row)], heads_[grid_->rowKey(row)]};
    if (grid_->isRowChanged(row)) {
      edit.now.begins = dateIn(grid_->text(row, "ngay"));
      edit.now.ends = dateIn(grid_->text(row, "ngay1"));
    }
    edit.now.note = notes_.value(edit.seen.code, edit.seen.note);
    if (row == grid_->currentRow() || edit.now != edit.seen) edits += edit;
  }
  QString told;
  storeAndShow(
      edits, [&] { told = savePlanHeads(edits); },
      [&](qsizetype i) {
        const auto& [seen, now] = edits[i];
        const int row = grid_->findRow(now.code);
        heads_.insert(now.code, seen);
        grid_->setText(row, "ngay", dateText(now.begins));
        grid_->setText(row, "ngay1", dateText(now.ends));
        if (notes_.contains(now.code)) notes_[now.code] = now.note;
        if (row == grid_->currentRow()) note_->setText(now.note);
      });
  LoadKeHoachDaotao(grid_->rowKey(grid_->currentRow()));
  if (!told.isEmpty()) ShowInfoMsg(told);
  return true;
}

void udeListKH_Build::remove() {
  const int row = grid_->currentRow();
  if (!row) throw Refusal("Phải chọn dòng kế hoạch cần xóa");
  if (!AskLoss("Xóa tất cả dữ liệu của kế hoạch đã tạo. \nChắc chắn xóa kế hoạch đào tạo '" +
               grid_->text(row, "kh") + "' ?"))
    return;
  XoaKeHoach(grid_->rowKey(row));
  grid_->removeRow(row);
  grid_->numberRows();
  showNote(grid_->currentRow());
}
