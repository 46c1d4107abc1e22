#include "windows/online/quizzes/coursepage.h"

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/online/moodle/courses.h"
#include "windows/lists/headingrows.h"
#include "windows/online/colours.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kUnitColumns[] = {
    {"Stt",     "Stt",      50,  Cell::Text,   grid::Locked},
    {"MahP",    "Mã HP",    75,  Cell::Text,   grid::Locked, grid::Names(grid::RowName::Code)},
    {"TenHP",   "Tên HP",   200, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Title)},
    {"VietTat", "Viết tắt", 65,  Cell::Text,   grid::Locked},
    {"Sotc",    "Số",       30,  Cell::Number, grid::Locked},
    {"chon",    "[x]",      30,  Cell::Check,  grid::Back(240, 158, 159)},
};
// clang-format on

const QString kTitle = "Khung chương trình";

}  // namespace

// clang-format off
const ToolOf<CoursePage> CoursePage::kTools[] = {
    {"units",    "Đọc học phần",   "refresh", Right::None,   &CoursePage::loadUnits, false,
     "Đọc danh sách học phần theo ngành chọn trên cây tổ chức"},
    {"register", "Đăng ký thi TN", "check",   Right::Edit,   &CoursePage::RegisterTickedUnits, false,
     "Đăng ký với Moodle để tổ chức thi trắc nghiệm."},
    {"enrolled", "Xem Acc thi",    "eye",     Right::None,   &CoursePage::LoadCourseAccounts, false,
     "Xem danh sách Account được phép thi học phần đã chọn trong Khung chương trình."},
    {"unenrol",  "Xóa Acc thi",    "delete",  Right::Delete, &CoursePage::UnenrolTickedAccounts, false,
     "Xóa danh sách Account đã chọn trong danh sách <<Tài khoản thi>>."},
    {"accounts", "Danh sách Acc",  "users",   Right::None,   &CoursePage::loadAccounts, false,
     "Danh sách Account theo cây tổ chức."},
    {"enrol",    "Chuyển Acc thi", "up",      Right::Edit,   &CoursePage::EnrolTickedAccounts, false,
     "Đăng ký thi học phần đã chọn."},
    {"enrolall", "Chuyển All",     "major",   Right::Edit,   &CoursePage::EnrolMajorAccounts, false,
     "Chuyển tất cả Account trong ngành"},
};
// clang-format on

CoursePage::CoursePage()
    : SitePage(online::kTestsCommand),
      units_(addList("frmAdmin_TracNghiem20", kUnitColumns, kTitle)),
      enrolled_(new AccountList(addList("frmAdmin_TracNghiem21", AccountList::columns(), "Tài khoản thi"))),
      accounts_(new AccountList(
          addList("frmAdmin_TracNghiem22", AccountList::columns(), "Tài khoản trên Moodle"))) {
  setTools(kTools);
  setContent(
      split(Qt::Horizontal, {{units_, 6}, {split(Qt::Vertical, {{enrolled_, 1}, {accounts_, 1}}), 7}}));
  spreadTicks(*units_);
  connect(units_, &grid::Grid::activated, this, [this] { safely([this] { LoadCourseAccounts(); }); });
}

void CoursePage::start() {
  units_->clear();
  enrolled_->clear();
  accounts_->clear();
}

void CoursePage::enter() {
  if (units_->rowCount() > 0 || currentChoice().code.size() < kMajorCode) return;
  loadUnits();
  loadAccounts();
}

void CoursePage::loadUnits() {
  units_->clear();
  units_->setTitle(kTitle);
  const QString code = currentChoice().code;
  if (code.size() < kMajorCode) throw Refusal("Chọn một ngành trên cây tổ chức.");
  major_ = code.left(kMajorCode);
  LoadUnitsOfMajor();
}

