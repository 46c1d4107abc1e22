#include "windows/transcripts/marktranscript.h"

#include <QCheckBox>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/grades/entry/markentry.h"
#include "rules/transcripts/decisions.h"
#include "system/numberformat.h"
#include "widgets/progress.h"
#include "windows/base/gridhelpers.h"
#include "windows/shared/marks/transcriptgrid.h"
#include "windows/transcripts/figurecolumns.h"

namespace transcripts {
namespace {

using grades::Lan::Assessment, grades::Lan::First, grades::Lan::FirstAverage;
using grid::Cell, grid::Centred, grid::Locked;

const grid::Column kBirthplace{"noiSinh", "Nơi sinh", 100, Cell::Text, Locked};
constexpr int kFirstMark = kFirstFurther + 1;  ///< behind the birthplace
const grid::Column kNote{"GhiChu", "Ghi chú", 120, Cell::Text, grid::MaxLength(250)};

constexpr QColor kHeadingRow(224, 240, 240), kGeneralCulture(200, 200, 200), kConditional(0, 192, 192),
    kChosen(200, 200, 24);

// clang-format off
/// The sections of the year's review; the one in the middle takes whoever fits no other.
constexpr const char* kSections[] = {"Danh sách học tiếp", "Danh sách điều chỉnh tiến độ học tập", "Danh sách buộc thôi học"};

QList<grid::Column> reviewColumns(const QString& credits) {
  return {{"dvhttong", "Tổng " + credits, 65,  Cell::Number, Locked, Centred},
          {"dvht",     credits + " nợ",   65,  Cell::Number, Locked, Centred},
          {"no",       "% nợ",            50,  Cell::Number, Locked, Centred, grid::Format("0.0")},
          {"TBCNaM",   "TBC năm",         55,  Cell::Text,   Locked, Centred, grid::Format(kFigure)},
          {"HPno",     "Học phần nợ",     330, Cell::Text,   Locked},
          {"TBCHT",    "TBC HT",          55,  Cell::Text,   Locked, Centred, grid::Format(kFigure)}};
}
// clang-format on

/// What the office may decide otherwise than the marks: the grid's columns and what is stored of them.
constexpr struct {
  const char *column, *stored;
  std::optional<QString> Decided::*word;
} kDecidable[] = {{"ketqua", "ketqua", &Decided::result},
                  {"danhhieu", "khenthuong", &Decided::reward},
                  {"khenthuongXet", "khenthuongxet", &Decided::reviewedReward},
                  {"kyluatXet", "kyLuatxet", &Decided::reviewedDiscipline},
                  {"GhiChu", "Ghichu", &Decided::note}};

QString captionOf(Sheet sheet, const QString& classCode) {
  const QString name = regulationName(sheetRegulation(classCode, sheet));
  return ("Bảng điểm " + name).trimmed() + (sheet == Sheet::Restudy ? "*" : "");
}

QString layoutOf(Period period, bool form3) {
  return "udeBangdiemtoankhoa" + QString(form3             ? "Mau3"
                                         : period.isYear() ? "NAM"
                                         : isTerm(period)  ? "HK"
                                                           : "");
}

QString plainNumber(double value) { return sys::formatNumber(value, {}); }

}  // namespace

MarkTranscript::MarkTranscript(Sheet sheet, const QString& classCode)
    : TranscriptFrame(captionOf(sheet, classCode), sheet == Sheet::Restudy ? "ql_bdiemHL" : "ql_bdiem", sheet,
                      classCode) {
  addReadingTools();
  addListTools();
  finishTools();
  Malop(classCode);
  connect(withMarks_, &QCheckBox::toggled, this, &MarkTranscript::showMarks);
}

// --- Tools -----------------------------------------------------------------------------------------------

void MarkTranscript::addReadingTools() {
  const bool plain = sheet_ == Sheet::Transcript;
  const auto add = [this](const QString& key, const QString& caption, const char* icon, const View& view) {
    addReading(key, caption, icon, [this, view] { LoadDiem(view); });
  };
  addReading("load", by22() ? "Đọc bảng điểm học phần" : "Đọc bảng điểm", "refresh",
             [this] { LoaddiemTHCN(); });
  if (plain && by22()) {
    for (const auto& [lan, icon] :
         {std::pair(Assessment, "edit"), {First, "clock"}, {FirstAverage, "mark"}}) {
      const QString caption = "Đọc bảng điểm: " + GetTenTieuThucTrongSo("KD", lan);
      add(QString("loadd%1").arg(lan), caption, icon, {caption.toUpper(), lan});
    }
  } else if (plain) {
    add("loadd1", "Đọc bảng điểm lần 1", "mark", {"BẢNG ĐIỂM LẦN 1", FirstAverage});
  }
  add("loaddk", plain ? "Xét điều kiện dự thi tốt nghiệp" : "Xét điều kiện dự thi", "diploma",
      {.heading = "XÉT ĐIỀU KIỆN DỰ THI TỐT NGHIỆP", .admission = true});
  if (by22()) return;
  add("loadMau",
      plain ? "Tổng hợp kết quả học tập (Mẫu 3/QĐ62 BLĐTBXH)" : "Kết quả học tập (Mẫu 3/QĐ62 BLĐTBXH)",
      "unit", {.heading = "MẪU KẾT QUẢ HỌC TẬP THEO QĐ62", .form3 = true});
  if (plain) addReading("loadxet", "Tổng hợp kết quả xét lên lớp", "up", [this] { XetKetQua(true); });
}

void MarkTranscript::addListTools() {
  const bool plain = sheet_ == Sheet::Transcript;
  const auto addList = [this](const QString& key, const QString& caption, const char* icon, DebtList list) {
    addReading(key, caption, icon, [this, list] { filterBy("debts", [this, list] { LocNo(list); }); });
  };
  const auto scholars = [this] {
    toggle("loc7");
    filterBy("scholars", [this] { showScholars(); });
    if (isToolDown("loc7") && showsMarks() && grid_->column("muchb") > 0 && awaitingScholars_ > 0)
      ShowInfoMsg(QString("%1 sinh viên đủ học lực để được học bổng, nhưng chưa có điểm rèn luyện.")
                      .arg(awaitingScholars_));
  };
  addReading("loc7", "Lọc danh sách học bổng", "money", scholars, true, ui::Tool::Kind::Tick);
  if (by22()) {
    addList("thilai", "Lọc danh sách thi lại", "filter", DebtList::Retakes22);
  } else {
    addList("thilai", "Lọc danh sách nợ", "filter", DebtList::Debts);
    addList("thi1", "Lọc danh sách nợ (THI1)", "warning", DebtList::FirstSitting);
    if (learnsTrade(class_)) {
      addList("thilai1", "Lọc danh sách cấm thi", "lock", DebtList::Bans);
      addList("thilai2", "Lọc danh sách học lại", "swap", DebtList::Restudy);
    }
    if (plain) addReading("dsno", "Xem danh sách nợ", "list", [this] { XetKetQua(false); });
  }
  addReading("inthi", plain && !by22() ? "In danh sách thi" : "In danh sách thi lại", "exam",
             [this] { printExamList(); });
  if (!plain && by22())
    addReading("anno", "Ẩn cột không có điểm", "clear",
               [this] { filterBy("unused", [this] { hideUnusedRestudy(); }); });
  if (plain && !by22())
    addReading("tuychon", "Kế hoạch học tập thực tế của lớp", "calendar",
               [this] { runCommand("ql_kh", {.kind = "lo", .code = class_, .name = GetLopHPInfo(class_)}); });
  if (plain)
    addTool(
        {.key = "luu", .caption = "Lưu kết quả học tập", .icon = "save"}, Right::Edit, [this] { save(); },
        true);
}

void MarkTranscript::periodChanged() {
  TranscriptFrame::periodChanged();
  const Period period = *chosenPeriod();
  setTicked("loc7", false);
  offer("loadxet", period.isYear());
  if (sheet_ == Sheet::Transcript) offer("loaddk", period.isWholeCourse());
  countGraduation_->setVisible(period.isWholeCourse());
  if (!period.isWholeCourse()) countGraduation_->setChecked(false);
}

// --- The transcript --------------------------------------------------------------------------------------

void MarkTranscript::LoaddiemTHCN() { LoadDiem({"BẢNG ĐIỂM TỔNG HỢP"}); }

int MarkTranscript::firstFigure() const { return kFirstMark + marks_->count(); }

void MarkTranscript::LoadDiem(const View& view) {
  const bool keepsTyped = isReadingAnew() && hasChanges();
  const Goal goal = view.admission                             ? Goal::Admission
                    : grades::CoQuyenNhapDiemTN(gMaHs, class_) ? Goal::Graduation
                                                               : Goal::Averages;
  if (!beginReading(goal, view.heading, [this, view] { LoadDiem(view); })) return;
  marks_.emplace(class_, review_);
  lan_ = view.lan;
  const FigureColumns figureColumns = transcriptColumns(class_, review_);
  QList<grid::Column> columns = QList{kBirthplace} + markColumns(view.form3);
  for (const FigureColumn& figure : figureColumns) columns << figure.column;

  const grid::Grid::Loading loading(*grid_);
  setUpList(layoutOf(review_.period, view.form3), columns << kNote, marks_->step() + 1);
  addHeadingRows();
  const bool reviewed = grid_->column("khenthuongXet") > 0;
  const std::optional<grades::StoredResults> seen = keepsTyped ? stored_ : std::nullopt;
  stored_.emplace(codesOf(students_));
  computed_.clear();
  awaitingScholars_ = 0;
  ui::Progress progress(students_.size(), view.heading);
  for (const ListedStudent& student : std::as_const(students_)) {
    const grades::StudentMarks* marks = book_.find(student.code);
    if (!marks) continue;  // deleted by somebody else this moment
    const grades::TranscriptRow line = marks_->lineOf(*marks, lan_);
    // The columns are this class's plan; whoever is of another is judged by his own.
    const bool ofThisClass = student.code.startsWith(class_);
    Figures figures = computedFigures(*marks, review_, ofThisClass ? &line : nullptr);
    const int row = addStudentRow(student);
    grades::showTranscript(*grid_, row, kFirstMark, line);
    showFigures(*grid_, row, firstFigure(), figureColumns, figures);
    noteArchived(row, student);
    awaitingScholars_ += figures.awaitsScholarship && !student.archived;
    if (!figures.open)
      figures.decided =
          decidedIn(stored_->value(student.code, resultKindOf(review_.period), review_.period.number()),
                    review_, marks);
    if (reviewed && (figures.average || figures.open)) showReviewed(row, figures);
    if (!figures.open) showDecided(row, figures.decided);
    if (review_.graduates() && marks->settled) grid_->setCellLocked(row, "ketqua", true);
    progress.step();
  }

  if (view.form3) {
    for (const char* key : {"mahs", "ngaysinh", "noiSinh"}) grid_->setColumnVisible(key, false);
    for (const FigureColumn& figure : figureColumns)
      grid_->setColumnVisible(figure.column.key, figure.column.key == "hoclai");
    grid_->setPrintInfo("NOHEADER");
  }
  if (keepsTyped) stored_ = seen;  // what was typed knew nothing of later decisions
  if (!withMarks_->isChecked()) showMarks();
  if (!isReadingAnew()) setTicked("loc7", false);
  toolBar().setEnabled("luu", !review_.admits());
  finishReading();
}

QList<grid::Column> MarkTranscript::markColumns(bool fullNames) const {
  const bool paired = marks_->step() == 2;
  const QFontMetrics letters(grid_->font());
  QList<grid::Column> columns;
  for (const SheetUnit& unit : marks_->units()) {
    const grades::Course& course = unit.course;
    const QString caption = fullNames ? course.name : course.label();
    grid::Column column(course.code, caption, paired ? 54 : 42, Cell::Text, Locked, Centred);
    // No word of a caption is cut; the digit's width stands for the user's size of letters.
    for (const QString& word : caption.split(u' '))
      column.width =
          std::max(column.width, letters.horizontalAdvance(word) * 7 / letters.horizontalAdvance(u'0') + 10);
    column.tag = course.code;
    column.format = kFigure;
    column.back = !unit.group.isEmpty()   ? kChosen
                  : course.generalCulture ? kGeneralCulture
                  : course.conditional    ? kConditional
                                          : QColor();
    grid::Column again = column;
    if (unit.elective && !by22()) (paired ? again : column).back = kChosen;
    columns << column;
    if (!paired) continue;
    again.key.prepend("HL");
    again.caption = " ";
    again.width = 54;
    columns << again;
  }
  return columns;
}

/// Credits and order numbers of the units, and over the pairs of the re-study sheet which is which.
void MarkTranscript::addHeadingRows() {
  const bool paired = marks_->step() == 2;
  grid_->setRowCount(marks_->step() + 1);
  grid_->setText(1, "hoten", "ĐVHT");
  grid_->setText(2, "hoten", "Thứ tự học phần");
  for (int unit = 0; unit < marks_->units().size(); ++unit) {
    const int column = kFirstMark + unit * marks_->step();
    grid_->setText(1, column, plainNumber(marks_->credits(unit)));
    if (marks_->units()[unit].course.conditional) grid_->setCellColours(1, column, kConditional);
    grid_->setText(2, column, QString(paired ? "%1" : "(%1)").arg(unit + 1));
    if (!paired) continue;
    grid_->setText(3, column, "ĐTB");
    grid_->setText(3, column + 1, "HLẠI");
  }
  if (!paired) {
    const char* total = by22() ? "DTB1" : "DTB";
    grid_->setText(1, total, plainNumber(marks_->totalCredits()));
    grid_->setCellColours(1, total, kGreen);
  }
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    grid_->setRowColours(row, kHeadingRow);
    for (int column = firstFigure(); column <= grid_->columnCount(); ++column)
      grid_->setCellLocked(row, column, true);
  }
}

