#include "windows/transcripts/figurecolumns.h"

#include "rules/common/codes.h"
#include "rules/common/texts/celltexts.h"
#include "system/numberformat.h"

namespace transcripts {

using grid::Centred;
using grid::Hidden;
using grid::MaxLength;
using F = const Figures&;
constexpr grid::Cell Text = grid::Cell::Text;

void showFigure(grid::Grid& grid, int row, int column, const Shown& shown) {
  if (shown.rank) {
    grid.setCell(row, column, shown.text, shown.rank->item);
    grid.setNumber(row, column, int(shown.rank->code));
    return;
  }
  if (shown.text.isEmpty()) return;
  grid.setText(row, column, shown.text);
  if (shown.back.isValid()) grid.setCellColours(row, column, shown.back);
  if (!shown.bold) return;
  QFont bold = grid.font();
  bold.setBold(true);
  grid.setCellFont(row, column, bold);
}

void showFigures(grid::Grid& grid, int row, int firstColumn, const FigureColumns& columns, F figures) {
  for (int i = 0; i < columns.size(); ++i)
    if (columns[i].show) showFigure(grid, row, firstColumn + i, columns[i].show(figures));
}

namespace shown {
namespace {

Shown named(const NamedRank& rank) { return {.text = rank.name, .rank = &rank}; }
Shown title(F f, const QString& name) { return {name.isEmpty() ? name : f.titlePrefix + name}; }

}  // namespace

Shown average(F f, std::optional<double> value) {
  return {.text = numberText(value, f.pattern), .bold = true};
}
Shown count(double value) { return {value == 0 ? QString() : sys::formatNumber(value, {})}; }

Shown firstAverage(F f) { return average(f, f.firstAverage); }
Shown finalAverage(F f) { return average(f, f.average); }
Shown firstRank(F f) { return named(f.firstRank); }
Shown rank(F f) { return named(f.rank); }
Shown cumulative(F f) { return average(f, f.cumulative); }
Shown owed(F f) { return count(f.owed); }
Shown conduct(F f) { return count(f.conduct); }
Shown conductRank(F f) { return {f.conductRank}; }
Shown discipline(F f) { return {f.discipline.text}; }
Shown emulation(F f) { return title(f, f.honours.emulation); }
Shown reward(F f) { return {rewardText(f)}; }
Shown scholarship(F f) { return {f.honours.scholarship}; }
Shown result(F f) { return {f.result}; }
Shown restudyAverage(F f) {
  return f.average && f.older.restudiedUnits > 0 ? average(f, f.older.final.value) : Shown();
}

}  // namespace shown

QString unitWord(const QString& classCode) {
  return GetQuyChe(classCode) == RegulationNumber::Vocational ? "Môn" : "HP";
}

namespace {

using namespace shown;

constexpr QColor kExempt(0, 128, 128), kTopic(216, 171, 224);

Shown graduationAverage(std::optional<double> value, const QString& pattern) {
  if (!value) return {};
  return {sys::formatNumber(*value, pattern), *value < grades::kPass ? grades::kLow : QColor(), true};
}

Shown componentMark(const ComponentMark& component, const QString& pattern) {
  if (component.exempt) return {"M", kExempt};
  const grades::GraduationMark& mark = component.mark;
  if (!mark.value) return {};
  return {grades::shownMark(mark.value, pattern), mark.retaken                  ? grades::kProcess
                                                  : *mark.value < grades::kPass ? grades::kLow
                                                                                : QColor()};
}

/// The parts of the graduation exam, their mean, and what the diploma will say.
FigureColumns graduationColumns(const QString& classCode, const Review& review) {
  const Regulation regulation = regulationOf(classCode);
  const QString pattern = regulation.formats.exam;
  const QList<grades::GraduationComponent> components = grades::loadMajorRules(classCode)->components;
  if (components.isEmpty() && review.sheet == Sheet::Overview) return {};
  FigureColumns columns;
  for (qsizetype i = 0; i < components.size(); ++i) {
    const grades::GraduationComponent& part = components[i];
    // Another major has another subject under the same number, and users rename the columns.
    grid::Column column("TN" + classCode.left(kMajorCode) + part.code,
                        part.shortName.isEmpty() ? part.name : part.shortName, 48, Text, Centred);
    if (part.topic) column.back = kTopic;
    columns.append(
        {column, [i, pattern](F f) { return componentMark(f.graduation->components[i], pattern); }});
  }

  const bool older = !review.by22(), plain = review.sheet == Sheet::Transcript;
  if (!isHigher(regulation.level) || (older && plain) || review.sheet == Sheet::Overview) {
    columns.append({{"DTBTN", "ĐTB thi TN", 55, Text, Centred, Peach},
                    [](F f) { return graduationAverage(f.graduation->exam, f.pattern); }});
    // These fold the parts into the course's average one by one.
    const bool folded =
        review.regulation.graduation == GraduationRule::College || !decidesYears(review.regulation);
    columns.last().column.hidden = !plain && folded;
  }
  if (plain && review.regulation.graduation == GraduationRule::Vocational && review.regulation.isNew)
    columns.append({{"Sonoxet", "Số môn thi lại", 55, Text, Centred, grid::Back(231, 240, 238)},
                    [](F f) { return Shown{.text = QString::number(f.graduation->retakes), .bold = true}; }});
  columns.append({{"diemTK", "Điểm xếp loại TN", 65, Text, Centred, Peach},
                  [](F f) { return graduationAverage(f.graduation->mark, f.graduation->pattern); }});
  columns.append({{"XloaiTK", "Xếp loại TN", 105, Text, Centred},
                  [](F f) { return Shown{.text = f.graduation->rank.name, .rank = &f.graduation->rank}; }});
  return columns;
}

/// Failed credits and units.
Shown failures(const grades::Average& average, const char* between, const char* units) {
  if (average.failedCredits <= 0) return {};
  return {sys::formatNumber(average.failedCredits, {}) + between +
          sys::formatNumber(average.failedUnits, units)};
}

Shown secondAverage(F f, bool any) { return any && f.average ? average(f, f.older.afterRetake) : Shown(); }

// clang-format off
const FigureColumns kAverages{
    {{"DTB1",      "TBCHT (Lần 1)",    55,  Text, Centred, Peach}, firstAverage},
    {{"xeploaiL1", "Xếp loại (Lần 1)", 105, Text, Centred},        firstRank},
    {{"DTB",       "TBC HT",           55,  Text, Centred, Peach}, finalAverage},
    {{"xeploai",   "Xếp loại học tập", 105, Text, Centred},        rank},
};

FigureColumns attemptAverages(const Show& second) {
  return {
      {{"DTB1",    "TBCHT1",      62,  Text, Centred, Peach}, firstAverage},
      {{"DTB2",    "TBCHT2",      62,  Text, Centred, Peach}, second},
      {{"DTBHL",   "TBC_HL",      62,  Text, Centred, Peach}, restudyAverage},
      {{"DTB",     "TBCHT",       62,  Text, Centred, Peach}, finalAverage},
      {{"xeploai", "Xếp loại HT", 105, Text, Centred},        rank},
  };
}

FigureColumns olderFailures(const QString& counts, bool restudy) {
  const Show first = [restudy](F f) { return restudy ? failures(f.older.first, " / ", "00") : Shown{f.older.failedFirstAverage}; };
  return {
      {{"sono1",  counts + " (TK1<5)",                           70, Text, Centred}, first},
      {{"sono",   counts + " (TK<5)",                            70, Text, Centred}, [](F f) { return Shown{f.older.failed}; }},
      {{"thi1",   counts + (restudy ? " (Thi<5)" : " (THI1<5)"), 70, Text, Centred}, [](F f) { return Shown{f.older.failedFirstSitting}; }},
      {{"hoclai", "Học lại\n(Thứ tự HP)",                        85, Text, Centred}, [](F f) { return Shown{f.older.restudied}; }},
  };
}

FigureColumns ThemCotTongHop22(const QString& classCode) {
  const QString floor = sys::formatNumber(passMarks(regulationOf(classCode), false).process, {});
  return {
      {{"DTB1",      "TBCHT1",           62,  Text, Centred, Peach}, firstAverage},
      {{"xeploaiL1", "Xếp loại (Lần 1)", 105, Text, Centred},        firstRank},
      {{"DTB",       "TBCHT",            62,  Text, Centred, Peach}, finalAverage},
      {{"xeploai",   "Xếp loại học tập", 105, Text, Centred},        rank},
      {{"DTBTL",     "ĐTBCTL",           62,  Text, Centred},        cumulative},
      {{"no_TL",     "ĐVHT chưa TL",     60,  Text, Centred},        owed},
      {{"tbhs",      "HP TBHS<" + floor, 64,  Text, Centred},        [](F f) { return count(f.sums.SoTBHS); }},
      {{"sono1",     "ĐVHT TK1<5",       55,  Text, Centred},        [](F f) { return count(f.sums.SoNo1); }},
      {{"sono",      "ĐVHT TK<5",        55,  Text, Centred},        [](F f) { return count(f.sums.SoNo); }},
      {{"sonothi",   "ĐVHT Thi<5",       55,  Text, Centred},        [](F f) { return count(f.sums.SoNoThi); }},
      {{"thilai",    "ĐVHT Thi lại",     55,  Text, Centred},        [](F f) { return count(f.sums.ThiLai); }},
      {{"hoclai",    "HP Học lại",       55,  Text, Centred},        [](F f) { return count(f.sums.HocLai); }},
  };
}

FigureColumns conductColumns(bool abbreviated) {
  return {
      {{"diemrl",    abbreviated ? "Điểm RL" : "Điểm rèn luyện",         55,  Text, Centred}, conduct},
      {{"xeploairl", abbreviated ? "Xếp loại RL" : "Xếp loại rèn luyện", 100, Text, Centred}, conductRank},
      {{"kyluat",    "Kỷ luật",                                          120, Text},          discipline},
  };
}

const FigureColumns kHonours{
    {{"danhhieu1", "Danh hiệu thi đua", 88, Text, Centred},                emulation},
    {{"danhhieu",  "Khen thưởng",       88, Text, Centred, MaxLength(20)}, reward},
    {{"muchb",     "Mức học bổng",      95, Text, Centred},                scholarship},
};
const FigureColumn kResult{{"ketqua", "Kết quả", 170, Text, Centred, MaxLength(50)}, result};
const FigureColumns kReviewed{
    {{"khenthuongXet", "Xét Khen thưởng", 110, Text, MaxLength(50)}},
    {{"kyluatXet",     "Xét kỷ luật",     120, Text, MaxLength(50)}},
};

const FigureColumns kOverviewFailures{
    {{"sono1",  "ĐVHT/ Số HP có TK1<5", 65, Text, Centred},         [](F f) { return failures(f.older.first, "/", "0"); }},
    {{"sono",   "ĐVHT/ Số HP có TK<5",  65, Text, Centred},         [](F f) { return failures(f.older.final, "/", "0"); }},
    {{"thi1",   "ĐVHT/ Số HP có Thi<5", 65, Text, Centred, Hidden}, [](F f) { return Shown{f.older.failedFirstSitting}; }},
    {{"hoclai", "Số HP học lại",        55, Text, Centred, Hidden}, [](F f) { return count(f.older.restudiedUnits); }},
};
const FigureColumns kOverviewHonours{
    {{"danhhieu", "Danh hiệu",    80, Text, Centred, Hidden}, [](F f) { return Shown{f.honours.emulation}; }},
    {{"muchb",    "Mức học bổng", 95, Text, Centred, Hidden}, scholarship},
};
// clang-format on

FigureColumns olderColumns(const QString& classCode, const Review& review) {
  const bool restudy = review.sheet == Sheet::Restudy;
  const Show second = [](F f) { return secondAverage(f, f.older.retaken || f.older.restudiedUnits > 0); };
  FigureColumns columns = restudy ? attemptAverages(second) : kAverages;
  columns += olderFailures(creditsWord(classCode) + " /" + unitWord(classCode), restudy);
  if (review.period.number() > 1 && decidesYears(review.regulation)) {
    columns.append({{"DTBDK", "ĐTBĐK", 60, Text, Centred}, cumulative});
    columns.append({{"sonodk", creditsWord(classCode) + " nợ ĐK", 65, Text, Centred}, owed});
  }
  return columns + conductColumns(restudy);
}

}  // namespace

FigureColumns transcriptColumns(const QString& classCode, const Review& review) {
  const Period period = review.period;
  const bool reviewed = review.by22() && review.sheet == Sheet::Transcript;
  FigureColumns columns =
      review.by22() ? ThemCotTongHop22(classCode) + conductColumns(false) : olderColumns(classCode, review);
  if (!period.isWholeCourse() || reviewed) columns += kHonours;
  if (review.graduates()) columns += graduationColumns(classCode, review);
  if (period.isWholeCourse() || (period.isYear() && decidesYears(review.regulation))) columns += kResult;
  if (reviewed && period.isWholeCourse() && !review.admits()) columns += kReviewed;
  // The office may overrule what is decided in words; numbers follow the marks.
  for (FigureColumn& one : columns) {
    one.column.locked = one.column.maxLength == 0;
    if (one.column.key != "muchb") one.column.format = kFigure;  // "180.000" has a point between thousands
  }
  return columns;
}

FigureColumns overviewColumns(const QString& classCode, const Review& review) {
  const Show second = [](F f) { return secondAverage(f, f.older.first.failedCredits > 0); };
  FigureColumns columns =
      review.by22() ? ThemCotTongHop22(classCode) : attemptAverages(second) + kOverviewFailures;
  columns += conductColumns(true);
  columns.last().column.hidden = !review.by22();
  return columns + (review.period.isWholeCourse() ? graduationColumns(classCode, review) : kOverviewHonours);
}

}  // namespace transcripts
