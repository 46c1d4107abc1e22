#include "windows/records/archivewindow.h"

#include <QMouseEvent>
#include <QSplitter>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/records/archive.h"
#include "system/clock.h"
#include "windows/base/listfonts.h"
#include "windows/base/storedrows.h"
#include "windows/printing/showreport.h"
#include "windows/records/studentdialogs.h"
#include "windows/shared/students/clipmoves.h"

using grid::Cell;
using grid::Locked;

namespace {

constexpr grid::Trait kFixed = grid::Back(241, 241, 236);
constexpr char kAllReasons[] = "0";
constexpr int kFirstYear = 2001;
const QColor kClassRow(224, 224, 224);

// clang-format off
QList<grid::Column> studentColumns() {
  return {{"~stt",     "TT",                 45,  Cell::Text, Locked, grid::Centred, grid::Back(192, 192, 192)},
          {"mahs",     "Mã HS",              105, Cell::Text, Locked, kFixed, grid::Names(grid::RowName::Code)},
          {"hoten",    "Họ và Tên",          150, Cell::Text, Locked, kFixed, grid::Names(grid::RowName::Title)},
          {"ngaysinh", "Ngày sinh",          80,  Cell::Text, Locked, kFixed},
          {"NoiSinh",  "Nơi sinh",           100, Cell::Text, Locked}};
}
const QList<grid::Column> kArchiveColumns = {
    {"lydo",   "Lý do",    110, Cell::List},
    {"ngay",   "Ngày lưu", 90,  Cell::Date},
    {"GhiChu", "Ghi chú",  160, Cell::Text, grid::MaxLength(1000)},
};
// clang-format on

bool isStudentRow(const grid::Grid& grid, int row) { return grid.rowLevel(row) != grid::Heading; }

QStringList selectedStudents(const grid::Grid& grid) {
  QStringList students;
  for (const int row : grid.selectedRows())
    if (isStudentRow(grid, row)) students += grid.rowKey(row);
  return students;
}

void showEntry(grid::Grid& grid, int row, const records::ArchiveEntry& entry) {
  grid.setCell(row, "lydo", GetTieuThuc(entry.reason), entry.reason);
  grid.setText(row, "ngay", entry.day.toString("dd/MM/yyyy"));
  grid.setText(row, "GhiChu", entry.note);
}

/// From 1 in each class.
void numberStudents(grid::Grid& grid) {
  for (int row = 1, number = 0; row <= grid.rowCount(); ++row)
    if (!isStudentRow(grid, row))
      number = 0;
    else if (grid.isRowVisible(row))
      grid.setText(row, "~stt", QString::number(++number));
}

}  // namespace

// clang-format off
const ToolOf<udeLuuTru> udeLuuTru::kTools[] = {
    {"load",    "Đọc danh sách theo ngành",                        "refresh",  Right::None,  &udeLuuTru::loadMajor},
    {"loadluu", "Đọc danh sách ngừng học theo năm học",            "calendar", Right::Edit,  &udeLuuTru::loadYear},
    {"vao",     "Đưa vào danh sách lưu trữ",                       "right",    Right::Edit,  &udeLuuTru::archiveSelected, true},
    {"ra",      "Xếp lớp (Chọn một lớp trong Danh sách đang học)", "left",     Right::Edit,  &udeLuuTru::askForClass},
    {"luu",     "Lưu kết quả đã xét",                              "save",     Right::Edit,  &udeLuuTru::SaveKetQua, true},
    {"in",      "In danh sách đang học",                           "print",    Right::Print, &udeLuuTru::printStudying, true},
    {"inluu",   "In danh sách lưu trữ",                            "folder",   Right::Print, &udeLuuTru::printArchived},
};
// clang-format on

