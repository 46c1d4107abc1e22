#include "reportlib/core/gridtable.h"

#include <QFontInfo>

#include "grid/listing.h"
#include "grid/picturecolumn.h"
#include "report/growth.h"
#include "report/textfit.h"
#include "reportlib/core/gridmeasures.h"
#include "reportlib/core/lines.h"
#include "rules/common/settings.h"
#include "rules/common/texts/names.h"

using namespace report;

namespace {

constexpr QRgb kHeadingBack = 0xfff0f0f0;
constexpr int kLongestUpright = 2600;  // of a caption that reads upwards
constexpr int kMargins = 80;           // that a text keeps from the lines at its sides
constexpr double kSmallestLetters = 6.5;
constexpr double kSmallestWord = 0.7;  // of its letters' size, before a word is broken after all
/// The paper's letters look smaller and take less room than the screen's of the same size: they are set
/// larger, and columns may still lose this much before texts get tight.
constexpr double kLarger = 1.1, kSpare = 0.9;
/// On large sheets and in tables of few columns the letters grow with the columns, up to this.
constexpr double kMostGrowth = 1.2;
constexpr double kSignatureWidth = 25, kSignatureHeight = 10, kByHandWidth = 14;  // mm

int longestWord(const QString& text, const Font& font) {
  double longest = 0;
  for (const QString& word : text.split(QRegularExpression("\\s+")))
    longest = std::max(longest, Typeface::of(font).width(word));
  return int(longest);
}

/// Sets a text as small as its cell is narrow; of one that wraps only the longest word has to fit, as a code
/// in two pieces would be misread.
void fitWidth(Control& cell) {
  const double room = cell.width - 2 * textMargin(cell) - 10;
  double needed = 0;
  for (const QString& line : cell.text.split(u'\n'))
    needed = std::max(needed, Typeface::of(cell.font).width(line));
  if (needed <= room || room <= 0) return;
  if (cell.wrap) needed = longestWord(cell.text, cell.font);
  if (needed <= room || (cell.wrap && room < needed * kSmallestWord)) return;
  cell.font.size = std::max(1.0, std::floor(cell.font.size * room / needed * 4) / 4);
}

}  // namespace

GridTable::GridTable(const grid::Grid& grid, const ReportTemplate& layout, bool splitNames)
    : grid_(grid),
      layout_(layout),
      splitNames_(splitNames),
      givenName_(GetConfig("OptionsTen", "700", Scope::User).toInt()) {
  if (givenName_ <= 0) givenName_ = 700;
  const auto add = [&](int number, int pixels, const QString& key, grid::Cell kind) {
    all_.push_back({number, int(all_.size()), naturalWidth_, pixels * kPixel, key, kind});
    naturalWidth_ += pixels * kPixel;
  };
  for (const int number : grid.columnOrder()) {
    const grid::Column& column = grid.columnAt(number);
    if (column.hidden) continue;
    add(number, std::max(1, column.width), column.key.toUpper(), column.kind);
    if (column.kind == grid::Cell::RowNumber && !numbers_) numbers_ = number;
  }
  if (layout.Rep_GhiChu && !all_.empty())
    add(0, std::max(1, int(layout.Rep_GhiChuRong)), {}, grid::Cell::Text);
  lastPerson_ = grid.rowCount();
  while (lastPerson_ > 0 && (grid.isRowAside(lastPerson_) || !grid.isRowVisible(lastPerson_))) --lastPerson_;
}

bool GridTable::isForSigning(const Column& column) const {
  return column.number && grid_.columnAt(column.number).tag == QLatin1String(kForSigning);
}

GridTable::Need GridTable::needOf(const Column& column) const {
  constexpr int kRowsLookedAt = 500, kCaptionLine = 170;
  const int lines = column.number ? int(grid_.columnAt(column.number).caption.count(u'\n')) + 1 : 1;
  const bool isByHand = column.number && grid_.columnAt(column.number).tag == QLatin1String(kByHand);
  const int empty = isForSigning(column) ? millimetres(kSignatureWidth)
                    : isByHand           ? millimetres(kByHandWidth)
                                         : kMargins + lines * kCaptionLine;
  Need need{empty, empty};
  for (int row = 1, seen = 0; column.number && row <= grid_.rowCount() && seen < kRowsLookedAt; ++row) {
    if (!grid_.isRowVisible(row) || isHeadingRow(grid_, row) || grid_.spanAt(row, column.number).width() != 1)
      continue;
    ++seen;
    Control cell = cellAt(row, column);
    cell.font.size *= kSmallestLetters / font().size;
    const int margins = int(2 * textMargin(cell)) + 20;
    for (const QString& line : cell.text.split(u'\n', Qt::SkipEmptyParts)) {
      const int whole = int(Typeface::of(cell.font).width(line));
      const int least = cell.wrap ? std::max(longestWord(line, cell.font), whole * 3 / 5) : whole;
      need = {std::max(need.least, least + margins), std::max(need.whole, whole + margins)};
    }
  }
  return need;
}

