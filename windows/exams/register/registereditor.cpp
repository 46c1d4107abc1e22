#include "windows/exams/register/registereditor.h"

#include <QPushButton>

#include "grid/listing.h"
#include "rules/attendance/roll.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/replacing.h"
#include "rules/exams/register/retakelist.h"
#include "rules/grades/register/absences.h"
#include "rules/grades/register/studyplaces.h"
#include "windows/exams/register/standingcolours.h"

using grades::Process;
using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"mt",       "Miễn thi(M)",      60,  Cell::Check},
    {"ct",       "Hoãn thi(C)",      60,  Cell::Check},
    {"kt",       "Cấm thi(CT)",      60,  Cell::Check},
    {"hl",       "Học lại(HL)",      60,  Cell::Check},
    {"tl",       "Thi lại(TL)",      60,  Cell::Check},
    {"VangLT",   "Tiết vắng LT (P)", 67,  Cell::Number},
    {"VangLTK",  "Tiết vắng LT (K)", 67,  Cell::Number},
    {"VangTH",   "Tiết vắng TH (P)", 67,  Cell::Number},
    {"VangTHK",  "Tiết vắng TH (K)", 67,  Cell::Number},
    {"gc",       "Ghi chú",          170, Cell::Text, grid::MaxLength(250)},
    {"Ghichuin", "Ghi chú in",       120, Cell::Text, grid::MaxLength(250)},
};
// clang-format on

// The ticks stand in the order of `grades::Process`, the counts in that of `grades::kAbsenceKinds`.
constexpr int kFirstState = kFirstFurther, kStates = 4, kRestudy = kFirstState + int(Process::Restudied),
              kRetake = kFirstState + kStates, kFirstCount = kRetake + 1, kCounts = 4;
constexpr char kGraduation[] = "TN";

/// Each has a limit of its own.
constexpr std::pair<const char*, int (grades::Absences::*)() const> kSums[] = {
    {"LT", &grades::Absences::theory}, {"TH", &grades::Absences::practice}};

bool isState(int column) { return column >= kFirstState && column < kFirstState + kStates; }
bool isCount(int column) { return column >= kFirstCount && column < kFirstCount + kCounts; }

}  // namespace

// clang-format off
const ToolOf<udeCamThi> udeCamThi::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu",                 "refresh", Right::None,   &udeCamThi::refresh},
    {"save",       "Cập Nhật danh sách",              "save",    Right::Edit,   &udeCamThi::saveList},
    {"cam",        "Lọc danh sách theo cột",          "filter",  Right::Print,  &udeCamThi::DanhSachCam, true},
    {"xoa",        "Xóa tất cả theo cột",             "clear",   Right::Delete, &udeCamThi::clearColumn},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print,  &udeCamThi::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print,  &udeCamThi::clipAll},
    {"excel",      "Cập nhật điểm từ Clipboard",      "excel",   Right::None,   &udeCamThi::importCells},
    {"in",         "In danh sách",                    "print",   Right::Print,  &udeCamThi::print, true},
    {"H",          "Trợ giúp",                        "help",    Right::None,   &udeCamThi::help},
};
// clang-format on

udeCamThi::udeCamThi(const TreeChoice& theClass)
    : StudentListWindow("Quá trình học tập (Miễn,cấm thi, Vắng...)", GetRight("ql_cam")),
      choice_(makeList("cboHK",
                       [this] {
                         const QString term = choice_.terms->currentKey();
                         choice_.terms->selectKey(shownTerm_);  // stays where the rows can't be left
                         if (!mayLeaveRows()) return;
                         choice_.terms->selectKey(term);
                         choice_.termChosen();
                         load();
                       }),
              makeList("cboHocPhan", [this] {
                const QString unit = choice_.units->currentKey();
                choice_.units->selectKey(shownUnit_);
                if (!mayLeaveRows()) return;
                choice_.units->selectKey(unit);
                load();
              })) {
  setTools(kTools, {"cam"});
  auto* overview = new QPushButton("Tiết vắng toàn khóa");
  overview->setObjectName("bmButton1");
  addChoices({{"Học kỳ:", choice_.terms}, {"Học phần:", choice_.units}, {"", overview}});
  setContent(grid_);
  connect(overview, &QPushButton::clicked, this, [this] {
    safely([this] {
      if (mayLeaveRows()) showAbsences();
    });
  });
  connect(choice_.units, &ui::ComboList::picked, grid_, qOverload<>(&QWidget::setFocus));
  lockClosedRecords();
  connect(grid_, &grid::Grid::changing, this, [this](int row, int column, QString& text, bool& accept) {
    if (!safely([&] { checkCell(row, column, text, accept); })) accept = false;
  });
  connect(grid_, &grid::Grid::changed, this,
          [this](int row, int column) { safely([&] { cellChanged(row, column); }); });
  connect(grid_, &grid::Grid::changesFinished, this, [this] { WriteAudit(std::exchange(trail_, {})); });
  choose(theClass);
}

