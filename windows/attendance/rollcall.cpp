#include "windows/attendance/rollcall.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QSpinBox>
#include <QSplitter>
#include <QTimer>

#include "grid/listing.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "rules/grades/register/studyregister.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "windows/attendance/lessoncontents.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/menu/gridactions.h"

using attendance::AbsenceRecord;
using attendance::Sitting;
using grid::Cell;
using grid::Locked;

namespace {

constexpr int kMarkerRow = 1;
constexpr int kMostPeriods = 18;
constexpr char kAllDays[] = "\nSẽ xóa ở tất cả các ngày chưa khóa, kể cả những ngày không hiện ở đây.";

const QColor kMarker(222, 255, 222), kToday(176, 255, 176), kSunday(250, 210, 210), kChosen(255, 224, 192),
    kExcused(224, 224, 224), kLockedText(128, 128, 128);

QString totalKey(const grades::AbsenceKind& kind) { return QString("Tong") + kind.code; }

QColor colourOfDay(QDate day, QDate today) {
  return day == today ? kToday : day.dayOfWeek() == Qt::Sunday ? kSunday : QColor();
}

/// A day may hold excused and unexcused periods of several lessons.
QString sumOf(const QList<const AbsenceRecord*>& records) {
  attendance::Missed excused{0, true}, unexcused{0, false};
  for (const AbsenceRecord* record : records)
    (record->missed.excused ? excused : unexcused).periods += record->missed.periods;
  return (excused.text() + ' ' + unexcused.text()).trimmed();
}

}  // namespace

// clang-format off
const ToolOf<udeDiemdanh> udeDiemdanh::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu theo ngày",       "refresh",  Right::None,  &udeDiemdanh::byDay},
    {"refresh1",   "Đọc lại dữ liệu theo TKB",        "calendar", Right::None,  &udeDiemdanh::byTimetable},
    {"xoasv",      "Xoá tiết vắng một SV ",           "delete",   Right::Edit,  &udeDiemdanh::DeleteDiemDanhSV, true},
    {"xoa",        "Xóa hết một cột",                 "clear",    Right::Edit,  &udeDiemdanh::clearColumn},
    {"xoaall",     "Xóa hết một học phần ",           "warning",  Right::Edit,  &udeDiemdanh::deleteAll},
    {"nhap",       "Cập nhật hết một cột",            "down",     Right::Edit,  &udeDiemdanh::fillWithPeriods},
    {"an",         "Ẩn/Hiện Nội dung bài giảng",      "eye",      Right::None,  &udeDiemdanh::toggleContents, true},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",     Right::Print, &udeDiemdanh::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",    Right::Print, &udeDiemdanh::clipAll},
    {"in",         "In danh sách",                    "print",    Right::Print, &udeDiemdanh::printRoll, true},
    {"H",          "Trợ giúp",                        "help",     Right::None,  &udeDiemdanh::help},
};
// clang-format on

