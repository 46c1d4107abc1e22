#include "windows/exams/roommarksheet.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/exams/admission.h"
#include "rules/grades/book/marks.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/examparts.h"
#include "windows/shared/students/studentlistwindow.h"

using grid::Cell;
using grid::Names;
using grid::RowName;
using Sheet = exams::MarkedSubject::Sheet;

namespace {

// clang-format off
const grid::Column kNumber  {"~stt",    "TT",          30,  Cell::RowNumber};
const grid::Column kCode    {"mahs",    "Số phách",    90,  Cell::Text, grid::Locked, grid::Centred, Names(RowName::Number)};
const grid::Column kNamed[] = {
    {"mahs",     "Số báo danh", 90,  Cell::Text, grid::Locked, grid::Centred, Names(RowName::Number)},
    {"hoten",    "Họ và Tên",   160, Cell::Text, grid::Locked, Names(RowName::Title)},
    {"ngaysinh", "Ngày sinh",   80,  Cell::Text, grid::Locked, grid::Centred},
};
const grid::Column kClass   {"Lop",     "Lớp",         100, Cell::Text, grid::Locked};
const grid::Column kNote    {"ghichu",  "Note",        160, Cell::Text, grid::MaxLength(250)};
// clang-format on

const QColor kFailed(192, 0, 0), kComputed(240, 244, 250), kSetAside(224, 224, 224), kRefused(255, 190, 190);

/// Two options of which the first is chosen; gives the second.
QRadioButton* addOptions(QWidget& pair, const char* first, const char* second,
                         const std::function<void()>& changed) {
  auto *one = new QRadioButton(first), *other = new QRadioButton(second);
  auto* line = new QHBoxLayout(&pair);
  line->setContentsMargins(0, 0, 12, 0);
  line->addWidget(one);
  line->addWidget(other);
  one->setChecked(true);
  QObject::connect(other, &QRadioButton::toggled, &pair, changed);
  return other;
}

}  // namespace

// clang-format off
const ToolOf<udeDiemNhapPhongThi> udeDiemNhapPhongThi::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",                       "refresh", Right::None,  &udeDiemNhapPhongThi::refresh},
    {"excel",   "Cập nhật dữ liệu từ Windows Clipboard", "excel",   Right::Edit,  &udeDiemNhapPhongThi::importCells, true},
    {"in",      "In danh sách bảng điểm",                "print",   Right::Print, &udeDiemNhapPhongThi::print,       true},
};
// clang-format on

udeDiemNhapPhongThi::udeDiemNhapPhongThi()
    : ChildWindow("Nhập điểm theo phòng thi", GetRight(grades::kExamRoomCommand)),
      grid_(addGrid("udenhapdiem_Phong", {})) {
  setTools(kTools);
  makeChoices();
  setContent(grid_);
  connect(grid_, &grid::Grid::editing, this, [this](int row, int, bool& allow) {
    allow = !grid_->rowKey(row).isEmpty() && !dealtAnew_;
    if (!allow)
      grid::Grid::refuse(dealtAnew_ ? "Số phách vừa được đổi ở máy khác. Hãy đọc lại dữ liệu."
                                    : exams::kOnlyPlaces);
  });
  connect(grid_, &grid::Grid::changing, this,
          [this](int, int column, QString& text, bool& accept) { takeTyped(column, text, accept); });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    edited_.append({row, column});
    setChanged(false);
  });
  connect(grid_, &grid::Grid::changesFinished, this, &udeDiemNhapPhongThi::SaveDiemPhong);
  tellStoredAtOnce(*grid_);
  grid_->setLeftOut([this](const QStringList&) {
    const exams::Admission admission(round_.id, subject()->code, shownKeys(*grid_), round_.column);
    return QSet<QString>(admission.leftOut().keyBegin(), admission.leftOut().keyEnd());
  });
  choose({});
  safely([this] { openLatest(); });
  if (grid_->rowCount() == 0) setFocusProxy(rounds_);
}

/// The first room of the latest round whose day has come, or that is ticked as held: its marks are the ones
/// that wait. Of lists for the same only the last one has any to come.
void udeDiemNhapPhongThi::openLatest() {
  const QList<exams::Exam> open = exams::openForMarks();
  QList<exams::Exam> held = open;
  held.removeIf([](const exams::Exam& round) {
    return !round.held && (!round.date.isValid() || round.date > sys::today());
  });
  if (held.isEmpty()) return;
  exams::Exam latest = *std::ranges::max_element(held, {}, &exams::Exam::date);
  for (const exams::Exam& one : open)
    if (one.follows(latest)) latest = one;
  if (!latest.held && latest.date > sys::today()) return;
  rounds_->selectNumber(int(latest.id));
  roundChosen();
  if (places_->count() < 2) return;
  places_->setCurrentIndex(0);
  load();
}

