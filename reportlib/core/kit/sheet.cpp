#include "reportlib/core/kit/sheet.h"

#include "report/growth.h"
#include "report/textfit.h"

using namespace report;

namespace kit {
namespace {

constexpr int kFoot = 450;  // for the page's number, and what no printer reaches

}  // namespace

void place(Block& into, Block block, int left, int top) {
  for (const auto& control : block.controls()) {
    if (control->frame.isEmpty()) {
      control->left += left;
      control->top += top;
    }
    into.add(std::move(*control));
  }
  into.height = std::max(into.height, top + block.height);
}

Sheet::Sheet(int height) : height_(height - kFoot), pages_(1) {}

void Sheet::turn() {
  goOn();
  page().newPage = NewPage::Before;
}

void Sheet::nextPaper() {
  turn();
  page().ownSheet = true;
}

void Sheet::goOn() {
  pages_.emplace_back();
  top = 0;
  if (!runningHead) return;
  Block head = runningHead();
  for (const auto& control : head.controls()) control->role = Role::Repeated;
  add(std::move(head));
}

void Sheet::add(Block block) {
  if (block.height > room() && top > 0) goOn();
  const int height = block.height;
  place(pages_.back(), std::move(block), 0, top);
  top += height;
}

void Sheet::numberPages(const QString& owner, int width) {
  if (pages_.size() < 2) return;
  addFeet([&](int number) { return owner + QString("; Trang:%1/%2").arg(number).arg(pages_.size()); },
          {.width = width, .font = {.size = 9, .italic = true}, .align = Align::Right});
}

void Sheet::addFeet(const std::function<QString(int)>& line, Control look) {
  look.top = height_ + 20;
  look.height = 210;
  look.role = Role::Repeated;
  int number = 0;
  for (Block& page : pages_) {
    look.text = line(++number);
    page.add(look);
  }
}

int makeRoom(Control& text) {
  constexpr double kSmaller = 0.85;  // of its size, a text still looks like its neighbours
  const double room = text.width - 2 * textMargin(text);
  if (!text.text.contains(u'\n')) {
    const double width = Typeface::of(text.font).width(text.text);
    const QString trimmed = text.text.trimmed();
    const bool breaks = trimmed.contains(u' ') || trimmed.contains(u'|');  // marks stand with "|" between
    if (width * std::max(kSmaller, kSmallestSize / text.font.size) <= room || !breaks) return text.height;
    text.font.size = std::round(text.font.size * 0.9 * 2) / 2;
  }
  return text.height = std::max(text.height, neededHeight(text));
}

}  // namespace kit
