#include <QCheckBox>
#include <QLabel>

#include "rules/catalog/studygroups.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/takers.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/exams/candidates.h"
#include "rules/exams/register/eligibility.h"
#include "rules/exams/roommarks.h"
#include "rules/grades/entry/markentry.h"
#include "rules/marksheet/restudies.h"
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/testcolumns.h"
#include "windows/base/gridhelpers.h"
#include "windows/marksheet/lockstrip.h"
#include "windows/marksheet/marksheet.h"

using exams::kSheetNote;
using grades::MarkColumn;
using grades::MarkLine;
using grades::Process;
using grades::UnitSheet;
using grid::Cell;
using grid::Locked;
namespace colour = marksheet::colour;
namespace Lan = grades::Lan;

namespace {

constexpr char kLockLegend[] = "locks", kPrintedBy[] = "printed", kCohort[] = "KHOA";
constexpr QChar kNoNumber(0x2060);  ///< unseen; keeps a column from showing "1" as a mark
constexpr grid::Trait kGrey = grid::Back(224, 224, 224);

// clang-format off
const grid::Column kLastColumns[] = {
    {"vLT",      "Vắng LT",    42,  Cell::Text, Locked, kGrey, grid::Centred},
    {"vTH",      "Vắng TH",    42,  Cell::Text, Locked, kGrey, grid::Centred},
    {"DK",       "Xét dự thi", 150, Cell::Text, Locked, kGrey},
    {"kq",       "Kết quả",    105, Cell::Text, Locked, kGrey},
    {kSheetNote, "Ghi chú",    110, Cell::Text, grid::MaxLength(250)},
};
// clang-format on

grid::Column columnOf(const MarkColumn& mark) {
  grid::Column column(mark.key, mark.caption, mark.isTest() ? 42 : 50, Cell::Number, grid::Centred);
  column.format = mark.pattern;
  column.formula = mark.formula;
  column.back = mark.weight == Lan::Final                ? colour::kFinal
                : mark.isComputed()                      ? colour::kComputed
                : grades::testCoefficient(mark.key) == 1 ? QColor(255, 192, 192)
                : mark.isTest()                          ? QColor(192, 255, 192)
                                                         : QColor();
  return column;
}

bool sumsAbsences(const QString& owner) {
  return !isGroup(owner) && LoadQuyDinhTietVang(regulationOf(owner)).bySum;
}

void showMarks(grid::Grid& grid, int row, const UnitSheet& sheet, const grades::Marks& marks,
               const QString& student) {
  const Regulation regulation = regulationOf(student);
  const PassMarks pass = passMarks(regulation, regulation.isNew);
  for (const MarkColumn& column : sheet.columns())
    if (const auto mark = grades::markOf(marks, column.key);
        column.isExam() || column.weight == Lan::Assessment)
      marksheet::putMark(grid, row, column.key, mark, column.isExam() ? pass.exam : pass.process,
                         colour::kBelowPass);
    else
      marksheet::putMark(grid, row, column.key, mark);
}

void showAbsences(grid::Grid& grid, int row, const grades::Absences& missed) {
  const bool summed = grid.columnAt("vTH").caption.isEmpty();
  const auto count = [](int periods) { return periods == 0 ? QString() : QString::number(periods); };
  grid.setText(row, "vLT", count(summed ? missed.total() : missed.theory()));
  grid.setText(row, "vTH", count(summed ? 0 : missed.practice()));
}

/// Of a candidate whom the user may not see. Before he has a code, too, lists that are pasted may lack him.
void addOthersPlace(grid::Grid& grid, const QString& code) {
  const int row = grid.addRow({}, std::max(1, code.toInt()));
  grid.setText(row, "mahs", code);
  grid.setRowColours(row, colour::kNeutral);
}

int addLineAside(grid::Grid& grid, const char* key, grid::Aside aside) {
  const int row = grid.addRow(key);
  grid.setRowAside(row, aside);
  return row;
}

}  // namespace

