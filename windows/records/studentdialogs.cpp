#include "windows/records/studentdialogs.h"

#include <QDialogButtonBox>

#include "rules/catalog/classplan.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/register/studyregister.h"
#include "rules/records/access.h"
#include "rules/records/exemptions.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/listfonts.h"
#include "windows/lists/menu/gridactions.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kReductionColumns[] = {
    {"~1",     "HK",             50,  Cell::RowNumber, grid::Centred, grid::Back(224, 224, 224), grid::Names(grid::RowName::Title)},
    {"nam",    "Năm học",        80,  Cell::Text, Locked, grid::Centred},
    {"mg",     "Loại miễn giảm", 230, Cell::List},
    {"ghichu", "Ghi chú",        230, Cell::Text, grid::MaxLength(250)},
};
const grid::Column kExemptionColumns[] = {
    {"~tt",      "TT",           32,  Cell::Text,   Locked, grid::Centred, grid::Back(224, 233, 233)},
    {"mahp",     "Mã HP",        70,  Cell::Text,   Locked, grid::Names(grid::RowName::Code)},
    {"tenhp",    "Tên học phần", 240, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"heso",     "DVHT",         48,  Cell::Number, Locked},
    {"lythuyet", "LT",           36,  Cell::Number, Locked},
    {"thuchanh", "TH",           36,  Cell::Number, Locked},
    {"DoAn",     "DA",           36,  Cell::Number, Locked},
    {"BaiTL",    "BTL",          36,  Cell::Check,  Locked},
    {"GhiChu",   "Ghi chú",      100, Cell::Text,   Locked},
    {"MienThi",  "Miễn Thi",     50,  Cell::Check,  grid::Back(192, 192, 192)},
    {"GhiChu1",  "Lý do",        170, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

const QColor kTerm(170, 170, 192);

void showUnit(grid::Grid& grid, int row, const sql::Row& unit) {
  for (const char* text : {"mahp", "tenhp", "GhiChu"}) grid.setText(row, text, unit.text(text));
  for (const char* number : {"heso", "lythuyet", "thuchanh", "DoAn"})
    if (unit.number(number) != 0) grid.setNumber(row, number, unit.number(number));
  grid.setChecked(row, "BaiTL", unit.flag("BaiTL"));
}

}  // namespace

StudentDialog::StudentDialog(const QString& caption, const QString& student, const QString& about,
                             QWidget* parent)
    : QDialog(parent), masv_(student), grid_(new grid::Grid) {
  setWindowTitle(caption);
  const int rights = GetRight(records::kStudentList);
  grid_->setFont(listFont(ListFont::Rows));
  grid_->setTitle(student + " - " + GetHoSoSV(student).name + about);
  grid_->setEditable(allows(rights, Right::Edit));
  grid_->setCopyAllowed(allows(rights, Right::Print));
  auto* buttons = new QDialogButtonBox;
  const auto addButton = [&](const QString& text, bool edits, std::function<void()> run) {
    QPushButton* button = buttons->addButton(text, QDialogButtonBox::ActionRole);
    button->setAutoDefault(false);
    button->setEnabled(!edits || grid_->isEditable());
    connect(button, &QPushButton::clicked, this, [=, this] {
      const auto audit = qScopeGuard([&] { WriteAudit(windowTitle() + " -> " + text); });  // as tools have it
      run();
    });
  };
  addButton("Lưu", true, [this] { isMeant() && SaveData(); });
  addButton("Copy xuống", true, [this] { lists::copyDown(*grid_); });
  addButton("Đóng", false, [this] { reject(); });
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(grid_, 1);
  layout->addWidget(buttons);
}

void StudentDialog::layOut(const QString& layoutName, std::span<const grid::Column> columns) {
  grid_->setLayoutName(layoutName);
  grid_->setColumns(columns);
  LoadGridLayout(*grid_);
  ApplyColCaptions(*grid_, metaObject()->className());
}

QList<int> StudentDialog::changedRows() const {
  QList<int> rows;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowChanged(row)) rows += row;
  return rows;
}

