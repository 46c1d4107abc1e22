#include "windows/exams/roomallocation.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QRadioButton>
#include <QSplitter>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "rules/exams/guards.h"
#include "rules/exams/printoptions.h"
#include "rules/grades/book/marks.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/exams/roundeditor.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/shared/exams/examlist.h"

using exams::Fill;
using exams::Kind;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kStudentColumns[] = {
    {"~1",       "TT",        30,  Cell::RowNumber},
    {"mahs",     "SBD",       60,  Cell::Text,   grid::Centred},
    {"hoten",    "Họ và tên", 150, Cell::Text},
    {"ngaySinh", "Ngày sinh", 80,  Cell::Text,   grid::Centred},
    {"NoiSinh",  "Nơi sinh",  100, Cell::Text},
    {"Lop",      "Lớp",       100, Cell::Text},
    {"diem",     "Điểm",      45,  Cell::Number, grid::Format("0.0")},
};

const grid::Column kRoomColumns[] = {
    {"~tt",    "TT",                30,  Cell::RowNumber},
    {"phong",  "Tên Phòng",         80,  Cell::Text,   grid::Locked},
    {"SoGhe",  "Số ghế",            60,  Cell::Number, grid::Format("0"), grid::MaxLength(4)},
    {"Stt",    "Số thứ tự sắp xếp", 120, Cell::Number, grid::Format("0"), grid::MaxLength(3)},
    {"sl",     "Số lượng",          70,  Cell::Number, grid::Locked},
    {"GhiChu", "Ghi chú",           150, Cell::Text,   grid::MaxLength(255)},
};
// clang-format on

const QColor kPassed(240, 158, 159);
constexpr bool kChanges = true;

void showCount(grid::Grid& grid, int row, const char* column, int count) {
  grid.setText(row, column, count > 0 ? QString::number(count) : QString());
}

const QString kLosesCodes = "Số phách sẽ mất, bài thi đã ghi số phách sẽ không còn đúng người.";

/// With the old seats go the codes, and whoever isn't among those who are seated anew.
bool askToSeatAnew(const exams::Placed& placed, const QList<exams::Numbered>& students) {
  exams::Remarks losing;
  for (const QString& one : placed.students)
    losing.insert(one, "Mất chỗ thi vì không có trong danh sách đang xếp");
  for (const exams::Numbered& one : students) losing.remove(one.student);
  QStringList question{"Đã có dữ liệu xếp phòng thi cho khóa thi này."};
  if (placed.coded) question += kLosesCodes;
  question += exams::linesOf(losing);
  question += "Bạn muốn xóa trước khi xếp mới không? Nếu không, chỉ xếp những người chưa có phòng.";
  return AskLoss(question.join('\n'));
}

}  // namespace

using Window = QL_udePhongThi;

// clang-format off
const Window::BandTool Window::kStudentTools[] = {
    {{"new",      "Thêm mới khóa thi",                       "add",     Right::Edit,   &Window::editRounds},            "Khóa thi"},
    {{"refresh",  "Danh sách khóa thi",                      "users",   Right::None,   &Window::LoadDSThiSinh},         "Danh sách"},
    {{"refresh2", "Danh sách Clipboard",                     "paste",   Right::None,   &Window::LoadDSClipboard},       "Danh sách"},
    {{"refresh1", "Danh sách chưa xếp phòng",                "filter",  Right::None,   &Window::loadUnplaced},          "Danh sách"},
    {{"loadcay",  "Danh sách theo cây tổ chức",              "tree",    Right::None,   &Window::LoadDSTheoCay},         "Danh sách"},
    {{"loadhp",   "Đọc học phần",                            "unit",    Right::None,   &Window::loadUnitsOfTree},       "Danh sách"},
    {{"an",       "Xóa sinh viên đang chọn (không xếp)",     "eye-off", Right::None,   &Window::hideSelected},          "Danh sách"},
    {{"ando",     "Xóa sinh viên (Điểm >=5)",                "mark",    Right::Edit,   &Window::hidePassed},            "Danh sách"},
    {{"sort",     "Sắp xếp thứ tự họ tên theo bảng chữ cái", "sort",    Right::Edit,   &Window::sortByName},            "Danh sách"},
    {{"SBD",      "Phát sinh số báo danh",                   "list",    Right::Edit,   &Window::numberStudents},        "SBD",       kChanges},
    {{"TuDong",   "Tự động xếp phòng thi theo số ghế",       "room",    Right::Edit,   &Window::TuDongXepPhong},        "Xếp phòng", kChanges},
    {{"TuDong1",  "Tự động xếp phòng thi theo lớp",          "class",   Right::Edit,   &Window::TuDongXepPhongTheolop}, "Xếp phòng", kChanges},
    {{"xoakhoa",  "Xóa xếp phòng thi",                       "clear",   Right::Delete, &Window::XoaChitiet_KhoasThi},   "Xếp phòng", kChanges},
};

