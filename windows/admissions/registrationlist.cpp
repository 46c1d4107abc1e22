#include "windows/admissions/registrationlist.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/visibility.h"
#include "rules/records/filenumbers.h"
#include "system/clock.h"
#include "system/numberformat.h"
#include "widgets/sidesplitter.h"
#include "windows/admissions/boxes.h"
#include "windows/admissions/detailpanel.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/files/clipimport.h"

using namespace admissions;
using namespace std::chrono_literals;
using records::FileHolder, records::fileNumberKey, records::whyTaken;
using List = udeListHoSoSV_DK;

namespace {

constexpr int kLatest = 10;
constexpr auto kSaveAfter = 60s, kTryAgainAfter = 2s;
constexpr int kFaultsShown = 12;
constexpr char kUnknown[] = "Không có trong danh mục";
const QColor kEdited(128, 255, 128), kMissing(255, 0, 0);

}  // namespace

// clang-format off
const ToolOf<List> List::kTools[] = {
    {"refresh",    "Top(10)",                                      "refresh", Right::None,   &List::loadLatest, false, "Đọc lại dữ liệu Top (10)"},
    {"refreshall", "All",                                          "refresh", Right::None,   &List::loadAll, false, "Đọc lại dữ liệu All"},
    {"new",        "Thêm hồ sơ mới",                               "add",     Right::Edit,   &List::addApplicant, true},
    {"edit",       "Xem hồ sơ chi tiết",                           "edit",    Right::Edit,   &List::openRecord},
    {"del",        "Xóa hồ sơ đang chọn",                          "delete",  Right::Delete, &List::deleteSelected},
    {"up",         "Chuyển vị trí hồ sơ lên trên",                 "up",      Right::Edit,   &List::moveApplicantUp, true},
    {"down",       "Chuyển vị trí hồ sơ xuống dưới",               "down",    Right::Edit,   &List::moveApplicantDown},
    {"sort",       "Sắp xếp thứ tự họ tên theo bảng chữ cái",      "sort",    Right::Edit,   &List::sortApplicants},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",                     "user",    Right::Print,  &List::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard",              "users",   Right::Print,  &List::clipAll},
    {"clipmove",   "Chuyển hồ sơ trong Clipboard vào bộ phận này", "swap",    Right::Print | Right::Edit, &List::moveClipboardHere},
    {"save",       "Lưu danh sách hồ sơ",                          "save",    Right::Edit,   &List::saveList, true},
    {"inthi",      "In danh sách thi ",                            "exam",    Right::Print,  &List::printExamList, true},
    {"inmau",      "In các loại Mẫu biểu",                         "word",    Right::Print,  &List::openPrintCentre},
    {"in",         "In danh sách",                                 "print",   Right::Print,  &List::print},
    {"masv",       "Phát sinh mã cho hồ sơ mới",                   "mark",    Right::Edit,   &List::MakeApplicantCodes, true},
    {"excel",      "Cập nhật dữ liệu từ Windows Clipboard",        "excel",   Right::Print | Right::Edit, &List::importApplicants, true},
};
// clang-format on

List::udeListHoSoSV_DK(const TreeChoice& choice)
    : ApplicantList("Danh sách đăng ký", GetRight(kRegistrationCommand), "udehososvDKTS",
                    Fields::OfAdmissions),
      BoPhanma_(choice.code),
      title_("Lớp: " + choice.name),
      classes_(choice.classes),
      status_(new StatusBoxes(*grid_)),
      panel_(new DetailPanel(*addGrid("hoso", DetailPanel::columns()))),
      splitter_(new ui::SideSplitter(panel_, grid_, ui::SideSplitter::Side::Right)),
      Timer1_(new QTimer(this)) {
  setTools(kTools);
  addTool(
      {.kind = ui::Tool::Kind::Tick, .key = "an", .caption = "Ẩn/Hiện chi tiết", .icon = "eye"}, Right::None,
      [this] { togglePanel(); }, true);
  showTools();
  splitter_->setPanelWidth(fontMetrics().averageCharWidth() * 56);
  splitter_->setPanelShown(false);
  splitter_->setFocusProxy(grid_);
  setContent(splitter_);
  addBoxes();
  connectGrid();
  Timer1_->setObjectName("Timer1");
  Timer1_->setSingleShot(true);
  connect(Timer1_, &QTimer::timeout, this, &List::saveUnasked);

  layOutApplicants(BoPhanma_, firstColumns());
  if (!choice.students.isEmpty()) {
    searchFields_->selectNumber(int(SearchIn::Code));
    sought_->setText(choice.students.first());
  }
  LoadApplicants(kLatest, sought_->text());
}

