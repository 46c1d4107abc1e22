#include "windows/shared/exams/listbuilder.h"

#include <QLabel>
#include <QLayout>
#include <QRadioButton>

#include "grid/listing.h"
#include "reportlib/core/clsreport.h"
#include "rules/catalog/planchoices.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "rules/exams/roundchanges.h"
#include "rules/grades/entry/markentry.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/printoptionsdialog.h"
#include "windows/shared/students/studentlistwindow.h"

using exams::Candidate;
using exams::ListDuty;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~1",       "TT",        30,  Cell::RowNumber},
    {"masv",     "Mã SV",     105, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Code)},  // behind it: who enters the mark
    {"mahs",     "SBD",       70,  Cell::Text,   grid::Centred, grid::MaxLength(20)},
    {"hoten",    "Họ và tên", 170, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Title)},
    {"ngaySinh", "Ngày sinh", 80,  Cell::Text,   grid::Locked, grid::Centred},
    {"NoiSinh",  "Nơi sinh",  130, Cell::Text,   grid::Locked},
    {"SoPhach",  "phách",     55,  Cell::Number, grid::Format("0")},
    {"Phong",    "Phòng",     75,  Cell::List},
    {"GhiChu",   "Ghi chú",   140, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

const QColor kStoredRoom(200, 245, 200), kNotHandedOver(255, 205, 255), kIncomplete(255, 170, 170);

auto writtenOf(const Candidate& one) {
  return std::tie(one.number, one.room, one.code, one.note, one.teacher);
}

QStringList whoLeaves(const exams::ListChanges& changes) {
  QStringList leaving = changes.removed;
  for (const auto& [seen, now] : changes.written)
    if (!seen.room.isEmpty() && now.room.isEmpty()) leaving += now.student;
  return leaving;
}

bool wantsNewExam(const exams::Exam& last, const exams::StillToSit& still) {
  const QString when = "Kỳ thi " + (last.date.isValid() ? "ngày " + last.dateText() : "trước");
  const QStringList waiting = exams::linesOf(still.newcomers) + exams::linesOf(still.unmarked);
  const auto ask = *still.beginsNew ? AskYesNo : AskLoss;
  return ask(when + ":\n" + waiting.join('\n') + "\n\nLập danh sách cho một kỳ thi mới?" +
             (last.held ? QString() : '\n' + when + " sẽ được ghi là đã tổ chức."));
}

}  // namespace

// clang-format off
const ToolOf<TaoKhoathi> TaoKhoathi::kTools[] = {
    {"save",        "Lưu",           "save",     Right::Edit,  &TaoKhoathi::saveList},
    {"xoa",         "Xoá",           "delete",   Right::Edit,  &TaoKhoathi::deleteExam},
    {"xem",         "Xem",           "refresh",  Right::None,  &TaoKhoathi::review,         false, "Xem danh sách khoá thi"},
    {"setupin",     "Tùy chọn",      "settings", Right::Edit,  &TaoKhoathi::setUpPrints,    true,  "Tùy chọn danh sách thi"},
    {"SBD",         "SBD",           "list",     Right::Edit,  &TaoKhoathi::PhatsinhSBD,    false, "Phát sinh số báo danh"},
    {"phach",       "phách",         "key",      Right::Edit,  &TaoKhoathi::PhatsinhPhach,  false, "Phát sinh số phách"},
    {"del",         "Ẩn dòng",       "eye-off",  Right::Edit,  &TaoKhoathi::hideRow,        false, "Ẩn dòng đang chọn"},
    {"copy",        "Copy",          "copy",     Right::Edit,  &TaoKhoathi::copyDown,       false, "Copy từ vị trí hiện tại cho các dòng tiếp theo"},
    {"in",          "In danh sách",  "print",    Right::Print, &TaoKhoathi::printList,      true,  "In danh sách thi "},
    {"inphach",     "In phách",      "key",      Right::Print, &TaoKhoathi::printCodes,     false, "In danh sách đối chiếu phách(Phòng)"},
    {"inphachdiem", "In phách điểm", "mark",     Right::Print, &TaoKhoathi::printCodeMarks, false, "In bảng chấm điểm phách"},
    {"thunho",      "Thu nhỏ",       "up",       Right::None,  &TaoKhoathi::shrink,         true},
    {"xong",        "Xong",          "close",    Right::None,  &TaoKhoathi::leave,          false, "Đóng cửa sổ"},
};
// clang-format on