void udeDiemNhap_QD22::loadDiem() {
  const QStringList codes = codesOf(students_);
  const auto read = [&] {
    sheet_ = UnitSheet(entry_.unit, owner_, codes);
    gate_.emplace(entry_, codes);
  };
  read();
  if (isTidied()) {
    const bool added = marksheet::addUsualTests(entry_, sheet_, *gate_);
    if (marksheet::tidySheet(entry_, sheet_, *gate_) || added) read();
  }
  setupgrid();
  setTitles();
  if (sheet_.fault() != UnitSheet::Fault::BadFormula) {
    const grid::Grid::Loading loading(*grid_);
    for (const ListedStudent& student : std::as_const(students_))
      student.code.isEmpty() ? addOthersPlace(*grid_, student.number)
                             : addLine(student, sheet_.line(student.code));
    const int legend = addLineAside(*grid_, kLockLegend, grid::Aside::Last),
              printed = addLineAside(*grid_, kPrintedBy, grid::Aside::Last);
    grid_->setText(legend, "mahs", "Khóa cột điểm (1: lần 1; 2: học lại)");
    grid_->merge(legend, "mahs", 1, rows_ == Rows::ExamRoom ? 1 : 2);
    grid_->merge(printed, 1, 1, grid_->columnCount());
    grid_->setCellAlign(printed, 1, grid::Align::Left);
    for (const int row : {legend, printed}) grid_->setRowColours(row, Qt::white);
    grid_->setRowVisible(legend, rows_ != Rows::ExamRoom);
    showLocks();
    listWebColumns();
  }
  if (sheet_.fault() == UnitSheet::Fault::NoFormula && entry_.unit.size() == kCourseUnitCode)
    ShowErrorMsg(sheet_.faultText() +
                 ".\nChọn \"Công thức điểm\" của học phần trong \"Danh sách học phần\".");
  else if (sheet_.fault() != UnitSheet::Fault::None)
    ShowErrorMsg(sheet_.faultText());
}

void udeDiemNhap_QD22::setupgrid() {
  const bool hasTests = std::ranges::any_of(sheet_.columns(), &MarkColumn::isTest);
  QList<grid::Column> columns;
  for (const MarkColumn& column : sheet_.columns()) {
    columns += columnOf(column);
    columns.last().passedOver = grades::isFollowing(column, sheet_.columns());
  }
  for (const grid::Column& column : kLastColumns) columns += column;
  const QString layout = sharedLayout_->isChecked() ? "udeBangdiemChung"
                                                    : "udeBangdiem" + sheet_.formulaCode() +
                                                          (hasTests ? entry_.unit + owner_ : QString());
  // Saved under the sheet's own name, the room's two columns would be all that the workstation sees of it.
  layOut(rows_ == Rows::ExamRoom ? layout + "_phach" : layout, columns);
  // Only students are counted, so the grid must not number its rows itself.
  grid_->changeColumn("~stt", [](grid::Column& column) {
    column.kind = Cell::Text;
    column.locked = true;
  });
  if (sumsAbsences(owner_)) {
    grid_->changeColumn("vLT", [](grid::Column& column) { column.caption = "Vắng"; });
    grid_->changeColumn("vTH", [](grid::Column& column) {
      column.caption.clear();
      column.hidden = true;
    });
  }
  if (rows_ != Rows::ExamRoom) return;
  for (int column = 2; column < grid_->columnCount(); ++column)
    grid_->setColumnVisible(column, column == 2 || grid_->columnAt(column).key == cboKythi_->currentKey());
  grid_->changeColumn("mahs", [](grid::Column& column) {
    column.caption = "Phách";
    column.names = grid::RowName::Number;
  });
}