int GridTable::leastWidth() const {
  int width = 0;
  for (const Column& column : all_) width += needOf(column).least;
  return width;
}

int GridTable::columnsUpToName() const {
  constexpr int kFew = 6;
  const auto name = std::ranges::find(all_, QString("HOTEN"), &Column::key);
  return name != all_.end() && name->place < kFew ? name->place + 1 : 0;
}

/// What the paper has beyond the least goes first to texts that would break, then to all as on the screen.
/// False when it hasn't that much.
bool GridTable::shareByNeed() {
  std::vector<Need> needs;
  int least = 0, whole = 0;
  for (const Column& column : all_) {
    needs.push_back(needOf(column));
    least += needs.back().least;
    whole += needs.back().whole;
  }
  if (least > width_) return false;
  const double unbroken = whole > width_ ? double(width_ - least) / (whole - least) : 1;
  const double spare = double(std::max(width_ - whole, 0)) / naturalWidth_;
  for (Column& column : all_) {
    const Need& need = needs[column.place];
    column.width = need.least + int((need.whole - need.least) * unbroken + column.width * spare);
  }
  return true;
}

void GridTable::setWidth(int width) {
  width_ = width;
  const double stretch = layout_.layRep_NhieuTrang ? std::clamp(layout_.layRep_TyLe, 10.0, 400.0) / 100
                         : naturalWidth_ > 0       ? double(width) / naturalWidth_
                                                   : 1;
  if (!layout_.layRep_NhieuTrang && stretch < kTight && shareByNeed()) {
    letters_ = 0;  // the smallest
    parts_ = {{0, int(all_.size())}};
    return beginPart(0);
  }
  int natural = 0;
  for (Column& column : all_) {
    const int next = natural + column.width;
    column.left = int(natural * stretch);
    column.width = int(next * stretch) - column.left;
    natural = next;
  }
  if (layout_.layRep_NhieuTrang) {
    letters_ = stretch;
    split();
  } else {
    letters_ = stretch < kSpare ? stretch / kSpare : std::clamp(stretch / 1.1, 1.0, kMostGrowth);
    parts_ = {{0, int(all_.size())}};
  }
  beginPart(0);
}

/// Neighbours belong together when they stand under one caption, or the second has none of its own. 0 for a
/// column that belongs to the one before.
int GridTable::widthOfGroupFrom(int first) const {
  const auto follows = [this](int i) {
    if (i >= int(all_.size()) || !all_[i].number) return false;
    const grid::Column& column = grid_.columnAt(all_[i].number);
    return column.group.isEmpty() ? column.caption.trimmed().isEmpty()
                                  : column.group == grid_.columnAt(all_[i - 1].number).group;
  };
  if (follows(first)) return 0;
  int width = all_[first].width;
  for (int i = first + 1; follows(i); ++i) width += all_[i].width;
  return width;
}

/// Fills the paper's width with columns, part by part.
void GridTable::split() {
  parts_.clear();
  repeated_ = 0;
  for (Column& column : all_) column.width = std::min(column.width, width_ / 2);
  // The repeated columns leave at least half of the paper to the others.
  int repeated = 0;
  while (repeated_ < int(layout_.layRep_SoCot) && repeated_ < int(all_.size()) &&
         repeated + all_[repeated_].width <= width_ / 2)
    repeated += all_[repeated_++].width;
  int used = 0;
  for (int i = 0; i < int(all_.size()); ++i) {
    // Columns that belong together begin the next part, if that keeps them on one page.
    const int together = i > repeated_ ? widthOfGroupFrom(i) : 0;
    const int needed = together > 0 && repeated + together <= width_ ? together : all_[i].width;
    if (parts_.empty() || used + needed > width_) {
      parts_.emplace_back(i, i);
      used = i > 0 ? repeated : 0;
    }
    used += all_[i].width;
    parts_.back().second = i + 1;
  }
  if (parts_.empty()) parts_.emplace_back(0, 0);
}