udeDiemdanh::udeDiemdanh(const TreeChoice& classOrGroup)
    : StudentListWindow("Điểm danh", GetRight(attendance::Roll{classOrGroup.code, {}}.command())),
      name_(isGroup(classOrGroup.code) ? "Nhóm: " + classOrGroup.name : classTitle(classOrGroup.code)),
      roll_{classOrGroup.code, {}},
      choice_(makeList("cboHK",
                       [this] {
                         choice_.termChosen();
                         LoadDiemDanh();
                       }),
              makeList("cboHocPhan", [this] { LoadDiemDanh(); })),
      contents_(new LessonContents(addGrid("udeDiemDanhCT", LessonContents::columns()))) {
  setTools(kTools, {"refresh", "refresh1", "an"});
  addBoxes();
  auto* halves = new QSplitter(Qt::Vertical);
  halves->addWidget(grid_);
  halves->addWidget(&contents_->grid());
  halves->setStretchFactor(0, 1);
  halves->setSizes({400, 170});
  halves->setChildrenCollapsible(false);
  halves->setFocusProxy(grid_);
  setContent(halves);
  const bool showsContents = iniFile().read("options", "diemdanhanhien", "1") == "1";
  contents_->grid().setVisible(showsContents);
  setTicked("an", showsContents);
  setTicked("refresh", true);
  // Neither of the two readings can have the key, as it keeps the one that is shown.
  connect(new QShortcut(Qt::Key_F5, this, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
          &QShortcut::activated, this, [this] { DoToolBar(byTimetable_ ? "refresh1" : "refresh"); });

  connect(choice_.units, &ui::ComboList::picked, grid_, qOverload<>(&QWidget::setFocus));
  grid_->viewport()->installEventFilter(this);
  connect(grid_, &grid::Grid::editing, this, [this](int row, int column, bool& allow) {
    followDay();
    allow = mayEnter(row, column);
    if (const QString lock = lockText(lessonOf(column)); !lock.isEmpty()) grid::Grid::refuse(lock);
    if (!allow || entersByItself_ || column == chosen_ || !sittingOf(column)) return;
    allow = false;
    grid::Grid::refuse("Chọn ngày này ở dòng \"Cột đang nhập\" trước.");
  });
  lockClosedRecords();
  connect(grid_, &grid::Grid::changing, this, [this](int, int column, QString& text, bool& accept) {
    accept = safely([&] { checkCell(column, text); });
  });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    const bool isNote = !sittingOf(column);
    attendance::RollEdit edit{.student = studentAt(row), .sitting = *sittingOf(isNote ? chosen_ : column)};
    if (isNote) edit.note = grid_->text(row, column);
    if (!isNote) edit.missed = attendance::typedAbsence(grid_->text(row, column));
    if (isNote || column == chosen_) edit.lesson = contents_->current();
    edits_ += edit;
  });
  connect(grid_, &grid::Grid::changesFinished, this, &udeDiemdanh::SaveDiemDanhCell);
  connect(&contents_->grid(), &grid::Grid::changesFinished, this, [this] { setChanged(false); });
  for (grid::Grid* list : {grid_, &contents_->grid()}) tellStoredAtOnce(*list);
  connect(grid_, &grid::Grid::currentChanged, this, [this](int, int column) { followColumn(column); });
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    if (row != kMarkerRow || !sittingOf(column)) return;
    chooseColumn(column);
    for (const int first : grid::shownRows(*grid_))
      if (mayEnter(first, column)) return grid_->setCurrentCell(first, column);
  });
  connect(grid_, &grid::Grid::headerClicked, this, [this](int column) {
    if (const Sitting* sitting = sittingOf(column)) contents_->chooseFor(sitting->day, records_);
  });

  auto* clock = new QTimer(this);
  connect(clock, &QTimer::timeout, this, &udeDiemdanh::followDay);
  clock->start(1000);

  if (isGroup(roll_.owner)) {
    const QString unit = roll_.owner.left(kCourseUnitCode);
    choice_.units->setItems({{.text = GetHocPhanInfo(unit).name, .key = unit}});
    choice_.units->setCurrentIndex(0);
    choice_.terms->setEnabled(false);
  } else {
    choice_.setClass(roll_.owner);
  }
  safely([this] { LoadDiemDanh(); });
}