const Window::BandTool Window::kRoomTools[] = {
    {{"docphong", "Đọc lại danh sách phòng thi",     "refresh",  Right::Edit,  &Window::readRooms},       "Mọi phòng"},
    {{"Del",      "Ẩn phòng thi đang chọn",          "eye-off",  Right::Edit,  &Window::dropRoom},        "Ẩn"},
    {{"soft",     "Sắp xếp tăng dần theo Số thứ tự ", "sort",    Right::Edit,  &Window::orderRooms},      "Sắp xếp"},
    {{"setupin",  "Tùy chọn danh sách thi",          "settings", Right::Edit,  &Window::setUpPrints},     "Tùy chọn"},
    {{"indan",    "In danh sách phòng thi",          "print",    Right::Print, &Window::InDanPhongThi},   "In"},
    {{"in3",      "In danh sách ký tên (M1)",        "list",     Right::Print, &Window::InDSThiKyTenM1},  "In"},
    {{"in",       "In danh sách ký tên (M2)",        "edit",     Right::Print, &Window::InDSThiKyTen},    "In"},
    {{"in1",      "In danh sách thi - điểm (M2)",    "mark",     Right::Print, &Window::InDSThiDiem},     "In"},
    {{"intt",     "In danh sách tự tạo",             "exam",     Right::Print, &Window::InDanhSachTuTao}, "In"},
    {{"theduthi", "In thẻ dự thi",                   "card",     Right::Print, &Window::printCards},      "In"},
    {{"sosanh",   "In danh sách đối chiếu hình",     "picture",  Right::Print, &Window::printPhotos},     "In"},
};

const Window::BandTool Window::kCandidateTools[] = {
    {{"Them",        "Thêm vào phòng thi",                   "right",  Right::Edit,  &Window::ThemVaoPhong},     "Thêm",  kChanges},
    {{"Bot",         "Loại ra khỏi phòng thi",               "left",   Right::Edit,  &Window::LoaiKhoiPhong},    "Loại",  kChanges},
    {{"phach",       "Phát sinh số phách",                   "key",    Right::Edit,  &Window::giveCodes},        "Phách", kChanges},
    {{"xoaphach",    "Xóa số phách của khóa thi",            "clear",  Right::Edit,  &Window::clearCodes},       "Phách", kChanges},
    {{"tui",         "Cập nhật số túi cho dòng đang chọn",   "folder", Right::Edit,  &Window::CapNhatTui},       "Túi",   kChanges},
    {{"inphach",     "In danh sách đối chiếu phách(Phòng)",  "print",  Right::Print, &Window::InPhachPhong},     "In"},
    {{"inphachdiem", "In bảng chấm điểm phách(Phòng/túi)",   "mark",   Right::Print, &Window::InPhachDiemPhong}, "In"},
    {{"inmau",       "In danh sách theo mẫu tự tạo",         "exam",   Right::Print, &Window::printShown},       "In"},
};
// clang-format on

// --- The window ------------------------------------------------------------------------------------------

QL_udePhongThi::QL_udePhongThi()
    : ChildWindow("Xếp danh sách phòng thi", GetRight(exams::kRoomsCommand)),
      students_(addGrid("udePhongThi1", kStudentColumns)),
      candidates_(addGrid("udePhongThi2", exams::candidateColumns())),
      rooms_(addGrid("udePhongThi3", kRoomColumns)) {
  students_->setEditable(false);
  makeChoices();
  auto* right = new QSplitter(Qt::Vertical);
  right->addWidget(makePanel(*rooms_, kRoomTools));
  right->addWidget(makePanel(*candidates_, kCandidateTools, makeEnvelopeChoice()));
  right->setSizes({350, 650});
  auto* parts = new QSplitter;
  QWidget* left = makePanel(*students_, kStudentTools);
  static_cast<QVBoxLayout*>(left->layout())->insertWidget(1, makeRemarks());
  parts->addWidget(left);
  parts->addWidget(right);
  parts->setSizes({4100, 5900});
  setContent(parts);
  setFocusProxy(rounds_);
  showTools();
  toolBar().hide();  // each list has a bar of its own

  followEdits();
  exams::listRounds(*rounds_, exams::openRounds());
  if (rounds_->count() > 0) rounds_->setCurrentIndex(0);
  roundChosen();
}