void GridTable::beginPart(int part) {
  part_ = part;
  const auto [first, end] = parts_[part];
  columns_.assign(all_.begin(), all_.begin() + (part > 0 ? repeated_ : 0));
  columns_.insert(columns_.end(), all_.begin() + first, all_.begin() + end);
  int used = 0;
  for (const Column& column : columns_) used += column.width;
  int left = layout_.Rep_InGiua ? std::max(0, (width_ - used) / 2) : 0;
  for (Column& column : columns_) {
    column.left = left;
    left += column.width;
  }
  const std::vector<Row> repeated = repeatedRows();
  first_ = 0;
  last_ = done_ = repeated.empty() ? 0 : repeated.back().number;
}

Font GridTable::font() const {
  const QFont font = grid_.font();
  const double points = font.pointSizeF() > 0 ? font.pointSizeF() : QFontInfo(font).pointSizeF();
  return {.size = std::max(points * kLarger * letters_, std::min(points, kSmallestLetters))};
}

// --- Headings --------------------------------------------------------------------------------------------

Font GridTable::headingFont() const {
  Font font = layout_.Font_Tieude;
  font.size = std::max(font.size * std::min(letters_, 1.0), std::min(font.size, kSmallestLetters));
  return font;
}

Control GridTable::heading(const QString& caption, const Column& first, const Column& last,
                           bool upright) const {
  Control cell{.left = first.left,
               .width = last.left + last.width - first.left,
               .text = caption.trimmed(),
               .font = headingFont(),
               .align = Align::Centre,
               .valign = VAlign::Middle,
               .borders = Borders::all()};
  if (!layout_.layRep_mauTieuDe) cell.back = QColor::fromRgb(kHeadingBack);
  if (upright)
    cell.rotation = 90;
  else  // broken here, a caption keeps its distance from the lines even where it would just fit without
    cell.text = brokenLines(cell.text, cell.font, cell.width - kMargins);
  cell.height = std::min(neededHeight(cell), kLongestUpright) + 60;
  return cell;
}

void GridTable::addHeadings(Section& section) const {
  struct Group {
    QString caption;  ///< over neighbours that name the same one; a column without one is alone
    std::vector<Control> cells = {};
  };
  std::vector<Group> groups;
  std::vector<Control> over;
  int alone = 0, under = 0, band = 0;
  for (size_t first = 0, last = 0; first < columns_.size(); first = last) {
    const auto about = [&](size_t i) {
      return columns_[i].number ? grid_.columnAt(columns_[i].number)
                                : grid::Column({}, layout_.Rep_GhiChuText, 0);
    };
    Group group{about(first).group};
    do {
      ++last;
    } while (last < columns_.size() && !group.caption.isEmpty() && about(last).group == group.caption);
    bool upright = false;
    for (size_t i = first; i < last; ++i)
      upright = upright || longestWord(about(i).caption, headingFont()) > columns_[i].width - kMargins;
    for (size_t i = first; i < last; ++i) {
      group.cells.push_back(heading(about(i).caption, columns_[i], columns_[i], upright));
      int& height = group.caption.isEmpty() ? alone : under;
      height = std::max(height, group.cells.back().height);
    }
    if (!group.caption.isEmpty()) {
      over.push_back(heading(group.caption, columns_[first], columns_[last - 1], false));
      band = std::max(band, over.back().height);
    }
    groups.push_back(std::move(group));
  }

  section.height = std::max({alone, band + under, grid_.headerHeight() * kPixel});
  if (layout_.Rep_TDeHight > 0) section.height = millimetres(layout_.Rep_TDeHight);
  band = std::min(band, section.height / 2);
  for (Group& group : groups)
    for (Control& cell : group.cells) {
      cell.top = group.caption.isEmpty() ? 0 : band;
      cell.height = section.height - cell.top;
      section.add(std::move(cell));
    }
  for (Control& cell : over) {
    cell.height = band;
    section.add(std::move(cell));
  }

  std::vector<Row> rows = repeatedRows();
  if (rows.empty()) return;
  for (auto& [cell, place] : layOut(rows)) {
    cell.top += section.height;
    addCell(section, std::move(cell), columns_[place.column], rows[place.row].number);
  }
  section.height += rows.back().top + rows.back().height;
}

// --- Rows ------------------------------------------------------------------------------------------------

int GridTable::headingsAhead() const {
  int row = first_;
  while (isHeadingRow(grid_, row) && grid_.isRowVisible(row + 1)) ++row;
  return row - first_;
}

/// Totals and headings have no number where the others have one.
bool GridTable::isPerson(int row) const {
  return !isHeadingRow(grid_, row) && (!numbers_ || !grid_.text(row, numbers_).isEmpty());
}