void CoursePage::LoadUnitsOfMajor() {
  const QList<moodle::Unit> units = moodle::unitsOfMajor(major_);
  {
    const grid::Grid::Loading loading(*units_);
    units_->clear();
    if (!units.isEmpty()) units_->setTitle(major_ + ": " + GetTenNganh(major_));
    int term = -1, inTerm = 0;
    for (const moodle::Unit& unit : units) {
      if (std::exchange(term, unit.term) != unit.term) {
        const int heading = units_->addRow();
        units_->setRowColours(heading, kHighlight);
        standForOthers(*units_, heading);
        units_->setText(heading, "MahP", term > 0 ? QString("HK %1").arg(term) : "Tốt nghiệp");
        inTerm = 0;
      }
      const int row = units_->addRow(unit.code, unit.course);
      units_->setRowLevel(row, grid::Group1);
      units_->setText(row, "Stt", QString::number(++inTerm));
      units_->setText(row, "MahP", unit.code);
      units_->setText(row, "TenHP", unit.name);
      units_->setText(row, "VietTat", unit.shortName);
      units_->setNumber(row, "Sotc", unit.credits);
      units_->setChecked(row, "chon", unit.course > 0);
      if (unit.course > 0) units_->setRowColours(row, online::kMarked);
    }
  }
  emit majorRead(major_);
}

void CoursePage::RegisterTickedUnits() {
  const QStringList codes = rowKeys(*units_, tickedRows(*units_));
  QStringList renamed;
  if (codes.isEmpty()) throw Refusal("Chưa chọn học phần nào ở cột [x].");
  for (const auto& [code, stored, wanted] : moodle::otherNames(major_, codes))
    if (AskLoss(QString("Học phần [%1] đã tồn tại trên moodle.\nBạn có muốn thay thế học phần [%2] không?")
                    .arg(stored, wanted)))
      renamed += code;
  moodle::registerUnits(major_, codes, renamed);
  const int row = units_->currentRow();
  LoadUnitsOfMajor();
  if (row > 0) units_->setCurrentCell(row, "chon");
}

void CoursePage::loadAccounts() {
  const TreeChoice node = currentChoice();
  accounts_->fill(moodle::accountsUnder(node.code, node.classes), node.name);
}

qint64 CoursePage::chosenCourse() const {
  const qint64 course = units_->rowId(units_->currentRow());
  if (course == 0) throw Refusal("Không xác định được học phần Hoặc học phần chưa đăng ký thi.");
  return course;
}

void CoursePage::LoadCourseAccounts() {
  if (units_->currentRow() == 0) throw Refusal("Chọn học phần đã đăng ký thi để xem danh sách Acc.");
  enrolledIn_ = units_->rowId(units_->currentRow());
  enrolled_->fill(moodle::accountsIn(enrolledIn_), chosenName());
}

void CoursePage::EnrolTickedAccounts() {
  const qint64 course = chosenCourse();
  const QList<qint64> accounts = accounts_->tickedAccounts();
  if (!AskYesNo("Chắc chắn đăng ký thi học phần: " + chosenName() + " những Acc đang chọn")) return;
  moodle::enrol(course, accounts);
  LoadCourseAccounts();
}

void CoursePage::EnrolMajorAccounts() {
  const qint64 course = chosenCourse();
  QList<qint64> accounts;
  for (const moodle::Account& account : moodle::accountsUnder(major_)) accounts += account.id;
  moodle::enrol(course, accounts);
  LoadCourseAccounts();
}

void CoursePage::UnenrolTickedAccounts() {
  const qint64 course = chosenCourse();
  const QList<qint64> accounts = enrolled_->tickedAccounts();
  if (course != enrolledIn_)
    throw Refusal(
        "Danh sách \"Tài khoản thi\" là của học phần khác. Hãy \"Xem Acc thi\" của học phần đang chọn.");
  if (!AskLoss("Chắc chắn xóa Acc đang chọn?" + enrolled_->tickedNames())) return;
  moodle::unenrol(course, accounts);
  LoadCourseAccounts();
}
