#include "windows/exams/register/retakewindow.h"

#include <QCheckBox>
#include <QLabel>

#include "rules/catalog/unitlist.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "widgets/datebox.h"
#include "windows/base/gridhelpers.h"
#include "windows/exams/register/standingcolours.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/designedlist.h"
#include "windows/shared/exams/examlist.h"
#include "windows/shared/pickers/unitinlist.h"

using grades::Repetition;
using grid::Cell;
using grid::Format;
using grid::Locked;
using grid::Usually;

namespace {

// clang-format off
const QList<grid::Column> kFeeColumns = {
    {"lephi",     "Lệ phí",            76,  Cell::Number, Format("### ### ###")},
    {"solan",     "Số lần",            44,  Cell::Number, Format("0"), Usually("1")},
    {"ngaybdNop", "Ngày bắt đầu nộp",  86,  Cell::Date},
    {"ngayktNop", "Ngày kết thúc nộp", 86,  Cell::Date},
    {"Ghichu",    "Ghi chú",           120, Cell::Text,   Locked},
    {"lop",       "Tên lớp",           110, Cell::Text,   Locked},
    {"Noptien",   "Nộp tiền",          50,  Cell::Check,  Locked},
};
const QList<grid::Column> kGraduationColumns = {
    {"solan",     "Lần",               50,  Cell::Number, Format("0"), Usually("1")},
};
// clang-format on

constexpr char kWindow[] = "udeDiem_ThiLai";
enum Payment : int { Unpaid = 0, Paid = 1, Any = 2 };

const QColor kCountsOnce(255, 222, 222), kCountsTwice(222, 255, 222);

}  // namespace

// clang-format off
const ToolOf<udeDiem_ThiLai> udeDiem_ThiLai::kTools[] = {
    {"doclai",     "Đọc lại dữ liệu",                 "refresh", Right::Print,  &udeDiem_ThiLai::LoadDanhSachThiLai},
    {"refresh",    "Thi lại",                         "retake",  Right::Print,  &udeDiem_ThiLai::showRetakes},
    {"refresh1",   "Học lại",                         "restudy", Right::Print,  &udeDiem_ThiLai::showRestudies},
    {"thilai",     "Lọc danh sách theo cột ",         "filter",  Right::Print,  &udeDiem_ThiLai::DanhSachThiLai, true},
    {"copy",       "Copy cột từ dòng đang chọn",      "copy",    Right::Edit,   &udeDiem_ThiLai::copyDown},
    {"xoa",        "Xóa khỏi danh sách thi/học lại",  "delete",  Right::Delete, &udeDiem_ThiLai::removeSelected},
    {"xepphong",   "Xếp phòng thi ",                  "room",    Right::Edit,   &udeDiem_ThiLai::makeExamList, true},
    {"inthilai",   "In danh sách thi/học lại ",       "exam",    Right::Print,  &udeDiem_ThiLai::InDanhSachThiLai},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::None,   &udeDiem_ThiLai::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::None,   &udeDiem_ThiLai::clipAll},
    {"H",          "Trợ giúp",                        "help",    Right::None,   &udeDiem_ThiLai::help, true},
    {"in",         "In Danh sách",                    "print",   Right::Print,  &udeDiem_ThiLai::printList},
};
// clang-format on

udeDiem_ThiLai::udeDiem_ThiLai(const TreeChoice& node)
    : StudentListWindow("Danh sách Thi lại - Học lại", GetRight("ql_tl")),
      name_(isGroup(node.code) ? "Nhóm: " + node.name : node.name),
      classes_(node.classes),
      list_{.node = node.code},
      units_(makeList("cboHocPhan", [this] { unitChosen(); })),
      payments_(makeList("cbo", [this] { filter(); })),
      showsMarks_(makeBox("bmCheck1", "Xem chi tiết điểm", [this] { showMarkColumns(); })),
      heading_(new QLabel) {
  const bool ofGroup = isGroup(node.code);
  setTools(kTools, {"thilai"}, ofGroup ? QStringList{"refresh1"} : QStringList());
  payments_->setItems({{.text = "Tất cả", .number = Any},
                       {.text = "Đã thu", .number = Paid},
                       {.text = "Chưa thu", .number = Unpaid}});
  payments_->selectNumber(Any);
  showsMarks_->setChecked(true);
  addChoices({{"Học phần", units_}, {"Lọc theo lệ phí:", payments_}, {"", showsMarks_}, {"", heading_}});
  setContent(grid_);
  grid_->setTitle(name_);
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) { edited_.append({row, column}); });
  connect(grid_, &grid::Grid::changesFinished, this, [this] {
    if (const auto edited = std::exchange(edited_, {}); edited.size() == 1)
      fillEmptyCellsBelow(edited.first().first, edited.first().second);
    safely([this] { LuuLePhiThiLai(); });
  });
  tellStoredAtOnce(*grid_);

  if (ofGroup) {
    units_->setItems({{.text = GetHocPhanInfo(node.code.left(kCourseUnitCode)).name, .key = node.code}});
    units_->setCurrentIndex(0);
    units_->setEnabled(false);
  } else {
    units_->setHeader(unitListCaptions(node.code));
    units_->setItems(LoadHocPhanLop(node.code, {.components = true}));
    units_->setCurrentIndex(0);
    selectUnitIn(*units_, exams::latestRetakeUnit(node.code));
  }
  safely([this] { unitChosen(); });
}

