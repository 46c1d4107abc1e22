#include "windows/plans/planeditor.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "grid/listing.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "rules/plans/planchoices.h"
#include "rules/plans/planheads.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/cells.h"
#include "windows/plans/planboxes.h"
#include "windows/printing/showreport.h"

using grid::Back, grid::Cell, grid::Hidden, grid::Locked, grid::MaxLength;
using namespace plans;

namespace {

// A column that can be typed in is the field of its key.
// clang-format off
const grid::Column kColumns[] = {
    {"tt",           "TT",                   40,  Cell::RowNumber},
    {"mahp",         "Mã số",                122, Cell::Text,   Locked},
    {"tenhp",        "Tên học phần/Tên lớp", 200, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"tiendo",       "Tiến độ",              200, Cell::Text,   Locked, Hidden},
    {"VietTat",      "Viết tắt",             75,  Cell::Text,   Locked},
    {"heso",         "ĐVHT",                 45,  Cell::Number, Locked},
    {"sogio",        "Tổng số tiết",         50,  Cell::Number, Locked},
    {"LyThuyet",     "Lý thuyết",            50,  Cell::Number, Locked},
    {"ThucHanh",     "Thực hành",            45,  Cell::Number, Locked},
    {"slsv2",        "Số SV",                40,  Cell::Number, Locked},
    {"magv",         "Giáo viên",            165, Cell::List},
    {"ngaybd",       "Ngày bắt đầu",         90,  Cell::Date,   Back(255, 224, 192)},
    {"ngaykt",       "Ngày kết thúc",        90,  Cell::Date,   Back(255, 224, 192)},
    {"DaHoc",        "Đã học xong",          50,  Cell::Check,  Back(240, 158, 159)},
    {"Giaodiem",     "Giao điểm",            45,  Cell::Check},
    {"Khoadiem",     "Khoá điểm web",        70,  Cell::Check},
    {"hoanthanh",    "Hoàn thành",           50,  Cell::Check},
    {"ThoiGian",     "Thời gian đào tạo",    70,  Cell::Text,   Locked},
    {"ngaykiemtra",  "ngày KT",              90,  Cell::Date},
    {"phongkiemtra", "Phòng KT",             70,  Cell::Text,   MaxLength(20)},
    {"TGkiemtra",    "Thời gian KT",         70,  Cell::Text,   MaxLength(100)},
    {"ngaythi",      "ngày thi",             90,  Cell::Date},
    {"lichThi",      "Phòng thi",            70,  Cell::Text,   MaxLength(250)},
    {"tgThi",        "Thời gian thi",        70,  Cell::Text,   MaxLength(100)},
    {"dathanhtoan",  "Đã Thanh toán",        65,  Cell::Check,  Locked, Back(128, 255, 128)},
    {"ghichu",       "Ghi chú",              150, Cell::Text,   MaxLength(255)},
    {"PhongHoc",     "Phòng học",            70,  Cell::List,   Hidden},
    {"LichHoc",      "Lịch học",             90,  Cell::Text,   Locked, Hidden},
};
// clang-format on

constexpr char kLastPlan[] = "kehoachHocKy";

/// A unit that nears its end, ends, or has run over it stands out.
QColor progressColour(double percent) {
  return percent > 100   ? QColor(255, 0, 0)
         : percent >= 95 ? QColor(255, 0, 255)
         : percent >= 90 ? QColor(240, 158, 159)
                         : QColor(128, 128, 255);
}

}  // namespace