void List::addBoxes() {
  creators_ = choiceList("cboGV", withAll(creatorItems()));
  // A reader has no entries of his own to begin with.
  if (may(Right::Edit) && !creators_->selectKey(gMaHs)) {
    creators_->addItem({.text = gHoTen, .key = gMaHs});
    creators_->selectKey(gMaHs);
  }
  searchFields_ = choiceList("cboTim", {{"Mã hồ sơ", "mahs", int(SearchIn::Code)},
                                        {"Số hồ sơ", "sohs", int(SearchIn::FileNumber)},
                                        {"Họ và tên", "HoTen", int(SearchIn::Name)}});
  searchFields_->selectKey("sohs");
  sought_ = new QLineEdit;
  sought_->setObjectName("txtTim");
  auto* find = new QPushButton("Tìm");
  addChoices({{"Người tạo:", creators_}, {"Tìm trong:", together({searchFields_, sought_, find})}});
  addChoices({{{}, status_}});

  const auto search = [this] { safely([this] { LoadApplicants(0, sought_->text().trimmed()); }); };
  connect(sought_, &QLineEdit::returnPressed, this, search);
  connect(find, &QPushButton::clicked, this, search);
  connect(creators_, &ui::ComboList::chosen, this, [this] { safely([this] { LoadApplicants(limit_); }); });
}

void List::connectGrid() {
  connect(grid_, &grid::Grid::editing, this,
          [this](int row, int, bool& allow) { allow = allow && isOwn(row); });
  connect(grid_, &grid::Grid::changing, this, [this](int row, int column, const QString& text) {
    numberBefore_ = grid_->number(row, "soHS");
    markIfUnknown(row, column, text.trimmed());
  });
  connect(grid_, &grid::Grid::changed, this,
          [this](int row, int column) { safely([&] { followEdit(row, column); }); });
  connect(grid_, &grid::Grid::changesFinished, this, [this] {
    Timer1_->start(kSaveAfter);
    safely([this] {
      checkFileNumbers();
      if (std::exchange(endReached_, false)) addApplicant();
    });
  });
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    if (endsList(row, column)) DoToolBar("new");
  });
  connect(grid_, &grid::Grid::currentChanged, this, &List::followCurrentRow);
  connect(panel_, &DetailPanel::saveWanted, this, [this] { safely([this] { savePanel(); }); });
  connect(panel_, &DetailPanel::saved, this, [this] {
    bool changed = reordered_;
    for (int row = 1; row <= grid_->rowCount(); ++row) changed |= grid_->isRowChanged(row);
    setChanged(changed);
  });
  connect(splitter_, &ui::SideSplitter::panelChanged, this, [this] {
    toolBar().setTicked("an", splitter_->isPanelShown());
    followCurrentRow();
  });
}

// --- Reading

void List::loadLatest() { LoadApplicants(kLatest); }

