#include "office/workbook.h"

#include <span>

#include "report/edges.h"
#include "report/page.h"
#include "report/textfit.h"
#include "widgets/progress.h"

namespace report {

namespace {

constexpr int kSameRow = 60, kSameColumn = 60;  // twips that edges may differ by and still be one
constexpr int kLargestGap = 1600;               // kept between rows of free texts
constexpr int kWorthAColumn = 400;              // what texts must reach beyond the tables

/// What goes into a sheet: no lines drawn with letters.
std::vector<const Box*> sheetBoxes(const Document::Page& page) {
  static const QRegularExpression drawn(R"(^[\s_\-.=*]{3,}$)");
  std::vector<const Box*> boxes = page.cells(false);
  std::erase_if(boxes, [&](const Box* box) { return drawn.match(page.textOf(*box)).hasMatch(); });
  return boxes;
}

/// Whether the page shows only the beginning of a cell's text.
bool isCut(const Document::Page& page, const Box& box) {
  return isLined(page.style(box)) && box.lines == 1 && page.lines[box.line].length < box.length;
}

using Pages = std::span<const std::shared_ptr<const Document::Page>>;

struct SheetCell {
  const Style* style;
  QString text;
  int row, lastRow, column, lastColumn;
  bool wrap;
  bool plain;  ///< a text without lines that begins at its left edge: it may run on into empty cells
};

/// A number or date as the page shows it: its value and the format that shows it so again. Codes stay
/// texts: digits with leading zeros, at the left of their cell, or many of them in its middle.
std::optional<std::pair<QVariant, QString>> asValue(const QString& text, Align align) {
  static const QRegularExpression digits("^\\d+$");
  constexpr int kCode = 5;
  if ((align == Align::Left || (align == Align::Centre && text.size() >= kCode)) &&
      digits.match(text).hasMatch())
    return std::nullopt;
  static const QRegularExpression plain(R"(^-?(0|[1-9]\d{0,8})(\.\d+)?$)");
  static const QRegularExpression grouped(R"(^-?[1-9]\d{0,2}( \d{3})+$)");
  if (plain.match(text).hasMatch()) return std::pair(QVariant(text.toDouble()), office::numberFormatOf(text));
  if (grouped.match(text).hasMatch())
    return std::pair(QVariant(QString(text).remove(u' ').toDouble()), QString("#,##0"));
  if (const QDate day = office::shownDay(text); day.isValid())
    return std::pair(QVariant(day), QString("dd/mm/yyyy"));
  return std::nullopt;
}

/// Puts the texts of pages into the cells of a sheet.
class SheetWriter {
 public:
  explicit SheetWriter(office::Sheet& sheet) : sheet_(sheet) {}

  /// Columns are those of the document's tables; without a table, every text makes its own. Texts that stand
  /// free go to the nearest ones.
  void setColumns(Pages pages);
  void addPage(const Document::Page& page);
  /// On each printed page, where all have the same.
  void repeatHeadings() {
    if (!severalHeadings_) sheet_.repeatRows(headingFrom_, headingTo_);
  }

 private:
  int neededHeight(const Document::Page& page, const Box& box) const;
  SheetCell* inTheWay(const SheetCell& cell, std::vector<SheetCell>& cells) const;
  void place(SheetCell cell, std::vector<SheetCell>& cells);
  void write(const SheetCell& cell);
  int width(int column, int end) const { return columns_[end] - columns_[column]; }