void QL_udePhongThi::makeChoices() {
  rounds_ = new ui::ComboList;
  rounds_->setObjectName("cboKhoa");
  subjects_ = new ui::ComboList;
  subjects_->setObjectName("cboMon");
  subjects_->setHeader({"Tên học phần", "Mã"});
  for (QWidget* box : {rounds_, subjects_}) box->setFixedWidth(fontMetrics().averageCharWidth() * 44);
  connect(rounds_, &ui::ComboList::chosen, this, [this] {
    if (safely([this] { roundChosen(); })) subjects_->setFocus();
  });
  connect(subjects_, &ui::ComboList::chosen, this, [this] { safely([this] { subjectChosen(); }); });
  withMarks_ = new QCheckBox("Hiện điểm thi tốt nghiệp");
  connect(withMarks_, &QCheckBox::toggled, this, [this] { safely([this] { showEntrants(); }); });
  addChoices({{"Khóa thi:", rounds_}, {"Môn thi:", subjects_}, {{}, withMarks_}});

  numbers_ = new exams::NumberBoxes;
  byName_ = new QRadioButton("Theo họ tên A-Z");
  auto* byClass = new QRadioButton("Theo lớp, số thứ tự");
  byClass->setChecked(true);
  connect(byName_, &QRadioButton::toggled, this, [this] { safely([this] { showEntrants(); }); });
  addChoices({{{}, numbers_}, {{}, byClass}, {{}, byName_}});
}

/// A list under its own tools, which its menu offers too.
QWidget* QL_udePhongThi::makePanel(grid::Grid& grid, std::span<const BandTool> band, QWidget* beside) {
  auto* panel = new QWidget;
  auto* bar = new ui::CommandBar(panel);
  QList<ui::Tool> all, shown;
  for (const auto& [row, label, changesRound] : band) {
    if (!may(row.rights)) continue;
    const ui::Tool tool{.key = row.key, .caption = row.caption, .icon = row.icon};
    addTool(tool, row.rights, [this, run = row.run] { (this->*run)(); });
    all += tool;
    if (shown.isEmpty() || shown.last().caption != label)
      shown += ui::Tool{
          .kind = ui::Tool::Kind::Menu, .key = tool.key + "_menu", .caption = label, .icon = tool.icon};
    shown.last().tools += tool;
    if (changesRound) changingTools_.append({bar, tool.key});
  }
  for (ui::Tool& menu : shown)
    if (const ui::Tool only = menu.tools.first(); menu.tools.size() == 1)
      menu = {.key = only.key, .caption = menu.caption, .icon = only.icon, .tip = only.caption};
  bar->setTools(shown);
  connect(bar, &ui::CommandBar::triggered, this, [this](const ui::Tool& tool) { DoToolBar(tool.key); });

  disconnect(&grid, &grid::Grid::menuRequested, this, nullptr);
  connect(&grid, &grid::Grid::menuRequested, this, [this, &grid, bar, all](int, int column, QPoint at) {
    QList<ui::Tool> offered = all;
    offered.removeIf([&](const ui::Tool& tool) {
      return round_.held && changingTools_.contains({bar, tool.key});
    });
    openGridMenu({grid, column, rights(), metaObject()->className(), at, offered,
                  [this](const QString& key) { DoToolBar(key); }});
  });

  auto* top = new QHBoxLayout;
  top->addWidget(bar, 1);
  if (beside) top->addWidget(beside);
  auto* column = new QVBoxLayout(panel);
  column->setContentsMargins({});
  column->setSpacing(0);
  column->addLayout(top);
  column->addWidget(&grid, 1);
  return panel;
}

/// Who isn't on the list. It is read for every subject, so a box would be in the way.
QWidget* QL_udePhongThi::makeRemarks() {
  constexpr int kMostLines = 8;
  remarks_ = new QLabel;
  remarks_->setObjectName("lblKhongThi");
  remarks_->setWordWrap(true);
  remarks_->setAlignment(Qt::AlignTop);
  remarks_->setContentsMargins(6, 0, 6, 3);
  remarks_->setMaximumHeight(fontMetrics().lineSpacing() * kMostLines);
  remarks_->hide();
  return remarks_;
}

QWidget* QL_udePhongThi::makeEnvelopeChoice() {
  byEnvelope_ = new QCheckBox("Theo túi");
  byEnvelope_->setObjectName("chkTui");
  envelopes_ = new ui::ComboList;
  envelopes_->setObjectName("cboTui");
  envelopes_->setEnabled(false);
  connect(byEnvelope_, &QCheckBox::toggled, envelopes_, &QWidget::setEnabled);
  connect(byEnvelope_, &QCheckBox::clicked, this,
          [this](bool on) { safely([&] { on ? envelopeChosen() : roomChosen(); }); });
  connect(envelopes_, &ui::ComboList::chosen, this, [this] { safely([this] { envelopeChosen(); }); });
  auto* both = new QWidget;
  auto* line = new QHBoxLayout(both);
  line->setContentsMargins(6, 0, 6, 0);
  line->addWidget(byEnvelope_);
  line->addWidget(envelopes_);
  return both;
}

