#include "grid/table.h"

#include <numeric>

#include "grid/forms.h"

namespace grid {
namespace {

/// The same for "MaHs", "MAHS" and "mahs".
size_t keyHash(QStringView key) {
  size_t hash = 17;
  for (const QChar letter : key) hash = hash * 31 + letter.toCaseFolded().unicode();
  return hash;
}

/// A row with those of lower levels, which move with it.
struct Entry {
  int row = 0;
  std::vector<Entry> below;
  std::vector<int> beside;  ///< rows that go with it
};

std::unique_ptr<Row> newRow(const QString& key, qint64 id, int place) {
  auto row = std::make_unique<Row>();
  row->key = key;
  row->id = id;
  row->place = place;
  return row;
}

}  // namespace

const ColumnData Table::kNoColumn;
const Row Table::kNoRow;

// --- Columns --------------------------------------------------------------------------------------------

int Table::findColumn(const QString& key) const {
  if (key.isEmpty()) return 0;
  const size_t hash = keyHash(key);
  for (const ColumnData& column : columns_)
    if (column.keyHash == hash && column.key.compare(key, Qt::CaseInsensitive) == 0)
      return int(&column - columns_.data()) + 1;
  return 0;
}

int Table::findColumn(Cell kind) const {
  const auto found = std::ranges::find(columns_, kind, &ColumnData::kind);
  return found == columns_.end() ? 0 : int(found - columns_.begin()) + 1;
}

int Table::findColumn(const ColumnData& before, int number) const {
  return before.key.isEmpty() ? std::min(number, columnCount()) : findColumn(before.key);
}

void Table::indexColumns() {
  for (int place = 1; place <= columnCount(); ++place) columns_[order_[place - 1] - 1].place = place;
  for (ColumnData& column : columns_) column.keyHash = keyHash(column.key);
}

void Table::setColumns(std::span<const Column> columns) {
  columns_ = std::vector<ColumnData>(columns.begin(), columns.end());
  order_.resize(columns.size());
  std::iota(order_.begin(), order_.end(), 1);
  indexColumns();
}

void Table::insertColumn(int before, const Column& column) {
  const int place = before <= columnCount() ? columns_[before - 1].place : columnCount() + 1;
  for (int& number : order_) number += number >= before;
  order_.insert(order_.begin() + place - 1, before);
  columns_.emplace(columns_.begin() + before - 1, column);
  for (Row& row : rows()) row.insertColumn(before);
  indexColumns();
}

void Table::removeColumn(int number) {
  std::erase(order_, number);
  for (int& other : order_) other -= other > number;
  columns_.erase(columns_.begin() + number - 1);
  for (Row& row : rows()) row.removeColumn(number);
  indexColumns();
}

void Table::changeColumn(int number, const std::function<void(ColumnData&)>& change) {
  change(columns_[number - 1]);
  indexColumns();
}

void Table::moveColumn(int number, int before) {
  std::erase(order_, number);
  order_.insert(before ? std::ranges::find(order_, before) : order_.end(), number);
  indexColumns();
}

void Table::setOrder(const QList<int>& columns) {
  std::vector<int> places;
  for (const int column : columns) places.push_back(columns_.at(size_t(column - 1)).place);
  std::ranges::sort(places);
  for (size_t i = 0; i < places.size(); ++i) order_[places[i] - 1] = columns[qsizetype(i)];
  indexColumns();
}

int Table::nextPlace(int place, int step) const {
  do place += step;
  while (place >= 1 && place <= columnCount() && !isShownPlace(place));
  return place >= 1 && place <= columnCount() ? place : 0;
}

// --- Rows -----------------------------------------------------------------------------------------------

int Table::numberOf(const Row* row) const {
  return int(std::ranges::find(rows_, row, &std::unique_ptr<Row>::get) - rows_.begin()) + 1;
}

void Table::addRow(const QString& key, qint64 id) {
  rows_.push_back(newRow(key, id, std::numeric_limits<int>::max()));
  foldsStale_ = foldsStale_ || folded_ > 0;
}

void Table::insertRow(int before, const QString& key, qint64 id) {
  rows_.insert(rows_.begin() + before - 1, newRow(key, id, row(before - 1).place));
  stretchSpans(before);
  rowsMoved();
}

void Table::removeRow(int number) {
  shrinkSpans(number);
  levelled_ -= row(number).level != 0;
  folded_ -= row(number).folded;
  rows_.erase(rows_.begin() + number - 1);
  rowsMoved();
}

void Table::swapRows(int a, int b) {
  std::swap(rows_[a - 1], rows_[b - 1]);
  reordered_ = false;
  dropTornSpans();
  rowsMoved();
}

Table Table::takeRows() {
  Table taken = std::exchange(*this, Table());
  columns_ = taken.columns_;
  order_ = taken.order_;
  editable = taken.editable;
  return taken;
}

void Table::rowsMoved() {
  keysChanged();
  foldsStale_ = foldsStale_ || folded_ > 0;
}

void Table::keysChanged() {
  keys_.clear();
  indexed_ = 0;
}

int Table::findRow(const QString& key, int from) const {
  if (key.isEmpty()) return 0;
  // The index grows with the rows, so that finding while filling stays quick.
  for (; indexed_ < rowCount(); ++indexed_) {
    const QString& next = rows_[indexed_]->key;
    if (!keys_.contains(next)) keys_.insert(next, indexed_ + 1);
  }
  const int first = keys_.value(key);
  if (first == 0 || first >= from) return first;
  for (int row = from; row <= rowCount(); ++row)
    if (rows_[row - 1]->key == key) return row;
  return 0;
}

void Table::setKey(int row, const QString& key) {
  rows_[row - 1]->key = key;
  if (row <= indexed_) keysChanged();
}

void Table::reorder(int frozen, const std::function<bool(int row, int other)>& before) {
  if (!std::exchange(reordered_, true))
    for (int row = 1; row <= rowCount(); ++row) rows_[row - 1]->place = row;
  frozen = std::min(frozen, rowCount());
  int next = frozen + 1;
  std::vector<int> last;
  const std::function<std::vector<Entry>(int)> readBelow = [&](int level) {
    std::vector<Entry> entries;
    while (next <= rowCount() && rows_[next - 1]->level >= level) {
      if (const Aside aside = rows_[next - 1]->aside;
          aside == Aside::Last || (aside == Aside::WithRowAbove && !entries.empty())) {
        (aside == Aside::Last ? last : entries.back().beside).push_back(next++);
        continue;
      }
      const int own = rows_[next - 1]->level;
      entries.push_back({.row = next++});
      entries.back().below = readBelow(own + 1);
    }
    return entries;
  };

  std::vector<std::unique_ptr<Row>> ordered;
  ordered.reserve(rows_.size());
  std::move(rows_.begin(), rows_.begin() + frozen, std::back_inserter(ordered));
  const std::function<void(std::vector<Entry>&)> place = [&](std::vector<Entry>& entries) {
    std::ranges::stable_sort(entries, before, &Entry::row);
    for (Entry& entry : entries) {
      ordered.push_back(std::move(rows_[entry.row - 1]));
      for (const int row : entry.beside) ordered.push_back(std::move(rows_[row - 1]));
      place(entry.below);
    }
  };
  std::vector<Entry> all = readBelow(std::numeric_limits<int>::min());
  place(all);
  for (const int row : last) ordered.push_back(std::move(rows_[row - 1]));
  rows_ = std::move(ordered);
  dropTornSpans();
  rowsMoved();
}

QList<int> Table::rowsInOrder() const {
  QList<int> numbers(rowCount());
  std::iota(numbers.begin(), numbers.end(), 1);
  if (reordered_) std::ranges::stable_sort(numbers, {}, [this](int row) { return rows_[row - 1]->place; });
  return numbers;
}

void Table::numberRows() {
  const int numbers = findColumn(Cell::RowNumber);
  if (numbers == 0) return;
  int count = 0;
  for (Row& row : rows())
    row.setText(numbers, row.hidden ? QString() : QString::number(++count), columnCount());
}

// --- Outline --------------------------------------------------------------------------------------------

bool Table::isOpenHeading(int row, int column) const {
  return this->row(row).locked && !isLocked(row, column);
}

void Table::setLevel(int row, int level) {
  Row& changed = *rows_[row - 1];
  levelled_ += int(level != 0) - int(changed.level != 0);
  changed.level = level;
  foldsStale_ = foldsStale_ || folded_ > 0;
}

void Table::setFolded(int row, bool folded) {
  Row& heading = *rows_[row - 1];
  folded_ += int(folded) - int(heading.folded);
  foldsStale_ = foldsStale_ || heading.folded != folded;
  heading.folded = folded;
}

void Table::updateFolds() const {
  foldsStale_ = false;
  int foldedLevel = std::numeric_limits<int>::max();  // of the outermost folded heading above
  for (const auto& row : rows_) {
    row->underFold = row->level > foldedLevel;
    if (!row->underFold) foldedLevel = row->folded ? row->level : std::numeric_limits<int>::max();
  }
}

int Table::hiddenLines() const {
  int hidden = 0;
  for (int row = 1; row <= rowCount(); ++row)
    hidden += this->row(row).hidden && this->row(row).isLine() && !isHeading(row);
  return hidden;
}

int Table::nextRow(int row, int step) const {
  do row += step;
  while (row >= 1 && row <= rowCount() && !isShown(row));
  return row >= 1 && row <= rowCount() ? row : 0;
}

int Table::outlinePlace() const {
  for (int place = 1; place <= columnCount(); ++place) {
    const Column& column = this->column(columnAt(place));
    if (!column.hidden && column.kind != Cell::RowNumber && column.kind != Cell::Check) return place;
  }
  return 0;
}

// --- Cells ----------------------------------------------------------------------------------------------

bool Table::isCellLocked(int row, int column) const {
  const Row& here = this->row(row);
  if (!isCell(row, column) || here.aside != Aside::No) return true;
  const CellLook* look = here.cellLook(column);
  return look && look->locked ? *look->locked : here.locked || this->column(column).locked;
}

bool Table::isLocked(int row, int column) const {
  return !editable || this->column(column).kind == Cell::RowNumber || isCellLocked(row, column);
}

bool Table::isEmpty(int row) const {
  for (int column = 1; column <= columnCount(); ++column)
    if (!isLocked(row, column) && this->column(column).kind != Cell::Check && !this->row(row).isEmpty(column))
      return false;
  return true;
}

QString Table::shownText(int row, int column) const {
  return asShown(this->column(column), this->row(row).text(column));
}

Qt::Alignment Table::alignment(int row, int column) const {
  const CellLook* look = this->row(row).cellLook(column);
  const Column& about = this->column(column);
  switch (look && look->align != Align::Default ? look->align : about.align) {
    case Align::Left:
      return Qt::AlignLeft;
    case Align::Centre:
      return Qt::AlignHCenter;
    case Align::Right:
      return Qt::AlignRight;
    case Align::Default:
      break;
  }
  switch (about.kind) {
    case Cell::Number:
      return Qt::AlignRight;
    case Cell::RowNumber:
    case Cell::Date:
      return Qt::AlignHCenter;
    default:
      return Qt::AlignLeft;
  }
}

const QFont* Table::font(int row, int column) const {
  const Row& here = this->row(row);
  const CellLook* look = here.cellLook(column);
  if (look && look->font) return &*look->font;
  return here.look && here.look->font ? &*here.look->font : nullptr;
}

std::optional<QColor> Table::colour(int row, int column, std::optional<QRgb> Look::*part,
                                    QColor Column::*ofColumn) const {
  const Row& here = this->row(row);
  const CellLook* look = here.cellLook(column);
  if (look && look->*part) return QColor::fromRgb(*(look->*part));
  if (here.look && (*here.look).*part) return QColor::fromRgb(*((*here.look).*part));
  const QColor& colour = this->column(column).*ofColumn;
  return colour.isValid() ? std::optional(colour) : std::nullopt;
}

}  // namespace grid