  office::Sheet& sheet_;
  std::vector<int> columns_;  ///< left edges, and the right one of the last
  int row_ = 0;
  int headingFrom_ = -1, headingTo_ = -1;
  bool severalHeadings_ = false;
};

void SheetWriter::setColumns(Pages pages) {
  QMap<int, int> lined, free;  // how many texts begin at each place
  int right = 0, last = 0;
  for (const auto& page : pages) {
    for (const Box* box : sheetBoxes(*page)) {
      const bool inTable = isLined(page->style(*box));
      ++(inTable ? lined : free)[box->left];
      last = std::max(last, box->left + box->width);
      if (inTable) right = std::max(right, box->left + box->width);
    }
  }
  const QMap<int, int>& counted = lined.isEmpty() ? free : lined;
  const int most = counted.isEmpty() ? 0 : *std::max_element(counted.begin(), counted.end());
  std::vector<int> places;
  for (auto place = counted.begin(); place != counted.end(); ++place)
    if (place.value() * 5 >= most) places.push_back(place.key());
  if (!lined.isEmpty()) {
    places.push_back(right);
    for (const int place : free.keys())
      if (place > right) places.push_back(place);
  }
  columns_ = edges(std::move(places), kSameColumn);
  if (columns_.empty()) columns_.push_back(0);
  if (columns_.size() == 1)
    columns_.push_back(std::max(last, columns_.back() + 1440));
  else if (columns_.back() + kWorthAColumn < last)
    columns_.push_back(last);
  for (int column = 0; column + 1 < int(columns_.size()); ++column)
    sheet_.setColumnWidth(column, width(column, column + 1) / 15 + 4);
}

int SheetWriter::neededHeight(const Document::Page& page, const Box& box) const {
  const Style& style = page.style(box);
  if (isCut(page, box)) return breakLines(page.textOf(box), style.font, box.width, true).height();
  const int text = int(box.lines) * Typeface::of(style.font).lineHeight();
  return isLined(style) ? std::max(text, box.height) : text;
}

void SheetWriter::addPage(const Document::Page& page) {
  if (page.begins && row_ > 0) sheet_.beginPage(++row_);
  std::vector<const Box*> boxes = sheetBoxes(page);
  std::vector<int> tops;
  for (const Box* box : boxes) tops.push_back(box->top);
  tops = edges(std::move(tops), kSameRow);
  // Along the rows, where a value may stand a little higher than its colon. Empty cells come last, as they
  // give way to texts.
  std::ranges::stable_sort(boxes, {}, [&](const Box* box) {
    return std::tuple(box->length == 0, nearest(tops, box->top), box->left);
  });
  std::vector<int> heights(tops.size(), 0);
  std::vector<bool> lined(tops.size(), false);
  std::vector<SheetCell> cells;
  const auto isFreeBeside = [&](const Box* box, int from, int to) {
    return std::ranges::none_of(boxes, [&](const Box* other) {
      return other != box && nearest(tops, other->top) == nearest(tops, box->top) && other->left < to &&
             from < other->left + other->width - kSameColumn;
    });
  };
  for (const Box* box : boxes) {
    const Style& style = page.style(*box);
    const bool inTable = isLined(style);
    const int row = nearest(tops, box->top);
    int last = row;
    while (inTable && last + 1 < int(tops.size()) && tops[last + 1] < box->top + box->height - kSameRow)
      ++last;
    if (last == row) {
      lined[row] = lined[row] || inTable;
      heights[row] = std::max(heights[row], neededHeight(page, *box));
    }
    int column = std::min(nearest(columns_, box->left), int(columns_.size()) - 2);
    int end = std::max(column + 1, nearest(columns_, box->left + box->width));
    const bool plain = !inTable && style.align == Align::Left && box->lines == 1;
    if (plain) {  // none runs out of the sheet
      const double needed = Typeface::of(style.font).width(page.textOf(*box).trimmed());
      while (column > 0 && width(column, int(columns_.size()) - 1) < needed) --column;
    } else if (!inTable) {  // nor is cut where the nearest columns are narrower than its place on the page
      while (end + 1 < int(columns_.size()) && width(column, end) < box->width &&
             isFreeBeside(box, columns_[end], columns_[end + 1]))
        ++end;
    }
    place({&style, page.textOf(*box).trimmed(), row_ + row, row_ + last, column, plain ? column : end - 1,
           box->lines > 1 || isCut(page, *box), plain},
          cells);
    if (box->role != Role::Heading || !inTable) continue;
    if (headingTo_ >= 0 && headingTo_ + 1 < row_ + row) {
      severalHeadings_ = true;
      continue;
    }
    if (headingFrom_ < 0) headingFrom_ = row_ + row;
    headingTo_ = std::max(headingTo_, row_ + last);
  }
  for (const SheetCell& cell : cells) write(cell);
  for (size_t i = 0; i < tops.size(); ++i) {
    // Free rows keep the room below them, so that there is place to sign.
    const int apart = i + 1 < tops.size() ? std::min(tops[i + 1] - tops[i], kLargestGap) : 0;
    const int height = lined[i] && heights[i] ? heights[i] : std::max(heights[i], apart);
    if (height) sheet_.setRowHeight(row_ + int(i), height / 20.0);
  }
  row_ += int(tops.size());
}

/// What a cell would cover, which text it would cut short, or before which one it would come though it
/// follows it on the page.
SheetCell* SheetWriter::inTheWay(const SheetCell& cell, std::vector<SheetCell>& cells) const {
  for (auto other = cells.rbegin(); other != cells.rend(); ++other) {
    if (other->lastRow < cell.row || other->row > cell.lastRow) continue;
    if (other->column > cell.lastColumn) {
      if (other->plain && cell.plain) return &*other;
      continue;
    }
    if (other->lastColumn >= cell.column) return &*other;
    if (other->plain && cell.plain &&
        Typeface::of(other->style->font).width(other->text) > width(other->column, cell.column))
      return &*other;
  }
  return nullptr;
}

/// Finds room for a cell: free texts that meet are read as one, others move to the right.
void SheetWriter::place(SheetCell cell, std::vector<SheetCell>& cells) {
  while (SheetCell* other = inTheWay(cell, cells)) {
    if (other->plain && cell.plain && other->column > cell.column) {
      cell.text.prepend(other->text + u' ');
      cells.erase(cells.begin() + (other - cells.data()));
      continue;
    }
    if (other->plain && cell.plain) {
      other->text += u' ' + cell.text;
      return;
    }
    if (cell.text.isEmpty()) return;
    cell.column = other->lastColumn + 1;
    cell.lastColumn = std::max(cell.lastColumn, cell.column);
    if (int(columns_.size()) < cell.lastColumn + 2) {
      columns_.push_back(columns_.back() + 1440);
      sheet_.setColumnWidth(cell.lastColumn, 1440 / 15);
    }
  }
  cells.push_back(std::move(cell));
}

void SheetWriter::write(const SheetCell& cell) {
  constexpr office::Edge kEdges[] = {office::Edge::None, office::Edge::Dotted, office::Edge::Thin,
                                     office::Edge::Medium};
  constexpr Qt::Alignment kAligns[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
  constexpr Qt::Alignment kVAligns[] = {Qt::AlignTop, Qt::AlignVCenter, Qt::AlignBottom};
  const Style& style = *cell.style;
  auto value = asValue(cell.text, style.align);
  // A number that is wider than its cell would show as "###"; a text runs on.
  constexpr double kSpare = 1.1;
  if (Typeface::of(style.font).width(cell.text) * kSpare > width(cell.column, cell.lastColumn + 1))
    value.reset();
  // Light letters stand on a patch of colour that the sheet doesn't have.
  const bool isLight = !style.back.isValid() && style.colour.lightness() > 200;
  const office::Format format{.font = style.font.face,
                              .size = style.font.size,
                              .bold = style.font.bold,
                              .italic = style.font.italic,
                              .underline = style.font.underline,
                              .colour = isLight ? QColor(Qt::black) : style.colour,
                              .fill = style.back,
                              .left = kEdges[int(style.borders.left)],
                              .top = kEdges[int(style.borders.top)],
                              .right = kEdges[int(style.borders.right)],
                              .bottom = kEdges[int(style.borders.bottom)],
                              .align = kAligns[int(style.align)] | kVAligns[int(style.valign)],
                              .wrap = cell.wrap,
                              .rotation = style.rotation == 270  ? -90
                                          : style.rotation == 90 ? 90
                                                                 : 0,
                              .number = value ? value->second : QString()};
  sheet_.write(cell.row, cell.column, value ? value->first : QVariant(cell.text), format);
  if (cell.lastRow > cell.row || cell.lastColumn > cell.column)
    sheet_.merge(cell.row, cell.column, cell.lastRow, cell.lastColumn);
}

/// The first pages, as many as a sheet has page breaks for.
Pages pagesOfSheet(Pages pages) {
  int breaks = 0;
  for (size_t i = 1; i < pages.size(); ++i)
    if (pages[i]->begins && ++breaks > office::Sheet::kMostBreaks) return pages.first(i);
  return pages;
}

}  // namespace

void Document::saveXlsx(const QString& path) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  office::Workbook book(d->title);
  const QSize page = pageSize(0);
  const int longest = std::max(page.width(), page.height());
  ui::Progress progress(pageCount(), "Lưu Excel");
  for (Pages left = d->pages; !left.empty();) {
    const Pages pages = pagesOfSheet(left);
    left = left.subspan(pages.size());
    office::Sheet& sheet = book.addSheet(d->title);
    sheet.landscape = page.width() > page.height();
    sheet.paper = longest > 18000   ? office::Sheet::A3
                  : longest > 14000 ? office::Sheet::A4
                                    : office::Sheet::A5;
    SheetWriter writer(sheet);
    writer.setColumns(pages);
    for (const auto& next : pages) {
      writer.addPage(*next);
      progress.step();
    }
    writer.repeatHeadings();
  }
  book.save(path);
}

}  // namespace report
