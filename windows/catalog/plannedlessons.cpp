#include "windows/catalog/plannedlessons.h"

#include "rules/catalog/unitlist.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"
#include "rules/grades/register/absences.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/tablerows.h"
#include "windows/lists/headingrows.h"
#include "windows/shared/pickers/unitinlist.h"

using catalog::LessonPlan;
using grid::Cell;
using grid::Locked;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",          "TT",                        40,  Cell::Text,   Locked, grid::Centred, grid::Back(224, 233, 233)},
    {"tieude",       "Tên bài giảng",             230, Cell::Memo,   grid::MaxLength(500)},
    {"Noidung",      "Nội dung",                  300, Cell::Memo,   grid::MaxLength(1000)},
    {"SotietLT",     "LT",                        50,  Cell::Number, grid::Format("0")},
    {"SotietTH",     "TH",                        50,  Cell::Number, grid::Format("0")},
    {"SotietKT",     "KT",                        50,  Cell::Number, grid::Format("0")},
    {"LoaiBaiGiang", "Loại bài giảng",            90,  Cell::List,   Tag("TI")},
    {"magv",         "Giáo viên dự kiến",         130, Cell::List,   Tag("staff")},
    {"ngayhoc",      "Ngày học dự kiến",          95,  Cell::Date},
    {"_sotiet",      "Số tiết TKB",               60,  Cell::Number, Locked, grid::Hidden, grid::Format("0"), grid::Back(255, 224, 192)},
    {"_magv",        "Giáo viên",                 130, Cell::Text,   Locked, grid::Hidden, grid::Back(255, 224, 192)},
    {"_ngayhoc",     "Ngày học",                  95,  Cell::Text,   Locked, grid::Hidden, grid::Back(255, 224, 192)},
    {"_vang",        "Số SV vắng",                60,  Cell::Number, Locked, grid::Hidden, grid::Back(255, 224, 192)},
    {"thietbi",      "Thiết bị, đồ dùng học tập", 120, Cell::Text,   grid::MaxLength(250)},
    {"_chuky",       "Chữ ký giáo viên",          80,  Cell::Text,   Locked, grid::Hidden},
    {"DiemDanh",     "GV điểm danh",              70,  Cell::Check,  Locked, grid::Hidden},
    {"Ghichu",       "Ghi chú",                   100, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

constexpr const char* kHeldColumns[] = {"_sotiet", "_magv", "_ngayhoc", "_vang", "_chuky", "DiemDanh"};
const QColor kTotalBack(188, 207, 249);
constexpr char kTotal[] = "total";  // key of the last row

/// The plan that "Copy" remembered, for any window of its kind.
LessonPlan copiedPlan;

/// Whoever teaches a class of a major reads the major's plan; who keeps the major changes it.
int rightsOn(const TreeChoice& choice) {
  const int rights = GetRight("ql_kh");
  return choice.kind == "lo" || mayKeep(choice.code.left(kMajorCode)) ? rights : rights & ~Right::Edit;
}

/// Who teaches the unit and when, for the head of the printed list.
QString teachingLines(const catalog::Teaching& teaching) {
  if (teaching.teacher.isEmpty()) return {};
  return QString(
             "[B]Giáo viên phụ trách:    %1\n[EI]Thời gian học:                Từ ngày  %2  đến ngày  %3\n")
      .arg(GetHoTenGV(teaching.teacher).toUpper(), dateText(teaching.begins), dateText(teaching.ends));
}

/// The first one of the term that runs today; empty when the class has none in it.
QString runningUnit(const QString& classCode) {
  const QString term = plans::planAt(sys::today()).code.left(kYearAndTerm);
  if (term.isEmpty()) return {};
  return unitInKey(LoadHocPhanLop(classCode, {.term = GetHocKyLop(term, classCode)}).value(0).key);
}

}  // namespace