/// What the whole course's transcript says, unless the office reviews it.
void MarkTranscript::showReviewed(int row, const Figures& figures) {
  for (const auto& [key, text] :
       {std::pair("khenthuongXet", rewardText(figures)), {"kyluatXet", figures.discipline.text}})
    grid_->setText(row, key, text.left(grid_->columnAt(key).maxLength));
}

void MarkTranscript::showDecided(int row, const Decided& decided) {
  for (const auto& [key, stored, word] : kDecidable) {
    const int column = grid_->column(key);
    if (column == 0) continue;
    computed_[studentAt(row)][stored] = grid_->text(row, column);
    if (decided.*word) grid_->setText(row, column, *(decided.*word));
  }
}

void MarkTranscript::showMarks() {
  if (!showsMarks()) return;
  const grid::Grid::Loading loading(*grid_);
  const bool shown = withMarks_->isChecked();
  for (int column = kFirstMark; column < firstFigure(); ++column) grid_->setColumnVisible(column, shown);
  for (int row = 1; row <= marks_->step() + 1; ++row) grid_->setRowVisible(row, shown);
}

// --- Review lists ----------------------------------------------------------------------------------------

/// In the transcript's place: what each student owes, in one list or by what the year's results decide.
void MarkTranscript::XetKetQua(bool byDecision) {
  if (!beginReading(Goal::Averages, byDecision ? "TỔNG HỢP KẾT QUẢ XÉT LÊN LỚP" : "DANH SÁCH NỢ",
                    [this, byDecision] { XetKetQua(byDecision); }))
    return;
  marks_.reset();
  std::array<QList<std::pair<const ListedStudent*, Figures>>, std::size(kSections)> sections;
  for (const ListedStudent& student : std::as_const(students_)) {
    const grades::StudentMarks* marks = book_.find(student.code);
    if (!marks) continue;
    const Figures figures = figuresOf(*marks, review_);
    if (byDecision && figures.open) continue;
    const Outcome outcome = byDecision ? outcomeOf(figures.result, marks->options()) : Outcome::Continues;
    sections[outcome == Outcome::Continues   ? 0
             : outcome == Outcome::Dismissed ? 2
                                             : 1]
        .append({&student, figures});
  }

  const grid::Grid::Loading loading(*grid_);
  setUpList(byDecision ? "BangdiemXet" : "danhsachno", reviewColumns(creditsWord(class_)), 0);
  grid_->setFrozen(0, 0);
  grid_->setColumnVisible("ngaysinh", false);
  QFont bold = grid_->font();
  bold.setBold(true);
  for (size_t section = 0; section < sections.size(); ++section) {
    if (byDecision) {
      const int row = grid_->addRow();
      grid_->setText(row, 1, "*");
      grid_->setText(row, 2, kSections[section]);
      grid_->merge(row, 2, 1, grid_->columnCount() - 1);
      grid_->setRowColours(row, kHeadingRow);
      grid_->setRowFont(row, bold);
    }
    for (const auto& [student, figures] : sections[section]) {
      const grades::Average& final = figures.older.final;
      const int row = addStudent(*student);
      grid_->setNumber(row, "dvhttong", final.credits);
      grid_->setNumber(row, "dvht", final.failedCredits);
      if (final.credits > 0) grid_->setNumber(row, "no", final.failedCredits * 100 / final.credits);
      grid_->setText(row, "TBCNaM", shown::finalAverage(figures).text);
      grid_->setText(row, "HPno", final.failedList());
      grid_->setText(row, "TBCHT", shown::cumulative(figures).text);
      if (final.failedUnits > 3) grid_->fitRow(row);
    }
  }
  setTicked("loc7", false);
  toolBar().setEnabled("luu", false);
  finishReading();
  if (const grades::OpenClasses open = grades::openClasses(book_, review_.period);
      byDecision && !open.isEmpty() && !isReadingAnew())
    ShowInfoMsg(grades::openText(open));
}

