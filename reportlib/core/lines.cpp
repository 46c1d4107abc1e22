#include "reportlib/core/lines.h"

#include <QRegularExpression>

#include "report/growth.h"
#include "report/textfit.h"

using namespace report;

void ApplyFontSpec(const QString& text, Control& control) {
  static const QRegularExpression marked(R"(^\s*\[(?:\s*([\d.]+)\s*,)?([BIUECRL,\s]*)\])",
                                         QRegularExpression::CaseInsensitiveOption);
  control.text = text;
  const QRegularExpressionMatch marks = marked.match(text);
  if (!marks.hasMatch()) return;
  control.text = text.mid(marks.capturedEnd());
  const QString letters = marks.captured(2).toUpper();
  control.font.bold = !letters.contains(u'E');
  control.font.italic = letters.contains(u'I');
  control.font.underline = letters.contains(u'U');
  if (letters.contains(u'C'))
    control.align = Align::Centre;
  else if (letters.contains(u'R'))
    control.align = Align::Right;
  else if (letters.contains(u'L'))
    control.align = Align::Left;
  if (const double size = marks.captured(1).toDouble(); size >= 4 && size <= 72) control.font.size = size;
}

Control& Lines::add(Control line, const QString& text, int gap) {
  ApplyFontSpec(text, line);
  line.left = left_;
  line.top = top;
  line.width = width_;
  line.height = std::max(neededHeight(line), Typeface::of(line.font).lineHeight());
  top += line.height + gap;
  section_.height = std::max(section_.height, top);
  return section_.add(std::move(line));
}

void Lines::addAll(const Control& line, const QString& text, int gap) {
  if (text.isEmpty()) return;
  for (const QString& part : onLines(text).split(u'\n')) add(line, part, gap);
}

QString firstLine(const QString& text) {
  Control line;
  ApplyFontSpec(onLines(text).section(u'\n', 0, 0), line);
  return line.text.trimmed();
}

QString onLines(QString text) { return text.remove(u'\r').replace(u'|', u'\n'); }

QString brokenLines(const QString& text, const Font& font, int width) {
  const QString shown = printable(text);
  for (const QString& word : shown.split(QRegularExpression("\\s+")))
    if (Typeface::of(font).width(word) > width) return shown;
  QStringList lines;
  for (const FittedLine& line : breakLines(shown, font, width, true).lines)
    lines << shown.mid(line.start, line.length);
  return lines.join(u'\n');
}