// clang-format off
const ToolOf<udeKehoach> udeKehoach::kTools[] = {
    {"doclai",     "Đọc lại dữ liệu",                          "refresh", Right::None,   &udeKehoach::refresh},
    {"open",       "Mở kế hoạch Hiện tại theo môn",            "list",    Right::None,   &udeKehoach::open<By::Unit>},
    {"openlop",    "Mở kế hoạch Hiện tại theo lớp",            "class",   Right::None,   &udeKehoach::open<By::Class>},
    {"openHTMon",  "Mở kế hoạch Hoàn thành theo môn",          "check",   Right::None,   &udeKehoach::open<By::Unit, true>, true},
    {"openHTLop",  "Mở kế hoạch Hoàn thành theo lớp",          "diploma", Right::None,   &udeKehoach::open<By::Class, true>},
    {"open0",      "Mở kế hoạch tuyển sinh",                   "folder",  Right::None,   &udeKehoach::open<By::Unit, false, true>, true},
    {"Them",       "Thêm học phần",                            "add",     Right::Edit,   &udeKehoach::pickUnits, true},
    {"ThemLop",    "Thêm lớp học",                             "users",   Right::Edit,   &udeKehoach::addClass},
    {"del",        "Xóa học phần, Xóa lớp",                    "delete",  Right::Delete, &udeKehoach::removeRows},
    {"movevaoKH",  "Chuyển kế hoạch thực tế lớp vào kế hoạch", "left",    Right::Edit,   &udeKehoach::takeClassPlans, true},
    {"movevaoLop", "Chuyển kế hoạch vào kế hoạch thực tế lớp", "right",   Right::Edit,   &udeKehoach::giveToClasses},
    {"GG",         "Phân chia giờ giảng",                      "user",    Right::Edit,   &udeKehoach::splitHours, true},
    {"gchu",       "Ẩn/hiện Cập nhật ghi chú",                 "edit",    Right::Edit,   &udeKehoach::switchNote},
    {"copy",       "Copy giáo viên",                           "copy",    Right::Edit,   &udeKehoach::copyTeachers, true},
    {"paste",      "Paste giáo viên",                          "paste",   Right::Edit,   &udeKehoach::pasteTeachers},
    {"In",         "In kế hoạch có ghi chú",                   "print",   Right::Print,  &udeKehoach::print, true},
    {"tiendo",     "Xem tiến độ thực tế theo TKB",             "chart",   Right::Print,  &udeKehoach::XemTienDo, true},
    {"tiendoct",   "Xem chi tiết theo TKB",                    "clock",   Right::Print,  &udeKehoach::showLessons},
};
// clang-format on

udeKehoach::udeKehoach(const TreeChoice& node)
    : ChildWindow("Kế hoạch giảng dạy", GetRight(kPlanRights)),
      boxes_(new PlanBoxes(this)),
      byDates_(new QCheckBox("Học từ ngày:")),
      hideTaught_(new QCheckBox("Ẩn/hiện học phần đã học")),
      hidePaid_(new QCheckBox("Ẩn/hiện học phần đã thanh toán")),
      from_(new ui::DateBox),
      to_(new ui::DateBox),
      grid_(addGrid("udelistkh", kColumns)) {
  setTools(kTools);
  addChoices({{"Năm học:", boxes_->years},
              {"", boxes_->plans},
              {"", byDates_},
              {"", from_},
              {"đến:", to_},
              {"", hideTaught_},
              {"", hidePaid_}});
  addNotePanel();
  grid_->setFrozen(0, 3);
  grid_->setListCaptions("magv", {"Họ và tên", "Mã GV", "Đơn vị"});
  grid_->installEventFilter(this);
  boxes_->select(GetConfig(kLastPlan, {}, Scope::User));

  const auto reload = [this] { safely([this] { refresh(); }); };
  connect(boxes_, &PlanBoxes::chosen, this, [this] {
    safely([this] {
      if (!mayLeaveRows()) return boxes_->select(view_.plans);
      SetConfig(kLastPlan, boxes_->selector(), {}, Scope::User);
      load();
    });
  });
  connect(byDates_, &QCheckBox::toggled, this, reload);
  for (ui::DateBox* box : {from_, to_}) {
    box->setDate(sys::today());
    box->setMaximumWidth(box->fontMetrics().horizontalAdvance("00/00/0000") * 7 / 4);
    connect(box, &ui::DateBox::dateChanged, this, [this, reload] {
      if (byDates_->isChecked()) reload();
    });
  }
  for (const auto& [box, name] : {std::pair(hideTaught_, "chkDa"), std::pair(hidePaid_, "chkThanhToan")}) {
    box->setObjectName(name);
    connect(box, &QCheckBox::toggled, this, &udeKehoach::hideFinished);
  }
  connect(grid_, &grid::Grid::changing, this, &udeKehoach::noteOld);
  connect(grid_, &grid::Grid::changed, this, &udeKehoach::noteEdit);
  connect(grid_, &grid::Grid::changesFinished, this, &udeKehoach::storeEdits);
  tellStoredAtOnce(*grid_);
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    if (column == grid_->column("sogio") && grid_->rowId(row)) DoToolBar("GG");
  });
  choose(node);
}