// clang-format off
const ToolOf<udeHocBongCT> udeHocBongCT::kTools[] = {
    {"open",  "Đọc bài giảng chi tiết",         "refresh",  Right::None, &udeHocBongCT::open},
    {"open1", "Đọc bài giảng thực tế",          "calendar", Right::None, &udeHocBongCT::LoadBaiGiangThucTe, true},
    {"new",   "Thêm mới bài giảng chi tiết",    "add",      Right::Edit, &udeHocBongCT::newLesson,          true},
    {"save",  "Cập nhật bài giảng chi tiết",    "save",     Right::Edit, &udeHocBongCT::saveList,           true},
    {"copy",  "Copy bài giảng chi tiết",        "copy",     Right::Edit, &udeHocBongCT::copyPlan,           true},
    {"paste", "Paste bài giảng chi tiết",       "paste",    Right::Edit, &udeHocBongCT::pastePlan},
    {"up",    "Chuyển vị trí hồ sơ lên trên",   "up",       Right::Edit, &udeHocBongCT::moveUp},
    {"down",  "Chuyển vị trí hồ sơ xuống dưới", "down",     Right::Edit, &udeHocBongCT::moveDown},
    {"xoa",   "Xoá bài giảng",                  "delete",   Right::Edit, &udeHocBongCT::removeLessons},
};
// clang-format on

udeHocBongCT::udeHocBongCT(const TreeChoice& choice)
    : ListWindow("Chi tiết học phần", rightsOn(choice), "udeBaigiangCT", kColumns),
      cboHocPhan_(new ui::ComboList),
      hours_(new QLabel) {
  const bool isClass = choice.kind == "lo";
  plan_.owner = isClass ? choice.code : choice.code.left(kMajorCode);
  ownerText_ = isClass ? GetNganhText(plan_.owner).section('\n', 0, 0) : "Ngành: " + GetTenNganh(plan_.owner);

  setTools(kTools);
  if (isClass) {
    if (mayKeep(plan_.owner.left(kMajorCode)))
      addTool(
          {.key = "savenganh", .caption = "Cập nhật bài giảng Chi tiết cho ngành", .icon = "major"},
          Right::Edit, [this] { SaveBaiGiangNganh(); }, true);
    addTool({.key = "getnganh", .caption = "Lấy bài giảng Chi tiết của ngành", .icon = "class"}, Right::Edit,
            [this] { GetBaiGiangNganh(); });
  }
  addTool(
      {.key = "excel", .caption = "Cập nhật dữ liệu từ Windows Clipboard", .icon = "excel"}, Right::Edit,
      [this] { importLessons(); }, true);
  showTools();

  grid_->setFrozen(0, 2);
  cboHocPhan_->setObjectName("cboHocPhan");
  cboHocPhan_->setHeader(unitListCaptions(plan_.owner));
  cboHocPhan_->setItems(LoadHocPhanLop(plan_.owner) + ui::ComboItems{allItem()});
  cboHocPhan_->setMinimumWidth(300);
  if (isClass) selectUnitIn(*cboHocPhan_, runningUnit(plan_.owner));
  if (cboHocPhan_->currentKey().isEmpty()) cboHocPhan_->selectKey(cboHocPhan_->items().first().key);
  if (!choice.courseUnit.isEmpty()) selectUnitIn(*cboHocPhan_, choice.courseUnit);

  addChoices({{"Học phần:", cboHocPhan_}});
  addChoices({{"", hours_}});
  connect(cboHocPhan_, &ui::ComboList::chosen, this, [this] { DoToolBar("open"); });
  plan_.unit = unitInKey(cboHocPhan_->currentKey());
  LoadBaiGiangCT();
}

/// Goes over to the chosen course unit; back to the old one while its lessons can't be saved.
bool udeHocBongCT::takeUnit() {
  const auto keepInStep = qScopeGuard([this] { selectUnitIn(*cboHocPhan_, plan_.unit); });
  const QString unit = unitInKey(cboHocPhan_->currentKey());
  if (!mayLeaveRows()) return false;
  plan_.unit = unit;
  return true;
}

void udeHocBongCT::open() {
  if (takeUnit()) LoadBaiGiangCT();
}

/// Either view has a layout of its own.
void udeHocBongCT::showHeld(bool held) {
  showsHeld_ = held;
  for (const char* key :
       {"new", "save", "copy", "paste", "up", "down", "xoa", "savenganh", "getnganh", "excel"})
    toolBar().setVisible(key, !held);
  grid_->setEditable(!held && may(Right::Edit) && !plan_.unit.isEmpty());
  const QString layout = held ? "udeBaigiangCT_In" : "udeBaigiangCT";
  if (layout == grid_->layoutName()) return;
  grid_->setLayoutName(layout);
  for (const char* column : kHeldColumns) grid_->setColumnVisible(column, held);
  LoadGridLayout(*grid_);
}

