#include "windows/admissions/selectionlist.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

#include "reportlib/core/clsreport.h"
#include "rules/admissions/noticelayout.h"
#include "rules/common/codes.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/session.h"
#include "rules/common/texts/texts.h"
#include "system/numberformat.h"
#include "widgets/dialogs.h"
#include "windows/admissions/selectionsettings.h"
#include "windows/printing/showreport.h"
#include "windows/shared/students/clipmoves.h"

using namespace admissions;
using grid::Cell, grid::Locked, grid::Format, grid::Tag, grid::Names, grid::RowName;
using List = udeListHoSoSV_XT;

namespace {

constexpr int kRowsNamed = 12;

/// Those without a caption have the field dictionary's.
// clang-format off
const QList<grid::Column> kColumns = {
    {"Hoten",       "Họ Tên",        160, Cell::Text,   Locked, Names(RowName::Title)},
    {"ngaysinh",    "Ngày sinh",     80,  Cell::Text,   Locked, grid::Centred},
    {"Gioitinh",    "Giới tính",     45,  Cell::Check,  Locked, Tag("11"), grid::Words("Nam/Nữ")},
    {"diachi",      "",              420, Cell::Text,   Locked},
    {"mobile",      "Điện thoại DĐ", 90,  Cell::Text,   Locked},
    {"hsxt_BangTN", "",              80,  Cell::Check,  Locked, Tag("11")},
    {"hsxt_CNTN",   "",              80,  Cell::Check,  Locked, Tag("11")},
    {"TuyenThang",  "",              50,  Cell::Check,  Locked, Tag("11")},
    {"lydoTT",      "",              90,  Cell::List,   Locked, Tag("LT")},
    {"nhaphoc",     "Nhập học",      50,  Cell::Check,  Locked, Tag("11")},
    {"trungtuyen",  "Trúng tuyển",   50,  Cell::Check,  Tag("11")},
    {"SBD",         "SBD",           60,  Cell::Text,   Locked, Names(RowName::Number)},
    {"DIEM1",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEM2",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEM3",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEM4",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEM5",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEM6",       "",              48,  Cell::Number, Format("0.0")},
    {"DIEMTONG",    "Tổng điểm",     52,  Cell::Number, Format("0.0"), grid::Back(255, 224, 192)},
    {"SOGIAYBAO",   "Số giấy báo",   100, Cell::Text,   Locked},
};
// clang-format on

const QColor kEdited(128, 255, 128);

QLineEdit* textBox(const char* name, int characters, const QString& tip = {}) {
  auto* box = new QLineEdit;
  box->setObjectName(name);
  box->setToolTip(tip);
  box->setFixedWidth(box->fontMetrics().averageCharWidth() * characters);
  return box;
}

}  // namespace

// clang-format off
const ToolOf<List> List::kTools[] = {
    {"refresh",    "Danh sách xét tuyển",                          "refresh",  Right::None,  &List::LoadSelectionList},
    {"xettuyen",   "Tuỳ biến xét tuyển",                           "settings", Right::Edit,  &List::chooseConditions, true},
    {"ttuyen",     "Cập nhật trúng tuyển",                         "check",    Right::Edit,  &List::admitShown, true},
    {"save",       "Lưu danh sách hồ sơ",                          "save",     Right::Edit,  &List::saveList, true},
    {"up",         "Chuyển vị trí hồ sơ lên trên",                 "up",       Right::Edit,  &List::moveUp, true},
    {"down",       "Chuyển vị trí hồ sơ xuống dưới",               "down",     Right::Edit,  &List::moveDown},
    {"sort",       "Sắp xếp thứ tự họ tên theo bảng chữ cái",      "sort",     Right::Edit,  &List::sortByName},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",                     "user",     Right::Print, &List::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard",              "users",    Right::Print, &List::clipAll},
    {"clipmove",   "Chuyển hồ sơ trong Clipboard vào bộ phận này", "swap",     Right::Edit,  &List::moveClipboardHere},
    {"taosogb",    "Phát sinh số giấy báo",                        "mark",     Right::Edit,  &List::GenerateNoticeNumbers, true},
    {"inthi",      "In danh sách thi ",                            "exam",     Right::Print, &List::printExamList, true},
    {"intt",       "In giấy báo trúng tuyển",                      "mail",     Right::Print, &List::PrintAdmissionNotices},
    {"inmau",      "In các loại Mẫu biểu",                         "word",     Right::Print, &List::openPrintCentre},
    {"in",         "In danh sách",                                 "print",    Right::Print, &List::print, true},
    {"phanlop",    "Xếp lớp tự động",                              "class",    Right::Edit,  &List::allocate, true},
    {"xeplop",     "Chuyển vào lớp chính thức",                    "right",    Right::Edit,  &List::moveClipboardIntoClass, true},
    {"clip",       "Danh sách Clipboard",                          "paste",    Right::None,  &List::ShowClipboardInList, true},
    {"excel",      "Cập nhật dữ liệu từ Windows Clipboard",        "excel",    Right::Print | Right::Edit, &List::importCells, true},
};
// clang-format on

