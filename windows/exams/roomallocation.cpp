#include "windows/exams/roomallocation.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QRadioButton>
#include <QSplitter>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/exams/guards.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/exams/roundeditor.h"

using exams::CandidateList;
using exams::EntrantList;
using exams::Fill;
using exams::Kind;
using exams::RoomList;

namespace {

constexpr bool kChanges = true;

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
    {{"new",      "Thêm mới khóa thi",                       "add",     Right::Edit,   &Window::editRounds},                         "Khóa thi"},
    {{"refresh",  "Danh sách khóa thi",                      "users",   Right::None,   &Window::run<&EntrantList::LoadDSThiSinh>},   "Danh sách"},
    {{"refresh2", "Danh sách Clipboard",                     "paste",   Right::None,   &Window::run<&EntrantList::LoadDSClipboard>}, "Danh sách"},
    {{"refresh1", "Danh sách chưa xếp phòng",                "filter",  Right::None,   &Window::run<&EntrantList::loadUnplaced>},    "Danh sách"},
    {{"loadcay",  "Danh sách theo cây tổ chức",              "tree",    Right::None,   &Window::LoadDSTheoCay},                      "Danh sách"},
    {{"loadhp",   "Đọc học phần",                            "unit",    Right::None,   &Window::loadUnitsOfTree},                    "Danh sách"},
    {{"an",       "Xóa sinh viên đang chọn (không xếp)",     "eye-off", Right::None,   &Window::run<&EntrantList::hideSelected>},    "Danh sách"},
    {{"ando",     "Xóa sinh viên (Điểm >=5)",                "mark",    Right::Edit,   &Window::run<&EntrantList::hidePassed>},      "Danh sách"},
    {{"sort",     "Sắp xếp thứ tự họ tên theo bảng chữ cái", "sort",    Right::Edit,   &Window::run<&EntrantList::sortByName>},      "Danh sách"},
    {{"SBD",      "Phát sinh số báo danh",                   "list",    Right::Edit,   &Window::run<&EntrantList::numberStudents>},  "SBD",       kChanges},
    {{"TuDong",   "Tự động xếp phòng thi theo số ghế",       "room",    Right::Edit,   &Window::TuDongXepPhong},                     "Xếp phòng", kChanges},
    {{"TuDong1",  "Tự động xếp phòng thi theo lớp",          "class",   Right::Edit,   &Window::TuDongXepPhongTheolop},              "Xếp phòng", kChanges},
    {{"xoakhoa",  "Xóa xếp phòng thi",                       "clear",   Right::Delete, &Window::XoaChitiet_KhoasThi},                "Xếp phòng", kChanges},
};

const Window::BandTool Window::kRoomTools[] = {
    {{"docphong", "Đọc lại danh sách phòng thi",     "refresh",  Right::Edit,  &Window::run<&RoomList::LoadPhong>}, "Mọi phòng"},
    {{"Del",      "Ẩn phòng thi đang chọn",          "eye-off",  Right::Edit,  &Window::dropRoom},                  "Ẩn"},
    {{"soft",     "Sắp xếp tăng dần theo Số thứ tự ", "sort",    Right::Edit,  &Window::orderRooms},                "Sắp xếp"},
    {{"setupin",  "Tùy chọn danh sách thi",          "settings", Right::Edit,  &Window::setUpPrints},               "Tùy chọn"},
    {{"indan",    "In danh sách phòng thi",          "print",    Right::Print, &Window::InDanPhongThi},             "In"},
    {{"in3",      "In danh sách ký tên (M1)",        "list",     Right::Print, &Window::InDSThiKyTenM1},            "In"},
    {{"in",       "In danh sách ký tên (M2)",        "edit",     Right::Print, &Window::InDSThiKyTen},              "In"},
    {{"in1",      "In danh sách thi - điểm (M2)",    "mark",     Right::Print, &Window::InDSThiDiem},               "In"},
    {{"intt",     "In danh sách tự tạo",             "exam",     Right::Print, &Window::InDanhSachTuTao},           "In"},
    {{"theduthi", "In thẻ dự thi",                   "card",     Right::Print, &Window::printCards},                "In"},
    {{"sosanh",   "In danh sách đối chiếu hình",     "picture",  Right::Print, &Window::printPhotos},               "In"},
};

