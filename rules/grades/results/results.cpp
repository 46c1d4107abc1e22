#include "rules/grades/results/results.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/results/storedresults.h"
#include "sql/lock.h"
#include "sql/optionalvalue.h"
#include "system/numberformat.h"

namespace grades {
namespace {

Period periodOf(ResultKind kind, int number) {
  return kind == ResultKind::Course ? Period::all()
         : kind == ResultKind::Year ? Period::year(number)
                                    : Period::term(number);
}

/// Whether the one result that is stored says the same; of no result, whether none is stored.
bool isStored(const UnitMarks& rows, const std::optional<PeriodResult>& result, std::optional<int> number) {
  const MarkRow* stored = nullptr;
  for (const MarkRow& row : rows) {
    if (number && row.lan != *number) continue;
    if (stored) return false;
    stored = &row;
  }
  if (!stored || !result) return !stored && !result;
  return stored->value == result->average && stored->component == result->rank.name &&
         stored->lan == number.value_or(Lan::None);
}

/// Results of one kind that take the place of the stored ones.
class NewResults {
 public:
  explicit NewResults(ResultKind kind)
      : code(QString("KQ") + kindCode(kind)), hasNumber_(kind != ResultKind::Course) {}

  void add(const StudentMarks& student, int number, const std::optional<PeriodResult>& result) {
    const std::optional<int> period = hasNumber_ ? std::optional(number) : std::nullopt;
    if (isStored(student.marks(code), result, period)) return;
    old_.append({student.code, code});
    if (period) old_.last().append(*period);
    if (result)
      computed_.append({student.code, code, sql::orNull(period), sql::orNull(result->average),
                        result->average ? sql::Value(result->rank.name) : sql::Value()});
  }
  /// Gives how many have changed.
  int store(const QString& major) const {
    if (old_.isEmpty()) return 0;
    const QString table = requireMarkTable(major);
    db().execMany(
        "delete from " + table + " where mahs = ? and mahp = ?" + (hasNumber_ ? " and lan = ?" : ""), old_);
    db().execMany("insert into " + table + " (mahs, mahp, lan, diem, maheso) values (?, ?, ?, ?, ?)",
                  computed_);
    return int(old_.size());
  }

  const QString code;