void List::LoadApplicants(int limit, const QString& sought) {
  if (!mayLeaveRows()) return;
  releaseReserved(reserved_);
  reserved_.clear();
  Timer1_->stop();
  limit_ = limit;
  reordered_ = false;
  ownOnly_ = keepsOwnRecords();
  grid_->setEditable(may(Right::Edit) && mayChange(BoPhanma_));
  panel_->LoadDetail({});
  const auto cohort = keepCohort(classes_);
  if (sought.isEmpty())
    list(idsOf(registeredIn(BoPhanma_, creators_->currentKey(), limit)), BoPhanma_);
  else
    list(idsOf(applicantsWith(SearchIn(searchFields_->currentNumber()), sought)), BoPhanma_.left(1));
  // The latest numbers may be other groups', so even a short list may lack some of this one.
  const QString latest = limit > 0 ? "Hồ sơ mới nhất" : "";
  const QString creator = creators_->currentKey().isEmpty() ? "" : "Người tạo: " + creators_->current().text;
  const QString part = joinFilled({latest, creator}, " - ");
  grid_->setTitle(sought.isEmpty() ? withRecordKinds(joinFilled({title_, part}, "\n"))
                                   : withListChoice(title_ + "\nTìm: " + sought));
  status_->filter();
  followCurrentRow();
}

void List::dress(int row, const sql::Row& applicant) {
  ApplicantList::dress(row, applicant);
  grid_->setRowColours(row, grid_->isRowChanged(row) ? kEdited : QColor());
  for (const RecordField& field : fields()) {
    const bool waits = fieldKind(field.kind) == FieldKind::Category && !applicant.isNull(field.name) &&
                       !GetDefaultTieuThuc(field.kind).isEmpty();
    if (!grid_->text(row, field.name).isEmpty())
      grid_->setNote(row, field.name, {});
    else if (waits && grid_->note(row, field.name).isEmpty())
      grid_->setNote(row, field.name, kUnknown);
    markIfMissing(row, field);
  }
}

/// The catalogue may lack the word. The mark goes when the cell takes it.
void List::markIfUnknown(int row, int column, const QString& word) {
  if (fieldKind(grid_->columnAt(column).tag) != FieldKind::Category || word.isEmpty() ||
      !grid_->text(row, column).isEmpty())
    return;
  grid_->setNote(row, column, kUnknown + (": " + word));
  grid_->setCellColours(row, column, kMissing);
  grid_->setRowChanged(row, true);
  setChanged(true);
}

void List::markIfMissing(int row, const RecordField& field) {
  const bool isMissing =
      grid_->text(row, field.name).isEmpty() && (field.mandatory || !grid_->note(row, field.name).isEmpty());
  grid_->setCellColours(row, field.name, isMissing ? kMissing : QColor());
}

void List::summarise() { status_->UpdateCounters(); }

// --- Typing

void List::addApplicant() {
  if (grid_->column("Hoten") == 0)
    return ShowInfoMsg("Chọn thêm thông tin đăng ký xét tuyển trong menu: \nHệ thống -> Định dạng hiển thị");
  const records::StoredStudent applicant = reserveApplicant(BoPhanma_);
  reserved_ += applicant.id;
  listToo(applicant);
  const int row = grid_->findRow(applicant.code);
  if (row == 0) return;
  grid_->setCurrentCell(row, "soHS");
  grid_->setFocus();
}

bool List::isOwn(int row) const {
  return !ownOnly_ || grid_->rowId(row) == 0 ||
         records().row(int(grid_->rowId(row)) - 1).text("NGUOITAO").trimmed() == gMaHs;
}

/// The last row has a name, and nothing behind this cell is left to type.
bool List::endsList(int row, int column) const {
  if (row != grid_->rowCount() || isLeftOut(row) || !grid_->isEditable()) return false;
  if (kindOf(BoPhanma_) != CodeKind::Class) return false;  // a major's list takes no new ones
  for (int other = 1; other <= grid_->columnCount(); ++other)
    if (grid_->visualColumn(other) > grid_->visualColumn(column) && !grid_->columnAt(other).locked)
      return false;
  return true;
}

