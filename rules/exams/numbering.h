#pragma once
#include <QSet>
#include <QStringList>

// Candidate numbers and anonymisation codes, as plain sequences.
namespace exams {

/// As typed: "A", "1" and "4" give A001, A002 ...
struct NumberPattern {
  QString prefix;
  QString first = "1";
  QString length = "6";  ///< with the prefix
};
NumberPattern lastNumberPattern();  ///< of this user
void keepNumberPattern(const NumberPattern& pattern);

/// The first `count` numbers that aren't taken. Refuses a pattern in which the last one has no room.
QStringList candidateNumbers(const NumberPattern& pattern, qsizetype count, const QSet<QString>& taken = {});

/// The codes after `start`, each once. Blocks of consecutive codes are shuffled; those past the last whole
/// block stay in their order.
QList<int> PhatSinhPhach(qsizetype count, int start, int block);

/// The codes after `start` in the way that the school chose: shuffled, or in their order.
QList<int> codesAfter(int start, qsizetype count);

}  // namespace exams