void QL_udePhongThi::followEdits() {
  connect(rooms_, &grid::Grid::currentChanged, this, [this] {
    if (!subjects_->currentKey().isEmpty() && (!viewed_ || viewed_->room != currentRoom()))
      safely([this] { roomChosen(); });
  });
  // Who begins to edit an empty order is offered the one after the room above.
  connect(rooms_, &grid::Grid::editing, this, [this](int row, int column, bool&) {
    if (column != rooms_->column("Stt") || roomAt(row).order > 0 || roomAt(row - 1).order == 0) return;
    rooms_->setNumber(row, column, roomAt(row - 1).order + 1);
    tinhSoGhe();
  });
  connect(rooms_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column != rooms_->column("Stt")) safely([&] { storeRoom(row); });
    tinhSoGhe();
    setChanged(false);
  });
  connect(candidates_, &grid::Grid::changed, this, [this](int row, int column) {
    exams::PaperChange change{.candidate = candidates_->rowId(row), .line = row};
    change.seen = listed_.value(change.candidate);
    const int number = std::max(candidates_->text(row, column).toInt(), 0);
    if (column == candidates_->column("SoPhach")) change.code = number;
    if (column == candidates_->column("tui")) change.envelope = number;
    if (column == candidates_->column("GhiChu")) change.note = candidates_->text(row, column);
    paperEdits_ += change;
    setChanged(false);
  });
  connect(candidates_, &grid::Grid::changesFinished, this, &QL_udePhongThi::storeEdits);
  exams::tellStoredAtOnce(*candidates_);
}

void QL_udePhongThi::followHeld() {
  candidates_->setEditable(may(Right::Edit) && !round_.held);
  for (const auto& [bar, key] : std::as_const(changingTools_)) {
    toolBar().setEnabled(key, !round_.held);
    bar->setVisible(key, !round_.held);
    bar->setVisible(key + "_menu", !round_.held);
  }
}

void QL_udePhongThi::LoadKhoaThi() {
  exams::listRounds(*rounds_, exams::openRounds());
  const exams::Exam now = exams::findExam(rounds_->currentNumber()).value_or(exams::Exam());
  if (now.id != round_.id || now.kind != round_.kind || now.majors != round_.majors) return roundChosen();
  const QStringList classes = std::exchange(round_, now).classes;
  followHeld();
  if (round_.classes == classes) return;
  showEntrants();
  recountRooms();
}

void QL_udePhongThi::roundChosen() {
  round_ = exams::findExam(rounds_->currentNumber()).value_or(exams::Exam());
  followHeld();
  withMarks_->setVisible(round_.kind == Kind::Graduation);
  renumbered_.clear();
  students_->clear();
  readEntrants_ = nullptr;
  subjects_->setItems({});
  ui::ComboItems items = exams::subjectItems(
      round_.kind == Kind::Graduation ? exams::graduationSubjects(round_.majors)
      : round_.kind == Kind::Entrance ? exams::entranceSubjects()
                                      : exams::curriculumSubjects(round_.majors, round_.classes));
  if (round_.kind == Kind::Graduation && !items.isEmpty()) items = withAll(items);
  listSubjects(items);
}

void QL_udePhongThi::listSubjects(const ui::ComboItems& items) {
  const QString chosen = subjects_->currentKey();
  subjects_->setItems(items);
  if (!chosen.isEmpty())
    subjects_->selectKey(chosen);
  else if (const QList<exams::Subject> examined = exams::examinedUnits(round_.id); examined.size() == 1)
    subjects_->selectKey(examined.first().code);
  subjectChosen();
}

void QL_udePhongThi::subjectChosen() {
  viewed_.reset();
  byEnvelope_->setChecked(false);
  LoadTui();
  LoadDSPhong();
  LoadPhong(true);
  if (round_.id != 0) readEntrants_ ? showEntrants() : LoadDSThiSinh();
}

/// "Tất cả" stands for all components of a graduation exam.
exams::Sitting QL_udePhongThi::sitting() const {
  exams::Sitting sitting{round_.id};
  if (!subjects_->currentKey().isEmpty()) return {round_.id, {subjects_->currentKey()}};
  if (subjects_->currentIndex() < 0) return sitting;
  for (const ui::ComboItem& subject : subjects_->items())
    if (!subject.key.isEmpty()) sitting.subjects += subject.key;
  sitting.subjects.removeDuplicates();
  return sitting;
}

qint64 QL_udePhongThi::needRound(const char* otherwise) const {
  if (round_.id == 0) throw Refusal(otherwise);
  return round_.id;
}

QString QL_udePhongThi::needSubject() const {
  needRound();
  if (subjects_->currentKey().isEmpty()) throw Refusal("Chọn môn cần xem");
  return subjects_->currentKey();
}

void QL_udePhongThi::editRounds() {
  if (auto* open = findChild<udeKhoaThi*>(); open && open->isVisible()) return open->activateWindow();
  auto* editor = new udeKhoaThi;
  editor->setParent(this, Qt::Dialog);
  connect(editor, &udeKhoaThi::roundsChanged, this, [this] { safely([this] { LoadKhoaThi(); }); });
  connect(editor, &udeKhoaThi::roundMade, this, [this](qint64 round) {
    if (rounds_->selectNumber(int(round))) safely([this] { LoadKhoaThi(); });
  });
  editor->show();
}

// --- The students ----------------------------------------------------------------------------------------

