#include "reportlib/core/infolines.h"

#include <QRegularExpression>

#include "report/textfit.h"
#include "reportlib/core/lines.h"
#include "rules/common/settings.h"

using namespace report;

namespace {
constexpr Font kLabel{.size = 11}, kValue{.size = 11, .bold = true}, kFree{.size = 12};
constexpr int kSpace = 120, kBetween = 400, kLeading = 40;
constexpr int kRoom = 60;  // behind a piece of a line, as other programs may set it wider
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

namespace {

/// A piece of a free line: "^@1800@[B]Toán" begins at 1800 twips, one without a place behind the piece before
/// it.
struct Piece {
  QString text;
  int place = 0;
  int width = 0;
  bool isLabel = false;  ///< of the next one
};

QList<Piece> piecesOf(const QString& line) {
  static const QRegularExpression placed("^@(\\d{1,5})@");
  QList<Piece> pieces;
  for (QString text : line.split(u'^')) {
    Piece piece;
    if (const QRegularExpressionMatch place = placed.match(text); place.hasMatch()) {
      piece.place = place.captured(1).toInt();
      text.remove(0, place.capturedEnd());
    }
    if (text.isEmpty()) continue;
    Control shown{.font = kFree};
    ApplyFontSpec(text, shown);
    piece.text = text;
    piece.width = int(Typeface::of(shown.font).width(shown.text)) + kRoom;
    piece.isLabel = shown.text.trimmed().endsWith(u':');
    pieces << piece;
  }
  return pieces;
}

}  // namespace

void addInfoLines(Section& section, int& top, int width, const QString& text) {
  for (const QString& line : onLines(text).split(u'\n')) {
    int left = 0, foot = top + Typeface::of(kFree).lineHeight();
    const QList<Piece> pieces = piecesOf(line);
    for (qsizetype i = 0; i < pieces.size(); ++i) {
      const Piece& piece = pieces[i];
      // A label stands where its value finds room, too.
      int needed = piece.width;
      if (piece.isLabel && i + 1 < pieces.size()) needed += pieces[i + 1].width;
      const int first = left > 0 && piece.place > 0 ? left + kSpace : left;
      int at = std::max(first, piece.place);
      if (at + needed > width) at = std::max(first, width - needed);
      const bool breaks = at + needed > width && left > 0;
      if (breaks) {
        top = foot + kLeading;
        at = 0;
      }
      Lines place(section, at, std::min(piece.width, width), top);
      place.add({.font = kFree}, breaks ? piece.text.trimmed() : piece.text);
      foot = std::max(foot, place.top);
      left = at + piece.width;
    }
    top = foot + kLeading;
  }
}
