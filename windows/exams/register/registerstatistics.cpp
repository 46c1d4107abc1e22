#include "windows/exams/register/registerstatistics.h"

#include <QCheckBox>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/exams/register/retakelist.h"
#include "windows/base/listfonts.h"

using grid::Cell;
using grid::Centred;
using grid::Locked;

namespace {

const QColor kSummary(255, 224, 192), kPaid(176, 240, 176);
constexpr const char* kKindCaptions[] = {"Vắng LT (P) +", "Vắng LT (K)", "Vắng TH (P) +", "Vắng TH (K)"};

}  // namespace

ClassStatistics::ClassStatistics(const QString& caption, const QString& command)
    : StudentListWindow(caption, GetRight(command)), periods_(makeList("cboHK", [this] { refresh(); })) {
  grid_->setEditable(false);
  grid_->setTitle("Chọn một lớp trong cây, rồi bấm \"Cập nhật học kỳ theo lớp\"");
  setContent(grid_);
}

void ClassStatistics::choose(const TreeChoice& node) {
  if (kindOf(node.code) != CodeKind::Class) return;
  class_ = node.code;
  listPeriods(*periods_, class_);
  refresh();
}

void ClassStatistics::takeClassFromTree() {
  const TreeChoice node = currentChoice();
  if (kindOf(node.code) != CodeKind::Class) throw Refusal("Xác định lớp trên cây tổ chức để thống kê");
  choose(node);
}

void ClassStatistics::refresh() {
  if (class_.isEmpty()) throw Refusal("Chọn lớp");
  followResults([this] { refresh(); });
  const QList<ListedStudent> students = listStudents(class_);
  const grid::Grid::Loading loading(*grid_);
  grid_->setTitle(classTitle(class_));
  count(periodOf(periods_->current()), students, grades::StudyRegister(codesOf(students)));
  renumber();
}

void ClassStatistics::layOutUnits(const QString& layoutName, const QList<exams::StudiedUnit>& units,
                                  const QList<grid::Column>& totals) {
  QList<grid::Column> columns;
  for (const exams::StudiedUnit& unit : units)
    columns.append({unit.code, unit.caption, 64, Cell::Text, Locked, Centred});
  layOut(layoutName + class_.left(kMajorCode) + QString::number(periodOf(periods_->current()).number()),
         columns + totals);
}

// --- Absences

// clang-format off
const ToolOf<udeCamThi_TK> udeCamThi_TK::kTools[] = {
    {"hk",         "Cập nhật học kỳ theo lớp",        "class",   Right::None,  &udeCamThi_TK::takeClassFromTree},
    {"refresh",    "Đọc lại dữ liệu vắng",            "refresh", Right::None,  &udeCamThi_TK::refresh},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &udeCamThi_TK::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &udeCamThi_TK::clipAll},
    {"in",         "In danh sách",                    "print",   Right::Print, &udeCamThi_TK::print, true},
};
// clang-format on

udeCamThi_TK::udeCamThi_TK(const TreeChoice& node) : ClassStatistics("Thống kê tiết vắng", "bc_vang") {
  setTools(kTools);
  for (size_t kind = 0; kind < counted_.size(); ++kind) {
    counted_[kind] = makeBox(grades::kAbsenceKinds[kind].code, kKindCaptions[kind], [this] {
      if (!class_.isEmpty()) refresh();
    });
    counted_[kind]->setChecked(true);
  }
  addChoices({{"Học kỳ:", periods_},
              {"Thống kê:", counted_[0]},
              {"", counted_[1]},
              {"", counted_[2]},
              {"", counted_[3]}});
  choose(node);
}

void udeCamThi_TK::count(const grades::Period& period, const QList<ListedStudent>& students,
                         const grades::StudyRegister& entries) {
  const QList<exams::StudiedUnit> units = exams::curriculumUnits(class_, period);
  const QString number = period.isWholeCourse() ? QString() : QString::number(period.number());
  const QString caption = period.isWholeCourse() ? "Tổng khóa" : period.isYear() ? "Tổng N" : "Tổng HK";
  layOutUnits("uedCamThi_TK", units, {{"Tong" + number, caption + number, 64, Cell::Text, Locked, Centred}});
  for (const ListedStudent& student : students) {
    const int row = addStudent(student);
    grades::Absences total;
    for (const exams::StudiedUnit& unit : units) {
      grades::Absences missed = exams::absencesIn(entries.entriesOf(student.code), unit.code);
      for (size_t kind = 0; kind < counted_.size(); ++kind)
        if (!counted_[kind]->isChecked()) missed.*grades::kAbsenceKinds[kind].count = 0;
      showMissed(row, unit.code, missed);
      total += missed;
    }
    showMissed(row, "Tong" + number, total);
  }
}

