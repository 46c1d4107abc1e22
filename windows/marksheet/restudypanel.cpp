#include "windows/marksheet/restudypanel.h"

#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TT",    "TT",        28,  Cell::RowNumber, grid::Centred},
    {"hoten", "Họ và tên", 135, Cell::Text},
    {"lop",   "Lớp",       95,  Cell::Text},
};
// clang-format on

ui::ComboItem itemOf(const QString& student, const QString& name, const QString& birthDate) {
  return {.text = name,
          .key = student,
          .more = {student, birthDate, GetTenNganh(student) + " - " + GetThongTinLop(student).name}};
}

}  // namespace

RestudyPanel::RestudyPanel()
    : QGroupBox("Quản lý học lại"),
      typed_(new QLineEdit),
      cboSV_(new ui::ComboList),
      lblTen_(new QLabel),
      gridHL_(new grid::Grid) {
  typed_->setPlaceholderText("Mã sinh viên, rồi Enter");
  cboSV_->setHeader({"Họ và tên", "Mã HS", "Ngày sinh", "Ngành"});
  lblTen_->setWordWrap(true);
  gridHL_->setObjectName("gridHL");
  gridHL_->setColumns(kColumns);
  showNamesWhole(*gridHL_);
  gridHL_->setTitle("Danh sách học lại");
  gridHL_->setEditable(false);

  const auto slotFor = [](std::function<void()> action) {
    return [action] { guarded("RestudyPanel", action); };
  };
  auto* places = new QGridLayout(this);
  const auto addButton = [&](int row, int column, const char* caption, const char* tip,
                             std::function<void()> run) {
    auto* button = new QPushButton(caption);
    button->setToolTip(tip);
    connect(button, &QPushButton::clicked, this, slotFor(std::move(run)));
    places->addWidget(button, row, column);
  };
  places->addWidget(typed_, 0, 0, 1, 2);
  addButton(0, 2, "Danh sách", "Sinh viên của lớp hoặc ngành đang chọn trong cây",
            [this] { LoadSinhVien(); });
  places->addWidget(cboSV_, 1, 0, 1, 3);
  places->addWidget(lblTen_, 2, 0, 1, 3);
  addButton(3, 0, "Đăng ký", "Đăng ký học lại cho sinh viên đang chọn", [this] {
    if (cboSV_->currentKey().isEmpty()) throw Refusal("Không tìm thấy học viên này");
    enrol({cboSV_->currentKey()});
  });
  addButton(3, 1, "Đăng ký Clip", "Đăng ký học lại cho sinh viên trong Clipboard",
            [this] { enrol(clippedStudents()); });
  addButton(3, 2, "Xoá", "Xoá sinh viên đang chọn khỏi danh sách học lại", [this] { remove(); });
  places->addWidget(gridHL_, 4, 0, 1, 3);
  places->setRowStretch(4, 1);
  addButton(5, 0, "Xem", "Xem danh sách sinh viên học lại theo lớp này", [this] { emit sheetWanted(); });
  addButton(5, 1, "In", "In danh sách sinh viên học lại theo lớp này", [this] { emit printWanted(); });
  addButton(5, 2, "Xong", "", [this] { hide(); });
  setFixedWidth(fontMetrics().averageCharWidth() * 50);

  connect(typed_, &QLineEdit::returnPressed, this, slotFor([this] { findTyped(); }));
  connect(cboSV_, &ui::ComboList::chosen, this, slotFor([this] { GetThongTin(); }));
  connect(gridHL_, &grid::Grid::activated, this, &RestudyPanel::sheetWanted);
}

int RestudyPanel::load(const grades::MarkEntry& entry) {
  entry_ = entry;
  const QList<ListedStudent> students = marksheet::LoadDanhSachHocLai(entry.owner, entry.unit);
  const grid::Grid::Loading loading(*gridHL_);
  gridHL_->clear();
  for (const ListedStudent& student : students) {
    const int row = gridHL_->addRow(student.code);
    gridHL_->setText(row, "hoten", student.name);
    gridHL_->setText(row, "lop", GetThongTinLop(student.code).name);
  }
  gridHL_->numberRows();
  return gridHL_->rowCount();
}

void RestudyPanel::LoadSinhVien() {
  QString node = currentChoice ? currentChoice().code : QString();
  // The sheet's own class has nobody to offer, so its major stands for it.
  if (node.size() < kMajorCode || node == entry_.owner) node = entry_.owner.left(kMajorCode);
  QList<ListedStudent> students = listStudents(node);
  std::ranges::stable_sort(students, {},
                           [](const ListedStudent& student) { return VnSortKey(student.name); });
  ui::ComboItems items;
  for (const ListedStudent& student : std::as_const(students))
    if (student.code.left(kClassCode) != entry_.owner)
      items += itemOf(student.code, student.name, student.birthDate);
  cboSV_->setItems(items);
  cboSV_->setFocus();
}

void RestudyPanel::findTyped() {
  const Student student = GetHoSoSV(GetMaHsBySV(typed_->text().trimmed()));
  if (student.code.isEmpty() || !maySee(student.code)) throw Refusal("Không tìm thấy học viên này");
  if (!cboSV_->selectKey(student.code)) {
    cboSV_->addItem(itemOf(student.code, student.name, student.birthDate));
    cboSV_->selectKey(student.code);
  }
  GetThongTin();
}

void RestudyPanel::GetThongTin() {
  const QString student = cboSV_->currentKey();
  lblTen_->setText("Lớp: " + GetThongTinLop(student).name + " - Ngành: " + GetTenNganh(student));
}

void RestudyPanel::enrol(const QStringList& students) {
  marksheet::DangKyHocLai(entry_, students);
  emit listChanged();
  ShowInfoMsg("Đăng ký xong.");
}

void RestudyPanel::remove() {
  marksheet::removeRestudy(entry_, gridHL_->rowKey(chosenRow(*gridHL_)));
  emit listChanged();
}
