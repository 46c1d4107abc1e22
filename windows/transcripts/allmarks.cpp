#include "windows/transcripts/allmarks.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QSpinBox>

#include "report/textfit.h"
#include "reportlib/core/gridmeasures.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"
#include "system/numberformat.h"
#include "widgets/progress.h"
#include "windows/transcripts/figurecolumns.h"

using namespace transcripts;

namespace {

enum Row { UnitRow = 1, CreditsRow, StudyRow, CaptionRow, FirstStudent };
enum Column { Name = 3, BirthDate, Birthplace, FirstMark };
const QList<int> kStudentWidths{36, 100, 165, 80, 120};
constexpr int kHeadingHeight = 22;
constexpr int kTwoLines = 36;  ///< of a name
constexpr double kSmall = 7;   ///< letters of the captions over the marks

const MarkComponent kTotal{"DTK", "ĐTK HP"};
const QString kTitleKey = "udeDiemtatCatxtTieuDe";
/// The components that the school hides, of each study.
const QString kHiddenKeys[] = {"listCotLan1", "listCotLan2"};

}  // namespace

udeDiemtatCa::udeDiemtatCa(const QString& classCode)
    : OverviewFrame({"ql_chitiet", "Chi tiết điểm", "Đọc bảng điểm chi tiết", "mstDiemTatCa.brt", "", 70, 20},
                    classCode),
      abbreviated_(makeBox("bmCheck1", "Hiển thị viết tắt học phần", [this] { writeUnitHeadings(); })),
      shown_{makeList("cbo1"), makeList("Cbo2")} {
  grid_->setFont(QFont("Arial", 9));
  txtTieuDe_->setText(kept(kTitleKey));
  shown_[0]->setToolTip("Tùy chọn hiển thị cột học lần 1");
  shown_[1]->setToolTip("Tùy chọn hiển thị cột học lần cuối");
  for (const Study study : {Study::First, Study::Again}) {
    ui::ComboList* list = shown_[size_t(study)];
    list->setTickMode(true);
    list->setFixedWidth(fontMetrics().averageCharWidth() * 24);
    connect(list, &ui::ComboList::ticksChanged, this,
            [this, study] { safely([&] { keepComponents(study); }); });
  }
  addChoices({{"Học kỳ:", cboHK_},
              {"Lần 1", shown_[0]},
              {"Lần 2", shown_[1]},
              {"Rộng", width_},
              {"Cao", height_},
              {"Tiêu đề:", txtTieuDe_},
              {{}, abbreviated_}});
  addTool({.key = "openTK", .caption = "Đọc thống kê bảng điểm", .icon = "chart"}, Right::Print,
          [this] { showStatistics(); });
  finishTools();
  showLatestTerm();
}

Period udeDiemtatCa::period() const {
  if (!chosenPeriod()) throw Refusal("Phải chọn học kỳ xem điểm.");
  return *chosenPeriod();
}

// --- The empty sheet -------------------------------------------------------------------------------------

void udeDiemtatCa::periodChanged() { SetupGrid(); }

void udeDiemtatCa::SetupGrid() {
  const ComponentPlan plan = componentPlan(class_, period());
  const QList<ListedStudent> students = studentsOnSheet({class_});
  students_ = codesOf(students);
  {
    const grid::Grid::Loading loading(*grid_);
    beginSheet(kStudentWidths, CaptionRow + int(students.size()));
    const Look heading{.bold = true, .back = kSheetHeading};
    const QStringList captions = QStringList("STT") + studentCaptions().mid(1);
    for (int column = 1; column < FirstMark; ++column) put(CaptionRow, column, captions[column - 1], heading);
    for (const auto& [row, caption] :
         {std::pair(UnitRow, "Học phần"), {CreditsRow, "ĐVHT"}, {StudyRow, "Lần học"}}) {
      put(row, Name, caption, heading);
      grid_->setRowHeight(row, kHeadingHeight);
    }
    for (int row = UnitRow; row <= CaptionRow; ++row) grid_->setRowColours(row, kSheetHeading);
    for (int i = 0; i < students.size(); ++i) putStudent(FirstStudent + i, i + 1, students[i]);
    AddMarkColumns(plan);
    drawTable({1, 1, grid_->rowCount(), grid_->columnCount()});
    grid_->setFrozen(CaptionRow, Name);
    offerComponents();
    ApplyColumnView();
    applySizes();
  }
  for (const QString& formula : plan.faultyFormulas)
    ShowErrorMsg("Công thức tính điểm của học phần lỗi: " + formula);
}

