#pragma once
#include "rules/exams/candidates.h"

// Anonymisation codes, envelopes and notes of a round's candidates, who are named by the ids of their rows.
// No code above 0 stands twice in a subject: what would make it so is refused as a whole.
namespace exams {

/// What has no value stays as it is stored.
struct PaperChange {
  qint64 candidate = 0;
  int line = 0;  ///< on the screen, for the message
  std::optional<int> code, envelope;
  std::optional<QString> note;
  std::optional<Candidate> seen = {};  ///< whom the user typed it for
};
void SavePhachTui(qint64 round, const QString& subject, const QList<PaperChange>& changes);

/// Shuffled codes after the highest of the subject, so that rooms done one by one get ranges of their own.
void PhatSinhPhachNgauNhien(qint64 round, const QString& subject, const QList<qint64>& candidates, int block);
/// 1, 2, 3 ... in this order.
void PhatSinhPhachTuanTu(qint64 round, const QString& subject, const QList<qint64>& candidates);

/// As far as the user's scope reaches.
void clearCodes(qint64 round, const QString& subject);

}  // namespace exams