void udeDiemdanh::addBoxes() {
  const QDate monday = GetThuNgay(sys::today());
  from_ = new ui::DateBox;
  to_ = new ui::DateBox;
  from_->setDate(monday);
  to_->setDate(monday.addDays(6));
  for (ui::DateBox* box : {from_, to_})
    connect(box, &ui::DateBox::dateChanged, this, [this] {
      if (!byTimetable_ && from_->date() <= to_->date()) safely([this] { LoadDiemDanh(); });
    });
  periods_ = new QSpinBox;
  periods_->setObjectName("Sotietvangmax");
  periods_->setToolTip("Quy định số tiết");
  periods_->setRange(0, kMostPeriods);
  // These boxes are each user's own; until he changes them, they are the school's.
  const auto kept = [] { return GetConfig("Sotietvangmax", "5", Scope::User).toInt(); };
  periods_->setValue(kept());
  connect(periods_, &QSpinBox::editingFinished, this, [this, kept] {
    safely([&] {
      if (periods_->value() != kept()) SetConfig("Sotietvangmax", periods_->cleanText(), {}, Scope::User);
    });
  });

  hidesPractice_ = makeBox("diemdanh_anTH", "Luôn ẩn cột Thực hành", [this] {
    SetConfig("diemdanh_anTH", hidesPractice_->isChecked() ? "1" : "0", {}, Scope::User);
    LoadDiemDanh();
  });
  allColumns_ = makeBox("diemdanhAll", "Cho phép nhập tất cả các cột", [this] {
    SetConfig("diemdanhAll", allColumns_->isChecked() ? "1" : "0", {}, Scope::User);
  });
  for (QCheckBox* box : {hidesPractice_, allColumns_})
    box->setChecked(GetConfig(box->objectName(), {}, Scope::User) == "1");
  hidesPassed_ = makeBox("cAnDat", "Ẩn sinh viên có điểm đã đạt (tích lũy)", [this] { LoadDiemDanh(); });
  lockLabel_ = new QLabel;
  lockLabel_->setObjectName("lblKhoa");
  lockLabel_->setStyleSheet("font-weight: bold; color: red");
  addChoices({{"Học kỳ:", choice_.terms},
              {"HP:", choice_.units},
              {"Từ ngày:", from_},
              {"đến ngày:", to_},
              {"Số tiết:", periods_},
              {"", hidesPractice_},
              {"", allColumns_},
              {"", hidesPassed_},
              {"", lockLabel_}});
}

// --- Loading

void udeDiemdanh::changeLayout(bool byTimetable) {
  byTimetable_ = byTimetable;
  setTicked("refresh", !byTimetable);
  setTicked("refresh1", byTimetable);
  choice_.requireUnit();
  LoadDiemDanh();
}

void udeDiemdanh::LoadDiemDanh() {
  followResults([this] { LoadDiemDanh(); }, Reading::OnReturn);
  const bool anew = isReadingAnew();
  const QString chosen = anew && sittingOf(chosen_) ? grid_->columnAt(chosen_).key : QString();
  const attendance::Roll roll{roll_.owner, choice_.unit()};
  grid_->setFocusProxy(roll.unit.isEmpty() ? choice_.units : nullptr);
  if (roll.unit.isEmpty()) {
    for (grid::Grid* list : {grid_, &contents_->grid()}) list->clear();
    return grid_->setTitle(name_);
  }
  const QList<AbsenceRecord> records = attendance::loadAbsences(roll);
  const QList<Sitting> sittings = byTimetable_ ? attendance::timetabledSittings(roll, records)
                                               : attendance::dailySittings(roll, from_->date(), to_->date());
  const QList<ListedStudent> students = listStudents(roll.owner);
  const bool editable = attendance::mayTakeRoll(roll);
  locked_ = attendance::lockedDays();
  excused_ = attendance::needNotAttend(codesOf(students), roll.unit);
  roll_ = roll;
  records_ = records;  // all that may fail comes before: what they hold counts as seen
  if (editable && !anew) offerDeletion(students);
  chosen_ = 0;
  changeAudited_ = anew && changeAudited_;
  lockLabel_->clear();

  const grid::Grid::Loading loading(*grid_);
  layOutSittings(sittings);
  grid_->setEditable(editable);
  grid_->setTitle(
      withScope("Học phần: " + choice_.units->current().text + '\n' + name_, listedIn(roll.owner)));
  for (const ListedStudent& student : students) {
    const int row = addStudent(student, "ho1ten");
    const HoTen name = SplitHoTen(student.name, true);
    grid_->setText(row, "ho1ten", name.family);
    grid_->setText(row, "ten", name.given);
    if (!excused_.contains(student.code)) continue;
    grid_->setRowColours(row, kExcused);
    grid_->setRowVisible(row, !hidesPassed_->isChecked());
  }
  renumber();
  noteFiltered(*grid_);
  chosen_ = grid_->column(chosen);
  markChosen(true);
  showRecords();
  if (grid_->currentRow() == 0 && !sittings_.isEmpty()) {  // Enter there chooses the day
    const auto today = std::ranges::find(sittings_, sys::today(), &Sitting::day);
    const int place = today == sittings_.end() ? 0 : int(today - sittings_.begin());
    grid_->setCurrentCell(kMarkerRow, firstSitting_ + place);
  }
  if (!anew) contents_->LoadNoiDungBaiGiang(roll_, records_);
  contents_->grid().setEditable(editable);
  // Who pressed F5 behind a typed date is still in its box: leaving that reads nothing once more.
  if (!byTimetable_)
    for (ui::DateBox* box : {from_, to_}) box->setDate(box->date());
  seen_ = false;
  if (!anew) WriteAudit(windowTitle() + " -> HP: " + choice_.units->current().text);
}