exams::EntrantChoice QL_udePhongThi::entrantChoice(bool onlyUnplaced) const {
  return {needRound(), subjects_->currentKey(), onlyUnplaced,
          round_.kind == Kind::Graduation && withMarks_->isChecked(), renumbered_};
}

void QL_udePhongThi::listEntrants(const ReadEntrants& read) {
  readEntrants_ = read;
  leftOut_.clear();
  showEntrants();
}

void QL_udePhongThi::showEntrants() {
  if (!readEntrants_) return;
  const QList<exams::Entrant> entrants = readEntrants_(&told_);
  {
    const grid::Grid::Loading loading(*students_);
    students_->clear();
    for (const exams::Entrant& one : entrants)
      students_->setRowVisible(addEntrant(one), !leftOut_.contains(one.student));
    if (byName_->isChecked()) SapXepHoTen(*students_);
    students_->numberRows();
  }
  showRemarks();
}

/// It speaks of nobody whom the user has taken out of the list.
void QL_udePhongThi::showRemarks() {
  exams::Remarks remarks = told_;
  for (int row = 1; row <= students_->rowCount(); ++row)
    if (!students_->isRowVisible(row)) remarks.remove(students_->rowKey(row));
  const QString text = exams::linesOf(remarks).join('\n');
  remarks_->setText(text);
  remarks_->setToolTip(text);
  remarks_->setVisible(!text.isEmpty());
}

int QL_udePhongThi::addEntrant(const exams::Entrant& one) {
  const int row = students_->addRow(one.student);
  students_->setText(row, "mahs", one.number);
  students_->setText(row, "hoten", one.name);
  students_->setText(row, "ngaySinh", one.birthDate);
  students_->setText(row, "NoiSinh", one.birthplace);
  students_->setText(row, "Lop", GetThongTinLop(one.student).name);
  if (one.mark) students_->setNumber(row, "diem", *one.mark);
  if (one.mark >= grades::kPass) students_->setRowColours(row, kPassed);
  return row;
}

/// Who was taken out of a room waits for another one, wherever he came from.
void QL_udePhongThi::listAgain(const QStringList& students) {
  const grid::Grid::Loading loading(*students_);
  QStringList missing;
  for (const QString& one : students) {
    leftOut_ -= one;
    if (const int row = students_->findRow(one))
      students_->setRowVisible(row, true);
    else
      missing += one;
  }
  if (!missing.isEmpty())
    for (const exams::Entrant& one : exams::entrantsAmong(missing, entrantChoice(false))) addEntrant(one);
  if (byName_->isChecked()) SapXepHoTen(*students_);
  students_->numberRows();
  showRemarks();
}

void QL_udePhongThi::LoadDSThiSinh() {
  listEntrants([this](exams::Remarks* remarks) {
    return exams::entrantsUnder(round_.classes, entrantChoice(false), remarks);
  });
}

void QL_udePhongThi::loadUnplaced() {
  listEntrants([this](exams::Remarks* remarks) {
    return exams::entrantsUnder(round_.classes, entrantChoice(true), remarks);
  });
}

void QL_udePhongThi::LoadDSClipboard() {
  listEntrants([this, students = clippedStudents()](exams::Remarks* remarks) {
    return exams::entrantsAmong(students, entrantChoice(true), remarks);
  });
}

void QL_udePhongThi::LoadDSTheoCay() {
  const TreeChoice chosen = currentChoice();
  const QStringList codes = chosen.classes.isEmpty() ? QStringList{chosen.code} : chosen.classes;
  listEntrants([this, codes](exams::Remarks* remarks) {
    return exams::entrantsUnder(codes, entrantChoice(false), remarks);
  });
  if (chosen.code.size() >= kMajorCode && round_.kind != Kind::Graduation && round_.kind != Kind::Entrance)
    loadUnitsOfTree();
}

void QL_udePhongThi::loadUnitsOfTree() {
  const QString code = currentChoice().code;
  if (code.size() < kMajorCode) return ShowInfoMsg("Chọn một Lớp hoặc một Ngành.");
  const QStringList classes = code.size() == kClassCode ? QStringList(code) : QStringList();
  listSubjects(exams::subjectItems(exams::curriculumSubjects({code}, classes)));
}

void QL_udePhongThi::hideStudents(const QList<int>& rows) {
  const grid::Grid::Loading loading(*students_);
  for (const int row : rows) {
    students_->setRowSelected(row, false);
    students_->setRowVisible(row, false);
  }
  students_->numberRows();
  showRemarks();
}

void QL_udePhongThi::hideSelected() {
  const QList<int> rows = chosenRows(*students_);
  for (const QString& student : rowKeys(*students_, rows)) leftOut_ += student;
  hideStudents(rows);
}

/// Whether or not the list shows their marks.
void QL_udePhongThi::hidePassed() {
  needSubject();
  exams::EntrantChoice choice = entrantChoice(false);
  choice.withMarks = true;
  QList<int> passed;
  for (const exams::Entrant& one : exams::entrantsAmong(rowKeys(*students_, shownRows(*students_)), choice))
    if (one.mark >= grades::kPass) passed += students_->findRow(one.student);
  hideStudents(passed);
}