void udeDiemNhapPhongThi::makeChoices() {
  const auto running = [this](void (udeDiemNhapPhongThi::*step)()) {
    return [this, step] { safely([&] { (this->*step)(); }); };
  };
  const auto list = [&](const char* name, int characters, void (udeDiemNhapPhongThi::*chosen)()) {
    auto* box = new ui::ComboList;
    box->setObjectName(name);
    box->setFixedWidth(fontMetrics().averageCharWidth() * characters);
    connect(box, &ui::ComboList::chosen, this, running(chosen));
    return box;
  };
  rounds_ = list("cboKhoa", 44, &udeDiemNhapPhongThi::roundChosen);
  subjectList_ = list("cboHocPhan", 44, &udeDiemNhapPhongThi::listPlaces);
  subjectList_->setHeader({"Tên môn học", "Mã"});
  places_ = list("cboPhong", 16, &udeDiemNhapPhongThi::load);
  addChoices({{"Khóa thi:", rounds_}, {"Môn thi:", subjectList_}});

  auto *known = new QWidget, *grouped = new QWidget;
  byCode_ = addOptions(*known, "Theo số báo danh", "Theo số phách", running(&udeDiemNhapPhongThi::load));
  byCode_->setObjectName("optPhach");
  byEnvelope_ = addOptions(*grouped, "Theo phòng", "Theo túi", running(&udeDiemNhapPhongThi::listPlaces));
  byEnvelope_->setObjectName("optTui");
  placeLabel_ = new QLabel("Phòng:");
  grouped->layout()->addItem(new QSpacerItem(12, 0));
  grouped->layout()->addWidget(placeLabel_);
  grouped->layout()->addWidget(places_);
  addChoices({{{}, known}, {{}, grouped}});
}

void udeDiemNhapPhongThi::choose(const TreeChoice&) {
  QList<exams::Exam> rounds = exams::openForMarks();
  std::ranges::stable_sort(rounds, std::greater(), &exams::Exam::date);
  exams::listRounds(*rounds_, rounds);
  if (round_.id == 0 || rounds_->currentNumber() != round_.id) roundChosen();
}

void udeDiemNhapPhongThi::roundChosen() {
  round_ = exams::findExam(rounds_->currentNumber()).value_or(exams::Exam());
  subjects_ = exams::markedSubjects(round_);
  ui::ComboItems items;
  for (const exams::MarkedSubject& one : std::as_const(subjects_))
    items.append({.text = one.name, .key = one.code, .more = {one.code}});
  subjectList_->setItems(items);
  if (items.size() == 1) subjectList_->setCurrentIndex(0);
  if (items.size() > 1) subjectList_->setFocus();
  listPlaces();
}

const exams::MarkedSubject* udeDiemNhapPhongThi::subject() const {
  return subjectList_->currentIndex() < 0 ? nullptr : &subjects_[subjectList_->currentIndex()];
}

bool udeDiemNhapPhongThi::isAnonymous() const { return byCode_->isChecked(); }

void udeDiemNhapPhongThi::listPlaces() {
  placeLabel_->setText(byEnvelope_->isChecked() ? "Túi:" : "Phòng:");
  ui::ComboItems items;
  if (subject() && byEnvelope_->isChecked())
    for (const exams::Envelope& envelope : exams::envelopesOf(round_.id, subject()->code))
      items.append({.text = QString::number(envelope.number), .number = envelope.number});
  else if (subject())
    for (const QString& room : exams::roomsOf(round_.id, subject()->code)) items.append({.text = room});
  places_->setItems(items);
  if (items.size() == 1) places_->setCurrentIndex(0);
  if (items.size() > 1) places_->setFocus();
  load();
}

void udeDiemNhapPhongThi::refresh() {
  if (!subject()) throw Refusal("Chọn học phần nhập điểm");
  load();
}

