#include "windows/catalog/groupmembers.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/texts/celltexts.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/storedrows.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"

using catalog::GroupMember;
using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"NoiSinh",   "Nơi sinh",          130, Cell::Text,   Locked},
    {"DiaChi",    "Địa chỉ thường trú", 420, Cell::Text,  Locked},
    {"CMND",      "CMND",              95,  Cell::Text,   Locked},
    {"dathamgia", "Đã tham gia",       150, Cell::Text,   Locked},
    {"quatrinh",  "Quá trình học tập", 150, Cell::Text,   grid::MaxLength(250), grid::Back(255, 224, 192), grid::Tag("202")},
    {"Ghichu",    "Ghi chú",           80,  Cell::Text,   grid::MaxLength(10), grid::Back(255, 224, 192), grid::Tag("202")},
    {"Noptien",   "Nộp tiền",          70,  Cell::Number, Locked, grid::Format("### ### ###"), grid::Back(188, 207, 249)},
    {"huy",       "Huỷ",               50,  Cell::Check,  grid::Back(255, 224, 192), grid::Tag("202"), grid::HandedOut},
};
// clang-format on

const QColor kArchivedBack(255, 255, 0), kArchivedFore(88, 88, 88);

enum Fee : int { NotPaid = 0, Paid = 1, Any = 2 };

/// Lets the user choose another open group, those of the same unit first.
QString chooseGroup(const QString& group) {
  ui::ComboItems same, others;
  for (const sql::Row other : catalog::loadGroups({.byUnit = true, .openOnly = true})) {
    const QString code = other.text("malopHP").trimmed();
    if (code == group) continue;
    (code.left(kCourseUnitCode) == group.left(kCourseUnitCode) ? same : others)
        .append({.text = other.text("tenLop"), .key = code, .more = {other.text("TenHP"), code}});
  }
  auto* groups = new ui::ComboList;
  groups->setHeader({"Tên Nhóm", "Tên học phần", "Mã Nhóm"});
  groups->setItems(same + others);
  groups->setMinimumWidth(420);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);

  QDialog dialog;
  dialog.setWindowTitle("Chuyển nhóm khác");
  auto* rows = new QVBoxLayout(&dialog);
  rows->addWidget(new QLabel("Chuyển những sinh viên đang chọn vào nhóm:"));
  rows->addWidget(groups);
  rows->addWidget(buttons);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  if (!ui::dialogs().run(dialog)) return {};
  if (groups->currentKey().isEmpty()) ShowErrorMsg("Chọn một nhóm khác để chuyển danh sách đến");
  return groups->currentKey();
}

}  // namespace

// clang-format off
const ToolOf<Nhom_QuaTrinh> Nhom_QuaTrinh::kTools[] = {
    {"refresh",    "Danh sách sinh viên",             "refresh", Right::None,  &Nhom_QuaTrinh::loadAll},
    {"refresh1",   "Đọc lại dữ liệu Nam",             "male",    Right::None,  &Nhom_QuaTrinh::loadMen,       true},
    {"refresh0",   "Đọc lại dữ liệu Nữ",              "female",  Right::None,  &Nhom_QuaTrinh::loadWomen,     true},
    {"copy",       "Copy cột từ dòng đang chọn",      "copy",    Right::Edit,  &Nhom_QuaTrinh::copyDown,      true},
    {"inthilai",   "In danh sách thi",                "exam",    Right::None,  &Nhom_QuaTrinh::printExamList, true},
    {"del",        "Xoá sinh viên",                   "delete",  Right::Edit,  &Nhom_QuaTrinh::removeMembers, true},
    {"chuyen",     "Chuyển nhóm khác",                "swap",    Right::Edit,  &Nhom_QuaTrinh::moveMembers,   true},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::None,  &Nhom_QuaTrinh::clipSelected,  true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::None,  &Nhom_QuaTrinh::clipAll},
    {"in",         "In Danh sách",                    "print",   Right::Print, &Nhom_QuaTrinh::print,         true},
};
// clang-format on

