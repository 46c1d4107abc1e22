#include "reportlib/core/kit/tables.h"
#include "widgets/progress.h"

#include <numeric>

using report::Align;
using report::Control;
using report::Line;
using report::Role;

namespace kit {
namespace {

constexpr int kTitle = 330;
const QColor kShade(235, 235, 235);

/// Tables of equal length beside each other, their cells made and measured.
class Ruling {
 public:
  Ruling(const Table& table, const QList<Side>& sides) : table_(table) {
    for (const Side& side : sides) titles_ << side.title;
    ui::Progress progress(sides[0].rows.size());
    for (qsizetype i = 0; i < sides[0].rows.size(); ++i, progress.step()) {
      Band& band = bands_.emplace_back(Band{{}, table.rowHeight});
      for (int side = 0; side < sides.size(); ++side) {
        addCells(band, sides[side].rows[i], leftOf(side));
        if (sides[side].rows[i].look == Row::Plain) lastPlain_ = size_t(i);
      }
    }
  }

  int height() const { return headHeight() + heightFrom(0); }

  void addTo(Sheet& sheet, int kept, Role headings = Role::Heading) {
    const int end = heightFrom(lastPlain_) + kept;
    const auto needed = [&](size_t i) {
      if (i == lastPlain_ && headHeight() + end <= sheet.height()) return end;
      return i < bands_.size() ? bands_[i].height : 0;
    };
    if (sheet.top > 0 && headHeight() + needed(0) > sheet.room()) sheet.goOn();
    addHeadings(sheet, headings);
    for (size_t i = 0; i < bands_.size(); ++i) {
      Band& band = bands_[i];
      const bool last = i + 1 == bands_.size();
      const bool full = !last && band.height + needed(i + 1) > sheet.room();
      for (Control& cell : band.cells) {
        cell.top = sheet.top;
        cell.height = band.height;
        if (last || full) cell.borders.bottom = Line::Thick;
        sheet.page().add(std::move(cell));
      }
      sheet.top += band.height;
      if (!full) continue;
      sheet.goOn();
      addHeadings(sheet, Role::Repeated);
    }
  }

 private:
  /// One row of each table.
  struct Band {
    std::vector<Control> cells;
    int height;
  };

  int leftOf(int side) const { return side == 0 ? table_.left : table_.secondLeft; }
  int titleHeight() const { return titles_[0].isEmpty() ? 0 : kTitle; }
  int headHeight() const { return titleHeight() + table_.headingHeight; }
  int heightFrom(size_t first) const {
    return std::accumulate(bands_.begin() + qsizetype(first), bands_.end(), 0,
                           [](int sum, const Band& band) { return sum + band.height; });
  }

  bool continues(qsizetype column) const {
    return column < table_.columns.size() && table_.columns[column].continues;
  }

  /// An empty cell over the columns from `first` to before `end`.
  Control frame(int left, qsizetype first, qsizetype end) const {
    Control cell{.left = left, .width = 0, .align = Align::Centre, .valign = report::VAlign::Middle};
    for (qsizetype i = 0; i < end; ++i) (i < first ? cell.left : cell.width) += table_.columns[i].width;
    cell.borders.left = first == 0 ? Line::Thick : Line::Solid;
    cell.borders.right = end == table_.columns.size() ? Line::Thick : Line::Solid;
    if (continues(first)) cell.borders.left = Line::None;
    if (continues(end)) cell.borders.right = Line::None;
    return cell;
  }

  void addCells(Band& band, const Row& row, int left) const {
    const Line around = row.look == Row::Total     ? Line::Thick
                        : row.look == Row::Heading ? Line::Solid
                                                   : Line::None;
    const qsizetype count = table_.columns.size();
    band.height = std::max(band.height, row.height);
    for (qsizetype column = 0, i = 0; column < count; ++i) {
      const Cell content = row.cells.value(i);
      const Column& first = table_.columns[column];
      const qsizetype end = std::min(count, column + std::max(1, content.span));
      Control cell = frame(left, column, end);
      cell.text = content.text;
      cell.height = std::max(table_.rowHeight, row.height);
      cell.font = {.size = first.size > 0 ? first.size : table_.size, .bold = row.look != Row::Plain};
      cell.align = content.align.value_or(first.align);
      if (row.look == Row::Heading) cell.colour = table_.headingColour;
      cell.borders.top = around;
      cell.borders.bottom = std::max(around, table_.between);
      cell.back = row.back;
      if (table_.rowsGrow) band.height = std::max(band.height, makeRoom(cell));
      band.cells.push_back(std::move(cell));
      column = end;
    }
  }

