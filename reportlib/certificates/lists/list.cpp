#include "reportlib/certificates/lists/list.h"

#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/lines.h"
#include "rules/common/texts/names.h"

using namespace report;

namespace certificates {

kit::Block ListFoot::block(int width) const {
  constexpr int kRoomToSign = 950;
  const Control title{.font = {.bold = true}, .align = Align::Centre};
  const int column = width * 3 / 10;
  kit::Block block;
  Lines(block, 90, width - 90, 90).addAll({}, counts, 60);
  const auto addPlaces = [&](const QStringList& titles, int top, bool withHint) {
    for (int i = 0; i < titles.size(); ++i) {
      Lines lines(block, i * column, i == 2 ? width - 2 * column : column, top);
      lines.addAll(title, titles[i]);
      if (withHint && !titles[i].isEmpty()) lines.add({.font = kSmall, .align = Align::Centre}, kSignHere);
    }
  };
  addPlaces(upper, std::max(block.height, 90), hinted);
  addPlaces(lower, block.height + kRoomToSign, false);
  Lines(block, 0, 2 * column, block.height + kRoomToSign).addAll(title, checker);
  if (block.height > 0) block.height += kRoomToSign / 2;
  return block;
}

List::List(const QString& options) {
  table.shaded = GetSettingDbIni(options, "inmau", "0", Scope::User) != "1";
}

QList<kit::Column> List::nameColumns(int width, const QString& group) const {
  constexpr int kGivenName = 830;
  return {{"Họ và tên", width - kGivenName, Align::Left, group},
          {.width = kGivenName, .align = Align::Left, .group = group, .continues = true}};
}

QList<kit::Cell> List::nameCells(const QString& name) const {
  if (!stationery_.settings.intachhoten) return {{name, 2}};
  const HoTen parts = SplitHoTen(name, true);
  return {parts.family, parts.given};
}

void List::addRow(const QList<kit::Cell>& cells, const QString& note) {
  kit::Row row{QList<kit::Cell>{QString::number(rows.size() + 1)} + cells};
  if (!note.isEmpty()) {
    qsizetype free = table.columns.size();
    for (const kit::Cell& cell : row.cells) free -= cell.span;
    row.cells.resize(row.cells.size() + free);
    row.cells.last() = note;
  }
  rows << row;
}

void List::addBlankRows(int count) {
  constexpr int kMost = 1000;
  for (int i = 0; i < std::min(count, kMost); ++i) addRow({});
}

void List::setRowHeight(int twips) { table.rowHeight = std::clamp(twips, 270, 5000); }

Printout List::print(const QString& name) const {
  const int width = (inHalves ? table.secondLeft : table.left) + kit::widthOf(table.columns);
  Printout printout =
      kit::printSheet(page, title.isEmpty() ? name : firstLine(title), [&](kit::Sheet& sheet) {
        Letterhead head = stationery_.letterhead;
        if (!dated) head.placeAndDate.clear();
        Form form(sheet, 0, width);
        form.head(0, head);
        sheet.top += 180;
        form.centred(0, title, {.size = 16, .bold = true}, stationery_.titleColour());
        form.centred(0, subtitle);
        kit::Block above;
        above.height = 60;
        for (const QString& line : lines)
          kit::addText(above, line, {.width = width, .align = Align::Centre}, 70);
        above.height += 30;
        sheet.add(std::move(above));

        kit::Block below = foot ? foot(width) : kit::Block();
        if (inHalves)
          kit::addHalves(sheet, table, rows, {}, below.height);
        else
          kit::addTable(sheet, table, rows, below.height);
        form.add(0, std::move(below));
        sheet.addFeet([](int number) { return QString::number(number); },
                      {.width = width, .font = {.size = 9}, .align = Align::Centre});
      });
  printout.remarks = remarks;
  return printout;
}

QString levelLine(const Everybody& whom, const QString& label) {
  return label + ": " + orDots(whom.level(), 24) + "  -  Hình thức: " + orDots(whom.mode(), 24);
}

}  // namespace certificates
