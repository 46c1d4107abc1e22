#include "grid/view.h"

#include <QFontMetrics>
#include <numeric>

namespace grid {
namespace {

constexpr int kLinePadding = 8;    ///< above and below the text of a row, at the standard font
constexpr int kHeaderPadding = 6;  ///< beside and around a caption

// Ten digits of the standard font, 9 point Arial. Widths are written for it and grow with what the user
// chose.
constexpr double kStandardDigits = 66.7;

constexpr int kWidest = 360;  ///< that a column grows to by itself

}  // namespace

void View::setFont(const QFont& font) {
  font_ = font;
  scale_ = QFontMetricsF(font).horizontalAdvance(QStringLiteral("0123456789")) / kStandardDigits;
  lineHeight_ = QFontMetrics(font).lineSpacing();
}

// --- Places ---------------------------------------------------------------------------------------------

void View::outdate(bool columnsToo) {
  rowsStale_ = true;
  columnsStale_ = columnsStale_ || columnsToo;
}

/// Inline, as all rows are measured whenever they are arranged.
inline int View::heightOf(const Row& row) const {
  if (row.height > 0) return scaled(row.height);
  int line = lineHeight_;
  if (row.look && row.look->font) {
    // Rows with a font of their own nearly all share one.
    if (measuredHeight_ == 0 || *row.look->font != measuredFont_) {
      measuredFont_ = *row.look->font;
      measuredHeight_ = QFontMetrics(measuredFont_).lineSpacing();
    }
    line = std::max(measuredHeight_, line);
  }
  return line * (row.twoLines ? 2 : 1) + scaled(kLinePadding);
}

bool View::arrange(QSize room) {
  if (!rowsStale_ && !columnsStale_) return false;
  if (columnsStale_) arrangeColumns(room.width());
  down.clear();
  down.reserve(size_t(table_.rowCount()));
  for (const Row& row : table_.rows()) down.add(table_.isShown(row) ? heightOf(row) : 0);
  rowsStale_ = columnsStale_ = false;

  // Where frozen items would leave no room for the others, as in a narrow window, they scroll, too.
  const auto freeze = [](Axis& axis, int frozen, int viewLength) {
    axis.frozen = frozen;
    if (axis.origin + axis.frozenLength() > viewLength * 3 / 4) axis.frozen = 0;
  };
  freeze(down, frozenRows, room.height());
  freeze(across, table_.column(std::min(frozenColumns, table_.columnCount())).place, room.width());
  return true;
}

void View::arrangeColumns(int room) {
  std::vector<int> widths;
  // Written for some hundred rows; a row number that is cut in a longer list tells nothing.
  const int numbers =
      QFontMetrics(font_).horizontalAdvance(QString::number(table_.rowCount())) + 2 * scaled(kTextPadding);
  for (const int column : table_.order()) {
    const ColumnData& about = table_.column(column);
    const int least = about.kind == Cell::RowNumber ? numbers : isWhole(column) ? widthOfLongest(column) : 1;
    widths.push_back(about.hidden ? 0 : std::max(least, scaled(about.width)));
  }
  shareFreeRoom(widths, room);
  across.clear();
  for (const int width : widths) across.add(width);
  arrangeHeader();
}

bool View::isWhole(int column) const {
  const ColumnData& about = table_.column(column);
  return !about.hidden && !about.sized && wholeColumns.contains(about.key, Qt::CaseInsensitive);
}

/// Of a long list only the texts with most letters are measured, also hidden ones: no column moves when a
/// filter does.
int View::widthOfLongest(int column) const {
  constexpr size_t kMeasured = 50;
  std::vector<std::pair<qsizetype, int>> texts;
  for (int row = 1; row <= table_.rowCount(); ++row)
    if (table_.row(row).spans.empty()) texts.emplace_back(table_.shownText(row, column).size(), row);
  const auto end = texts.begin() + std::ptrdiff_t(std::min(kMeasured, texts.size()));
  std::partial_sort(texts.begin(), end, texts.end(), std::greater());
  int width = 0;
  for (auto text = texts.begin(); text != end; ++text)
    width = std::max(width, widthFor(text->second, column));
  return std::min(width, scaled(kWidest));
}

bool View::isWholeCut() const {
  for (int column = 1; column <= table_.columnCount(); ++column)
    if (isWhole(column) && widthOfLongest(column) > across.length(table_.column(column).place)) return true;
  return false;
}

/// Room that the window has left goes to the columns whose texts would be cut, from the left, as far as it
/// reaches. The first rows stand for all.
void View::shareFreeRoom(std::vector<int>& widths, int room) const {
  constexpr int kRowsToMeasure = 100;
  room -= std::accumulate(widths.begin(), widths.end(), 0);
  const int last = std::min(table_.rowCount(), kRowsToMeasure);
  for (size_t i = 0; i < widths.size() && room > 0; ++i) {
    const int column = table_.order()[i];
    const ColumnData& about = table_.column(column);
    if (about.hidden || about.sized || about.kind == Cell::Check || about.kind == Cell::RowNumber) continue;
    int needed = 0;
    for (int row = 1; row <= last; ++row)
      if (!table_.row(row).hidden) needed = std::max(needed, widthFor(row, column));
    const int more = std::clamp(std::min(needed, scaled(kWidest)) - widths[i], 0, room);
    widths[i] += more;
    room -= more;
  }
}

void View::arrangeHeader() {
  const QFontMetrics metrics(font_);
  const int padding = scaled(kHeaderPadding);
  const auto heightOf = [&](const QString& caption, int width) {
    const QRect room(0, 0, std::max(1, width - padding), 10000);
    return metrics.boundingRect(room, Qt::AlignCenter | Qt::TextWordWrap, caption).height() + padding;
  };

  groups_.clear();
  int single = metrics.lineSpacing() + padding, grouped = 0, groups = 0;
  for (int place = table_.nextPlace(0, 1); place; place = table_.nextPlace(place, 1)) {
    const Column& column = table_.column(table_.columnAt(place));
    int& height = column.group.isEmpty() ? single : grouped;
    height = std::max(height, heightOf(column.caption, across.length(place)));
    if (column.group.isEmpty()) continue;
    const bool continues = !groups_.empty() && groups_.back().caption == column.group &&
                           table_.nextPlace(groups_.back().last, 1) == place;
    if (continues)
      groups_.back().last = place;
    else
      groups_.push_back({place, place, column.group});
  }
  for (const Group& group : groups_) {
    int width = 0;
    for (int place = group.first; place <= group.last; ++place) width += across.length(place);
    groups = std::max(groups, heightOf(group.caption, width));
  }

  const int titleLines = int(title.count('\n')) + 1;
  titleBottom_ = title.isEmpty() ? 0 : titleLines * metrics.lineSpacing() + padding + scaled(kHeaderPadding);
  const int height = headerHeight > 0 ? scaled(headerHeight) : std::max(single, groups + grouped);
  groupsBottom_ = titleBottom_ + (groups_.empty() ? 0 : std::min(groups, height));
  down.origin = titleBottom_ + height;
}

CellAt View::cellAt(QPoint at) const {
  const int row = down.itemAt(at.y()), place = across.itemAt(at.x());
  return row && place ? table_.anchorOf({row, table_.columnAt(place)}) : CellAt{};
}

std::pair<int, int> View::edgesOf(int row, int column) const {
  const int place = table_.column(column).place;
  const Span* span = table_.spanAt(row, place);
  if (!span) return {across.start(place), across.end(place)};
  const int first = table_.column(span->left).place;
  return {across.start(first), across.end(std::min(first + span->columns - 1, table_.columnCount()))};
}

QRect View::cellRect(int row, int column) const {
  const auto [left, right] = edgesOf(row, column);
  int last = row;
  if (const Span* span = table_.spanAt(row, table_.column(column).place)) {
    row -= span->above;
    last = row + span->rows - 1;
  }
  const int top = down.start(row);
  return {left, top, right - left, down.end(last) - top};
}

QRect View::captionRect(int column) const {
  const ColumnData& about = table_.column(column);
  const int top = about.group.isEmpty() ? titleBottom_ : groupsBottom_;
  return {across.start(about.place), top, across.length(about.place), down.origin - top};
}

int View::columnEdgeAt(QPoint at) const {
  if (at.y() < titleBottom_ || at.y() >= down.origin) return 0;
  // From the right: a column that was drawn nearly shut can be drawn open again.
  for (int place = table_.columnCount(); place >= 1; --place) {
    const bool covered = place > across.frozen && across.end(place) <= across.origin + across.frozenLength();
    if (table_.isShownPlace(place) && !covered && std::abs(across.end(place) - at.x()) <= scaled(4))
      return place;
  }
  return 0;
}

QRect View::buttonRect(const QRect& cell) const {
  const int width = std::min(scaled(16), cell.width());
  return {cell.right() - width + 1, cell.top(), width, cell.height()};
}

QRect View::tickRect(const QRect& cell) const {
  const int size = std::min(scaled(13), cell.height());
  return {cell.left() + (cell.width() - size) / 2, cell.top() + (cell.height() - size) / 2, size, size};
}

QRect View::foldMark(int row, const QRect& cell) const {
  const int depth = std::clamp(table_.row(row).level / Level::Group1, 0, 8);
  return {cell.left() + scaled(2) + depth * scaled(12), cell.top(), scaled(14), cell.height()};
}

// --- Room for texts -------------------------------------------------------------------------------------

const QFont& View::font(int row, int column) const {
  const QFont* own = table_.font(row, column);
  return own ? *own : font_;
}

int View::plainRowHeight() const { return lineHeight_ + scaled(kLinePadding); }

int View::rowHeight(int row) const { return table_.isShown(row) ? heightOf(table_.row(row)) : 0; }

int View::widthFor(int row, int column) const {
  const Row& here = table_.row(row);
  if (!here.spans.empty()) return 0;
  const ColumnData& about = table_.column(column);
  if (about.kind == Cell::Check) return scaled(13 + 2 * kTextPadding);
  const QFontMetrics metrics(font(row, column));
  QStringList lines = table_.shownText(row, column).split(u'\n');
  if (const CellLook* look = here.cellLook(column)) lines += look->secondLine.split(u'\n');
  int width = 0;
  for (const QString& line : std::as_const(lines)) width = std::max(width, metrics.horizontalAdvance(line));
  if (table_.hasOutline() && about.place == table_.outlinePlace()) width += foldMark(row, {}).right();
  const bool arrow = about.kind == Cell::Button || about.kind == Cell::List || about.kind == Cell::Date;
  return width + 2 * scaled(kTextPadding) + (arrow ? scaled(16) : 0);
}

int View::widthForAll(int column) const {
  const QFontMetrics header(font_);
  int width = 0;
  for (const QString& line : table_.column(column).caption.split(u'\n'))
    width = std::max(width, header.horizontalAdvance(line) + scaled(kHeaderPadding));
  for (int row = 1; row <= table_.rowCount(); ++row)
    if (!table_.row(row).hidden) width = std::max(width, widthFor(row, column));
  return width;
}

int View::heightFor(int row, int column) const {
  const std::vector<Span>& spans = table_.row(row).spans;
  const auto span = std::ranges::find(spans, column, &Span::left);
  const Span merged = span == spans.end() ? Span() : *span;
  const int top = row - merged.above;
  const QString text = table_.shownText(top, column);
  if (text.isEmpty()) return 0;
  const auto [left, right] = edgesOf(row, column);
  const QRect room(0, 0, std::max(1, right - left - 2 * scaled(kTextPadding)), 100000);
  return QFontMetrics(font(top, column)).boundingRect(room, Qt::TextWordWrap, text).height() / merged.rows;
}

int View::heightFor(int row) const {
  int height = lineHeight_;
  for (int place = table_.nextPlace(0, 1); place; place = table_.nextPlace(place, 1))
    height = std::max(height, heightFor(row, table_.columnAt(place)));
  return height + scaled(kLinePadding);
}

bool View::isCut(int row, int column) const {
  const QRect cell = cellRect(row, column);
  return widthFor(row, column) > cell.width() && heightFor(row, column) > cell.height() - scaled(2);
}

}  // namespace grid
