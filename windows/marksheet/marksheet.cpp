#include "windows/marksheet/marksheet.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QScrollBar>

#include "grid/listing.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/persons/takers.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/classexam.h"
#include "rules/exams/register/eligibility.h"
#include "rules/grades/entry/markentry.h"
#include "rules/marksheet/testcolumns.h"
#include "windows/base/smallboxes.h"
#include "windows/marksheet/lockstrip.h"
#include "windows/marksheet/restudypanel.h"
#include "windows/shared/pickers/unitinlist.h"

using grades::ExamCondition;
using grades::kExamRoomCommand;
using grades::kMarkSheetCommand;
using grades::MarkLine;
using grades::Process;

namespace {

constexpr char kChooseRoom[] = "Chọn kỳ thi/phòng thi";

/// By the number of the register's kind.
constexpr const char* kKinds[] = {"Miễn thi", "Chưa thi", "Cấm thi", "Học lại", "Thi lại", "Bình thường"};
constexpr int kRetaking = 4, kNormal = 5;

constexpr const char* kPrintingTools[] = {"thilai", "inthilai", "clipsel", "clipselall", "in"};
constexpr const char* kEditingTools[] = {"tinhlai", "excel",    "tietvang", "xepphong", "copy",
                                         "paste",   "kxthilai", "kxhoclai", "dkhoclai"};
constexpr const char* kTestTools[] = {"them1", "them2", "xoa"};

ui::ComboItems numbered(const auto& names, int first) {
  ui::ComboItems items;
  for (const auto& name : names) {
    items.append({.text = name, .key = QString::number(first), .number = first});
    ++first;
  }
  return items;
}

int registerKind(const MarkLine& line) {
  if (line.retakes && !line.studiesAgain && line.state != Process::Deferred) return kRetaking;
  return line.state == Process::Normal ? kNormal : int(line.state);
}

}  // namespace

udeDiemNhap_QD22::udeDiemNhap_QD22(const TreeChoice& choice)
    : StudentListWindow("Cập nhật điểm", GetRight(kMarkSheetCommand)),
      owner_(choice.code.trimmed().size() < kClassCode ? choice.code.left(kMajorCode)
                                                       : choice.code.trimmed()),
      tenLop_(isGroup(owner_) && !choice.name.startsWith("Nhóm") ? "Nhóm: " + choice.name : choice.name),
      classes_(choice.classes),
      entry_{.command = kMarkSheetCommand, .owner = owner_} {
  addTools();
  addLists();
  addSheet();
  listUnits();
  ApDungQuyenNhap();
  QString unit = isGroup(owner_) ? owner_.left(kCourseUnitCode) : unitInKey(choice.courseUnit);
  // A teacher often has a single unit in a class.
  if (const ui::ComboItems units = cboHocPhan_->items(); unit.isEmpty() && units.size() == 1)
    unit = unitInKey(units.first().key);
  if (!unit.isEmpty())
    safely([&] { chooseUnit(unit); });
  else
    setFocusProxy(cboHocPhan_);
}