List::udeListHoSoSV_XT(const TreeChoice& choice)
    : ApplicantList("Danh sách xét tuyển", GetRight(kSelectionCommand), "udehososvXT", Fields::None),
      BoPhanma_(choice.code),
      admitted_("bmCheck1", "bmCheck2", "Trúng tuyển"),
      paidFee_("bmCheck5", "bmCheck6", "nộp lệ phí"),
      paidTuition_("bmCheck7", "bmCheck8", "nộp học phí Đ1"),
      formulaBox_(textBox("txtCongThuc", 48, kUsualFormula)),
      scoreBox_(textBox("txtDiem", 8, "Điểm xét")),
      searchBox_(textBox("txtTim", 18)),
      signs_(choiceList("cboDK", {{""}, {">"}, {">="}, {"<"}, {"<="}, {"="}})),
      searchFields_(choiceList("cboTim", {{"Số hồ sơ", "sohs"}, {"Họ và tên", "HoTen"}})) {
  setTools(kTools);
  addBoxes();
  BuildSelectionGrid();
  connect(grid_, &grid::Grid::changed, this,
          [this](int row, int column) { grid_->setCellColours(row, column, kEdited); });
  LoadSelectionList();
}

void List::addBoxes() {
  auto *byScore = new QPushButton("Lọc hồ sơ"), *find = new QPushButton("Tìm");
  formulaBox_->setReadOnly(!may(Right::Edit));
  formulaBox_->setPlaceholderText("Công thức tính điểm tổng để xét tuyển");
  addChoices(
      {{"Công thức tính điểm tổng:", formulaBox_}, {"Điểm tổng:", together({signs_, scoreBox_, byScore})}});
  addChoices({{{}, together({admitted_.widget(), paidFee_.widget(), paidTuition_.widget()})},
              {"Tìm trong:", searchFields_},
              {"Giá trị:", together({searchBox_, find})}});

  const auto run = [this](void (List::*action)()) {
    return [this, action] { safely([&] { (this->*action)(); }); };
  };
  connect(formulaBox_, &QLineEdit::editingFinished, this, run(&List::takeFormula));
  connect(scoreBox_, &QLineEdit::returnPressed, this, run(&List::FilterByScore));
  connect(byScore, &QPushButton::clicked, this, run(&List::FilterByScore));
  connect(searchBox_, &QLineEdit::returnPressed, this, run(&List::SearchSelectionList));
  connect(find, &QPushButton::clicked, this, run(&List::SearchSelectionList));
  for (const TickPair* pair : {&admitted_, &paidFee_, &paidTuition_})
    for (QCheckBox* box : {pair->yes, pair->no}) {
      box->setChecked(true);
      connect(box, &QCheckBox::toggled, this,
              run(pair == &admitted_ ? &List::LoadSelectionList : &List::filter));
    }
}

