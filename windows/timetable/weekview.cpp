#include "windows/timetable/weekview.h"

#include <QCheckBox>
#include <QSpinBox>

#include "reportlib/core/gridreport.h"
#include "rules/catalog/planchoices.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/plans/planweeks.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/printing/questions.h"
#include "windows/printing/reportoptions.h"
#include "windows/printing/showreport.h"

using grid::Cell;
using namespace timetable;
using By = XemTKB_Lop::By;

namespace {

// clang-format off
constexpr struct View {
  const char *key, *caption, *blocks;
  int nameSize, nameWidth;
} kViews[] = {
    {"ql_lop",   "Xem TKB theo lớp học",    "Tên lớp",       11, 90},
    {"ql_gv",    "Xem TKB theo giảng viên", "Giảng viên",    10, 90},
    {"ql_phong", "Xem TKB theo phòng học",  "Phòng",         14, 70},
    {"ql_lop",   "Xem TKB theo học phần",   "Thông tin lớp", 9,  200},
};

const struct Part {
  const char *caption, *box;
  QColor column, lesson;  ///< in the morning a lesson has the colour of its block
} kParts[] = {
    {"Sáng",  "Ca sáng",  {255, 255, 255}, {}},
    {"Chiều", "Ca chiều", {246, 246, 246}, {255, 224, 192}},
    {"Tối",   "Ca tối",   {235, 235, 235}, {240, 158, 159}},
};
// clang-format on

const QColor kSeveral(255, 0, 255), kExam(192, 64, 0);
constexpr int kFirstDayColumn = 4, kEmptySunday = 30;
constexpr char kWidth[] = "CotLuoiTKB", kHeight[] = "RowLuoiTKB", kUnitNames[] = "hienthitenhocphan";

int columnOf(int day, int part) { return kFirstDayColumn + day * Evening + part - 1; }

QColor blockColour(int number) {
  return number % 7 == 0   ? QColor(255, 240, 238)
         : number % 5 == 0 ? QColor(255, 252, 227)
         : number % 3 == 0 ? QColor(238, 255, 238)
         : number % 2 == 0 ? QColor(227, 252, 255)
                           : QColor(254, 215, 255);
}

QFont fontOf(const grid::Grid& grid, int size, bool bold, bool italic = false) {
  QFont font = grid.font();
  font.setPointSizeF(font.pointSizeF() * size / 10);
  font.setBold(bold);
  font.setItalic(italic);
  return font;
}

}  // namespace

// clang-format off
const ToolOf<XemTKB_Lop> XemTKB_Lop::kTools[] = {
    {"tkb_lop", "Xem thời khóa biểu",  "refresh",  Right::None,  &XemTKB_Lop::reload},
    {"excel",   "Chuyển sang excel",   "excel",    Right::Print, &XemTKB_Lop::exportToExcel},
    {"fix",     "Cố định tại cột này", "lock",     Right::None,  &XemTKB_Lop::freezeColumns, true},
    {"an",      "Ẩn dòng đã chọn",     "eye-off",  Right::None,  &XemTKB_Lop::hideRow, true},
    {"hien",    "Hiện tất cả các dòng","eye",      Right::None,  &XemTKB_Lop::showRows},
    {"anc",     "Ẩn cột đã chọn",      "left",     Right::None,  &XemTKB_Lop::hideColumn, true},
    {"hienc",   "Hiện tất cả các cột", "right",    Right::None,  &XemTKB_Lop::showAllColumns},
    {"tuychon", "Tùy chọn in",         "settings", Right::Print, &XemTKB_Lop::choosePrintOptions, true},
    {"in",      "In danh sách",        "print",    Right::Print, &XemTKB_Lop::print},
};
// clang-format on

QString XemTKB_Lop::keyOf(By by) { return kViews[int(by)].key; }
QString XemTKB_Lop::captionOf(By by) { return kViews[int(by)].caption; }

