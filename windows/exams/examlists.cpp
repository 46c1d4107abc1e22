#include "windows/exams/examlists.h"

#include <QCheckBox>
#include <QScrollBar>
#include <QSplitter>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/exams/roundchanges.h"
#include "system/clock.h"
#include "widgets/datebox.h"
#include "windows/base/listfonts.h"
#include "windows/base/smallboxes.h"
#include "windows/base/storedrows.h"
#include "windows/shared/exams/printoptionsdialog.h"

using exams::Exam;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",         "Lớp/ Môn /GV Nhập điểm", 220, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"lop",         "Kỳ thi/Phòng",           70,  Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"ngaythi",     "Ngày thi/SL",            85,  Cell::Date},
    {"giothi",      "Giờ thi",                50,  Cell::Text, grid::MaxLength(50)},
    {"thoigianthi", "Thời gian thi",          60,  Cell::Text, grid::MaxLength(50)},
    {"tcThi",       "Đã thi",                 35,  Cell::Check},
    {"view",        "Công bố",                42,  Cell::Check},
    {"hoanthanh",   "Khóa nhập online",       68,  Cell::Check},
    {"GhiChu",      "Lớp",                    110, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
};
// clang-format on

constexpr int kExam = grid::Group1, kRoom = grid::Group2;
const QColor kClassBack(225, 234, 248), kRoomFore(0, 60, 190), kHeldBack(240, 158, 159),
    kTickBack(255, 224, 192);

/// The exam of a study group stands under its major.
bool isOfGroup(const Exam& exam) {
  return exam.classes.size() == 1 && exam.classes.first().size() == kMajorCode;
}

QString classNames(const Exam& exam) {
  return GetLopHPListText(exam.classes.join(',')).trimmed().replace('\n', "; ");
}

}  // namespace

// clang-format off
const ToolOf<QL_DSThi> QL_DSThi::kTools[] = {
    {"openlop",     "Đọc dữ liệu theo lớp",            "refresh",  Right::None,  &QL_DSThi::LoadCayDST},
    {"save",        "Lưu dữ liệu",                     "save",     Right::Edit,  &QL_DSThi::LuuKhoaThiDST},
    {"clipsel",     "Chọn hồ sơ vào Clipboard",        "user",     Right::Print, &QL_DSThi::clipSelected, true},
    {"clipselall",  "Chọn tất cả hồ sơ vào Clipboard", "users",    Right::Print, &QL_DSThi::clipAll},
    {"setupin",     "Tùy chọn",                        "settings", Right::Print, &QL_DSThi::setUpPrints,  true},
    {"in",          "In danh sách",                    "print",    Right::Print, &QL_DSThi::InDanhSachDST},
    {"inphach",     "In phách",                        "key",      Right::Print, &QL_DSThi::InPhachDST},
    {"inphachdiem", "In phách điểm",                   "mark",     Right::Print, &QL_DSThi::InPhachDiemDST},
};
// clang-format on

QL_DSThi::QL_DSThi()
    : ChildWindow("Quản lý danh sách thi", GetRight(exams::kListsCommand)),
      tree_(addGrid("qldstGridTree", kColumns)),
      candidates_(addGrid("qldstGrid", exams::candidateColumns())),
      from_(new ui::DateBox),
      to_(new ui::DateBox),
      onlyComing_(new QCheckBox("Chỉ khóa chưa thi")) {
  setTools(kTools);
  from_->setDate(sys::today());
  to_->setDate(sys::today().addDays(30));
  addChoices({{"Ngày thi từ:", from_}, {"đến:", to_}, {{}, onlyComing_}});
  candidates_->setEditable(false);
  auto* parts = new QSplitter;
  parts->addWidget(tree_);
  parts->addWidget(candidates_);
  parts->setSizes({2000, 1000});
  setContent(parts);
  setFocusProxy(tree_);

  const auto reload = [this] { safely([this] { LoadCayDST(); }); };
  for (ui::DateBox* box : {from_, to_}) connect(box, &ui::DateBox::dateChanged, this, reload);
  connect(onlyComing_, &QCheckBox::clicked, this, reload);
  connect(tree_, &grid::Grid::currentChanged, this, [this] { safely([this] { LoadPhongThiDST(); }); });
  LoadCayDST();
}

void QL_DSThi::LoadCayDST() {
  requireDates({from_, to_});
  if (!mayLeaveRows()) return;
  const QList<Exam> exams =
      exams::classExams(currentChoice().code, from_->date(), to_->date(), onlyComing_->isChecked());
  exams_.clear();
  for (const Exam& exam : exams) exams_.insert(exam.id, exam);
  const QHash<qint64, QList<exams::ExamRoom>> rooms = exams::roomsOfExams(exams_.keys());

  {
    const grid::Grid::Loading loading(*tree_);
    tree_->clear();
    candidates_->clear();
    candidates_->setTitle({});
    QStringList classes;
    for (const Exam& exam : exams) {
      if (std::exchange(classes, exam.classes) != exam.classes) {
        const int row = tree_->addRow();
        tree_->setRowLevel(row, grid::Heading);
        tree_->setText(
            row, "~tt",
            isOfGroup(exam) ? ("Nhóm: " + GetTenNganh(classes.first())).toUpper() : classNames(exam));
        tree_->merge(row, "~tt", 1, tree_->columnCount());
        tree_->setRowColours(row, kClassBack);
        tree_->setRowLocked(row);
        tree_->setRowFont(row, listFont(ListFont::Heading));
      }
      addExam(exam, rooms.value(exam.id));
    }
  }
  for (int row = 1; row <= tree_->rowCount(); ++row)
    if (tree_->rowLevel(row) == kRoom) {
      tree_->setCurrentCell(row, "~tt");
      tree_->verticalScrollBar()->setValue(0);  // a window that has no size yet scrolls past the headings
      return LoadPhongThiDST();
    }
}

