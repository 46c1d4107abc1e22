#include "windows/plans/teacherplans.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QSplitter>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "windows/base/listfonts.h"
#include "windows/lists/headingrows.h"
#include "windows/plans/cells.h"
#include "windows/plans/periodgrid.h"

using grid::Cell;
using namespace plans;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",        "TT",                40,  Cell::RowNumber},
    {"mahp",      "Mã số",             122, Cell::Text},
    {"tenhp",     "Giáo viên/Tên lớp", 175, Cell::Text},
    {"heso",      "Số tiết dạy",       55,  Cell::Number},
    {"slsv2",     "Số SV",             50,  Cell::Number},
    {"magv",      "Tên học phần",      220, Cell::Text},
    {"PhongHoc",  "Phòng học",         55,  Cell::Text},
    {"ngaybd",    "Ngày bắt đầu",      85,  Cell::Date},
    {"ngaykt",    "Ngày kết thúc",     85,  Cell::Date},
    {"Giaodiem",  "Giao điểm",         45,  Cell::Check, grid::Locked},
    {"hoanthanh", "Hoàn thành",        50,  Cell::Check, grid::Locked},
    {"ghichu",    "Ghi chú",           150, Cell::Text,  grid::Hidden},
};
// clang-format on

const QColor kTotalBack(192, 192, 192), kCopyingBack(255, 205, 205);

struct Load {
  double hours = 0, students = 0;

  void add(const Share& share) {
    hours += share.hours();
    students += share.students;
  }
  void show(grid::Grid& grid, int row) const {
    grid.setNumber(row, "heso", std::round(hours));
    grid.setNumber(row, "slsv2", std::round(students));
  }
};

}  // namespace

// clang-format off
const ToolOf<udeKeHoach_GV> udeKeHoach_GV::kTools[] = {
    {"open",    "Danh sách giảng viên hiện tại theo kế hoạch",   "refresh",  Right::None, &udeKeHoach_GV::open<false>},
    {"open1",   "Danh sách giảng viên hoàn thành theo kế hoạch", "check",    Right::None, &udeKeHoach_GV::open<true>},
    {"xemtkb",  "Xem thời khoá biểu của Giảng viên",             "calendar", Right::None, &udeKeHoach_GV::showChosenWeek, true},
    {"tkb",     "Xem thời khoá biểu tất cả Giảng viên",          "users",    Right::None, &udeKeHoach_GV::LoadTKBTatCa},
    {"saveTKB", "Lưu Thời khoá biểu",                            "save",     Right::Edit, &udeKeHoach_GV::saveWeek, true},
    {"copy",    "Sao chép thời khoá biểu",                       "copy",     Right::Edit, &udeKeHoach_GV::switchCopying},
    {"close",   "Đóng cửa sổ thời khoá biểu",                    "close",    Right::None, &udeKeHoach_GV::closeWeek},
};
// clang-format on

udeKeHoach_GV::udeKeHoach_GV()
    : ChildWindow("Kế hoạch giảng viên", GetRight("gv")),
      plans_(new ui::ComboList),
      teachers_(new ui::ComboList),
      weeks_(new ui::ComboList),
      editing_(new QCheckBox("Chỉnh sửa thời khóa biểu")),
      list_(addGrid("udeKH_GV", kColumns)),
      weekGrid_(addGrid("TKB", periodColumns())) {
  setTools(kTools, {"copy"}, plansOnlyForSelf() ? QStringList{"tkb"} : QStringList());
  offerPlans(*plans_);
  offerYearWeeks(*weeks_);
  teachers_->setObjectName("CboGV");
  teachers_->setItems({{.text = gHoTen, .key = gMaHs}});
  teachers_->selectKey(gMaHs);
  teachers_->setEnabled(!plansOnlyForSelf());
  editing_->setEnabled(may(Right::Edit));
  addChoices({{"Kế hoạch:", plans_}, {"Giảng viên:", teachers_}, {"Tuần:", weeks_}, {"", editing_}});
  auto* both = new QSplitter(Qt::Vertical);
  for (grid::Grid* grid : {list_, weekGrid_}) {
    grid->setEditable(false);
    both->addWidget(grid);
  }
  both->setSizes({400, 600});
  setContent(both);
  setFocusProxy(list_);
  weekGrid_->installEventFilter(this);
  weekGrid_->viewport()->installEventFilter(this);

  connect(plans_, &ui::ComboList::chosen, this, [this] { safely([this] { takePlan(); }); });
  connect(teachers_, &ui::ComboList::chosen, this, [this] {
    safely([this] {
      if (!mayLeaveWeek()) return;
      LoadKeHoach(false);
      LoadTKBGV(teachers_->currentKey());
    });
  });
  connect(weeks_, &ui::ComboList::chosen, this, [this] {
    if (copying_) return;
    safely([this] {
      if (!mayLeaveWeek()) return;
      LoadTKBGV(teacher_);
      if (listsWeeks_) LoadTKBTatCa();
    });
  });
  connect(weeks_, &ui::ComboList::ticksChanged, this, [this] { safely([this] { copyIntoTickedWeeks(); }); });
  takePlan();
}