void QL_udePhongThi::sortByName() {
  if (byName_->isChecked()) return SapXepHoTen(*students_);
  byName_->setChecked(true);  // lists them so, and those of the next subject, too
}

void QL_udePhongThi::numberStudents() {
  const QList<int> rows = shownRows(*students_);
  QStringList numbers;
  renumbered_ +=
      askBeforeReplacing([&](const Replacing& decided) {
        numbers = exams::numberEntrants(needRound(), rowKeys(*students_, rows), numbers_->pattern(), decided);
      }).allowed;
  for (qsizetype i = 0; i < rows.size(); ++i) students_->setText(rows[i], "mahs", numbers[i]);
}

QList<exams::Numbered> QL_udePhongThi::numbered(const QList<int>& rows) const {
  QList<exams::Numbered> students;
  for (const int row : rows)
    students += exams::Numbered{students_->rowKey(row), students_->text(row, "mahs"),
                                renumbered_.contains(students_->rowKey(row))};
  return students;
}

void QL_udePhongThi::KtraSBD() const {
  for (const int row : shownRows(*students_))
    if (students_->text(row, "mahs").trimmed().isEmpty())
      throw Refusal("Chưa có Số báo danh nên không thể xếp phòng");
}

/// Nothing is written before the last question is answered.
void QL_udePhongThi::placeAll(Fill fill) {
  LoadKhoaThi();                             // a colleague may have changed the classes
  if (rooms_->rowCount() == 0) readRooms();  // the first may have been added meanwhile
  exams::requireSeating(shownRows(*students_).size(), rooms_->rowCount());
  KtraSBD();
  const exams::Sitting sitting = this->sitting();
  if (sitting.subjects.isEmpty()) throw Refusal("Phải chọn môn học");
  const QList<exams::Numbered> students = numbered(shownRows(*students_));
  QList<exams::SeatedRoom> rooms;
  for (const int row : shownRows(*rooms_))
    if (const exams::SeatedRoom room = roomAt(row); room.order > 0 && !room.name.isEmpty()) rooms += room;
  if (rooms.isEmpty()) throw Refusal("Cần cập nhật số thứ tự phòng thi");
  std::ranges::stable_sort(rooms, {}, &exams::SeatedRoom::order);

  const exams::Placed placed = exams::placedIn(sitting);
  const bool anew = !placed.students.isEmpty() && askToSeatAnew(placed, students);
  const QString question = fill == Fill::BySeats
                               ? QString("Tổng số ghế là: %1\nChắc chắn xếp phòng tự động?").arg(tinhSoGhe())
                               : QString("Tổng số lớp là: %1\nChắc chắn xếp phòng tự động mỗi lớp một phòng?")
                                     .arg(exams::countClassRuns(students));
  if (!AskYesNo(QString("Tổng số Sinh viên là: %1\n").arg(students.size()) + question)) return;
  exams::Remarks remarks;
  const int unplaced = exams::placeAll(
      sitting, students, rooms, fill, anew ? exams::Earlier::Delete : exams::Earlier::Keep, &remarks, placed);
  orderRooms();
  recountRooms();
  exams::tellOf(remarks);

  if (unplaced > 0)
    ShowInfoMsg(QString("Còn %1 sinh viên chưa được xếp phòng.").arg(unplaced) +
                (fill == Fill::ByClass ? "\nMỗi lớp cần một phòng riêng có đủ ghế." : ""));
}

void QL_udePhongThi::XoaChitiet_KhoasThi() {
  const qint64 round = needRound("Cần chọn khóa thi để xóa.");
  if (!AskLoss("Xóa bố trí phòng thi của khóa thi đang chọn. Nếu đã tổ chức thi, Ghi phách rồi thì không "
               "nên xóa.\n"
               "Chắc chắn xóa?"))
    return;
  exams::clearPlacement(round);
  recountRooms();
  ShowInfoMsg("Đã xóa xong bố trí khóa thi này.");
}

// --- The rooms -------------------------------------------------------------------------------------------

void QL_udePhongThi::LoadPhong(bool reorder) {
  const QList<exams::SeatedRoom> rooms = exams::roomsFor(sitting());
  {
    const grid::Grid::Loading loading(*rooms_);
    rooms_->clear();
    known_.clear();
    for (const exams::SeatedRoom& room : rooms) {
      known_.insert(room.name, room);
      const int row = rooms_->addRow(room.name);
      rooms_->setText(row, "phong", room.name);
      rooms_->setNumber(row, "SoGhe", room.seats);
      showCount(*rooms_, row, "Stt", room.order);
      showCount(*rooms_, row, "sl", room.taken);
      rooms_->setText(row, "GhiChu", room.note);
    }
    rooms_->numberRows();
  }
  tinhSoGhe();
  if (reorder && std::ranges::any_of(rooms, &exams::SeatedRoom::order)) orderRooms();
}

