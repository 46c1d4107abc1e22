#include "windows/transcripts/transcriptframe.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include "grid/listing.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/classtexts.h"
#include "windows/base/gridhelpers.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/transcripts/decisionpanel.h"
#include "windows/transcripts/periodlist.h"
#include "windows/transcripts/reviewoptions.h"

namespace transcripts {
namespace {

constexpr int kArchived = 9999;  ///< behind the note of a student, for `ThongKeXepLoai`
const QString kNoHeader = "NOHEADER";

}  // namespace

TranscriptFrame::TranscriptFrame(const QString& caption, QString command, Sheet sheet,
                                 const QString& classCode)
    : StudentListWindow(caption, GetRight(command)),
      command_(std::move(command)),
      sheet_(sheet),
      class_(classCode),
      regulation_(sheetRegulation(classCode, sheet)),
      withMarks_(makeBox("bmCheck2", "Xem chi tiết các môn học")),
      countConduct_(makeBox("bmCheck3", "Thống kê rèn luyện")),
      countGraduation_(makeBox("bmCheck1", "Thống kê tốt nghiệp")),
      countStudying_(makeBox("bmCheck5", "Thống kê đang theo học")),
      cboHK_(makeList("cboHK", [this] { choosePeriod(); })),
      txtMaSV_(new QLineEdit),
      heading_(new QLabel),
      decisions_(new DecisionPanel) {
  txtMaSV_->setObjectName("txtMaSV");
  txtMaSV_->setClearButtonEnabled(true);
  txtMaSV_->setFixedWidth(fontMetrics().horizontalAdvance(QString(kStudentCode + 6, u'0')));
  QFont bold = font();
  bold.setBold(true);
  heading_->setFont(bold);
  addChoices({{"Học kỳ:", cboHK_},
              {GetMaSVCaption(), txtMaSV_},
              {{}, withMarks_},
              {{}, countConduct_},
              {{}, countGraduation_},
              {{}, countStudying_},
              {{}, heading_}});
  withMarks_->setChecked(true);
  withMarks_->setVisible(sheet != Sheet::Yearly);
  countGraduation_->setVisible(sheet != Sheet::Yearly);
  countStudying_->setVisible(sheet == Sheet::Restudy);

  auto* content = new QWidget;
  auto* column = new QVBoxLayout(content);
  column->setContentsMargins({});
  column->addWidget(decisions_);
  column->addWidget(grid_, 1);
  content->setFocusProxy(cboHK_);
  setContent(content);
  decisions_->hide();

  connect(txtMaSV_, &QLineEdit::returnPressed, this, [this] { DoToolBar("load"); });
  connect(decisions_, &DecisionPanel::groupChosen, this,
          [this] { filterBy("group", [this] { filterByResult(); }); });
  connect(decisions_, &DecisionPanel::applied, this, [this] { press([this] { archiveGroup(); }); });
}

void TranscriptFrame::Malop(const QString& classCode) {
  class_ = classCode;
  regulation_ = sheetRegulation(classCode, sheet_);
  cboHK_->setItems(sheet_ == Sheet::Yearly ? yearsOnly(classCode) : termsAndYears(classCode));
  shownPeriod_ = -1;
  listing_ = {.classCode = classCode};
  review_ = {};
  txtMaSV_->clear();
  heading_->clear();
  decisions_->hide();
  layOut({}, {});
  followResults({});
  grid_->setTitle(classTitle(classCode));
  if (chooseLatestPeriod(*cboHK_, classCode)) safely([this] { choosePeriod(); });
}

// --- Tools -----------------------------------------------------------------------------------------------

void TranscriptFrame::addReading(const QString& key, const QString& caption, const char* icon,
                                 std::function<void()> run, bool separatorBefore, ui::Tool::Kind kind) {
  addTool({.kind = kind, .key = key, .caption = caption, .icon = icon}, readingRight(), std::move(run),
          separatorBefore);
}

void TranscriptFrame::finishTools() {
  const int reading = readingRight();
  // clang-format off
  const ToolOf<TranscriptFrame> tools[] = {
      {"chuyen",     "Lọc/Chuyển vào hồ sơ lưu",        "folder",  Right::Edit,  &TranscriptFrame::showDecisions, true},
      {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &TranscriptFrame::clipSelected,  true},
      {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &TranscriptFrame::clipAll},
      {"an",         "Ẩn dòng đã chọn",                 "eye-off", reading,      &TranscriptFrame::hideRows,      true},
      {"hien",       "Hiện tất cả các dòng",            "eye",     reading,      &TranscriptFrame::showRows},
      {"in",         "Thống kê và In bảng điểm",        "print",   Right::Print, &TranscriptFrame::printList,     true},
  };
  // clang-format on
  setTools(tools);
  if (by22() || sheet_ == Sheet::Transcript)
    addTool({.key = "tchon", .caption = "Tuỳ chọn xét kết quả học tập", .icon = "settings"}, Right::Edit,
            [this] { udeBangDiemToanKhoa_op::open(*this, command_); });
  addTool({.key = "H", .caption = "Trợ giúp", .icon = "help"}, Right::None, [this] { showHelp(); });
  showTools();
}

void TranscriptFrame::offer(const QString& tool, bool offered) {
  toolBar().setEnabled(tool, offered);
  toolBar().setVisible(tool, offered);
}

// --- Reading ---------------------------------------------------------------------------------------------

std::optional<Period> TranscriptFrame::chosenPeriod() const { return periodIn(*cboHK_); }

/// The list never shows another period than the chosen one.
void TranscriptFrame::choosePeriod() {
  const int chosen = cboHK_->currentIndex();
  cboHK_->setCurrentIndex(shownPeriod_);
  if (!mayLeaveRows()) return;
  cboHK_->setCurrentIndex(shownPeriod_ = chosen);
  grid_->clear();
  followResults({});
  grid_->setTitle(classTitle(class_));
  heading_->clear();
  decisions_->hide();
  periodChanged();
  if (!may(readingRight())) return heading_->setText("Bạn không có quyền xem.");
  const bool leafing = cboHK_->hasFocus();
  LoaddiemTHCN();
  if (leafing) cboHK_->setFocus();
}

void TranscriptFrame::periodChanged() { offer("chuyen", !isTerm(*chosenPeriod())); }

void TranscriptFrame::filterBy(const QString& name, const std::function<void()>& filter) {
  filter();
  filters_.removeIf([&](const auto& other) { return other.first == name; });
  filters_.append({name, filter});
}

Listing TranscriptFrame::chosenStudents() const {
  const QString typed = txtMaSV_->text().trimmed(), known = GetMaHsBySV(typed);
  const TreeChoice node = currentChoice();
  return {.classCode = class_,
          .student = known.isEmpty() ? typed : known,
          .wholeMajor = node.kind == "ng" && node.code == class_.left(kMajorCode)};
}

bool TranscriptFrame::beginReading(Goal goal, const QString& heading, const std::function<void()>& again) {
  const std::optional<Period> period = chosenPeriod();
  if (!period) throw Refusal(sheet_ == Sheet::Yearly ? "Phải chọn năm học" : "Phải chọn học kỳ");
  requireMarkTable(class_, kNoMarkTable);
  if (!mayLeaveRows()) return false;

  const bool anew = isReadingAnew();
  const Listing listing = anew ? listing_ : chosenStudents();
  const QList<ListedStudent> students = studentsOnSheet(listing);
  if (students.isEmpty() && !anew && !listing.student.isEmpty()) throw Refusal("Không tìm thấy học viên này");
  if (!anew) filters_.clear();
  followResults([this, again] {
    again();
    for (const auto& [name, filter] : std::as_const(filters_)) filter();
  });
  book_ = grades::loadMarks(codesOf(students));
  grid_->clear();
  students_ = students;
  listing_ = listing;
  review_ = {sheet_, regulation_, *period, goal};
  heading_->setText(heading);
  if (!anew) decisions_->offerGroups(review_);
  return true;
}

void TranscriptFrame::setUpList(const QString& layoutName, const QList<grid::Column>& columns,
                                int headingRows) {
  layOut(layoutName, columns);
  grid_->setFrozen(headingRows, grid_->column("hoten"));

  const bool ofMajor = listing_.wholeMajor && listing_.student.isEmpty();
  const QString shownClass = students_.size() == 1 ? students_[0].code.left(kClassCode) : class_;
  const QString period = ofMajor ? cboHK_->current().text : periodTitle(review_.period, shownClass);
  const QString whose = ofMajor ? "Ngành: " + GetTenNganh(class_) : classTitle(shownClass);
  grid_->setTitle(period.isEmpty() ? whose : period + " - " + whose);
  grid_->setPrintInfo(
      ofMajor ? QString() : JoinLayoutValues(shownClass, {}, period.isEmpty() ? "Toàn khóa học" : period));
}

int TranscriptFrame::addStudentRow(const ListedStudent& student) {
  const int row = addStudent(student);
  grid_->setText(row, "noiSinh", GetTenDiaPhuong(student.birthplace));
  return row;
}

void TranscriptFrame::noteArchived(int row, const ListedStudent& student) {
  if (!student.archived) return;
  grid_->setText(row, "GhiChu", GetTieuThuc(student.archiveReason));
  grid_->setNumber(row, "GhiChu", kArchived);
}

void TranscriptFrame::finishReading() {
  renumber();
  offer("chuyen", !isTerm(review_.period) && grid_->column("ketqua") > 0);
  if (grid_->column("ketqua") == 0) decisions_->hide();
  grid_->setFocus();
}

// --- Results and the archive -----------------------------------------------------------------------------

Outcome TranscriptFrame::outcomeAt(int row) const {
  const grades::StudentMarks* student = book_.find(studentAt(row));
  return student ? outcomeOf(grid_->text(row, "ketqua"), student->options()) : Outcome::None;
}

void TranscriptFrame::showDecisions() {
  if (!chosenPeriod()) return;
  if (grid_->rowCount() == 0) LoaddiemTHCN();
  if (grid_->column("ketqua") == 0) return;
  decisions_->show();
  decisions_->setFocus();
}

void TranscriptFrame::filterByResult() {
  const Outcome group = decisions_->group();
  showOnly([&](int row) { return group == Outcome::None || outcomeAt(row) == group; });
}

/// Only those of the chosen group go, whoever else was made visible meanwhile.
void TranscriptFrame::archiveGroup() {
  Decision decision = decisions_->decision();
  decision.period = review_.period;
  decision.history =
      (sheet_ == Sheet::Transcript && !by22() ? "Chuyển nhóm: " : "") + GetTieuThuc(decision.reason);
  QList<int> rows;
  for (const QString& student : shownStudents())
    if (const int row = grid_->findRow(student);
        outcomeAt(row) == decisions_->group() && !GetHoSoSV(student).archived)
      rows << row;
  const QStringList students = rowKeys(*grid_, rows);
  const QString group = "<<" + decisions_->groupName() + ">>";
  if (students.isEmpty())
    throw Refusal("Không có sinh viên đang học nào trong nhóm " + group + '.' +
                  grades::openNote(grades::openClasses(book_, review_.period)));
  if (!AskYesNo(QString("Chắc chắn chuyển các sinh viên %1 sang danh sách ngừng học? (%2 sinh viên)")
                    .arg(group)
                    .arg(students.size()) +
                RowNames(*grid_, rows, "hoten")))
    return;
  const int moved = archiveByDecision(students, decision, command_);
  WriteAudit(QString("%1 -> Chuyển %2 sinh viên %3 vào hồ sơ lưu").arg(windowTitle()).arg(moved).arg(group));
  // The list is read anew before it is printed, and has them as archived ones then.
  grid::Grid::keepPlaces([&] {
    for (const int row : std::as_const(rows)) grid_->setRowVisible(row, false);
  });
  renumber();
}

// --- On any list -----------------------------------------------------------------------------------------

void TranscriptFrame::hideRows() {
  const QList<int> selected = chosenRows(*grid_);
  const grid::Grid::Loading loading(*grid_);
  if (sheet_ == Sheet::Yearly) showRows();
  for (const int row : selected) grid_->setRowVisible(row, false);
  renumber();
}

void TranscriptFrame::showRows() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, true);
  renumber();
}

