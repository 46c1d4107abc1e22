#include "data/school/sample.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/results/storedresults.h"
#include "rules/transcripts/figures.h"
#include "sql/optionalvalue.h"

namespace school {
namespace {

using grades::Period;

/// The terms and school years that a class has behind it, and the course when it has ended.
QList<Period> periodsDone(const Class& one) {
  const int terms = std::min(one.termsBegun() - 1, int(one.major->terms.size()));
  QList<Period> periods;
  for (int term = 1; term <= terms; ++term) {
    periods << Period::term(term);
    if (term % 2 == 0) periods << Period::year(term / 2);
  }
  if (one.hasEnded()) periods << Period::all();
  return periods;
}

/// As saving the transcript leaves it.
void addReviewed(Bulk& rows, const grades::StudentMarks& student, const transcripts::Review& review) {
  const transcripts::Figures figures = figuresOf(student, review);
  if (!figures.average) return;
  const transcripts::NamedRank& rank = figures.graduation ? figures.graduation->rank : figures.rank;
  const bool rewarded =
      !figures.honours.reward.isEmpty() && (review.by22() || !review.period.isWholeCourse());
  const QString title = rewarded ? figures.titlePrefix + figures.honours.reward : QString("");
  const bool withReview = review.by22() && review.period.isWholeCourse();
  rows.add({student.code, review.period.number(), grades::kindCode(resultKindOf(review.period)),
            figures.firstRank.item, int(rank.code), rank.name,
            figures.graduation ? sql::orNull(figures.graduation->mark) : sql::Value(*figures.average),
            figures.result, title, withReview ? sql::Value(title) : sql::Value(),
            withReview ? sql::Value(figures.discipline.text.left(50)) : sql::Value(), ""});
}

/// As "Cập nhật kết quả xếp loại" leaves it.
void addComputed(Bulk& rows, const grades::StudentMarks& student, Period period) {
  const grades::PeriodResult result = grades::resultOf(student, period);
  if (!result.average) return;
  rows.add({student.code, QString("KQ") + grades::kindCode(resultKindOf(period)),
            period.isWholeCourse() ? sql::Value() : sql::Value(period.number()), *result.average,
            result.rank.name});
}

}  // namespace

void addResults(Sample& sample) {
  Bulk reviewed(sample.db, "udeKetQua",
                "mahs, HocKy, Loai, xeploai1, xepLoaiso, xeploai, DiemTB, ketqua, khenthuong, khenthuongxet, "
                "kyLuatxet, nhaptay");
  for (const Major& major : sample.majors) {
    Bulk computed(sample.db, "udediem" + major.code, "mahs, mahp, lan, diem, maheso");
    for (const Class& one : sample.classes) {
      const QList<Period> periods = periodsDone(one);
      if (one.major != &major || periods.isEmpty()) continue;
      QStringList students;
      for (int i = 0; i < one.studentCount; ++i) students << sample.students[one.firstStudent + i].code;
      transcripts::Review review{.regulation = transcripts::sheetRegulation(one.code),
                                 .goal = transcripts::Goal::Graduation};
      for (const grades::StudentMarks& student : grades::loadMarks(students))
        for (const Period period : periods) {
          review.period = period;
          addReviewed(reviewed, student, review);
          addComputed(computed, student, period);
        }
    }
    computed.finish();
  }
  reviewed.finish();
}

}  // namespace school
