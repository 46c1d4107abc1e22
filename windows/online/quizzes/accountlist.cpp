#include "windows/online/quizzes/accountlist.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include "grid/listing.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "system/search.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/headingrows.h"
#include "windows/online/colours.h"

using grid::Cell;

void spreadTicks(grid::Grid& grid) {
  QObject::connect(&grid, &grid::Grid::changed, &grid, [&grid](int heading) {
    const auto isHeading = [&](int row) { return grid.rowLevel(row) == grid::Heading; };
    if (!isHeading(heading)) return;
    const bool ofAll = isHeading(heading + 1);
    for (int row = heading + 1; row <= grid.rowCount(); ++row) {
      if (isHeading(row) && !ofAll) break;
      if (!grid.isRowHidden(row)) grid.setChecked(row, "chon", grid.isChecked(heading, "chon"));
    }
  });
}

QList<int> tickedRows(const grid::Grid& grid) {
  QList<int> rows = grid::tickedRows(grid, "chon");
  rows.removeIf([&](int row) { return grid.rowLevel(row) == grid::Heading; });
  return rows;
}

QList<grid::Column> AccountList::columns(const QString& loginCaption) {
  // clang-format off
  return {
      {"Stt",   "Stt",        72,  Cell::Text, grid::Locked},
      {"MaHS",  "Mã HS",      92,  Cell::Text, grid::Locked, grid::Names(grid::RowName::Code)},
      {"Masv",  loginCaption, 92,  Cell::Text, grid::Locked},
      {"lop",   "Lớp",        95,  Cell::Text, grid::Locked},
      {"HoTen", "Họ và tên",  145, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
      {"chon",  "[x]",        30,  Cell::Check, grid::Back(240, 158, 159)},
  };
  // clang-format on
}

AccountList::AccountList(grid::Grid* grid) : grid_(grid), search_(new QLineEdit), title_(grid->title()) {
  search_->setPlaceholderText("Nhập tên hoặc mã để tìm.");
  search_->setClearButtonEnabled(true);
  auto* column = new QVBoxLayout(this);
  column->setContentsMargins(0, 2, 0, 0);
  column->setSpacing(2);
  column->addWidget(search_);
  column->addWidget(grid_, 1);
  spreadTicks(*grid_);
  connect(search_, &QLineEdit::textChanged, this, &AccountList::search);
}

void AccountList::fill(const QList<moodle::Account>& accounts, const QString& subject) {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(subject.isEmpty() ? title_ : title_ + ": " + subject);
  if (!accounts.isEmpty()) {
    const int whole = grid_->addRow();
    grid_->setRowColours(whole, online::kPink);
    standForOthers(*grid_, whole);
  }
  QString classCode;
  int classes = 0, inClass = 0, all = 0;
  for (const moodle::Account& account : accounts) {
    const QString own = account.student.left(kClassCode), className = GetLopHPInfo(own);
    if (std::exchange(classCode, own) != own) {
      const int heading = grid_->addRow();
      grid_->setRowColours(heading, kHeadingRow);
      standForOthers(*grid_, heading);
      grid_->setText(heading, "Stt", QString::number(++classes));
      grid_->setText(heading, "HoTen", className);
      inClass = 0;
    }
    const int row = grid_->addRow(account.student, account.id);
    grid_->setRowLevel(row, grid::Group1);
    grid_->setText(row, "Stt", QString("%1.%2.%3").arg(classes).arg(++inClass).arg(++all));
    grid_->setText(row, "MaHS", account.student);
    grid_->setText(row, "Masv", account.username);
    grid_->setText(row, "lop", className);
    grid_->setText(row, "HoTen", account.name);
  }
  search();
}

void AccountList::search() {
  const sys::Search wanted(search_->text());
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowLevel(row) == grid::Heading) continue;
    QString text;
    for (const char* column : {"MaHS", "Masv", "lop", "HoTen"}) text += grid_->text(row, column) + ' ';
    grid_->setRowVisible(row, wanted.isEmpty() || wanted.finds(text));
  }
}

QList<int> AccountList::picked() const {
  const QList<int> rows = tickedRows(*grid_);
  if (rows.isEmpty()) throw Refusal("Chưa chọn dòng nào ở cột [x] của \"" + title_ + "\".");
  return rows;
}

QStringList AccountList::tickedStudents() const { return rowKeys(*grid_, picked()); }

QString AccountList::tickedNames() const { return RowNames(*grid_, picked(), "HoTen"); }

QList<qint64> AccountList::tickedAccounts() const {
  QList<qint64> accounts;
  for (const int row : picked()) accounts += grid_->rowId(row);
  return accounts;
}