Nhom_QuaTrinh::Nhom_QuaTrinh(const TreeChoice& group)
    : StudentListWindow("Quá trình học tập", GetRight(catalog::kMembersCommand)),
      Malop_(group.code.trimmed()),
      tenLop_("Nhóm: " + group.name),
      cbo_(new ui::ComboList),
      bmCheck1_(new QCheckBox("Ẩn/Hiện sinh viên huỷ")) {
  setTools(kTools);
  QList<grid::Column> columns = studentColumns();
  columns.insert(2, {"lop", "Tên lớp", 100, Cell::Text, Locked});
  columns.insert(4, {"Gioi_Tinh", "Giới tính", 50, Cell::Text, Locked});
  layOutAll("NhomQuaTrinh", columns + kColumns);
  grid_->setFrozen(0, grid_->column("hoten"));
  cbo_->setItems({{.text = "Tất cả", .number = Any},
                  {.text = "Đã thu", .number = Paid},
                  {.text = "Chưa thu", .number = NotPaid}});
  cbo_->selectNumber(Any);
  bmCheck1_->setChecked(true);

  addChoices({{"Lọc theo lệ phí:", cbo_}, {"", bmCheck1_}});
  setContent(grid_);

  connect(cbo_, &ui::ComboList::chosen, this, &Nhom_QuaTrinh::filter);
  connect(bmCheck1_, &QCheckBox::toggled, this, [this] {
    filter();
    safely([this] { showTitle(); });
  });
  connect(grid_, &grid::Grid::changesFinished, this, [this] { safely([this] { LuuThanhVienNhom(); }); });
  tellStoredAtOnce(*grid_);
  loadAll();
}

void Nhom_QuaTrinh::LoadThanhVienNhom(catalog::Gender gender) {
  followResults([=, this] { LoadThanhVienNhom(gender); }, Reading::OnReturn);
  const QList<GroupMember> members = catalog::loadMembers(Malop_, gender);
  QString dates;
  for (const sql::Row group : catalog::loadGroups({.code = Malop_}))
    dates = daysText(group.date("NgayBD"), group.date("NgayKt"));
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    read_.clear();
    for (const GroupMember& member : members) {
      showMember(grid_->addRow(member.code), member);
      read_.insert(member.code, member);
    }
  }
  title_ = unitText() + '\n' + tenLop_ + "   " + dates;
  ofGender_ = {};
  if (gender != catalog::Gender::All)
    ofGender_ = {"isnull(udeHoSoSV.GioiTinh, 0) = ?", {gender == catalog::Gender::Male}};
  else if (const int all = catalog::countMembers(Malop_); members.size() < all)
    title_ += QString("   (%1/%2 sinh viên theo bộ lọc hồ sơ)").arg(members.size()).arg(all);
  showTitle();
  grid_->setPrintInfo(dates);
  filter();
  setChanged(false);
}

void Nhom_QuaTrinh::showTitle() {
  grid_->setTitle(withScope(title_, listedIn(Malop_, ofGender_, !bmCheck1_->isChecked())));
}

QString Nhom_QuaTrinh::unitText() const {
  return "Môn học: " + GetHocPhanInfo(Malop_.left(kCourseUnitCode)).name;
}

void Nhom_QuaTrinh::showMember(int row, const GroupMember& member) {
  grid_->setText(row, "mahs", member.number);
  grid_->setText(row, "lop", GetLopHPInfo(member.code.left(kClassCode)));
  grid_->setText(row, "hoten", member.name);
  grid_->setText(row, "Gioi_Tinh", member.isMale ? "Nam" : "Nữ");
  grid_->setText(row, "ngaysinh", member.birthDate);
  grid_->setText(row, "NoiSinh", GetTenDiaPhuong(member.birthplace));
  grid_->setText(row, "DiaChi", member.address);
  grid_->setText(row, "CMND", member.identityCard);
  grid_->setCell(row, "dathamgia", member.otherGroups, member.cancelledGroup);
  grid_->setText(row, "quatrinh", member.progress);
  grid_->setText(row, "Ghichu", member.note);
  grid_->setNumber(row, "Noptien", member.paid);
  grid_->setChecked(row, "huy", member.cancelled);
  if (!member.archived) return;
  const QString weight = GetTrongSoTieuThuc(member.archiveReason);
  grid_->setRowColours(row, kArchivedBack);
  grid_->setCode(row, "lop", weight);
  grid_->setCellColours(row, "lop", {}, weight == "10" ? QColor(Qt::black) : kArchivedFore);
}

void Nhom_QuaTrinh::filter() {
  const int fee = cbo_->currentNumber();
  showOnly([&](int row) {
    const bool paid = grid_->number(row, "Noptien") > 0;
    return (fee == Any || paid == (fee == Paid)) && !(bmCheck1_->isChecked() && grid_->isChecked(row, "huy"));
  });
}