void udeCamThi::choose(const TreeChoice& theClass) {
  if (!mayLeaveRows()) return;
  class_ = theClass.code;
  ui::ComboItems more;
  if (std::ranges::any_of(LoadHocPhanLop(class_, {.graduation = true}),
                          [](const ui::ComboItem& item) { return item.key == kGraduation; }))
    more.append(ui::ComboItem{.text = "Miễn thi môn Tốt nghiệp", .key = kGraduation});
  choice_.setClass(class_, more);
  load();
}

void udeCamThi::refresh() {
  if (mayLeaveRows()) view_ == View::Absences ? showAbsences() : load();
}

void udeCamThi::load() {
  followResults([this] { load(); }, Reading::OnReturn);
  shownTerm_ = choice_.terms->currentKey();
  shownUnit_ = choice_.units->currentKey();
  if (!isReadingAnew()) setTicked("cam", false);
  const grid::Grid::Loading loading(*grid_);
  view_ = View::None;
  layOut({}, {});
  grid_->setTitle(classTitle(class_));
  grid_->setFocusProxy(choice_.unit().isEmpty() ? choice_.units : nullptr);
  if (choice_.unit().isEmpty()) return;
  choice_.unit() == kGraduation ? loadGraduation() : LoadDanhSachCamThi();
  grid_->setTitle("Môn học: " + choice_.units->current().text + '\n' + classTitle(class_));
  grid_->setEditable(exams::mayKeepRegister(class_, choice_.unit()));
  filter();
}

void udeCamThi::LoadDanhSachCamThi() {
  unit_ = exams::studiedUnit(class_, choice_.unit());
  absencesDecide_ = exams::absencesDecide(class_);
  const QList<ListedStudent> students = listStudents(class_);
  seen_ = grades::StudyRegister(codesOf(students));
  begun_ = grades::haveBegun(unit_.code, codesOf(students));
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  for (int tick = 0; tick <= kRetake - kFirstState; ++tick) {
    const QColor colour = exams::colourOf(exams::Standing(tick));  // paler, for a whole column
    columns[tick].back = QColor::fromHslF(colour.hslHueF(), colour.hslSaturationF(), 0.9F);
  }
  layOut("udeCamThi", columns);
  view_ = View::Unit;
  for (const ListedStudent& student : students)
    showEntry(addStudent(student), seen_.entry(student.code, unit_.code));
}

void udeCamThi::showEntry(int row, const grades::RegisterEntry& entry) {
  for (int tick = kFirstState; tick < kRestudy; ++tick)
    grid_->setChecked(row, tick, entry.state == Process(tick - kFirstState));
  grid_->setChecked(row, kRestudy, entry.restudy.has_value());
  grid_->setChecked(row, kRetake, entry.retake.has_value());
  showMissed(row, entry.absences - missedBefore(row));
  grid_->setText(row, "gc", entry.note);
  grid_->setText(row, "Ghichuin", entry.printedNote);
}

/// The study group in which he missed what the row shows, or a part of it. The group's own roll keeps that.
QString udeCamThi::groupOf(int row) const {
  const QString student = grid_->rowKey(row);
  return seen_.groupWithAbsences(student, unit_.code,
                                 seen_.entry(student, unit_.code).restudy && !begun_.contains(student));
}

grades::Absences udeCamThi::missedInGroup(int row) const {
  return seen_.entry(grid_->rowKey(row), groupOf(row)).absences;
}

/// Those missed with the class, which can be corrected here, are shown in one sum with the group's or not at
/// all.
bool udeCamThi::showsClass(int row) const {
  return groupOf(row).isEmpty() || seen_.addsGroupToClass(grid_->rowKey(row), unit_.code);
}