void udeDiemNhap_QD22::addLists() {
  cboHK_ = makeList("cboHK", [this] {
    listUnits();
    cboHocPhan_->setFocus();
  });
  cboHocPhan_ = makeList("cboHocPhan", [this] { ChonHocPhan(); });
  cboHocPhan_->setHeader(unitListCaptions(owner_));
  cboHocPhan_->setMinimumWidth(fontMetrics().averageCharWidth() * 36);
  if (!isGroup(owner_)) {
    cboHK_->setItems(FillNamKy(owner_));
    cboHK_->setCurrentIndex(0);
  }
  for (ui::ComboList* list : {cboHK_, cboHocPhan_}) list->setEnabled(!isGroup(owner_));

  cboKythi_ = makeList("cboKythi", [this] { LoadPhongThi(); });
  cboPhong_ = makeList("CboPhong", [this] { showRows(Rows::ExamRoom); });
  roomButton_ = new QPushButton("Nhập theo phòng");
  connect(roomButton_, &QPushButton::clicked, this, [this] { safely([this] { showRows(Rows::ExamRoom); }); });
  // Marks are typed as soon as their list is chosen.
  for (ui::ComboList* list : {cboHocPhan_, cboPhong_})
    connect(list, &ui::ComboList::picked, grid_, qOverload<>(&QWidget::setFocus));
  connect(cboKythi_, &ui::ComboList::picked, this, [this] {
    if (rows_ == Rows::ExamRoom && cboPhong_->currentIndex() >= 0) grid_->setFocus();
  });
  connect(roomButton_, &QPushButton::clicked, grid_, qOverload<>(&QWidget::setFocus));
  restudyButton_ = new QPushButton;
  restudyButton_->setToolTip("Ẩn/Hiện Danh sách học lại");
  connect(restudyButton_, &QPushButton::clicked, this,
          [this] { restudies_->setVisible(restudies_->isHidden()); });

  QSet<QString> judged;
  for (const QString& code : isGroup(owner_) ? codesOf(listStudents(owner_)) : QStringList(owner_))
    judged += code.left(kClassCode);
  const bool bySum = std::ranges::any_of(
      judged, [](const QString& code) { return LoadQuyDinhTietVang(regulationOf(code)).bySum; });
  cboDkien_ = makeList("cboDkien", [this] { filterRows(); });
  cboDkien_->setItems(numbered(grades::kConditionNames.first(bySum ? 5 : 3), 0));
  cboDkien_->setCurrentIndex(0);
  cboLoai_ = makeList("CboLoai");
  cboLoai_->setItems(numbered(kKinds, 0));
  cboKetqua_ = makeList("cboKetqua");
  cboKetqua_->setItems(numbered(grades::kOutcomeNames, 1));
  for (ui::ComboList* list : {cboLoai_, cboKetqua_}) {
    list->setTickMode(true);
    list->setPlaceholderText("Tất cả");
    connect(list, &ui::ComboList::ticksChanged, this, &udeDiemNhap_QD22::filterRows);
  }
  cboWeb_ = makeList("cboWeb");
  cboWeb_->setTickMode(true);
  cboWeb_->setPlaceholderText("Không cột nào");

  // The boxes stand for settings, which the sheet is read by.
  const auto settingBox = [this](const char* name, const char* caption, const QString& key,
                                 const char* preset) {
    QCheckBox* box = makeBox(name, caption);
    box->setChecked(GetConfig(key, preset) == "1");
    connect(box, &QCheckBox::clicked, this, [this, key](bool on) {
      safely([&] {
        if (key == absenceSetting(owner_))
          saveAbsenceSetting(owner_, on);
        else if (may(Right::Edit) || key.endsWith(gMaHs))
          SetConfig(key, on ? "1" : "0");
        reload();
      });
    });
    return box;
  };
  QCheckBox* absences = settingBox("bmCheck1", "Xét vắng (Phép + không)", absenceSetting(owner_), "1");
  absences->setToolTip("Không đủ điều kiện dự thi nếu:\nSố tiết vắng LT>20%.\nSố tiết vắng TH>0");
  absences->setEnabled(gIsAdmin);  // it holds for all classes of the level
  blank_ = makeBox("bmCheck2", "In danh sách trống", [this] { reload(); });
  firstStudies_ = makeBox("bmCheck3", "Đọc điểm học lần 1", [this] { reload(); });
  firstStudies_->setChecked(true);
  sharedLayout_ = settingBox("bmCheck4", "Mẫu in chung", "mauindiemchung" + gMaHs, "0");

  addChoices({{"Học kỳ:", cboHK_},
              {"Học phần:", cboHocPhan_},
              {"Kỳ thi:", cboKythi_},
              {"Phòng:", cboPhong_},
              {"", roomButton_},
              {"Xem trên web:", cboWeb_},
              {"", restudyButton_},
              {"Hiện:", cboDkien_},
              {"Loại:", cboLoai_},
              {"Kết quả:", cboKetqua_},
              {"", absences},
              {"", blank_},
              {"", firstStudies_},
              {"", sharedLayout_}});
  for (QWidget* later : {cboKythi_->parentWidget(), cboPhong_->parentWidget(), cboWeb_->parentWidget()})
    later->hide();
  roomButton_->hide();
  restudyButton_->hide();
  cboHK_->parentWidget()->setHidden(isGroup(owner_));
}