void udeCamThi_TK::showMissed(int row, const QString& column, const grades::Absences& missed) {
  if (missed.total() > 0)
    grid_->setText(row, column, QString("%1/%2").arg(missed.theory()).arg(missed.practice()));
}

// --- Retakes

// clang-format off
const ToolOf<udeTK_ThiHocLai> udeTK_ThiHocLai::kTools[] = {
    {"hk",         "Cập nhật học kỳ theo lớp",        "class",   Right::None,  &udeTK_ThiHocLai::takeClassFromTree},
    {"doclai",     "Đọc lại dữ liệu",                 "refresh", Right::None,  &udeTK_ThiHocLai::refresh},
    {"refresh",    "Thống kê thi lại",                "retake",  Right::None,  &udeTK_ThiHocLai::countRetakes, true},
    {"refresh1",   "Thống kê học lại",                "restudy", Right::None,  &udeTK_ThiHocLai::countRestudies},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &udeTK_ThiHocLai::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &udeTK_ThiHocLai::clipAll},
    {"in",         "In danh sách",                    "print",   Right::Print, &udeTK_ThiHocLai::print, true},
};
// clang-format on

udeTK_ThiHocLai::udeTK_ThiHocLai(const TreeChoice& node)
    : ClassStatistics("Thống kê số lượng thi lại, học lại", "tk_tlai") {
  setTools(kTools);
  addChoices({{"Học kỳ:", periods_}});
  choose(node);
}

void udeTK_ThiHocLai::countRetakes() {
  repetition_ = grades::Repetition::Retake;
  refresh();
}

void udeTK_ThiHocLai::countRestudies() {
  repetition_ = grades::Repetition::Restudy;
  refresh();
}

void udeTK_ThiHocLai::count(const grades::Period& period, const QList<ListedStudent>& students,
                            const grades::StudyRegister& entries) {
  const QList<exams::StudiedUnit> units = exams::plannedUnits(class_, period);
  // clang-format off
  layOutUnits("udeTk_Thihoclai", units, {{"Tong",   "Tổng cộng",   56,  Cell::Text, Locked, Centred},
                                         {"Tong1",  "Tổng đã thu", 56,  Cell::Text, Locked, Centred},
                                         {"tenlop", "Tên lớp",     110, Cell::Text, Locked}});
  // clang-format on
  grid_->setTitle((repetition_ == grades::Repetition::Retake ? "Thống kê thi lại\n" : "Thống kê học lại\n") +
                  classTitle(class_));
  for (const ListedStudent& student : students)
    grid_->setText(addStudent(student), "tenlop", GetLopHPInfo(class_));
  const int registered = addSummary("Tổng cộng số học viên:", kSummary);
  const int credits = addSummary("Tổng cộng số ĐVHT:", kSummary);
  const int paid = addSummary("Tổng học viên đã thu:", kPaid);

  for (int row = 1; row < registered; ++row)
    for (const exams::StudiedUnit& unit : units) {
      const QString student = studentAt(row);
      const QStringList found = exams::registrationsIn(unit.code, student, repetition_, entries);
      if (found.isEmpty()) continue;
      grid_->setText(row, unit.code, "x");
      add(row, "Tong", 1);
      for (const QString& column : {unit.code, QString("Tong")}) {
        add(registered, column, 1);
        add(credits, column, unit.credits);
      }
      if (std::ranges::none_of(
              found, [&](const QString& code) { return exams::hasPaid(student, code, repetition_); }))
        continue;
      grid_->setCellColours(row, unit.code, kPaid);
      add(row, "Tong1", 1);
      add(paid, unit.code, 1);
      add(paid, "Tong1", 1);
    }
}

int udeTK_ThiHocLai::addSummary(const QString& label, const QColor& colour) {
  const int row = grid_->addRow();
  grid_->setRowAside(row, grid::Aside::Last);
  grid_->setText(row, "hoten", label);
  grid_->setRowColours(row, colour);
  grid_->setRowFont(row, listFont(ListFont::Heading));
  return row;
}

void udeTK_ThiHocLai::add(int row, grid::Grid::Col column, double more) {
  showCount(row, column, grid_->number(row, column) + more);
}
