#include "rules/exams/anonymising.h"

#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/exams/numbering.h"
#include "sql/optionalvalue.h"

namespace exams {
namespace {

/// `codesAfter` makes so many codes after the highest.
int giveCodes(qint64 round, const QString& subject, QList<qint64> candidates, OldCodes old, Remarks* leftOut,
              const std::function<QList<int>(int highest, qsizetype count)>& codesAfter) {
  ExamChange change(round);
  QHash<qint64, QString> lacking;  // students without a code
  int highest = 0;
  for (const sql::Row row :
       db().query("select ID, mahs, Phach from udeKhoaThiCT where maKT = ? and mahp = ?", {round, subject})) {
    highest = std::max(highest, row.integer(2));
    if (row.integer(2) <= 0 && candidates.contains(row[0].integer()))
      lacking.insert(row[0].integer(), row.text(1).trimmed());
  }
  const Admission admission(round, subject, lacking.values());
  if (leftOut) *leftOut = admission.leftOut();
  candidates.removeIf([&](qint64 id) {
    return lacking.contains(id) ? !admission.admits(lacking[id]) : old == OldCodes::Keep;
  });
  const QList<int> codes = codesAfter(highest, candidates.size());
  QList<PaperChange> changes;
  for (int i = 0; i < candidates.size(); ++i) changes += PaperChange{candidates[i], i + 1, codes[i]};
  SavePhachTui(round, subject, changes);
  change.commit();
  return int(candidates.size());
}

void requireUnchanged(const PaperChange& change, const Candidate& stored, Joining& joining) {
  if (!change.seen) return;
  const Candidate& seen = *change.seen;
  const QString line = QString("Dòng %1 - ").arg(change.line);
  if (change.code) joining.refuse(seen.code, *change.code, stored.code, line + "Số phách");
  if (change.envelope) joining.refuse(seen.envelope, *change.envelope, stored.envelope, line + "Số túi");
  if (change.note) joining.refuse(seen.note, *change.note, stored.note, line + "Ghi chú");
}

}  // namespace

void SavePhachTui(qint64 round, const QString& subject, const QList<PaperChange>& wanted) {
  ExamChange transaction(round);
  QHash<qint64, Candidate> stored;
  QHash<qint64, int> codes;
  for (const sql::Row row :
       db().query("select ID, mahs, Phach, tui, Ghichu from udeKhoaThiCT where maKT = ? and mahp = ?",
                  {round, subject})) {
    const qint64 id = row[0].integer();
    stored.insert(id, {.id = id,
                       .student = row.text(1),
                       .code = row.integer(2),
                       .envelope = row.integer(3),
                       .note = row.text(4)});
    codes.insert(id, row.integer(2));
  }
  Joining joining;
  QStringList typed;
  for (const PaperChange& change : wanted)
    if (change.seen) typed += change.seen->student;
  const QSet<QString> passed = passedOverAsClosed(typed);
  QList<PaperChange> changes = wanted;
  changes.removeIf([&](const PaperChange& one) { return one.seen && passed.contains(one.seen->student); });
  QList<sql::Params> rows;
  for (const PaperChange& change : std::as_const(changes)) {
    if (!stored.contains(change.candidate))
      throw Refusal(QString("Thí sinh tại dòng %1 không còn trong khóa thi.").arg(change.line));
    requireInScope({stored[change.candidate].student});
    requireUnchanged(change, stored[change.candidate], joining);
    if (change.code) codes.remove(change.candidate);
    rows += sql::Params{sql::orNull(change.code), sql::orNull(change.envelope), sql::orNull(change.note),
                        change.candidate};
  }
  joining.finish();
  QSet<int> taken(codes.cbegin(), codes.cend());
  for (const PaperChange& change : std::as_const(changes)) {
    if (change.code.value_or(0) <= 0) continue;
    if (taken.contains(*change.code))
      throw Refusal(
          QString("Số phách %1 tại dòng %2 đã tồn tại, Không lưu được").arg(*change.code).arg(change.line));
    taken += *change.code;
  }
  db().execMany(
      "update udeKhoaThiCT set Phach = coalesce(?, Phach), tui = coalesce(?, tui), Ghichu = coalesce(?, "
      "Ghichu) "
      "where ID = ?",
      rows);
  transaction.commit();
}

int PhatSinhPhachNgauNhien(qint64 round, const QString& subject, const QList<qint64>& candidates, int block,
                           OldCodes old, Remarks* leftOut) {
  return giveCodes(round, subject, candidates, old, leftOut,
                   [&](int highest, qsizetype count) { return PhatSinhPhach(count, highest, block); });
}

int PhatSinhPhachTuanTu(qint64 round, const QString& subject, const QList<qint64>& candidates, OldCodes old,
                        Remarks* leftOut) {
  return giveCodes(round, subject, candidates, old, leftOut, [&](int highest, qsizetype count) {
    QList<int> codes(count);
    std::iota(codes.begin(), codes.end(), old == OldCodes::Replace ? 1 : highest + 1);
    return codes;
  });
}

void requireSameCode(const Candidate& owner, int seen) {
  if (seen > 0 && owner.code != seen)
    throw Refusal(QString("Số phách %1 vừa được đổi ở máy khác. Hãy đọc lại dữ liệu.").arg(seen));
}

void clearCodes(qint64 round, const QString& subject) {
  ExamChange change(round);
  const Condition where =
      Condition{"maKT = ? and mahp = ?", {round, subject}} && visibleCodes("udeKhoaThiCT.mahs");
  db().exec("update udeKhoaThiCT set Phach = 0 where " + where.sql, where.values);
  change.commit();
}

}  // namespace exams