void udeDiemNhap_QD22::addSheet() {
  strip_ = new LockStrip(*grid_);
  notice_ = new QLabel;
  notice_->setObjectName("notice");
  outdated_ = new QLabel;
  outdated_->setObjectName("outdated");
  outdated_->setWordWrap(true);
  for (QLabel* label : {notice_, outdated_}) label->setContentsMargins(8, 2, 8, 2);
  restudies_ = new RestudyPanel;
  auto* content = new QWidget;
  auto* sides = new QHBoxLayout(content);
  auto* sheet = new QVBoxLayout;
  sides->setContentsMargins({});
  sides->addLayout(sheet, 1);
  sides->addWidget(restudies_);
  sheet->setSpacing(0);
  sheet->addWidget(notice_);  // among the boxes a longer text would move the rows under the mouse
  sheet->addWidget(grid_, 1);
  sheet->addWidget(strip_);
  sheet->addWidget(outdated_);
  restudies_->hide();
  content->setFocusProxy(grid_);
  setContent(content);

  connect(restudies_, &RestudyPanel::sheetWanted, this,
          [this] { safely([this] { showRows(Rows::Restudying); }); });
  connect(restudies_, &RestudyPanel::printWanted, this, &udeDiemNhap_QD22::InDanhSach);
  connect(restudies_, &RestudyPanel::listChanged, this, [this] { safely([this] { reload(); }); });
  connect(grid_, &grid::Grid::editing, this, [this](int row, int column, bool& allow) {
    const QString reason = entryRefusal(row, grid_->columnAt(column).key);
    allow = reason.isEmpty();
    notice_->setText(allow ? notice() : reason);
    if (!allow) grid::Grid::refuse(reason);
  });
  marksheet::takeMarks(*grid_, [this](const QList<marksheet::EditedCell>& cells) { store(cells); });
  connect(grid_, &grid::Grid::undoPressed, this, [this] { safely([this] { takeBack(); }); });
}

void udeDiemNhap_QD22::listUnits() {
  if (isGroup(owner_)) {
    const CourseUnit unit = GetHocPhanInfo(owner_.left(kCourseUnitCode));
    return cboHocPhan_->setItems({{.text = unit.name, .key = owner_.left(kCourseUnitCode)}});
  }
  const QString term = cboHK_->currentKey();
  const QString shown = cboHocPhan_->currentKey();
  cboHocPhan_->setItems(
      LoadHocPhanLop(owner_, {.term = term.isEmpty() ? 0 : GetHocKyLop(term, owner_), .graduation = true}));
  if (!shown.isEmpty()) cboHocPhan_->selectKey(shown);
}

void udeDiemNhap_QD22::chooseUnit(const QString& unit) {
  const auto select = [&] { return selectUnitIn(*cboHocPhan_, unit); };
  if (!select() && cboHK_->currentIndex() > 0) {
    cboHK_->setCurrentIndex(0);
    listUnits();
  }
  if (select()) ChonHocPhan();
}

void udeDiemNhap_QD22::ChonHocPhan() {
  const ui::ComboItem item = cboHocPhan_->current();
  if (item.key.isEmpty()) return;
  safely([this] { LuuViewWeb(); });
  if (unitInKey(item.key) != entry_.unit) {
    if (!mayLeaveRows()) {
      cboHocPhan_->selectKey(unit_.key);
      return;
    }
    strip_->clear();
  }
  cboWeb_->setItems({});
  onWeb_.clear();
  unit_ = item;
  entry_.unit = unitInKey(item.key);
  grid_->clear();
  showRows(Rows::Owner);
  goToFirstOpenCell();
  LoadKyThi();
  setFocusProxy(grid_);
}

void udeDiemNhap_QD22::LoadKyThi() {
  ui::ComboItems items;
  for (const exams::Exam& exam : exams::examsOnSheet(owner_, entry_.unit))
    items.append({.text = isGroup(exam.unit) || exam.classes.contains(owner_)
                              ? (GetTieuThuc(exam.column) + ' ' + exam.whenText()).trimmed()
                              : exams::titleOf(exam),
                  .key = exam.column,
                  .number = int(exam.id)});
  cboKythi_->setItems(items);
  cboPhong_->setItems({});
  for (QWidget* part :
       {cboKythi_->parentWidget(), cboPhong_->parentWidget(), static_cast<QWidget*>(roomButton_)})
    part->setHidden(items.isEmpty());
  if (items.size() != 1) return;
  cboKythi_->setCurrentIndex(0);
  LoadPhongThi();
}

void udeDiemNhap_QD22::LoadPhongThi() {
  const ui::ComboItems rooms = textItems(exams::roomsOf(cboKythi_->currentNumber(), entry_.unit));
  cboPhong_->setItems(rooms);
  if (rooms.size() == 1) cboPhong_->setCurrentIndex(0);
  if (rows_ != Rows::ExamRoom) return;
  if (rooms.size() == 1) return showRows(rows_);
  emptySheet();
  ApDungQuyenNhap();
}