void List::followEdit(int row, int column) {
  const QString key = grid_->columnAt(column).key;
  const auto isOpen = [&](int other) {
    return IsFieldVisible(grid_->columnAt(other).key, records::kStudentTable, grid_->rowKey(row), true);
  };
  grid_->setRowColours(row, kEdited);
  grid_->setNote(row, column, {});
  for (const RecordField& field : fields())
    if (field.name == key) markIfMissing(row, field);
  endReached_ = endReached_ || (!gClipImportActive && endsList(row, column));

  if (isField(key, {"soHS"})) {
    numbered_.insert(row, numberBefore_);
  } else if (isField(key, {"NhapHoc"}) && !gClipImportActive) {  // a file says itself what is there
    for (int other = 1; other <= grid_->columnCount(); ++other)
      if (const grid::Column& paper = grid_->columnAt(other);
          paper.kind == grid::Cell::Check && paper.key.startsWith("HSXT_", Qt::CaseInsensitive) &&
          isOpen(other))
        grid_->setChecked(row, other, grid_->isChecked(row, column));
  } else if (const int day = grid_->column("ngaynopHS"); isField(key, {"NopHS"}) && day > 0 && isOpen(day)) {
    if (!grid_->isChecked(row, column))
      grid_->setText(row, day, {});
    else if (grid_->text(row, day).isEmpty())
      grid_->setText(row, day, sys::today().toString("dd/MM/yyyy"));
  }
}

/// Once for all that one action typed or pasted. In place of a number that is taken the old one comes back.
/// If that is taken by now, too, the cell stays empty.
void List::checkFileNumbers() {
  const QMap<int, double> rows = std::exchange(numbered_, {});
  if (rows.isEmpty()) return;
  const auto keyAt = [this](int row) {
    return fileNumberKey(grid_->number(row, "soHS"), grid_->rowId(row) == 0 ? BoPhanma_ : grid_->rowKey(row));
  };
  QList<double> numbers = rows.values();
  for (const int row : rows.keys()) numbers += grid_->number(row, "soHS");
  QMultiHash<QString, FileHolder> holders = records::holdersOfFileNumbers(numbers);
  // Of an applicant in this list, the cell tells the number, not the record.
  QHash<QString, int> rowOf;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    holders.removeIf([id = storedId(row)](const auto& holder) { return holder.value().record == id; });
    if (!rows.contains(row)) rowOf.insert(keyAt(row), row);
  }
  QStringList faults;
  const auto isTaken = [&](int row) {
    return grid_->number(row, "soHS") > 0 && (rowOf.contains(keyAt(row)) || holders.contains(keyAt(row)));
  };
  for (const auto& [row, before] : rows.asKeyValueRange()) {
    if (isTaken(row)) {
      const int other = rowOf.value(keyAt(row));
      faults += other == 0
                    ? whyTaken(grid_->number(row, "soHS"), holders.value(keyAt(row)))
                    : QString("Trùng số hồ sơ: %1\n Dòng: %2").arg(grid_->text(row, "soHS")).arg(other);
      grid_->setNumber(row, "soHS", before);
      if (before == 0 || isTaken(row)) grid_->setText(row, "soHS", {});
    }
    rowOf.insert(keyAt(row), row);
    showPackage(row);
  }
  faults.removeDuplicates();
  const QString text = faults.mid(0, kFaultsShown).join('\n');
  if (!text.isEmpty() && !grid::Grid::refuse(text)) ShowInfoMsg(text);
}

// --- Saving

void List::tellUnstored(const QString& lines) { ShowErrorMsg(lines); }

bool List::save() {
  Timer1_->stop();
  // A new applicant's name stands in the list, so his row is stored first, and without a name it waits.
  const auto waitingRow = [this] {
    return panel_->isReserved() && panel_->hasChanges() ? grid_->findRow(panel_->applicant()) : 0;
  };
  if (const int row = waitingRow())
    grid_->setRowChanged(row, true);
  else
    panel_->SaveDetail();
  if (!mayReplaceFileNumbers()) return false;
  const bool complete = PersonList::save();
  if (isGivenUp()) return false;
  reordered_ = false;
  if (const int row = waitingRow()) {
    if (isLeftOut(row)) return false;
    setChanged(true);
    panel_->SaveDetail();
  }
  if (splitter_->isPanelShown()) panel_->LoadDetail(currentCode());
  return complete;
}

/// Whether nothing in the panel waits any more.
bool List::savePanel() {
  if (panel_->isReserved())
    save();
  else
    panel_->SaveDetail();
  return !panel_->hasChanges();
}

