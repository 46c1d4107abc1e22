#include "report/drawing.h"

#include "report/codes.h"
#include "report/growth.h"
#include "report/textfit.h"

namespace report {

namespace {

constexpr int kDotsPerInch = 300;  // of pictures on paper; sharper ones only make the files larger

/// Where the corner of the frame stands that a control is in; nothing when that is hidden.
std::optional<QPoint> corner(const Section& section, const Control& control) {
  QPoint result;
  const Control* frame = section.find(control.frame);
  for (int depth = 0; frame && depth < 16; ++depth) {
    if (!frame->visible) return std::nullopt;
    result += {frame->left, frame->top};
    frame = section.find(frame->frame);
  }
  return result;
}

/// An opaque place hides the borders that were drawn across it before; those along its edges stay whole.
void hideRules(std::vector<Rule>& rules, const QRect& place) {
  const int left = place.left(), right = place.left() + place.width();
  const int top = place.top(), bottom = place.top() + place.height();
  for (size_t i = 0, count = rules.size(); i < count; ++i) {
    Rule& rule = rules[i];
    const int low = rule.upright ? left : top, high = rule.upright ? right : bottom;
    const int from = rule.upright ? top : left, to = rule.upright ? bottom : right;
    if (rule.at <= low + kThin || rule.at >= high - kThin || rule.to <= from || rule.from >= to) continue;
    if (rule.to > to) {
      Rule rest = rule;
      rest.from = to;
      rules.push_back(rest);
    }
    rules[i].to = std::max(rules[i].from, from);
  }
}

}  // namespace

quint32 Drawing::style(const Control& control, const Font& font) {
  const Style style{font,          control.colour, control.back, control.borders,
                    control.align, control.valign, control.wrap, qint16(control.rotation)};
  const auto known = styles_.constFind(style);
  if (known != styles_.cend()) return *known;
  palette_->styles.push_back(style);
  return styles_[style] = quint32(palette_->styles.size() - 1);
}

Document::Page Drawing::draw(const Section& section) {
  Page strip;
  strip.palette = palette_;
  for (const auto& control : section.controls()) {
    if (!control->visible) continue;
    const std::optional<QPoint> offset = corner(section, *control);
    if (!offset) continue;
    const QRect place(control->left + offset->x(), control->top + offset->y(), control->width,
                      control->height);
    const size_t before = strip.boxes.size();
    switch (control->kind) {
      case Kind::Label:
      case Kind::Field:
      case Kind::Frame:
        drawText(strip, *control, place);
        break;
      case Kind::Rectangle:
        drawRectangle(strip, *control, place);
        break;
      case Kind::Picture:
        drawPicture(strip, *control, place);
        break;
      case Kind::Line:
        drawLine(strip, *control, place);
        break;
      case Kind::BarCode:
      case Kind::QrCode:
        drawCode(strip, *control, place);
        break;
    }
    for (size_t i = before; i < strip.boxes.size(); ++i) strip.boxes[i].role = control->role;
  }
  return strip;
}

void Drawing::drawText(Page& strip, const Control& control, const QRect& place) {
  const QString text = printable(control.text);
  const bool blank = text.trimmed().isEmpty();
  const bool lined = !(control.borders == Borders{});
  if (blank && !lined && !control.back.isValid()) return;

  if (control.back.isValid()) hideRules(strip.rules, place);
  if (lined) {
    const int right = place.left() + place.width(), bottom = place.top() + place.height();
    const Borders& borders = control.borders;
    const auto rule = [&](Line line, bool upright, int at, int from, int to) {
      if (line != Line::None) strip.rules.push_back({line, upright, at, from, to});
    };
    rule(borders.left, true, place.left(), place.top(), bottom);
    rule(borders.right, true, right, place.top(), bottom);
    rule(borders.top, false, place.top(), place.left(), right);
    rule(borders.bottom, false, bottom, place.left(), right);
  }

  Box box;
  box.left = place.left();
  box.top = place.top();
  box.width = place.width();
  box.height = place.height();
  if (blank) {
    box.style = style(control, control.font);
    strip.boxes.push_back(box);
    return;
  }

  const bool turned = control.rotation % 180 != 0;
  const int width = turned ? place.height() : place.width(), height = turned ? place.width() : place.height();
  int margin = textMargin(control);
  const auto fit = [&](int room, bool shrink) {
    return fitText(text, control.font, room, height, control.wrap, shrink);
  };
  FittedText fitted = fit(width - 2 * margin, false);
  if (!fitted.whole && margin) {
    // A text that would just fit without the margins does without them.
    const FittedText tight = fit(width, false);
    if (tight.whole && tight.lines.size() == 1) {
      fitted = tight;
      margin = 0;
    }
  }
  const bool hasWords = std::any_of(text.begin(), text.end(), [](QChar c) { return c.isLetterOrNumber(); });
  if (!fitted.whole && control.shrinkFont && hasWords) fitted = fit(width - 2 * margin, true);

  const Typeface& face = Typeface::of(fitted.font);
  const int free = height - fitted.height();
  int top = 0;
  if (control.valign == VAlign::Middle || (free < 0 && fitted.lines.size() == 1))
    top = free / 2;
  else if (control.valign == VAlign::Bottom)
    top = free;
  else
    top = std::clamp(free / 2, 0, textMargin(control) / 2);

  box.style = style(control, fitted.font);
  box.content = quint32(strip.text.size());
  box.length = quint32(text.size());
  box.line = quint32(strip.lines.size());
  box.lines = quint32(fitted.lines.size());
  strip.text += text;
  const QPoint origin = control.rotation ? QPoint(-width / 2, -height / 2) : place.topLeft();
  for (const FittedLine& line : fitted.lines) {
    const double room = width - 2 * margin - line.width;
    const int left = control.align == Align::Right    ? int(margin + room)
                     : control.align == Align::Centre ? int(margin + room / 2)
                                                      : margin;
    int spread = 0;
    if (control.align == Align::Justify && line.broken && room > 0) {
      const auto blanks = QStringView(text).mid(line.start, line.length).count(u' ');
      if (blanks > 0) spread = int(std::min<double>(room * 16 / double(blanks), 0xffff));
    }
    strip.lines.push_back({origin.x() + left, origin.y() + top + face.ascent(),
                           box.content + quint32(line.start), quint16(std::min(line.length, 0xffff)),
                           quint16(spread)});
    top += face.lineHeight();
  }
  strip.boxes.push_back(box);
}

void Drawing::drawRectangle(Page& strip, const Control& control, const QRect& place) {
  if (control.back.isValid()) {
    Control ground = control;
    ground.borders = {};
    ground.text.clear();
    drawText(strip, ground, place);
  }
  const int right = place.left() + place.width(), bottom = place.top() + place.height();
  drawLine(strip, control, {place.left(), place.top(), place.width(), 0});
  drawLine(strip, control, {place.left(), bottom, place.width(), 0});
  drawLine(strip, control, {place.left(), place.top(), 0, place.height()});
  drawLine(strip, control, {right, place.top(), 0, place.height()});
}

void Drawing::drawLine(Page& strip, const Control& control, const QRect& place) {
  Box box;
  box.kind = Box::Line;
  box.style = style(control, control.font);
  box.left = place.left();
  box.top = place.top();
  box.width = place.width();
  box.height = place.height();
  strip.boxes.push_back(box);
}

void Drawing::drawPicture(Page& strip, const Control& control, const QRect& place) {
  if (control.back.isValid() || !(control.borders == Borders{})) {
    Control ground = control;
    ground.text.clear();
    drawText(strip, ground, place);
  }
  if (control.picture.isNull() || place.width() <= 0 || place.height() <= 0) return;
  const QSize size =
      control.stretch ? place.size() : control.picture.size().scaled(place.size(), Qt::KeepAspectRatio);
  const QSize dots = size * kDotsPerInch / 1440;
  const QString key =
      QStringLiteral("%1 %2 %3").arg(control.picture.cacheKey()).arg(dots.width()).arg(dots.height());
  auto known = pictures_.constFind(key);
  if (known == pictures_.cend()) {
    const QImage& image = control.picture;
    const bool tooSharp = !dots.isEmpty() && image.width() > dots.width() && image.height() > dots.height();
    palette_->pictures.emplace_back(
        tooSharp ? image.scaled(dots, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : image);
    known = pictures_.insert(key, quint32(palette_->pictures.size() - 1));
  }
  Box box;
  box.kind = Box::Picture;
  box.style = style(control, control.font);
  box.content = *known;
  box.width = size.width();
  box.height = size.height();
  box.left = place.left() + (place.width() - size.width()) / 2;
  box.top = place.top() + (place.height() - size.height()) / 2;
  strip.boxes.push_back(box);
}

void Drawing::drawCode(Page& strip, const Control& control, const QRect& place) {
  if (control.text.isEmpty()) return;
  const bool square = control.kind == Kind::QrCode;
  const QString key = QChar(square ? u'Q' : u'B') + control.text;
  auto known = codes_.constFind(key);
  if (known == codes_.cend()) {
    palette_->codes.push_back(square ? qrCode(control.text) : barCode(control.text));
    known = codes_.insert(key, quint32(palette_->codes.size() - 1));
  }
  Box box;
  box.kind = Box::Code;
  box.style = style(control, control.font);
  box.content = *known;
  const int side = std::min(place.width(), place.height());
  box.width = square ? side : place.width();
  box.height = square ? side : place.height();
  box.left = place.left() + (place.width() - box.width) / 2;
  box.top = place.top() + (place.height() - box.height) / 2;
  strip.boxes.push_back(box);
}

}  // namespace report