void List::BuildSelectionGrid() {
  const QList<RecordField> dictionary = recordFields(records::kStudentTable);
  QList<grid::Column> columns = firstColumns();
  columns.last().locked = true;
  columns.last().names = RowName::Code;
  for (grid::Column& column : columns)
    if (column.names != RowName::None) column.names = RowName::Code;  // nobody is entered here
  for (grid::Column column : kColumns) {
    for (const RecordField& field : dictionary)
      if (column.caption.isEmpty() && field.name.compare(column.key, Qt::CaseInsensitive) == 0)
        column.caption = field.caption;
    columns += column;
  }
  layOutApplicants(BoPhanma_, columns);
}

// --- Reading

void List::LoadSelectionList() {
  takeFormula();
  if (!mayLeaveRows()) return;
  listAnew(idsOf(candidatesIn(BoPhanma_, admitted_.lets(true), admitted_.lets(false))), false);
}

void List::ShowClipboardInList() {
  takeFormula();
  if (!mayLeaveRows()) return;
  listAnew(idsOfCodes(clippedStudents()), true);
  int place = 0;
  for (const QString& code : std::as_const(gClipSV))
    if (const int row = grid_->findRow(code); row > place && row != ++place) grid_->swapRows(row, place);
  grid_->numberRows();
}

void List::listAnew(const RecordIds& ids, bool ofClipboard) {
  ofClipboard_ = ofClipboard;
  title_ = ofClipboard ? GetTenNganh(BoPhanma_) : withRecordKinds(GetTenNganh(BoPhanma_));
  followResults([this] { judgeAnew(); }, Reading::AroundTyped);
  showEverybody();
  totalsAsRead_.clear();
  showFormula(ScoreFormula::stored());
  grid_->setEditable(may(Right::Edit));
  list(ids, ofClipboard ? QString() : BoPhanma_);
  filter();
}

void List::dress(int row, const sql::Row& applicant) {
  ApplicantList::dress(row, applicant);
  if (const qint64 id = applicant["ID"].integer(); !totalsAsRead_.contains(id))
    totalsAsRead_[id] = applicant.number("DiemTong");
  grid_->setText(row, "SOGIAYBAO",
                 applicant.flag("SoGiayBao")
                     ? applicant.text("SoGiayBao") + '/' + GetTieuThuc(applicant.text("NhomSoGB"))
                     : QString());
  if (grid_->isRowChanged(row)) return;
  for (int column = grid_->column("trungtuyen"); column <= grid_->column("DIEMTONG"); ++column)
    if (grid_->cellBack(row, column) == kEdited) grid_->setCellColours(row, column, {});
}

// --- Scores and filters

/// With a faulty one the list shows the stored totals, and the formula can be mended here.
void List::showFormula(const QString& stored) {
  storedFormula_ = stored;
  formula_ = ScoreFormula();
  formulaBox_->setText(stored);
  safely([&] { formula_ = ScoreFormula(stored); });
}

/// A colleague may have changed it, and all totals come from one.
void List::followFormula() {
  const QString stored = ScoreFormula::stored();
  if (stored == storedFormula_) return;
  showFormula(stored);
  summarise();
}

/// The school's formula changes only when the user has changed it here.
void List::takeFormula() {
  if (!formulaBox_->isModified()) return followFormula();
  formulaBox_->setModified(false);
  const QString typed = formulaBox_->text();
  if (typed == formula_.text()) return followFormula();
  const ScoreFormula formula(typed);
  try {
    formula.store(storedFormula_);
  } catch (const Overtaken&) {
    followFormula();
    throw;
  }
  storedFormula_ = typed;
  formula_ = formula;
  summarise();
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->number(row, "DIEMTONG") != storedTotal(row)) grid_->setRowChanged(row, true);
  setChanged(grid_->rowCount() > 0);
}

void List::summarise() {
  if (grid_->columnAt("DIEMTONG").formula != formula_.text())
    grid_->changeColumn("DIEMTONG", [this](grid::Column& total) { total.formula = formula_.text(); });
  if (formula_.isEmpty()) return;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (saves_ && !grid_->isRowChanged(row)) {
      grid_->setNumber(row, "DIEMTONG", storedTotal(row));
      continue;
    }
    double total = totalsAsRead_.value(storedId(row));
    QString fault;
    try {
      total = formula_.total(
          [&](const QString& score) { return score == "DIEMTONG" ? total : grid_->number(row, score); });
    } catch (const grades::FormulaError& error) {
      fault = error.message();
    }
    grid_->setNumber(row, "DIEMTONG", total);
    grid_->setNote(row, "DIEMTONG", fault);
  }
}