TaoKhoathi::TaoKhoathi(const ExamListRequest& request)
    : ChildWindow("Lập danh sách thi", GetRight(exams::commandOf(exams::dutyOf(request.rightsKey)))),
      key_(exams::classExamKey(request.classCode, request.unit, request.column,
                               request.common.split(',', Qt::SkipEmptyParts))),
      students_(request.students),
      duty_(exams::dutyOf(request.rightsKey)),
      grid_(addGrid("xepPhongThi", kColumns)) {
  setTools(kTools);
  // Only in the list's menu.
  addTool(
      {.key = "in3", .caption = "In danh sách ký tên (M1)"}, Right::Print, [this] { printRoom(true); }, true);
  addTool({.key = "in1", .caption = "In danh sách thi - điểm (M2)"}, Right::Print,
          [this] { printRoom(false); });
  makeBoxes();
  setContent(grid_);
  grid_->changeColumn("masv", [](grid::Column& column) { column.caption = GetMaSVCaption(); });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column == grid_->column("Phong")) roomEdits_ += row;
  });
  connect(grid_, &grid::Grid::changesFinished, this, &TaoKhoathi::spreadRoom);
  resize(fontMetrics().horizontalAdvance('0') * 145, fontMetrics().height() * 36);
  FindKhoaThi();
  safely([this] {
    leaveEarlierExams();
    LoadDanhSachKhoaThi();
  });
}

void TaoKhoathi::makeBoxes() {
  sign_ = new QLabel;
  subject_ = new QLabel(QString("Kỳ thi Học phần: %1;         Cột điểm: %2")
                            .arg(GetHocPhanInfo(key_.courseUnit()).name, GetTieuThuc(key_.column)));
  classes_ =
      new QLabel("Lớp: " + (key_.common.isEmpty()
                                ? key_.className()
                                : GetLopHPListText(key_.common.join(',')).trimmed().replace('\n', "; ")));
  addChoices({{{}, sign_}, {{}, subject_}, {{}, classes_}});

  date_ = new ui::DateBox;
  time_ = exams::shortBox(6);
  duration_ = exams::shortBox(8);
  note_ = exams::shortBox(24, 250);
  for (QLineEdit* box : {static_cast<QLineEdit*>(date_), time_, duration_, note_})
    connect(box, &QLineEdit::textEdited, this, [this] { setChanged(true); });
  connect(date_, &ui::DateBox::dateChanged, this, [this] { setChanged(may(Right::Edit)); });

  const ui::ComboItems rooms = LoadCboPhongXepLich();
  grid_->setListItems("Phong", rooms);
  rooms_ = new ui::ComboList;
  rooms_->setObjectName("cboPhong");
  rooms_->setItems(withAll(rooms));
  connect(rooms_, &ui::ComboList::chosen, this, [this](const ui::ComboItem& room) {
    safely([this, room] {
      if (!mayLeaveRows()) return;
      rooms_->selectText(room.text);
      LoadDanhSachKhoaThi();
    });
  });

  teachers_ = new ui::ComboList;
  const int term = grades::GetHocKyHocPhan(key_.courseUnit(), key_.classCode);
  teachers_->setItems(LoadCboGVKeHoach(term > 0 ? planCodeOf(term, key_.classCode) : QString()));
  connect(teachers_, &ui::ComboList::chosen, this,
          [this](const ui::ComboItem& one) { nameTeacher(one.key); });

  auto *byName = new QRadioButton("Sort A-Z"), *byClass = new QRadioButton("Sort Lớp -> STT");
  byClass->setChecked(true);
  connect(byName, &QRadioButton::clicked, this, [this] { SapXepHoTen(*grid_); });
  connect(byClass, &QRadioButton::clicked, this, [this] { DoToolBar("xem"); });
  numbers_ = new exams::NumberBoxes;
  addChoices({{"Ngày thi:", date_},
              {"Giờ:", time_},
              {"tgian:", duration_},
              {"Ghi chú:", note_},
              {{}, byClass},
              {{}, byName}});
  addChoices({{{}, numbers_}, {"Phòng:", rooms_}, {"GV Nhập điểm:", teachers_}});
}

