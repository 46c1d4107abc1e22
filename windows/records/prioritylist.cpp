#include "windows/records/prioritylist.h"

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/register/studyterms.h"
#include "rules/records/reductions.h"
#include "rules/records/students.h"
#include "sql/columntexts.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/storedrows.h"
#include "windows/lists/headingrows.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/records/treenode.h"
#include "windows/shared/students/clipmoves.h"

using grid::Cell;
using grid::Locked;

namespace {

constexpr char kCommand[] = "ql_uutien";
constexpr int kTerms = 12;
const QColor kTotal(17, 192, 192);

// clang-format off
const QList<grid::Column> kFirstColumns = {
    {"~tt",      "TT",        32,  Cell::Text, Locked, grid::Centred},
    {"mahs",     "Mã HS",     105, Cell::Text, Locked},
    {"Hoten",    "Họ Tên",    145, Cell::Text, Locked, Names(grid::RowName::Title)},
    {"ngaysinh", "Ngày sinh", 80,  Cell::Text, Locked, grid::Centred},
    {"NoiSinh",  "Nơi sinh",  100, Cell::Text, Locked},
    {"DoiTuong", "Đối tượng", 195, Cell::Text, Locked},
};
const QList<grid::Column> kLastColumns = {
    {"sotien", "Số tiền Miễn giảm", 90,  Cell::Number, Locked, grid::Format("### ### ### ###")},
    {"GhiChu", "Ghi chú",           140, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

}  // namespace

// clang-format off
const ToolOf<UdeListUuTien> UdeListUuTien::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu",                  "refresh", Right::None, &UdeListUuTien::refresh},
    {"copy",       "Copy cột từ dòng đang chọn",       "copy",    Right::Edit, &UdeListUuTien::copyDown, true},
    {"save",       "Lưu danh sách hồ sơ",              "save",    Right::Edit, &UdeListUuTien::saveList},
    {"update",     "Chuyển miễn giảm từ học kỳ trước", "right",   Right::Edit, &UdeListUuTien::carryOver, true},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",         "user",    Right::None, &UdeListUuTien::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard",  "users",   Right::None, &UdeListUuTien::clipAll},
};
// clang-format on

UdeListUuTien::UdeListUuTien(const TreeChoice& node)
    : StudentListWindow("Danh sách chế độ ưu tiên", GetRight(kCommand)),
      terms_(makeList("cboHK", [this] { chooseTerm(); })),
      node_(node) {
  setTools(kTools);
  offerTerms();
  addChoices({{"Học kỳ:", terms_}});
  setContent(grid_);
  connect(grid_, &grid::Grid::changed, this, &UdeListUuTien::keepOneGroup);
  LoadHoSoMienGiam();
}

void UdeListUuTien::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  const QString before = countedBy();
  node_ = node;
  if (countedBy() != before) offerTerms();
  LoadHoSoMienGiam();
}

void UdeListUuTien::refresh() { choose(nodeNow(node_)); }

QString UdeListUuTien::countedBy() const {
  return kindOf(node_.code) == CodeKind::Class ? node_.code : node_.classes.value(0);
}

void UdeListUuTien::offerTerms() {
  const QString code = countedBy();
  ui::ComboItems items = countedItems(kTerms);
  if (!code.isEmpty()) {
    for (ui::ComboItem& item : items) item.text += " (" + GetNamHocFromMaLop(code, item.number) + ')';
    const int chosen = GetHocKyLop(chosen_, code);
    term_ = chosen > 0 && chosen <= GetSoHocKyNganh(code) ? chosen : runningTermOf(code);
  }
  terms_->setItems(items);
  terms_->selectNumber(term_);
}

void UdeListUuTien::chooseTerm() {
  const auto putBack = qScopeGuard([this] { terms_->selectNumber(term_); });
  if (!mayLeaveRows()) return;
  term_ = terms_->currentNumber();
  if (const QString code = countedBy(); !code.isEmpty()) chosen_ = grades::termOfClass(code, term_);
  LoadHoSoMienGiam();
}

