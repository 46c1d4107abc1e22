#include "reportlib/books/form.h"

#include "report/textfit.h"
#include "reportlib/core/kit/blocks.h"
#include "reportlib/core/lines.h"

using namespace report;

namespace books {

void Form::heading(const QString& text, double size, Align align) {
  kit::addText(*this, text, {.width = width, .font = {.size = size, .bold = true}, .align = align}, 90);
}

void Form::line(const QString& text, const QString& second) {
  const Font font{.size = size_};
  const int letters = Typeface::of(font).lineHeight(), tab = width * (indent_ > 0 ? 69 : 56) / 100;
  int highest = letters;
  const auto write = [&](const QString& part, int left, int right) {
    if (part.isEmpty()) return;
    Control control{
        .left = left, .top = height, .width = right - left, .height = letters, .text = part, .font = font};
    highest = std::max(highest, kit::makeRoom(control));
    add(std::move(control));
  };
  write(text, indent_, second.isEmpty() ? width : tab - 90);
  write(second, tab, width);
  height += highest + std::max(0, lineHeight_ - letters);
}

void Form::writingLines(int count) {
  constexpr int kHandwriting = 380;
  for (int i = 0; i < count; ++i) {
    height += kHandwriting;
    add({.kind = Kind::Line,
         .top = height - 60,
         .width = width,
         .height = 0,
         .borders = {.top = Line::Dotted}});
  }
  height += 90;
}

void Form::photo(const QImage& picture) {
  constexpr int kWidth = 1395, kHeight = 1845, kInset = 45;
  add({.top = height,
       .width = kWidth,
       .height = kHeight,
       .text = picture.isNull() ? "Ảnh 3x4" : "",
       .align = Align::Centre,
       .valign = VAlign::Middle,
       .borders = Borders::all()});
  if (!picture.isNull())
    add({.kind = Kind::Picture,
         .left = kInset,
         .top = height + kInset,
         .width = kWidth - 2 * kInset,
         .height = kHeight - 2 * kInset,
         .picture = picture,
         .stretch = false});
  indent_ = kWidth + 180;
  photoFoot_ = height + kHeight + 90;
}

void Form::belowPhoto() {
  indent_ = 0;
  height = std::max(height, photoFoot_);
}

void Form::signatures(const QList<Signature>& places) {
  constexpr int kRoom = 800;
  const int top = height + 120, each = width / int(places.size());
  const bool dated = std::ranges::any_of(places, [](const Signature& one) { return !one.date.isEmpty(); });
  for (int i = 0; i < places.size(); ++i) {
    const Signature& one = places[i];
    if (one.title.isEmpty()) continue;
    kit::Block block;
    const auto write = [&](const QString& text, Font font) {
      kit::addText(block, onLines(text), {.width = each, .font = font, .align = Align::Centre}, 20);
    };
    // Place and date stay on one line: the last signer's may reach over the one before.
    const Font dateFont{.size = size_ - 0.5, .italic = true};
    const int wide = std::clamp(int(Typeface::of(dateFont).width(one.date)) + 60, each, (i + 1) * each);
    kit::addText(block, onLines(one.date),
                 {.left = each - wide, .width = wide, .font = dateFont, .align = Align::Centre}, 20);
    if (dated) block.height = std::max(block.height, 280);
    write(one.title, {.size = size_, .bold = true});
    write(one.hint, {.size = 9.5, .italic = true});
    block.height += kRoom;
    write(one.name, {.size = size_, .bold = true});
    kit::place(*this, std::move(block), i * each, top);
  }
}

}  // namespace books