/// Leaves the user what is his duty, and of an exam that was held the papers.
void TaoKhoathi::DieuChinh() {
  const bool isOpen = may(Right::Edit) && !(exam_ && exam_->held);
  const bool numbers = isOpen && duty_ != ListDuty::Codes, codes = isOpen && duty_ != ListDuty::Numbers;
  grid_->setEditable(isOpen);
  teachers_->setEnabled(isOpen);
  for (QLineEdit* box : {static_cast<QLineEdit*>(date_), time_, duration_, note_}) box->setReadOnly(!isOpen);
  for (const char* tool : {"save", "copy"}) toolBar().setEnabled(tool, isOpen);
  for (const char* tool : {"SBD", "del"}) toolBar().setEnabled(tool, numbers);
  toolBar().setEnabled("xoa", numbers && exam_);
  toolBar().setEnabled("phach", codes);
  for (const auto& [key, allowed] : {std::pair{"mahs", numbers}, {"Phong", numbers}, {"SoPhach", codes}})
    grid_->changeColumn(key, [locked = !allowed](grid::Column& column) { column.locked = locked; });

  if (duty_ != ListDuty::Numbers) return;
  // Whoever knows the numbers must not learn the codes.
  grid_->setColumnVisible("SoPhach", false);
  for (const char* tool : {"inphach", "inphachdiem"}) toolBar().setEnabled(tool, false);
}

void TaoKhoathi::FindKhoaThi() {
  setExam(exams::findClassExam(key_));
  showTimes(exam_.value_or(exams::Exam()));
  showState();
}

void TaoKhoathi::setExam(const std::optional<exams::Exam>& exam) {
  const exams::Exam last = std::exchange(exam_, exam).value_or(exams::Exam()),
                    now = exam.value_or(exams::Exam());
  if (now.id != last.id || (now.id == found_.id && now.date <= sys::today())) found_ = now;
}

/// The list of a later exam would otherwise go on with theirs.
void TaoKhoathi::leaveEarlierExams() {
  while (may(Right::Edit) && duty_ != ListDuty::Codes && exam_) {
    exams::StillToSit still = exams::stillToSit(key_, *exam_, students_);
    if (!still.beginsNew) {
      for (QString& why : still.newcomers) why += ", nhấn \"Xem\" để thêm";
      still.newcomers.insert(still.examined);
      exams::tellOf(still.newcomers);
    }
    if (!still.beginsNew || !wantsNewExam(*exam_, still)) break;
    exams::tickAsHeld(key_, exam_->id, duty_);
    key_.left = exam_->id;
    FindKhoaThi();
  }
  leaveEarlierSitters();
}

void TaoKhoathi::leaveEarlierSitters() {
  const QStringList coming = exams::withoutEarlierSitters(key_, students_);
  exams::Remarks examined;
  for (const QString& student : std::exchange(students_, coming))
    if (!coming.contains(student))
      examined.insert(student, "Không dự thi vì đã có điểm " + GetTieuThuc(key_.column));
  if (!exam_) exams::tellOf(examined);
}

void TaoKhoathi::showTimes(const exams::Exam& exam) {
  date_->setDate(exam.date);
  time_->setText(exam.time);
  duration_->setText(exam.duration);
  note_->setText(exam.note);
}

void TaoKhoathi::showState() {
  sign_->setPixmap(ui::icon(exam_ ? "check" : "edit").pixmap(fontMetrics().height()));
  for (QLabel* label : {subject_, classes_})
    label->setStyleSheet(exam_ ? "font-weight: bold; color: #1550b0" : "font-weight: bold");
  DieuChinh();
}

void TaoKhoathi::LoadDanhSachMoi() {
  showList(exams::proposeList(key_, students_, numbers_->pattern(), duty_));
  if (!rooms_->selectText(grid_->text(1, "Phong"))) rooms_->setCurrentIndex(0);
  exams::tellOf(exams::admissionTo(key_, students_).remarks());
}

