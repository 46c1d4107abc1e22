#include "rules/grades/results/results.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/people.h"
#include "rules/common/persons/markcopies.h"
#include "rules/grades/results/storedresults.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "rules/grades/standing/regulation22.h"
#include "sql/lock.h"
#include "sql/optionalvalue.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// How results are classified.
enum class Rule : quint8 {
  Basic,       ///< whole-course rule for terms and years, the average as a whole number for the course
  ByTerm,      ///< term rule
  ByYear,      ///< school-year rule
  Plain,       ///< bands of the average alone
  Vocational,  ///< the same; the course counts with its graduation components
  CourseOnly,  ///< terms and years have no result
  By22,
};

Rule ruleOf(const Regulation& regulation) {
  if (isHigher(regulation.level)) return Rule::Basic;
  const bool intermediate = regulation.level == Level::Intermediate;
  if (regulation.mode == StudyMode::Trade) return intermediate ? Rule::Plain : Rule::Vocational;
  if (!intermediate) return Rule::CourseOnly;
  switch (regulation.mode) {
    case StudyMode::FullTime:
    case StudyMode::TradeUpgrading:
      return Rule::ByTerm;
    case StudyMode::BesideWork:
      return Rule::ByYear;
    case StudyMode::FullTime22:
    case StudyMode::BesideWork22:
      return Rule::By22;
    default:
      return Rule::CourseOnly;
  }
}

Period periodOf(ResultKind kind, int number) {
  return kind == ResultKind::Course ? Period::all()
         : kind == ResultKind::Year ? Period::year(number)
                                    : Period::term(number);
}

Classification classify22(const StudentMarks& student, Period period, const TongHop22& summary) {
  return KiemTraThiLaiTN(student, summary.finalAverage(), summary.retakeRatio(),
                         GetKyLuat(student, period, true).level);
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
  return stored->value == result->average && stored->component == result->classification &&
         stored->lan == number.value_or(Lan::None);
}

/// What the office settles in a transcript; the rest follows from the marks.
constexpr struct {
  const char* caption;
  std::optional<QString> TranscriptResult::*shown;
  QString StoredResult::*stored;
} kSettled[] = {
    {"Kết quả", &TranscriptResult::ketqua, &StoredResult::status},
    {"Xét Khen thưởng", &TranscriptResult::khenthuongxet, &StoredResult::reviewedReward},
    {"Xét kỷ luật", &TranscriptResult::kyLuatxet, &StoredResult::reviewedDiscipline},
    {"Ghi chú", &TranscriptResult::Ghichu, &StoredResult::note},
};

void join(Joining& joining, TranscriptResult& result, StoredResult seen, const StoredResult& stored) {
  const auto keep = [](std::optional<QString>& shown, const QString& text) {
    if (!shown && !text.isEmpty()) shown = text;
  };
  for (const auto& [caption, shown, part] : kSettled)
    if (result.*shown)
      joining.lay(seen.*part, *(result.*shown), stored.*part,
                  GetHoSoSV(result.student).name + " - " + caption);
    else
      keep(result.*shown, stored.*part);
  keep(result.xeploai1, stored.firstClassification);
  keep(result.xepLoai, stored.classification);
  keep(result.khenthuong, stored.title);
  if (!result.xepLoaiso && stored.classificationCode != 0) result.xepLoaiso = stored.classificationCode;
  if (!result.DiemTB && stored.average) result.DiemTB = sys::formatNumber(*stored.average, {});
}

}  // namespace

PeriodResult resultOf(const StudentMarks& student, ResultKind kind, int number) {
  const Period period = periodOf(kind, number);
  if (isOpen(student, period)) return {};
  const Rule rule = ruleOf(student.regulation());
  const bool course = kind == ResultKind::Course;
  const auto named = [&](double average, Rank rank, bool graduation = false) {
    return PeriodResult{average, TenXepLoaiHocLuc(student.major().academic, rank, graduation).name};
  };
  if (rule == Rule::By22) {
    const TongHop22 summary = TinhDiemTBToanKhoa22(student, period);
    return summary.SoTC > 0 ? named(summary.finalAverage(), classify22(student, period, summary).code)
                            : PeriodResult{};
  }
  if (course && (rule == Rule::Vocational || rule == Rule::CourseOnly)) {
    const double average = TinhDiemTBToanKhoaTN(student).value;
    return named(average, XepLoaiTN(student, average).code);
  }
  const double average = course                     ? TinhDiemTBToanKhoa(student).value
                         : kind == ResultKind::Year ? TinhDiemTBNamHoc(student, number).value
                                                    : TinhDiemTBHocKy(student, number).value;
  switch (rule) {
    case Rule::Basic: {
      if (course) return named(average, GetMaXepLoai(student), true);
      const bool vocationalYear = kind == ResultKind::Year && student.regulation().isVocational();
      return named(average,
                   (vocationalYear ? XepLoaiTN(student, average) : XepLoaiHocLuc(student, average)).code);
    }
    case Rule::ByTerm:
      return named(average, XepLoaiHocLucKy(student, average, period).code);
    case Rule::ByYear:
      return named(average, XepLoaiNamHoc(student, average, period).code);
    case Rule::Plain:
    case Rule::Vocational:
      return named(average, XepLoaiTN(student, average).code);
    default:
      return {};
  }
}

