#include "rules/exams/anonymising.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/exams/numbering.h"
#include "sql/optionalvalue.h"

namespace exams {
namespace {

void giveCodes(qint64 round, const QString& subject, const QList<qint64>& candidates,
               const QList<int>& codes) {
  QList<PaperChange> changes;
  for (int i = 0; i < candidates.size(); ++i) changes += PaperChange{candidates[i], i + 1, codes[i]};
  SavePhachTui(round, subject, changes);
}

}  // namespace

void SavePhachTui(qint64 round, const QString& subject, const QList<PaperChange>& changes) {
  ExamChange transaction(round);
  QHash<qint64, QString> students;
  QHash<qint64, int> codes;
  for (const sql::Row row :
       db().query("select ID, mahs, Phach from udeKhoaThiCT where maKT = ? and mahp = ?", {round, subject})) {
    students.insert(row[0].integer(), row.text(1));
    codes.insert(row[0].integer(), row.integer(2));
  }
  QList<sql::Params> rows;
  for (const PaperChange& change : changes) {
    if (!students.contains(change.candidate))
      throw Refusal(QString("Thí sinh tại dòng %1 không còn trong khóa thi.").arg(change.line));
    requireInScope({students[change.candidate]});
    if (change.code) codes.remove(change.candidate);
    rows += sql::Params{sql::orNull(change.code), sql::orNull(change.envelope), sql::orNull(change.note),
                        change.candidate};
  }
  QSet<int> taken(codes.cbegin(), codes.cend());
  for (const PaperChange& change : changes) {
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

void PhatSinhPhachNgauNhien(qint64 round, const QString& subject, const QList<qint64>& candidates,
                            int block) {
  ExamChange change(round);
  const int highest =
      int(db().value("select max(Phach) from udeKhoaThiCT where maKT = ? and mahp = ?", {round, subject})
              .integer());
  giveCodes(round, subject, candidates, PhatSinhPhach(candidates.size(), highest, block));
  change.commit();
}

void PhatSinhPhachTuanTu(qint64 round, const QString& subject, const QList<qint64>& candidates) {
  QList<int> codes(candidates.size());
  std::iota(codes.begin(), codes.end(), 1);
  giveCodes(round, subject, candidates, codes);
}

void clearCodes(qint64 round, const QString& subject) {
  ExamChange change(round);
  const Condition where =
      Condition{"maKT = ? and mahp = ?", {round, subject}} && visibleCodes("udeKhoaThiCT.mahs");
  db().exec("update udeKhoaThiCT set Phach = 0 where " + where.sql, where.values);
  change.commit();
}

}  // namespace exams
