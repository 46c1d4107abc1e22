#include "windows/attendance/attendancestatistics.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/catalog/unitlist.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/register/studyregister.h"
#include "rules/plans/planheads.h"
#include "rules/timetable/lessonlog.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "widgets/tabstrip.h"
#include "windows/base/listfonts.h"
#include "windows/base/smallboxes.h"

using attendance::AbsenceLine;
using grid::Back;
using grid::Cell;
using grid::Centred;

namespace {

// clang-format off
const QList<grid::Column> kAbsenceColumns = {
    {"~stt",    "TT",        70,  Cell::Text},
    {"tieude",  "",          210, Cell::Memo},
    {"sotiet",  "Số tiết",   50,  Cell::Number, Centred},
    {"Loai",    "Loại",      50,  Cell::Text,   Centred},
    {"Hoten11", "",          280, Cell::Memo},
    {"PLT",     "PLT",       40,  Cell::Number, Centred, Back(255, 224, 192)},
    {"KLT",     "KLT",       40,  Cell::Number, Centred, Back(255, 224, 192)},
    {"PTH",     "PTH",       40,  Cell::Number, Centred, Back(250, 210, 210)},
    {"KTH",     "KTH",       40,  Cell::Number, Centred, Back(250, 210, 210)},
    {"ngay",    "Ngày vắng", 84,  Cell::Date},
    {"Ghichu",  "Lý do",     150, Cell::Text},
};
const QList<grid::Column> kTeacherColumns = {
    {"~stt",    "TT",            70,  Cell::Text},
    {"tieude",  "Tên bài giảng", 240, Cell::Memo},
    {"Noidung", "Nội dung",      340, Cell::Memo},
    {"sotiet",  "Số tiết",       60,  Cell::Number, Centred},
    {"Loai",    "Loại",          100, Cell::Text},
    {"Ghichu",  "Ngày giảng",    90,  Cell::Date},
};
// clang-format on

const QColor kUnitRow(221, 231, 250), kStudentRow(255, 240, 222), kTotalRow(192, 192, 255),
    kGeneral(230, 230, 230), kConditional(192, 232, 232);

}  // namespace

// clang-format off
const ToolOf<udeDiemdanh_TK> udeDiemdanh_TK::kTools[] = {
    {"refresh", "Thống kê vắng theo học phần",      "list",     Right::None,  &udeDiemdanh_TK::byLesson},
    {"hv",      "Thống kê vắng theo học viên",      "users",    Right::None,  &udeDiemdanh_TK::byStudent},
    {"gv",      "Thống kê giờ giảng của giáo viên", "user",     Right::None,  &udeDiemdanh_TK::ofTeacher},
    {"khoa",    "Thống kê vắng cả học kỳ",          "calendar", Right::None,  &udeDiemdanh_TK::wholeTerm},
    {"in",      "In báo cáo",                       "print",    Right::Print, &udeDiemdanh_TK::print, true},
};
// clang-format on

udeDiemdanh_TK::udeDiemdanh_TK(const TreeChoice& node)
    : StudentListWindow("Thống kê điểm danh", GetRight("bc_dd")), tabs_(new ui::TabStrip) {
  setTools(kTools);
  grid_->setEditable(false);
  tabs_->addTab("hv", "  Học viên", "users");
  tabs_->addTab("refresh", "  Bài giảng", "list");
  tabs_->addTab("gv", "  Giảng viên", "user");
  tabs_->addTab("khoa", "  Học ky", "calendar");
  addBoxes();
  setContent(grid_);
  connect(tabs_, &ui::TabStrip::chosen, this, [this] { safely([this] { showWhatIsChosen(Asked::No); }); });

  const QString running = plans::planAt(sys::today()).code;
  const int year = sys::today().year();
  years_->setItems(schoolYearItems(year - 5, year + 5));
  if (!years_->selectKey(planYear(running))) years_->selectKey(QString::number(year));
  listPlans(running);
  teachers_->setHeader({"Tên GV", "Khoa"});
  teachers_->setItems(attendance::plannedTeachers());
  students_->setHeader({"Họ và tên", "Mã HS", "Ngày sinh", "Ngành"});
  choose(node);
}