QList<ListedStudent> udeDiemNhap_QD22::readStudents() const {
  const auto cohort = keepCohort(classes_);
  if (rows_ == Rows::Restudying && owner_.size() != kClassCode) return {};  // the panel is a class's
  if (rows_ == Rows::Restudying) return marksheet::LoadDanhSachHocLai(owner_, entry_.unit);
  if (rows_ == Rows::Owner) return listStudents(owner_, takersOf(entry_.unit));
  QList<ListedStudent> nameless;
  for (const exams::Candidate& candidate : exams::candidatesOf(
           cboKythi_->currentNumber(), entry_.unit,
           {.room = cboPhong_->currentKey(), .order = exams::Among::Order::Code, .withPlaces = true}))
    nameless.append({.code = candidate.student, .number = candidate.codeText()});
  return nameless;
}

QSet<QString> udeDiemNhap_QD22::leftOut(const QStringList& columns) const {
  return StudentListWindow::leftOut(columns) | whoCancelled(owner_) |
         (laTotNghiep()                           ? notSitting(columns)
          : grades::isGraduationUnit(entry_.unit) ? notSitting({grades::attemptOf(entry_.unit)})
                                                  : exams::notListedFor(columns, entry_.unit, lines_));
}

void udeDiemNhap_QD22::emptySheet() {
  grid_->clear();
  lines_.clear();
  gate_.reset();
  sheet_ = {};
  cboWeb_->parentWidget()->hide();
  if (isReadingAnew()) return;
  entries_.clear();
  partsFilter_.clear();
  for (const char* filter : {"thilai", "thilai2"}) setTicked(filter, false);
}

/// Without asking the database.
void udeDiemNhap_QD22::closeSheet() {
  emptySheet();
  ApDungQuyenNhap();
}

void udeDiemNhap_QD22::showRows(Rows rows) {
  if (entry_.unit.isEmpty()) return;
  if (rows == Rows::ExamRoom && (cboKythi_->currentIndex() < 0 || cboPhong_->currentIndex() < 0))
    return ShowInfoMsg(kChooseRoom);
  if (rows != rows_) safely([this] { LuuViewWeb(); });
  // The cursor must not lead from a name to its anonymisation code, or back.
  const bool keepsPlace = (rows == Rows::ExamRoom) == (rows_ == Rows::ExamRoom);
  rows_ = rows;
  entry_.command = rows == Rows::ExamRoom ? kExamRoomCommand : kMarkSheetCommand;
  const QString student = keepsPlace ? studentAt(grid_->currentRow()) : QString(),
                column = grid_->columnAt(grid_->currentColumn()).key;
  if (!keepsPlace) grid_->setCurrentCell(0, 0);  // also while the list is read anew

  // Colleagues enter marks of the same students: what was filtered stays, also who has passed just now. Only
  // where others have come or gone the sheet is read whole, and filtered again.
  followResults([this] {
    if (grid_->rowCount() == 0) return;
    const QList<ListedStudent> shown = students_;
    const auto who = [](const ListedStudent& one) { return std::pair(one.code, one.archived); };
    if (rows_ == Rows::ExamRoom || std::ranges::is_permutation(readStudents(), shown, {}, who, who)) {
      const QStringList codes = codesOf(shown);
      if (hasReturned() && isTidied())  // absences may have been typed meanwhile
        marksheet::tidySheet(entry_, grades::UnitSheet(entry_.unit, owner_, codes),
                             grades::EntryGate(entry_, codes));
      return showStored(codes);
    }
    auto failed = qScopeGuard([&] { students_ = shown; });  // they stay, and are read anew the next time
    reload();
    failed.dismiss();
  });
  // One that could not be read is never another unit's, and takes nothing until it is read again.
  emptySheet();
  auto failed = qScopeGuard([this] { closeSheet(); });
  if (laTotNghiep() && !grades::CoQuyenNhapDiemTN(gMaHs, owner_))
    throw Refusal("Không có quyền xem điểm tốt nghiệp");
  students_ = readStudents();
  left_ = notMeantFor(Purpose::Results, codesOf(students_));
  laTotNghiep() ? TaoBangDiemTotNghiep() : loadDiem();
  filterRows();

  const int again = owner_.size() == kClassCode ? restudies_->load(entry_) : 0;
  restudyButton_->setText(QString("Học lại (%1)").arg(again));
  restudyButton_->setHidden(again == 0);
  const int row = student.isEmpty() ? 0 : grid_->findRow(student);
  const bool stays = row > 0 && grid_->column(column) > 0 && !grid_->columnAt(column).hidden;
  if (grid_->rowCount() > 0)
    grid_->setCurrentCell(std::max(row, 1), stays ? grid_->column(column) : openColumns().value(0, 1));
  if (!stays) grid_->horizontalScrollBar()->setValue(0);
  ApDungQuyenNhap();
  failed.dismiss();
}

