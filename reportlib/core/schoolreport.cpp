#include "reportlib/core/schoolreport.h"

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

void SchoolReport::pageStart() {
  if (Control* number = section(SectionKind::PageFooter).find("lPage"))
    number->text = QString::number(pageNumber());
}