bool List::mayReplaceFileNumbers() const {
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowId(row) == 0 || isLeftOut(row)) continue;
    const double stored = records().row(int(grid_->rowId(row)) - 1).number("sohs");
    if (stored > 0 && stored != grid_->number(row, "soHS") &&
        !AskLoss(QString("Dòng <<%1>> đã tồn tại hồ sơ số: %2\n\nBạn có muốn lưu đè không?")
                     .arg(row)
                     .arg(sys::formatNumber(stored, "00000"))))
      return false;
  }
  return true;
}

/// Null takes the usual item, and an empty text stays for a word that the catalogue lacks.
void List::storeEdits(const records::Edits& edits) {
  for (int row = 1; row <= grid_->rowCount(); ++row)
    for (const RecordField& field : fields()) {
      const int record = edits.lines[row - 1];
      if (record < 0 || fieldKind(field.kind) != FieldKind::Category ||
          !grid_->text(row, field.name).isEmpty())
        continue;
      const bool isUnknown = !grid_->note(row, field.name).isEmpty();
      if (isUnknown || edits.now.isAdded(record) || edits.changed(record, field.name))
        edits.now.set(record, field.name, isUnknown ? sql::Value(QString()) : sql::Value());
    }
  saveApplicants(BoPhanma_, edits, reordered_ ? records::Order::Store : records::Order::Leave);
}

void List::saveUnasked() {
  // Not under the user's hands, nor behind a box that an action of this list may be waiting in.
  const QWidget* focus = QApplication::focusWidget();
  const auto* list = qobject_cast<const grid::Grid*>(focus);
  const bool typing = focus && splitter_->isAncestorOf(focus) && (!list || list->isCellOpen());
  if (typing || QApplication::activeModalWidget() || QApplication::activePopupWidget())
    return Timer1_->start(kTryAgainAfter);
  if (hasChanges()) safely([this] { save(); });
}

/// Only imported rows lack a code, and a code is nobody's until its record is stored.
void List::MakeApplicantCodes() {
  if (!unsavedCodes().isEmpty()) save();
}

void List::closeEvent(QCloseEvent* event) {
  ApplicantList::closeEvent(event);
  if (event->isAccepted()) safely([this] { releaseReserved(reserved_); });
}

// --- The other tools

void List::deleteSelected() {
  const QList<int> rows = chosenRows(*grid_);
  if (!AskLoss("Chắc chắn xóa All hồ sơ đang chọn?" + RowNames(*grid_, rows, "Hoten") +
               QString("\n(%1 hồ sơ)").arg(rows.size())))
    return;
  const QStringList refused = deleteSelectedStudents();
  summarise();
  if (!refused.isEmpty()) ShowErrorMsg(refused.mid(0, kFaultsShown).join('\n'));
}

void List::moveApplicantUp() {
  moveUp();
  reordered_ = true;
}

void List::moveApplicantDown() {
  moveDown();
  reordered_ = true;
}

void List::sortApplicants() {
  sortByName();
  reordered_ = true;
}

void List::importApplicants() {
  requireGroup(BoPhanma_);
  importPeople([this] {
    creators_->selectKey({});
    loadAll();
  });
}

void List::moveClipboardHere() {
  requireGroup(BoPhanma_);
  if (moveClipboardInto(BoPhanma_, kRegistrationCommand)) loadLatest();
}

void List::togglePanel() {
  splitter_->setPanelShown(!splitter_->isPanelShown());
  toolBar().setTicked("an", splitter_->isPanelShown());
  followCurrentRow();
}

void List::followCurrentRow() {
  if (!splitter_->isPanelShown() || panel_->applicant() == currentCode()) return;
  bool leaves = false;
  safely([&] {
    panel_->letGoOfWhoIsGone();
    leaves = AskSaveChanges(panel_->hasChanges(), [this] { return savePanel(); });
  });
  if (leaves)
    safely([this] { panel_->LoadDetail(currentCode()); });
  else if (const int row = grid_->findRow(panel_->applicant()))
    grid_->setCurrentCell(row, grid_->currentColumn());
}