void udeDiemdanh::layOutSittings(const QList<Sitting>& sittings) {
  QList<grid::Column> columns = studentColumns();
  columns[2] = {"ho1ten", "Họ và Tên", 115, Cell::Text, Locked, grid::Names(grid::RowName::Title)};
  columns.insert(3, {"ten", "", 55, Cell::Text, Locked, grid::Names(grid::RowName::Title)});
  for (const grades::AbsenceKind& kind : grades::kAbsenceKinds)
    columns.append(
        {totalKey(kind), kind.code, 36, Cell::Number, Locked, grid::Centred, grid::Group("Tổng Tiết vắng")});

  const bool withPractice = !hidesPractice_->isChecked() && attendance::hasPractice(roll_.unit);
  sittings_.clear();
  firstSitting_ = int(columns.size()) + 1;
  for (Sitting sitting : sittings)
    for (const bool practice : {false, true}) {
      if (practice && !withPractice) continue;
      sitting.practice = practice;
      sittings_ += sitting;
      if (!withPractice)
        sittings_.last().periods += sitting.elsewhere;
      else if (practice && sitting.elsewhere > 0)
        sittings_.last().periods = sitting.elsewhere;
      const QString shift = byTimetable_ ? QString(" (%1)").arg(sitting.shift) : QString();
      const QString weekday = GetThuText(sitting.day).trimmed(), day = sitting.day.toString("dd/MM");
      grid::Column column((practice ? 'T' : 'N') + sitting.day.toString("dd/MM/yyyy") + shift,
                          withPractice ? (practice ? "TH" : "LT") : weekday + '\n' + day + shift,
                          withPractice ? 38 : 56, Cell::Text, grid::Centred);
      if (withPractice) column.group = weekday + ' ' + day + shift;
      column.back = colourOfDay(sitting.day, today_);
      if (locked_.contains(sitting.day)) column.fore = kLockedText;
      columns += column;
    }
  columns.append({"gc", "Ghi chú", 160, Cell::Text, grid::MaxLength(250)});
  layOutAll("udeNhapDiemdanh", columns);

  grid_->addRow();
  grid_->setRowColours(kMarkerRow, kMarker);
  grid_->setText(kMarkerRow, "ho1ten", "Cột đang nhập");
  for (int column = 1; column <= grid_->columnCount(); ++column) {
    grid_->setCellLocked(kMarkerRow, column, true);
    if (IsNgayKhoa(column)) grid_->setText(kMarkerRow, column, "Khóa");
  }
  grid_->setFrozen(1, grid_->column("ten"));
}