void udeDiem_ThiLai::unitChosen() {
  list_.unit.clear();
  followResults({});
  layOut({}, {});
  const QString code = isGroup(list_.node) ? list_.node.trimmed() : unitInKey(units_->currentKey());
  if (code.isEmpty()) return;
  list_.unit = code.size() < kCourseUnitCode ? "TN" + code : code;
  grid_->setTitle(unitTitle(list_.node, units_->current().text) + '\n' +
                  (kindOf(list_.node) == CodeKind::Class ? classTitle(list_.node) : name_));
  LoadDanhSachThiLai();
}

void udeDiem_ThiLai::SetupGridThiLai() {
  QList<grid::Column> columns;
  for (const grades::MarkColumn& mark : std::as_const(marks_)) {
    grid::Column column(mark.key, mark.caption, 44, Cell::Number, Locked, grid::Centred);
    column.format = mark.pattern;
    column.formula = mark.formula;
    if (grades::testCoefficient(mark.key) == 1) column.back = kCountsOnce;
    if (grades::testCoefficient(mark.key) == 2) column.back = kCountsTwice;
    columns += column;
  }
  const bool graduation = grades::isGraduationComponent(list_.unit);
  layOut("udediem_ThiLai" + (graduation ? "TN" : GetHocPhanInfo(list_.unit.left(kCourseUnitCode)).formula),
         columns + (graduation ? kGraduationColumns : kFeeColumns));
  showMarkColumns();
}

void udeDiem_ThiLai::showRetakes() {
  list_.repetition = Repetition::Retake;
  LoadDanhSachThiLai();
}

void udeDiem_ThiLai::showRestudies() {
  list_.repetition = Repetition::Restudy;
  LoadDanhSachThiLai();
}

void udeDiem_ThiLai::LoadDanhSachThiLai() {
  if (list_.unit.isEmpty()) throw Refusal("Chọn một học phần.");
  followResults([this] { LoadDanhSachThiLai(); });
  const auto cohort = keepCohort(classes_);
  const exams::Retakes retakes = exams::loadRetakes(list_);
  marks_ = retakes.columns;
  const bool restudy = list_.repetition == Repetition::Restudy;
  heading_->setText(restudy ? "DANH SÁCH HỌC LẠI" : "DANH SÁCH THI LẠI");
  heading_->setStyleSheet(restudy ? "font-weight: bold; color: red" : "font-weight: bold; color: blue");

  const grid::Grid::Loading loading(*grid_);
  SetupGridThiLai();
  students_.clear();
  for (const exams::RegisteredStudent& one : retakes.students) {
    students_.insert(one.student.code, one);
    const int row = addStudent(one.student);
    if (one.deferred) grid_->setCellColours(row, "hoten", exams::colourOf(exams::Standing::Deferred));
    for (auto mark = one.marks.begin(); mark != one.marks.end(); ++mark) showMark(row, mark.key(), *mark);
    showRegistration(row, one.registration);
    grid_->setText(row, "Ghichu", one.note);
    grid_->setText(row, "lop", GetLopHPInfo(one.student.code.left(kClassCode)));
    grid_->setChecked(row, "Noptien", one.paid);
  }
  if (!isReadingAnew()) setTicked("thilai", false);
  filter();
}

void udeDiem_ThiLai::showRegistration(int row, const grades::Registration& registration) {
  showCount(row, "lephi", registration.fee);
  showCount(row, "solan", registration.attempt);
  grid_->setText(row, "ngaybdNop", registration.payFrom.toString("dd/MM/yyyy"));
  grid_->setText(row, "ngayktNop", registration.payTo.toString("dd/MM/yyyy"));
}