void TaoKhoathi::LoadDanhSachKhoaThi() {
  exams::Among among;
  if (rooms_->currentIndex() > 0) among.room = rooms_->current().text;
  const QList<Candidate> stored =
      exam_ ? exams::candidatesOf(exam_->id, key_.courseUnit(), among) : QList<Candidate>();
  if (stored.isEmpty()) return LoadDanhSachMoi();
  showList(stored);
  if (std::ranges::count(stored, stored.first().room, &Candidate::room) == stored.size())
    rooms_->selectText(stored.first().room);
}

void TaoKhoathi::showList(const QList<Candidate>& list) {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  stored_.clear();
  takenOut_.clear();
  const QSet<QString> handedOver(students_.begin(), students_.end());
  for (const Candidate& one : list) {
    const int row = grid_->addRow(one.student);
    grid_->setText(row, "hoten", one.name);
    if (one.closed) showArchived(*grid_, row, "hoten", true);
    grid_->setText(row, "ngaySinh", one.birthDate);
    grid_->setText(row, "NoiSinh", one.birthplace);
    showEntry(row, one);
    if (one.id == 0) continue;
    stored_.insert(one.student, candidateAt(row));
    teachers_->selectKey(one.teacher);
    if (handedOver.contains(one.student))
      grid_->setCellColours(row, "Phong", kStoredRoom);
    else
      grid_->setRowColours(row, kNotHandedOver);
  }
  grid_->numberRows();
  setChanged(false);
}

void TaoKhoathi::showEntry(int row, const Candidate& one) {
  grid_->setCell(row, "masv", GetMaSV(one.student), one.teacher);
  grid_->setText(row, "mahs", one.number);
  if (duty_ != ListDuty::Numbers) grid_->setText(row, "SoPhach", one.codeText());
  grid_->setText(row, "Phong", one.room);
  grid_->setText(row, "GhiChu", one.note);
}

Candidate TaoKhoathi::candidateAt(int row) const {
  return {.student = grid_->rowKey(row),
          .number = grid_->text(row, "mahs").trimmed(),
          .room = grid_->text(row, "Phong").trimmed(),
          .code = grid_->text(row, "SoPhach").toInt(),
          .note = grid_->text(row, "GhiChu"),
          .teacher = grid_->code(row, "masv")};
}

/// A room that is chosen for one row holds for those below it that have none yet; a pasted range stands as it
/// is.
void TaoKhoathi::spreadRoom() {
  const QList<int> edited = std::exchange(roomEdits_, {});
  if (edited.size() != 1) return;
  const QString room = grid_->text(edited.first(), "Phong");
  if (room.isEmpty()) return;
  const int row = edited.first();
  for (const int below : rowsBelow(row, false)) grid_->setText(below, "Phong", room);
  rooms_->selectText(room);
}

/// Only a stored room is one that somebody has.
QList<int> TaoKhoathi::rowsBelow(int row, bool withRoom) const {
  QList<int> rows = shownRows(*grid_);
  rows.removeIf([&](int below) {
    return below <= row || stored_.value(grid_->rowKey(below)).room.isEmpty() == withRoom;
  });
  return rows;
}

void TaoKhoathi::copyRoom(int from) {
  const QString room = grid_->text(from, "Phong");
  lists::Edits edits;
  for (const int row : rowsBelow(from, true)) edits.append({row, "Phong", room});
  for (const grid::Grid::Edit& edit : lists::decideEdits(*grid_, edits))
    grid_->setText(edit.row, "Phong", room);
  for (const int row : rowsBelow(from, false)) grid_->setText(row, "Phong", room);
}

void TaoKhoathi::nameTeacher(const QString& teacher) {
  for (const int row : shownRows(*grid_)) grid_->setCode(row, "masv", teacher);
  setChanged(true);
}

QString TaoKhoathi::auditSubject() const {
  return QString("%1: %2 Dong - %3")
      .arg(key_.classCode)
      .arg(grid_->rowCount())
      .arg(subject_->text().simplified());
}