XemTKB_Lop::XemTKB_Lop(By by, const QString& term, const Week& week, const QString& site)
    : ChildWindow(captionOf(by), GetRight(keyOf(by))),
      by_(by),
      term_(term),
      week_(week),
      periods_(periodsPerPart()),
      chosen_(new ui::ComboList),
      parts_{new QCheckBox(kParts[0].box), new QCheckBox(kParts[1].box), new QCheckBox(kParts[2].box)},
      unitNames_(new QCheckBox("Hiện tên học phần")),
      rollCalls_(new QCheckBox("GV điểm danh")),
      width_(new QSpinBox),
      height_(new QSpinBox),
      grid_(addGrid("formTKBLop", {})) {
  setTools(kTools);
  chosen_->setItems(withAll(blocks(site)));
  chosen_->selectText(allItem().text);
  addBoxes();
  setContent(grid_);
  grid_->setEditable(false);
  grid_->setVerticalLines(true);
  reload();
}

void XemTKB_Lop::addBoxes() {
  const auto redraw = [this] { safely([this] { draw(); }); };
  const auto keep = [this](const char* key, int value) {
    safely([&] {
      draw();
      SetConfig(key, QString::number(value), {}, Scope::User);
    });
  };
  const StoredSettings settings({kWidth, kHeight, kUnitNames});
  for (const auto& [box, key, usual] :
       {std::tuple(width_, kWidth, "70"), std::tuple(height_, kHeight, "20")}) {
    box->setRange(10, 400);
    box->setSingleStep(5);
    box->setKeyboardTracking(false);
    box->setValue(settings.value(key, usual, Scope::User).toInt());
    connect(box, &QSpinBox::valueChanged, this, [keep, key = key](int value) { keep(key, value); });
  }
  unitNames_->setChecked(settings.value(kUnitNames, "1", Scope::User) == "1");
  connect(unitNames_, &QCheckBox::clicked, this, [keep](bool on) { keep(kUnitNames, on); });
  parts_[0]->setChecked(true);
  parts_[1]->setChecked(true);
  for (QCheckBox* box : {parts_[0], parts_[1], parts_[2], rollCalls_})
    connect(box, &QCheckBox::clicked, this, redraw);
  connect(chosen_, &ui::ComboList::chosen, this, redraw);
  addChoices({{"", chosen_},
              {"", parts_[0]},
              {"", parts_[1]},
              {"", parts_[2]},
              {"", unitNames_},
              {"", rollCalls_},
              {"Rộng", width_},
              {"Cao", height_}});
}

ui::ComboItems XemTKB_Lop::blocks(const QString& site) const {
  if (by_ == By::Room) return LoadCboPhongXepLich(site);
  ui::ComboItems items = by_ == By::Class     ? LoadCboLopTKB(term_, week_)
                         : by_ == By::Teacher ? LoadCboGVKeHoach(byCalendarYear(term_) ? "" : term_)
                                              : ui::ComboItems();
  // Also classes that have ended since, teachers who have finished, and those who only stand in.
  QSet<QString> known{QString()};
  for (const ui::ComboItem& item : std::as_const(items)) known += item.key.trimmed().toUpper();
  QMap<QString, QString> others;
  for (const Lesson& l : LoadTKBTuan(term_, week_).lessons) {
    if (known.contains(blockOf(l))) continue;
    const QString name = by_ == By::Teacher ? GetHoTenGV(l.teacher) : GetLopHPInfo(l.classCode);
    others[blockOf(l)] = by_ == By::Course ? name + " - " + GetHocPhanInfo(l.unit).name
                         : name.isEmpty()  ? blockOf(l)
                                           : name;
  }
  for (const auto [key, name] : others.asKeyValueRange())
    items.append({.text = name, .key = key, .more = {key}});
  return items;
}

QString XemTKB_Lop::blockOf(const Lesson& lesson) const {
  const QString key = by_ == By::Room      ? lesson.room
                      : by_ == By::Teacher ? lesson.teacher
                      : by_ == By::Class   ? lesson.classCode
                                           : lesson.unit + lesson.classCode;
  return key.trimmed().toUpper();
}