// --- The list --------------------------------------------------------------------------------------------

void udeKeHoach_GV::takePlan() {
  if (!mayLeaveWeek()) return;
  offerTeachers();
  LoadKeHoach(false);
  LoadTKBGV(teachers_->currentKey().isEmpty() ? teacher_ : teachers_->currentKey());
}

void udeKeHoach_GV::offerTeachers() {
  if (plansOnlyForSelf()) return;
  const QString before = teachers_->currentKey();
  teachers_->setItems(withAll(LoadCboGVPhanChia(plans_->currentKey())));
  if (!teachers_->selectKey(before)) teachers_->selectText(allItem().text);
}

void udeKeHoach_GV::LoadKeHoach(bool completed) {
  const QString only = teachers_->currentKey();
  const QList<Assignment> assignments = assignmentsOf(plans_->currentKey(), completed, only);
  const grid::Grid::Loading loading(*list_);
  if (std::exchange(listsWeeks_, false)) {
    list_->setLayoutName("udeKH_GV");
    setColumns(*list_, kColumns);
  }
  list_->clear();
  rows_.clear();
  list_->setTitle(plans_->current().text + (only.isEmpty() ? "" : " - Giảng viên: " + GetHoTenGV(only)) +
                  (completed ? " - Đã hoàn thành" : ""));
  Load total, own;
  int heading = 0, teachers = 0, number = 0;
  for (const Assignment& assignment : assignments) {
    const QString teacher = assignment.share.teacher;
    if (only.isEmpty() && list_->rowKey(heading) != teacher) {
      heading = addHeadingRow(*list_, grid::Heading);
      list_->setRowKey(heading, teacher);
      list_->setText(heading, "tt", QString::number(++teachers));
      list_->setText(heading, "mahp", teacher);
      list_->setText(heading, "tenhp", GetHoTenGV(teacher));
      list_->setFolded(heading, true);
      own = {};
      number = 0;
    }
    const int row = list_->addRow(teacher, assignment.row.id);
    list_->setRowLevel(row, heading ? grid::Group1 : grid::Heading);
    list_->setText(row, "tt", (heading ? QString::number(teachers) + '.' : "") + QString::number(++number));
    showAssignment(row, assignment);
    total.add(assignment.share);
    own.add(assignment.share);
    own.show(*list_, heading);
  }
  const int last = addHeadingRow(*list_, grid::Heading, kTotalBack);
  list_->setRowFont(last, listFont(ListFont::Heading));
  list_->setRowAside(last, grid::Aside::Last);
  list_->setText(last, "tenhp", "Tổng cộng");
  total.show(*list_, last);
}

