#include "reportlib/cards/cardsheet.h"

#include <QRegularExpression>

#include "report/codes.h"
#include "report/textfit.h"
#include "reportlib/core/kit/sheet.h"

using report::Align;
using report::Control;
using report::VAlign;

namespace cards {
namespace {

constexpr int kPhotoDotsPerInch = 300, kTwipsPerInch = 1440;
constexpr int kWidestBar = 10;  // twips for the narrowest one: readers need white beside a short code

QString filledIn(const QString& pattern, const Content& own, const Content& common) {
  static const QRegularExpression tags(R"(\{(\w+)\})");
  QString text;
  qsizetype done = 0;
  for (const QRegularExpressionMatch& tag : tags.globalMatch(pattern)) {
    const QString name = tag.captured(1);
    const Content& source = own.texts.contains(name) ? own : common;
    if (!source.texts.contains(name)) return {};
    text += pattern.mid(done, tag.capturedStart() - done) + source.texts[name];
    done = tag.capturedEnd();
  }
  return text + pattern.mid(done);
}

Control controlOf(const Box& box, const QRect& place, const QString& text) {
  const Look& look = box.look;
  const auto is = [&](Style style) { return (look.style & style) != 0; };
  double size = look.size;
  for (const SizeStep& step : look.steps)
    if (report::printable(text).size() > step.letters) size = step.size;
  Control control{.kind = box.kind,
                  .left = place.left(),
                  .top = place.top(),
                  .width = place.width(),
                  .height = place.height(),
                  .text = text,
                  .font = {look.face, size, is(Bold), is(Italic)},
                  .align = is(Centred) ? Align::Centre : Align::Left,
                  .valign = is(Top)      ? VAlign::Top
                            : is(Bottom) ? VAlign::Bottom
                                         : VAlign::Middle,
                  .colour = look.colour,
                  .back = look.back,
                  .borders = is(Boxed) ? report::Borders::all() : report::Borders{},
                  .wrap = !is(OneLine),
                  .stretch = !is(Unstretched)};
  if (look.highest) {
    control.wrap = true;
    control.height = std::max(place.height(), std::min(kit::makeRoom(control), look.highest));
  }
  return control;
}

QRect inColumn(const Place& place, int column, int step) {
  QRect rect(place.left + column * step, place.top, place.width, place.height);
  if (column == 0) return rect;
  if (place.rightWidth) rect = {place.rightLeft, place.top, place.rightWidth, place.height};
  if (place.rightHeight) rect = {place.rightLeft, place.rightTop, place.rightWidth, place.rightHeight};
  return rect;
}

/// The texts at the top of a card while it is written. Where one took more lines than designed, what stands
/// under it moves down: its rule, which is as wide, and the body where the design says so.
class Head {
 public:
  /// `foot`: the lowest that a box of the body may reach; 0 for others.
  void makeWay(Control& control, const QRect& designed, int foot) {
    if (by_ && (foot || (designed.left() == text_.left() && designed.width() == text_.width())))
      control.top += by_;
    if (by_ && foot) control.height = std::min(control.height, foot - control.top);
    if (control.height <= designed.height()) return;
    by_ += control.height - designed.height();
    text_ = designed;
  }

 private:
  int by_ = 0;
  QRect text_;
};

/// Boxes of one line may reach into each other; their letters must not. A value begins behind its caption,
/// and a centred text ends before its neighbour.
void keepApart(Control& first, Control& second) {
  constexpr int kSameLine = 50, kGap = 50;
  if (first.kind != Label || second.kind != Label || first.text.isEmpty() || second.text.isEmpty() ||
      std::abs(first.top - second.top) > kSameLine || first.left >= second.left)
    return;
  if (first.align == Align::Centre) {
    first.width = std::min(first.width, second.left - first.left);
    return;
  }
  first.width = int(report::Typeface::of(first.font).width(report::printable(first.text))) + kGap;
  const int taken = std::max(0, first.left + first.width - second.left);
  second.left += taken;
  second.width -= taken;
}

}  // namespace

QStringList SetupCodes(const QString& codes) { return codes.isEmpty() ? QStringList() : codes.split(u','); }

CardSheet::CardSheet(const QString& caption, Design design, Content common, QStringList codes, FillCard fill)
    : design_(std::move(design)),
      common_(std::move(common)),
      codes_(std::move(codes)),
      fill_(std::move(fill)) {
  title = caption;
  page = design_.page;
  if (design_.isBack) {
    // The fronts don't stand in the middle of their sheet, so the backs get the room at their right.
    const Place frame = design_.placeOf(design_.boxes.front());
    const QRect last = inColumn(frame, design_.cardsInRow - 1, design_.step);
    page.left = page.size().width() - (page.left + last.left() + last.width()) - frame.left;
  }
  detail().height = design_.rowHeight;
  detail().ownSheet = true;
  setBlankRecords(int(codes_.size() + design_.cardsInRow - 1) / design_.cardsInRow);
}

Printout CardSheet::print(const QStringList& remarks) {
  remarks_ = remarks;
  report::Document document = run();
  return {std::move(document), remarks_};
}

void CardSheet::addBoxes(report::Section& section, const std::vector<Box>& boxes) {
  addCard(section, boxes, 0, {});
}

void CardSheet::format(report::Section& section) {
  if (section.kind != report::SectionKind::Detail) return;
  section.clear();
  for (int inRow = 0; inRow < design_.cardsInRow; ++inRow) {
    const int position = (recordNumber() - 1) * design_.cardsInRow + inRow;
    const bool spare = position >= codes_.size();
    if (spare && !design_.fillsRow) break;
    addCard(section, design_.boxes, design_.isBack ? design_.cardsInRow - 1 - inRow : inRow,
            spare ? Content{} : fill_(codes_[position], photoDots()));
  }
}

void CardSheet::addCard(report::Section& section, const std::vector<Box>& boxes, int column,
                        const Content& own) {
  std::vector<Control> card;
  Head head;
  for (const Box& box : boxes) {
    const Place place = design_.placeOf(box);
    if (place.width == 0 && place.height == 0) continue;
    const QRect designed = inColumn(place, column, design_.step);
    Control control =
        controlOf(box, designed, box.kind == Picture ? QString() : filledIn(box.text, own, common_));
    const bool isBody = design_.bodyTop && place.top >= design_.bodyTop;
    head.makeWay(control, designed, isBody ? design_.foot() : 0);
    if (box.kind == Picture) control.picture = own.pictures.value(box.text, common_.pictures.value(box.text));
    if (box.kind == BarCode && !control.text.isEmpty()) {
      try {
        const int width = std::min(control.width, kWidestBar * report::barCode(control.text).size.width());
        control.left += (control.width - width) / 2;
        control.width = width;
      } catch (const std::runtime_error& failure) {
        // One number with a Vietnamese letter costs its own bars, not everybody's card.
        remarks_ << failure.what();
        continue;
      }
    }
    for (Control& earlier : card) keepApart(earlier, control);
    card.push_back(std::move(control));
  }
  section.add(card);
}

QSize CardSheet::photoDots() const {
  const auto photo = std::ranges::find(design_.boxes, QString("photo"), &Box::text);
  if (photo == design_.boxes.end()) return {};
  const Place place = design_.placeOf(*photo);
  return {place.width * kPhotoDotsPerInch / kTwipsPerInch, place.height * kPhotoDotsPerInch / kTwipsPerInch};
}

}  // namespace cards
