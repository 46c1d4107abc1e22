#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

#include "reportlib/core/reporttemplate.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/testcolumns.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/marksheet/columnlockwindow.h"
#include "windows/marksheet/lockstrip.h"
#include "windows/marksheet/marksheet.h"
#include "windows/marksheet/restudypanel.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/examlist.h"

using grades::MarkColumn;
using Sheet = udeDiemNhap_QD22;

// clang-format off
const ToolOf<Sheet> Sheet::kTools[] = {
    {"refresh",       "Đọc lại bảng điểm",                     "refresh",  Right::None, &Sheet::refresh},
    {"them1",         "Thêm cột điểm hệ số 1 ",                "column-1", Right::None, &Sheet::addTests<1>,       true},
    {"them2",         "Thêm cột điểm hệ số 2 ",                "column-2", Right::None, &Sheet::addTests<2>},
    {"xoa",           "Xóa cột điểm đã thêm",                  "clear",    Right::None, &Sheet::XoaCotKiemTra},
    {"tietvang",      "Quy định tiết vắng",                    "clock",    Right::Edit, &Sheet::showAbsenceRules,  true},
    {"thilai",        "Lọc danh sách theo cột ",               "filter",   Right::None, &Sheet::DanhSachThiLai,    true},
    {"thilai2",       "Lọc danh sách theo cột (LT+TH) ",       "eye",      Right::None, &Sheet::filterByParts},
    {"inthilai",      "In danh sách thi ",                     "exam",     Right::None, &Sheet::InDanhSach},
    {"xepphong",      "Xếp phòng thi - SBD ",                  "room",     Right::None, &Sheet::placeByNumber,     true},
    {"xepphongphach", "Xếp phòng thi - Phách",                 "key",      Right::None, &Sheet::placeByCode},
    {"clipsel",       "Chọn hồ sơ vào Clipboard",              "user",     Right::None, &Sheet::clipSelected,      true},
    {"clipselall",    "Chọn tất cả hồ sơ vào Clipboard",       "users",    Right::None, &Sheet::clipAll},
    {"copy",          "Copy điểm học phần này",                "copy",     Right::None, &Sheet::copyUnit,          true},
    {"paste",         "Paste điểm vào học phần này",           "paste",    Right::None, &Sheet::pasteUnit},
    {"tinhlai",       "Cập nhật lại bảng điểm",                "mark",     Right::None, &Sheet::TinhLaiBangDiem,   true},
    {"excel",         "Cập nhật điểm từ Clipboard",            "excel",    Right::None, &Sheet::importCells,       true},
    {"kxthilai",      "Kết xuất Thi lại",                      "retake",   Right::None, &Sheet::transferRetakes,   true},
    {"kxhoclai",      "Kết xuất Học lại",                      "restudy",  Right::None, &Sheet::transferRestudies},
    {"save",          "Lưu View web, khóa điểm",               "save",     Right::Edit, &Sheet::saveTicks,         true},
    {"lock",          "Quản lý khóa cột điểm",                 "lock",     Right::None, &Sheet::showLockWindow,    true},
    {"dkhoclai",      "Quản lý sinh viên học lại",             "class",    Right::None, &Sheet::showRestudies,     true},
    {"in",            "In theo Điều kiện dự thi",              "print",    Right::None, &Sheet::printByCondition,  true},
    {"intp",          "Bảng điểm thành phần",                  "settings", Right::None, &Sheet::ApMauInThanhPhan,  true},
    {"H",             "Trợ giúp",                              "help",     Right::None, &Sheet::showLegend,        true},
};
// clang-format on

namespace {

/// False when the user cancelled.
bool askForTests(marksheet::NewTests& tests) {
  QDialog dialog;
  dialog.setWindowTitle("Thêm cột điểm");
  auto* title = new QLineEdit(tests.title);
  auto* count = new QSpinBox;
  count->setRange(1, 10);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  auto* form = new QFormLayout(&dialog);
  form->addRow(QString("Tiêu đề cột hệ số: %1").arg(tests.coefficient), title);
  form->addRow("Số cột", count);
  form->addRow(buttons);
  title->selectAll();
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  if (!ui::dialogs().run(dialog)) return false;
  tests.title = title->text().trimmed();
  tests.count = count->value();
  return !tests.title.isEmpty();
}

}  // namespace