void udeKeHoach_GV::showAssignment(int row, const Assignment& assignment) {
  const auto& [planned, share] = assignment;
  rows_.insert(planned.id, planned);
  list_->setText(row, "mahp", planned.classCode);
  list_->setText(
      row, "tenhp",
      assignment.isHidden() ? "Lớp ngoài phạm vi quản lý của bạn" : GetLopHPInfo(planned.classCode));
  list_->setNumber(row, "heso", share.hours());
  list_->setNumber(row, "slsv2", share.students);
  list_->setCell(row, "magv", GetHocPhanInfo(planned.unit).name, planned.unit);
  list_->setText(row, "PhongHoc", GetPhongHoc(planned.room).name);
  list_->setText(row, "ngaybd", dateText(planned.begins));
  list_->setText(row, "ngaykt", dateText(planned.ends));
  list_->setChecked(row, "Giaodiem", planned.handedOver);
  list_->setChecked(row, "hoanthanh", planned.completed);
  list_->setText(row, "ghichu", planned.note);
}

void udeKeHoach_GV::LoadTKBTatCa() {
  QHash<QString, QList<PlannedLesson>> byTeacher;
  QStringList teachers, replaced;
  for (const PlannedLesson& lesson : plannedLessons(plan_, week_)) {
    byTeacher[lesson.teacher] += lesson;
    replaced += lesson.teacher;  // may teach nothing any more
  }
  for (const Assignment& assignment : assignmentsOf(plan_, false)) teachers += assignment.share.teacher;
  teachers += replaced;
  teachers.removeDuplicates();

  teachers_->selectText(allItem().text);
  const grid::Grid::Loading loading(*list_);
  listsWeeks_ = true;
  rows_.clear();
  list_->setLayoutName("TKB");
  setColumns(*list_, periodColumns());
  list_->setTitle(plans_->current().text + " - " + dateText(week_.first) + " - " + dateText(week_.sunday));
  for (const QString& teacher : std::as_const(teachers)) {
    const int heading = addHeadingRow(*list_, grid::Heading);
    list_->setText(heading, "tt", GetHoTenGV(teacher));
    addDays(*list_, grid::Group1, week_, byTeacher.value(teacher), classOf);
    for (int row = heading; row <= list_->rowCount(); ++row) list_->setRowKey(row, teacher);
  }
}

// --- The week --------------------------------------------------------------------------------------------

void udeKeHoach_GV::showChosenWeek() {
  const QString chosen = teachers_->currentKey();
  const QString teacher = chosen.isEmpty() ? list_->rowKey(list_->currentRow()) : chosen;
  if (teacher.isEmpty()) throw Refusal("Chọn một giảng viên trước.");
  LoadTKBGV(teacher);
}

bool udeKeHoach_GV::mayLeaveWeek() { return mayLeaveRows("Thời khoá biểu có thay đổi, Có lưu lại không?"); }

/// Without a teacher the week makes room for the list.
void udeKeHoach_GV::LoadTKBGV(const QString& teacher) {
  if (!mayLeaveWeek()) return;
  if (copying_) switchCopying();
  plan_ = plans_->currentKey();
  week_ = YearWeek::ofKey(weeks_->currentKey());
  teacher_ = teacher;
  readWeek();
  weekGrid_->setVisible(!teacher.isEmpty());
  for (const char* tool : {"saveTKB", "copy", "close"}) toolBar().setEnabled(tool, !teacher.isEmpty());
  drawWeek();
}

void udeKeHoach_GV::readWeek() {
  read_ = lessons_ = teacher_.isEmpty() ? QList<PlannedLesson>() : plannedLessons(plan_, week_, teacher_);
}

void udeKeHoach_GV::closeWeek() { LoadTKBGV({}); }

void udeKeHoach_GV::drawWeek() {
  const grid::Grid::Loading loading(*weekGrid_);
  weekGrid_->clear();
  weekGrid_->setTitle("Thời khoá biểu giảng viên: " + GetHoTenGV(teacher_) +
                      (copying_ ? " - Đánh dấu các tuần nhận bản sao trong danh sách tuần" : ""));
  addDays(*weekGrid_, grid::Heading, week_, lessons_, classOf);
  for (int row = 1; copying_ && row <= weekGrid_->rowCount(); ++row)
    weekGrid_->setRowColours(row, kCopyingBack);
}

