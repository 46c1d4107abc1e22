#include "rules/exams/numbering.h"

#include <QRandomGenerator>
#include <numeric>

#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/printoptions.h"

namespace exams {
namespace {

constexpr int kLongestNumber = 20;  // of the column `SBD`
constexpr int kMostZeros = 9;

}  // namespace

NumberPattern lastNumberPattern() {
  return {GetConfig("sbdDau" + gMaHs), GetConfig("sbdSau" + gMaHs, "1"), GetConfig("sbdDai" + gMaHs, "6")};
}

void keepNumberPattern(const NumberPattern& pattern) {
  SetConfig("sbdDau" + gMaHs, pattern.prefix);
  SetConfig("sbdSau" + gMaHs, pattern.first);
  SetConfig("sbdDai" + gMaHs, pattern.length);
}

QStringList candidateNumbers(const NumberPattern& pattern, qsizetype count, const QSet<QString>& taken) {
  bool hasFirst = false, hasLength = false;
  qint64 next = pattern.first.toUInt(&hasFirst);
  const qsizetype digits = pattern.length.toInt(&hasLength) - pattern.prefix.size();
  if (!hasFirst || !hasLength) throw Refusal("Phải điền đủ thông tin ban đầu để phát sinh số báo danh");
  if (digits <= 0) throw Refusal("Độ dài số báo danh ko đúng với số báo danh");
  QStringList numbers;
  while (numbers.size() < count) {
    const QString figure = QString::number(next++);
    const QString number = pattern.prefix + (QString(kMostZeros, '0') + figure).right(digits);
    if (figure.size() > digits || number.size() > kLongestNumber)
      throw Refusal("Xem lại Số ký tự của Số báo danh");
    if (!taken.contains(number)) numbers += number;
  }
  return numbers;
}

QList<int> PhatSinhPhach(qsizetype count, int start, int block) {
  if (block < 1) throw Refusal("Khoảng phát sinh số phách phải lớn hơn 0, xem lại Tùy chọn danh sách thi.");
  QList<int> blocks(count / block), codes;
  std::iota(blocks.begin(), blocks.end(), 0);
  std::shuffle(blocks.begin(), blocks.end(), *QRandomGenerator::system());
  for (int paper = 0; paper < count; ++paper)
    codes += start + blocks.value(paper / block, paper / block) * block + paper % block + 1;
  return codes;
}

QList<int> codesAfter(int start, qsizetype count) {
  if (const CodeOptions options = loadCodeOptions(); options.random)
    return PhatSinhPhach(count, start, options.block);
  QList<int> codes(count);
  std::iota(codes.begin(), codes.end(), start + 1);
  return codes;
}

}  // namespace exams
