#include "windows/records/classallocation.h"

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/records/allocation.h"
#include "system/clock.h"
#include "windows/records/studentdialogs.h"
#include "windows/shared/students/clipmoves.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~1",     "TT",        32,  Cell::RowNumber, grid::Back(224, 224, 224)},
    {"malop",  "Mã lớp",    100, Cell::Text, grid::Locked, grid::Centred, grid::Names(grid::RowName::Code)},
    {"tenLop", "Tên lớp",   150, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"phong",  "Phòng học", 80,  Cell::Text, grid::Locked, grid::Centred},
    {"SoGhe",  "Số ghế",    60,  Cell::Number, grid::Centred, grid::Format("0")},
    {"XepLop", "Xếp lớp",   60,  Cell::Check},
    {"Ghichu", "Ghi chú",   140, Cell::Text},
};
// clang-format on

constexpr int kFirstIntake = 2001;

QList<records::ClassSeats> tickedClasses(const grid::Grid& grid) {
  QList<records::ClassSeats> classes;
  for (const int row : grid::tickedRows(grid, "XepLop"))
    classes.append({.code = grid.rowKey(row), .seats = std::max(0, qRound(grid.number(row, "SoGhe")))});
  return classes;
}

int seatsOf(const QList<records::ClassSeats>& classes) {
  int seats = 0;
  for (const records::ClassSeats& one : classes) seats += one.seats;
  return seats;
}

}  // namespace

const ToolOf<udePhanLop> udePhanLop::kTools[] = {
    {"xeplop", "Phát sinh", "check", Right::Edit, &udePhanLop::TuDongXepLop},
    {"xong", "Xong", "close", Right::None, &udePhanLop::finish},
};

udePhanLop::udePhanLop(const TreeChoice& applicants)
    : ChildWindow("Phân lớp tự động", records::allocationRights()),
      majors_(new ui::ComboList),
      years_(new ui::ComboList),
      grid_(addGrid("udePhanLop", kColumns)) {
  setTools(kTools);
  ui::ComboItems majors = FillNganhList();
  majors.removeIf(
      [](const ui::ComboItem& major) { return isApplicant(major.key) || major.key.size() != kMajorCode; });
  majors_->setItems(majors);
  for (int year = kFirstIntake; year <= sys::today().year() + 2; ++year)
    years_->addItem({.text = QString::number(year), .key = QString::number(year).right(2), .number = year});
  years_->selectNumber(sys::today().year());
  addChoices({{"Ngành đào tạo:", majors_}, {"Khóa học:", years_}});
  setContent(grid_);
  for (ui::ComboList* list : {majors_, years_})
    connect(list, &ui::ComboList::chosen, this, &udePhanLop::LoadLopPhanLop);
  connect(grid_, &grid::Grid::changesFinished, this, &udePhanLop::tinhSoGhe);
  resize(fontMetrics().averageCharWidth() * 105, fontMetrics().height() * 24);
  udePhanLop::choose(applicants);
}

/// An applicant's code tells the major and the year that were applied for.
void udePhanLop::choose(const TreeChoice& applicants) {
  ListSV_ = applicants.students;
  if (const QString first = ListSV_.value(0); !first.isEmpty()) {
    majors_->selectKey('1' + first.mid(1, kMajorCode - 1));
    years_->selectKey(cohortOf(first));
  }
  LoadLopPhanLop();
}

void udePhanLop::LoadLopPhanLop() {
  grid_->clear();
  try {
    if (!majors_->currentKey().isEmpty())
      for (const records::ClassSeats& one :
           records::classesToFill(majors_->currentKey(), years_->currentKey())) {
        const int row = grid_->addRow(one.code);
        grid_->setText(row, "malop", one.code);
        grid_->setText(row, "tenLop", one.name);
        grid_->setText(row, "phong", one.room);
        grid_->setNumber(row, "SoGhe", one.seats);
        grid_->setChecked(row, "XepLop", false);
      }
  } catch (const std::exception& failure) {
    ShowError(failure, "udePhanLop-Loaddata");
  }
  grid_->numberRows();
  tinhSoGhe();
}

void udePhanLop::tinhSoGhe() {
  const QList<records::ClassSeats> classes = tickedClasses(*grid_);
  grid_->setTitle(QString("Tổng số ( %1 lớp; Số lượng sắp xếp: %2 sinh viên )")
                      .arg(classes.size())
                      .arg(seatsOf(classes)));
  setChanged(false);  // ticks and seats are never stored
}

void udePhanLop::TuDongXepLop() {
  if (grid_->rowCount() == 0) return;
  const QList<records::ClassSeats> classes = tickedClasses(*grid_);
  QStringList coming = ListSV_;
  askAbout(records::whoNeverCame(coming), "Vẫn xếp lớp cho những người này?", coming);
  if (coming.isEmpty() && !ListSV_.isEmpty()) return;
  if (!AskYesNo(QString("Tổng số Sinh viên là: %1\nTổng số lớp là          : %2\n"
                        "Tổng số ghế là         : %3\nChắc chắn xếp lớp tự động?")
                    .arg(coming.size())
                    .arg(classes.size())
                    .arg(seatsOf(classes))))
    return;
  ListSV_ = coming;  // a second run doesn't bring in the others
  const MoveResult result = records::TuDongXepLop(ListSV_, classes);
  ListSV_.removeIf([&](const QString& applicant) { return result.newCodes.contains(applicant); });
  // A second run fills only the seats that are still free.
  for (const QString& student : result.newCodes)
    if (const int row = grid_->findRow(student.left(kClassCode)))
      grid_->setNumber(row, "SoGhe", grid_->number(row, "SoGhe") - 1);
  tinhSoGhe();
  tellOfMove(result, "Hoàn thành thao tác xếp lớp tự động");
}