void udeDiemdanh_TK::addBoxes() {
  const auto show = [this] { showWhatIsChosen(Asked::Yes); };
  years_ = makeList("cboNam", [this] {
    listPlans({});
    listUnits();
    showWhatIsChosen(Asked::No);
  });
  plans_ = makeList("cboHK", [this] {
    listUnits();
    showWhatIsChosen(Asked::No);
  });
  units_ = makeList("cboHocphan", show);
  students_ = makeList("cboSV", show);
  teachers_ = makeList("cboGV", show);
  withinDates_ = makeBox("bmCheck1", "Từ ngày:", show);
  from_ = new ui::DateBox;
  to_ = new ui::DateBox;
  for (ui::DateBox* box : {from_, to_}) {
    box->setDate(sys::today());
    box->setEnabled(false);
    connect(withinDates_, &QCheckBox::toggled, box, &QWidget::setEnabled);
    connect(box, &ui::DateBox::dateChanged, this, [this, show] { safely(show); });
  }
  auto* view = new QPushButton("Xem");
  view->setObjectName("bmButton2");
  view->setToolTip("Đọc lại danh sách học phần theo cây tổ chức. (F5)");
  view->setShortcut(Qt::Key_F5);
  connect(view, &QPushButton::clicked, this, [this] {
    safely([this] {
      if (const TreeChoice node = currentChoice(); node.code != node_.code || node.classes != node_.classes)
        takeNode(node);
    });
    DoToolBar(tabs_->currentKey());
  });
  addChoices({{"Năm học:", years_}, {"Học kỳ:", plans_}, {"", view}});
  layout()->addWidget(tabs_);
  sought_ = new QLineEdit;
  sought_->setObjectName("txtMa");
  connect(sought_, &QLineEdit::returnPressed, this, [this] { safely([this] { findStudent(); }); });
  unitLine_ = addChoices({{"Học phần:", units_}, {"Học viên:", students_}, {"Mã:", sought_}});
  teacherLine_ = addChoices({{"Giáo viên:", teachers_}, {"", withinDates_}, {"", from_}, {"đến ngày:", to_}});
}

void udeDiemdanh_TK::choose(const TreeChoice& node) {
  takeNode(node);
  showWhatIsChosen(Asked::No);
}

/// A study group or a record of the clipboard leaves the window with its class.
void udeDiemdanh_TK::takeNode(const TreeChoice& node) {
  if (node.code.isEmpty() || node.code.size() > kClassCode) return;
  node_ = node;
  listUnits();
  LoadSinhVien();
}

/// Without such a plan that of the same term as before.
void udeDiemdanh_TK::listPlans(const QString& plan) {
  const int term = std::max(plans_->currentNumber(), 1);
  plans_->setItems(FillKeHoachNam(years_->currentKey()));
  if (!plans_->selectKey(plan)) plans_->selectNumber(term);
}

void udeDiemdanh_TK::listUnits() {
  const int term = GetHocKyLop(plans_->currentKey(), node_.code);
  units_->setHeader(unitListCaptions(node_.code));
  units_->setItems(
      withAll(node_.code.isEmpty() ? ui::ComboItems() : LoadHocPhanLop(node_.code, {.term = term})));
  units_->setCurrentIndex(0);
}

void udeDiemdanh_TK::LoadSinhVien() {
  const auto cohort = keepCohort(node_.classes);
  ui::ComboItems items;
  for (const ListedStudent& student : listStudents(node_.code))
    items.append({.text = student.name,
                  .key = student.code,
                  .more = {student.number, student.birthDate,
                           GetTenNganh(student.code) + " - " + GetLopHPInfo(student.code.left(kClassCode))}});
  students_->setItems(withAll(items));
  students_->setCurrentIndex(0);
}

/// By student number or code. Somebody of another class brings that class along.
void udeDiemdanh_TK::findStudent() {
  const QString sought = sought_->text().trimmed();
  const QList<ListedStudent> found =
      listStudents({}, {"(udeHoSoSV.mahs = ? or udeHoSoSV.masv = ?)", {sought, sought}});
  if (sought.isEmpty() || found.isEmpty()) throw Refusal("Không tìm thấy học viên này");
  const QString student = found.first().code, classCode = student.left(kClassCode);
  if (!students_->selectKey(student)) {
    takeNode({"lo", classCode, GetLopHPInfo(classCode)});
    students_->selectKey(student);
  }
  showWhatIsChosen(Asked::Yes);
}