void udeDiemdanh::offerDeletion(const QList<ListedStudent>& students) {
  for (const ListedStudent& student : students) {
    const bool hasRecords = std::ranges::any_of(records_, [&](const AbsenceRecord& record) {
      return record.student == student.code && !locked_.contains(record.day);
    });
    if (!hasRecords || !excused_.broughtAlong.contains(student.code) || student.archived ||
        offered_.contains(student.code + roll_.unit))
      continue;
    offered_ += student.code + roll_.unit;
    if (AskLoss(
            QString(
                "Sinh viên %1 đã chuyển điểm học phần này.\nBạn có muốn xoá điểm danh học phần này cho %1?")
                .arg(student.name.toUpper()))) {
      attendance::deleteRoll(roll_, student.code);
      records_ = attendance::loadAbsences(roll_);
    }
  }
}

void udeDiemdanh::showRecords() {
  QHash<QString, QList<const AbsenceRecord*>> ofStudent;
  for (const AbsenceRecord& record : std::as_const(records_)) ofStudent[record.student] += &record;
  for (int row = kMarkerRow + 1; row <= grid_->rowCount(); ++row) {
    const QList<const AbsenceRecord*> records = ofStudent.value(studentAt(row));
    for (const grades::AbsenceKind& kind : grades::kAbsenceKinds) {
      int total = 0;
      for (const AbsenceRecord* record : records)
        if (record->kind() == kind.code) total += record->missed.periods;
      showCount(row, totalKey(kind), total);
    }
    QStringList notes;
    for (int column = firstSitting_; const Sitting* sitting = sittingOf(column); ++column) {
      QList<const AbsenceRecord*> held = records;
      held.removeIf([&](const AbsenceRecord* record) { return !sitting->holds(*record); });
      QStringList ofCell;
      for (const AbsenceRecord* record : std::as_const(held))
        if (!record->note.isEmpty()) ofCell += record->note;
      grid_->setText(row, column, sumOf(held));
      grid_->setNote(row, column, ofCell.join("; "));
      if (column == chosen_) notes = ofCell;
    }
    grid_->setText(row, "gc", notes.join("; "));
  }
  setChanged(false);
}

// --- Entering

const Sitting* udeDiemdanh::sittingOf(int column) const {
  const int index = column - firstSitting_;
  return index >= 0 && index < sittings_.size() ? &sittings_[index] : nullptr;
}

bool udeDiemdanh::IsNgayKhoa(int column) const {
  return sittingOf(column) && locked_.contains(sittingOf(column)->day);
}

/// The note is that of the chosen column's day.
int udeDiemdanh::lessonOf(int column) const { return column == grid_->column("gc") ? chosen_ : column; }

bool udeDiemdanh::mayEnter(int row, int column) const {
  const int lesson = lessonOf(column);
  const QString student = studentAt(row);
  return !student.isEmpty() && !excused_.contains(student) && !isLocked(student) && sittingOf(lesson) &&
         !IsNgayKhoa(lesson);
}

QSet<QString> udeDiemdanh::leftOut(const QStringList& columns) const {
  return StudentListWindow::leftOut(columns) | excused_.students | whoCancelled(roll_.owner);
}

void udeDiemdanh::chooseColumn(int column) {
  markChosen(false);
  chosen_ = column;
  markChosen(true);
  if (const Sitting* sitting = sittingOf(chosen_)) contents_->chooseFor(sitting->day, records_);
  showRecords();
}

void udeDiemdanh::markChosen(bool chosen) {
  const Sitting* sitting = sittingOf(chosen_);
  if (!sitting) return;
  const QColor own = colourOfDay(sitting->day, today_);
  grid_->changeColumn(chosen_,
                      [&](grid::Column& one) { one.back = chosen && !own.isValid() ? kChosen : own; });
  grid_->setText(kMarkerRow, chosen_, chosen ? "✓" : IsNgayKhoa(chosen_) ? "Khóa" : "");
  grid_->setCellColours(kMarkerRow, chosen_, chosen ? kChosen : QColor());
  grid_->setText(kMarkerRow, "gc", chosen ? sitting->day.toString("dd/MM/yyyy") : QString());
}

