#include "windows/admissions/intakelist.h"

#include <QCheckBox>
#include <QLineEdit>

#include "rules/admissions/packages.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/visibility.h"
#include "system/numberformat.h"
#include "windows/base/memo.h"

using namespace admissions;

// clang-format off
const ToolOf<ts_Tke> ts_Tke::kTools[] = {
    {"refresh",    "Đọc dữ liệu",                     "refresh", Right::None,  &ts_Tke::loadList},
    {"lop",        "Phân tích lớp",                   "class",   Right::None,  &ts_Tke::chooseAsTree},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &ts_Tke::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &ts_Tke::clipAll},
    {"in",         "In danh sách",                    "print",   Right::Print, &ts_Tke::print, true},
};
// clang-format on

ts_Tke::ts_Tke()
    : ApplicantList("Thống kê hồ sơ tuyển sinh", GetRight("ts_tk"), "udehososvDKTS_Thongke",
                    Fields::OfAdmissions, ListOrder::ByClassAndName),
      intake_(new IntakeBoxes(*this)),
      packages_(choiceList("cboGoi", {})),
      creators_(choiceList("cboGV", withAll(creatorItems()))),
      handedIn_("NopTu", "NopDen"),
      created_("TaoTu", "TaoDen"),
      fileNumber_(new QLineEdit),
      status_(new StatusBoxes(*grid_)) {
  setTools(kTools);
  packages_->setHeader({"Từ số -> Đến số", "Thông tin", "Năm"});
  creators_->setHeader({"Tên giảng viên", "Account", "Đơn vị"});
  fileNumber_->setObjectName("txtTim");
  fileNumber_->setFixedWidth(fontMetrics().averageCharWidth() * 10);
  offerPackages();
  addChoices({{"Năm:", intake_->year},
              {"Khoá:", intake_->cohort},
              {"Cấp đào tạo:", intake_->withTicking(intake_->levels)},
              {"Ngành/Nghề:", intake_->withTicking(intake_->majors)},
              {{}, intake_->wholeSchool}});
  addChoices({{"Gói hồ sơ:", packages_},
              {"Nhân viên:", creators_},
              {"Số hồ sơ:", fileNumber_},
              {"Nộp hồ sơ từ ngày:", handedIn_.widget()}});
  addChoices({{{}, status_}, {"Tạo hồ sơ từ ngày:", created_.widget()}});

  QList<grid::Column> columns = firstColumns();
  columns.insert(2, {"lop", "Tại", 270, grid::Cell::Text, grid::Locked});
  layOutApplicants({}, columns);
  grid_->setFrozen(0, grid_->column("mahs"));
  grid_->setEditable(false);
  connect(intake_, &IntakeBoxes::yearChanged, this, &ts_Tke::offerPackages);
  connect(fileNumber_, &QLineEdit::returnPressed, this, [this] { safely([this] { loadList(); }); });
  connect(grid_, &grid::Grid::buttonClicked, this,
          [this](int row, int column) { safely([&] { editNote(row, column); }); });
  // Without a year it would be every record that the school ever had.
  if (intake_->year->currentNumber() > 0) safely([this] { loadList(); });
}

void ts_Tke::offerPackages() {
  safely([this] { offer(*packages_, withAll(packageItems(intake_->year->currentNumber()))); });
}

void ts_Tke::loadList() {
  RecordSearch search{intake_->intake(), creators_->currentKey(), packages_->currentNumber(),
                      handedIn_.days(), created_.days()};
  if (const QString typed = fileNumber_->text().trimmed(); !typed.isEmpty()) {
    search.fileNumber = sys::parseNumber(typed);
    if (!search.fileNumber) throw Refusal("Số hồ sơ phải là một số.");
  }
  if (!mayLeaveRows()) return;
  const Condition sought = search.condition() && Condition{"Hoten <> ''"};
  list(idsOf(sought));
  status_->filter();
  grid_->setTitle(withScope(withListChoice(search.fileNumber ? QString() : describe(search)),
                            BuildHoSoFilter() && sought));
}

QString ts_Tke::describe(const RecordSearch& search) const {
  QStringList lines;
  for (const ui::ComboItem& level : intake_->levels->items())
    if (search.intake.levels == QList{level.number}) lines += "Cấp đào tạo: " + level.text;
  for (const ui::ComboItem& major : intake_->majors->items())
    if (search.intake.majors == QStringList{major.key}) lines += "Ngành/Nghề: " + major.text;
  if (!search.creator.isEmpty()) lines += "Nhân viên: " + creators_->current().text;
  for (const auto& [caption, days] :
       {std::pair("Tạo hồ sơ từ ngày: ", search.created), std::pair("Nộp hồ sơ từ ngày: ", search.handedIn)})
    if (days.from.isValid())
      lines += caption + days.from.toString("dd/MM/yyyy") + " -> " + days.to.toString("dd/MM/yyyy");
  return lines.join('\n');
}

void ts_Tke::dress(int row, const sql::Row& record) {
  ApplicantList::dress(row, record);
  const QString code = grid_->rowKey(row);
  grid_->setText(row, "lop", GetTenNganh(code) + " -> " + GetLopHPInfo(code.left(kClassCode)));
}

void ts_Tke::summarise() { status_->UpdateCounters(); }

void ts_Tke::chooseAsTree() {
  const QString code = currentChoice().code;
  if (kindOf(code) != CodeKind::Class) return ShowInfoMsg("Chọn một lớp trong cây trước.");
  intake_->chooseAs(code);
}

void ts_Tke::editNote(int row, int column) {
  const grid::Column& note = grid_->columnAt(column);
  if (fieldKind(note.tag) != FieldKind::Memo) return;
  const std::optional<QString> text = editMemo(grid_->text(row, column), this);
  if (!text || text->isEmpty() || *text == grid_->text(row, column)) return;
  if (!allows(GetRight(kRegistrationCommand), Right::Edit) ||
      !IsFieldVisible(note.key, records::kStudentTable, grid_->rowKey(row), true))
    return ShowNoRightMsg();
  grid_->setText(row, column, *text);
  grid_->setRowChanged(row, true);
  setChanged(true);
}

/// Nobody types in the cells here, where `PersonList` would have nothing to save.
bool ts_Tke::save() { return ListWindow::save(); }

void ts_Tke::storeEdits(const records::Edits& edits) {
  // No record is new here, so the class of any of them will do.
  if (const QList<int> changed = edits.changedRecords(); !changed.isEmpty())
    saveApplicants(edits.seen.row(changed.first()).text("mahs").left(kClassCode), edits,
                   records::Order::Leave);
}