void udeDiemNhapPhongThi::load() {
  followResults([this] { load(); });
  grid_->setTitle({});
  BuildCotDiem({});
  if (!subject() || places_->currentIndex() < 0) return;
  exams::Among among{.envelope = places_->currentNumber(),
                     .order = isAnonymous() ? exams::Among::Order::Code : exams::Among::Order::Number,
                     .withPlaces = true};
  if (!byEnvelope_->isChecked()) among.room = places_->current().text;
  const QList<exams::Candidate> candidates = exams::candidatesOf(round_.id, subject()->code, among);
  QStringList students;
  for (const exams::Candidate& one : candidates) students += one.student;
  const bool isWhole = students.removeAll(QString()) == 0;
  const exams::RoomSheet sheet = exams::loadRoomSheet(*subject(), students);
  const QHash<QString, exams::RoomLine> before = std::exchange(seen_, {});
  for (const exams::Candidate& one : candidates)
    seen_.insert(one.student, {.note = one.note, .code = isAnonymous() ? one.code : 0});
  dealtAnew_ = isReadingAnew() && (dealtAnew_ || std::ranges::any_of(students, [&](const QString& one) {
                                     return before.contains(one) && before[one].code != seen_[one].code;
                                   }));

  BuildCotDiem(sheet);
  LoadThiSinhNhapDiem(candidates, sheet);
  const QString title = QString("%1\nMôn thi: %2          %3: %4")
                            .arg(rounds_->current().text, subject()->name,
                                 among.room ? "Phòng thi" : "Túi bài thi", places_->current().text);
  grid_->setTitle(isWhole ? title : title + '\n' + exams::kOnlyPlaces);
  if (!sheet.fault.isEmpty()) throw Refusal(sheet.fault);
  if (!columns_.isEmpty())
    grid_->setCurrentCell(1, exams::columnToFill(round_, *subject(), columns_, students));
  grid_->setFocus();
}

/// By code the columns that name somebody aren't hidden but missing, so that no menu brings them back.
void udeDiemNhapPhongThi::BuildCotDiem(const exams::RoomSheet& sheet) {
  columns_ = sheet.columns;
  QList<grid::Column> columns{kNumber};
  columns += isAnonymous() ? QList{kCode} : QList(std::begin(kNamed), std::end(kNamed));
  const Sheet kind = subject() ? subject()->sheet : Sheet::Formula;
  for (const grades::MarkColumn& mark : std::as_const(columns_)) {
    columns +=
        grid::Column(mark.key, mark.caption, kind == Sheet::Formula ? 56 : 100, Cell::Number, grid::Centred);
    columns.last().format = mark.pattern;
    columns.last().formula = mark.formula;
    columns.last().passedOver = grades::isFollowing(mark, columns_);
    if (mark.isComputed()) columns.last().back = kComputed;
  }
  if (!isAnonymous()) columns += kClass;
  if (!isAnonymous() && kind != Sheet::Field) columns += kNote;

  const QString layout =
      kind == Sheet::Attempts ? "udenhapdiem_TN" + levelAndMode(round_.classes.value(0)).left(1)
      : kind == Sheet::Field  ? "udenhapdiem_ThiTuyen"
                              : "udenhapdiem_Phong" + (subject() ? subject()->unit : QString());
  grid_->setLayoutName(isAnonymous() ? layout + "_phach" : layout);
  setColumns(*grid_, columns);
}

void udeDiemNhapPhongThi::LoadThiSinhNhapDiem(const QList<exams::Candidate>& candidates,
                                              const exams::RoomSheet& sheet) {
  const grid::Grid::Loading loading(*grid_);
  int number = 0;
  for (const exams::Candidate& one : candidates) {
    // By its code a place without a student finds its neighbours again when the list is read anew. Before it
    // has one, too, lists that are pasted may lack it.
    const int row = grid_->addRow(one.student, isAnonymous() ? std::max(1, one.code) : one.id);
    if (one.student.isEmpty()) grid_->setRowColours(row, kSetAside);
    grid_->setText(row, "~stt", QString::number(++number));
    grid_->setText(row, "mahs", isAnonymous() ? one.codeText() : one.number);
    // An examiner's list has his code, which isn't somebody's number.
    if (!isAnonymous() && one.code > 0) grid_->setNumber(row, "mahs", one.code);
    if (one.closed && !isAnonymous()) showArchived(*grid_, row, "hoten", true);
    grid_->setText(row, "hoten", one.name);
    grid_->setText(row, "ngaysinh", one.birthDate);
    grid_->setText(row, "Lop", GetThongTinLop(one.student).name);
    if (const std::optional<grades::Marks> first = sheet.lines.value(one.student).firstStudy) {
      const int below = grid_->addRow();
      grid_->setRowAside(below, grid::Aside::WithRowAbove);
      grid_->setText(below, "mahs", "Học lần 1");
      grid_->setText(below, "hoten", one.name);
      grid_->setRowColours(below, kSetAside);
      showMarks(below, *first);
    }
  }
  showLines(sheet);
}