void QL_udePhongThi::storeRoom(int row) {
  const exams::SeatedRoom now = roomAt(row);
  QList<Edited<exams::SeatedRoom>> room{{known_.value(now.name), now}};
  storeAndShow(
      room, [&] { exams::SavePhong(room.first()); },
      [&](qsizetype) {
        known_.insert(now.name, room.first().seen);
        rooms_->setNumber(row, "SoGhe", room.first().now.seats);
        rooms_->setText(row, "GhiChu", room.first().now.note);
      });
}

/// After candidates came or went; the orders that were typed stay.
void QL_udePhongThi::recountRooms() {
  for (const exams::SeatedRoom& room : exams::roomsFor(sitting()))
    if (const int row = rooms_->findRow(room.name)) showCount(*rooms_, row, "sl", room.taken);
  LoadTui();
  LoadDSPhong();
}

exams::SeatedRoom QL_udePhongThi::roomAt(int row) const {
  return {.name = rooms_->text(row, "phong"),
          .seats = std::max(int(rooms_->number(row, "SoGhe")), 0),
          .order = std::max(int(rooms_->number(row, "Stt")), 0),
          .note = rooms_->text(row, "GhiChu")};
}

QString QL_udePhongThi::currentRoom() const { return rooms_->text(rooms_->currentRow(), "phong"); }

int QL_udePhongThi::tinhSoGhe() {
  int seats = 0;
  for (const int row : shownRows(*rooms_))
    if (const exams::SeatedRoom room = roomAt(row); room.order > 0 && !room.name.isEmpty())
      seats += room.seats;
  rooms_->setTitle(QString("Danh sách phòng ( %1 phòng; %2 ghế )").arg(rooms_->rowCount()).arg(seats));
  return seats;
}

void QL_udePhongThi::orderRooms() {
  {
    const grid::Grid::Loading loading(*rooms_);
    for (int row = 1; row <= rooms_->rowCount(); ++row) rooms_->setRowVisible(row, roomAt(row).order > 0);
    rooms_->sort({{"Stt"}});
    rooms_->numberRows();
    if (const QList<int> used = shownRows(*rooms_); !used.isEmpty())
      rooms_->setCurrentCell(used.first(), "phong");
  }
  tinhSoGhe();
  if (may(Right::Edit) || may(Right::Print)) roomChosen();
}

void QL_udePhongThi::dropRoom() {
  rooms_->removeRow(chosenRow(*rooms_));
  rooms_->numberRows();
  tinhSoGhe();
  roomChosen();
}

void QL_udePhongThi::roomChosen() {
  requireViewing();
  byEnvelope_->setChecked(false);
  viewed_.reset();
  if (!subjects_->currentKey().isEmpty() && !currentRoom().isEmpty()) viewed_ = {.room = currentRoom()};
  LoadDSPhong();
}

// --- The candidates --------------------------------------------------------------------------------------

/// Their codes are no matter for somebody who may only look.
void QL_udePhongThi::requireViewing() const {
  if (!may(Right::Print)) requireRight(exams::kRoomsCommand, Right::Edit);
}

void QL_udePhongThi::envelopeChosen() {
  requireViewing();
  needSubject();
  viewed_ = {.envelope = envelopes_->currentNumber(), .order = exams::Among::Order::Envelope};
  LoadDSPhong();
}

void QL_udePhongThi::LoadTui() {
  const int chosen = envelopes_->currentNumber();
  ui::ComboItems items{allItem()};
  for (const auto& [number, papers] : exams::envelopesOf(round_.id, subjects_->currentKey()))
    items.append({.text = QString("%1 (%2)").arg(number).arg(papers), .number = number});
  envelopes_->setItems(items);
  if (!envelopes_->selectNumber(chosen)) envelopes_->setCurrentIndex(0);
  if (viewed_ && !viewed_->room) viewed_->envelope = envelopes_->currentNumber();
}

void QL_udePhongThi::LoadDSPhong() {
  if (!viewed_) {
    candidates_->clear();
    return candidates_->setTitle("Chọn môn cần xem, rồi chọn phòng thi");
  }
  candidates_->setTitle(viewed_->room ? "Danh sách phòng thi: " + *viewed_->room
                                      : "Danh sách túi: " + envelopes_->current().text);
  const QList<exams::Candidate> candidates =
      exams::candidatesOf(round_.id, subjects_->currentKey(), *viewed_);
  listed_.clear();
  for (const exams::Candidate& one : candidates) listed_.insert(one.id, one);
  exams::showCandidates(*candidates_, candidates, !viewed_->room);
}

