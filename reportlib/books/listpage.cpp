#include "reportlib/books/listpage.h"

#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/studentpaper.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/takers.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "rules/plans/planrows.h"
#include "sql/columntexts.h"

using report::Align;

namespace books {
namespace {

kit::Block headOf(const ListPage& list, int width) {
  kit::Block block;
  if (list.head) {
    list.head(block, width);
  } else {
    kit::addText(block, list.title,
                 {.width = width, .font = {.size = 15, .bold = true}, .align = Align::Centre}, 120);
    for (const QString& line : list.subtitles)
      kit::addText(block, line, {.width = width, .font = {.size = 12, .bold = true}, .align = Align::Centre},
                   60);
  }
  if (const std::optional<Teaching>& about = list.teaching) {
    const auto add = [&](const QString& caption, const QString& value, int left, int right, int top) {
      const int tab = left + (left > 0 ? 850 : about->teacherCaption.isUpper() ? 2900 : 2295);
      kit::Block line;
      kit::addText(line, value, {.left = tab, .width = right - tab, .font = {.size = 11.5, .bold = true}});
      line.add({.left = left, .width = tab - left, .height = 270, .text = caption, .font = {.size = 11.5}});
      line.height = std::max(line.height, 270) + 60;
      kit::place(block, std::move(line), 0, top);
    };
    add(about->teacherCaption, about->teacher.toUpper(), 0, width, block.height);
    const int top = block.height, hours = about->hours.isEmpty() ? width : width - 1500;
    add(about->unitCaption, about->unit, 0, hours, top);
    if (hours < width) add("Số giờ:", about->hours, hours, width, top);
  }
  block.height += 90;
  return block;
}

}  // namespace

Teaching Teaching::of(const QString& classCode, const QString& unit) {
  requireScope(classCode);
  const CourseUnit course = GetHocPhanInfo(unit);
  return {GetHoTenGV(plans::teachersOf(classCode, unit).value(0)), course.name,
          kit::markText(course.hours, "0")};
}

Printout ListPage::print() const {
  constexpr int kLine = 250, kEdge = 250;  // what printers don't reach
  const int width = std::min(kit::widthOf(columns), page.size().width() - page.left - kEdge);
  const kit::Table table{.columns = kit::fitted(columns, width),
                         .left = 0,
                         .headingHeight = headingHeight,
                         .rowHeight = std::clamp(rowHeight, kLine, page.printableHeight() / 2),
                         .size = 10.5,
                         .between = between,
                         .shaded = kit::printOption("inmau") != "1",
                         .rowsGrow = rowsGrow};
  return kit::printSheet(page, title, [&](kit::Sheet& sheet) {
    sheet.add(headOf(*this, width));
    if (headOnEveryPage) sheet.runningHead = [&] { return headOf(*this, width); };
    kit::Block end;
    if (closing) closing(end, width);
    kit::addTable(sheet, table, rows, end.height);
    sheet.add(std::move(end));
    if (foot)
      sheet.addFeet([&](int number) { return foot->first + QString::number(number) + foot->second; },
                    {.width = width, .font = {.size = 9}, .align = footAlign});
  });
}

report::PageSetup bookFormat(const QString& key, int top, int bottom) {
  return {.landscape = true, .left = 2200, .top = kit::printLength(key, top), .right = 100, .bottom = bottom};
}

ClassRoll::ClassRoll(const QString& classCode, const Condition& DieuKienCodeSV, const QString& unit) {
  const Condition where =
      inClass("mahs", classCode) && DieuKienCodeSV && takersOf(unit) && visibleCodes("mahs");
  students_ = db().query("select mahs, masv, Hoten, ngaySinh, luu, lydoluu from udeHoSoSV where " +
                             where.sql + " order by stt, mahs",
                         where.values);
}

kit::Rows ClassRoll::names() const {
  return rows([](const sql::Row& student) { return Cells{nameOf(student)}; });
}

kit::Rows ClassRoll::rows(const std::function<Cells(const sql::Row&)>& cellsOf) const {
  kit::Rows rows;
  for (const sql::Row student : students_)
    rows.append({Cells{QString::number(rows.size() + 1)} + cellsOf(student)});
  return rows;
}

kit::Rows ClassRoll::markRows(const MarkCells& cellsOf, const QStringList& units) const {
  const grades::MarkBook book = grades::loadMarks(codes(), {.units = units});
  return rows([&](const sql::Row& student) {
    const grades::StudentMarks* marks = book.find(student.text("mahs").trimmed());
    if (!marks) throw std::runtime_error(("Không đọc được điểm của " + student.text("mahs")).toStdString());
    return cellsOf(student, *marks);
  });
}

QStringList ClassRoll::codes() const { return sql::codesIn(students_, "mahs"); }

Columns blankColumns(const QString& heading, int count, int width) {
  return Columns(count, {{}, width / count, Align::Centre, heading});
}

}  // namespace books