/// Each section counts from 1, unless a filter has taken the headings away.
void MarkTranscript::renumber() {
  int number = 0;
  for (const int row : shownRows(*grid_)) {
    if (studentAt(row).isEmpty())
      number = 0;
    else
      grid_->setText(row, 1, QString::number(++number));
  }
}

// --- Filters ---------------------------------------------------------------------------------------------

/// Works on the marks as they were read, so one list can follow another.
void MarkTranscript::LocNo(DebtList list) {
  if (!showsMarks()) LoaddiemTHCN();
  if (!showsMarks()) return;
  const grid::Grid::Loading loading(*grid_);
  QList<bool> used(marks_->count());
  showOnly([&](int row) {
    const grades::StudentMarks& student = *book_.find(studentAt(row));
    grades::TranscriptRow line = marks_->lineOf(student, lan_);
    const bool listed = keepDebts(line, student, *marks_, list);
    grades::showTranscript(*grid_, row, kFirstMark, line);
    for (qsizetype i = 0; i < used.size(); ++i) used[i] |= line.cells[i].back.isValid();
    return listed;
  });
  for (int i = 0; i < used.size(); ++i) grid_->setColumnVisible(kFirstMark + i, used[i]);
  for (int column = firstFigure() + (by22() ? 1 : 2); column < grid_->columnCount(); ++column)
    grid_->setColumnVisible(column, false);
  if (!isReadingAnew()) setTicked("loc7", false);
}

