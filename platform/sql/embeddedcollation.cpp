#include "sql/embeddedcollation.h"

#include <QChar>
#include <QString>
#include <array>

namespace sql {
namespace {

constexpr char32_t kTableEnd = 0x250;          // Latin letters of Europe
constexpr char32_t kVietnameseStart = 0x1E00;  // Latin letters with two marks
constexpr char32_t kVietnameseEnd = 0x1F00;

// Blank, then signs, digits and letters; each Latin letter has room for its own relatives such as ă and â.
constexpr quint32 kSigns = 0x100;
constexpr quint32 kDigits = 0x200;
constexpr quint32 kLetters = 0x300;
constexpr quint32 kLetterRoom = 8;
constexpr quint32 kOthers = 0x10000;

constexpr char32_t kShapes[] = {0x306, 0x302, 0x31B};               // ă, then â ê ô, then ơ ư
constexpr char32_t kTones[] = {0x300, 0x309, 0x303, 0x301, 0x323};  // huyền, hỏi, ngã, sắc, nặng

Weight computed(char32_t character) {
  const char32_t small = QChar::toLower(character);
  if (small == U' ') return {1, 0};
  if (small >= U'0' && small <= U'9') return {kDigits + (small - U'0'), 0};
  if (small >= U'a' && small <= U'z') return {kLetters + (small - U'a') * kLetterRoom, 0};
  if (small < 0x80) return {kSigns + small, 0};
  if (small == U'đ') return {kLetters + (U'd' - U'a') * kLetterRoom + 1, 0};

  const QString parts = QChar::decomposition(small);
  if (parts.size() == 2 && QChar::decompositionTag(small) == QChar::Canonical) {
    const char32_t mark = parts[1].unicode();
    const Weight base = computed(parts[0].unicode());
    const bool plain = base.letter < kOthers && (base.letter - kLetters) % kLetterRoom == 0;
    for (quint32 i = 0; i < std::size(kShapes); ++i)  // an ậ has its tone before its shape
      if (plain && mark == kShapes[i]) return {base.letter + i + 1, base.accent};
    if (base.letter < kOthers && base.accent == 0) {
      for (quint32 i = 0; i < std::size(kTones); ++i)
        if (mark == kTones[i]) return {base.letter, i + 1};
      return {base.letter, small};
    }
  }
  return {kOthers + small, 0};
}

struct Tables {
  std::array<Weight, kTableEnd> latin;
  std::array<Weight, kVietnameseEnd - kVietnameseStart> vietnamese;
  Tables() {
    for (char32_t c = 0; c < latin.size(); ++c) latin[c] = computed(c);
    for (char32_t c = 0; c < vietnamese.size(); ++c) vietnamese[c] = computed(kVietnameseStart + c);
  }
};
const Tables kTables;

std::string_view withoutTrailingBlanks(std::string_view text) {
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

}  // namespace

Weight weightOf(char32_t character) {
  if (character < kTableEnd) return kTables.latin[character];
  if (character >= kVietnameseStart && character < kVietnameseEnd)
    return kTables.vietnamese[character - kVietnameseStart];
  return {kOthers + QChar::toLower(character), 0};
}

char32_t takeCharacter(std::string_view& text) {
  const auto lead = static_cast<unsigned char>(text.front());
  const size_t length = lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
  char32_t character = length == 1 ? lead : lead & (0x7F >> length);
  size_t used = 1;
  for (; used < length && used < text.size(); ++used)
    character = character << 6 | (static_cast<unsigned char>(text[used]) & 0x3F);
  text.remove_prefix(used);
  return character;
}

int compareTexts(std::string_view a, std::string_view b) {
  a = withoutTrailingBlanks(a);
  b = withoutTrailingBlanks(b);
  if (a == b) return 0;
  int accents = 0;  // decides only between texts with the same letters
  while (!a.empty() && !b.empty()) {
    if (a.front() == b.front() && static_cast<unsigned char>(a.front()) < 0x80) {
      a.remove_prefix(1);
      b.remove_prefix(1);
      continue;
    }
    const Weight left = weightOf(takeCharacter(a)), right = weightOf(takeCharacter(b));
    if (left.letter != right.letter) return left.letter < right.letter ? -1 : 1;
    if (accents == 0 && left.accent != right.accent) accents = left.accent < right.accent ? -1 : 1;
  }
  if (a.empty() != b.empty()) return a.empty() ? -1 : 1;
  return accents;
}

}  // namespace sql