void udeKehoach::addNotePanel() {
  notePanel_ = new QWidget;
  noteSubject_ = new QLabel;
  note_ = new QPlainTextEdit;
  note_->setFixedHeight(note_->fontMetrics().height() * 4);
  auto* store = new QPushButton("Lưu");
  auto* places = new QGridLayout(notePanel_);
  places->addWidget(new QLabel("Ghi chú:"), 0, 0);
  places->addWidget(noteSubject_, 0, 1);
  places->addWidget(note_, 1, 0, 1, 2);
  places->addWidget(store, 1, 2);
  places->setColumnStretch(1, 1);
  countEntry(*note_);
  connect(store, &QPushButton::clicked, this, [this] { safely([this] { save(); }); });
  setContent(grid_);
  layout()->addWidget(notePanel_);
  notePanel_->hide();
}

/// No course unit belongs to a major or a class: these begin with the view by class.
void udeKehoach::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  node_ = node;
  view_ = {node.code.size() > kUnitCode ? By::Class : By::Unit};
  load();
}

void udeKehoach::takeNode() { node_ = chosenNode(node_); }

void udeKehoach::refresh() {
  if (mayLeaveRows()) load();
}

bool udeKehoach::save() {
  if (!isEntryChanged()) return true;
  Edited<QString> note{readNote_, note_->toPlainText()};
  storeAndShow(
      note, [&] { savePlanNote(view_.plans, node_.code, note); }, [&] { showNote(note); });
  return true;
}

void udeKehoach::showNote(const Edited<QString>& note) {
  readNote_ = note.seen;
  if (note_->toPlainText() != note.seen) note_->setPlainText(note.seen);
  entryShown();
  if (note.now != note.seen) note_->setPlainText(note.now);  // still to be stored
}

/// With Ctrl, since capitals begin names, and look for rows where nothing can be typed.
bool udeKehoach::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::KeyPress || grid_->isCellOpen()) return false;
  const QKeyCombination keys = static_cast<QKeyEvent*>(event)->keyCombination();
  const char* tool = keys == (Qt::CTRL | Qt::SHIFT | Qt::Key_C)   ? "copy"
                     : keys == (Qt::CTRL | Qt::SHIFT | Qt::Key_V) ? "paste"
                                                                  : nullptr;
  if (!tool) return false;
  DoToolBar(tool);
  return true;
}