void List::filter() {
  const auto lets = [](const TickPair& pair, double paid) { return paid >= 0 && pair.lets(paid > 0); };
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const QString code = grid_->rowKey(row);
    grid_->setRowVisible(row, (ofClipboard_ || (lets(paidTuition_, grid_->number(row, "_HP")) &&
                                                lets(paidFee_, grid_->number(row, "_LP")))) &&
                                  !failedScore_.contains(code) && !failedSearch_.contains(code) &&
                                  !failedConditions_.contains(code));
  }
  grid_->numberRows();
  const bool shut =
      std::ranges::any_of(std::array{&admitted_, &paidFee_, &paidTuition_},
                          [](const TickPair* pair) { return !pair->lets(true) && !pair->lets(false); });
  grid_->setTitle(shut && !ofClipboard_ ? "Đánh dấu ít nhất một ô trong mỗi cặp Đã/Chưa ở trên để xem hồ sơ"
                                        : title_);
  noteFiltered(*grid_);
}

/// Whom score and conditions rule out, by what the list shows now.
void List::judge() {
  failedScore_ = failedConditions_ = {};
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!compares(grid_->number(row, "DIEMTONG"), scoreSign_, scoreLimit_))
      failedScore_ += grid_->rowKey(row);
  for (const ColumnRules& conditions : std::as_const(conditions_))
    failedConditions_ += failing(*grid_, conditions);
}

void List::judgeAnew() {
  if (!formulaBox_->isModified()) followFormula();
  if (hasReturned() && !ofClipboard_)
    include(idsOf(candidatesIn(BoPhanma_, admitted_.lets(true), admitted_.lets(false))));
  follow();
  judge();
  search();
  filter();
}

void List::showEverybody() {
  scoreSign_.clear();
  sought_.clear();
  conditions_.clear();
  failedScore_ = failedSearch_ = failedConditions_ = {};
}

void List::FilterByScore() {
  takeFormula();
  const QString sign = signs_->current().text;
  const std::optional<double> limit = sys::parseNumber(scoreBox_->text());
  if (!sign.isEmpty() && !limit) throw Refusal("Điểm xét phải là một số.");
  scoreSign_ = sign;
  scoreLimit_ = limit.value_or(0);
  judge();
  filter();
}

void List::SearchSelectionList() {
  sought_ = StripAccents(searchBox_->text());
  soughtIn_ = searchFields_->currentKey();
  search();
  filter();
}

void List::search() {
  failedSearch_.clear();
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!StripAccents(grid_->shownText(row, soughtIn_)).contains(sought_, Qt::CaseInsensitive))
      failedSearch_ += grid_->rowKey(row);
}

void List::chooseConditions() {
  takeFormula();
  ts_Xettrungtuyen settings(*grid_, this);
  connect(&settings, &ts_Xettrungtuyen::conditionsChosen, this, [this](const ColumnRules& conditions) {
    conditions_ += conditions;
    judge();
    filter();
  });
  connect(&settings, &ts_Xettrungtuyen::reset, this, [this] {
    showEverybody();
    filter();
  });
  ui::dialogs().run(settings);
}

// --- Admitting

void List::admitShown() {
  QList<grid::Grid::Edit> ticks;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row) && !grid_->isChecked(row, "trungtuyen"))
      ticks.append({row, "trungtuyen", "1"});
  grid_->editCells(ticks);
  if (const qsizetype others = admittedUnseen())
    ShowInfoMsg(QString("%1 hồ sơ không hiện ở đây vẫn trúng tuyển từ trước.").arg(others));
}

/// Conditions may have been others when they were admitted.
qsizetype List::admittedUnseen() const {
  const RecordIds stored = ofClipboard_ ? RecordIds() : idsOf(candidatesIn(BoPhanma_, true, false));
  QSet<qint64> unseen(stored.begin(), stored.end());
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->isRowVisible(row) && grid_->isChecked(row, "trungtuyen"))
      unseen += storedId(row);
    else
      unseen -= storedId(row);
  return unseen.size();
}