void QL_DSThi::addExam(const Exam& exam, const QList<exams::ExamRoom>& rooms) {
  int row = tree_->addRow({}, exam.id);
  tree_->setRowLevel(row, kExam);
  tree_->setText(row, "~tt", GetHocPhanInfo(exam.unit.left(kCourseUnitCode)).name);
  tree_->setText(row, "lop", GetTieuThuc(exam.column));
  showSchedule(row, exam);
  tree_->setText(row, "GhiChu", isOfGroup(exam) ? GetTenLopHP(exam.unit) : classNames(exam));

  for (const exams::ExamRoom& room : rooms) {
    row = tree_->addRow({}, exam.id);
    tree_->setRowLevel(row, kRoom);
    tree_->setRowColours(row, {}, kRoomFore);
    tree_->setRowLocked(row);
    tree_->setText(row, "~tt", "  - " + GetHoTenGV(room.teacher));
    tree_->setText(row, "lop", room.name);
    tree_->setText(row, "ngaythi", QString::number(room.candidates));
    tree_->merge(row, "giothi", 1, 6);
  }
}

void QL_DSThi::showSchedule(int row, const Exam& exam) {
  tree_->setText(row, "ngaythi", exam.dateText());
  tree_->setText(row, "giothi", exam.time);
  tree_->setText(row, "thoigianthi", exam.duration);
  for (const auto& [column, on, back] : {std::tuple{"tcThi", exam.held, kHeldBack},
                                         {"view", exam.published, kTickBack},
                                         {"hoanthanh", exam.completed, kTickBack}}) {
    tree_->setChecked(row, column, on);
    tree_->setCellColours(row, column, back);
  }
}

std::optional<exams::Papers> QL_DSThi::currentRoom() const {
  const int row = tree_->currentRow();
  if (row == 0 || tree_->rowLevel(row) != kRoom) return {};
  const Exam exam = exams_.value(tree_->rowId(row));
  return exams::Papers{exam.id, exam.unit.left(kCourseUnitCode), tree_->text(row, "lop")};
}

void QL_DSThi::LoadPhongThiDST() {
  const std::optional<exams::Papers> room = currentRoom();
  if (!room) return;
  QList<exams::Candidate> candidates = exams::seatedIn(*room);
  const bool isWhole = candidates.removeIf([](const auto& one) { return !maySee(one.student); }) == 0;
  candidates_->setTitle(withScope(room->room, isWhole));
  exams::showCandidates(*candidates_, candidates);
}

bool QL_DSThi::save() {
  QList<int> rows = changedRows(*tree_);
  rows.removeIf([this](int row) { return tree_->rowLevel(row) != kExam; });
  storeRows(
      *tree_, rows,
      [this](int row) {
        const Exam seen = exams_.value(tree_->rowId(row));
        Edited<Exam> edit{seen, seen};
        if (const QDate date = ui::DateBox::read(tree_->text(row, "ngaythi")); date.isValid())
          edit.now.date = date;
        edit.now.time = tree_->text(row, "giothi");
        edit.now.duration = tree_->text(row, "thoigianthi");
        edit.now.held = tree_->isChecked(row, "tcThi");
        edit.now.published = tree_->isChecked(row, "view");
        edit.now.completed = tree_->isChecked(row, "hoanthanh");
        return edit;
      },
      exams::reschedule,
      [this](int row, const Edited<Exam>& edit) {
        exams_.insert(edit.seen.id, edit.seen);
        showSchedule(row, edit.now);
      });
  setChanged(false);
  return true;
}

void QL_DSThi::clipSelected() { AddClipList(selectedKeys(*candidates_)); }

void QL_DSThi::clipAll() { AddClipList(shownKeys(*candidates_)); }

void QL_DSThi::setUpPrints() {
  udeInThiTN::ask(false, exams::termOf(exams_.value(tree_->rowId(tree_->currentRow()))));
}

exams::Papers QL_DSThi::chosenRoom() const {
  const std::optional<exams::Papers> room = currentRoom();
  if (!room) throw Refusal("Chọn một phòng thi trong danh sách trước.");
  return *room;
}

void QL_DSThi::InDanhSachDST() {
  const exams::Papers room = chosenRoom();
  const Exam exam = exams_.value(room.exam);
  exams::printDesignedList(*this, room, exams::seatedIn(room),
                           exam.timeText(room.room, GetTieuThuc(exam.column)));
}

void QL_DSThi::InPhachDST() { exams::printCodeList(chosenRoom()); }

void QL_DSThi::InPhachDiemDST() { exams::printCodeMarks(chosenRoom()); }
