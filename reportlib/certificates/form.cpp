#include "reportlib/certificates/form.h"

#include "report/textfit.h"
#include "reportlib/core/lines.h"

using namespace report;

namespace certificates {

void Form::add(int top, kit::Block block) {
  if (block.controls().empty()) return;
  if (!turned_) sheet_.top = std::max(sheet_.top, std::min(top, sheet_.height() - block.height));
  turned_ |= block.height > sheet_.room();
  sheet_.add(std::move(block));
}

void Form::head(int top, const Letterhead& head) {
  kit::Block lines, block;
  addLetterhead(lines, head, right - left);
  kit::place(block, std::move(lines), left, 0);
  add(top, std::move(block));
}

void Form::motto(int top, Letterhead head) {
  constexpr int kWidth = 4900;
  head.school = false;
  head.placeAndDate.clear();
  const int start = (left + right - kWidth) / 2;
  Form(sheet_, start, start + kWidth).head(top, head);
}

void Form::text(int top, const QString& text, const Font& font, Align align, const QColor& colour) {
  kit::Block block;
  kit::addText(block, onLines(text),
               {.left = left, .width = right - left, .font = font, .align = align, .colour = colour});
  add(top, std::move(block));
}

void Form::centred(int top, const QString& text, const Font& font, const QColor& colour) {
  this->text(top, text, font, Align::Centre, colour);
}

kit::Block rowOf(const QList<Entry>& entries, int right, bool colons) {
  constexpr int kGap = 70, kColon = 180, kLeastValue = 600;
  kit::Block block;
  const auto put = [&](const QString& text, int from, int to, const Font& font) {
    if (text.trimmed().isEmpty()) return;
    Control control{.left = from,
                    .width = to - from,
                    .height = Typeface::of(font).lineHeight(),
                    .text = text,
                    .font = font};
    block.height = std::max(block.height, kit::makeRoom(control));
    block.add(std::move(control));
  };
  for (qsizetype i = 0; i < entries.size(); ++i) {
    const Entry& entry = entries[i];
    if (entry.caption.isEmpty()) continue;
    const int end = i + 1 < entries.size() ? entries[i + 1].left - kGap : right;
    const int needed =
        entry.left + int(Typeface::of(entry.captionFont).width(entry.caption.trimmed())) + kGap;
    int value = std::max(entry.valueLeft, std::min(needed, end - kLeastValue));
    put(entry.caption, entry.left, value, entry.captionFont);
    if (colons && !entry.caption.endsWith(u':')) {
      put(":", value, value + kColon, kPlain);
      value += kColon;
    }
    put(entry.value, value, end, entry.font);
  }
  return block;
}

kit::Block placesToSign(const QStringList& titles, int left, int right) {
  const int width = (right - left) / int(titles.size());
  kit::Block block;
  for (const QString& title : titles) {
    Lines lines(block, std::exchange(left, left + width), width);
    lines.add({.font = kBold, .align = Align::Centre}, title);
    lines.add({.font = kSmall, .align = Align::Centre}, kSignHere, 900);
  }
  return block;
}

void Form::row(int top, const QList<Entry>& entries) { add(top, rowOf(entries, right, colons)); }

void Form::sign(const Signing& signing) {
  constexpr int kUsualRoom = 700, kLeastRoom = 450, kPictureWidth = 3465;
  const int width = right - signing.left;
  const Control bold{.font = kBold, .align = Align::Centre};
  kit::Block block, name;
  Lines lines(block, signing.left, width);
  lines.addAll({.font = kItalic, .align = Align::Centre}, signing.placeAndDate, 30);
  for (const QString& title : signing.titles) lines.addAll(bold, title, 15);
  lines.addAll({.font = kSmall, .align = Align::Centre}, signing.hint);
  Lines(name, signing.left, width).addAll(bold, signing.name);

  // The room to sign in is given up before the signature leaves its page.
  const int top = std::max(signing.top, foot());
  const int wanted = std::max(signing.nameTop - signing.top, lines.top + kUsualRoom);
  const int nameTop = std::max(lines.top + kLeastRoom, std::min(wanted, sheet_.height() - top - name.height));
  if (!signing.picture.isNull())
    block.add({.kind = Kind::Picture,
               .left = signing.left + (width - kPictureWidth) / 2,
               .top = lines.top,
               .width = kPictureWidth,
               .height = nameTop - lines.top,
               .picture = signing.picture,
               .stretch = false});
  kit::place(block, std::move(name), 0, nameTop);

  int below = 0;
  for (const Aside& aside : signing.beside) {
    kit::Block text;
    Lines(text, left, signing.left - left).addAll({.font = aside.font}, aside.text);
    const int at = std::max(below, std::min(aside.top - signing.top, sheet_.height() - top - text.height));
    if (text.height == 0) continue;
    below = at + text.height;
    kit::place(block, std::move(text), 0, at);
  }
  add(signing.top, std::move(block));
}

void Form::sign(int top, int nameTop, const kit::Signers& signers) {
  kit::Block lines, block;
  kit::addSignatures(lines, signers, right - left, nameTop - top);
  kit::place(block, std::move(lines), left, 0);
  add(top, std::move(block));
}

namespace {

Control at(const QRect& place, Control control) {
  control.left = place.left();
  control.top = place.top();
  control.width = place.width();
  control.height = place.height();
  return control;
}

}  // namespace

void Form::picture(const QRect& place, const QImage& image, bool stretch) {
  if (!image.isNull())
    sheet_.page().add(at(place, {.kind = Kind::Picture, .picture = image, .stretch = stretch}));
}

void Form::frame(const QRect& place, Line line, const QColor& colour) {
  sheet_.page().add(at(place, {.kind = Kind::Rectangle, .colour = colour, .borders = Borders::all(line)}));
}

void Form::photo(const QRect& place, const QImage& image, const QString& otherwise) {
  picture(place, image, false);
  if (image.isNull() && !otherwise.isEmpty())
    sheet_.page().add(
        at(place, {.text = otherwise, .font = kSmall, .align = Align::Centre, .valign = VAlign::Middle}));
  frame(place);
}

}  // namespace certificates