/// For a list on which those candidates are `stored`.
exams::ListChanges TaoKhoathi::changesTo(const QHash<QString, Candidate>& stored) const {
  exams::ListChanges changes{.exam = {.seen = exam_.value_or(exams::Exam())}, .found = found_};
  changes.exam.now = changes.exam.seen;
  changes.exam.now.date = date_->date();
  changes.exam.now.time = time_->text();
  changes.exam.now.duration = duration_->text();
  changes.exam.now.note = note_->text();
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const Candidate one = candidateAt(row);
    const auto before = stored.constFind(one.student);
    const bool isStored = before != stored.cend();
    if (takenOut_.contains(one.student) && !grid_->isRowVisible(row)) {
      if (isStored) changes.removed += one.student;  // once: a colleague may add him again
    } else if (!isStored || writtenOf(*before) != writtenOf(one)) {
      changes.written += {stored.value(one.student), one};
    }
  }
  return changes;
}

/// Whether whoever is left sits an exam of his own: the others' papers may still be marked by their codes.
/// Nothing when the user cancelled.
std::optional<bool> TaoKhoathi::beginsNext(const exams::ListChanges& changes) const {
  const QStringList leaving = whoLeaves(changes);
  if (leaving.isEmpty()) return false;
  // A colleague may have postponed it, or begun the next one.
  const exams::Exam stored = exams::findExam(changes.exam.seen.id).value_or(exams::Exam());
  const exams::Exam exam = exams::asFound(stored, changes);
  const QList<Candidate> all = exams::candidatesOf(exam.id, key_.courseUnit(), {.beyondScope = true});
  const bool mostLeave = leaving.size() > all.size() - leaving.size();
  // Where one room is shown, the others' turn may come next.
  const auto shown = std::ranges::count_if(stored_, [](const Candidate& one) { return !one.room.isEmpty(); });
  const bool mostShownLeave = leaving.size() > shown - leaving.size();
  const auto coded = std::ranges::count_if(
      all, [&](const Candidate& one) { return one.code > 0 && leaving.contains(one.student); });
  // Its day may have been changed here before. A single one who goes then is no sign that the others sat it.
  const bool wasMoved = exam.date.isValid() && exam.date != stored.date;
  const bool isMoved =
      (changes.exam.seen.date.isValid() && changes.exam.now.date != changes.exam.seen.date) ||
      (wasMoved && leaving.size() > 1);
  // Until a colleague gives the codes, tidying away absentees takes none.
  const bool mayBeNext = isMoved || ((mostLeave || mostShownLeave) && coded > 0);
  const int sitters = exams::sittersAmong(exam, leaving);
  const QString loss = QString("%1 người bị bỏ ra sẽ mất chỗ thi.\n").arg(leaving.size());
  if (!mayBeNext || sitters == 0 || exam.date > sys::today()) {
    // Until it has taken place, an exam has one list.
    const bool isToCome = stored.date > sys::today() || !stored.date.isValid();
    const bool isSplit = sitters > 1 && isToCome && (isMoved || 2 * leaving.size() >= shown);
    if (isSplit && !AskLoss(exams::titleOf(stored) + '\n' + loss + "Vẫn lưu danh sách này?")) return {};
    return false;
  }
  const bool isPast = stored.date.isValid() && stored.date < sys::today();
  if (mostLeave && isPast) return true;
  const bool nobodyStays = leaving.size() >= all.size();
  return AskYesNoOrCancel(exams::titleOf(exam) + '\n' +
                          (isMoved || nobodyStays
                               ? "Nếu kỳ thi chưa diễn ra, " + loss + "Kỳ thi này đã diễn ra phải không?"
                               : QString("%1 người bị bỏ ra sẽ mất số phách, trừ khi những người còn lại "
                                         "thi một kỳ khác. Những người còn lại thi một kỳ khác phải không?")
                                     .arg(coded)));
}