void XemTKB_Lop::reload() {
  const WeekLessons read = LoadTKBTuan(term_, week_);
  const auto anyAtNight = [](const QList<Lesson>& lessons, int periods) {
    return std::ranges::any_of(lessons,
                               [&](const Lesson& l) { return partOfDay(l.last, periods) == Evening; });
  };
  if (anyAtNight(read.lessons, periods_) && !anyAtNight(lessons_, periods_)) parts_[2]->setChecked(true);
  lessons_ = read.lessons;
  note_ = plans::weekNote(term_, week_.number);
  draw();
  if (read.skipped)
    ShowInfoMsg(QString("Có %1 buổi học thiếu thứ hoặc tiết nên không hiện được trong thời khóa biểu.")
                    .arg(read.skipped));
  else if (lessons_.isEmpty())
    ShowInfoMsg("Chưa xếp thời khóa biểu");
}

// --- Drawing ---------------------------------------------------------------------------------------------

void XemTKB_Lop::draw() {
  const grid::Grid::Loading loading(*grid_);
  showColumns();
  QHash<QString, QList<Lesson>> byBlock;
  for (const Lesson& lesson : std::as_const(lessons_)) byBlock[blockOf(lesson)] += lesson;
  byBlock.remove({});
  const QString only = chosen_->currentKey();
  int number = 0;
  for (const ui::ComboItem& block : chosen_->items())
    if (const auto own = byBlock.constFind(block.key.trimmed().toUpper());
        own != byBlock.cend() && (only.isEmpty() || only == block.key))
      drawBlock(block, ++number, *own);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    grid_->fitRow(row);
    grid_->setRowHeight(row, std::max(grid_->rowHeight(row), height_->value()));
  }
  drawNote();
}

void XemTKB_Lop::showColumns() {
  const View& view = kViews[int(by_)];
  const bool onePart = std::ranges::count_if(parts_, &QCheckBox::isChecked) == 1;
  const bool onSunday = std::ranges::count(lessons_, kSunday, &Lesson::weekday);
  QList<grid::Column> columns{{"stt", "STT", 32, Cell::Text, grid::Centred},
                              {"ten", view.blocks, view.nameWidth, Cell::Memo, grid::Centred},
                              {"tiet", "Tiết", 32, Cell::Text, grid::Centred}};
  QString title = "THỜI KHOÁ BIỂU";
  for (int weekday = kMonday; weekday <= kSunday; ++weekday)
    for (int part = 0; part < Evening; ++part) {
      const bool narrow = weekday == kSunday && !onSunday;
      const QString day = weekday == kSunday ? QString("CN") : QString("Thứ %1").arg(weekday);
      const QString dated = narrow ? day : day + week_.day(weekday).toString(" (dd/MM)");
      grid::Column column(QString("c%1_%2").arg(weekday).arg(part + 1),
                          onePart ? dated : QString(kParts[part].caption).left(narrow ? 1 : -1),
                          narrow ? kEmptySunday : width_->value(), Cell::Memo, grid::Centred);
      column.group = onePart ? QString() : dated;
      column.back = kParts[part].column;
      column.hidden = !parts_[part]->isChecked();
      if (onePart && !column.hidden && weekday == kMonday) title += ' ' + QString(kParts[part].box).toUpper();
      columns += column;
    }
  grid_->setColumns(columns);
  grid_->setFrozen(0, kFirstDayColumn - 1);
  grid_->setTitle(title + " - Tuần: " + week_.text());
}

void XemTKB_Lop::drawBlock(const ui::ComboItem& block, int number, const QList<Lesson>& lessons) {
  const int top = grid_->rowCount() + 1;
  for (int period = 1; period <= periods_; ++period)
    grid_->setText(grid_->addRow(block.key), "tiet", QString::number(period));
  for (const char* column : {"stt", "ten"}) grid_->merge(top, column, periods_, 1);
  grid_->setText(top, "stt", QString::number(number));
  grid_->setText(top, "ten",
                 block.text + (by_ == By::Course ? QString("\nSS: %1").arg(lessons.first().students) : ""));
  grid_->setCellFont(top, "ten", fontOf(*grid_, kViews[int(by_)].nameSize, true));
  grid_->setCellColours(top, "ten", blockColour(number));
  for (const WeekCell& cell : cellsOf(lessons, periods_)) drawCell(top, cell, blockColour(number));
  for (int column = 1; column <= grid_->columnCount(); ++column)
    grid_->setBorder(grid_->rowCount(), column, Qt::BottomEdge, grid::Border::Thick);
}