/// Whoever finds yesterday's roll in the morning chooses his day anew. Nothing changes under his hands, nor
/// behind a box that an action of this list may be waiting in.
void udeDiemdanh::followDay() {
  if (today_ == sys::today() || grid_->isCellOpen() || QApplication::activeModalWidget() ||
      QApplication::activePopupWidget())
    return;
  today_ = sys::today();
  seen_ = pressed_ = false;
  chooseColumn(0);
  for (int column = firstSitting_; const Sitting* sitting = sittingOf(column); ++column)
    grid_->changeColumn(column, [&](grid::Column& one) { one.back = colourOfDay(sitting->day, today_); });
}

QString udeDiemdanh::lockText(int column) const {
  return IsNgayKhoa(column) ? "Đã khóa: " + sittingOf(column)->day.toString("dd/MM/yyyy") : QString();
}

void udeDiemdanh::followColumn(int column) {
  const Sitting* sitting = sittingOf(column);
  lockLabel_->setText(lockText(column));
  if (sitting) contents_->pointTo(sitting->day);
}

/// A click that has the list read, or comes before that is drawn, was aimed at what stood there before.
bool udeDiemdanh::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::Paint) seen_ = true;
  if (event->type() == QEvent::MouseButtonPress) pressed_ = seen_;
  if (event->type() == QEvent::MouseButtonRelease) followDay();
  if (event->type() == QEvent::MouseButtonRelease && std::exchange(pressed_, false)) {
    const auto* mouse = static_cast<QMouseEvent*>(event);
    const int row = grid_->currentRow(), column = grid_->currentColumn();
    const grid::Grid::Range range = grid_->selection();
    if (mouse->button() == Qt::LeftButton && mouse->modifiers() == Qt::NoModifier &&
        range.top == range.bottom && range.left == range.right &&
        grid_->cellRect(row, column).contains(mouse->position().toPoint()))
      clicked(row, column);
  }
  return StudentListWindow::eventFilter(watched, event);
}

/// A click never changes what a cell holds already.
void udeDiemdanh::clicked(int row, int column) {
  const Sitting* sitting = sittingOf(column);
  if (!sitting) return;
  if (row == kMarkerRow) return chooseColumn(column == chosen_ ? 0 : column);
  if (!grid_->text(row, column).isEmpty() || (column != chosen_ && !allColumns_->isChecked())) return;
  const int periods = sitting->periods > 0    ? sitting->periods
                      : periods_->value() > 0 ? periods_->value()
                                              : qRound(GetHocPhanInfo(roll_.unit).credits);
  enter({{row, column, QString::number(periods)}});
}

void udeDiemdanh::enter(const QList<grid::Grid::Edit>& edits) {
  const QScopedValueRollback<bool> byItself(entersByItself_, true);
  grid_->editCells(edits);
}

void udeDiemdanh::checkCell(int column, QString& text) const {
  if (!sittingOf(column)) return;
  const attendance::Missed missed = attendance::typedAbsence(text);
  if (missed.periods > kMostPeriods && periods_->value() > 0)
    throw Refusal(QString("Số tiết vắng của một buổi không quá %1.").arg(kMostPeriods));
  text = missed.text();
}

/// Afterwards the list shows what is stored, whether that worked or not. Who may not take this roll any more
/// keeps what he saw: the students may be out of his scope, and nothing would come of them.
void udeDiemdanh::SaveDiemDanhCell() {
  const bool stored = safely([this] { attendance::storeRoll(roll_, std::exchange(edits_, {}), records_); });
  if (stored && !std::exchange(changeAudited_, true))
    WriteAudit(windowTitle() + " -> " + choice_.units->current().text + " -> Có thay đổi dữ liệu");
  safely([&] {
    if (!stored) locked_ = attendance::lockedDays();
    if (stored || attendance::mayTakeRoll(roll_)) records_ = attendance::loadAbsences(roll_);
  });
  showRecords();
}

// --- Tools