const Window::BandTool Window::kCandidateTools[] = {
    {{"Them",        "Thêm vào phòng thi",                   "right",  Right::Edit,  &Window::ThemVaoPhong},                    "Thêm",  kChanges},
    {{"Bot",         "Loại ra khỏi phòng thi",               "left",   Right::Edit,  &Window::LoaiKhoiPhong},                   "Loại",  kChanges},
    {{"phach",       "Phát sinh số phách",                   "key",    Right::Edit,  &Window::run<&CandidateList::giveCodes>},  "Phách", kChanges},
    {{"xoaphach",    "Xóa số phách của khóa thi",            "clear",  Right::Edit,  &Window::run<&CandidateList::clearCodes>}, "Phách", kChanges},
    {{"tui",         "Cập nhật số túi cho dòng đang chọn",   "folder", Right::Edit,  &Window::CapNhatTui},                      "Túi",   kChanges},
    {{"inphach",     "In danh sách đối chiếu phách(Phòng)",  "print",  Right::Print, &Window::InPhachPhong},                    "In"},
    {{"inphachdiem", "In bảng chấm điểm phách(Phòng/túi)",   "mark",   Right::Print, &Window::InPhachDiemPhong},                "In"},
    {{"inmau",       "In danh sách theo mẫu tự tạo",         "exam",   Right::Print, &Window::printShown},                      "In"},
};
// clang-format on

// --- The window ------------------------------------------------------------------------------------------

QL_udePhongThi::QL_udePhongThi()
    : ChildWindow("Xếp danh sách phòng thi", GetRight(exams::kRoomsCommand)),
      rounds_(new ui::ComboList),
      subjects_(new ui::ComboList),
      entrants_(new EntrantList(addGrid("udePhongThi1", EntrantList::columns()), chosen_)),
      candidates_(new CandidateList(addGrid("udePhongThi2", exams::candidateColumns()), chosen_)),
      rooms_(new RoomList(addGrid("udePhongThi3", RoomList::columns()), chosen_)) {
  makeChoices();
  auto* right = new QSplitter(Qt::Vertical);
  right->addWidget(makePanel(rooms(), kRoomTools));
  right->addWidget(makePanel(candidates(), kCandidateTools, makeEnvelopeChoice()));
  right->setSizes({350, 650});
  auto* parts = new QSplitter;
  QWidget* left = makePanel(students(), kStudentTools);
  static_cast<QVBoxLayout*>(left->layout())->insertWidget(1, entrants_->remarks);
  parts->addWidget(left);
  parts->addWidget(right);
  parts->setSizes({4100, 5900});
  setContent(parts);
  setFocusProxy(rounds_);
  showTools();
  toolBar().hide();  // each list has a bar of its own

  followLists();
  exams::listRounds(*rounds_, exams::openRounds());
  if (rounds_->count() > 0) rounds_->setCurrentIndex(0);
  roundChosen();
}