void udeDiemNhap_QD22::setTitles() {
  const auto cohort = keepCohort(classes_);
  const auto setTitle = [this](const QString& title) {
    const bool isWhole = codesOf(students_).size() == students_.size();
    grid_->setTitle(rows_ == Rows::Owner ? withScope(title, listedIn(owner_, takersOf(entry_.unit)))
                    : isWhole            ? title
                                         : title + '\n' + exams::kOnlyPlaces);
  };
  const QString whose = kindOf(owner_) == CodeKind::Class ? owner_ : codesOf(students_).join(',');
  grid_->setPrintInfo(JoinLayoutValues(whose, isGroup(owner_) ? owner_ : entry_.unit, {}));
  if (!isGroup(owner_)) {
    const QString whose = owner_.size() == kMajorCode ? "Ngành: " + GetTenNganh(owner_) : classTitle(owner_);
    return setTitle((learnsTrade(owner_) ? "Môn học/module: " : "Học phần: ") + unit_.text +
                    (rows_ == Rows::Restudying ? " - Danh sách học lại\n" : "\n") + whose);
  }
  groupDates_.clear();
  for (const sql::Row group : catalog::loadGroups({.code = owner_}))
    groupDates_ = daysText(group.date("NgayBD"), group.date("NgayKt"));
  setTitle(("Môn học: " + unit_.text + '\n' + tenLop_ + '\n' + groupDates_).trimmed());
}

void udeDiemNhap_QD22::addLine(const ListedStudent& student, const MarkLine& line) {
  const int row = addStudent(student);
  const bool retakes = line.retakes && !line.studiesAgain && line.state != Process::Deferred;
  if (!student.archived)
    grid_->setCellColours(row, "hoten", retakes ? colour::kRetake : colour::of(line.state));
  showLine(row, line);
  if (!line.studiesAgain || !firstStudies_->isChecked() || rows_ == Rows::ExamRoom) return;

  const int first = addLineAside(*grid_, kFirstStudy, grid::Aside::WithRowAbove);
  grid_->setCell(first, "~stt", {}, student.code);  // tells these rows apart
  grid_->setText(first, "mahs", "Học lần 1");
  grid_->setText(first, "hoten", student.name);
  grid_->setRowColours(first, {}, Qt::blue);
  grid_->setCellColours(first, "hoten", colour::kPink);
  if (blank_->isChecked()) return;
  showMarks(*grid_, first, sheet_, line.firstStudy, student.code);
  showAbsences(*grid_, first, line.missedAtFirst);
}

void udeDiemNhap_QD22::showLine(int row, const MarkLine& line) {
  lines_.insert(line.student, line);
  if (blank_->isChecked()) return;
  showMarks(*grid_, row, sheet_, line.marks, line.student);
  showAbsences(*grid_, row, line.missed);
  grid_->setText(row, "DK", left_.contains(line.student) ? exams::kHasLeft : line.conditionText());
  grid_->setText(row, "kq", line.outcomeText());
  grid_->setText(row, kSheetNote, line.note);
  grid_->setRowColours(row, line.verdict.carriedOver ? colour::kNeutral : QColor());
}

void udeDiemNhap_QD22::showLines(const QList<MarkLine>& lines) {
  QStringList failed;
  for (const MarkLine& line : lines) {
    const int row = grid_->findRow(line.student);
    showLine(row, line);
    if (line.formulaFailed) failed += grid_->text(row, "~stt");
  }
  countOutdated();
  if (!failed.isEmpty()) ShowErrorMsg("Công thức dòng " + failed.join(", ") + " không đúng");
}

/// Tells how many results were stored by other hours or limits than the sheet judges by. A major and an exam
/// room are judged by other settings, and for who is archived nothing is decided anew.
void udeDiemNhap_QD22::countOutdated() {
  const auto isOutdated = [this](const ListedStudent& one) {
    const auto line = lines_.constFind(one.code);
    return line != lines_.cend() && line->isOutdated && !one.archived && !gate_->gone().contains(one.code);
  };
  const bool isJudged =
      gate_ && rows_ != Rows::ExamRoom && owner_.size() != kMajorCode && !blank_->isChecked();
  const auto count = isJudged ? std::ranges::count_if(students_, isOutdated) : 0;
  QString text = QString::number(count) +
                 " học viên có kết quả hoặc điểm 0 do vắng đã lưu theo số tiết, quy định cũ; bảng này xét "
                 "theo số tiết, quy định hôm nay.";
  if (grid_->isEditable())
    text +=
        " Nếu kết quả đã lưu không đúng, hãy mở khóa cột điểm (nếu đã khóa) rồi nhấn \"Cập nhật lại bảng "
        "điểm\" để xét lại; điểm tổng kết nhập tay cũng được tính lại.";
  outdated_->setText(text);
  outdated_->setVisible(count > 0);
}

