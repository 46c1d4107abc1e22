#include "rules/transcripts/figures.h"

#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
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

NamedRank rankOf(const StudentMarks& student, Rank rank, bool graduation = false) {
  const ClassificationName name = TenXepLoaiHocLuc(student.major().academic, rank, graduation);
  return {rank, name.name, name.item};
}

/// Any remark, and any discipline, costs scholarship and reward.
Honours honoursOf(const StudentMarks& student, const Figures& figures, double average, Rank classification,
                  const QStringList& remarks) {
  if (!figures.discipline.text.isEmpty() || figures.discipline.level != 0) return {};
  const Scholarship earned = FillMucHocBong(average, figures.conduct, remarks, classification);
  return {rankOf(student, earned.emulation).name, rankOf(student, earned.reward).name, earned.level};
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
  if (!graduation.mark) return {};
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

Rank olderRank(const StudentMarks& student, const Review& review, double average) {
  const Period period = review.period;
  if (review.sheet == Sheet::Yearly) return XepLoaiHocLucKy(student, average, period).code;
  return RecalcKetQuaSV(student, review.regulation, period, average).code;
}

QString olderAdmission(const StudentMarks& student, const Review& review, const Figures& figures,
                       const TranscriptRow& row) {
  const Average& course = figures.older.final;
  if (review.sheet == Sheet::Yearly) return TextDuDieuKienDuThi(course.value, course.failedUnits);
  switch (review.regulation) {
    case RegulationNumber::IntermediateBesideWork:
      return TextDuDieuKienThiTN(student);
    case RegulationNumber::Vocational:
    case RegulationNumber::Vocational2017:
      return TextDuDieuKienThiTN5(student.options(), course.value, row.failed, row.sittingsBelow5);
    default:
      return TextDuDieuKienDuThi(course.value, row.failed.isEmpty() ? course.failedCredits : 1);
  }
}

void computeOlder(Figures& figures, const StudentMarks& student, const Review& review,
                  const TranscriptRow& row) {
  const Period period = review.period;
  figures.pattern = GetDiemFormat(student.regulation());
  figures.titlePrefix = isHigher(student.regulation().level) ? "SV " : "HS ";
  const auto average = [&](MarkKind kind, Restudied restudied) {
    return averageOf(student, period, kind, restudied);
  };

  // Only the transcripts go back to the first study of a unit that was studied again.
  const bool transcript = review.sheet == Sheet::Transcript || review.sheet == Sheet::Restudy;
  const Restudied firstStudy = transcript ? Restudied::FirstAttempt : Restudied::CurrentMarks;
  OlderFigures& older = figures.older;
  older = {.first = average(MarkKind::FirstAverage, firstStudy),
           .final = average(MarkKind::Final, Restudied::CurrentMarks),
           .failed = row.failed,
           .failedFirstAverage = row.failedFirstAverage,
           .failedFirstSitting = row.failedFirstSitting,
           .restudied = row.restudied,
           .retaken = row.twoMarks,
           .restudiedUnits = row.restudied.section(u'(', 0, 0).toInt()};
  figures.firstAverage = older.first.value;
  figures.average = older.final.value;
  if (review.sheet == Sheet::Restudy || review.sheet == Sheet::Overview) {
    const bool byFinals = transcript && period.isWholeCourse();
    older.afterRetake = average(byFinals ? MarkKind::Final : MarkKind::AfterRetake, firstStudy).value;
    figures.average = std::max({figures.firstAverage, older.afterRetake, figures.average});
  }
  figures.firstRank = rankOf(student, olderRank(student, review, figures.firstAverage));
  figures.rank = rankOf(student, olderRank(student, review, figures.average));

  const Average soFar = period.isWholeCourse() ? older.final : TinhDiemTBTichLuy(student, termsSoFar(period));
  figures.cumulative = rounded(soFar.value, figures);
  figures.owed = soFar.failedCredits;
  // Of failed first sittings only the credits count: "0 / 01" is a conditional unit and costs nothing.
  const QString failedSittings = row.failedFirstSitting.section(" /", 0, 0);
  figures.honours = honoursOf(student, figures, figures.firstAverage, figures.rank.code,
                              {row.failed, row.failedFirstAverage, failedSittings, row.restudied});

  if (period.isYear()) {
    figures.result = statusAfterYear(student, review.regulation, period.number(), figures.average);
  } else if (review.admits()) {
    figures.result = olderAdmission(student, review, figures, row);
  } else if (review.graduates()) {
    figures.graduation = graduationFigures(student);
    if (review.regulation == RegulationNumber::Vocational2017)
      figures.graduation->retakes = TinhDiemTBToanKhoaTN(student).listed;
    figures.result = passedOrNot(*figures.graduation);
  }
}

// --- Regulation 22 ---------------------------------------------------------------------------------------

void compute22(Figures& figures, const StudentMarks& student, const Review& review) {
  const Period period = review.period;
  TongHop22& sums = figures.sums = TinhDiemTBToanKhoa22(student, period);
  if (period.number() > 1) TinhDiemTBHocKy22(student, sums, termsSoFar(period));
  figures.titlePrefix = "HS ";
  figures.cumulative = sums.accumulatedAverage();
  figures.owed = sums.NoTL;
  figures.counted = sums.SoTC > 0;
  if (!figures.counted) return;

  const int level = figures.discipline.level;
  figures.firstAverage = sums.firstAverage();
  figures.average = sums.finalAverage();
  figures.firstRank =
      rankOf(student, KiemTraThiLaiTN(student, figures.firstAverage, sums.retakeRatio(), level).code);
  figures.rank = rankOf(student, KiemTraThiLaiTN(student, figures.average, sums.retakeRatio(), level).code);

  // The yearly results look neither at first sittings nor at conditional units.
  const bool yearly = review.sheet == Sheet::Yearly;
  const double faults = sums.SoNo + sums.SoNo1 + sums.ThiLai + sums.HocLai + (yearly ? 0 : sums.SoNoThi);
  const auto honours = [&](double average, Rank rank, double failed) {
    return honoursOf(student, figures, average, rank, {QString::number(failed)});
  };
  figures.honours = honours(figures.firstAverage, figures.rank.code, faults);

  if (period.isYear()) {
    figures.result = XetHocTiep22(student.options(), figures.average, figures.cumulative, sums.NoTL, level);
  } else if (review.admits()) {
    figures.result = TextDuDieuKienDuThi(figures.cumulative, sums.NoTL + (sums.TruotDieuKien && !yearly));
  } else if (review.graduates()) {
    const Graduation& graduation = figures.graduation.emplace(graduationFigures(student));
    figures.honours = graduation.mark >= 7 ? honours(*graduation.mark, graduation.rank.code,
                                                     faults + failedComponents(student))
                                           : Honours();
    figures.result = passedOrNot(graduation);
  }
}

void withholdResults(Figures& figures) {
  figures.firstRank = figures.rank = {};
  figures.honours = {};
  figures.result.clear();
  if (figures.graduation) figures.graduation->rank = {};
}

}  // namespace

