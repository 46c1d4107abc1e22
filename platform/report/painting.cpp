#include <QPainter>

#include "report/page.h"
#include "report/textfit.h"

namespace report {

namespace {

QPen pen(Line line, const QColor& colour) {
  QPen result(colour, penWidth(line), Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin);
  if (line == Line::Dotted) {
    result.setDashPattern({1, 2});  // in widths of the pen
    result.setCapStyle(Qt::FlatCap);
  }
  return result;
}

void paintLines(QPainter& painter, const Document::Page& page, const Box& box, const Style& style) {
  const Typeface& face = Typeface::of(style.font);
  painter.setFont(face.font());
  painter.setPen(style.colour);
  for (quint32 i = box.line; i < box.line + box.lines; ++i) {
    const TextLine& line = page.lines[i];
    const QPointF start(line.left, line.baseline);
    const QString letters = page.text.mid(line.start, line.length);
    if (line.spread) {
      QFont spread = face.font();
      spread.setWordSpacing(line.spread / 16.0);
      painter.setFont(spread);
    }
    painter.drawText(start, letters);
    if (line.spread) painter.setFont(face.font());
  }
}

void paintText(QPainter& painter, const Document::Page& page, const Box& box) {
  const Style& style = page.style(box);
  if (style.back.isValid()) painter.fillRect(box.rect(), style.back);
  if (!box.lines) return;
  if (!style.rotation) return paintLines(painter, page, box, style);
  painter.save();
  painter.translate(box.left + box.width / 2.0, box.top + box.height / 2.0);
  painter.rotate(-style.rotation);
  paintLines(painter, page, box, style);
  painter.restore();
}

void paintCode(QPainter& painter, const Document::Page& page, const Box& box) {
  const Code& code = page.palette->codes[box.content];
  if (page.style(box).back.isValid()) painter.fillRect(box.rect(), page.style(box).back);
  const QTransform place =
      QTransform::fromTranslate(box.left, box.top)
          .scale(double(box.width) / code.size.width(), double(box.height) / code.size.height());
  painter.fillPath(place.map(code.dark), page.style(box).colour);
}

}  // namespace

void Document::paint(QPainter& painter, int number) const {
  const Page& page = *d->pages.at(number);
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);  // rules stay sharp on the screen
  painter.setRenderHint(QPainter::TextAntialiasing);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  const QRectF seen = painter.hasClipping() ? painter.clipBoundingRect() : QRectF();
  for (const Box& box : page.boxes) {
    if (!seen.isEmpty() && !seen.intersects(QRectF(box.rect()).normalized().adjusted(-240, -240, 240, 240)))
      continue;
    switch (box.kind) {
      case Box::Text:
        paintText(painter, page, box);
        break;
      case Box::Picture:
        painter.drawImage(box.rect(), page.palette->pictures[box.content].image());
        break;
      case Box::Code:
        paintCode(painter, page, box);
        break;
      case Box::Line: {
        const Style& style = page.style(box);
        painter.setPen(pen(style.borders.top == Line::None ? Line::Solid : style.borders.top, style.colour));
        painter.drawLine(box.left, box.top, box.left + box.width, box.top + box.height);
        break;
      }
    }
  }
  Line current = Line::None;
  QVarLengthArray<QLineF, 128> lines;
  const auto flush = [&] {
    if (lines.isEmpty()) return;
    painter.setPen(pen(current, Qt::black));
    painter.drawLines(lines.constData(), int(lines.size()));
    lines.clear();
  };
  for (const Rule& rule : page.rules) {
    if (rule.line != current) flush();
    current = rule.line;
    if (rule.upright)
      lines.append(QLineF(rule.at, rule.from, rule.at, rule.to));
    else
      lines.append(QLineF(rule.from, rule.at, rule.to, rule.at));
  }
  flush();
  painter.restore();
}

QImage Document::image(int page, int dotsPerInch) const {
  const double scale = dotsPerInch / 1440.0;
  QImage image((QSizeF(pageSize(page)) * scale).toSize(), QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  painter.scale(scale, scale);
  paint(painter, page);
  return image;
}

}  // namespace report
