#include "windows/attendance/lessoncontents.h"

#include "rules/catalog/lessons.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "widgets/datebox.h"
#include "windows/base/guarded.h"
#include "windows/base/tablerows.h"

using grid::Cell;
using grid::Locked;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",          "TT",             40,  Cell::RowNumber, grid::Centred},
    {"tieude",       "Tiêu đề",        210, Cell::Memo,   Locked, grid::Names(grid::RowName::Title)},
    {"Noidung",      "Nội dung",       300, Cell::Memo,   Locked},
    {"SotietLT",     "Lý thuyết ",     50,  Cell::Number, Locked},
    {"SotietTH",     "Thực hành",      50,  Cell::Number, Locked},
    {"SotietKT",     "Kiểm tra",       50,  Cell::Number, Locked},
    {"LoaiBaiGiang", "Loại bài giảng", 90,  Cell::List,   Locked, Tag("TI")},
    {"magv",         "Giáo viên",      140, Cell::List,   Tag("staff")},
    {"Ghichu",       "Ghi chú",        100, Cell::Text,   Locked},
    {"ngayhoc",      "Ngày học DK",    90,  Cell::Date},
};
// clang-format on

const QColor kCurrent(255, 224, 192);

}  // namespace

std::span<const grid::Column> LessonContents::columns() { return kColumns; }

LessonContents::LessonContents(grid::Grid* grid) : QObject(grid), grid_(grid) {
  grid_->setTitle("Nội dung chi tiết");
  offerLists(*grid_);
  connect(grid_, &grid::Grid::currentChanged, this, &LessonContents::setCurrent);
  connect(grid_, &grid::Grid::changing, this, [this](int row, int column) {
    typedOver_ = column == grid_->column("magv") ? grid_->code(row, column) : grid_->text(row, column);
  });
  connect(grid_, &grid::Grid::changed, this, &LessonContents::store);
}

void LessonContents::LoadNoiDungBaiGiang(const attendance::Roll& roll,
                                         const QList<attendance::AbsenceRecord>& records) {
  roll_ = roll;
  log_ = timetable::LoadBaiGiang(roll.unit, roll.owner.trimmed());
  showLessons();
  chooseFor({}, records);
}

void LessonContents::showLessons() {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  if (roll_.unit.isEmpty()) return;
  for (const sql::Row lesson : catalog::loadLessons({roll_.unit, attendance::lessonClassOf(roll_)})) {
    const int row = grid_->addRow();
    showRecord(*grid_, row, lesson);
    grid_->setRowId(row, lesson["ID"].integer());
    grid_->fitRow(row);
  }
  grid_->numberRows();
}

void LessonContents::chooseFor(QDate day, const QList<attendance::AbsenceRecord>& records) {
  int last = 0, ofDay = 0;
  for (const attendance::AbsenceRecord& record : records) {
    last = std::max(last, record.lesson);
    if (record.day == day) ofDay = std::max(ofDay, record.lesson);
  }
  setCurrent(std::min(ofDay > 0 ? ofDay : last + 1, grid_->rowCount()));
}

void LessonContents::pointTo(QDate day) {
  const grid::Grid::Loading loading(*grid_);
  if (const int lesson = timetable::FindBaiGiangNgay(day, log_).ViTri;
      lesson > 0 && lesson <= grid_->rowCount())
    grid_->setCurrentCell(lesson, "tieude");
}

void LessonContents::setCurrent(int lesson) {
  current_ = lesson;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    grid_->setRowColours(row, row == lesson ? kCurrent : QColor());
}

void LessonContents::store(int row, int column) {
  const bool isTeacher = column == grid_->column("magv");
  const QString text = grid_->text(row, column);
  Edited<QString> teacher{typedOver_, text.isEmpty() ? QString() : grid_->code(row, column)};
  Edited<QDate> day{ui::DateBox::read(typedOver_), ui::DateBox::read(text)};
  try {
    isTeacher ? attendance::setLessonTeacher(roll_, grid_->rowId(row), teacher)
              : attendance::setLessonDate(roll_, grid_->rowId(row), day);
  } catch (const Overtaken& newer) {
    ShowRefusal(newer.what());
    isTeacher ? grid_->setCell(row, column, GetHoTenGV(teacher.now), teacher.now)
              : grid_->setText(row, column, day.now.toString("dd/MM/yyyy"));
  } catch (const std::exception& failure) {
    ShowError(failure, "udeDiemdanh");
  }
}