void udeCamThi::showMissed(int row, const grades::Absences& inClass) {
  const QString group = groupOf(row);
  const grades::Absences inGroup = missedInGroup(row);
  grades::Absences missed = inGroup;
  if (showsClass(row)) missed += inClass;
  for (int kind = 0; kind < kCounts; ++kind) {
    const int column = kFirstCount + kind, ofGroup = inGroup.*grades::kAbsenceKinds[kind].count;
    showCount(row, column, missed.*grades::kAbsenceKinds[kind].count);
    grid_->setCellLocked(row, column, !showsClass(row));
    QString note = group.isEmpty()  ? QString()
                   : isGroup(group) ? "Điểm danh nhóm: " + GetTenLopHP(group)
                                    : "Điểm danh lớp cũ";
    if (showsClass(row)) note = ofGroup > 0 ? note + QString(" (%1 tiết)").arg(ofGroup) : QString();
    grid_->setNote(row, column, note);
  }
}

void udeCamThi::loadGraduation() {
  const QList<ListedStudent> students = listStudents(class_);
  seen_ = grades::StudyRegister(codesOf(students));
  QList<grid::Column> columns;
  for (const exams::GraduationSubject& subject : exams::graduationSubjects(class_))
    columns.append({subject.unit, subject.caption, 80, Cell::Check});
  layOut("MienThiTN", columns << grid::Column("GhiChu", "Ghi chú", 250, Cell::Text, grid::MaxLength(250)));
  view_ = View::Graduation;
  for (const ListedStudent& student : students) {
    const int row = addStudent(student);
    for (int column = kFirstState; column < grid_->columnCount(); ++column)
      showExemption(row, column, seen_.entry(student.code, grid_->columnAt(column).key));
  }
}

void udeCamThi::showExemption(int row, int column, const grades::RegisterEntry& entry) {
  grid_->setChecked(row, column, entry.state == Process::Exempt);
  if (entry.state == Process::Exempt && !entry.note.isEmpty()) grid_->setText(row, "GhiChu", entry.note);
}

void udeCamThi::showAbsences() {
  followResults([this] { showAbsences(); }, Reading::OnReturn);
  const QList<exams::StudiedUnit> units = exams::curriculumUnits(class_, grades::Period::all());
  const QList<ListedStudent> students = listStudents(class_);
  const grades::StudyRegister entries(codesOf(students));
  QList<grid::Column> columns;
  for (const exams::StudiedUnit& unit : units)
    columns.append({unit.code, unit.caption, 64, Cell::Text, Locked, grid::Centred});
  columns.append({"Tong", "Tổng khóa", 60, Cell::Text, Locked, grid::Centred});

  const grid::Grid::Loading loading(*grid_);
  layOut("udeBangdiemTHCN_HK" + class_.left(kMajorCode) + '0', columns);
  view_ = View::Absences;
  if (!isReadingAnew()) setTicked("cam", false);
  grid_->setFocusProxy(nullptr);
  grid_->setEditable(false);
  grid_->setTitle(classTitle(class_));
  for (const ListedStudent& student : students) {
    const int row = addStudent(student);
    const QHash<QString, grades::RegisterEntry> ofStudent = entries.entriesOf(student.code);
    for (const exams::StudiedUnit& unit : units)
      if (const grades::Absences missed = exams::absencesIn(ofStudent, unit.code); missed.total() > 0) {
        grid_->setText(row, unit.code, QString("%1/%2").arg(missed.theory()).arg(missed.practice()));
        grid_->setNumber(row, unit.code, missed.total());
      }
    const grades::Absences total = exams::absencesIn(ofStudent, {});
    grid_->setText(row, "Tong", QString("%1/%2").arg(total.theory()).arg(total.practice()));
    grid_->setNumber(row, "Tong", total.total());
  }
  filter();
}

// --- Editing

/// What a row doesn't show: once a new study has begun, the periods missed in those before.
grades::Absences udeCamThi::missedBefore(int row) const {
  const QString student = grid_->rowKey(row);
  return begun_.contains(student) ? seen_.entry(student, unit_.code).missedBefore : grades::Absences();
}

grades::Absences udeCamThi::shownAbsences(int row) const {
  grades::Absences shown;
  for (int kind = 0; kind < kCounts; ++kind)
    shown.*grades::kAbsenceKinds[kind].count = int(grid_->number(row, kFirstCount + kind));
  return shown;
}

grades::RegisterEntry udeCamThi::entryAt(int row) const {
  grades::RegisterEntry entry{.note = grid_->text(row, "gc"), .printedNote = grid_->text(row, "Ghichuin")};
  for (int tick = kFirstState; tick < kRestudy; ++tick)
    if (grid_->isChecked(row, tick)) entry.state = Process(tick - kFirstState);
  if (grid_->isChecked(row, kRestudy)) entry.restudy.emplace();
  if (grid_->isChecked(row, kRetake)) entry.retake.emplace();
  entry.absences = shownAbsences(row) - missedInGroup(row);
  entry.absences += missedBefore(row);
  if (!showsClass(row)) entry.absences = seen_.entry(grid_->rowKey(row), unit_.code).absences;
  return entry;
}