bool Nhom_QuaTrinh::LuuThanhVienNhom() {
  QList<Edited<catalog::GroupMember>> all, edits;
  for (const int row : grid::changedRows(*grid_)) {
    Edited<catalog::GroupMember> edit{.seen = read_[grid_->rowKey(row)]};
    edit.now = {.code = grid_->rowKey(row),
                .progress = grid_->text(row, "quatrinh"),
                .note = grid_->text(row, "Ghichu").trimmed(),
                .cancelled = grid_->isChecked(row, "huy")};
    all.append(edit);
  }
  const auto show = [&](qsizetype i) {
    const auto& [seen, now] = edits[i];
    read_.insert(now.code, seen);
    const int row = grid_->findRow(now.code);
    grid_->setText(row, "quatrinh", now.progress);
    grid_->setText(row, "Ghichu", now.note);
    grid_->setChecked(row, "huy", now.cancelled);
  };
  bool isStored = false;
  storeWhereMeant(grid::rowKeys(*grid_, grid::changedRows(*grid_)), [&](const QSet<QString>& leftOut) {
    edits = all;
    edits.removeIf([&](const auto& edit) { return leftOut.contains(edit.now.code); });
    isStored = grades::askWhoStudiesAgain([&](const grades::StudiesAgain& decided) {
      storeAndShow(
          edits, [&] { catalog::saveMembers(Malop_, edits, decided); }, show);
    });
  });
  if (!isStored) {
    grid::Grid::refuse({});
    return false;
  }
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowChanged(row, false);
  setChanged(false);
  return true;
}

bool Nhom_QuaTrinh::save() { return LuuThanhVienNhom(); }

void Nhom_QuaTrinh::copyDown() {
  const int row = grid_->currentRow(), column = grid_->currentColumn();
  if (row == 0 || column == 0 || grid_->columnAt(column).tag != "202")
    return ShowErrorMsg("xác định ô (cell) Copy");
  lists::copyDown(*grid_);
}

QString Nhom_QuaTrinh::namesOf(const QStringList& students) const {
  QStringList names;
  for (const QString& student : students) names += grid_->text(grid_->findRow(student), "hoten");
  return names.join('\n');
}

void Nhom_QuaTrinh::hideStudents(const QStringList& students) {
  for (int row = grid_->rowCount(); row >= 1; --row)
    if (students.contains(grid_->rowKey(row))) grid_->removeRow(row);
  grid_->numberRows();
}

void Nhom_QuaTrinh::removeMembers() {
  const QList<int> rows = chosenRows(*grid_);
  QStringList students = selectedStudents();
  if (!AskLoss("Chắc chắn xóa những đăng ký đang chọn?" + RowNames(*grid_, rows, "hoten"))) return;
  const QStringList refused = catalog::Nhom_XoaDangKy(Malop_, students);
  students.removeIf([&](const QString& student) { return refused.contains(student); });
  hideStudents(students);
  if (!refused.isEmpty()) ShowErrorMsg("Hồ sơ này đã nộp lệ phí, không được xoá.\n" + namesOf(refused));
}

void Nhom_QuaTrinh::moveMembers() {
  QStringList students = selectedStudents();
  if (students.isEmpty()) return ShowInfoMsg("Chọn sinh viên cần chuyển trước.");
  const QString target = chooseGroup(Malop_);
  if (target.isEmpty() || !AskYesNo("chuyển những sinh viên đang chọn vào nhóm: " + GetTenLopHP(target)))
    return;
  QStringList refused;
  const auto move = [&](const grades::StudiesAgain& decided) {
    refused = catalog::moveMembers(Malop_, target, students, decided);
  };
  if (!grades::askWhoStudiesAgain(move)) return;
  students.removeIf([&](const QString& student) { return refused.contains(student); });
  grid::Grid::keepPlaces([&] { hideStudents(students); });
  if (!refused.isEmpty()) ShowErrorMsg("Đã có trong nhóm " + GetTenLopHP(target) + ":\n" + namesOf(refused));
}

void Nhom_QuaTrinh::printExamList() {
  (new InChung({.vKey = "Nhom_QuaTrinh",
                .VlistMaHs = shownStudents(),
                .vmaHP = Malop_.left(kCourseUnitCode),
                .Malop = Malop_,
                .VThongTinThem = grid_->printInfo()},
               this))
      ->show();
}

void Nhom_QuaTrinh::print() {
  ShowReport(*grid_, {.TenBaoCao = "QUÁ TRÌNH HỌC TẬP", .rptHeaderCenter = unitText() + '|' + tenLop_});
}