void Sheet::addTools() {
  QStringList leftOut;
  if (GetConfig("tachquyenlamdanhsachthi", "0") != "1") leftOut += "xepphongphach";
  if (grades::locksByTeacher()) leftOut += "lock";
  if (!marksheet::hasComponentLayout()) leftOut += "intp";
  setTools(kTools, {"thilai", "thilai2"}, leftOut);
}

void Sheet::requireUnit() const {
  if (!gate_) throw Refusal("Cần chọn môn học.");
}

void Sheet::refresh() {
  if (entry_.unit.isEmpty()) return;
  LuuViewWeb();
  showRows(Rows::Owner);
  LoadKyThi();
}

void Sheet::ThemCotKiemTra(int coefficient) {
  if (grid_->currentColumn() <= grid_->column("ngaysinh")) throw Refusal("Chọn vị trí để thêm cột");
  marksheet::NewTests tests{.coefficient = coefficient,
                            .title = marksheet::freeTestTitle(sheet_, coefficient),
                            .before = grid_->columnAt(grid_->currentColumn()).key};
  if (!askForTests(tests)) return;
  const QString remark = marksheet::ThemCotKiemTra(entry_, tests);
  QStringList before;
  for (const MarkColumn& column : sheet_.columns()) before += column.key;
  refresh();
  goToFirstOpenCell(before);  // the marks of the new test come next
  if (!remark.isEmpty()) ShowErrorMsg(remark);
}

void Sheet::XoaCotKiemTra() {
  const QString key = grid_->columnAt(grid_->currentColumn()).key;
  if (grades::testCoefficient(key) == 0) return ShowInfoMsg("Cột này không thể xóa");
  if (!AskLoss("Chắc chắn xóa cột này?\n" + grid_->columnAt(key).caption)) return;
  marksheet::XoaCotKiemTra(entry_, key);
  refresh();
}

void Sheet::showAbsenceRules() {
  const QString code = owner_.size() == kClassCode ? owner_ : codesOf(students_).value(0).left(kClassCode);
  runCommand("QuydinhTietVang", {.kind = "lo", .code = code});
}

void Sheet::DanhSachThiLai() {
  const bool wasDown = isToolDown("thilai");
  toggleMarkFilter("thilai");
  filterRows();
  if (wasDown) showFirstStudies();
}

void Sheet::filterByParts() {
  setTicked("thilai2", false);
  if (!std::exchange(partsFilter_, {}).isEmpty()) {
    filterRows();
    return showFirstStudies();
  }
  const MarkColumn* column = sheet_.column(grid_->columnAt(grid_->currentColumn()).key);
  const int sitting = !column || column->weight >= 2 ? 0 : column->weight < 1 ? 1 : 2;
  const MarkColumn *theory = sheet_.columnOfWeight(sitting == 1 ? 0.1 : 1.1),
                   *practice = sheet_.columnOfWeight(sitting == 1 ? 0.2 : 1.2);
  if (sitting == 0 || !theory || !practice) throw Refusal("Chọn cột THỰC HÀNH Hoặc LÝ THUYẾT để lọc.");
  if (!AskYesNo(QString("Đang lọc THỰC HÀNH và LÝ THUYẾT (Điểm<5) lần: %1").arg(sitting))) return;
  partsFilter_ = {theory->key, practice->key};
  setTicked("thilai2", true);
  filterRows();
}

void Sheet::showFirstStudies() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 2; row <= grid_->rowCount(); ++row)
    if (grid_->rowKey(row) == kFirstStudy) grid_->setRowVisible(row, grid_->isRowVisible(row - 1));
}

void Sheet::InDanhSach() {
  (new InChung({.vKey = metaObject()->className(),
                .VlistMaHs = shownStudents(),
                .vmaHP = entry_.unit,
                .Malop = owner_.size() < kClassCode ? QString() : owner_,
                .VThongTinThem = groupDates_},
               this))
      ->show();
}

void Sheet::placeByNumber() {
  LapDanhSachThi(*grid_, isGroup(owner_) ? owner_ : entry_.unit, owner_, {}, "ql_lap", whoCancelled(owner_));
}

void Sheet::placeByCode() {
  requireUnit();
  LapDanhSachThi(*grid_, isGroup(owner_) ? owner_ : entry_.unit, owner_, {}, "ql_taophach",
                 whoCancelled(owner_));
}

void Sheet::copyUnit() { maHPSaoChep_ = laTotNghiep() ? QString() : entry_.unit; }