RegulationNumber sheetRegulation(const QString& classCode, Sheet sheet) {
  using enum RegulationNumber;
  const Regulation regulation = regulationOf(classCode);
  const bool restudy = sheet == Sheet::Restudy;
  if (regulation.mode == StudyMode::BesideWork22 && !restudy) return Decision22;
  if (regulation.level > Level::Intermediate)
    return regulation.isNew && !restudy ? Vocational2017 : Vocational;
  // The re-study sheet knows the rules of 2017 only where they replaced those of study beside work.
  if (restudy && regulation.number == Vocational2017 && regulation.mode != StudyMode::BesideWork)
    return Vocational;
  return regulation.number;
}

Outcome outcomeOf(const QString& result, const GradeOptions& options) {
  static const std::pair<QString, Outcome> kBeginnings[] = {
      {"Học tiếp", Outcome::Continues},
      {"Ngừng học", Outcome::Paused},
      {"Điều chỉnh tiến độ", Outcome::Adjusted},
      {"Thôi học", Outcome::Dismissed},
      {"Buộc thôi học", Outcome::Dismissed},
      {"Đủ điều kiện", Outcome::Admitted},
      {"Không đủ điều kiện", Outcome::NotAdmitted},
      {"Đạt", Outcome::Passed},
      {"Không đạt", Outcome::Failed},
  };
  if (!result.isEmpty() && result == options.hocTiep) return Outcome::Continues;
  for (const auto& [beginning, outcome] : kBeginnings)
    if (result.startsWith(beginning, Qt::CaseInsensitive)) return outcome;
  return Outcome::None;
}

Figures figuresOf(const StudentMarks& student, const Review& review, const TranscriptRow* row) {
  Figures figures;
  const std::optional<int> conduct = GetDiemRenLuyen(student, review.period);
  figures.conduct = conduct.value_or(0);
  figures.discipline = GetKyLuat(student, review.period, true);
  figures.conductRank = XepLoaiRenLuyen(student, conduct, figures.discipline.level).name;
  if (review.by22())
    compute22(figures, student, review);
  else
    computeOlder(figures, student, review, row ? *row : rowOfOwnPlan(student, review));
  figures.open = isOpen(student, review.period);
  if (figures.open) withholdResults(figures);
  return figures;
}

Average averageOf(const StudentMarks& student, Period period, MarkKind kind, Restudied restudied) {
  if (period.isWholeCourse()) return TinhDiemTBToanKhoa(student, Period::all(), false, kind, restudied);
  return period.isYear() ? TinhDiemTBNamHoc(student, period.number(), kind, restudied)
                         : TinhDiemTBHocKy(student, period.number(), kind, restudied);
}

QString statusAfterYear(const StudentMarks& student, RegulationNumber regulation, int year, double average) {
  using enum RegulationNumber;
  switch (regulation) {
    case Higher:
    case HigherBesideWork:
      return XetHocTiep(student, year);
    case Intermediate:
    case IntermediateBesideWork:
    case IntermediateUpgrading:
    case Vocational2017:
      return XetTinhTrangHocTap(student, year, average);
    default:
      return {};
  }
}

}  // namespace transcripts