bool TaoKhoathi::save() {
  if (!date_->isSound()) throw Refusal("Ngày thi không hợp lệ: " + date_->text());
  exams::ListChanges changes = changesTo(stored_);
  exams::ClassExamKey key = key_;
  const std::optional<bool> isNext = beginsNext(changes);
  if (!isNext) return false;
  const bool somebodyLeaves = !whoLeaves(changes).isEmpty();
  if (*isNext) {
    changes = changesTo({});
    key.left = exam_->id;
    key.common = exam_->classes;  // who missed it in another class can join them
  }
  if (const QStringList rooms = exams::overfullRooms(key, changes);
      !rooms.isEmpty() && !AskYesNo("Số thí sinh nhiều hơn số chỗ thi của phòng:\n" + rooms.join('\n') +
                                    "\nVẫn lưu danh sách này?"))
    return false;
  try {
    storeAndShow(
        changes.written,
        [&] {
          setExam(exams::findExam(exams::saveClassExam(key, changes, duty_)));
          if (*isNext || (somebodyLeaves && found_.date != exam_->date)) found_ = {};
          if (key.left != key_.left) stored_.clear();
          key_ = key;
        },
        [&](qsizetype i) {
          const auto& [seen, now] = changes.written[i];
          stored_.insert(now.student, seen);
          showEntry(grid_->findRow(now.student), now);
        });
  } catch (const Overtaken&) {
    setExam(exams::findClassExam(key_));
    showTimes(changes.exam.now);
    throw;
  }
  exams::keepNumberPattern(numbers_->pattern());
  showTimes(exam_.value_or(exams::Exam()));  // a colleague may have postponed it

  for (const QString& student : std::as_const(changes.removed)) stored_.remove(student);
  int roomless = 0;
  for (const auto& [seen, now] : std::as_const(changes.written))
    if (now.room.isEmpty()) roomless += stored_.remove(now.student);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const Candidate one = candidateAt(row);
    const bool complete =
        !one.room.isEmpty() && !one.number.isEmpty() && (one.code > 0 || duty_ == ListDuty::Numbers);
    grid_->setCellColours(row, "masv", complete ? QColor() : kIncomplete);
  }
  setChanged(false);
  showState();
  if (roomless > 0)
    ShowInfoMsg(QString("%1 sinh viên chưa có phòng nên không có trong danh sách thi.").arg(roomless));
  return true;
}

void TaoKhoathi::deleteExam() {
  if (!AskLoss("Chắc chắn Xoá khóa thi này?\n" + exam_->name)) return;
  exams::deleteExam(exam_->id, exams::commandOf(duty_), Right::Edit);
  key_.left = exam_->id;
  FindKhoaThi();
  leaveEarlierSitters();
  LoadDanhSachMoi();
}

void TaoKhoathi::review() {
  if (!mayLeaveRows()) return;
  FindKhoaThi();
  leaveEarlierSitters();
  exam_ && exam_->held ? LoadDanhSachKhoaThi() : LoadDanhSachMoi();
}

void TaoKhoathi::setUpPrints() {
  exams::Exam unsaved{.unit = key_.unit};
  for (const QString& student : std::as_const(students_)) unsaved.classes += student.left(kClassCode);
  unsaved.classes.removeDuplicates();
  udeInThiTN::ask(false, exams::termOf(exam_.value_or(unsaved)));
}

void TaoKhoathi::PhatsinhSBD() {
  const lists::Edits numbers = lists::decideNumbers(
      *grid_, grid_->column("mahs"), shownRows(*grid_),
      [this](const QList<int>& rows, const lists::IsKept&) {
        return exams::freeNumbers(key_, rowKeys(*grid_, rows), numbers_->pattern());
      },
      {}, [this](int row) { return !stored_.value(grid_->rowKey(row)).number.isEmpty(); });
  for (const grid::Grid::Edit& number : numbers) grid_->setText(number.row, number.column, number.text);
  setChanged(true);
}

