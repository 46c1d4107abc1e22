#include "reportlib/core/infolines.h"

#include <QRegularExpression>

#include "program/common/settings.h"
#include "report/textfit.h"
#include "reportlib/core/lines.h"

using namespace report;

namespace {
constexpr Font kLabel{.size = 11}, kValue{.size = 11, .bold = true}, kFree{.size = 12};
constexpr int kSpace = 120, kBetween = 400, kLeading = 40;
}  // namespace

void addInfoBlock(Section& section, int& top, int width, const QList<InfoPair>& pairs) {
  // The user's own measure for labels, in pixels a letter.
  const double asked = std::clamp(GetConfig("Optionstylein", "7", Scope::User).toDouble(), 0.0, 30.0) * 15;
  int widths[4] = {};
  for (qsizetype i = 0; i < pairs.size(); ++i) {
    int& label = widths[i % 2 * 2];
    int& value = widths[i % 2 * 2 + 1];
    label = std::max({label, int(Typeface::of(kLabel).width(pairs[i].label)) + kSpace,
                      int(asked * double(pairs[i].label.size()))});
    value = std::max(value, int(Typeface::of(kValue).width(pairs[i].value)) + kSpace);
  }
  const int room = width - widths[0] - widths[2] - kBetween;
  if (const int values = widths[1] + widths[3]; values > room && room > 0)
    for (const int i : {1, 3}) widths[i] = int(double(widths[i]) * room / values);
  const int second = widths[0] + widths[1] + kBetween;
  const int left = std::max(0, (width - second - widths[2] - widths[3]) / 2);

  for (qsizetype first = 0; first < pairs.size(); first += 2) {
    int foot = top;
    for (qsizetype i = first; i < std::min(first + 2, pairs.size()); ++i) {
      const int column = i > first ? 2 : 0, at = left + (column ? second : 0);
      Lines label(section, at, widths[column], top);
      label.add({.font = kLabel}, pairs[i].label.trimmed());
      Lines value(section, at + widths[column], widths[column + 1], top);
      value.add({.font = kValue}, pairs[i].value);
      foot = std::max({foot, label.top, value.top});
    }
    top = foot + kLeading;
  }
}

void addInfoLines(Section& section, int& top, int width, const QString& text) {
  static const QRegularExpression placed("^@(\\d{1,5})@");
  for (const QString& line : onLines(text).split(u'\n')) {
    int left = 0, foot = top + Typeface::of(kFree).lineHeight();
    for (QString cell : line.split(u'^')) {
      int asked = left;
      if (const QRegularExpressionMatch place = placed.match(cell); place.hasMatch()) {
        asked = std::max(left, place.captured(1).toInt());
        cell.remove(0, place.capturedEnd());
      }
      if (cell.isEmpty()) continue;
      Control shown{.font = kFree};
      ApplyFontSpec(cell, shown);
      const int needed = int(Typeface::of(shown.font).width(shown.text)) + 20;
      if (asked + needed > width) asked = std::max(left, width - needed);
      if (asked + needed > width && left > 0) {
        top = foot + kLeading;
        asked = 0;
      }
      Lines place(section, asked, std::min(needed, width), top);
      place.add({.font = kFree}, cell);
      foot = std::max(foot, place.top);
      left = asked + needed;
    }
    top = foot + kLeading;
  }
}