udeLuuTru::udeLuuTru(const TreeChoice& choice)
    : ChildWindow("Danh sách lưu trữ", GetRight(records::kArchiveList)),
      majors_(new ui::ComboList),
      years_(new ui::ComboList),
      reasons_(new ui::ComboList),
      hint_(new QLabel("<b>Chọn lớp để chuyển danh sách vào học</b>")),
      studying_(addGrid("udeLenLopGrid", studentColumns())),
      archived_(addGrid("udeLenLopGrid1", studentColumns() + kArchiveColumns)) {
  setTools(kTools);
  ui::ComboItems majors = FillNganhList();
  majors.removeIf([](const ui::ComboItem& major) {
    return isApplicant(major.key) || major.key.size() != kMajorCode || !maySee(major.key);
  });
  majors_->setItems(majors);
  for (int year = kFirstYear; year <= sys::today().year() + 2; ++year)
    years_->addItem({.text = QString("%1-%2").arg(year).arg(year + 1), .number = year});
  years_->selectNumber(sys::today().addMonths(-8).year());
  reasons_->setItems(withAll(categoryItems("LD"), kAllReasons));
  reasons_->selectKey(kAllReasons);
  majors_->setObjectName("cboNganh");
  years_->setObjectName("cboNam");
  reasons_->setObjectName("cboLuu");
  addChoices({{"Ngành", majors_}, {"Năm học", years_}, {"Lý do lưu trữ:", reasons_}, {{}, hint_}});
  hint_->setTextFormat(Qt::RichText);
  hint_->hide();

  studying_->setTitle("DANH SÁCH SINH VIÊN HỌC TIẾP");
  archived_->setTitle("DANH SÁCH SINH VIÊN NGƯNG HỌC");
  archived_->setListItems("lydo", categoryItems("LD"));
  auto* both = new QSplitter;
  both->addWidget(studying_);
  both->addWidget(archived_);
  both->setSizes({4600, 5400});
  setContent(both);

  for (ui::ComboList* list : {majors_, years_})
    connect(list, &ui::ComboList::chosen, this, [this] { safely([this] { followBoxes(); }); });
  connect(reasons_, &ui::ComboList::chosen, this, &udeLuuTru::filterByReason);
  connect(studying_, &grid::Grid::activated, this, [this] { safely([this] { returnIntoCurrentClass(); }); });
  studying_->viewport()->installEventFilter(this);
  udeLuuTru::choose(choice);
}

void udeLuuTru::choose(const TreeChoice& choice) {
  if (choice.code.size() >= kMajorCode)
    majors_->selectKey(choice.code.left(kMajorCode));
  else if (major_.key.isEmpty())
    majors_->setCurrentIndex(0);
  else
    return;
  followBoxes();
}

bool udeLuuTru::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::MouseButtonRelease &&
      static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
    QTimer::singleShot(0, this, [this] { safely([this] { returnIntoCurrentClass(); }); });
  return ChildWindow::eventFilter(watched, event);
}

/// The boxes always say what the lists show, also when the rows could not be left.
void udeLuuTru::followBoxes() {
  const auto putBack = qScopeGuard([this] {
    majors_->selectKey(major_.key);
    if (!year_.isEmpty()) years_->selectText(year_);
  });
  if (!mayLeaveRows()) return;
  major_ = majors_->current();
  year_ = years_->current().text;
  ofAllMajors_ = false;
  showMajor();
}

void udeLuuTru::loadMajor() {
  if (majors_->currentKey().isEmpty()) throw Refusal("Chọn ngành");
  followBoxes();
}

void udeLuuTru::loadYear() {
  if (!mayLeaveRows()) return;
  year_ = years_->current().text;
  ofAllMajors_ = true;
  showArchived();
}

void udeLuuTru::showMajor() {
  fill(*studying_,
       major_.key.isEmpty() ? QList<records::ArchiveClass>() : records::studyingOf(major_.key, year_));
  showArchived();
}

void udeLuuTru::showArchived() {
  const QList<records::ArchiveClass> classes = ofAllMajors_ ? records::archivedIn(year_)
                                               : major_.key.isEmpty()
                                                   ? QList<records::ArchiveClass>()
                                                   : records::archivedOf(major_.key, year_);
  seen_.clear();
  for (const records::ArchiveClass& one : classes)
    for (const records::ArchiveEntry& entry : one.students) seen_.insert(entry.code, entry);
  fill(*archived_, classes);
  filterByReason();
  hint_->hide();
  setChanged(false);
}