void udeDiemNhap_QD22::showLocks() {
  QStringList keys;
  for (const MarkColumn& column : sheet_.columns()) keys += column.key;
  QStringList classes;
  for (const QString& student : codesOf(students_))
    if (isGroup(owner_)) classes += student.left(kClassCode);
  classes.removeDuplicates();
  strip_->load(owner_, entry_.unit, keys, classes);
  bool all = true;
  const int legend = grid_->findRow(kLockLegend), printed = grid_->findRow(kPrintedBy);
  if (legend == 0) return;
  for (const QString& key : std::as_const(keys)) {
    grid_->setText(legend, key, strip_->legend(key) + kNoNumber);
    all = all && strip_->legend(key) == "12";
  }
  grid_->setText(printed, 1,
                 (all ? "Đã khóa tất cả.  " : "") + ("- Người in: " + gHoTen) +
                     "   - Thời gian in: " + GetServerNowText());
}

void udeDiemNhap_QD22::listWebColumns() {
  if (rows_ != Rows::Owner || entry_.unit.size() != kCourseUnitCode || sheet_.columns().isEmpty() ||
      GetConfig("dieukhienxemdiemweb", "0") != "1")
    return;
  // Ticks that wait for "save" stay when the same sheet is read anew.
  const QStringList ticked = cboWeb_->tickedKeys();
  const QSet<QString> before = std::exchange(onWeb_, marksheet::columnsOnWeb(entry_, codesOf(students_)));
  QStringList shown = ticked.contains(kCohort) ? QStringList{kCohort} : QStringList();
  for (const MarkColumn& column : sheet_.columns()) {
    const bool waits = ticked.contains(column.key) != before.contains(column.key);
    if (waits ? ticked.contains(column.key) : onWeb_.contains(column.key)) shown += column.key;
  }
  ui::ComboItems items;
  if (owner_.size() == kClassCode)
    items.append({.text = "Khóa: 20" + cohortOf(owner_) + " - " + GetTenNganh(owner_), .key = kCohort});
  items.append({.text = "Tất cả"});
  for (const MarkColumn& column : sheet_.columns())
    items.append({.text = column.caption, .key = column.key, .level = 1});
  items.last().text += " + Kết quả";
  cboWeb_->setItems(items);
  cboWeb_->setTickedKeys(shown);
  cboWeb_->setEnabled(may(Right::Edit));
  cboWeb_->parentWidget()->show();
}

QList<marksheet::WebChange> udeDiemNhap_QD22::webChanges() const {
  QList<marksheet::WebChange> changes;
  if (cboWeb_->parentWidget()->isHidden()) return changes;
  const QStringList ticked = cboWeb_->tickedKeys();
  // The other classes of the cohort may not show yet what this one does. Who hides something from them
  // publishes nothing by it.
  const auto isWithdrawn = [&](const MarkColumn& column) {
    return onWeb_.contains(column.key) && !ticked.contains(column.key);
  };
  const bool publishes = ticked.contains(kCohort) && std::ranges::none_of(sheet_.columns(), isWithdrawn);
  for (const MarkColumn& column : sheet_.columns())
    if (const bool shown = ticked.contains(column.key);
        (shown && publishes) || shown != onWeb_.contains(column.key))
      changes.append({column.key, column.caption, shown});
  return changes;
}

void udeDiemNhap_QD22::LuuViewWeb() {
  if (cboWeb_->parentWidget()->isHidden()) return;
  QStringList ticked = cboWeb_->tickedKeys();
  marksheet::LuuViewWeb(entry_, codesOf(students_), ticked.removeAll(kCohort) > 0, webChanges(),
                        tenLop_ + " ->  HP: " + unit_.text);
  cboWeb_->setTickedKeys(ticked);
  onWeb_ = QSet(ticked.begin(), ticked.end());
}