/// New applicants are entered in the registration list.
bool List::isLeftOut(int row) const { return grid_->rowId(row) == 0; }

double List::storedTotal(int row) const {
  return grid_->rowId(row) == 0 ? 0 : records().row(int(grid_->rowId(row)) - 1).number("DiemTong");
}

/// Of applicants that nobody has changed, the stored total stays: the intake may be an old one, with another
/// formula.
bool List::save() {
  takeFormula();
  QStringList passedOver;
  {
    saves_ = true;
    const auto showTotals = qScopeGuard([this] {
      saves_ = false;
      summarise();
    });
    summarise();
    for (int row = 1; row <= grid_->rowCount(); ++row) {
      if (!isLeftOut(row) || !grid_->isRowChanged(row)) continue;
      passedOver += QString("Dòng %1: hồ sơ mới phải nhập ở Danh sách đăng ký.").arg(row);
      grid_->setRowChanged(row, false);
    }
    PersonList::save();
  }
  if (!passedOver.isEmpty()) ShowInfoMsg(passedOver.mid(0, kRowsNamed).join('\n'));
  return true;
}

/// Notices tell the stored totals, so those that the list shows have to be the same. False when they are not
/// to be stored.
bool List::storeTotals(const QList<int>& rows) {
  QList<int> differing = rows;
  differing.removeIf(
      [this](int row) { return isLeftOut(row) || grid_->number(row, "DIEMTONG") == storedTotal(row); });
  if (!differing.isEmpty()) {
    if (!grid_->isEditable())
      throw Refusal("Tổng điểm trong danh sách khác với tổng điểm đã lưu, và bạn không có quyền lưu.");
    if (!AskYesNo(QString("Tổng điểm của %1 hồ sơ khác với tổng điểm đã lưu.\nLưu tổng điểm đang hiện không?")
                      .arg(differing.size())))
      return false;
    for (const int row : std::as_const(differing)) grid_->setRowChanged(row, true);
    setChanged(true);
  }
  if (hasChanges()) save();
  return true;
}

void List::storeEdits(const records::Edits& edits) { saveSelection(edits); }

void List::GenerateNoticeNumbers() {
  takeFormula();
  QList<int> rows;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!isLeftOut(row)) rows += row;
  if (!storeTotals(rows)) return;
  RecordIds applicants;
  for (const int row : std::as_const(rows)) applicants += storedId(row);
  admissions::GenerateNoticeNumbers(applicants);
  follow();
}

void List::PrintAdmissionNotices() {
  const int layout = noticeTemplateOf(BoPhanma_);
  if (layout <= 0) throw Refusal("Chưa xác định được mẫu Giấy báo trúng tuyển");
  const QStringList applicants = selectedCodes();
  if (applicants.isEmpty()) return ShowInfoMsg("Chọn hồ sơ cần in trong danh sách trước.");
  if (!storeTotals(grid_->selectedRows())) return;
  const std::optional<bool> preview =
      applicants.size() == 1 ? AskYesNoOrCancel("Xem mẫu in?") : std::optional(false);
  if (!preview) return;
  const Printout notices = gReport().InGiayBaoTrungTuyen(applicants.join(','), noticeKey(layout), !*preview);
  if (*preview)
    ShowPrintout(notices, loadNoticeLayout(noticeKey(layout)).name);
  else if (!notices.remarks.isEmpty())
    ShowInfoMsg(notices.remarks.join('\n'));
}

// --- Moves

void List::moveClipboardHere() {
  if (moveClipboardInto(BoPhanma_, kSelectionCommand)) LoadSelectionList();
}

void List::moveClipboardIntoClass() {
  const TreeChoice target = currentChoice();
  if (target.kind != "lo" || isApplicant(target.code))
    throw Refusal("Chọn một lớp chính thức trong cây trước.");
  if (mayLeaveRows()) AddToClipboardList(target.code, kSelectionCommand);
}

void List::allocate() {
  if (mayLeaveRows()) runCommand("udePhanLop", {.students = shownCodes()});
}