/// Without the running number.
QList<int> udeDiemNhap_QD22::openColumns() const {
  QList<int> columns = shownColumns(*grid_);
  columns.removeIf([this](int column) { return column == 1 || grid_->columnAt(column).locked; });
  return columns;
}

/// The first column that takes a mark of anybody, and the first student there.
void udeDiemNhap_QD22::goToFirstOpenCell(const QStringList& passedOver) {
  if (!grid_->isEditable()) return;
  for (const int column : openColumns()) {
    const QString& key = grid_->columnAt(column).key;
    if (passedOver.contains(key) || (!laTotNghiep() && !sheet_.column(key))) continue;
    for (const int row : shownRows(*grid_))
      if (entryRefusal(row, key).isEmpty()) return grid_->setCurrentCell(row, column);
  }
}

void udeDiemNhap_QD22::ApDungQuyenNhap() {
  QString reason = gate_                     ? gate_->refusal()
                   : rows_ == Rows::ExamRoom ? kChooseRoom
                                             : "Chọn học phần nhập điểm";
  if (reason.isEmpty() && laTotNghiep() && owner_.size() == kClassCode && !students_.isEmpty() &&
      std::ranges::none_of(students_,
                           [&](auto& one) { return gate_->graduationRefusal(one.code).isEmpty(); }))
    reason = gate_->graduationRefusal(students_.first().code);
  if (reason.isEmpty() && blank_->isChecked()) reason = "Đang xem danh sách trống.";
  const bool editable = reason.isEmpty();
  if (gate_ && gate_->teaches()) setRights(rights() | Right::Print);

  notice_->setText(editable ? notice() : reason);
  grid_->setEditable(editable);
  countOutdated();
  grid_->setCopyAllowed(may(Right::Print));
  strip_->setEditable(editable);
  strip_->setHidden(sheet_.columns().isEmpty() || rows_ == Rows::ExamRoom || owner_.size() == kMajorCode ||
                    grades::locksByTeacher());
  if (!editable || laTotNghiep()) restudies_->hide();
  for (const char* tool : kPrintingTools) toolBar().setEnabled(tool, gate_ && may(Right::Print));
  for (const char* tool : kEditingTools) toolBar().setEnabled(tool, editable);
  for (const char* tool : kTestTools)
    toolBar().setEnabled(tool, editable && rows_ == Rows::Owner && marksheet::mayChangeTests(sheet_, *gate_));
}

bool udeDiemNhap_QD22::passesFilters(int row) const {
  if (laTotNghiep()) {
    const QSet<QString> needless = graduation_.value(studentAt(row)).needless;
    for (int column = 1; column <= grid_->columnCount(); ++column)
      if (const QString& key = grid_->columnAt(column).key;
          key.startsWith("TN") && !needless.contains(key.mid(2)) && passesMarkFilter(row, column))
        return true;
    return !isToolDown("thilai");
  }
  const MarkLine line = lines_.value(studentAt(row));
  const ExamCondition wanted = ExamCondition(cboDkien_->currentNumber()), is = line.verdict.condition;
  if (wanted == ExamCondition::Eligible && line.state == Process::Deferred) return false;
  if (wanted != ExamCondition::None &&
      (left_.contains(line.student) || (wanted == ExamCondition::NotEligible ? is < wanted : is != wanted)))
    return false;
  if (!isTickedIn(*cboLoai_, registerKind(line)) || !isTickedIn(*cboKetqua_, int(line.verdict.outcome)))
    return false;
  if (line.state == Process::Exempt && (isToolDown("thilai") || !partsFilter_.isEmpty())) return false;
  const auto failed = [&](const QString& column) { return line.marks.value(column) < grades::kPass; };
  return passesMarkFilter(row) && (partsFilter_.isEmpty() || std::ranges::any_of(partsFilter_, failed));
}

