#include "rules/common/texts/amountwords.h"

#include <QStringList>

namespace {

constexpr const char* kDigits[] = {"không", "một", "hai", "ba", "bốn", "năm", "sáu", "bảy", "tám", "chín"};
constexpr quint64 kBillion = 1'000'000'000;

/// Three digits. After other words its hundreds are read even when there are none.
void addGroup(QStringList& words, quint64 group) {
  const quint64 hundreds = group / 100, tens = group / 10 % 10, ones = group % 10;
  if (hundreds > 0 || !words.isEmpty()) words << kDigits[hundreds] << "trăm";
  if (tens > 1) words << kDigits[tens] << "mươi";
  if (tens == 1) words << "mười";
  if (ones == 0) return;
  if (tens == 0 && !words.isEmpty()) words << "lẻ";
  words << (ones == 1 && tens > 1 ? "mốt" : ones == 5 && tens > 0 ? "lăm" : kDigits[ones]);
}

void addNumber(QStringList& words, quint64 number) {
  if (number >= kBillion) {
    addNumber(words, number / kBillion);
    words << "tỷ";
  }
  for (const auto& [unit, name] : {std::pair(1'000'000u, "triệu"), {1'000u, "nghìn"}, {1u, ""}}) {
    const quint64 group = number / unit % 1000;
    if (group == 0) continue;
    addGroup(words, group);
    if (*name) words << name;
  }
}

}  // namespace

QString numberInWords(qint64 number) {
  if (number == 0) return kDigits[0];
  QStringList words;
  addNumber(words, number < 0 ? 0 - quint64(number) : quint64(number));
  return (number < 0 ? "âm " : "") + words.join(u' ');
}

QString amountInWords(double amount) {
  const QString words = numberInWords(std::llround(amount));
  return words[0].toUpper() + words.mid(1) + " đồng";
}
