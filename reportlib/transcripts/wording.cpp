#include "reportlib/transcripts/wording.h"

#include "rules/grades/standing/conduct.h"
#include "rules/transcripts/figures.h"

namespace results {

using grades::GetKyLuat;

kit::Particular fullName(const kit::Student& student) {
  return {"Họ và tên", student.name.toUpper(), student.name.size() > 25 ? 10.0 : 0, true};
}

kit::Particular fullNameInThreeSizes(const kit::Student& student) {
  kit::Particular name = fullName(student);
  name.size = student.name.size() < 25 ? 12 : student.name.size() < 31 ? 11 : 9;
  return name;
}

kit::Particular specialityOrClass(const kit::Student& student) {
  if (student.speciality.isEmpty()) return {"Lớp", student.className};
  return {"Chuyên ngành", student.speciality};
}

kit::Particular majorOrTrade(const kit::Student& student) {
  return {learnsTrade(student.code) ? "Nghề đào tạo" : "Ngành đào tạo", student.major};
}

QString unitCaption(const Case& one) { return one.learnsTrade() ? "TÊN MÔN HỌC/MODULE" : "TÊN HỌC PHẦN"; }

QString sectionTitle(const Case& one, const QString& number, const QString& units) {
  const QString title = "ĐIỂM CÁC " + units;
  if (!one.isWholeCourse()) return title;
  return (one.request.printsRewards ? number : QString()) + title + " TOÀN KHÓA";
}

QString orNone(const QString& text) { return text.trimmed().isEmpty() ? "Không" : text; }

QString rewardOf(const Case& one) {
  if (!one.notes.reward.isEmpty()) return one.notes.reward;
  const transcripts::Review course{.goal = transcripts::Goal::Graduation};
  const QString title = one.notes.isReviewed && one.marks.regulation().by22()
                            ? transcripts::rewardText(transcripts::figuresOf(one.marks, course))
                            : QString();
  return title.isEmpty() ? one.notes.rewardsOnRecord : title;
}

QString disciplineOf(const Case& one) {
  return one.notes.discipline.isEmpty() ? GetKyLuat(one.marks, one.period, true).text : one.notes.discipline;
}

QString rewardsAndDiscipline(const Case& one) {
  return "II. Khen thưởng: " + orNone(rewardOf(one)) + ";  Kỷ luật: " + orNone(disciplineOf(one));
}

kit::SummaryLine rewardsLine(const Case& one) {
  if (!one.isWholeCourse() || !one.request.printsRewards) return {};
  const bool isTrue =
      one.request.noidungkhenky != kNothingNoted || (rewardOf(one).isEmpty() && disciplineOf(one).isEmpty());
  return {.caption = isTrue ? one.request.noidungkhenky : rewardsAndDiscipline(one),
          .look = kit::SummaryLine::Title};
}

QList<kit::Column> unitColumns(const Case& one, std::array<int, 5> widths, const QString& name,
                               const QString& credits) {
  return {{"TT", widths[0]},
          {"HK", widths[1]},
          {name, widths[2], report::Align::Left, {}, one.request.nameSize},
          {credits, widths[3]},
          {"ĐIỂM", widths[4]}};
}

QList<kit::Column> twoMarkColumns(const Case& one, std::array<int, 5> widths, const QString& name,
                                  const QString& credits, const QString& first, const QString& final) {
  QList<kit::Column> columns = unitColumns(one, widths, name, credits);
  const kit::Column mark = columns.takeLast();
  for (const QString& caption : {first, final})
    columns.append({.caption = caption, .width = mark.width / 2, .group = mark.caption});
  return columns;
}

}  // namespace results