/// One tick for all four, but a study that has begun stays beside the others.
void udeCamThi::setState(int row, Process state) {
  const bool studiesAgain = grid_->isChecked(row, kRestudy) && begun_.contains(grid_->rowKey(row));
  for (int tick = kFirstState; tick <= kRestudy; ++tick)
    grid_->setChecked(row, tick, Process(tick - kFirstState) == state || (tick == kRestudy && studiesAgain));
}

void udeCamThi::checkCell(int row, int column, const QString& text, bool& accept) {
  if (view_ != View::Unit) return;
  if (column == kRestudy && text != "1" && grid_->isChecked(row, kRestudy) &&
      exams::hasPaid(grid_->rowKey(row), unit_.code, grades::Repetition::Restudy))
    accept = AskLoss(exams::kRestudyPaidQuestion);
  bool isWhole = true;
  if (isCount(column) && !text.isEmpty() && (text.toInt(&isWhole) < 0 || !isWhole))
    throw Refusal("Số tiết vắng phải là một số nguyên không âm.");
  if (!isCount(column)) return;
  const int inGroup = missedInGroup(row).*grades::kAbsenceKinds[column - kFirstCount].count;
  if (text.toInt() >= inGroup) return;
  accept = false;
  grid::Grid::refuse(QString("Trong đó %1 tiết được ghi ở điểm danh nhóm, chỉ sửa được ở đó.").arg(inGroup));
}

/// What the periods in the row ask for, where fixed limits hold.
std::optional<Process> udeCamThi::stateByAbsences(int row) const {
  if (!absencesDecide_) return {};
  const std::optional<Process> state = exams::stateByAbsences(shownAbsences(row), unit_.periods);
  // Whoever studies again already, and misses too much, can't sit this exam either.
  const bool studiesAgain = grid_->isChecked(row, kRestudy) && begun_.contains(grid_->rowKey(row));
  return state == Process::Restudied && studiesAgain ? Process::Banned : state;
}

void udeCamThi::cellChanged(int row, int column) {
  trail_ += "Sửa: " + grid_->text(row, "mahs") + '-' + grid_->text(row, "hoten") +
            ": Cột: " + grid_->columnAt(column).caption + ": " + grid_->text(row, column);
  if (view_ != View::Unit) return;
  if (isState(column) && grid_->isChecked(row, column)) setState(row, Process(column - kFirstState));
  if (column != grid_->column("VangLT") && column != grid_->column("VangTH")) return;
  const grades::RegisterEntry entry = entryAt(row);
  const std::optional<Process> state = stateByAbsences(row);
  const bool staysAway = entry.state == Process::Exempt || entry.state == Process::Deferred;
  if (state && state != entry.shown() && !(staysAway && state == Process::Normal)) setState(row, *state);
}

QList<exams::RegisterEdit> udeCamThi::SaveCamThi() const {
  QList<exams::RegisterEdit> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const QString student = grid_->rowKey(row); grid_->isRowChanged(row))
      edits.append(
          {student, unit_.code, seen_.entry(student, unit_.code), entryAt(row), begun_.contains(student)});
  return edits;
}

QList<exams::RegisterEdit> udeCamThi::SaveTotNghiep() const {
  QList<exams::RegisterEdit> edits;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    for (int column = kFirstState; grid_->isRowChanged(row) && column < grid_->columnCount(); ++column) {
      const QString student = grid_->rowKey(row), subject = grid_->columnAt(column).key;
      const grades::RegisterEntry seen = seen_.entry(student, subject);
      grades::RegisterEntry now = seen;
      if (grid_->isChecked(row, column)) {
        now.state = Process::Exempt;
        now.note = grid_->text(row, "GhiChu");
      } else if (seen.state == Process::Exempt) {
        now.state = Process::Normal;
      }
      edits.append({student, subject, seen, now});
    }
  return edits;
}

QSet<QString> udeCamThi::leftOut(const QStringList& columns) const {
  const QSet<QString> others = StudentListWindow::leftOut(columns);
  return view_ == View::Unit ? others | attendance::needNotAttend(shownStudents(), unit_.code).students
                             : others;
}