void QL_udePhongThi::makeChoices() {
  rounds_->setObjectName("cboKhoa");
  subjects_->setObjectName("cboMon");
  subjects_->setHeader({"Tên học phần", "Mã"});
  for (QWidget* box : {rounds_, subjects_}) box->setFixedWidth(fontMetrics().averageCharWidth() * 44);
  connect(rounds_, &ui::ComboList::chosen, this, [this] {
    if (safely([this] { roundChosen(); })) subjects_->setFocus();
  });
  connect(subjects_, &ui::ComboList::chosen, this, [this] { safely([this] { subjectChosen(); }); });
  addChoices({{"Khóa thi:", rounds_}, {"Môn thi:", subjects_}, {{}, entrants_->withMarks}});

  auto* byClass = new QRadioButton("Theo lớp, số thứ tự");
  byClass->setChecked(true);
  addChoices({{{}, entrants_->numbers}, {{}, byClass}, {{}, entrants_->byName}});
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

QWidget* QL_udePhongThi::makeEnvelopeChoice() {
  QCheckBox* byEnvelope = candidates_->byEnvelope;
  ui::ComboList* envelopes = candidates_->envelopes;
  connect(byEnvelope, &QCheckBox::clicked, this,
          [this](bool on) { safely([&] { on ? envelopeChosen() : roomChosen(); }); });
  connect(envelopes, &ui::ComboList::chosen, this, [this] { safely([this] { envelopeChosen(); }); });
  auto* both = new QWidget;
  auto* line = new QHBoxLayout(both);
  line->setContentsMargins(6, 0, 6, 0);
  line->addWidget(byEnvelope);
  line->addWidget(envelopes);
  return both;
}

void QL_udePhongThi::followLists() {
  connect(&rooms(), &grid::Grid::currentChanged, this, [this] {
    if (!chosen_.subject().isEmpty() && candidates_->room() != rooms_->current().name)
      safely([this] { roomChosen(); });
  });
  for (grid::Grid* list : {&rooms(), &candidates()})
    connect(list, &grid::Grid::changed, this, [this] { setChanged(false); });  // it is stored already
}

// --- The round and the subject ---------------------------------------------------------------------------

void QL_udePhongThi::followHeld() {
  candidates().setEditable(may(Right::Edit) && !round_.held);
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
  entrants_->show();
  recountRooms();
}

void QL_udePhongThi::roundChosen() {
  round_ = exams::findExam(rounds_->currentNumber()).value_or(exams::Exam());
  followHeld();
  entrants_->clear();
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
  candidates_->showRoom({});
  candidates_->read();
  rooms_->LoadPhong();
  if (!rooms_->used().isEmpty()) orderRooms();
  if (round_.id != 0) entrants_->showForSubject();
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

void QL_udePhongThi::LoadDSTheoCay() {
  const TreeChoice chosen = currentChoice();
  entrants_->listUnder(chosen.classes.isEmpty() ? QStringList{chosen.code} : chosen.classes);
  if (chosen.code.size() >= kMajorCode && round_.kind != Kind::Graduation && round_.kind != Kind::Entrance)
    loadUnitsOfTree();
}

void QL_udePhongThi::loadUnitsOfTree() {
  const QString code = currentChoice().code;
  if (code.size() < kMajorCode) return ShowInfoMsg("Chọn một Lớp hoặc một Ngành.");
  const QStringList classes = code.size() == kClassCode ? QStringList(code) : QStringList();
  listSubjects(exams::subjectItems(exams::curriculumSubjects({code}, classes)));
}

// --- What concerns several lists -------------------------------------------------------------------------

/// The candidates' codes are no matter for somebody who may only look.
void QL_udePhongThi::requireViewing() const {
  if (!may(Right::Print)) requireRight(exams::kRoomsCommand, Right::Edit);
}

void QL_udePhongThi::roomChosen() {
  requireViewing();
  candidates_->showRoom(rooms_->current().name);
}

void QL_udePhongThi::envelopeChosen() {
  requireViewing();
  candidates_->showEnvelope();
}

void QL_udePhongThi::orderRooms() {
  rooms_->showUsed();
  if (may(Right::Edit) || may(Right::Print)) roomChosen();
}

void QL_udePhongThi::dropRoom() {
  rooms_->dropCurrent();
  roomChosen();
}

void QL_udePhongThi::recountRooms() {
  rooms_->recount();
  candidates_->read();
}

/// Nothing is written before the last question is answered.
void QL_udePhongThi::placeAll(Fill fill) {
  LoadKhoaThi();                                     // a colleague may have changed the classes
  if (rooms().rowCount() == 0) rooms_->LoadPhong();  // the first may have been added meanwhile
  exams::requireSeating(shownRows(students()).size(), rooms().rowCount());
  entrants_->KtraSBD();
  const exams::Sitting sitting = chosen_.sitting();
  if (sitting.subjects.isEmpty()) throw Refusal("Phải chọn môn học");
  const QList<exams::Numbered> entrants = entrants_->numbered(shownRows(students()));
  const QList<exams::SeatedRoom> used = rooms_->used();
  if (used.isEmpty()) throw Refusal("Cần cập nhật số thứ tự phòng thi");

  const exams::Placed placed = exams::placedIn(sitting);
  const bool anew = !placed.students.isEmpty() && askToSeatAnew(placed, entrants);
  const QString question =
      fill == Fill::BySeats
          ? QString("Tổng số ghế là: %1\nChắc chắn xếp phòng tự động?").arg(rooms_->tinhSoGhe())
          : QString("Tổng số lớp là: %1\nChắc chắn xếp phòng tự động mỗi lớp một phòng?")
                .arg(exams::countClassRuns(entrants));
  if (!AskYesNo(QString("Tổng số Sinh viên là: %1\n").arg(entrants.size()) + question)) return;
  exams::Remarks remarks;
  const int unplaced = exams::placeAll(
      sitting, entrants, used, fill, anew ? exams::Earlier::Delete : exams::Earlier::Keep, &remarks, placed);
  orderRooms();
  recountRooms();
  exams::tellOf(remarks);

  if (unplaced > 0)
    ShowInfoMsg(QString("Còn %1 sinh viên chưa được xếp phòng.").arg(unplaced) +
                (fill == Fill::ByClass ? "\nMỗi lớp cần một phòng riêng có đủ ghế." : ""));
}

void QL_udePhongThi::XoaChitiet_KhoasThi() {
  const qint64 round = chosen_.needRound("Cần chọn khóa thi để xóa.");
  if (!AskLoss("Xóa bố trí phòng thi của khóa thi đang chọn. Nếu đã tổ chức thi, Ghi phách rồi thì không "
               "nên xóa.\n"
               "Sẽ xóa phòng thi và số phách của tất cả các môn trong khóa thi, không chỉ môn đang chọn.\n"
               "Chắc chắn xóa?"))
    return;
  exams::clearPlacement(round);
  recountRooms();
  ShowInfoMsg("Đã xóa xong bố trí khóa thi này.");
}

void QL_udePhongThi::ThemVaoPhong() {
  entrants_->KtraSBD();
  chosen_.needRound("Chọn khóa thi");
  const exams::SeatedRoom room = rooms_->current();
  if (room.name.isEmpty()) throw Refusal("Phải chọn phòng thi");
  if (room.order == 0) throw Refusal("Cần cập nhật số thứ tự phòng thi");
  const QList<int> rows = chosenRows(students());
  exams::Remarks remarks;
  const Replacing decided = askBeforeReplacing(
      [&](const Replacing& now) {
        exams::placeInRoom(chosen_.sitting(), entrants_->numbered(rows), room, &remarks, now);
      },
      QString("Chắc chắn xếp %1 Sinh viên vào phòng: %2").arg(rows.size()).arg(room.name));
  if (!decided.confirmed) return;
  grid::Grid::keepPlaces([&] { entrants_->hide(rows); });
  roomChosen();
  recountRooms();
  exams::tellOf(remarks);
}

void QL_udePhongThi::LoaiKhoiPhong() {
  chosen_.needRound("Chọn khóa thi");
  const std::optional<QString> room = candidates_->room();
  if (!room) throw Refusal("Phải chọn phòng thi");
  const QList<int> rows = chosenRows(candidates());
  const QStringList students = rowKeys(candidates(), rows);
  QString question = QString("Chắc chắn Loại %1 Sinh viên ra khỏi phòng: %2").arg(students.size()).arg(*room);
  if (std::ranges::any_of(rows, [this](int row) { return candidates().number(row, "SoPhach") > 0; }))
    question += '\n' + kLosesCodes;
  if (!AskLoss(question)) return;
  exams::takeOutOfRoom(chosen_.sitting(), students, *room);
  entrants_->listAgain(students);
  recountRooms();
}

void QL_udePhongThi::CapNhatTui() {
  const QList<int> rows = chosenRows(candidates());
  const int envelope = ui::dialogs()
                           .input(windowTitle(), "Nhập số túi cho các dòng đang lựa chọn", {})
                           .value_or(QString())
                           .toInt();
  if (envelope > 0) candidates_->setEnvelope(rows, envelope);
}
