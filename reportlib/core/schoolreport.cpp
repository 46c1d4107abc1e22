#include "reportlib/core/schoolreport.h"

#include "reportlib/core/lines.h"
#include "system/clock.h"

using namespace report;

void SchoolReport::addPageNumbers() {
  Section& foot = section(SectionKind::PageFooter);
  foot.add({.name = "lPage",
            .top = 50,
            .width = page.printableWidth(),
            .height = 240,
            .font = {.size = 10},
            .align = Align::Centre});
  foot.height = 290;
}

void SchoolReport::addPrintTime() {
  Section& foot = section(SectionKind::PageFooter);
  Lines lines(foot, 0, page.printableWidth(), 50);
  lines.add({.font = {.size = 9, .italic = true}, .align = Align::Right},
            "In lúc " + sys::now().toString("HH:mm dd/MM/yyyy"));
  foot.height = std::max(foot.height, lines.top);
}

void SchoolReport::pageStart() {
  if (Control* number = section(SectionKind::PageFooter).find("lPage"))
    number->text = QString::number(pageNumber());
}
