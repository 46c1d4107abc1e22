#pragma once
#include <QFont>
#include <vector>

#include "report/control.h"

namespace report {

/// A font as every output draws it: its pixels are twips, without hinting, so that a text is as wide on the
/// screen as on paper and in a file.
class Typeface {
 public:
  /// Made once for each font.
  static const Typeface& of(const Font& font);

  const QFont& font() const { return font_; }
  int ascent() const { return ascent_; }
  int lineHeight() const { return lineHeight_; }
  double width(QStringView text) const;

 private:
  explicit Typeface(const Font& font);
  QFont font_;
  int ascent_, lineHeight_;
  mutable std::vector<float> widths_;  ///< of single letters; negative: not measured yet
};

struct FittedLine {
  int start, length;  ///< in the text; without the blanks that a line was broken at
  double width;
  bool broken;  ///< goes on in the next line because its place ended, not its paragraph
};

inline constexpr double kSmallestSize = 6;  ///< that a text is set in to fit

/// A text in its place: which letters stand in which line.
struct FittedText {
  Font font;  ///< smaller than asked for, when the text had to shrink
  std::vector<FittedLine> lines;
  bool whole = true;  ///< every letter has room, and no word is broken
  int height() const { return int(lines.size()) * Typeface::of(font).lineHeight(); }
};

/// Letters with their marks joined, and only the blanks and line ends that are set.
QString printable(const QString& text);

/// All lines of a printable text, however many they are; words that are wider than the place are broken.
FittedText breakLines(const QString& text, const Font& font, int width, bool wrap);

/// The lines that the place has room for, and of a line that isn't wrapped the letters. `shrink` sets the
/// text smaller until all of it fits.
FittedText fitText(const QString& text, const Font& font, int width, int height, bool wrap, bool shrink);

}  // namespace report