void MarkTranscript::showScholars() {
  const bool only = isToolDown("loc7") && grid_->column("muchb") > 0;
  if (showsMarks()) MarkHocBongRows(*grid_, only, marks_->step() + 2);
  renumber();
  noteFiltered(*grid_);
}

void MarkTranscript::hideUnusedRestudy() {
  if (!showsMarks()) return;
  for (int unit = 0; unit < marks_->units().size(); ++unit) {
    const QString& code = marks_->units()[unit].course.code;
    const auto registered = [&](const grades::StudentMarks& student) {
      return student.process.contains(code);
    };
    grid_->setColumnVisible(kFirstMark + 2 * unit + 1, std::ranges::any_of(book_, registered));
  }
}

// --- Saving and printing ---------------------------------------------------------------------------------

/// What is typed into a list that cannot be saved is meant for the paper.
bool MarkTranscript::hasChanges() const { return canSave() && TranscriptFrame::hasChanges(); }

bool MarkTranscript::canSave() const {
  return sheet_ == Sheet::Transcript && showsMarks() &&
         (!review_.period.isWholeCourse() || review_.graduates());
}

bool MarkTranscript::save() {
  if (!showsMarks()) throw Refusal("Đọc bảng điểm trước khi lưu kết quả.");
  QList<grades::TranscriptResult> results = grades::shownResults(*grid_, resultKindOf(review_.period));
  for (grades::TranscriptResult& result : results) result.computed = computed_.value(result.student);
  const auto show = [&] {  // with what colleagues have decided meanwhile
    grades::showSettled(*grid_, results);
    for (const grades::TranscriptResult& result : std::as_const(results))
      computed_[result.student] = result.computed;
    stored_.emplace(codesOf(students_));
  };
  grades::Waiting waiting;
  try {
    waiting = saveResults(results, review_, *stored_, command_);
  } catch (const Overtaken&) {
    show();
    throw;
  }
  for (const int row : grid::changedRows(*grid_))  // nothing can be stored for who has left
    if (!waiting.students.contains(studentAt(row))) grid_->setRowChanged(row, false);
  const QList<int> unsaved = grid::changedRows(*grid_);
  setChanged(!unsaved.isEmpty());
  show();
  ShowInfoMsg(
      QString("Đã lưu kết quả học tập của %1 sinh viên.").arg(results.size()) +
      (unsaved.isEmpty() ? "" : "\nChưa lưu những gì đã nhập cho:" + RowNames(*grid_, unsaved, "hoten")) +
      grades::openNote(waiting.classes));
  return unsaved.isEmpty();
}