QString udeDiemNhap_QD22::entryRefusal(int row, const QString& key) {
  const QString student = studentAt(row);
  if (student.isEmpty()) return exams::kOnlyPlaces;
  if (!gate_) return "Dòng này không nhập được.";
  if (laTotNghiep())
    return grid_->text(row, key) == "M" ? "Học viên được miễn thi môn này."
                                        : gate_->graduationRefusal(student);
  const MarkColumn* column = sheet_.column(key);
  return column ? gate_->refusal(lines_[student], *column) : gate_->refusal(lines_[student]);
}

/// Before the tests it is rather an old exam whose mark somebody corrects. Who has left one standing after
/// that word means the new study, and goes on typing.
void udeDiemNhap_QD22::tellOfNewStudies(const QList<grades::MarkEdit>& entered,
                                        const QList<MarkLine>& stored) {
  const auto isUntested = [this](const MarkLine& line) {
    return line.studiesAgain && !line.marks.isEmpty() && marksheet::lacksTests(sheet_, line);
  };
  QSet<QString> examined;
  for (const grades::MarkEdit& edit : entered)
    if (edit.mark && sheet_.column(edit.column)->isExam()) examined += edit.student;
  if (!examined.contains(toldOf_) && isUntested(lines_.value(toldOf_))) return;
  Remarks again;
  for (const MarkLine& line : stored)
    if (examined.contains(line.student) && isUntested(line))
      again.insert(toldOf_ = line.student, "Đang học lại, điểm thi này tính cho lần học mới");
  if (again.isEmpty()) return;
  ShowInfoMsg(
      linesOf(again).join('\n') +
      "\nĐể sửa điểm thi của lần học trước: xóa điểm này, bỏ dấu \"Học lại(HL)\" trong \"Quá trình học "
      "tập\" rồi nhập lại.");
}

void udeDiemNhap_QD22::Savediem(const QList<marksheet::EditedCell>& cells) {
  QList<grades::MarkEdit> marks;
  QMap<QString, QString> notes, seenNotes;
  QHash<QString, int> codes;  // in an exam room's list
  for (const marksheet::EditedCell& cell : cells) {
    codes.insert(studentAt(cell.row), grid_->text(cell.row, "mahs").toInt());
    if (cell.column == kSheetNote) {
      notes.insert(studentAt(cell.row), cell.text);
      seenNotes.insert(studentAt(cell.row), lines_[studentAt(cell.row)].note);
    } else {
      marks.append({studentAt(cell.row), cell.column, grades::typedMark(cell.text)});
    }
  }
  const auto seen = [this](const grades::MarkEdit& edit) {
    return grades::markOf(lines_[edit.student].marks, edit.column);
  };
  QList<MarkLine> stored;
  marksheet::StoredEntry action{entry_, marks, notes.keys()};
  const Replacing decided = askBeforeReplacing([&](const Replacing& now) {
    grades::StoreOptions options{.heading = tenLop_ + '-' + unit_.text, .seen = seen, .replacing = now};
    marksheet::storeAsEntry(action, [&] {
      const QList<grades::MarkEdit> meant =
          rows_ == Rows::ExamRoom
              ? exams::typedByCode(cboKythi_->currentNumber(), entry_.unit, marks, codes, options)
              : marks;
      action.nameOf = options.nameOf;
      stored = marksheet::storeEntries(entry_, meant, notes, options, seenNotes);
    });
  });
  if (!decided.kept.isEmpty()) grid::Grid::refuse({});
  entries_.append(action);
  showLines(stored);
  if (rows_ == Rows::Owner && !isGroup(owner_)) tellOfNewStudies(marks, stored);
  // A note alone brings no line, nor does who was left out.
  QStringList others = codes.keys();
  for (const MarkLine& line : std::as_const(stored)) others.removeAll(line.student);
  if (!others.isEmpty()) showStored(others);
}