/// For each unit its components twice, and its total.
void udeDiemtatCa::AddMarkColumns(const ComponentPlan& plan) {
  units_.clear();
  columns_.clear();
  const auto add = [this](const MarkColumn& column) {
    columns_ << column;
    return grid_->addColumn(
        {QString::number(grid_->columnCount() + 1), {}, 0, grid::Cell::Text, grid::Centred});
  };
  for (const auto& [course, components] : plan.units) {
    const int first = grid_->columnCount() + 1;
    for (const Study study : {Study::First, Study::Again}) {
      const int begins = grid_->columnCount() + 1;
      for (const MarkComponent& component : components)
        put(CaptionRow, add({course.code, component, study}), component.caption, {.size = kSmall});
      PutTitleCell({StudyRow, begins, StudyRow, grid_->columnCount()},
                   study == Study::First ? "Lần 1" : "Lần 2", {.size = kSmall});
    }
    const int last = add({course.code, kTotal, Study::Both});
    PutTitleCell({StudyRow, last, CaptionRow, last}, kTotal.caption, {.size = kSmall, .bold = true});
    PutTitleCell({CreditsRow, first, CreditsRow, last}, sys::formatNumber(course.credits, {}), {});
    PutTitleCell({UnitRow, first, UnitRow, last}, {}, {.bold = true});
    units_.append({first, course});
  }
  writeUnitHeadings();
}

void udeDiemtatCa::writeUnitHeadings() {
  int number = 0;
  for (const auto& [column, course] : std::as_const(units_))
    grid_->setText(
        UnitRow, column,
        QString("%1. %2").arg(++number).arg(abbreviated_->isChecked() ? course.label() : course.name));
}

// --- Which columns are seen ------------------------------------------------------------------------------

void udeDiemtatCa::offerComponents() {
  ui::ComboItems items{{.text = "HS1", .key = "KDZZ"}, {.text = "HS2", .key = "KD~~"}};
  for (const MarkColumn& column : std::as_const(columns_))
    if (column.study == Study::First &&
        std::ranges::count(items, column.component.family(), &ui::ComboItem::key) == 0)
      items.append({.text = column.component.caption, .key = column.component.code});
  for (const size_t study : {0, 1}) {
    const QSignalBlocker quiet(shown_[study]);
    shown_[study]->setItems(study == 0 ? items + ui::ComboItems{{.text = kTotal.caption, .key = kTotal.code}}
                                       : items);
    const QStringList hidden = kept(kHiddenKeys[study]).split(u',');
    QStringList ticked;
    for (const ui::ComboItem& item : shown_[study]->items())
      if (!hidden.contains(item.key)) ticked << item.key;
    shown_[study]->setTickedKeys(ticked);
  }
}

/// Components that this period doesn't have stay hidden where they were.
void udeDiemtatCa::keepComponents(Study study) {
  const ui::ComboList& list = *shown_[size_t(study)];
  const QString& key = kHiddenKeys[size_t(study)];
  QStringList hidden = kept(key).split(u',', Qt::SkipEmptyParts);
  for (const ui::ComboItem& item : list.items()) {
    hidden.removeAll(item.key);
    if (!list.tickedKeys().contains(item.key)) hidden << item.key;
  }
  ApplyColumnView();
  keep(key, hidden.isEmpty() ? QString("") : hidden.join(u',') + u',');
}

void udeDiemtatCa::ApplyColumnView() {
  const grid::Grid::Loading loading(*grid_);
  const QStringList first = shown_[0]->tickedKeys(), again = shown_[1]->tickedKeys();
  for (int i = 0; i < columns_.size(); ++i)
    grid_->setColumnVisible(
        FirstMark + i,
        (columns_[i].study == Study::Again ? again : first).contains(columns_[i].component.family()));
}

