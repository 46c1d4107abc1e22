#pragma once
#include <QtGlobal>
#include <string_view>

// How the embedded file compares texts: letter case and trailing blanks don't count, accents do, and the
// order is that of the Vietnamese alphabet (a ă â b c d đ …, then by tone).

namespace sql {

/// Indexes on the disk rely on the order. Whoever changes it gives it another number: files that have the one
/// before get their indexes anew as soon as they are opened.
inline constexpr int kTextOrder = 1;

/// Place of one character in the order. Characters are the same letter when both numbers are equal.
struct Weight {
  quint32 letter = 0;
  quint32 accent = 0;
  friend auto operator<=>(const Weight&, const Weight&) = default;
};

Weight weightOf(char32_t character);

/// Cuts the first character off a UTF-8 text that isn't empty.
char32_t takeCharacter(std::string_view& text);

/// Below 0 when `a` comes first, 0 when both are the same text to the file, else above.
int compareTexts(std::string_view a, std::string_view b);

}  // namespace sql
