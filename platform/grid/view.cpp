#include <QEvent>
#include <QKeyEvent>
#include <QScrollBar>
#include <numeric>

#include "grid/private.h"

namespace grid {
namespace {

constexpr int kLinePadding = 8;    ///< above and below the text of a row, at the standard font
constexpr int kHeaderPadding = 6;  ///< beside and around a caption

// Ten digits of the standard font, 9 point Arial. Widths are written for it and grow with what the user
// chose.
constexpr double kStandardDigits = 66.7;

constexpr int kWidest = 360;  ///< that a column grows to by itself

}  // namespace

void Grid::Private::measureFont() {
  scale = QFontMetricsF(q->font()).horizontalAdvance(QStringLiteral("0123456789")) / kStandardDigits;
  lineHeight = QFontMetrics(q->font()).lineSpacing();
  askArrange(true);
}

const QFont& Grid::Private::fontOf(int row, int column) const {
  const QFont* own = table.font(row, column);
  return own ? *own : q->font();
}

void Grid::Private::repaint() {
  if (silent() || repaintAsked) return;
  repaintAsked = true;
  q->viewport()->update();
}

void Grid::Private::askArrange(bool columnsToo) {
  rowsStale = true;
  columnsStale = columnsStale || columnsToo;
  if (silent()) return;
  repaint();
  if (arrangeAsked) return;
  arrangeAsked = true;
  QCoreApplication::postEvent(q, new QEvent(QEvent::LayoutRequest));
}

bool Grid::Private::isWhole(int column) const {
  const ColumnData& about = table.column(column);
  return !about.hidden && !about.sized && wholeColumns.contains(about.key, Qt::CaseInsensitive);
}

/// Of a long list only the texts with most letters are measured, also hidden ones: no column moves when a
/// filter does.
int Grid::Private::widthOfLongest(int column) const {
  constexpr size_t kMeasured = 50;
  std::vector<std::pair<qsizetype, int>> texts;
  for (int row = 1; row <= table.rowCount(); ++row)
    if (table.row(row).spans.empty()) texts.emplace_back(table.shownText(row, column).size(), row);
  const auto end = texts.begin() + std::ptrdiff_t(std::min(kMeasured, texts.size()));
  std::partial_sort(texts.begin(), end, texts.end(), std::greater());
  int width = 0;
  for (auto text = texts.begin(); text != end; ++text)
    width = std::max(width, neededWidth(text->second, column));
  return std::min(width, scaled(kWidest));
}

/// Room that the window has left goes to the columns whose texts would be cut, from the left, as far as it
/// reaches. The first rows stand for all.
void Grid::Private::shareFreeRoom(std::vector<int>& widths) const {
  constexpr int kRowsToMeasure = 100;
  int room = q->viewport()->width() - std::accumulate(widths.begin(), widths.end(), 0);
  const int last = std::min(q->rowCount(), kRowsToMeasure);
  for (size_t place = 0; place < widths.size() && room > 0; ++place) {
    const ColumnData& column = table.column(table.order()[place]);
    if (column.hidden || column.sized || column.kind == Cell::Check || column.kind == Cell::RowNumber)
      continue;
    int needed = 0;
    for (int row = 1; row <= last; ++row)
      if (!table.row(row).hidden) needed = std::max(needed, neededWidth(row, table.order()[place]));
    const int more = std::clamp(std::min(needed, scaled(kWidest)) - widths[place], 0, room);
    widths[place] += more;
    room -= more;
  }
}

void Grid::Private::arrange() {
  if (!rowsStale && !columnsStale) return;
  if (columnsStale) {
    std::vector<int> widths;
    // Written for some hundred rows; a row number that is cut in a longer list tells nothing.
    const int numbers = QFontMetrics(q->font()).horizontalAdvance(QString::number(table.rowCount())) +
                        2 * scaled(kTextPadding);
    for (const int column : table.order()) {
      const ColumnData& about = table.column(column);
      const int least = about.kind == Cell::RowNumber ? numbers
                        : isWhole(column)             ? widthOfLongest(column)
                                                      : 1;
      widths.push_back(about.hidden ? 0 : std::max(least, scaled(about.width)));
    }
    shareFreeRoom(widths);
    across.clear();
    for (const int width : widths) across.add(width);
    arrangeHeader();
  }
  down.clear();
  down.reserve(size_t(table.rowCount()));
  for (int row = 1; row <= table.rowCount(); ++row)
    down.add(table.isShown(row) ? heightOf(table.row(row)) : 0);
  rowsStale = columnsStale = false;
  updateScrollBars();
}

int Grid::Private::plainRowHeight() const { return lineHeight + scaled(kLinePadding); }

int Grid::Private::heightOf(const Row& row) const {
  if (row.height > 0) return scaled(row.height);
  const int line = row.look && row.look->font ? lineHeightOf(*row.look->font) : lineHeight;
  return line * (row.twoLines ? 2 : 1) + scaled(kLinePadding);
}

int Grid::Private::lineHeightOf(const QFont& font) const {
  // Rows with a font of their own nearly all share one.
  if (measuredHeight == 0 || font != measuredFont) {
    measuredFont = font;
    measuredHeight = QFontMetrics(font).lineSpacing();
  }
  return std::max(measuredHeight, lineHeight);
}

void Grid::Private::arrangeHeader() {
  const QFontMetrics metrics(q->font());
  const int padding = scaled(kHeaderPadding);
  const auto heightOf = [&](const QString& caption, int width) {
    const QRect room(0, 0, std::max(1, width - padding), 10000);
    return metrics.boundingRect(room, Qt::AlignCenter | Qt::TextWordWrap, caption).height() + padding;
  };

  captionGroups.clear();
  int single = metrics.lineSpacing() + padding, grouped = 0, groups = 0;
  for (int place = 1; place <= table.columnCount(); ++place) {
    const Column& column = table.column(table.columnAt(place));
    if (column.hidden) continue;
    int& height = column.group.isEmpty() ? single : grouped;
    height = std::max(height, heightOf(column.caption, across.length(place)));
    if (column.group.isEmpty()) continue;
    const bool continues = !captionGroups.empty() && captionGroups.back().caption == column.group &&
                           table.nextPlace(captionGroups.back().last, 1) == place;
    if (continues)
      captionGroups.back().last = place;
    else
      captionGroups.push_back({place, place, column.group});
  }
  for (const CaptionGroup& group : captionGroups) {
    int width = 0;
    for (int place = group.first; place <= group.last; ++place) width += across.length(place);
    groups = std::max(groups, heightOf(group.caption, width));
  }

  const int titleLines = int(title.count('\n')) + 1;
  titleBottom = title.isEmpty() ? 0 : titleLines * metrics.lineSpacing() + padding + scaled(kHeaderPadding);
  const int height = headerHeight > 0 ? scaled(headerHeight) : std::max(single, groups + grouped);
  groupsBottom = titleBottom + (captionGroups.empty() ? 0 : std::min(groups, height));
  down.origin = titleBottom + height;
}

void Grid::Private::updateScrollBars() {
  const auto update = [](QScrollBar* bar, Axis& axis, int frozen, int viewLength, int step) {
    // Where frozen items would leave no room for the others, as in a narrow window, they scroll, too.
    axis.frozen = frozen;
    if (axis.origin + axis.frozenLength() > viewLength * 3 / 4) axis.frozen = 0;
    const int room = std::max(1, viewLength - axis.origin - axis.frozenLength());
    bar->setRange(0, axis.scrollLimit(viewLength));
    bar->setPageStep(room);
    bar->setSingleStep(step);
    axis.scroll = bar->value();
  };
  const auto before = std::pair(down.frozen, across.frozen);
  update(q->verticalScrollBar(), down, frozenRows, q->viewport()->height(), plainRowHeight());
  const int last = std::min(frozenColumns, table.columnCount());
  const int places = last > 0 ? table.column(last).place : 0;
  update(q->horizontalScrollBar(), across, places, q->viewport()->width(), scaled(30));
  // What had scrolled along and now stays in place may lie over the current cell.
  if (before != std::pair(down.frozen, across.frozen)) ensureVisible(current.row, current.column);
}

void Grid::Private::ensureVisible(int row, int column) {
  showsCurrentLater = silent();
  if (silent() || !table.isCell(row, column)) return;
  arrange();
  const auto show = [](QScrollBar* bar, const Axis& axis, int item, int viewLength) {
    if (item <= axis.frozen) return;
    const int border = axis.origin + axis.frozenLength();
    if (axis.start(item) < border || axis.length(item) > viewLength - border)
      bar->setValue(axis.scroll + axis.start(item) - border);
    else if (axis.end(item) > viewLength)
      bar->setValue(axis.scroll + axis.end(item) - viewLength);
  };
  show(q->verticalScrollBar(), down, row, q->viewport()->height());
  show(q->horizontalScrollBar(), across, table.column(column).place, q->viewport()->width());
}

std::pair<int, int> Grid::Private::edgesOf(int row, int place) const {
  int last = place;
  if (const Span* span = table.spanAt(row, place)) {
    place = table.column(span->left).place;
    last = std::min(place + span->columns - 1, table.columnCount());
  }
  return {across.start(place), across.end(last)};
}

QRect Grid::Private::placeRect(int row, int place) const {
  const auto [left, right] = edgesOf(row, place);
  int last = row;
  if (const Span* span = table.spanAt(row, place)) {
    row -= span->above;
    last = row + span->rows - 1;
  }
  const int top = down.start(row);
  return {left, top, right - left, down.end(last) - top};
}

QRect Grid::cellRect(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.find(row) || number == 0) return {};
  d->arrange();
  return d->placeRect(row, d->table.column(number).place);
}