QString MarkTranscript::statistics() const {
  if (!showsMarks()) return {};
  const bool graduation = countGraduation_->isChecked() && review_.graduates();
  return grades::ThongKeXepLoai(*grid_, marks_->step() + 2, "xeploai",
                                countConduct_->isChecked() ? "xeploairl" : "", graduation ? "XloaiTK" : "",
                                countStudying_->isChecked());
}

QStringList MarkTranscript::colourHelp() const {
  QStringList lines{"Ô màu xanh (M): Học phần được miễn.", "Ô màu trắng: Điểm đạt."};
  if (!by22())
    return lines << "Ô màu đỏ: Điểm <5."
                 << "Ô màu xanh: Là môn học lại."
                 << "Ô màu hồng: Điểm Tổng kết>5, điểm thi<5 (Dành cho hệ nghề)."
                 << "Cột màu xanh đậm: Môn điều kiện."
                 << "Cột màu xám: Môn Bổ túc văn hóa.";
  const PassMarks pass = passMarks(regulationOf(class_), false);
  lines << "Ô màu hồng: Điểm HP <5."
        << "Ô màu xanh: Là môn học lại."
        << "Ô màu tím: Điểm HP>5, điểm thi<5."
        << QString("Ô màu đỏ: Điểm HP>5, điểm Max thi<%1, TBHS<%2.").arg(pass.exam).arg(pass.process)
        << "Cột màu xanh đậm: HP điều kiện."
        << "Cột màu xám: HP Bổ túc văn hóa."
        << "Cột màu vàng úa: HP Thay thế.";
  if (sheet_ == Sheet::Restudy)
    lines << "1 ô có thi lại: ĐTB1/ĐTB2 (ĐTB2 là cột điểm có trọng số = 97, Được tính sau khi thi lại)";
  return lines;
}

}  // namespace transcripts