QString udeDiemdanh::auditSubject() const {
  const int row = grid_->currentRow(), column = grid_->currentColumn();
  if (studentAt(row).isEmpty()) return {};
  const Sitting* sitting = sittingOf(column);
  return "MaSV: " + grid_->text(row, "mahs") +
         " -> Cột: " + (sitting ? sitting->day.toString("dd/MM/yyyy") : grid_->columnAt(column).caption);
}

void udeDiemdanh::DeleteDiemDanhSV() {
  choice_.requireUnit();
  const QString student = studentAt(grid_->currentRow());
  if (student.isEmpty()) throw Refusal("Chọn một sinh viên.");
  if (AskLoss("Xoá điểm danh học phần này cho sinh viên đang chọn?\n" + GetHoSoSV(student).name + kAllDays))
    remove(student);
}

void udeDiemdanh::deleteAll() {
  choice_.requireUnit();
  if (AskLoss(QString("Xoá điểm danh học phần này cho cả lớp?") + kAllDays)) remove({});
}

void udeDiemdanh::remove(const QString& student) {
  const int kept = attendance::deleteRoll(roll_, student);
  records_ = attendance::loadAbsences(roll_);
  showRecords();
  if (kept > 0)
    ShowInfoMsg(QString("Còn lại %1 lượt điểm danh của những ngày đã khóa hoặc hồ sơ đã lưu.").arg(kept));
}

void udeDiemdanh::fillWithPeriods() { fillColumn(periods_->cleanText()); }

void udeDiemdanh::fillColumn(const QString& text) {
  choice_.requireUnit();
  const int column = grid_->currentColumn();
  if (IsNgayKhoa(column)) throw Refusal(lockText(column));
  const bool isNote = column == grid_->column("gc");
  const Sitting* sitting = sittingOf(isNote ? chosen_ : column);
  if (!sitting || (isNote && !text.isEmpty())) throw Refusal("Chọn một cột điểm danh.");
  if (!grid_->isEditable()) return ShowNoRightMsg();
  QString filled = text;
  checkCell(column, filled);
  QList<grid::Grid::Edit> edits;
  for (int row = kMarkerRow + 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row) && mayEnter(row, column) && grid_->text(row, column) != filled)
      edits.append({row, column, filled});
  if (edits.isEmpty()) return ShowInfoMsg("Cột này không có gì thay đổi.");
  const QString question = QString("%1 ngày %2?\n%3 lượt điểm danh sẽ thay đổi.")
                               .arg(!filled.isEmpty() ? "Ghi " + filled + " cho cả cột"
                                    : isNote          ? "Xóa hết ghi chú"
                                                      : "Xóa hết tiết vắng và ghi chú",
                                    sitting->day.toString("dd/MM/yyyy"))
                               .arg(edits.size());
  if (!filled.isEmpty())
    enter(lists::decideEdits(*grid_, edits, question));
  else if (AskLoss(question))
    enter(edits);
}

void udeDiemdanh::toggleContents() {
  const bool shown = toggle("an");
  contents_->grid().setVisible(shown);
  rememberHere("options", "diemdanhanhien", shown ? "1" : "0");
}

void udeDiemdanh::printRoll() {
  grid_->setRowVisible(kMarkerRow, false);
  const auto showAgain = qScopeGuard([this] { grid_->setRowVisible(kMarkerRow, true); });
  print();
}

void udeDiemdanh::help() {
  ShowInfoMsg(
      "Chọn một cột để nhập tiết vắng tại dòng đầu tiên (cột màu VÀNG). \n"
      "Cột <<Ghi chú>> dùng để nhập ghi chú vắng của ngày đang chọn.\n"
      "Click chuột vào một ô để nhập số tiết bằng số tiết tại ô <<Quy định số tiết>> bên trên. \n\n"
      "+ Ưu tiên Số tiết mặc định\n"
      "   1. Lấy số tiết theo thời khóa biểu ngày điểm danh.\n"
      "   2. Lấy số tiết quy định trên thanh công cụ.\n"
      "   3. Lấy số ĐVHT/Tín chỉ của môn học đang điểm danh.");
}