void udeHocBongCT::showHead(const QString& start, const QString& teaching) {
  const CourseUnit unit = GetHocPhanInfo(plan_.unit);
  hours_->setText(unit.code.isEmpty() ? QString()
                                      : QString("%1 lý thuyết: %2;   %1 thực hành: %3;   Số tiết thi "
                                                "(Kiểm tra kết thúc môn): %4")
                                            .arg(start)
                                            .arg(unit.theoryHours)
                                            .arg(unit.practiceHours)
                                            .arg(unit.testHours));
  grid_->setTitle(plan_.unit.isEmpty() ? ownerText_ : "Học phần: " + unit.name + "\n" + ownerText_);
  grid_->setPrintInfo(JoinLayoutValues(plan_.owner, plan_.unit, {}, teaching + "[EI]" + hours_->text()));
}

sql::Recordset udeHocBongCT::read() { return catalog::loadLessons(plan_); }

void udeHocBongCT::store(sql::Recordset& lessons, const Lines& lines) {
  catalog::saveLessons(lessons, lines, plan_);
}

void udeHocBongCT::dress(int row, const sql::Row&) { grid_->fitRow(row); }

bool udeHocBongCT::isLeftOut(int row) const {
  return grid_->text(row, "tieude").trimmed().isEmpty() && grid_->text(row, "Noidung").trimmed().isEmpty();
}

/// Counts the lessons and adds up their hours in the last row.
void udeHocBongCT::summarise() {
  int total = grid_->findRow(kTotal);
  if (total == 0) {
    total = grid_->addRow(kTotal);
    grid_->setRowColours(total, kTotalBack);
    grid_->setRowAside(total, grid::Aside::Last);
  }
  for (; total < grid_->rowCount(); ++total) grid_->swapRows(total, total + 1);
  for (int row = 1; row < total; ++row) grid_->setText(row, "~tt", QString::number(row));
  for (const char* column : {"SotietLT", "SotietTH", "SotietKT", "_sotiet"}) {
    double sum = 0;
    for (int row = 1; row < total; ++row) sum += grid_->number(row, column);
    grid_->setNumber(total, column, sum);
  }
}

void udeHocBongCT::LoadBaiGiangCT() {
  showHeld(false);
  showHead("Số tiết");
  load();
}

void udeHocBongCT::LoadBaiGiangThucTe() {
  if (!takeUnit() || plan_.unit.isEmpty()) return;
  showHeld(true);
  showHead("Tổng số tiết", teachingLines(catalog::teachingOf(plan_)));

  const sql::Recordset planned = catalog::loadLessons(plan_);
  const timetable::LessonLog log = timetable::LoadBaiGiang(plan_.unit, plan_.owner);
  const QMap<QDate, int> absences = grades::DemTietVangTheoNgay(plan_.unit, plan_.owner);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (int i = 0; i < log.size(); ++i) {
    const int row = grid_->addRow();
    if (i < planned.rowCount()) showRecord(*grid_, row, planned.row(i));
    if (log[i].ViTri) showHeldLesson(row, log[i], absences.value(log[i].NgayHoc));
    grid_->fitRow(row);
  }
  summarise();
  setChanged(false);
}

void udeHocBongCT::showHeldLesson(int row, const timetable::BaiGiangRec& lesson, int absences) {
  const QString teacher = GetHoTenGV(lesson.MaGV);
  if (lesson.SoGio > 0) grid_->setNumber(row, "_sotiet", lesson.SoGio);
  grid_->setText(row, "_magv", teacher.toUpper() == "ADMIN" ? QString() : teacher);
  grid_->setText(row, "_ngayhoc", dateText(lesson.NgayHoc));
  grid_->setNumber(row, "_vang", absences);
  grid_->setChecked(row, "DiemDanh", lesson.DiemDanh);
}