/// The first rows that are shown; at least one is left to be printed once.
std::vector<GridTable::Row> GridTable::repeatedRows() const {
  std::vector<Row> rows;
  for (int row = 1; row < grid_.rowCount() && int(rows.size()) < int(layout_.layRep_SoDong); ++row)
    if (grid_.isRowVisible(row)) rows.push_back({row, true});
  return rows;
}

bool GridTable::next() {
  const auto anyLeft = [this] {
    for (int row = done_ + 1; row <= last_; ++row)
      if (grid_.isRowVisible(row)) return true;
    return false;
  };
  const auto beginsMergedCell = [this](int row) {
    return std::ranges::any_of(columns_, [&](const Column& column) {
      return column.number && grid_.spanAt(row, column.number).height() > 1;
    });
  };
  while (!anyLeft()) {
    first_ = last_ + 1;
    // A merged cell may begin in a hidden row and still be seen in the rows below.
    while (first_ <= grid_.rowCount() && !grid_.isRowVisible(first_) && !beginsMergedCell(first_)) ++first_;
    if (first_ > grid_.rowCount()) return false;
    last_ = first_;
    done_ = first_ - 1;
    for (int row = first_; row <= last_; ++row)
      for (const Column& column : columns_)
        if (column.number) last_ = std::max(last_, row + grid_.spanAt(row, column.number).height() - 1);
    if (last_ >= lastPerson_) last_ = grid_.rowCount();
  }
  return true;
}

QString GridTable::textOf(int row, const Column& column) const {
  if (!column.number) return {};
  const QString text = grid_.text(row, column.number);
  if (column.kind == grid::Cell::Check) {
    if (column.key == "GIOITINH") return text.isEmpty() ? QString() : text == "1" ? "Nam" : "Nữ";
    return text == "1" ? "x" : QString();
  }
  if (text == "0") return text;
  const QString second = grid_.secondLine(row, column.number);
  const QString shown = grid_.shownText(row, column.number);
  return second.isEmpty() ? shown : shown + u'\n' + second;
}

Control GridTable::cellAt(int row, const Column& column) const {
  Control cell{
      .text = textOf(row, column), .font = font(), .valign = VAlign::Middle, .borders = Borders::all()};
  if (!column.number) return cell;
  const QFont shown = grid_.cellFont(row, column.number);
  if (shown.pointSizeF() > 0 && grid_.font().pointSizeF() > 0)
    cell.font.size *= shown.pointSizeF() / grid_.font().pointSizeF();
  cell.font.bold = shown.bold() || isHeadingRow(grid_, row);
  cell.font.italic = shown.italic();
  cell.font.underline = shown.underline();
  const bool isNumbering =
      column.key.contains("STT") || column.key.contains("TT") || column.key.contains("~1");
  cell.align = column.kind == grid::Cell::Check || isNumbering ? Align::Centre
                                                               : alignOf(grid_.cellAlign(row, column.number));
  // A number or date in two pieces would be misread, as would one that is cut.
  cell.shrinkFont = false;
  cell.wrap = column.kind != grid::Cell::Number && column.kind != grid::Cell::Date &&
              column.kind != grid::Cell::RowNumber;
  if (!layout_.layRep_maunoidung) copyColours(cell, grid_, row, column.number);
  return cell;
}

/// A heading's texts run on over the empty cells behind them; its sums stay under their columns.
std::vector<GridTable::Place> GridTable::placesOfHeading(int row) const {
  std::vector<Place> places;
  bool runs = false;
  for (int c = 0; c < int(columns_.size()); ++c) {
    const bool empty = textOf(row, columns_[c]).isEmpty();
    if (empty && runs)
      ++places.back().columns;
    else
      places.push_back({c, 0});
    if (!empty) runs = columns_[c].kind != grid::Cell::Number;
  }
  return places;
}

std::vector<GridTable::Place> GridTable::placesOf(const std::vector<Row>& rows) const {
  const int width = int(columns_.size());
  std::vector<Place> places;
  std::vector<bool> covered(rows.size() * columns_.size());
  for (int r = 0; r < int(rows.size()); ++r) {
    for (int c = 0; c < width; ++c) {
      if (covered[r * width + c]) continue;
      Place place{c, r};
      if (columns_[c].number) {
        const QSize span = grid_.spanAt(rows[r].number, columns_[c].number);
        place.rows = std::clamp(span.height(), 1, int(rows.size()) - r);
        while (place.columns < span.width() && c + place.columns < width &&
               columns_[c + place.columns].number &&
               columns_[c + place.columns].place == columns_[c].place + place.columns &&
               grid_.spanAt(rows[r].number, columns_[c + place.columns].number).isEmpty())
          ++place.columns;
      }
      for (int y = r; y < r + place.rows; ++y)
        for (int x = c; x < c + place.columns; ++x) covered[y * width + x] = true;
      places.push_back(place);
    }
  }
  return places;
}

