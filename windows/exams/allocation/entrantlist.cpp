#include "windows/exams/allocation/entrantlist.h"

#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/shared/exams/examlist.h"

using grid::Cell;

namespace exams {
namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~1",       "TT",        30,  Cell::RowNumber},
    {"mahs",     "SBD",       60,  Cell::Text,   grid::Centred},
    {"hoten",    "Họ và tên", 150, Cell::Text},
    {"ngaySinh", "Ngày sinh", 80,  Cell::Text,   grid::Centred},
    {"NoiSinh",  "Nơi sinh",  100, Cell::Text},
    {"Lop",      "Lớp",       100, Cell::Text},
    {"diem",     "Điểm",      45,  Cell::Number, grid::Format("0.0")},
};
// clang-format on

const QColor kPassed(240, 158, 159);

/// They are read for every subject, so a box would be in the way.
QLabel* makeRemarks() {
  constexpr int kMostLines = 8;
  auto* label = new QLabel;
  label->setObjectName("lblKhongThi");
  label->setWordWrap(true);
  label->setAlignment(Qt::AlignTop);
  label->setContentsMargins(6, 0, 6, 3);
  label->setMaximumHeight(label->fontMetrics().lineSpacing() * kMostLines);
  label->hide();
  return label;
}

}  // namespace

std::span<const grid::Column> EntrantList::columns() { return kColumns; }

EntrantList::EntrantList(grid::Grid* grid, const ExamChoice& chosen)
    : QObject(grid),
      withMarks(new QCheckBox("Hiện điểm thi tốt nghiệp")),
      numbers(new NumberBoxes),
      byName(new QRadioButton("Theo họ tên A-Z")),
      remarks(makeRemarks()),
      grid_(grid),
      chosen_(chosen) {
  grid_->setEditable(false);
  const auto showAnew = [this] { guarded("QL_udePhongThi", [this] { show(); }); };
  connect(withMarks, &QCheckBox::toggled, this, showAnew);
  connect(byName, &QRadioButton::toggled, this, showAnew);
}

void EntrantList::clear() {
  withMarks->setVisible(chosen_.round.kind == Kind::Graduation);
  renumbered_.clear();
  grid_->clear();
  read_ = nullptr;
}

void EntrantList::show() {
  if (!read_) return;
  const QList<Entrant> entrants = read_(&told_);
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const Entrant& one : entrants) grid_->setRowVisible(add(one), !leftOut_.contains(one.student));
    if (byName->isChecked()) SapXepHoTen(*grid_);
    grid_->numberRows();
  }
  showRemarks();
}

void EntrantList::showForSubject() { read_ ? show() : LoadDSThiSinh(); }

int EntrantList::add(const Entrant& one) {
  const int row = grid_->addRow(one.student);
  grid_->setText(row, "mahs", one.number);
  grid_->setText(row, "hoten", one.name);
  grid_->setText(row, "ngaySinh", one.birthDate);
  grid_->setText(row, "NoiSinh", one.birthplace);
  grid_->setText(row, "Lop", GetThongTinLop(one.student).name);
  if (one.mark) grid_->setNumber(row, "diem", *one.mark);
  if (one.passed) grid_->setRowColours(row, kPassed);
  return row;
}

/// It speaks of nobody whom the user has taken out of the list.
void EntrantList::showRemarks() {
  Remarks shown = told_;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->isRowVisible(row)) shown.remove(grid_->rowKey(row));
  const QString text = linesOf(shown).join('\n');
  remarks->setText(text);
  remarks->setToolTip(text);
  remarks->setVisible(!text.isEmpty());
}

EntrantChoice EntrantList::choice(bool onlyUnplaced) const {
  return {chosen_.needRound(), chosen_.subject(), onlyUnplaced,
          chosen_.round.kind == Kind::Graduation && withMarks->isChecked(), renumbered_};
}

void EntrantList::list(const Read& read) {
  read_ = read;
  leftOut_.clear();
  show();
}

void EntrantList::LoadDSThiSinh() {
  list([this](Remarks* left) { return entrantsUnder(chosen_.round.classes, choice(false), left); });
}

void EntrantList::loadUnplaced() {
  list([this](Remarks* left) { return entrantsUnder(chosen_.round.classes, choice(true), left); });
}

void EntrantList::LoadDSClipboard() {
  list([this, students = clippedStudents()](Remarks* left) {
    return entrantsAmong(students, choice(true), left);
  });
}

void EntrantList::listUnder(const QStringList& codes) {
  list([this, codes](Remarks* left) { return entrantsUnder(codes, choice(false), left); });
}

void EntrantList::listAgain(const QStringList& students) {
  const grid::Grid::Loading loading(*grid_);
  QStringList missing;
  for (const QString& one : students) {
    leftOut_ -= one;
    if (const int row = grid_->findRow(one))
      grid_->setRowVisible(row, true);
    else
      missing += one;
  }
  if (!missing.isEmpty())
    for (const Entrant& one : entrantsAmong(missing, choice(false))) add(one);
  if (byName->isChecked()) SapXepHoTen(*grid_);
  grid_->numberRows();
  showRemarks();
}

void EntrantList::hide(const QList<int>& rows) {
  const grid::Grid::Loading loading(*grid_);
  for (const int row : rows) {
    grid_->setRowSelected(row, false);
    grid_->setRowVisible(row, false);
  }
  grid_->numberRows();
  showRemarks();
}

void EntrantList::hideSelected() {
  const QList<int> rows = chosenRows(*grid_);
  for (const QString& student : rowKeys(*grid_, rows)) leftOut_ += student;
  hide(rows);
}

/// Whether or not the list shows their marks.
void EntrantList::hidePassed() {
  chosen_.needSubject();
  EntrantChoice marked = choice(false);
  marked.withMarks = true;
  QList<int> passed;
  for (const Entrant& one : entrantsAmong(shownKeys(*grid_), marked))
    if (one.passed) passed += grid_->findRow(one.student);
  hide(passed);
}

void EntrantList::sortByName() {
  if (byName->isChecked()) return SapXepHoTen(*grid_);
  byName->setChecked(true);  // lists them so, and those of the next subject, too
}

void EntrantList::numberStudents() {
  const QList<int> rows = shownRows(*grid_);
  QStringList given;
  renumbered_ +=
      askBeforeReplacing([&](const Replacing& decided) {
        given = numberEntrants(chosen_.needRound(), rowKeys(*grid_, rows), numbers->pattern(), decided);
      }).allowed;
  for (qsizetype i = 0; i < rows.size(); ++i) grid_->setText(rows[i], "mahs", given[i]);
}

QList<Numbered> EntrantList::numbered(const QList<int>& rows) const {
  QList<Numbered> students;
  for (const int row : rows)
    students +=
        Numbered{grid_->rowKey(row), grid_->text(row, "mahs"), renumbered_.contains(grid_->rowKey(row))};
  return students;
}

void EntrantList::KtraSBD() const {
  for (const int row : shownRows(*grid_))
    if (grid_->text(row, "mahs").trimmed().isEmpty())
      throw Refusal("Chưa có Số báo danh nên không thể xếp phòng");
}

}  // namespace exams
