#pragma once
#include "rules/exams/admission.h"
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
/// What was typed for one who has left is refused; of several candidates he is left out and named.
void SavePhachTui(qint64 round, const QString& subject, const QList<PaperChange>& changes);

/// A paper that has its code already must not get another by chance: its marks would be somebody else's.
enum class OldCodes : bool { Keep, Replace };
// Both give codes after the highest of the subject, and tell how many: 0 when nobody lacks one. Who doesn't
// sit the subject gets none.
/// Shuffled, so that rooms done one by one get ranges of their own.
int PhatSinhPhachNgauNhien(qint64 round, const QString& subject, const QList<qint64>& candidates, int block,
                           OldCodes old = OldCodes::Keep, Remarks* leftOut = nullptr);
/// In this order; those that replace others begin with 1.
int PhatSinhPhachTuanTu(qint64 round, const QString& subject, const QList<qint64>& candidates,
                        OldCodes old = OldCodes::Keep, Remarks* leftOut = nullptr);

/// A script keeps the code that is written on it: what was typed for the code `seen` is refused when its
/// owner has another one by now. 0 is no code.
void requireSameCode(const Candidate& owner, int seen);

/// As far as the user's scope reaches.
void clearCodes(qint64 round, const QString& subject);

}  // namespace exams