bool udeKeHoach_GV::eventFilter(QObject*, QEvent* event) {
  const int row = weekGrid_->currentRow(), column = weekGrid_->currentColumn();
  const auto* mouse =
      event->type() == QEvent::MouseButtonRelease ? static_cast<QMouseEvent*>(event) : nullptr;
  const bool clicked =
      mouse && mouse->button() == Qt::LeftButton && weekGrid_->cellRect(row, column).contains(mouse->pos());
  const bool pressed =
      event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space;
  if (clicked || pressed)
    QMetaObject::invokeMethod(
        this, [=, this] { switchLesson(row, column); }, Qt::QueuedConnection);
  return pressed;
}

void udeKeHoach_GV::switchLesson(int row, int column) {
  if (!editing_->isChecked() || copying_ || row < 1 || column < 2) return;
  const QDate day = dateIn(weekGrid_->rowKey(row));
  const int period = column - 1, chosen = list_->currentRow();
  if (!lessons_.removeIf(
          [&](const PlannedLesson& l) { return l.day == day && l.period == period && !l.isHidden(); })) {
    const PlanRow planned = rows_.value(list_->rowId(chosen));
    if (!planned.id) return ShowErrorMsg("Chọn học phần của giảng viên " + GetHoTenGV(teacher_));
    if (list_->rowKey(chosen) != teacher_ || planned.classCode.size() != kClassCode)
      return ShowErrorMsg("Học phần này, giảng viên: " + GetHoTenGV(teacher_) + " không dạy");
    lessons_.append({0, day, period, teacher_, planned.unit, planned.classCode, planned.room});
  }
  setChanged(true);
  drawWeek();
  weekGrid_->setCurrentCell(row, column);
}

bool udeKeHoach_GV::save() {
  Edited<QList<PlannedLesson>> lessons{read_, lessons_};
  try {
    LuuTKBGV(plan_, week_, teacher_, lessons);
  } catch (const Overtaken&) {
    read_ = lessons.seen;
    lessons_ = lessons.now;
    drawWeek();
    throw;
  }
  readWeek();
  drawWeek();
  setChanged(false);
  return true;
}

void udeKeHoach_GV::switchCopying() {
  copying_ = !copying_;
  copiedInto_.clear();
  toolBar().setTicked("copy", copying_);
  const QSignalBlocker quiet(weeks_);
  weeks_->setTickedKeys({});
  weeks_->setTickMode(copying_);
  weeks_->selectKey(week_.key());  // the list opens there, and not at weeks of the same name that are over
  drawWeek();
}

/// Of weeks that are to be copied over, those that have lessons which the user wants to keep.
QStringList udeKeHoach_GV::weeksToKeep(const ui::ComboItems& weeks) const {
  QStringList planned, lines;
  for (const ui::ComboItem& week : weeks) {
    QList<PlannedLesson> lessons = plannedLessons(plan_, YearWeek::ofKey(week.key), teacher_);
    lessons.removeIf([](const PlannedLesson& lesson) { return lesson.isHidden(); });
    if (lessons.isEmpty()) continue;
    planned += week.key;
    lines += QString("%1: %2 tiết").arg(week.text).arg(lessons.size());
  }
  if (planned.isEmpty()) return {};
  weeks_->hidePopup();
  return AskLoss("Những tuần sau đã có thời khoá biểu:\n" + lines.join('\n') + "\nChắc chắn thay?")
             ? QStringList()
             : planned;
}

/// The week that is shown keeps its rooms.
void udeKeHoach_GV::copyIntoTickedWeeks() {
  const QStringList before = std::exchange(copiedInto_, weeks_->tickedKeys());
  ui::ComboItems into = weeks_->tickedItems();
  into.removeIf([&](const ui::ComboItem& week) {
    return !copying_ || week.key.isEmpty() || before.contains(week.key) || week.key == week_.key();
  });
  if (const QStringList kept = weeksToKeep(into); !kept.isEmpty()) {
    into.removeIf([&](const ui::ComboItem& week) { return kept.contains(week.key); });
    copiedInto_.removeIf([&](const QString& week) { return kept.contains(week); });
    const QSignalBlocker quiet(weeks_);
    weeks_->setTickedKeys(copiedInto_);
  }
  for (const ui::ComboItem& week : std::as_const(into))
    SaoChepTKBGV(plan_, YearWeek::ofKey(week.key), teacher_, lessons_);
}
