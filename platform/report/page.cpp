#include "report/page.h"

#include <QBuffer>
#include <QCache>

namespace report {

namespace {

constexpr int kReadyPictures = 64 * 1024;  // kilobytes of unpacked ones

int middle(const Document::Page& strip, const TextLine& line, const Box& box) {
  return line.baseline -
         int(strip.style(box).font.size * 6);  // half the height of a small letter is 0.3 of its size
}

/// Keeps what lies between two heights of a line, which may lean.
bool clip(Box& line, int from, int to) {
  const int top = std::min(line.top, line.top + line.height),
            bottom = std::max(line.top, line.top + line.height);
  if (bottom < from || top > to) return false;
  if (line.height == 0) return true;
  const double slope = double(line.width) / line.height;
  const auto clamped = [&](int y) { return std::clamp(y, from, to); };
  const int start = clamped(line.top), end = clamped(line.top + line.height);
  const int left = line.left + int((start - line.top) * slope),
            right = line.left + int((end - line.top) * slope);
  line.left = left;
  line.width = right - left;
  line.top = start;
  line.height = end - start;
  return true;
}

}  // namespace

size_t qHash(const Style& style, size_t seed) {
  const auto bits = [](const Borders& b) {
    return int(b.left) | int(b.top) << 2 | int(b.right) << 4 | int(b.bottom) << 6;
  };
  return qHashMulti(seed, style.font.size, style.font.bold, style.font.italic, style.colour.rgba(),
                    style.back.isValid() ? style.back.rgba() : 0, bits(style.borders), int(style.align),
                    int(style.valign), style.rotation);
}

Picture::Picture(const QImage& image) {
  static quint64 count = 0;
  number_ = ++count;
  QBuffer buffer(&packed_);
  buffer.open(QIODevice::WriteOnly);
  if (image.hasAlphaChannel() || image.depth() <= 8)
    image.save(&buffer, "PNG");
  else
    image.save(&buffer, "JPG", 92);
}

QImage Picture::image() const {
  static QCache<quint64, QImage> ready(kReadyPictures);
  if (const QImage* image = ready.object(number_)) return *image;
  const QImage image = QImage::fromData(packed_);
  ready.insert(number_, new QImage(image), int(image.sizeInBytes() / 1024) + 1);
  return image;
}

int foot(const Document::Page& strip) {
  int lowest = 0;
  for (const Rule& rule : strip.rules) lowest = std::max(lowest, rule.upright ? rule.to : rule.at);
  for (const Box& box : strip.boxes) {
    const bool filled = box.kind != Box::Text || strip.style(box).back.isValid() || strip.style(box).rotation;
    if (filled)
      lowest = std::max({lowest, box.top, box.top + box.height});
    else
      for (quint32 i = 0; i < box.lines; ++i) lowest = std::max(lowest, strip.lines[box.line + i].baseline);
  }
  return lowest;
}

bool paste(const Document::Page& strip, int from, int to, int left, int top, Role role,
           Document::Page& page) {
  const int down = top - from;
  const bool whole = from == 0 && foot(strip) <= to;
  const quint32 firstLetter = quint32(page.text.size());
  bool more = false;
  page.text += strip.text;

  for (Box box : strip.boxes) {
    const Style& style = strip.style(box);
    quint32 first = box.line, end = box.line + box.lines;
    if (!whole) {
      const int low = box.top + box.height;
      if (box.kind == Box::Line) {
        more = more || std::max(box.top, low) > to;
        if (!clip(box, from, to)) continue;
      } else if (box.kind != Box::Text || style.rotation) {
        const int centre = box.top + box.height / 2;
        more = more || centre >= to;
        if (centre < from || centre >= to) continue;
      } else {
        while (first < end && middle(strip, strip.lines[first], box) < from) ++first;
        while (first < end && middle(strip, strip.lines[end - 1], box) >= to) --end, more = true;
        more = more || (style.back.isValid() && low > to);
        if (first == end && (box.top >= to || low <= from)) continue;
        if (end - first < box.lines) {
          box.content = first < end ? strip.lines[first].start : 0;
          box.length =
              first < end ? strip.lines[end - 1].start + strip.lines[end - 1].length - box.content : 0;
        }
        box.top = std::max(box.top, from);
        box.height = std::min(low, to) - box.top;
      }
    }
    box.line = quint32(page.lines.size());
    box.lines = end - first;
    for (; first < end; ++first) {
      TextLine line = strip.lines[first];
      line.start += firstLetter;
      if (!style.rotation) {
        line.left += left;
        line.baseline += down;
      }
      page.lines.push_back(line);
    }
    if (box.kind == Box::Text) box.content += firstLetter;
    box.left += left;
    box.top += down;
    if (role != Role::Body) box.role = role;
    page.boxes.push_back(box);
  }

  for (Rule rule : strip.rules) {
    more = more || (rule.upright ? rule.to : rule.at) > to;
    if (rule.upright) {
      rule.from = std::max(rule.from, from);
      rule.to = std::min(rule.to, to);
      if (rule.from >= rule.to) continue;
    } else if (rule.at < from || rule.at > to) {
      continue;
    }
    rule.at += rule.upright ? left : down;
    rule.from += rule.upright ? down : left;
    rule.to += rule.upright ? down : left;
    page.rules.push_back(rule);
  }
  return more;
}

void joinRules(Document::Page& page) {
  std::vector<Rule>& rules = page.rules;
  std::sort(rules.begin(), rules.end(), [](const Rule& a, const Rule& b) {
    return std::tie(a.line, a.upright, a.at, a.from) < std::tie(b.line, b.upright, b.at, b.from);
  });
  size_t kept = 0;
  for (const Rule& rule : rules) {
    if (rule.from >= rule.to) continue;
    if (kept) {
      Rule& last = rules[kept - 1];
      if (last.line == rule.line && last.upright == rule.upright && last.at == rule.at &&
          rule.from <= last.to) {
        last.to = std::max(last.to, rule.to);
        continue;
      }
    }
    rules[kept++] = rule;
  }
  rules.resize(kept);
  rules.shrink_to_fit();
}

}  // namespace report