void udeHocBongCT::newLesson() {
  if (plan_.unit.isEmpty()) return ShowInfoMsg("Chọn một học phần trước.");
  const int row = grid_->findRow(kTotal);
  grid_->insertRow(row);
  summarise();
  grid_->setCurrentCell(row, "tieude");
  grid_->setFocus();
}

/// What was held is only shown. Lines that were emptied are gone after saving.
bool udeHocBongCT::save() {
  if (showsHeld_) return true;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowId(row) != 0 && isLeftOut(row)) grid_->setRowChanged(row, false);
  if (!ListWindow::save()) return false;
  load();
  return true;
}

QString udeHocBongCT::unitLine() const {
  return plan_.unit.isEmpty() ? "TẤT CẢ MÔN HỌC CỦA LỚP"
                              : "MÔN: " + GetHocPhanInfo(plan_.unit).name.toUpper();
}

/// What is copied is what was saved.
void udeHocBongCT::copyPlan() {
  if (!mayLeaveRows()) return;
  copiedPlan = plan_;
  LoadBaiGiangCT();
}

void udeHocBongCT::pastePlan() {
  if (copiedPlan.unit.isEmpty() || plan_.unit.isEmpty() || copiedPlan == plan_)
    return ShowErrorMsg("Chọn lớp/HP khác để Paste kế hoạch chi tiết.");
  if (!AskLoss("Xóa bài giảng chi tiết của HP này và Paste bài giảng chi tiết của HP: " +
               GetHocPhanInfo(copiedPlan.unit).name + " vào?\n\nChắc chắn copy?"))
    return;
  catalog::replaceLessons(plan_, copiedPlan);
  LoadBaiGiangCT();
}

void udeHocBongCT::moveUp() { move(-1); }
void udeHocBongCT::moveDown() { move(1); }

bool udeHocBongCT::isLesson(int row) const {
  return row >= 1 && row <= grid_->rowCount() && grid_->rowKey(row) != kTotal;
}

/// The order is kept by the next save.
void udeHocBongCT::move(int step) {
  const int row = chosenRow(*grid_);
  int other = row + step;
  while (grid_->isRowHidden(other)) other += step;
  if (!isLesson(row) || !isLesson(other)) return;
  grid_->swapRows(row, other);
  summarise();
  grid_->setCurrentCell(other, grid_->currentColumn());
  keepOrder();
}

void udeHocBongCT::removeLessons() {
  QList<int> rows = chosenRows(*grid_);
  rows.removeIf([this](int row) { return !isLesson(row); });
  if (rows.isEmpty() || !AskLoss("Chắc chắn xoá bài giảng đang chọn?" + RowNames(*grid_, rows, "tieude")))
    return;
  QList<qint64> ids;
  for (const int row : std::as_const(rows))
    if (const qint64 id = storedId(row)) ids.append(id);
  catalog::deleteLessons(ids);
  std::ranges::sort(rows, std::greater());
  for (const int row : std::as_const(rows)) removeRow(row);
}

void udeHocBongCT::GetBaiGiangNganh() {
  if (!AskYesNo("Chắc chắn lấy bài giảng chi tiết của NGÀNH cho lớp này?") ||
      !AskLoss("Xóa tất cả nội dung bài giảng của lớp\nCopy dữ liệu về bài giảng của ngành cho lớp\n\n" +
               unitLine()))
    return;
  catalog::replaceLessons(plan_, {plan_.unit, plan_.owner.left(kMajorCode)});
  LoadBaiGiangCT();
}

void udeHocBongCT::SaveBaiGiangNganh() {
  if (!AskYesNo("Chắc chắn cập nhật bài giảng chi tiết cho NGÀNH?") ||
      !AskLoss("Xóa tất cả nội dung bài giảng của ngành\nCopy dữ liệu về bài giảng của lớp cho ngành\n\n" +
               unitLine()) ||
      !mayLeaveRows())
    return;
  catalog::replaceLessons({plan_.unit, plan_.owner.left(kMajorCode)}, plan_);
  LoadBaiGiangCT();
}

void udeHocBongCT::importLessons() {
  if (!grid_->isEditable()) return ShowErrorMsg("Không có quyền thêm hồ sơ sinh viên");
  importCells();
}