void udeKehoach::load() {
  const bool byDates = byDates_->isChecked(), byClass = view_.by == By::Class;
  view_.node = nodeOf(node_);
  view_.plans = boxes_->selector();
  view_.from = byDates ? from_->date() : QDate();
  view_.to = byDates ? to_->date() : QDate();
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setListItems("magv", staffItems());
  grid_->setListItems("PhongHoc", roomsById());
  rows_.clear();
  grid_->setEditable(may(Right::Edit) && !boxes_->plan().isEmpty());
  grid_->setColumnVisible("tiendo", false);
  for (const char* tool : {"Them", "ThemLop"}) toolBar().setEnabled(tool, !byClass);
  showTitle();
  if (byDates && !view_.byDates()) throw Refusal("Nhập đủ ngày bắt đầu và ngày kết thúc.");

  const bool withPlans = !byDates && boxes_->plan().isEmpty();
  const bool withGroups = !byClass || node_.code.size() != kClassCode;
  QString plan, group;
  int groups = 0, inGroup = 0;
  for (const ListedRow& planned : listPlan(view_)) {
    if (withPlans && std::exchange(plan, planned.plan) != planned.plan) {
      const int heading = addHeadingRow(*grid_, grid::Heading, kHighlight);
      grid_->setRowFont(heading, listFont(ListFont::Heading));
      grid_->setText(heading, "tenhp",
                     (byClass ? "Học kỳ " : "Kỳ ") + planTerm(plan) +
                         (plan.mid(5, 1) == "1" ? "" : ' ' + GetTenHeDT(planned.classCode)));
      group.clear();
      groups = inGroup = 0;
    }
    const QString code = byClass ? planned.classCode : planned.unit;
    if (withGroups && std::exchange(group, code) != code) {
      const int row = addGroup(code, byDates ? boxes_->plan() : planned.plan, ++groups);
      if (byClass) grid_->setNumber(row, "slsv2", planned.students);
      inGroup = 0;
    }
    const int row = grid_->addRow();
    showRow(row, planned);
    grid_->setRowLevel(row, (withPlans + withGroups) * grid::Group1);
    grid_->setText(row, "tt", (withGroups ? QString::number(groups) + '.' : "") + QString::number(++inGroup));
  }
  if (withPlans)
    for (const char* hours : {"sogio", "LyThuyet", "ThucHanh"}) grid_->sumIntoHeadings(hours, grid::Group1);
  hideFinished();
  WriteAudit((byClass ? "Load kế hoạch: Lop: " : "Load kế hoạch HP: ") + boxes_->planText() + '-' +
             boxes_->yearText() +
             (byDates ? " Ngày:" + dateText(view_.from) + " - " + dateText(view_.to) : ""));
}

void udeKehoach::showTitle() {
  const bool isClass = node_.code.size() == kClassCode;
  const QString when = view_.byDates() ? "Học từ ngày " + dateText(view_.from) + " đến " + dateText(view_.to)
                                       : "Năm học " + boxes_->yearText() + ' ' + boxes_->planText();
  const QString whose = isClass ? "Lớp: " + GetLopHPInfo(node_.code) : node_.name;
  grid_->setTitle(whose + "      " + when +
                  (view_.completed   ? " - Đã hoàn thành"
                   : view_.admission ? " - Tuyển sinh"
                                     : ""));
  grid_->setPrintInfo(isClass ? JoinLayoutValues(node_.code, {}, when) : QString());
  noteSubject_->setText(isClass ? GetNganhText(node_.code).simplified() : node_.name);
  if (isEntryChanged()) return;  // the same rows are read anew while he writes
  const QString note = planNote(view_.plans, node_.code);
  showNote({note, note});
}

int udeKehoach::addGroup(const QString& code, const QString& plan, int number) {
  const bool withPlans = !view_.byDates() && boxes_->plan().isEmpty();
  const int row = grid_->addRow(code);
  grid_->setRowLevel(row, withPlans * grid::Group1);
  grid_->setRowColours(row, kHeadingRow);
  standForOthers(*grid_, row);
  grid_->setCell(row, "tt", QString::number(number), plan);
  if (view_.by == By::Unit) {
    showUnit(row, code);
  } else {
    grid_->setText(row, "mahp", code);
    grid_->setText(row, "tenhp", GetLopHPInfo(code));
  }
  return row;
}

void udeKehoach::showUnit(int row, const QString& code) {
  const CourseUnit unit = GetHocPhanInfo(code);
  grid_->setText(row, "mahp", code);
  grid_->setText(row, "tenhp", unit.name);
  grid_->setText(row, "VietTat", unit.shortName);
  for (const auto& [column, number] : {std::pair("heso", unit.credits),
                                       {"sogio", unit.hours},
                                       {"LyThuyet", unit.theoryHours},
                                       {"ThucHanh", unit.practiceHours}})
    grid_->setNumber(row, column, number);
}