void UdeListUuTien::LoadHoSoMienGiam() {
  followResults([this] { LoadHoSoMienGiam(); }, Reading::OnReturn);
  QList<Category> groups = categories("DO");
  std::ranges::sort(groups, {}, [](const Category& group) { return VnSortKey(group.name); });
  QList<grid::Column> ticks;
  groups_.clear();
  for (const Category& group : groups) {
    ticks.emplaceBack(group.code, group.name, 62, Cell::Check, grid::HandedOut);
    groups_ += group.code;
  }
  const bool isClass = kindOf(node_.code) == CodeKind::Class;
  layOutAll("udeHPHosomg",
            withCaption(kFirstColumns + ticks + kLastColumns, "mahs", isClass ? GetMaSVCaption() : "Lớp"));
  if (node_.code.size() < kMajorCode) return grid_->setTitle("Chọn Ngành/Lớp");
  grid_->setEditable(may(Right::Edit) && isClass);
  grid_->setTitle(node_.code + ": " + node_.name + (isClass ? "; " + GetMoTaLop(node_.code).trimmed() : ""));

  const auto cohort = keepCohort(node_.classes);
  const sql::Recordset students = records::loadStudents(listedIn(node_.code));
  const QStringList codes = sql::codesIn(students, "mahs");
  seen_ = records::reductionsOf(codes);
  const grid::Grid::Loading loading(*grid_);
  double total = 0;
  for (const sql::Row student : students) {
    const QString& code = codes[student.index()];
    const records::Reduction reduction = seen_.value(code).value(term_);
    const int row = grid_->addRow(code);
    grid_->setText(row, "~tt", QString::number(row));
    grid_->setText(row, "mahs", isClass ? GetMaSVFromRs(student) : GetLopHPInfo(code.left(kClassCode)));
    grid_->setText(row, "Hoten", student.text("Hoten"));
    grid_->setText(row, "ngaysinh", student.text("ngaySinh"));
    grid_->setText(row, "NoiSinh", GetTenDiaPhuong(student.text("NoiSinh")));
    grid_->setText(row, "DoiTuong", GetTieuThuc(student.text("Doituong")));
    showReduction(row, reduction);
    if (reduction.group.isEmpty()) continue;
    grid_->setNumber(row, "sotien", GetMienGiam(code, term_));
    total += grid_->number(row, "sotien");
  }
  const int sums = grid_->addRow("xxx");
  grid_->setText(sums, "Hoten", "Tổng cộng");
  grid_->setNumber(sums, "sotien", total);
  grid_->setRowColours(sums, kTotal);
  grid_->setRowAside(sums, grid::Aside::Last);
}

void UdeListUuTien::showReduction(int row, const records::Reduction& reduction) {
  for (const QString& group : std::as_const(groups_)) grid_->setChecked(row, group, group == reduction.group);
  grid_->setText(row, "GhiChu", reduction.note);
}

bool UdeListUuTien::isGroupColumn(int column) const {
  return column > 0 && groups_.contains(grid_->columnAt(column).key);
}

void UdeListUuTien::keepOneGroup(int row, int column) {
  if (!isGroupColumn(column)) return;
  grid_->setText(row, "sotien", {});  // known again when it is saved
  if (!grid_->isChecked(row, column)) return;
  for (const QString& group : std::as_const(groups_))
    grid_->setChecked(row, group, grid_->column(group) == column);
}

bool UdeListUuTien::save() {
  const bool complete = storeRows(
      *grid_, changedRows(*grid_),
      [this](int row) {
        const auto group =
            std::ranges::find_if(groups_, [&](const QString& one) { return grid_->isChecked(row, one); });
        const QString student = studentAt(row);
        return Edited<records::Reduction>{
            seen_.value(student).value(term_),
            {student, term_, group == groups_.end() ? QString() : *group, grid_->text(row, "GhiChu")}};
      },
      [](QList<Edited<records::Reduction>>& edits) { records::saveReductions(kCommand, edits); },
      [this](int row, const Edited<records::Reduction>& edit) {
        seen_[edit.now.student][term_] = edit.seen;
        showReduction(row, edit.now);
      });
  if (complete) LoadHoSoMienGiam();
  return complete;
}

void UdeListUuTien::copyDown() {
  if (grid_->currentRow() == 0 || !isGroupColumn(grid_->currentColumn()))
    throw Refusal("xác định ô (cell) miễn giảm để Copy");
  lists::copyDown(*grid_);
}

/// The question names them: this term's may have been taken from somebody since the last time.
void UdeListUuTien::carryOver() {
  if (!mayLeaveRows()) return;
  QList<Edited<records::Reduction>> carried = records::reductionsToCarryOver(shownStudents(), term_);
  QStringList students;
  for (const auto& [seen, now] : std::as_const(carried)) students += now.student;
  if (!AskYesNo(("Chắc chắn cập nhật ưu tiên kỳ trước cho kỳ này\n" + namesOf(students)).trimmed())) return;
  records::saveReductions(kCommand, carried);
  LoadHoSoMienGiam();
}
