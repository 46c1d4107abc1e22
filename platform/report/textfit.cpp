#include "report/textfit.h"

#include <QFontMetricsF>
#include <QTextLayout>
#include <cmath>
#include <list>

namespace report {

namespace {

constexpr double kSizeStep = 0.5;
constexpr int kMeasuredLetters =
    0x2000;  // Latin with all Vietnamese letters; others are measured as whole texts

bool isPlain(QStringView text) {
  return std::all_of(text.begin(), text.end(), [](QChar c) {
    return c.unicode() < 0x300 || (c.unicode() >= 0x1e00 && c.unicode() < kMeasuredLetters);
  });
}

void cutToWidth(const Typeface& face, const QString& text, FittedLine& line, int width) {
  while (line.length > 1 && line.width > width) {
    const double last = face.width(QStringView(text).mid(line.start + line.length - 1, 1));
    if (line.width - last / 2 <= width) break;
    --line.length;
    line.width -= last;
  }
}

}  // namespace

Typeface::Typeface(const Font& font) : font_(QString::fromUtf8(font.face)), widths_(kMeasuredLetters, -1) {
  font_.setPixelSize(std::max(1, int(std::lround(font.size * 20))));
  font_.setBold(font.bold);
  font_.setItalic(font.italic);
  font_.setUnderline(font.underline);
  font_.setHintingPreference(QFont::PreferNoHinting);
  font_.setKerning(false);
  // The smallest spacing there is keeps "fi" two letters: joined ones could not be searched for in a PDF
  // file.
  font_.setLetterSpacing(QFont::AbsoluteSpacing, 1 / 64.0);
  const QFontMetricsF metrics(font_);
  ascent_ = int(std::lround(metrics.ascent() + metrics.leading() / 2));
  lineHeight_ = int(std::lround(metrics.lineSpacing()));
}

const Typeface& Typeface::of(const Font& font) {
  static std::list<std::pair<Font, Typeface>> faces;
  for (auto face = faces.begin(); face != faces.end(); ++face) {
    if (!(face->first == font)) continue;
    if (face != faces.begin()) faces.splice(faces.begin(), faces, face);
    return faces.front().second;
  }
  faces.emplace_front(font, Typeface(font));
  return faces.front().second;
}

double Typeface::width(QStringView text) const {
  if (!isPlain(text)) return QFontMetricsF(font_).horizontalAdvance(text.toString());
  double sum = 0;
  for (const QChar letter : text) {
    float& width = widths_[letter.unicode()];
    if (width < 0) width = float(QFontMetricsF(font_).horizontalAdvance(letter));
    sum += width;
  }
  return sum;
}

QString printable(const QString& text) {
  bool plain = true, composed = true;
  for (const QChar c : text) {
    if (c == u'\r' || c == u'\t') plain = false;
    if (c.unicode() >= 0x300 && c.unicode() < 0x370) composed = false;
  }
  if (plain && composed) return text;
  QString result = composed ? text : text.normalized(QString::NormalizationForm_C);
  result.replace("\r\n", "\n").replace(u'\r', u'\n').replace(u'\t', "    ");
  return result;
}

FittedText breakLines(const QString& text, const Font& font, int width, bool wrap) {
  const Typeface& face = Typeface::of(font);
  FittedText result{font, {}, true};
  int start = 0;
  while (start <= text.size()) {
    int end = int(text.indexOf(u'\n', start));
    if (end < 0) end = int(text.size());
    const QStringView paragraph = QStringView(text).mid(start, end - start);
    const double full = face.width(paragraph);
    if (!wrap || full <= width) {
      result.lines.push_back({start, int(paragraph.size()), full, false});
    } else {
      QTextLayout layout(paragraph.toString(), face.font());
      QTextOption option;
      option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
      layout.setTextOption(option);
      layout.beginLayout();
      for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(std::max(1, width));
        QStringView letters = paragraph.mid(line.textStart(), line.textLength());
        const bool broken = line.textStart() + line.textLength() < paragraph.size();
        while (broken && !letters.isEmpty() && letters.back().isSpace()) letters.chop(1);
        result.lines.push_back({start + line.textStart(), int(letters.size()), face.width(letters), broken});
      }
      layout.endLayout();
    }
    start = end + 1;
  }
  return result;
}

FittedText fitText(const QString& text, const Font& font, int width, int height, bool wrap, bool shrink) {
  const auto breaksWord = [&](const FittedLine& line) {
    const int end = line.start + line.length;
    return line.broken && line.length > 0 && text[end - 1].isLetterOrNumber() && text[end].isLetterOrNumber();
  };
  const auto fit = [&](const Font& size) {
    FittedText fitted = breakLines(text, size, width, wrap);
    const int lineHeight = Typeface::of(size).lineHeight();
    fitted.whole = (fitted.lines.size() == 1 || fitted.height() - lineHeight / 4 <= height) &&
                   std::none_of(fitted.lines.begin(), fitted.lines.end(), [&](const FittedLine& line) {
                     return line.width > width || breaksWord(line);
                   });
    return fitted;
  };
  FittedText fitted = fit(font);
  for (Font smaller = font; shrink && !fitted.whole && smaller.size - kSizeStep >= kSmallestSize;) {
    smaller.size -= kSizeStep;
    fitted = fit(smaller);
  }
  const Typeface& face = Typeface::of(fitted.font);
  const auto room = std::max(1, int(double(height) / face.lineHeight() + 0.5));
  if (std::ssize(fitted.lines) > room) fitted.lines.resize(room);
  for (FittedLine& line : fitted.lines) cutToWidth(face, text, line, width);
  return fitted;
}

}  // namespace report