void XemTKB_Lop::drawCell(int top, const WeekCell& cell, const QColor& morning) {
  const int row = top + cell.first, column = columnOf(cell.day, cell.part);
  const bool isExam = std::ranges::any_of(cell.lessons, &Lesson::isExam);
  const bool isMarked = rollCalls_->isChecked() && std::ranges::any_of(cell.lessons, &Lesson::rollCalled);
  const QColor back = isExam                    ? kExam
                      : cell.lessons.size() > 1 ? kSeveral
                      : cell.part == Morning    ? morning
                                                : kParts[cell.part - 1].lesson;
  grid_->merge(row, column, cell.last - cell.first + 1, 1);
  grid_->setText(row, column, textOf(cell.lessons) + (isMarked ? "\n[Đã điểm danh]" : ""));
  grid_->setCellColours(row, column, back, isExam ? Qt::white : Qt::black);
  grid_->setCellFont(row, column, fontOf(*grid_, 9, isMarked));
  grid_->fitWords(row, column);
}

/// What the lessons of one cell have in common is said once.
QString XemTKB_Lop::textOf(const QList<Lesson>& lessons) const {
  QStringList classes, units, teachers, rooms, notes;
  for (const Lesson& lesson : lessons) {
    if (isBeyondScope(lesson)) {
      notes += "Đã có lịch";
      continue;
    }
    if (by_ == By::Teacher || by_ == By::Room) classes += GetLopHPInfo(lesson.classCode);
    if (by_ != By::Course)
      units += unitNames_->isChecked() ? GetHocPhanInfo(lesson.unit).name : GetTenHP(lesson.unit);
    if (by_ != By::Teacher) teachers += GetVietTatHoSoGV(lesson.teacher);
    if (by_ != By::Room && !lesson.room.isEmpty()) rooms += "P: " + lesson.room;
    notes += lesson.note;
  }
  QStringList lines;
  for (auto [label, values] : {std::pair("Lớp: ", classes),
                               {unitNames_->isChecked() ? "HP: " : "", units},
                               {"GV: ", teachers},
                               {"", rooms},
                               {"", notes}}) {
    values.removeAll(QString());
    values.removeDuplicates();
    if (!values.isEmpty()) lines += label + values.join(';');
  }
  return lines.join('\n');
}

void XemTKB_Lop::drawNote() {
  if (note_.isEmpty()) return;
  constexpr int kLine = 21;
  for (const bool isHeading : {true, false}) {
    const int row = grid_->addRow();
    grid_->merge(row, 1, 1, grid_->columnCount());
    grid_->setText(row, 1, isHeading ? "Ghi chú" : note_);
    grid_->setCellAlign(row, 1, grid::Align::Left);
    grid_->setCellFont(row, 1, fontOf(*grid_, 10, isHeading, !isHeading));
    grid_->setRowHeight(row, kLine * (isHeading ? 1 : int(note_.count('\n')) + 1) + 4);
  }
}

// --- Tools -----------------------------------------------------------------------------------------------

void XemTKB_Lop::exportToExcel() {
  const QString path = askForWorkbook();
  if (!path.isEmpty()) ExportGridToExcel(*grid_, path);
}

void XemTKB_Lop::freezeColumns() { grid_->setFrozen(0, grid_->currentColumn()); }
void XemTKB_Lop::hideRow() { grid_->setRowVisible(chosenRow(*grid_), false); }
void XemTKB_Lop::hideColumn() { grid_->setColumnVisible(grid_->currentColumn(), false); }

void XemTKB_Lop::showRows() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, true);
}

void XemTKB_Lop::showAllColumns() {
  for (int column = 1; column <= grid_->columnCount(); ++column)
    grid_->setColumnVisible(
        column, column < kFirstDayColumn || parts_[(column - kFirstDayColumn) % Evening]->isChecked());
}

void XemTKB_Lop::choosePrintOptions() {
  udeRptOption options(gridTemplateFile(*grid_), grid_->layoutName(), usualLayout(*grid_));
  ui::dialogs().run(options);
}

void XemTKB_Lop::print() {
  ShowReport(*grid_,
             {.usualTitle = grid_->title().section(" - ", 0, 0), .rptHeaderCenter = "Tuần: " + week_.text()});
}
