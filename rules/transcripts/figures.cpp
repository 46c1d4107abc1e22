#include "rules/transcripts/figures.h"

#include "rules/common/lookups/categories.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/scholarship.h"
#include "rules/grades/standing/studystatus.h"
#include "system/numberformat.h"

namespace transcripts {
namespace {

using namespace grades;

// --- Under every regulation ------------------------------------------------------------------------------

double rounded(double value, const Figures& figures) {
  return sys::roundHalfUp(value, int(figures.pattern.size()) - 2);
}

NamedRank rankOf(const StudentMarks& student, Rank rank) {
  const ClassificationName name = TenXepLoaiHocLuc(student.major().academic, rank);
  return {rank, name.name, name.item};
}

/// Any remark, and any discipline, costs scholarship and reward.
Honours honoursOf(const StudentMarks& student, const Figures& figures, double average, Rank classification,
                  const QStringList& remarks) {
  if (!figures.discipline.text.isEmpty() || figures.discipline.level != 0) return {};
  constexpr int kBestConduct = 100;
  const Scholarship earned = FillMucHocBong(average, figures.conduct, remarks, classification);
  return {rankOf(student, earned.emulation).name, rankOf(student, earned.reward).name, earned.level,
          FillMucHocBong(average, kBestConduct, remarks, classification).level};
}

void rankAverages(Figures& figures, const StudentMarks& student, Period period) {
  if (student.regulation().periods == PeriodRule::None) return;
  const auto ranked = [&](double average) {
    return rankOf(student, RecalcKetQuaSV(student, period, average).code);
  };
  figures.firstRank = ranked(*figures.firstAverage);
  figures.rank = ranked(*figures.average);
}

Graduation graduationFigures(const StudentMarks& student) {
  const GraduationResult result = graduationOf(student);
  Graduation graduation{.exam = result.exam,
                        .mark = result.mark,
                        .pattern = result.format,
                        .rank = {result.code, result.rank.name, result.rank.item}};
  for (const GraduationComponent& component : student.major().components)
    graduation.components.append({isExemptFrom(student, component), GetDiemThiTN(student, component.code)});
  return graduation;
}

QString passedOrNot(const Graduation& graduation) {
  if (graduation.rank.name.isEmpty()) return {};
  return isPassing(graduation.rank.code) ? "Đạt" : "Không đạt";
}

// --- The older regulations -------------------------------------------------------------------------------

TranscriptRow rowOfOwnPlan(const StudentMarks& student, const Review& review) {
  QList<TranscriptColumn> columns;
  for (const PlannedUnit& planned : student.rules->plan)
    if (const Course& course = planned.course; review.period.holds(planned.term))
      columns.append({course.code, int(columns.size()) + 1, course.conditional ? 0 : course.credits,
                      !student.takes(course)});
  return GetDiemCaoNhat(student, columns, {.retakeDetail = review.sheet == Sheet::Restudy},
                        !student.regulation().isNew);
}

QString olderAdmission(const StudentMarks& student, const Average& course, const TranscriptRow& row) {
  switch (student.regulation().graduation.value_or(GraduationRule::Secondary)) {
    case GraduationRule::WorkStudy:
      return TextDuDieuKienThiTN(student);
    case GraduationRule::Vocational:
      return TextDuDieuKienThiTN5(student.options(), course.value, row.deferred ? QString("C") : row.failed,
                                  row.sittingsBelow5);
    case GraduationRule::College:
    case GraduationRule::Secondary:
    case GraduationRule::Secondary22:
      break;
  }
  return TextDuDieuKienDuThi(course.value, row.failed.isEmpty() ? course.failedCredits : 1);
}

/// With the marks after retakes, of the first studies where units were studied again.
double averageAfterRetakes(const StudentMarks& student, const Review& review) {
  const bool byFinals = review.sheet == Sheet::Restudy && review.period.isWholeCourse();
  return TinhDiemTBToanKhoa(student, review.period, false, byFinals ? MarkKind::Final : MarkKind::AfterRetake,
                            Restudied::FirstAttempt)
      .value;
}

void computeOlder(Figures& figures, const StudentMarks& student, const Review& review,
                  const TranscriptRow& row) {
  const Period period = review.period;
  const Regulation& rules = student.regulation();
  OlderFigures& older = figures.older;
  older = {.first = sumsOf(student, period, Attempt::First),
           .final = sumsOf(student, period),
           .failed = row.failed,
           .failedFirstAverage = row.failedFirstAverage,
           .failedFirstSitting = row.failedFirstSitting,
           .restudied = row.restudied,
           .retaken = row.twoMarks,
           .restudiedUnits = row.restudied.section(u'(', 0, 0).toInt()};
  if (review.sheet == Sheet::Restudy || review.sheet == Sheet::Overview)
    older.afterRetake = averageAfterRetakes(student, review);

  const Average soFar = period.isWholeCourse() ? older.final : TinhDiemTBTichLuy(student, termsSoFar(period));
  if (soFar.credits > 0) figures.cumulative = rounded(soFar.value, figures);
  figures.owed = soFar.failedCredits;
  if (older.final.credits > 0) {
    figures.firstAverage = older.first.value;
    figures.average = older.final.value;
    if (review.sheet == Sheet::Restudy)
      figures.average = std::max({older.first.value, older.afterRetake, older.final.value});
    rankAverages(figures, student, period);
    // Of failed first sittings only the credits count: "0 / 01" is a conditional unit and costs nothing.
    const QString failedSittings = row.failedFirstSitting.section(" /", 0, 0);
    figures.honours = honoursOf(student, figures, older.first.value, figures.rank.code,
                                {row.failed, row.failedFirstAverage, failedSittings, row.restudied});
    if (period.isYear() && decidesYears(rules))
      figures.result = statusAfterYear(student, period.number(), *figures.average);
    if (review.admits()) figures.result = olderAdmission(student, older.final, row);
  }
  if (review.graduates()) {
    figures.graduation = graduationFigures(student);
    if (rules.graduation == GraduationRule::Vocational && rules.isNew)
      figures.graduation->retakes = TinhDiemTBToanKhoaTN(student).listed;
    figures.result = passedOrNot(*figures.graduation);
  }
}

// --- Regulation 22 ---------------------------------------------------------------------------------------

void compute22(Figures& figures, const StudentMarks& student, const Review& review) {
  const Period period = review.period;
  TongHop22& sums = figures.sums = TinhDiemTBToanKhoa22(student, period);
  if (period.number() > 1) TinhDiemTBHocKy22(student, sums, termsSoFar(period));
  if (sums.TCTichLuy + sums.NoTL > 0) figures.cumulative = sums.accumulatedAverage();
  figures.owed = sums.NoTL;
  if (review.graduates()) figures.graduation = graduationFigures(student);
  if (sums.SoTC <= 0) return;

  figures.firstAverage = sums.firstAverage();
  figures.average = sums.finalAverage();
  rankAverages(figures, student, period);
  const double faults = sums.SoNo + sums.SoNo1 + sums.ThiLai + sums.HocLai + sums.SoNoThi;
  const auto honours = [&](double average, Rank rank, double failed) {
    return honoursOf(student, figures, average, rank, {QString::number(failed)});
  };
  figures.honours = honours(sums.firstAverage(), figures.rank.code, faults);

  if (period.isYear()) {
    figures.result = statusAfterYear(student, period.number());
  } else if (review.admits()) {
    figures.result = TextDuDieuKienDuThi(*figures.cumulative, sums.NoTL + sums.TruotDieuKien);
  } else if (review.graduates()) {
    const Graduation& graduation = *figures.graduation;
    figures.honours = graduation.mark >= 7 ? honours(*graduation.mark, graduation.rank.code,
                                                     faults + failedComponents(student))
                                           : Honours();
    figures.result = passedOrNot(graduation);
  }
}

/// Averages would have what is still to come as 0; but those of passed units under regulation 22 hold, and a
/// graduation tells itself whether it is known.
void withholdResults(Figures& figures, const Regulation& rules) {
  figures.firstAverage.reset();
  figures.average.reset();
  if (!rules.by22()) figures.cumulative.reset();
  figures.firstRank = figures.rank = {};
  figures.honours = {};
  if (!figures.graduation) figures.result.clear();
}

/// In June the marks of a year are complete, but not its conduct: the autumn's alone makes no titles.
bool awaitsConduct(const StudentMarks& student, Period period) {
  if (!period.isYear()) return false;
  const int spring = lastTerm(period);
  return GetDiemRenLuyenHK(student, spring - 1) && !GetDiemRenLuyenHK(student, spring) &&
         std::ranges::any_of(student.rules->plan,
                             [&](const PlannedUnit& planned) { return planned.term == spring; });
}

// --- Words -----------------------------------------------------------------------------------------------

/// What a result begins with.
using Wording = std::pair<QString, Outcome>;

const Wording kWordsOfRules[] = {
    {"Học tiếp", Outcome::Continues},
    {"Tiếp tục học", Outcome::Continues},
    {"Ngừng học", Outcome::Paused},
    {"Điều chỉnh tiến độ", Outcome::Adjusted},
    {"Thôi học", Outcome::Dismissed},
    {"Buộc thôi học", Outcome::Dismissed},
    {"Đủ điều kiện", Outcome::Admitted},
    {"Không đủ điều kiện", Outcome::NotAdmitted},
    {"Đạt", Outcome::Passed},
    {"Không đạt", Outcome::Failed},
};
/// Only people say these.
const Wording kWordsOfOffices[] = {{"Lên lớp", Outcome::Continues}, {"Lưu ban", Outcome::Adjusted}};

Outcome outcomeIn(std::span<const Wording> words, const QString& result) {
  for (const auto& [beginning, outcome] : words)
    if (result.startsWith(beginning, Qt::CaseInsensitive)) return outcome;
  return Outcome::None;
}

bool hasLeft(const StudentMarks& student) { return student.archived && student.unfinished; }

/// Only what was saved knows the results of a period that is open or has no plan.
bool marksTell(const StudentMarks& student, Period period) {
  return !isOpen(student, period) &&
         std::ranges::any_of(student.rules->plan,
                             [&](const PlannedUnit& planned) { return period.holds(planned.term); });
}

const StoredResult* savedOf(const StudentMarks& student, Period period) {
  return student.results ? student.results->find(student.code, resultKindOf(period), period.number())
                         : nullptr;
}

/// What "Cập nhật lại danh sách" has stored. Of who has left it counts those marks.
const MarkRow* storedRow(const StudentMarks& student, Period period) {
  if (hasLeft(student)) return nullptr;
  for (const MarkRow& row : student.marks(QString("KQ") + kindCode(resultKindOf(period))))
    if (row.value && (period.isWholeCourse() || row.lan == period.number())) return &row;
  return nullptr;
}

}  // namespace

Regulation sheetRegulation(const QString& classCode, Sheet sheet) {
  const Regulation regulation = regulationOf(classCode);
  // The re-study sheet knows the rules of 2017 only where they replaced those of study beside work.
  return sheet == Sheet::Restudy && regulation.pair() != 32 ? regulationOf(classCode, false) : regulation;
}

bool decidesYears(const Regulation& regulation) {
  return regulation.isNew || regulation.graduation != GraduationRule::Vocational;
}

Outcome outcomeOf(const QString& result, const GradeOptions& options) {
  if (!result.isEmpty() && result == options.hocTiep) return Outcome::Continues;
  const Outcome outcome = outcomeIn(kWordsOfRules, result);
  return outcome != Outcome::None ? outcome : outcomeIn(kWordsOfOffices, result);
}

Decided decidedIn(const StoredResult& stored, const Review& review, const StudentMarks* student) {
  const auto word = [&](const char* column, const QString& text, bool formerly) {
    const bool decided = stored.decided ? stored.decided->contains(column) : formerly;
    return decided ? std::optional(text) : std::nullopt;
  };
  // Older versions didn't say what somebody had typed. Notes always were, and words that no rule gives.
  const bool unusual = !stored.status.isEmpty() &&
                       !(student && stored.status == student->options().hocTiep) &&
                       outcomeIn(kWordsOfRules, stored.status) == Outcome::None;
  Decided decided{
      .result = word("ketqua", stored.status, unusual),
      .reward = word("khenthuong", stored.title, false),
      .note = word("Ghichu", stored.note, !stored.note.isEmpty()),
      .reviewedReward = word("khenthuongxet", stored.reviewedReward, !stored.reviewedReward.isEmpty()),
      .reviewedDiscipline =
          word("kyLuatxet", stored.reviewedDiscipline, !stored.reviewedDiscipline.isEmpty())};
  // That of the course is about its graduation, which not every sheet shows.
  const bool isSettled = student && student->settled;
  if (review.period.isWholeCourse() && (!review.graduates() || isSettled)) decided.result.reset();
  return decided;
}

Decided decidedOf(const StudentMarks& student, const Review& review) {
  const StoredResult* stored = savedOf(student, review.period);
  return !stored || isOpen(student, review.period) ? Decided() : decidedIn(*stored, review, &student);
}

Figures computedFigures(const StudentMarks& student, const Review& review, const TranscriptRow* row) {
  const Regulation& rules = student.regulation();
  Figures figures;
  figures.pattern = GetDiemFormat(rules);
  figures.titlePrefix = isHigher(rules.level) ? "SV " : "HS ";
  const std::optional<int> conduct = GetDiemRenLuyen(student, review.period);
  figures.conduct = conduct.value_or(0);
  figures.discipline = GetKyLuat(student, review.period, true);
  figures.conductRank = XepLoaiRenLuyen(student, conduct, figures.discipline.level).name;
  if (rules.by22())
    compute22(figures, student, review);
  else
    computeOlder(figures, student, review, row ? *row : rowOfOwnPlan(student, review));
  figures.open = isOpen(student, review.period);
  if (figures.open) withholdResults(figures, rules);
  figures.awaitsConduct = awaitsConduct(student, review.period);
  figures.awaitsScholarship =
      (figures.awaitsConduct || !conduct) && !figures.honours.scholarshipByMarks.isEmpty();
  if (figures.awaitsConduct) figures.honours = {};
  return figures;
}

Figures figuresOf(const StudentMarks& student, const Review& review) {
  Figures figures = computedFigures(student, review);
  figures.decided = decidedOf(student, review);
  if (const auto& result = figures.decided.result) figures.result = *result;
  if (const auto& reward = figures.decided.reward)
    figures.honours.reward =
        reward->startsWith(figures.titlePrefix) ? reward->mid(figures.titlePrefix.size()) : *reward;
  return figures;
}

QString rewardText(const Figures& figures) {
  if (figures.decided.reward) return *figures.decided.reward;
  return figures.honours.reward.isEmpty() ? QString() : figures.titlePrefix + figures.honours.reward;
}

const StoredResult* standingWords(const StudentMarks& student, Period period) {
  const StoredResult* saved = savedOf(student, period);
  if (!saved || !marksTell(student, period)) return saved;
  return saved->decided || (saved->status.isEmpty() && saved->title.isEmpty()) ? nullptr : saved;
}

Told toldOf(const StudentMarks& student, Period period) {
  const StoredResult* saved = standingWords(student, period);
  Told told;
  if (marksTell(student, period)) {
    const Figures figures = figuresOf(student, {.period = period});
    told = {figures.average, figures.rank.name, figures.result};
  } else if (const MarkRow* row = storedRow(student, period); row && (!saved || period.isWholeCourse())) {
    told = {row->value, row->component.trimmed(), {}};  // the transcript of a course has the graduation mark
  } else if (saved) {
    // Old ones may know no more than the classification of the first attempts.
    const QString& rank = saved->classification;
    told = {saved->average, rank.isEmpty() ? GetTieuThuc(saved->firstClassification) : rank, {}};
  }
  if (saved && !saved->status.isEmpty()) told.result = saved->status;
  return told;
}

}  // namespace transcripts