void Sheet::pasteUnit() {
  if (laTotNghiep() || maHPSaoChep_.isEmpty())
    throw Refusal("Copy điểm của một học phần, rồi chọn học phần nhận điểm.");
  if (!AskLoss("CHÚ Ý: NÊN TẠO BACKUP DỮ LIỆU TRƯỚC KHI THỰC HIỆN CHỨC NĂNG NÀY.\n"
               "Khi PASTE điểm, dữ liệu điểm cũ sẽ bị đè.\nCopy cả danh sách Miễn/Cấm thi theo.\nChắc chắn "
               "chuyển?"))
    return;
  QStringList leftOut = marksheet::PasteDiem(entry_, maHPSaoChep_, shownStudents());
  refresh();
  for (QString& student : leftOut) student = GetHoSoSV(student).name;
  if (!leftOut.isEmpty()) ShowInfoMsg("Không chuyển được điểm của:\n" + leftOut.join('\n'));
}

void Sheet::TinhLaiBangDiem() {
  if (!laTotNghiep()) return showLines(grades::recomputeMarks(entry_, shownStudents()));
  grades::recomputeGraduation(entry_, shownStudents());
  reload();
}

void Sheet::transferRetakes() { ChuyenThiLaiHocLai(false); }

void Sheet::transferRestudies() {
  if (isGroup(owner_)) throw Refusal("Chức năng này không thực hiện cho nhóm.");
  ChuyenThiLaiHocLai(true);
}

void Sheet::ChuyenThiLaiHocLai(bool restudy) {
  QString question =
      QString("Chắc chắn chuyển vào %1 theo kết quả xét?").arg(restudy ? "HỌC LẠI" : "THI LẠI");
  const auto kind = grades::Repetition(restudy);
  const int untested = laTotNghiep() ? 0 : marksheet::repeatersWithoutTests(entry_, shownStudents(), kind);
  if (untested > 0) question += QString("\n%1 người chưa có điểm kiểm tra cũng được chuyển.").arg(untested);
  if (!AskYesNo(question)) return;
  const int count = laTotNghiep() ? marksheet::registerGraduationRetakes(entry_, shownStudents())
                                  : marksheet::ChuyenThiLaiHocLai(entry_, shownStudents(), kind);
  reload();
  notice_->setText(QString("Đã chuyển %1 lượt đăng ký.").arg(count));
}

void Sheet::saveTicks() {
  if (laTotNghiep() || sheet_.columns().isEmpty()) return;
  save();
  notice_->setText("Đã lưu.");
}

void Sheet::showLockWindow() {
  if (!gate_ || laTotNghiep()) return ShowInfoMsg("Cần chọn môn học.");
  const QString owner =
      owner_.size() == kMajorCode ? studentAt(grid_->currentRow()).left(kClassCode) : owner_;
  if (owner.isEmpty()) return ShowInfoMsg("Cần chọn 1 SV.");
  if (!lockWindow_) {
    lockWindow_ = new udeDiemNhap_KhoaCot(this);
    connect(lockWindow_, &udeDiemNhap_KhoaCot::saved, this,
            [this] { safely([this] { showStoredTicks(); }); });
  }
  if (lockWindow_->isVisible() && !lockWindow_->close()) return;
  lockWindow_->choose(owner, entry_.unit);
  lockWindow_->show();
  lockWindow_->raise();
}

void Sheet::showRestudies() {
  if (owner_.size() != kClassCode || entry_.unit.size() != kCourseUnitCode)
    throw Refusal("Chọn học phần để đăng ký thi lại.");
  restudies_->setVisible(restudies_->isHidden());
}

void Sheet::printByCondition() {
  if (!laTotNghiep()) showLocks();  // as they are now, with the time of printing
  GridTexts texts{.usualTitle = "BẢNG ĐIỂM", .rptHeaderCenter = grid_->title().replace('\n', '|')};
  if (cboDkien_->currentNumber() > 0 && !laTotNghiep() &&
      showsOnly([this](int row) { return passesFilters(row); }))
    texts.TenBaoCao = "DANH SÁCH " + cboDkien_->current().text.remove(" dự thi").toUpper() +
                      (GetQuyChe(owner_) == RegulationNumber::Elementary ? "|DỰ THI KẾT THÚC MÔN HỌC"
                                                                         : "|DỰ THI KẾT THÚC HỌC PHẦN");
  ShowReport(*grid_, texts);
}

void Sheet::ApMauInThanhPhan() {
  requireUnit();
  grid_->setLayoutName(kLayoutInDatabase);
  LoadGridLayout(*grid_);
  grid_->setColumnVisible(1, true);
}

void Sheet::showLegend() { runCommand("frmGhiChu", {}); }