void QL_udePhongThi::ThemVaoPhong() {
  KtraSBD();
  needRound("Chọn khóa thi");
  const exams::SeatedRoom room = roomAt(rooms_->currentRow());
  if (room.name.isEmpty()) throw Refusal("Phải chọn phòng thi");
  if (room.order == 0) throw Refusal("Cần cập nhật số thứ tự phòng thi");
  const QList<int> rows = chosenRows(*students_);
  exams::Remarks remarks;
  const Replacing decided = askBeforeReplacing(
      [&](const Replacing& now) { exams::placeInRoom(sitting(), numbered(rows), room, &remarks, now); },
      QString("Chắc chắn xếp %1 Sinh viên vào phòng: %2").arg(rows.size()).arg(room.name));
  if (!decided.confirmed) return;
  grid::Grid::keepPlaces([&] { hideStudents(rows); });
  roomChosen();
  recountRooms();
  exams::tellOf(remarks);
}

void QL_udePhongThi::LoaiKhoiPhong() {
  needRound("Chọn khóa thi");
  if (!viewed_ || !viewed_->room) throw Refusal("Phải chọn phòng thi");
  const QList<int> rows = chosenRows(*candidates_);
  const QStringList students = rowKeys(*candidates_, rows);
  QString question =
      QString("Chắc chắn Loại %1 Sinh viên ra khỏi phòng: %2").arg(students.size()).arg(*viewed_->room);
  if (std::ranges::any_of(rows, [this](int row) { return candidates_->number(row, "SoPhach") > 0; }))
    question += '\n' + kLosesCodes;
  if (!AskLoss(question)) return;
  exams::takeOutOfRoom(sitting(), students, *viewed_->room);
  listAgain(students);
  recountRooms();
}

void QL_udePhongThi::giveCodes() {
  const QString subject = needSubject();
  const exams::CodeOptions options = exams::loadCodeOptions();
  QList<qint64> candidates;
  for (int row = 1; row <= candidates_->rowCount(); ++row)
    if (!options.random || candidates_->isRowVisible(row)) candidates += candidates_->rowId(row);
  if (!options.random && (!viewed_ || viewed_->room || viewed_->envelope != 0))
    throw Refusal("Chọn tất cả các túi để phát sinh số phách");
  exams::Remarks leftOut;
  const auto give = [&](exams::OldCodes old) {
    return options.random
               ? exams::PhatSinhPhachNgauNhien(round_.id, subject, candidates, options.block, old, &leftOut)
               : exams::PhatSinhPhachTuanTu(round_.id, subject, candidates, old, &leftOut);
  };
  const int given = give(exams::OldCodes::Keep);
  exams::tellOf(leftOut);
  if (given == 0 && !candidates.isEmpty() && exams::askForNewCodes()) give(exams::OldCodes::Replace);
  grid::Grid::keepPlaces([this] { LoadDSPhong(); });  // a filter says who gets codes the next time, too
}

void QL_udePhongThi::clearCodes() {
  const QString subject = needSubject();
  if (!AskLoss(QString("Xóa số phách hiện tại của khóa thi: %1\nHọc phần: %2\nBạn chắc chắn xóa???")
                   .arg(round_.name, subjects_->current().text)))
    return;
  exams::clearCodes(round_.id, subject);
  grid::Grid::keepPlaces([this] { LoadDSPhong(); });
  ShowInfoMsg("Đọc lại danh sách phòng thi để kiểm tra số phách đã xóa");
}

void QL_udePhongThi::CapNhatTui() {
  const QList<int> rows = chosenRows(*candidates_);
  const int envelope = ui::dialogs()
                           .input(windowTitle(), "Nhập số túi cho các dòng đang lựa chọn", {})
                           .value_or(QString())
                           .toInt();
  if (envelope <= 0) return;
  lists::Edits edits;
  for (const int row : rows) edits.append({row, "tui", QString::number(envelope)});
  edits = lists::decideEdits(*candidates_, edits);
  QList<exams::PaperChange> changes;
  for (const grid::Grid::Edit& edit : std::as_const(edits))
    changes +=
        exams::PaperChange{.candidate = candidates_->rowId(edit.row), .line = edit.row, .envelope = envelope};
  exams::SavePhachTui(round_.id, needSubject(), changes);
  for (const grid::Grid::Edit& edit : std::as_const(edits)) {
    candidates_->setNumber(edit.row, "tui", envelope);
    listed_[candidates_->rowId(edit.row)].envelope = envelope;
  }
  LoadTui();
}

/// What was refused doesn't stay on the screen.
void QL_udePhongThi::storeEdits() {
  const QList<exams::PaperChange> edits = std::exchange(paperEdits_, {});
  if (edits.isEmpty()) return;
  const bool stored = safely([&] { exams::SavePhachTui(round_.id, needSubject(), edits); });
  for (const exams::PaperChange& edit : edits) {
    exams::Candidate& one = listed_[edit.candidate];
    one.code = edit.code.value_or(one.code);
    one.envelope = edit.envelope.value_or(one.envelope);
    one.note = edit.note.value_or(one.note);
  }
  safely([&] {
    LoadTui();
    if (!stored || edits.size() > 1) LoadDSPhong();  // of several somebody may have been left out
  });
}