  void addHeadings(Sheet& sheet, Role role) const {
    const QList<Column>& columns = table_.columns;
    const int top = sheet.top + titleHeight(), whole = table_.headingHeight;
    QList<QStringList> groups;
    qsizetype tiers = 1;
    for (const Column& column : columns) {
      groups << column.group.split(u'|', Qt::SkipEmptyParts);
      tiers = std::max(tiers, groups.last().size() + 1);
    }
    const auto tierTop = [&](qsizetype tier) { return int(whole * tier / tiers); };
    for (int side = 0; side < titles_.size(); ++side) {
      const auto add = [&](const QString& text, qsizetype first, qsizetype end, int from, int to) {
        Control cell = frame(leftOf(side), first, end);
        cell.text = text;
        cell.top = top + from;
        cell.height = to - from;
        cell.font = {.size = to - from == whole ? 9.5 : 8.5, .bold = true};
        cell.borders.top = from == 0 ? Line::Thick : Line::Solid;
        cell.borders.bottom = Line::Solid;
        if (table_.shaded) cell.back = kShade;
        cell.role = role;
        sheet.page().add(std::move(cell));
      };
      if (titleHeight() > 0)
        sheet.page().add({.left = leftOf(side),
                          .top = sheet.top,
                          .width = frame(0, 0, columns.size()).width,
                          .height = kTitle,
                          .text = titles_[side],
                          .font = {.bold = true},
                          .align = Align::Centre,
                          .valign = report::VAlign::Middle,
                          .role = role});
      for (qsizetype i = 0; i < columns.size(); ++i) {
        if (!continues(i))
          add(columns[i].caption, i, i + (continues(i + 1) ? 2 : 1), tierTop(groups[i].size()), whole);
        for (qsizetype tier = 0; tier < groups[i].size(); ++tier) {
          const auto shares = [&](qsizetype other) {
            return groups.value(other).value(tier) == groups[i][tier];
          };
          if (shares(i - 1)) continue;
          qsizetype end = i + 1;
          while (shares(end)) ++end;
          add(groups[i][tier], i, end, tierTop(tier), tierTop(tier + 1));
        }
      }
    }
    sheet.top += headHeight();
  }

  const Table& table_;
  QStringList titles_;
  std::vector<Band> bands_;
  size_t lastPlain_ = 0;  ///< from here on the rows stay with what follows the table
};

/// Empty rows go before the rows at the end whose look is `closing` or a stronger one.
void lengthen(Rows& rows, qsizetype length, Row::Look closing, const Row& empty = {}) {
  qsizetype place = rows.size();
  while (place > 0 && rows[place - 1].look >= closing) --place;
  if (length > rows.size()) rows.insert(place, length - rows.size(), empty);
}

Ruling halved(const Table& table, const Rows& rows, const Rows& last) {
  const qsizetype half = (rows.size() + last.size() + 1) / 2;
  Rows left = rows.mid(0, half), right = rows.mid(left.size()) + last;
  lengthen(right, left.size(), Row::Total);
  lengthen(left, right.size(), Row::Total);
  return {table, {{{}, left}, {{}, right}}};
}

/// The sides must be of equal length.
void addForm(Sheet& sheet, const Table& table, QList<Side> sides, int kept) {
  const qsizetype missing = table.formRows - std::ranges::count(sides[0].rows, Row::Plain, &Row::look);
  if (missing > 0) {
    const int spare = (sheet.room() - kept - Ruling(table, sides).height()) / std::max(1, table.rowHeight);
    for (Side& side : sides)
      lengthen(side.rows, side.rows.size() + std::min<qsizetype>(missing, spare), Row::Bold, table.emptyRow);
  }
  Ruling(table, sides).addTo(sheet, kept);
}

}  // namespace

int widthOf(const QList<Column>& columns) {
  return std::accumulate(columns.begin(), columns.end(), 0,
                         [](int sum, const Column& column) { return sum + column.width; });
}

QList<Column> fitted(QList<Column> columns, int width) {
  const qint64 whole = widthOf(columns);
  int designed = 0, edge = 0;
  for (Column& column : columns) {
    designed += column.width;
    column.width = int(qint64(designed) * width / whole) - edge;
    edge += column.width;
  }
  return columns;
}

void addTable(Sheet& sheet, const Table& table, const Rows& rows, int kept) {
  addForm(sheet, table, {{{}, rows}}, kept);
}

Block tableBlock(const Table& table, const Rows& rows) {
  Sheet endless(std::numeric_limits<int>::max() / 2);
  addTable(endless, table, rows);
  Block block = std::move(endless.takePages().front());
  block.height = endless.top;
  return block;
}

void addHalves(Sheet& sheet, const Table& table, Rows rows, const Rows& last, int kept) {
  for (Role headings = Role::Heading;; headings = Role::Repeated) {
    const qsizetype room = sheet.room() / std::max(1, table.rowHeight);
    // A full page is read down its left and then its right half, and leaves something for the next.
    qsizetype lines = std::min<qsizetype>((rows.size() - 1) / 2, room);
    if (rows.size() <= 2 * room || lines < 1) {  // else the rest isn't worth measuring
      Ruling rest = halved(table, rows, last);
      if (rest.height() + kept <= sheet.room() || lines < 1) return rest.addTo(sheet, kept, headings);
    }
    while (lines > 1 && halved(table, rows.first(2 * lines), {}).height() > sheet.room()) --lines;
    halved(table, rows.first(2 * lines), {}).addTo(sheet, 0, headings);
    rows.remove(0, 2 * lines);
    sheet.goOn();
  }
}

void addSideBySide(Sheet& sheet, const Table& table, Side left, Side right, int kept) {
  lengthen(left.rows, right.rows.size(), Row::Bold);
  lengthen(right.rows, left.rows.size(), Row::Bold);
  addForm(sheet, table, {left, right}, kept);
}

}  // namespace kit