QRect Grid::headerRect(Col column) const {
  const int number = d->columnNumber(column);
  if (number == 0) return {};
  d->arrange();
  return d->captionRect(d->table.column(number).place);
}

QRect Grid::Private::captionRect(int place) const {
  const int top = table.column(table.columnAt(place)).group.isEmpty() ? titleBottom : groupsBottom;
  return {across.start(place), top, across.length(place), down.origin - top};
}

int Grid::headerHeight() const {
  d->arrange();
  return d->unscaled(d->down.origin - d->titleBottom);
}

void Grid::setHeaderHeight(int pixels) {
  d->headerHeight = std::max(0, pixels);
  d->askArrange(true);
}

void Grid::setVerticalLines(bool drawn) {
  d->verticalLines = drawn;
  d->repaint();
}
bool Grid::hasVerticalLines() const { return d->verticalLines; }

void Grid::setHeaderColour(const QColor& colour) {
  d->headerColour = colour;
  d->repaint();
}

void Grid::fitColumn(Col column) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  const QFontMetrics header(font());
  int width = 0;
  for (const QString& line : d->table.column(number).caption.split(u'\n'))
    width = std::max(width, header.horizontalAdvance(line) + d->scaled(kHeaderPadding));
  for (int row = 1; row <= rowCount(); ++row)
    if (!d->table.row(row).hidden) width = std::max(width, d->neededWidth(row, number));
  d->setWidth(number, d->unscaled(width) + 1);
}