void udeDiemdanh_TK::followTab() {
  const QString tab = tabs_->currentKey();
  unitLine_->setVisible(tab == "hv" || tab == "refresh");
  for (QWidget* box : QList<QWidget*>{students_, sought_}) box->parentWidget()->setVisible(tab == "hv");
  teacherLine_->setVisible(tab == "gv");
}

void udeDiemdanh_TK::showWhatIsChosen(Asked asked) {
  followTab();
  layOutAll({}, {});
  grid_->setTitle({});
  const QString tab = tabs_->currentKey();
  const bool isClass = kindOf(node_.code) == CodeKind::Class;
  if (plans_->currentKey().isEmpty()) return;
  if (tab != "gv" && !isClass)
    grid_->setTitle(tab == "hv" ? "Chọn một lớp trong cây, hoặc bấm \"Xem\"" : "Chọn một lớp trong cây");
  if (tab == "hv" && (isClass || (asked == Asked::Yes && !node_.code.isEmpty()))) byStudent();
  if (tab == "refresh" && isClass) byLesson();
  if (tab == "gv" && !teachers_->currentKey().isEmpty()) ofTeacher();
  if (tab == "khoa" && isClass) wholeTerm();
}

bool udeDiemdanh_TK::begin(const QString& tab) {
  {
    const QSignalBlocker quiet(tabs_);
    tabs_->select(tab);
  }
  followTab();
  if (plans_->currentKey().isEmpty()) ShowInfoMsg("Chọn học kỳ.");
  return !plans_->currentKey().isEmpty();
}

void udeDiemdanh_TK::requireClass() const {
  if (kindOf(node_.code) != CodeKind::Class) throw Refusal("Chọn một lớp trên cây tổ chức");
}

QString udeDiemdanh_TK::termTitle() const {
  return QString("Học kỳ %1 năm học %2").arg(plans_->currentNumber()).arg(years_->current().text);
}

QString udeDiemdanh_TK::title(bool withUnit) const {
  QStringList lines{termTitle()};
  if (withUnit && !units_->currentKey().isEmpty()) lines += "Học phần: " + units_->current().text;
  const CodeKind kind = kindOf(node_.code);
  lines += (kind == CodeKind::Class ? "Lớp: " : kind == CodeKind::Major ? "Ngành: " : "") + node_.name;
  return lines.join('\n');
}

// --- Absences

void udeDiemdanh_TK::layOutAbsences(const QString& first, const QString& second) {
  QList<grid::Column> columns = kAbsenceColumns;
  columns[1].caption = first;
  columns[4].caption = second;
  layOutAll("udeDiemdanhHV", columns);
  grid_->setTitle(title(true));
}

int udeDiemdanh_TK::addGroup(int level, const QString& number, const QString& text) {
  const int row = grid_->addRow();
  grid_->setRowLevel(row, level);
  grid_->setRowColours(row, level == grid::Heading ? kUnitRow : kStudentRow,
                       level == grid::Heading ? QColor() : QColor(Qt::blue));
  if (level == grid::Heading) grid_->setRowFont(row, listFont(ListFont::Heading));
  grid_->setText(row, "~stt", number);
  grid_->setText(row, "tieude", text);
  grid_->fitRow(row);
  return row;
}

void udeDiemdanh_TK::addAbsence(const AbsenceLine& line, const QString& text, const QList<int>& sums) {
  const attendance::AbsenceRecord& record = line.record;
  const int row = grid_->addRow();
  grid_->setRowLevel(row, grid::Group2);
  showCount(row, "sotiet", line.plannedPeriods);
  grid_->setText(row, "Loai", record.kind());
  grid_->setText(row, "Hoten11", text);
  grid_->setText(row, "ngay", record.day.toString("dd/MM/yyyy"));
  grid_->setText(row, "Ghichu", record.note);
  grid_->fitRow(row);
  for (const int sum : sums + QList{row})
    if (sum > 0 && record.missed.periods > 0)
      showCount(sum, record.kind(), grid_->number(sum, record.kind()) + record.missed.periods);
}