/// An old list that comes back would admit whoever has missed more since.
void udeCamThi::askAboutLostAbsences(QList<exams::RegisterEdit>& edits) const {
  QStringList students;
  for (const exams::RegisterEdit& edit : std::as_const(edits))
    if (edit.now.absences != edit.seen.absences) students += edit.student;
  if (students.isEmpty()) return;
  const QHash<QString, grades::Absences> roll = grades::recordedAbsences(students, unit_.code);
  QMap<QString, QString> fewer;
  for (const exams::RegisterEdit& edit : std::as_const(edits)) {
    const grades::Absences shown = shownAbsences(grid_->findRow(edit.student));
    QStringList sums;
    for (const auto& [name, sum] : kSums) {
      const int now = (edit.now.absences.*sum)(), lost = (edit.seen.absences.*sum)() - now;
      if (lost > 0 && now < (roll.value(edit.student).*sum)())
        sums += QString("%1 %2 → %3").arg(name).arg((shown.*sum)() + lost).arg((shown.*sum)());
    }
    if (!sums.isEmpty()) fewer.insert(edit.student, sums.join(", "));
  }
  const Replacing decided = askBeforeReplacing([&](const Replacing& now) {
    requireDecided(now, "Số tiết vắng sẽ ít hơn hiện nay và ít hơn điểm danh:", fewer);
  });
  for (exams::RegisterEdit& edit : edits)
    if (decided.kept.contains(edit.student)) keepAbsences(edit);
}

/// With the state that followed from them, unless the user has ticked another than the new ones ask for.
void udeCamThi::keepAbsences(exams::RegisterEdit& edit) const {
  edit.now.absences = edit.seen.absences;
  const Process now = edit.begun ? edit.now.state : edit.now.shown();
  if (now != stateByAbsences(grid_->findRow(edit.student))) return;
  edit.now.state = edit.seen.state;
  edit.now.restudy = edit.seen.restudy;
}

bool udeCamThi::save() {
  if (view_ != View::Unit && view_ != View::Graduation) return true;
  QList<exams::RegisterEdit> edits = view_ == View::Unit ? SaveCamThi() : SaveTotNghiep();
  if (view_ == View::Unit) askAboutLostAbsences(edits);
  QString remark;
  try {
    remark = exams::saveClassRegister(class_, edits);
  } catch (const Overtaken&) {
    loadWith(edits);
    throw;
  }
  const bool isNarrowed = isToolDown("cam");
  loadWith(edits);
  setTicked("cam", isNarrowed);
  filter();
  if (!remark.isEmpty()) ShowInfoMsg(remark);
  return edits.isEmpty();
}

/// Whoever isn't on it any more keeps his row until that is settled.
void udeCamThi::loadWith(const QList<exams::RegisterEdit>& edits) {
  QHash<QString, ListedStudent> shown;
  for (const exams::RegisterEdit& edit : edits)
    if (const int row = grid_->findRow(edit.student))
      shown[edit.student] = {.code = edit.student,
                             .name = grid_->text(row, "hoten"),
                             .number = grid_->text(row, "mahs"),
                             .birthDate = grid_->text(row, "ngaysinh")};
  load();
  for (const exams::RegisterEdit& edit : edits) {
    const int found = grid_->findRow(edit.student), row = found ? found : addStudent(shown[edit.student]);
    view_ == View::Unit ? showEntry(row, edit.now) : showExemption(row, grid_->column(edit.unit), edit.now);
    grid_->setRowChanged(row, true);
  }
  if (!edits.isEmpty()) renumber(), setChanged(true);
}

// --- Tools

void udeCamThi::DanhSachCam() {
  const int column = grid_->currentColumn();
  if (toggle("cam") && column < kFirstState) {
    setTicked("cam", false);
    throw Refusal("Chọn cột để lọc danh sách.");
  }
  filteredBy_ = grid_->columnAt(column).key;
  filter();
}

void udeCamThi::filter() {
  const int column = isToolDown("cam") ? grid_->column(filteredBy_) : 0;
  const bool isNote = view_ != View::Absences && grid_->columnAt(column).kind == Cell::Text;
  showOnly([&](int row) {
    return column == 0 || (isNote ? !grid_->text(row, column).isEmpty() : grid_->number(row, column) > 0);
  });
}

void udeCamThi::clearColumn() {
  choice_.requireUnit();
  const int column = grid_->currentColumn();
  if (column < kFirstState) throw Refusal("Chọn cột cần xóa.");
  QList<grid::Grid::Edit> edits;
  for (const int row : shownRows(*grid_))
    if (!isLocked(studentAt(row)))
      edits.append({row, column, grid_->columnAt(column).kind == Cell::Check ? "0" : ""});
  grid_->editCells(edits);
}

void udeCamThi::help() { ShowInfoMsg("Đối với Quy chế 14, chỉ xét cột Vắng không phép (K)\n"); }