void udeDiemNhap_QD22::filterRows() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = grid_->findRow(kFirstStudy); row > 0; row = grid_->findRow(kFirstStudy, row + 1))
    grid_->setRowVisible(row, false);
  showOnly([this](int row) { return passesFilters(row); });
}

/// An examiner's list counts everybody in the room.
void udeDiemNhap_QD22::renumber() {
  if (rows_ != Rows::ExamRoom) return StudentListWindow::renumber();
  int number = 0;
  for (const int row : shownRows(*grid_))
    if (!grid_->isRowAside(row)) grid_->setText(row, "~stt", QString::number(++number));
}

QString udeDiemNhap_QD22::auditSubject() const {
  return unit_.text.isEmpty() ? QString() : "HP: " + unit_.text;
}

bool udeDiemNhap_QD22::hasChanges() const {
  return StudentListWindow::hasChanges() || !strip_->changedLocks().isEmpty() || !webChanges().isEmpty();
}

bool udeDiemNhap_QD22::save() {
  sql::Transaction transaction(db());
  marksheet::saveLocks(strip_->changedLocks());
  LuuViewWeb();
  transaction.commit();
  showStoredTicks();
  return true;
}

/// The marks stay as they are: a sheet that is read whole has nothing more for Ctrl+Z to take back.
void udeDiemNhap_QD22::showStoredTicks() {
  if (sheet_.columns().isEmpty()) return;
  gate_ = grades::EntryGate(entry_, codesOf(students_));
  showLocks();
  listWebColumns();
  ApDungQuyenNhap();
}

/// Marks are stored as soon as they are typed, so Ctrl+Z stores the old ones again.
void udeDiemNhap_QD22::takeBack() {
  if (entries_.isEmpty()) return;
  QStringList students = entries_.last().students();
  students.removeIf([this](const QString& one) { return grid_->findRow(one) == 0; });  // who has left since
  for (const QString& student : std::as_const(students))
    if (!grid_->isRowVisible(grid_->findRow(student)))
      throw Refusal("Có học viên đang bị ẩn. Hãy hiện lại danh sách trước khi lấy lại điểm cũ.");
  const auto last = entries_.takeLast();
  if (last.students().isEmpty()) return;  // the mark stood there already
  if (students.isEmpty())
    throw Refusal("Không lấy lại được, vì học viên được nhập điểm không còn trong danh sách.");
  const int stored = marksheet::gEntriesStored;
  bool isBack = false;
  try {
    marksheet::takeBack(last, students);
    isBack = true;
    showStored(students);
  } catch (const Refusal&) {
    if (!isBack) entries_.append(last);  // a locked column may be opened again
    throw;
  } catch (const sql::Error&) {
    if (!isBack) entries_.append(last);  // whoever presses the keys again means this one
    showAfterFailure(students, stored);
    throw;
  }
  grid_->setCurrentCell(grid_->findRow(students.first()), grid_->currentColumn());
}

void udeDiemNhap_QD22::showStored(const QStringList& students) {
  laTotNghiep() ? showGraduation(grades::GraduationSheet(students).lines())
                : showLines(grades::UnitSheet(entry_.unit, owner_, students).lines());
}

/// The sheet stays as it was where the line is still broken, unless marks may have been stored since.
void udeDiemNhap_QD22::showAfterFailure(const QStringList& students, int stored) {
  try {
    showStored(students);
  } catch (const sql::Error& failure) {
    qWarning("marks not read again: %s", failure.what());  // the user is told of the first failure
    if (marksheet::gEntriesStored != stored) closeSheet();
  }
}

void udeDiemNhap_QD22::store(const QList<marksheet::EditedCell>& cells) {
  QStringList students, before;
  for (const marksheet::EditedCell& cell : cells) {
    students += studentAt(cell.row);
    before += grid_->textBefore(cell.row, cell.column).value_or(QString());
  }
  setChanged(false);
  const int stored = marksheet::gEntriesStored;
  if (safely([&] { laTotNghiep() ? SavediemTotNghiepDong(cells) : Savediem(cells); })) return;
  // The old marks come back from memory first, since the database may be what failed.
  for (qsizetype i = 0; i < cells.size(); ++i)
    grid_->setText(grid_->findRow(students[i]), cells[i].column, before[i]);
  students.removeDuplicates();
  showAfterFailure(students, stored);
}