void udeDiemdanh_TK::addTotal(const QList<AbsenceLine>& lines) {
  const int row = addGroup(grid::Heading, {}, "Tổng cộng");
  grid_->setRowAside(row, grid::Aside::Last);
  grid_->setRowColours(row, kTotalRow);
  QHash<QString, int> totals;
  for (const AbsenceLine& line : lines) totals[line.record.kind()] += line.record.missed.periods;
  for (const grades::AbsenceKind& kind : grades::kAbsenceKinds)
    showCount(row, kind.code, totals.value(kind.code));
}

void udeDiemdanh_TK::byStudent() {
  if (!begin("hv")) return;
  if (node_.code.isEmpty()) throw Refusal("Chọn một lớp trên cây tổ chức");
  const attendance::AbsenceChoice choice{node_.code, plans_->currentKey(), unitInKey(units_->currentKey()),
                                         students_->currentKey()};
  const auto cohort = keepCohort(node_.classes);
  const QList<AbsenceLine> lines = attendance::absenceLines(choice);
  const grid::Grid::Loading loading(*grid_);
  layOutAbsences("Họ và Tên", "Tên bài giảng");
  int unitRow = 0, studentRow = 0, units = 0, students = 0;
  const AbsenceLine* before = nullptr;
  for (const AbsenceLine& line : lines) {
    const bool newUnit = !before || before->unit != line.unit;
    if (newUnit && choice.unit.isEmpty()) {
      unitRow = addGroup(grid::Heading, QString::number(++units), line.unitName);
      students = 0;
    }
    if (choice.student.isEmpty() && (newUnit || before->record.student != line.record.student))
      studentRow =
          addGroup(grid::Group1, (units ? QString::number(units) + '.' : "") + QString::number(++students),
                   line.studentName);
    addAbsence(line, line.lesson, {unitRow, studentRow});
    before = &line;
  }
  addTotal(lines);
}

/// Each lesson stands over the absences of its day; days that the timetable doesn't have follow.
void udeDiemdanh_TK::byLesson() {
  if (!begin("refresh")) return;
  requireClass();
  const QString chosen = unitInKey(units_->currentKey());
  const QList<AbsenceLine> lines = attendance::absenceLines({node_.code, plans_->currentKey(), chosen, {}});
  const QHash<QString, timetable::LessonLog> logs = timetable::lessonLogsOf(node_.code);
  QStringList units;
  for (const ui::ComboItem& item : units_->items())
    if (!item.key.isEmpty() && (chosen.isEmpty() || unitInKey(item.key) == chosen))
      units += unitInKey(item.key);
  for (const AbsenceLine& line : lines) units += line.unit;
  units.removeDuplicates();

  const grid::Grid::Loading loading(*grid_);
  layOutAbsences("Tên bài giảng", "Họ và Tên");
  int number = 0;
  for (const QString& unit : std::as_const(units)) {
    const int unitRow = addGroup(grid::Heading, QString::number(++number), GetHocPhanInfo(unit).name);
    QMap<QDate, QList<AbsenceLine>> ofDay;
    for (const AbsenceLine& line : lines)
      if (line.unit == unit) ofDay[line.record.day] += line;
    int lessons = 0;
    const auto addLesson = [&](const QString& title, int periods, QDate day) {
      const int row = addGroup(grid::Group1, QString("%1.%2").arg(number).arg(++lessons),
                               title.isEmpty() ? "Chưa cập nhật..." : title);
      showCount(row, "sotiet", periods);
      grid_->setText(row, "ngay", day.toString("dd/MM/yyyy"));
      for (AbsenceLine line : ofDay.take(day)) {
        line.plannedPeriods = 0;
        addAbsence(line, line.studentName, {unitRow, row});
      }
    };
    for (const timetable::BaiGiangRec& lesson : logs.value(unit))
      addLesson(lesson.TieuDe, lesson.ViTri ? lesson.SoGio : lesson.SoTiet, lesson.NgayHoc);
    for (const QDate day : ofDay.keys()) addLesson({}, 0, day);
  }
  addTotal(lines);
}