void udeDiemtatCa::applySizes() {
  const grid::Grid::Loading loading(*grid_);
  for (int i = 0; i < columns_.size(); ++i)
    grid_->changeColumn(FirstMark + i, [this](grid::Column& column) { column.width = width_->value(); });
  // On a shrunk sheet the letters shrink less than the columns.
  const double room = 0.8 * grid_->columnAt(Name).width * kPixel;
  const report::Typeface& face = report::Typeface::of({"Arial", 9});
  for (int row = FirstStudent; row <= grid_->rowCount(); ++row)
    grid_->setRowHeight(
        row, std::max(height_->value(), face.width(grid_->text(row, Name)) > room ? kTwoLines : 0));
  // The captions need two lines in narrow columns.
  grid_->setRowHeight(CaptionRow, std::max(height_->value(), 28));
}

// --- Marks and figures -----------------------------------------------------------------------------------

/// Hidden columns are filled too: they may be shown again, and the totals need them.
void udeDiemtatCa::Loaddiem() {
  period();
  const bool withStatistics = isReadingAnew() && grid_->columnCount() >= FirstMark + columns_.size();
  if (grid_->rowCount() == 0) SetupGrid();
  keepTexts();
  keepSizes();
  const QString finalMark = GetMaDiemTong();
  const grid::Grid::Loading loading(*grid_);
  ui::Progress progress(students_.size(), windowTitle());
  for (const grades::StudentMarks& student : grades::loadMarks(students_)) {
    const int row = grid_->findRow(student.code);
    for (int i = 0; i < columns_.size(); ++i) {
      const auto& [unit, component, study] = columns_[i];
      const Studies studies = studiesOf(student, unit);
      const bool total = study == Study::Both, final = component.code == finalMark;
      const std::optional<double> mark =
          total ? std::max(markOf(studies.first, finalMark), markOf(studies.again, finalMark)).value_or(0)
                : markOf(study == Study::First ? studies.first : studies.again, component.code);
      const QColor usual = total ? kSheetHeading : final ? kPeach : QColor();
      put(row, FirstMark + i, mark ? sys::formatNumber(*mark, *mark > 0 ? "0.0" : "0") : QString(),
          {.bold = final});
      grid_->setCellColours(row, FirstMark + i, mark && *mark < grades::kPass ? grades::kBelow5 : usual);
    }
    progress.step();
  }
  if (withStatistics) showStatistics();
}

void udeDiemtatCa::showStatistics() {
  const Review review{Sheet::Overview, regulation_, period(), Goal::Graduation};
  if (grid_->rowCount() == 0) SetupGrid();
  const FigureColumns figures = overviewColumns(class_, review);
  const int first = FirstMark + int(columns_.size());
  const grid::Grid::Loading loading(*grid_);
  while (grid_->columnCount() >= first) grid_->removeColumn(grid_->columnCount());
  for (const FigureColumn& figure : figures) {
    grid::Column column = figure.column;
    const QString caption = std::exchange(column.caption, {});
    const int number = grid_->addColumn(column);
    PutTitleCell({UnitRow, number, CaptionRow, number}, caption, {.bold = true});
  }
  drawTable({1, first, CaptionRow + int(students_.size()), grid_->columnCount()});
  for (const grades::StudentMarks& student : grades::loadMarks(students_))
    showFigures(*grid_, grid_->findRow(student.code), first, figures, figuresOf(student, review));
  // They stand far behind the marks.
  grid_->setCurrentCell(std::min<int>(FirstStudent, grid_->rowCount()), grid_->column("xeploairl"));
}

void udeDiemtatCa::keepTexts() const { keep(kTitleKey, txtTieuDe_->text()); }

SheetShape udeDiemtatCa::shape() const {
  SheetShape sheet{.firstHeading = UnitRow,
                   .lastHeading = CaptionRow,
                   .lastRow = grid_->rowCount(),
                   .groupRow = UnitRow,
                   .repeatedColumns = Name,
                   .firstNumbers = FirstMark};
  if (txtTieuDe_->text().trimmed().isEmpty() || !chosenPeriod()) return sheet;
  const int number = period().number();
  sheet.titles << txtTieuDe_->text();
  if (isTerm(period()))
    sheet.titles << QString("Học kỳ %1 năm học %2").arg(number).arg(GetNamHocFromMaLop(class_, number));
  else if (period().isYear())
    sheet.titles << "Năm học " + GetNamHocFromMaLop(class_, 2 * number - 1);
  sheet.leftOut = {BirthDate, Birthplace};
  return sheet;
}