void udeLuuTru::fill(grid::Grid& grid, const QList<records::ArchiveClass>& classes) {
  const grid::Grid::Loading loading(grid);
  grid.clear();
  for (int number = 0; const records::ArchiveClass& one : classes) {
    const int heading = grid.addRow(one.code);
    grid.setText(heading, "~stt", QString::number(++number));
    grid.setText(heading, "mahs", one.code);
    grid.setText(heading, "hoten", one.name);
    grid.setRowColours(heading, kClassRow);
    grid.setRowFont(heading, listFont(ListFont::Heading));
    grid.setRowLocked(heading);
    for (const records::ArchiveEntry& student : one.students) {
      const int row = grid.addRow(student.code);
      grid.setRowLevel(row, grid::Group1);
      grid.setText(row, "mahs", student.code);
      grid.setText(row, "hoten", student.name);
      grid.setText(row, "ngaysinh", student.birthDate);
      grid.setText(row, "NoiSinh", GetTenDiaPhuong(student.birthplace));
      showEntry(grid, row, student);
    }
  }
  numberStudents(grid);
}

void udeLuuTru::filterByReason() {
  const QString reason = reasons_->currentKey();
  const grid::Grid::Loading loading(*archived_);
  for (int row = 1; row <= archived_->rowCount(); ++row) {
    const QString own = archived_->code(row, "lydo");
    archived_->setRowVisible(row, reason == kAllReasons || own.isEmpty() || own == reason);
  }
  numberStudents(*archived_);
}

bool udeLuuTru::save() {
  const bool complete = storeRows(
      *archived_, changedRows(*archived_),
      [this](int row) {
        const records::ArchiveEntry seen = seen_.value(archived_->rowKey(row));
        Edited<records::ArchiveEntry> edit{seen, seen};
        edit.now.reason = archived_->code(row, "lydo");
        edit.now.day = DateFromText(archived_->text(row, "ngay")).date();
        edit.now.note = archived_->text(row, "GhiChu");
        if (!edit.now.reason.isEmpty() && edit.now.day.isValid()) return edit;
        archived_->setCurrentCell(row, edit.now.reason.isEmpty() ? "lydo" : "ngay");
        throw Refusal(QString("Phải chọn lý do lưu và ngày lưu tại dòng %1").arg(row));
      },
      records::saveArchiveEntries,
      [this](int row, const Edited<records::ArchiveEntry>& edit) {
        seen_[edit.now.code] = edit.seen;
        showEntry(*archived_, row, edit.now);
      });
  setChanged(!complete);
  return complete;
}

void udeLuuTru::archiveSelected() {
  const ui::ComboItem reason = reasons_->current();
  if (reason.key.isEmpty() || reason.key == kAllReasons) throw Refusal("Phải chọn lý do lưu");
  if (major_.key.isEmpty()) throw Refusal("Phải chọn ngành...");
  if (!mayLeaveRows()) return;
  const QStringList students = selectedStudents(*studying_);
  const QStringList gone = records::archiveStudents(students, {.command = records::kArchiveList,
                                                               .reason = reason.key,
                                                               .day = sys::today(),
                                                               .schoolYear = year_,
                                                               .history = reason.text + " (" + year_ + ')'})
                               .unknown;
  ofAllMajors_ = false;
  showMajor();
  if (!gone.isEmpty()) ShowErrorMsg(codeGivenUp(gone.join(", ")));
}

void udeLuuTru::askForClass() {
  if (major_.key.isEmpty()) throw Refusal("Phải chọn ngành");
  hint_->setVisible(hint_->isHidden() && !selectedStudents(*archived_).isEmpty());
}

void udeLuuTru::returnIntoCurrentClass() {
  if (hint_->isHidden()) return;
  const int row = studying_->currentRow();
  if (row == 0 || isStudentRow(*studying_, row)) throw Refusal("Chọn lớp để chuyển danh sách vào học");
  const QStringList students = selectedStudents(*archived_);
  if (!askWhoComesBack("Chắc chắn chuyển (các) sinh viên đã chọn vào lớp: " + studying_->text(row, "hoten"),
                       students) ||
      !mayLeaveRows())
    return;
  records::DaysOfLeaving left = records::daysOfLeaving(students);
  const MoveResult result = records::XepLop(students, studying_->rowKey(row));
  showMajor();
  tellOfMove(result, {});
  askWhoRepeats(result, records::kArchiveList);
  for (const QString& student : result.newCodes) left.insert(student, {});
  askWhoMissedExams(left, records::kArchiveList);
}

void udeLuuTru::print(const grid::Grid& grid) {
  const QString major = ofAllMajors_ && &grid == archived_ ? QString() : "Ngành: " + major_.text + " - ";
  ShowReport(grid, {.usualTitle = grid.title(), .rptHeaderCenter = major + "Năm học: " + year_});
}