grades::Registration udeDiem_ThiLai::registrationAt(int row) const {
  grades::Registration registration = students_[studentAt(row)].registration;
  registration.attempt = grid_->text(row, "solan").isEmpty() ? 1 : int(grid_->number(row, "solan"));
  if (grid_->column("lephi") == 0) return registration;
  registration.fee = grid_->number(row, "lephi");
  registration.payFrom = ui::DateBox::read(grid_->text(row, "ngaybdNop"));
  registration.payTo = ui::DateBox::read(grid_->text(row, "ngayktNop"));
  return registration;
}

void udeDiem_ThiLai::showMarkColumns() {
  for (const grades::MarkColumn& mark : std::as_const(marks_))
    grid_->setColumnVisible(mark.key, showsMarks_->isChecked());
}

/// Somebody whose exam is deferred owes nothing.
void udeDiem_ThiLai::filter() {
  showOnly([this](int row) {
    const exams::RegisteredStudent& one = students_[studentAt(row)];
    const int payment = payments_->currentNumber();
    return (payment == Any || (payment == Paid) == (one.paid || one.deferred)) && passesMarkFilter(row);
  });
}

void udeDiem_ThiLai::DanhSachThiLai() {
  toggleMarkFilter("thilai");
  filter();
}

// --- Fees

/// A fee or a date that is typed once holds for those below who have none yet.
void udeDiem_ThiLai::fillEmptyCellsBelow(int row, int column) {
  for (int below = row + 1; below <= grid_->rowCount(); ++below)
    if (const QString text = grid_->text(below, column);
        grid_->isRowVisible(below) && (text.isEmpty() || text == "0"))
      grid_->setText(below, column, grid_->text(row, column));
}

/// Afterwards the list shows what is stored, whether that worked or not.
void udeDiem_ThiLai::LuuLePhiThiLai() {
  const auto showStored = qScopeGuard([this] {
    for (int row = 1; row <= grid_->rowCount(); ++row)
      showRegistration(row, students_[studentAt(row)].registration);
    setChanged(false);
  });
  QList<exams::RegistrationEdit> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const grades::Registration seen = students_[studentAt(row)].registration;
        registrationAt(row) != seen || !grid_->retypedColumns(row).isEmpty())
      edits.append({studentAt(row), seen, registrationAt(row)});
  const auto save = [&] {
    exams::saveRegistrations(list_, edits);
    for (const exams::RegistrationEdit& edit : std::as_const(edits))
      students_[edit.student].registration = edit.now;
  };
  try {
    save();
  } catch (const Overtaken&) {
    save();  // what else was typed
    throw;
  }
}

void udeDiem_ThiLai::copyDown() {
  const int row = grid_->currentRow(), column = grid_->currentColumn();
  if (row == 0 || column <= 1 || grid_->columnAt(column).locked) throw Refusal("xác định ô (cell) Copy");
  lists::copyDown(*grid_);
}

// --- Tools

void udeDiem_ThiLai::removeSelected() {
  const QStringList selected = selectedStudents();
  if (selected.isEmpty()) throw Refusal("Chọn những học viên cần xóa khỏi danh sách.");
  if (!AskLoss("Chắc chắn xóa những học viên đang chọn?" + RowNames(*grid_, grid_->selectedRows(), "hoten")))
    return;
  QList<ListedStudent> removed;
  for (const QString& code : selected) {
    const exams::RegisteredStudent& one = students_[code];
    const std::optional<bool> goes =
        list_.repetition == Repetition::Retake || !one.paid
            ? true
            : AskLossOrCancel(one.student.name + '\n' + exams::kRestudyPaidQuestion);
    if (!goes) return;
    if (*goes) removed += one.student;
  }
  const QString remark = exams::removeRegistrations(list_, removed);
  LoadDanhSachThiLai();
  if (!remark.isEmpty()) ShowInfoMsg(remark);
}

void udeDiem_ThiLai::makeExamList() {
  if (list_.unit.isEmpty() || grades::isGraduationComponent(list_.unit))
    throw Refusal("Chọn một học phần để xếp phòng thi.");
  LapDanhSachThi(*grid_, list_.unit, list_.node);
}

void udeDiem_ThiLai::InDanhSachThiLai() {
  (new InChung({.vKey = kWindow, .VlistMaHs = shownStudents(), .vmaHP = unitInKey(units_->currentKey())},
               window()))
      ->show();
}

void udeDiem_ThiLai::printList() { print(heading_->text(), {}); }

void udeDiem_ThiLai::help() {
  ShowInfoMsg("Kiểm tra Bộ lọc và Nhánh trên cây tổ chức\nkhi xem thi lại, học lại cho một khoa, ngành.");
}