void TranscriptFrame::printList() {
  if (grid_->rowCount() == 0) throw Refusal("Đọc bảng điểm trước khi in.");
  const bool bare = grid_->printInfo() == kNoHeader;
  ShowReport(*grid_, {.TenBaoCao = bare ? heading_->text() : QString(),
                      .usualTitle = heading_->text(),
                      .rptHeaderCenter = grid_->title(),
                      .Ntext = statistics()});
}

QStringList TranscriptFrame::studentsOfColumn(bool onlyFilled) const {
  const int column = grid_->currentColumn();
  if (column < 1) throw Refusal("Chọn học phần để in danh sách thi lại");
  QStringList students = shownStudents();
  if (onlyFilled)
    students.removeIf(
        [&](const QString& student) { return grid_->text(grid_->findRow(student), column).isEmpty(); });
  return students;
}

QString TranscriptFrame::unitOfColumn() const { return grid_->columnAt(grid_->currentColumn()).tag; }

void TranscriptFrame::printExamList() {
  const QStringList students = studentsOfColumn(!(by22() && sheet_ == Sheet::Transcript));
  (new InChung({.vKey = metaObject()->className(), .VlistMaHs = students, .vmaHP = unitOfColumn()}, window()))
      ->show();
}

void TranscriptFrame::showHelp() {
  QString text = "1. Muốn xem điểm một ngành, Chọn Tên ngành trên cây tổ chức. Sau đó đọc lại bảng điểm.";
  if (const QStringList colours = colourHelp(); !colours.isEmpty())
    text += "\n\n2. Ghi chú màu:\n   - " + colours.join("\n   - ");
  ShowInfoMsg(text);
}

}  // namespace transcripts