void Grid::showWhole(const QStringList& keys) {
  d->wholeColumns = keys;
  d->askArrange(true);
  // The columns stay where they are under typing hands, unless a longer name has come.
  connect(this, &Grid::changesFinished, this, [this] {
    for (int place = 1; place <= columnCount() && !d->columnsStale; ++place)
      if (const int column = d->table.columnAt(place);
          d->isWhole(column) && d->widthOfLongest(column) > d->across.length(place))
        return d->askArrange(true);
  });
}

int Grid::shownWidth(Col column) const {
  d->arrange();
  return d->unscaled(headerRect(column).width());
}

void Grid::Private::setWidth(int column, int width) {
  table.changeColumn(column, [width](ColumnData& changed) {
    changed.width = std::clamp(width, 4, 2000);
    changed.sized = true;
  });
  askArrange(true);
  if (!silent()) emit q->columnResized(column);
}

void Grid::fitRow(int row) {
  if (!d->table.find(row)) return;
  if (d->columnsStale) d->arrange();  // where the rows stand doesn't matter, and many are fitted in turn
  int height = d->lineHeight;
  for (int place = 1; place <= columnCount(); ++place)
    if (d->table.isShownPlace(place)) height = std::max(height, d->neededHeight(row, place));
  setRowHeight(row, d->unscaled(height + d->scaled(kLinePadding)));
}

// --- Events ---------------------------------------------------------------------------------------------

bool Grid::event(QEvent* event) {
  switch (event->type()) {
    case QEvent::LayoutRequest: {
      const bool done = QAbstractScrollArea::event(event);
      d->arrangeAsked = false;
      if (!d->silent()) d->arrange();
      return done;
    }
    case QEvent::KeyPress:
      return d->handOn(static_cast<QKeyEvent*>(event)) || QAbstractScrollArea::event(event);
    case QEvent::ShortcutOverride:
      if (d->handOn(static_cast<QKeyEvent*>(event))) return true;
      // The program's menus use some of these keys, too; in a grid that has the focus they are the grid's.
      if (!d->isOwnKey(static_cast<QKeyEvent*>(event))) return QAbstractScrollArea::event(event);
      event->accept();
      return true;
    default:
      return QAbstractScrollArea::event(event);
  }
}

void Grid::changeEvent(QEvent* event) {
  QAbstractScrollArea::changeEvent(event);
  if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) d->measureFont();
  if (event->type() == QEvent::PaletteChange || event->type() == QEvent::EnabledChange) d->repaint();
}

void Grid::resizeEvent(QResizeEvent*) {
  d->columnsStale = true;
  d->arrange();
  if (!d->seen) d->showBegin();
}

void Grid::showEvent(QShowEvent* event) {
  QAbstractScrollArea::showEvent(event);
  if (!d->seen) d->showBegin();
}

/// What was scrolled before the list had its room stands anywhere.
void Grid::Private::showBegin() {
  q->verticalScrollBar()->setValue(0);
  q->horizontalScrollBar()->setValue(0);
  ensureVisible(current.row, current.column);
}

void Grid::scrollContentsBy(int, int) {
  if (!d->halt.isOn()) d->closeEditor(Private::Close::TakeOrStay);
  d->down.scroll = verticalScrollBar()->value();
  d->across.scroll = horizontalScrollBar()->value();
  if (d->editor.widget) d->layEditor();
  d->repaint();
}

QSize Grid::sizeHint() const { return {d->scaled(600), d->scaled(300)}; }

}  // namespace grid