void udeDiemNhapPhongThi::showMarks(int row, const grades::Marks& marks) {
  for (const grades::MarkColumn& column : std::as_const(columns_)) {
    const std::optional<double> mark = grades::markOf(marks, column.key);
    const bool failed = mark && *mark < grades::kPass;
    QFont font = grid_->font();
    font.setBold(failed);
    grid_->setText(row, column.key, column.text(mark));
    grid_->setCellColours(row, column.key, {}, failed ? kFailed : QColor());
    grid_->setCellFont(row, column.key, font);
    grid_->setNote(row, column.key, {});
  }
}

void udeDiemNhapPhongThi::showLines(const exams::RoomSheet& sheet) {
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const auto line = sheet.lines.constFind(grid_->rowKey(row));
    if (line == sheet.lines.cend()) continue;
    exams::RoomLine& seen = seen_[grid_->rowKey(row)];
    seen.marks = line->marks;
    if (line->note) seen.note = line->note;
    showMarks(row, line->marks);
  }
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const auto seen = seen_.constFind(grid_->rowKey(row)); seen != seen_.cend())
      grid_->setText(row, "ghichu", seen->note.value_or(QString()));
}

void udeDiemNhapPhongThi::takeTyped(int column, QString& text, bool& accept) {
  if (column == grid_->column("ghichu")) return;
  // Scores are stored as they are typed.
  const QString format = subject()->sheet == Sheet::Field ? QString() : grid_->columnAt(column).format;
  accept = safely([&] { text = numberText(grades::typedMark(text), format); });
}

/// Cells that weren't stored go back to what is, and say why.
void udeDiemNhapPhongThi::SaveDiemPhong() {
  const QList<std::pair<int, int>> cells = std::exchange(edited_, {});
  if (cells.isEmpty()) return;
  exams::RoomEdits edits{.seen = seen_, .byCode = isAnonymous()};
  QStringList students;
  for (const auto& [row, column] : cells) {
    const QString text = grid_->text(row, column), key = grid_->columnAt(column).key;
    students += grid_->rowKey(row);
    if (column == grid_->column("ghichu")) {
      edits.notes.insert(students.last(), text);
      continue;
    }
    const auto about = std::ranges::find(columns_, key, &grades::MarkColumn::key);
    const auto mark = grades::typedMark(text), stood = grades::markOf(seen_[students.last()].marks, key);
    if (stood && !about->isComputed() && lists::isCopying()) edits.agreed += students.last();
    // What the cell shows may be rounded.
    edits.marks +=
        grades::MarkEdit{students.last(), key, about->text(mark) == about->text(stood) ? stood : mark};
  }
  students.removeDuplicates();
  Replacing decided;
  const bool stored = safely([&] {
    decided = askBeforeReplacing(
        [&](const Replacing& now) { exams::storeRoomMarks(round_.id, *subject(), edits, now); });
  });
  if (!decided.kept.isEmpty()) grid::Grid::refuse({});
  if (std::ranges::any_of(decided.kept, [&](const QString& one) { return edits.notes.contains(one); })) {
    safely([this] { load(); });  // their notes are as before, too
    return;
  }
  safely([&] {
    if (!edits.notes.isEmpty())
      for (const exams::Candidate& one : exams::candidatesOf(round_.id, subject()->code))
        seen_[one.student].note = one.note;
    showLines(exams::loadRoomSheet(*subject(), students));
  });
  for (const auto& [row, column] : cells) {
    grid_->setNote(row, column, stored ? "" : "Không lưu được");
    if (!stored || column == grid_->column("ghichu"))
      grid_->setCellColours(row, column, stored ? QColor() : kRefused);
  }
}

void udeDiemNhapPhongThi::importCells() {
  if (columns_.isEmpty()) throw Refusal("Chọn học phần nhập điểm");
  openClipImport(*grid_);
}

void udeDiemNhapPhongThi::print() {
  if (!subject()) throw Refusal("Chọn học phần nhập điểm");
  const QString prefix =
      isHigherEducation(round_.classes.value(0)) ? GetConfig("MonThi", "Môn thi:") + ' ' : "Môn thi: ";
  const QString credits =
      subject()->credits > 0 ? QString(" - SỐ ĐVHT: %1").arg(subject()->credits) : QString();
  ShowReport(*grid_, {.usualTitle = "BẢNG ĐIỂM",
                      .rptHeaderCenter = grid_->title().replace('\n', '|'),
                      .rptFieldHead = prefix + subject()->name + credits});
}