bool StudentDialog::SaveData() {
  const QList<int> rows = changedRows();
  if (!rows.isEmpty() && !guarded(metaObject()->className(), [&] { store(rows); })) return false;
  for (const int row : rows) grid_->setRowChanged(row, false);
  return true;
}

void StudentDialog::reject() {
  grid_->setFocus();  // what is being typed counts
  if (AskSaveChanges(
          !changedRows().isEmpty(), [this] { return SaveData(); }, "Dữ liệu thay đổi, có lưu không?"))
    QDialog::reject();
}

udeCNMien::udeCNMien(const QString& student, QWidget* parent)
    : StudentDialog("Chế độ miễn giảm", student, {}, parent) {
  layOut("udeCNMien", kReductionColumns);
  grid_->setListItems("mg", categoryItems("DO"));
  seen_ = records::reductionsOf({student}).value(student);
  for (int term = 1; term <= GetSoHocKyNganh(student); ++term) {
    const int row = grid_->addRow({}, term);
    grid_->setText(row, "nam", GetNamHocFromMaLop(student, term));
    showReduction(row, seen_.value(term));
  }
  grid_->numberRows();
  grid_->setCurrentCell(runningTermOf(student), "mg");
  resize(fontMetrics().averageCharWidth() * 95, fontMetrics().height() * 20);
}

void udeCNMien::showReduction(int row, const records::Reduction& reduction) {
  grid_->setCell(row, "mg", GetTieuThuc(reduction.group), reduction.group);
  grid_->setText(row, "ghichu", reduction.note);
}

void udeCNMien::store(const QList<int>& changedRows) {
  QList<Edited<records::Reduction>> edits;
  for (const int row : changedRows) {
    const int term = int(grid_->rowId(row));
    edits.append({seen_.value(term), {masv_, term, grid_->code(row, "mg"), grid_->text(row, "ghichu")}});
  }
  storeAndShow(
      edits, [&] { records::saveReductions(records::kStudentList, edits); },
      [&](qsizetype i) {
        seen_[edits[i].now.term] = edits[i].seen;
        showReduction(changedRows[i], edits[i].now);
      });
}

udeMienThi::udeMienThi(const QString& student, QWidget* parent)
    : StudentDialog("Danh sách miễn thi", student, " - " + GetTenNganh(student), parent) {
  layOut("udeMThi", kExemptionColumns);
  const sql::Recordset units = catalog::unitsOfClass(student.left(kClassCode));
  const grades::StudyRegister registered({student});
  for (int term = 1, number = 0, terms = GetSoHocKyNganh(student); term <= terms; ++term) {
    const int heading = grid_->addRow();
    grid_->setText(heading, "tenhp", QString("Học kỳ: %1").arg(term));
    grid_->setRowColours(heading, kTerm);
    grid_->setRowLocked(heading);
    for (const sql::Row unit : units) {
      const QString code = unit.text("mahp").trimmed();
      if (unit.integer("term") != term || grid_->findRow(code) > 0) continue;
      const int row = grid_->addRow(code);
      grid_->setRowLevel(row, grid::Group1);
      showUnit(*grid_, row, unit);
      grid_->setText(row, "~tt", QString::number(++number));
      const grades::RegisterEntry entry = registered.entry(student, code);
      grid_->setChecked(row, "MienThi", entry.state == grades::Process::Exempt);
      if (entry.state == grades::Process::Exempt) grid_->setText(row, "GhiChu1", entry.note);
    }
  }
  resize(fontMetrics().averageCharWidth() * 135, fontMetrics().height() * 32);
}

bool udeMienThi::isMeant() { return AskYesNo("Chắc chắn lưu lại thông tin này?"); }

void udeMienThi::store(const QList<int>& changedRows) {
  QList<records::Exemption> exemptions;
  for (const int row : changedRows)
    exemptions.append({grid_->rowKey(row), grid_->isChecked(row, "MienThi"), grid_->text(row, "GhiChu1")});
  if (const QString remark = records::saveExemptions(masv_, exemptions); !remark.isEmpty())
    ShowInfoMsg(remark);
}