void TaoKhoathi::PhatsinhPhach() {
  QList<int> rows = shownRows(*grid_), lacking = rows;
  lacking.removeIf([this](int row) { return candidateAt(row).code > 0; });
  const exams::Admission admission = exams::admissionTo(key_, rowKeys(*grid_, lacking));
  exams::tellOf(admission.leftOut());
  const auto isLeftOut = [&](int row) { return !admission.admits(grid_->rowKey(row)); };
  lacking.removeIf(isLeftOut);
  rows.removeIf(isLeftOut);
  if (!lacking.isEmpty())
    rows = lacking;
  else if (rows.isEmpty() || !exams::askForNewCodes())
    return;
  int highest = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!rows.contains(row)) highest = std::max(highest, candidateAt(row).code);
  const QList<int> codes = exams::nextCodes(key_, rowKeys(*grid_, rows), numbers_->pattern(), highest);
  for (qsizetype i = 0; i < rows.size(); ++i) grid_->setNumber(rows[i], "SoPhach", codes[i]);
  setChanged(true);
}

/// Rows that a filter of the grid menu hides stay candidates.
void TaoKhoathi::hideRow() {
  const grid::Grid::Loading loading(*grid_);
  for (const int row : chosenRows(*grid_)) {
    takenOut_ += grid_->rowKey(row);
    grid_->setRowVisible(row, false);
    setChanged(true);
  }
  grid_->numberRows();
}

void TaoKhoathi::copyDown() {
  const int from = grid_->currentRow(), column = grid_->currentColumn();
  if (from == 0) throw Refusal("xác định ô (cell) Copy");
  const bool isNote = column == grid_->column("GhiChu");
  if ((!isNote && column != grid_->column("Phong")) || grid_->columnAt(column).locked)
    return ShowInfoMsg("Chỉ cho Copy cột PHÒNG.");
  if (!isNote) copyRoom(from);
  lists::Edits notes;
  for (int row = from + 1; isNote && row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row)) notes.append({row, column, grid_->text(from, column)});
  for (const grid::Grid::Edit& note : lists::decideEdits(*grid_, notes)) {
    grid_->setText(note.row, column, note.text);
    grid_->setCode(note.row, "masv", grid_->code(from, "masv"));
  }
  setChanged(true);
}

/// Lets the user look at the list behind this window.
void TaoKhoathi::shrink() {
  const int restored = std::exchange(fullHeight_, fullHeight_ == 0 ? height() : 0);
  grid_->setVisible(restored != 0);
  toolBar().setCaption("thunho", restored != 0 ? "Thu nhỏ" : "Mở rộng");
  layout()->activate();
  resize(width(), restored != 0 ? restored : layout()->totalHeightForWidth(width()));
}

/// What is stored is printed, so changes are offered for saving first. Nothing when the user cancelled.
std::optional<exams::Papers> TaoKhoathi::papersOfRoom() {
  if (rooms_->currentIndex() <= 0) throw Refusal("Chọn phòng để in");
  const auto saveOrTell = [this] { return save() ? true : throw Refusal("Danh sách chưa được lưu."); };
  if (!AskSaveChanges(hasChanges(), saveOrTell, "Danh sách có thay đổi chưa lưu. Lưu trước khi in?"))
    return {};
  if (!exam_) throw Refusal("Không xác định được danh sách để in, kiểm tra lại PHÒNG thi");
  return exams::Papers{.exam = exam_->id, .subject = key_.courseUnit(), .room = rooms_->current().text};
}

void TaoKhoathi::printList() {
  const std::optional<exams::Papers> papers = papersOfRoom();
  if (!papers) return;
  QList<Candidate> candidates = exams::seatedIn(*papers);
  if (duty_ == ListDuty::Numbers)
    for (Candidate& one : candidates) one.code = 0;
  exams::printDesignedList(*this, *papers, candidates,
                           exam_->timeText(papers->room, GetTieuThuc(key_.column)));
}

void TaoKhoathi::printCodes() {
  if (const auto papers = papersOfRoom()) exams::printCodeList(*papers);
}

void TaoKhoathi::printCodeMarks() {
  if (const auto papers = papersOfRoom()) exams::printCodeMarks(*papers);
}

void TaoKhoathi::printRoom(bool forSigning) {
  const std::optional<exams::Papers> papers = papersOfRoom();
  if (!papers) return;
  const auto& paper = forSigning ? gReport().InDSThiTN_kyten : gReport().InDSThiTN_diem;
  ShowPrintout(paper(int(papers->exam), papers->room,
                     papers->subject + QString(9, ' ') + GetHocPhanInfo(papers->subject).name),
               "In danh sách thi");
}