 private:
  bool hasNumber_;
  QList<sql::Params> old_, computed_;
};

/// Whether the office decides on nothing by emptying a word, or takes back what it has decided.
enum class Emptied : bool { Decides, TakesBack };

/// What the office settles in a transcript; the rest follows from the marks.
constexpr struct {
  const char *caption, *column;
  std::optional<QString> TranscriptResult::*shown;
  QString StoredResult::*stored;
  Emptied emptied;
} kSettled[] = {
    {"Kết quả", "ketqua", &TranscriptResult::ketqua, &StoredResult::status, Emptied::TakesBack},
    {"Khen thưởng", "khenthuong", &TranscriptResult::khenthuong, &StoredResult::title, Emptied::Decides},
    {"Xét Khen thưởng", "khenthuongxet", &TranscriptResult::khenthuongxet, &StoredResult::reviewedReward,
     Emptied::TakesBack},
    {"Xét kỷ luật", "kyLuatxet", &TranscriptResult::kyLuatxet, &StoredResult::reviewedDiscipline,
     Emptied::TakesBack},
    {"Ghi chú", "Ghichu", &TranscriptResult::Ghichu, &StoredResult::note, Emptied::Decides},
};

/// A decision also stands while the marks happen to say the same.
QString decidedIn(const TranscriptResult& result, const StoredResult& stored) {
  QStringList columns;
  for (const auto& [caption, column, shown, part, emptied] : kSettled) {
    const QString text = (result.*shown).value_or(QString());
    const bool stands = stored.decided && stored.decided->contains(column) && text == stored.*part;
    if (stands || text != result.computed.value(column, text)) columns += column;
  }
  return columns.join(u' ');
}

/// Lays a result over the stored one, and tells which of its columns are decided.
QString join(Joining& joining, TranscriptResult& result, StoredResult seen, StoredResult stored) {
  const auto keep = [](std::optional<QString>& shown, const QString& text) {
    if (!shown && !text.isEmpty()) shown = text;
  };
  for (const auto& [caption, column, shown, part, emptied] : kSettled) {
    if (!(result.*shown)) {
      keep(result.*shown, stored.*part);
      continue;
    }
    const bool isTakenBack = emptied == Emptied::TakesBack && (result.*shown)->isEmpty();
    if (isTakenBack) result.*shown = result.computed.value(column);
    const QString own = *(result.*shown);
    joining.lay(seen.*part, *(result.*shown), stored.*part, GetHoSoSV(result.student).name + " - " + caption);
    // What a colleague has saved without deciding it follows from newer marks.
    if (const auto computed = result.computed.find(column); computed != result.computed.end() &&
                                                            *(result.*shown) != own && stored.decided &&
                                                            !stored.decided->contains(column))
      *computed = *(result.*shown);
    if (isTakenBack && stored.decided) stored.decided->removeAll(column);
  }
  keep(result.xeploai1, stored.firstClassification);
  keep(result.xepLoai, stored.classification);
  if (!result.xepLoaiso && stored.classificationCode != 0) result.xepLoaiso = stored.classificationCode;
  if (!result.DiemTB && stored.average) result.DiemTB = sys::formatNumber(*stored.average, {});
  return decidedIn(result, stored);
}

}  // namespace

ComputedResults TinhKetQuaHocKy(const QStringList& students, ResultKind kind, int number,
                                const ResultProgress& progress) {
  int done = 0;
  ComputedResults results;
  const Period period = periodOf(kind, number);
  const auto isOfPeriod = [&](const PlannedUnit& planned) { return period.holds(planned.term); };
  sql::Transaction transaction(db());
  lockMarks(students);
  for (const auto& [major, ofMajor] : byMajor(students)) {
    NewResults computed(kind);
    const MarkBook book = loadMarks(ofMajor);
    const Waiting waiting = waitingAmong(book, period);
    results.open.insert(waiting.classes);
    for (const StudentMarks& student : book) {
      std::optional<PeriodResult> result;
      if (!waiting.students.contains(student.code)) result = resultOf(student, period);
      if (progress) progress(student.code.left(kClassCode), ++done);
      if (std::ranges::any_of(student.rules->plan, isOfPeriod)) computed.add(student, number, result);
    }
    results.changed += computed.store(major);
  }
  transaction.commit();
  return results;
}

void renewStoredResults(const QStringList& students) {
  for (const auto& [major, ofMajor] : byMajor(students)) {
    sql::Transaction transaction(db());
    lockMarks(ofMajor);
    const MarkBook book = loadMarks(ofMajor);
    for (const ResultKind kind : {ResultKind::Term, ResultKind::Year, ResultKind::Course}) {
      NewResults computed(kind);
      for (const StudentMarks& student : book) {
        QSet<int> numbers;
        for (const MarkRow& row : student.marks(computed.code))
          numbers += kind == ResultKind::Course ? 0 : row.lan;
        for (const int number : std::as_const(numbers))
          if (const Period period = periodOf(kind, number); !isOpen(student, period))
            if (const PeriodResult result = resultOf(student, period); result.average)
              computed.add(student, number, result);
      }
      computed.store(major);
    }
    transaction.commit();
  }
}

void FillXepLoaiColumns(QList<TranscriptResult>& results, ResultKind kind, int number,
                        const StoredResults& seen) {
  if (results.isEmpty()) return;
  const char* const code = kindCode(kind);
  if (kind == ResultKind::Course) number = 0;
  QStringList students;
  for (const TranscriptResult& result : std::as_const(results)) students += result.student;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "results");
  const Remarks leftOut = notMeantFor(Purpose::Results, students);
  storeWithout(leftOut, students);
  results.removeIf([&](const TranscriptResult& result) { return leftOut.contains(result.student); });
  const StoredResults stored(students);
  Joining joining;
  QStringList decided;
  for (TranscriptResult& result : results)
    decided += join(joining, result, seen.value(result.student, kind, number),
                    stored.value(result.student, kind, number));
  joining.finish();

  QList<sql::Params> old, rows;
  for (const TranscriptResult& result : std::as_const(results)) {
    old.append({result.student, number, code});
    rows.append({result.student, number, code, sql::orNull(result.xeploai1), sql::orNull(result.xepLoaiso),
                 sql::orNull(result.xepLoai),
                 sql::orNull(sys::parseNumber(result.DiemTB.value_or(QString()))), sql::orNull(result.ketqua),
                 sql::orNull(result.khenthuong), sql::orNull(result.khenthuongxet),
                 sql::orNull(result.kyLuatxet), sql::orNull(result.Ghichu), decided[rows.size()]});
  }
  db().execMany("delete from udeKetQua where mahs = ? and HocKy = ? and (left(Loai, 2) = ? or Loai is null)",
                old);
  db().execMany(
      "insert into udeKetQua (mahs, HocKy, Loai, xeploai1, xepLoaiso, xeploai, DiemTB, ketqua, khenthuong, "
      "khenthuongxet, kyLuatxet, Ghichu, nhaptay) values (" +
          sql::placeholders(13) + ')',
      rows);
  transaction.commit();
}

void PurgeEmptyResults() {
  sql::Transaction transaction(db());
  for (const QString& table : markTables())
    db().exec("delete from " + db().table(table) +
              " where (len(maheso) = 0 and lan = 100 and len(mahp) = 7) or mahs is null or len(mahs) = 0");
  transaction.commit();
}

}  // namespace grades