void GridTable::addCell(Section& section, Control cell, const Column& column, int row) const {
  if (const grid::PictureColumn* pictures = grid::PictureColumn::of(grid_))
    if (const QImage picture = pictures->at(row, column.number); !picture.isNull())
      section.add({.kind = Kind::Picture,
                   .left = cell.left,
                   .top = cell.top,
                   .width = cell.width,
                   .height = cell.height,
                   .picture = picture,
                   .stretch = false});
  if (!splitNames_ || column.key != "HOTEN" || !isPerson(row)) {
    section.add(std::move(cell));
    return;
  }
  const HoTen name = SplitHoTen(cell.text, true);
  const Typeface& face = Typeface::of(cell.font);
  const int given = std::max(int(givenName_ * letters_), int(face.width(u"Nguyệt")) + kMargins);
  // What ends in a number is the name of a class or a group.
  if (name.given.isEmpty() || name.given[0].isDigit() || face.width(name.given) > given - kMargins ||
      face.width(name.family) > cell.width - given - kMargins) {
    section.add(std::move(cell));
    return;
  }
  Control last = cell;
  last.left = cell.left + cell.width - given;
  last.width = given;
  last.text = name.given;
  last.borders.left = Line::None;
  cell.width -= given;
  cell.text = name.family;
  cell.borders.right = Line::None;
  section.add(std::move(cell));
  section.add(std::move(last));
}

/// Gives the shown rows the heights that their texts need, and the cells their places.
std::vector<GridTable::PlacedCell> GridTable::layOut(std::vector<Row>& rows) const {
  const bool isHeading = rows.size() == 1 && isHeadingRow(grid_, rows[0].number);
  std::vector<PlacedCell> cells;
  const bool areSigned =
      !isHeading && std::ranges::any_of(columns_, [this](const Column& one) { return isForSigning(one); });
  const int least = millimetres(std::max<double>(layout_.Rep_RowHight, areSigned ? kSignatureHeight : 0));
  for (Row& row : rows) row.height = row.shown ? least : 0;
  for (const Place& place : isHeading ? placesOfHeading(rows[0].number) : placesOf(rows)) {
    const Column& column = columns_[place.column];
    const Column& last = columns_[place.column + place.columns - 1];
    Control cell = cellAt(rows[place.row].number, column);
    cell.left = column.left;
    cell.width = last.left + last.width - column.left;
    if (place.columns > 1) cell.wrap = true;
    fitWidth(cell);
    // What a tall cell needs beyond its rows is shared among them.
    int missing = cell.text.isEmpty() ? 0 : neededHeight(cell);
    std::vector<Row*> shown;
    for (int r = place.row; r < place.row + place.rows; ++r) {
      missing -= rows[r].height;
      if (rows[r].shown) shown.push_back(&rows[r]);
    }
    if (shown.empty()) continue;
    const int count = int(shown.size()), share = (std::max(missing, 0) + count - 1) / count;
    for (Row* row : shown) row->height += share;
    cells.push_back({std::move(cell), place});
  }
  int top = 0;
  for (Row& row : rows) {
    row.top = top;
    top += row.height;
  }
  for (auto& [cell, place] : cells) {
    const Row& last = rows[place.row + place.rows - 1];
    cell.top = rows[place.row].top;
    cell.height = last.top + last.height - cell.top;
  }
  return cells;
}

void GridTable::addRows(Section& section, int room, int page) {
  std::vector<Row> rows;
  for (int row = first_; row <= last_; ++row) rows.push_back({row, row > done_ && grid_.isRowVisible(row)});
  std::vector<PlacedCell> cells = layOut(rows);
  const auto height = [&] { return rows.back().top + rows.back().height; };
  done_ = last_;
  if (rows.size() > 1 && height() > std::max(room, page / 2)) {
    const int most = room > page / 4 ? room : page;
    for (size_t i = 1; i < rows.size(); ++i) {
      if (rows[i].top == 0 || rows[i].top + rows[i].height <= most) continue;
      done_ = rows[i].number - 1;
      for (; i < rows.size(); ++i) rows[i].shown = false;
    }
    cells = layOut(rows);
  }
  for (auto& [cell, place] : cells)
    addCell(section, std::move(cell), columns_[place.column], rows[place.row].number);
  section.height = height();
}