Classification RecalcKetQuaSV(const StudentMarks& student, RegulationNumber regulation, Period period,
                              double average) {
  using enum RegulationNumber;
  switch (regulation) {
    case Higher:
    case HigherBesideWork:
      return XepLoaiHocLuc(student, average);
    case Intermediate:
    case IntermediateUpgrading:
      return XepLoaiHocLucKy(student, average, period);
    case IntermediateBesideWork:
      return XepLoaiNamHoc(student, average, period);
    case Vocational:
    case Vocational2017:
      return XepLoaiTN(student, average);
    case Decision22:
      return classify22(student, period, TinhDiemTBToanKhoa22(student, period));
    default:
      return {Rank::None, average, {}};
  }
}

ComputedResults TinhKetQuaHocKy(const QStringList& students, ResultKind kind, int number,
                                const ResultProgress& progress) {
  const char* const code = kind == ResultKind::Term ? "KQHK" : kind == ResultKind::Year ? "KQNH" : "KQTK";
  const std::optional<int> period = kind == ResultKind::Course ? std::nullopt : std::optional(number);
  std::map<QString, QStringList> majors;
  for (const QString& student : students) majors[student.left(kMajorCode)].append(student);

  int done = 0;
  ComputedResults results;
  sql::Transaction transaction(db());
  lockMarks(students);
  for (const auto& [major, ofMajor] : majors) {
    QList<sql::Params> old, computed;
    const MarkBook book = loadMarks(ofMajor);
    const OpenClasses open = openClasses(book, periodOf(kind, number));
    results.open.insert(open);
    for (const StudentMarks& student : book) {
      std::optional<PeriodResult> result;
      if (!open.contains(student.rules->code)) result = resultOf(student, kind, number);
      if (progress) progress(student.rules->code, ++done);
      if (isStored(student.marks(code), result, period)) continue;
      old.append({student.code, code});
      if (period) old.last().append(*period);
      if (result)
        computed.append({student.code, code, sql::orNull(period), sql::orNull(result->average),
                         result->average ? sql::Value(result->classification) : sql::Value()});
    }
    if (old.isEmpty()) continue;
    const QString table = db().table("udediem" + major);
    db().execMany("delete from " + table + " where mahs = ? and mahp = ?" + (period ? " and lan = ?" : ""),
                  old);
    db().execMany("insert into " + table + " (mahs, mahp, lan, diem, maheso) values (?, ?, ?, ?, ?)",
                  computed);
    results.changed += int(old.size());
  }
  transaction.commit();
  return results;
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
  const StoredResults stored(students);
  Joining joining;
  for (TranscriptResult& result : results)
    join(joining, result, seen.value(result.student, kind, number),
         stored.value(result.student, kind, number));
  joining.finish();

  QList<sql::Params> old, rows;
  for (const TranscriptResult& result : std::as_const(results)) {
    old.append({result.student, number, code});
    rows.append({result.student, number, code, sql::orNull(result.xeploai1), sql::orNull(result.xepLoaiso),
                 sql::orNull(result.xepLoai),
                 sql::orNull(sys::parseNumber(result.DiemTB.value_or(QString()))), sql::orNull(result.ketqua),
                 sql::orNull(result.khenthuong), sql::orNull(result.khenthuongxet),
                 sql::orNull(result.kyLuatxet), sql::orNull(result.Ghichu)});
  }
  db().execMany("delete from udeKetQua where mahs = ? and HocKy = ? and (left(Loai, 2) = ? or Loai is null)",
                old);
  db().execMany(
      "insert into udeKetQua (mahs, HocKy, Loai, xeploai1, xepLoaiso, xeploai, DiemTB, ketqua, khenthuong, "
      "khenthuongxet, kyLuatxet, Ghichu) values (" +
          sql::placeholders(12) + ')',
      rows);
  transaction.commit();
}

void PurgeEmptyResults() {
  sql::Transaction transaction(db());
  for (const QString& name : db().tables()) {
    if (name.size() != 12 || !name.startsWith("udediem", Qt::CaseInsensitive)) continue;
    const QString table = db().table(name);
    db().exec("delete from " + table +
              " where (len(maheso) = 0 and lan = 100 and len(mahp) = 7) or mahs is null or len(mahs) = 0");
  }
  transaction.commit();
}

}  // namespace grades