void udeDiemdanh_TK::wholeTerm() {
  if (!begin("khoa")) return;
  requireClass();
  const int term = GetHocKyLop(plans_->currentKey(), node_.code);
  const QList<attendance::TermUnit> units = attendance::unitsOfTerm(node_.code, term);
  const QList<ListedStudent> students = listStudents(node_.code);
  const QHash<QString, QHash<QString, int>> sums = attendance::absenceSums(node_.code);

  QList<grid::Column> columns{{"noiSinh", "Nơi sinh", 110, Cell::Text}};
  for (const attendance::TermUnit& unit : units) {
    columns.append({unit.code, unit.shortName, 56, Cell::Number, Centred});
    columns.last().back = unit.isGeneral ? kGeneral : unit.isConditional ? kConditional : QColor();
  }
  columns += {{"Tongcong", "Tổng số tiết", 56, Cell::Number, Centred, Back(255, 224, 192)},
              {"GhiChu", "Tổng số học phần", 64, Cell::Number, Centred, Back(221, 231, 250)}};
  const grid::Grid::Loading loading(*grid_);
  layOut("ThongkediemdanhKy" + node_.code + QString::number(term), columns);
  grid_->setTitle(title(false));
  QHash<QString, int> absent;
  for (const ListedStudent& student : students) {
    const int row = addStudent(student);
    grid_->setText(row, "noiSinh", GetTenDiaPhuong(student.birthplace));
    const QHash<QString, int> ofStudent = sums.value(student.code);
    int periods = 0, count = 0;
    for (const attendance::TermUnit& unit : units) {
      if (!ofStudent.contains(unit.code)) continue;
      grid_->setText(row, unit.code, QString::number(ofStudent[unit.code]));
      periods += ofStudent[unit.code];
      ++count;
      if (ofStudent[unit.code] > 0) ++absent[unit.code];
    }
    showCount(row, "Tongcong", periods);
    showCount(row, "GhiChu", count);
  }
  const int last = grid_->addRow();
  grid_->setRowAside(last, grid::Aside::Last);
  grid_->setRowColours(last, kUnitRow);
  grid_->setText(last, "hoten",
                 !isHigherEducation(node_.code) ? "Tổng học sinh vắng:" : "Tổng sinh viên vắng:");
  for (const attendance::TermUnit& unit : units) showCount(last, unit.code, absent.value(unit.code));
  renumber();
}

// --- A teacher's lessons

void udeDiemdanh_TK::ofTeacher() {
  if (!begin("gv")) return;
  if (teachers_->currentKey().isEmpty()) return ShowInfoMsg("Chọn giáo viên để xem");
  const bool within = withinDates_->isChecked();
  if (within) requireDates({from_, to_});
  const QDate from = within ? from_->date() : QDate(), to = within ? to_->date() : QDate();
  const QList<attendance::PlannedLesson> lessons =
      attendance::lessonsOfTeacher(teachers_->currentKey(), plans_->currentKey(), from, to);
  const grid::Grid::Loading loading(*grid_);
  layOutAll("udeDiemdanhGV", kTeacherColumns);
  grid_->setTitle("giáo viên: " + teachers_->current().text + '\n' +
                  (within ? daysText(from, to) : termTitle()));
  QString unit;
  int units = 0;
  for (const attendance::PlannedLesson& lesson : lessons) {
    if (std::exchange(unit, lesson.unit) != lesson.unit)
      addGroup(grid::Heading, QString::number(++units), GetHocPhanInfo(unit).name);
    const int row = grid_->addRow();
    grid_->setRowLevel(row, grid::Group1);
    grid_->setText(row, "tieude", lesson.title);
    grid_->setText(row, "Noidung", lesson.content);
    showCount(row, "sotiet", lesson.periods);
    grid_->setText(row, "Loai", GetTieuThuc(lesson.kind));
    grid_->setText(row, "Ghichu", lesson.day.toString("dd/MM/yyyy"));
    grid_->fitRow(row);
  }
  grid_->sumIntoHeadings("sotiet", grid::Group1);
}