void udeKehoach::showRow(int row, const ListedRow& planned) {
  rows_.insert(planned.id, planned);
  grid_->setRowId(row, planned.id);
  grid_->setRowKey(row, planned.unit);
  if (view_.by == By::Class) {
    showUnit(row, planned.unit);
  } else {
    grid_->setText(row, "mahp", planned.classCode);
    grid_->setText(row, "tenhp", GetLopHPInfo(planned.classCode));
  }
  if (view_.by == By::Unit || node_.code.size() == kClassCode)
    grid_->setNumber(row, "slsv2", planned.students);
  grid_->setCell(row, "magv", GetHoTenGV(planned.teacher), planned.teacher);
  grid_->setCell(row, "PhongHoc", GetPhongHoc(planned.room).name,
                 planned.room ? QString::number(planned.room) : "");
  const std::pair<const char*, QString> texts[] = {
      {"ngaybd", dateText(planned.begins)},
      {"ngaykt", dateText(planned.ends)},
      {"ThoiGian", majorOf(planned.classCode).duration},
      {"ngaykiemtra", dateText(planned.testDate)},
      {"phongkiemtra", planned.testRoom},
      {"TGkiemtra", planned.testTime},
      {"ngaythi", dateText(planned.examDate)},
      {"lichThi", planned.examRooms},
      {"tgThi", planned.examTime},
      {"ghichu", planned.note},
      {"LichHoc", GetLichHocText(GetThongTinLop(planned.classCode).schedule)}};
  for (const auto& [column, text] : texts) grid_->setText(row, column, text);
  for (const auto& [column, on] : {std::pair("DaHoc", planned.taught),
                                   {"Giaodiem", planned.handedOver},
                                   {"Khoadiem", planned.webLocked},
                                   {"hoanthanh", planned.completed},
                                   {"dathanhtoan", planned.paid}})
    grid_->setChecked(row, column, on);
}

/// A group goes with the last of its rows.
void udeKehoach::hideFinished() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = grid_->rowCount(); row >= 1; --row)
    if (grid_->rowId(row))
      grid_->setRowVisible(row, !(hideTaught_->isChecked() && grid_->isChecked(row, "DaHoc")) &&
                                    !(hidePaid_->isChecked() && grid_->isChecked(row, "dathanhtoan")));
    else if (isGroup(row) && isHeadingRow(*grid_, row))
      grid_->setRowVisible(row, !planRowsAt(row).isEmpty());
}

void udeKehoach::switchNote() { notePanel_->setVisible(notePanel_->isHidden()); }

void udeKehoach::print() {
  ShowReport(*grid_,
             {.rptHeaderCenter = grid_->title(), .rptFieldFoot = note_->toPlainText().replace('\n', '|')});
}

void udeKehoach::XemTienDo() {
  const QHash<QString, int> taught = periodsTaught(view_, to_->date().isValid() ? to_->date() : sys::today());
  const grid::Grid::Loading loading(*grid_);
  grid_->setColumnVisible("tiendo", true);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const PlanRow planned = rows_.value(grid_->rowId(row));
    const CourseUnit unit = GetHocPhanInfo(planned.unit);
    const double hours = unit.hoursToTeach();
    const int periods = taught.value(planned.classCode + planned.unit);
    const double percent = hours > 0 ? 100 * periods / hours : 0;
    grid_->setText(row, "tiendo",
                   periods > 0 ? unit.shortName +
                                     QString(":    %1 - %2 = %3").arg(hours).arg(periods).arg(hours - periods)
                               : "");
    grid_->setCellBar(row, "tiendo", percent / 100, progressColour(percent));
  }
}

void udeKehoach::showLessons() {
  const PlanRow& planned = currentPlanRow();
  runCommand("TK_GV_CT", {.kind = "lo",
                          .code = planned.classCode,
                          .name = GetLopHPInfo(planned.classCode),
                          .courseUnit = planned.unit,
                          .plan = planned.plan,
                          .teacher = planned.teacher});
}
