#include "windows/admissions/detailpanel.h"

#include <QPushButton>
#include <QVBoxLayout>

#include "rules/admissions/applicants.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordnews.h"
#include "rules/records/personalrecord.h"
#include "widgets/icons.h"
#include "windows/shared/fields/recordsheet.h"

namespace {

const grid::Column kColumns[] = {
    {"tt", "Thông tin", 150, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"nd", "Nội dung", 200, grid::Cell::Text, grid::Left},
};

}  // namespace

std::span<const grid::Column> DetailPanel::columns() { return kColumns; }

DetailPanel::DetailPanel(grid::Grid& grid) : grid_(grid), sheet_(new RecordSheet(grid, true)) {
  auto* save = new QPushButton(ui::icon("save"), "Lưu hồ sơ");
  save->setEnabled(grid.isEditable());
  connect(save, &QPushButton::clicked, this, &DetailPanel::saveWanted);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins(0, 0, 0, 4);
  column->addWidget(&grid, 1);
  column->addWidget(save, 0, Qt::AlignHCenter);
}

bool DetailPanel::isReserved() const {
  return !record_.isEmpty() && record_.first().text("Hoten").trimmed().isEmpty();
}

bool DetailPanel::hasChanges() const {
  for (int row = 1; row <= grid_.rowCount(); ++row)
    if (grid_.isRowChanged(row)) return true;
  return false;
}

void DetailPanel::LoadDetail(const QString& applicant) {
  record_ = applicant.isEmpty() ? sql::Recordset() : records::loadRecord(applicant);
  code_ = applicant;
  sheet_->show(records::kStudentTable, record_);
  grid_.setTitle(record_.isEmpty() ? QString() : record_.first().text("Hoten"));
}

void DetailPanel::letGoOfWhoIsGone() {
  if (!hasChanges()) return;
  const sql::Recordset stored = records::loadRecord(code_);
  if (!stored.isEmpty() && stored.first()["ID"] == record_.first()["ID"]) return;
  const QString name = isReserved() ? code_ : record_.first().text("Hoten");
  LoadDetail({});
  emit saved();
  ShowInfoMsg("Đã bị xóa hoặc chuyển đi: " + name);
}

void DetailPanel::SaveDetail() {
  letGoOfWhoIsGone();
  if (!hasChanges()) return;
  // Nobody else saw the reserved record; what changed in it since then came with the list's row.
  if (isReserved()) record_ = records::loadRecord(code_);
  try {
    admissions::saveApplicant(record_.first(), sheet_->changedValues());
  } catch (const Overtaken&) {
    sheet_->readAgain(record_, code_);
    throw;
  }
  LoadDetail(code_);
  emit recordNews().studentChanged(code_);
  emit saved();
}
